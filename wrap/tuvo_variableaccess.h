// What classes that own variables share: finding one, and reading or writing its value by its name in one
// call.
//     using Variables = VariableAccess<Material>;
//     method("GetVariable", Variables::find),
//     ...
//     static const std::vector<ScriptMember> kMaterial = Variables::add_accessors({ the class's own rows });
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_variable.h"

template <class T> inline constexpr VariableType variable_type = {};
template <> inline constexpr VariableType variable_type<bool> = VariableType::kBool;
template <> inline constexpr VariableType variable_type<int32_t> = VariableType::kInt;
template <> inline constexpr VariableType variable_type<float> = VariableType::kFloat;
template <> inline constexpr VariableType variable_type<vec2> = VariableType::kVec2;
template <> inline constexpr VariableType variable_type<vec3> = VariableType::kVec3;
template <> inline constexpr VariableType variable_type<vec4> = VariableType::kVec4;

template <class Owner> struct VariableAccess {
    static Variable *find(const Owner *owner, const char *key) { return ListFind(owner->variables, key); }

    static Variable *at(const Owner *owner, uint8_t index) {
        return index < owner->variables.count ? owner->variables[index] : nullptr;
    }

    static int64_t index(const Owner *owner, const Variable *variable) {
        return ListIndex(owner->variables, variable);
    }

    // 0, false or a zero vector when there is none of the type. Colours read as vectors.
    template <class T> static T get(const Owner *owner, const char *key) {
        const Variable *variable = find(owner, key);
        VariableType type = variable ? variable->type : VariableType::kWidget;
        if (type == VariableType::kColor) type = VariableType::kVec4;
        return type == variable_type<T> ? reinterpret_cast<const T &>(variable->_vec4) : T{};
    }

    template <class T> static bool set(const Owner *owner, const char *key, T value) {
        Variable *variable = find(owner, key);
        if (!variable || variable->type != variable_type<T>) return false;
        reinterpret_cast<T &>(variable->_vec4) = value;
        return true;
    }

    static const char *get_string(const Owner *owner, const char *key) {
        const Variable *variable = find(owner, key);
        return variable ? variable->_string : nullptr;
    }

    static bool set_string(const Owner *owner, const char *key, const char *text) {
        Variable *variable = find(owner, key);
        if (!variable || variable->type != VariableType::kString) return false;
        VariableSetString(variable, text);
        return true;
    }

    // Between the class's own rows.
    static std::vector<ScriptMember> add_accessors(std::vector<ScriptMember> rows,
                                                   const std::vector<ScriptMember> &more = {}) {
        rows.insert(rows.end(), {
                                    method("GetVariableBool", get<bool>),
                                    method("SetVariableBool", set<bool>),
                                    method("GetVariableInt", get<int32_t>),
                                    method("SetVariableInt", set<int32_t>),
                                    method("GetVariableFloat", get<float>),
                                    method("SetVariableFloat", set<float>),
                                    method("GetVariableVec2", get<vec2>),
                                    method("SetVariableVec2", set<vec2>),
                                    method("GetVariableVec3", get<vec3>),
                                    method("SetVariableVec3", set<vec3>),
                                    method("GetVariableVec4", get<vec4>),
                                    method("SetVariableVec4", set<vec4>),
                                });
        rows.insert(rows.end(), more.begin(), more.end());
        return rows;
    }
};
