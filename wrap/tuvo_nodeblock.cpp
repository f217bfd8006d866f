#include "objs/node/tuvo_nodeblock.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/node/tuvo_nodetree.h"

// A value as one type: what is of another type reads as none, and is cleared by writing.
template <auto Field, char... Types> struct ValueAs {
    using Value = typename script_field<decltype(Field)>::type;

    static bool holds(const NodeValue *value) { return ((value->type == Types) || ...); }
    static auto get(NodeValue *value) {
        if constexpr (std::is_arithmetic_v<Value>) {
            return holds(value) ? value->*Field : Value();
        } else if constexpr (std::is_array_v<Value>) {
            return holds(value) ? static_cast<const char *>(value->*Field) : nullptr;
        } else {
            return holds(value) ? &(value->*Field) : nullptr; // in place
        }
    }
    static void clear_others(NodeValue *value) {
        if (holds(value)) return;
        if constexpr (std::is_array_v<Value>) {
            *(value->*Field) = 0;
        } else {
            value->*Field = Value();
        }
    }

    static ScriptMember row(ScriptMember field) {
        return script_with_getter(field.then(clear_others), get).saved(holds);
    }
};

static bool has_range(const NodeValue *value) { return value->range != vec2(); }
static bool has_comment(const NodeValue *value) { return *value->comment; }

static void write_list(const NodeValue *value, LuaText *text) {
    if (value->list) NodeListWriteLua(*value->list, value->type == 'm', text);
}

static const ScriptMember kNodeValue[] = {
    number("type", &NodeValue::type, kReadOnly),
    ValueAs<&NodeValue::_bool, 'b'>::row(number("_bool", &NodeValue::_bool)),
    ValueAs<&NodeValue::_int, 'i'>::row(number("_int", &NodeValue::_int)),
    ValueAs<&NodeValue::_float, 'f'>::row(number("_float", &NodeValue::_float)),
    ValueAs<&NodeValue::_vec2, 'p'>::row(view("_vec2", &NodeValue::_vec2)),
    ValueAs<&NodeValue::_vec3, 'v'>::row(view("_vec3", &NodeValue::_vec3)),
    ValueAs<&NodeValue::_vec4, 'c'>::row(view("_vec4", &NodeValue::_vec4)),
    ValueAs<&NodeValue::_string, 's', 'u'>::row(text("_string", &NodeValue::_string, kReadWrite)),
    reference("_list", &NodeValue::list).saved(write_list),
    view("range", &NodeValue::range).saved(has_range),
    text("comment", &NodeValue::comment, kReadWrite).saved(has_comment),
};

static const ScriptMember kNodeLink[] = {
    reference("nodeblock", &NodeLink::nodeblock),
    text("name", &NodeLink::name),
};

static const ScriptMember kNodePlug[] = {
    view("nodevalue", &NodePlug::nodevalue, kReadOnly),
    text("name", &NodePlug::name),
};

static const ScriptMember kNodeInput[] = {
    view("nodevalue", &NodeInput::nodevalue, kReadOnly),
    text("name", &NodeInput::name),
};

static const ScriptMember kNodeOutput[] = {
    view("nodevalue", &NodeOutput::nodevalue, kReadOnly),
    count("nodepin_count", &NodeOutput::pins),
    number("var_index", &NodeOutput::var_index),
    text("name", &NodeOutput::name),
};

static const ScriptMember kNodeBlock[] = {
    reference("nodetree", &NodeBlock::nodetree),
    reference("group", &NodeBlock::group),
    count("nodelink_count", &NodeBlock::links),
    count("nodeplug_count", &NodeBlock::plugs),
    count("nodeinput_count", &NodeBlock::inputs),
    count("nodeoutput_count", &NodeBlock::outputs),
    number("flags", &NodeBlock::flags).saved(),
    view("location", &NodeBlock::location).saved(),
    number("line_number", &NodeBlock::line_number).saved(),
    number("dna", &NodeBlock::dna).saved(),
    text("catalog", &NodeBlock::catalog),
    text("name", &NodeBlock::name),

    method("AddLink", NodeBlockAddLink),
    method("AddPlug", NodeBlockAddPlug).expects(",VariableType const"),
    method("AddInput", NodeBlockAddInput).expects(",VariableType const"),
    method("AddOutput", NodeBlockAddOutput).expects(",VariableType const"),
    method("ConnectLink", NodeBlockConnectLink),
    method("DisconnectLink", NodeBlockDisconnectLink),
    method("ConnectOutput", NodeBlockConnectOutput),
    method("DisconnectOutput", NodeBlockDisconnectOutput),
    method("DisconnectPlug", NodeBlockDisconnectPlug),
    method("DisconnectAll", NodeBlockDisconnectAll),
};

static const ScriptClass kClasses[] = {
    script_class<NodeValue>("NodeValue", kNodeValue),    script_class<NodeLink>("NodeLink", kNodeLink),
    script_class<NodePlug>("NodePlug", kNodePlug),       script_class<NodeInput>("NodeInput", kNodeInput),
    script_class<NodeOutput>("NodeOutput", kNodeOutput), script_class<NodeBlock>("NodeBlock", kNodeBlock),
};

extern const ScriptModule kNodeBlockModule = {.name = "NodeBlock", .classes = kClasses};
