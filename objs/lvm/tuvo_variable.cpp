#include "objs/lvm/tuvo_variable.h"

#include "objs/base/tuvo_ref.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/bind/tuvo_fault.h"
#include "objs/bind/tuvo_refuse.h"
#include "objs/lvm/tuvo_lvm.h"

#include <cstdlib>
#include <cstring>

using enum VariableType;

Variable *VariableNew(const char *text, VariableType type) {
    Variable *variable = new Variable;
    utils_parse_name_uid(variable, text);
    variable->type = type;
    if (type == kColor) variable->_vec4 = {1, 1, 1, 1};
    return variable;
}

Variable *VariableNewNamed(const std::string &name, VariableType type) {
    return VariableNew((name + '@' + std::to_string(UtilsHash(name))).c_str(), type);
}

void VariableFree(Variable *variable) {
    LvmInvalidate(variable);
    free(variable->_string);
    delete variable;
}

bool VariableSetString(Variable *variable, const char *text) {
    if (variable->type != kString) return false;
    if (text) {
        char *copy = strdup(text); // the text may be the variable's own
        free(variable->_string);
        variable->_string = copy;
    } else if (variable->_string) {
        *variable->_string = '\0';
    }
    return text;
}

static const char *get_type_name(VariableType type) {
    static constexpr std::pair<VariableType, const char *> kNames[] = {
        {kBool, "Bool"}, {kInt, "Int"},   {kFloat, "Float"}, {kVec2, "Vec2"},
        {kVec3, "Vec3"}, {kVec4, "Vec4"}, {kQuat, "Quat"},   {kString, "String"}};
    for (auto [named, name] : kNames) {
        if (named == type) return name;
    }
    return nullptr;
}

void variable_tell_unset(std::span<Variable *const> variables, const Variable *variable, const char *key,
                         VariableType type) {
    if (!key || !fault_state || (!variable && lvm->unset.contains(key))) return;
    std::string setter = std::string("SetVariable") + get_type_name(type);
    std::string quoted = '"' + std::string(key) + '"', slip;
    if (!variable) {
        lvm->unset.insert(key);
        std::vector<std::string_view> names;
        for (const Variable *other : variables) names.push_back(other->name);
        if (utils_find_meant(key, names).empty()) return;
        slip = setter + " finds no " + quoted + utils_ask_for_meant(key, names);
    } else if (const char *own = get_type_name(variable->type)) {
        slip = quoted + " is set by SetVariable" + own + ", not by " + setter + '.';
    } else {
        slip = quoted + " is a colour: write to GetVariable(" + quoted + ")._vec4.";
    }
    script_tell_slip(fault_state, slip);
}

void VariableCopySettings(Variable *variable, const Variable &from) {
    static_cast<Named &>(*variable) = from;
    variable->flags = from.flags;
    variable->step = from.step;
    variable->range = from.range;
    utils_copy_text(variable->comment, from.comment);
}

Variable *VariableCopy(const Variable &variable) {
    Variable *copy = new Variable(variable);
    if (variable._string) copy->_string = strdup(variable._string);
    return copy;
}

void VariableFreeAll(List<Variable> *variables) {
    for (Variable *variable : *variables) VariableFree(variable);
    *variables = {};
}

Variable *VariableKeep(List<Variable> *variables, const char *key) {
    uint32_t uid = key ? UtilsKeyUid(key) : 0;
    if (!uid) return nullptr;
    Variable *variable = VariableAdd(variables, ('@' + std::to_string(uid)).c_str(), kWidget);
    if (variable) variable->flags = kVariableKept;
    return variable;
}

Variable *VariableTake(List<Variable> *variables, const char *name, VariableType type) {
    for (Variable *variable : *variables) {
        if (variable->type == type && strcmp(variable->name, name) == 0) {
            ListSwapRemove(variables, variable);
            return variable;
        }
    }
    return nullptr;
}

void VariablesFollow(List<Variable> *variables, const List<Variable> &wanted) {
    List<Variable> old = std::exchange(*variables, {});
    for (const Variable *like : wanted) {
        Variable *variable = VariableTake(&old, like->name, like->type);
        if (variable) {
            VariableCopySettings(variable, *like);
        } else {
            variable = VariableCopy(*like);
        }
        ListAdd(variables, variable);
    }
    VariableFreeAll(&old);
}

void variable_write_value(const Variable &variable, LuaText *text) {
    LuaTextPrint(text, "if var then ");
    switch (variable.type) {
    case kBool:
        LuaTextPrint(text, "var._bool=%b", variable._bool);
        break;
    case kInt:
        LuaTextPrint(text, "var._int=%d", variable._int);
        break;
    case kFloat:
        LuaTextPrint(text, "var._float=%f", variable._float);
        break;
    case kVec2:
        LuaTextPrint(text, "var._vec2=%v", variable._vec2);
        break;
    case kVec3:
        LuaTextPrint(text, "var._vec3=%v", variable._vec3);
        break;
    case kVec4:
    case kColor:
        LuaTextPrint(text, "var._vec4=%v", variable._vec4);
        break;
    case kQuat:
        LuaTextPrint(text, "var._quat=%v", variable._quat);
        break;
    case kString:
        LuaTextPrint(text, "var._string=%q", variable._string ? variable._string : "");
        break;
    case kWidget:
        break;
    }
    LuaTextPrint(text, " end\n");
}

void VariableWriteLua(const Variable &variable, LuaText *text) {
    ScriptSave(text, "var", &variable);
    variable_write_value(variable, text);
}

void VariablesWriteLua(const List<Variable, uint16_t> &variables, const char *owner, LuaText *text) {
    for (const Variable *variable : variables) {
        if (*variable->name == '.') continue;
        Named shown = utils_text_name(*variable);
        LuaTextLocal(text, "var", "%s:AddVariable(%q,%d)", owner, &shown, variable->type);
        if (*variable->name != *shown.name) LuaTextPrint(text, "var.name=%q\n", variable->name);
        VariableWriteLua(*variable, text);
    }
}
