#include "objs/lvm/tuvo_variable.h"
#include "objs/bind/tuvo_bind.h"

using enum VariableType;

template <auto Field> using FieldType = std::remove_reference_t<decltype(std::declval<Variable &>().*Field)>;

static bool has_no_type(const Variable &variable) {
    return variable.flags & kVariableKept && variable.type == kWidget;
}

static void take_type(Variable *variable, std::initializer_list<VariableType> types) {
    if (has_no_type(*variable)) variable->type = *types.begin();
}

// Setting a value anew hands a constant to the scripts once more.
template <auto Field, VariableType... Types>
static void set_value(Variable *variable, FieldType<Field> value) {
    take_type(variable, {Types...});
    if (((variable->type != Types) && ...)) return;
    variable->*Field = value;
    variable->flags &= ~kVariablePushed;
}

// Reads as 0 or false on variables of another type.
template <auto Field, VariableType Type> static FieldType<Field> get_number(Variable *variable) {
    return variable->type == Type ? variable->*Field : FieldType<Field>();
}

template <auto Field, VariableType Type> static ScriptMember number_value(const char *name) {
    return property(name, nullptr, get_number<Field, Type>, set_value<Field, Type>);
}

// Handed out in place; nil on variables of another type.
template <auto Field, VariableType... Types> static ScriptMember vector_value(const char *name) {
    return script_with_setter(view(name, Field), set_value<Field, Types...>).when([](const void *record) {
        auto *variable = static_cast<const Variable *>(record);
        return has_no_type(*variable) || ((variable->type == Types) || ...);
    });
}

static const char *get_string(Variable *variable) { return variable->_string; }

static void set_string(Variable *variable, const char *text) {
    take_type(variable, {kString});
    VariableSetString(variable, text);
}

static bool has_comment(const Variable *variable) { return *variable->comment; }

static const ScriptMember kVariable[] = {
    number("type", &Variable::type, kReadOnly),
    number("step", &Variable::step).saved(),
    view("range", &Variable::range).saved(),
    bit<kVariableReadOnly>("read_only", &Variable::flags).saved(),
    bit<kVariableUniform>("uniform", &Variable::flags).saved(),
    bit<kVariableConstant>("constant", &Variable::flags).saved(),
    text("comment", &Variable::comment, kReadWrite).saved(has_comment),
    text("name", &Variable::name, kReadWrite),
    number_value<&Variable::_bool, kBool>("_bool"),
    number_value<&Variable::_int, kInt>("_int"),
    number_value<&Variable::_float, kFloat>("_float"),
    vector_value<&Variable::_vec2, kVec2>("_vec2"),
    vector_value<&Variable::_vec3, kVec3>("_vec3"),
    vector_value<&Variable::_vec4, kVec4, kColor>("_vec4"),
    vector_value<&Variable::_quat, kQuat>("_quat"),
    property("_string", nullptr, get_string, set_string),
};

static const ScriptClass kClasses[] = {script_class<Variable>("Variable", kVariable)};

static const ScriptConstant kVariableType[] = {
    {"kBool", int32_t(kBool)},     {"kInt", int32_t(kInt)},   {"kFloat", int32_t(kFloat)},
    {"kVec2", int32_t(kVec2)},     {"kVec3", int32_t(kVec3)}, {"kVec4", int32_t(kVec4)},
    {"kColor", int32_t(kColor)},   {"kQuat", int32_t(kQuat)}, {"kString", int32_t(kString)},
    {"kWidget", int32_t(kWidget)},
};
static const ScriptGroup kGroups[] = {{"_kVariableType", "VariableType", kVariableType}};

extern const ScriptModule kVariableModule = {.name = "Variable", .classes = kClasses, .groups = kGroups};
