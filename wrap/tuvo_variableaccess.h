// Reading and writing a variable by its name in one call, for classes that own some:
//     using Variables = VariableAccess<MaterialGetVariable>;
//     method("GetVariableFloat", Variables::get<float>),
//     method("SetVariableFloat", Variables::set<float>),
#pragma once

#include "objs/lvm/tuvo_variable.h"

template <class T> inline constexpr VariableType variable_type = {};
template <> inline constexpr VariableType variable_type<bool> = VariableType::kBool;
template <> inline constexpr VariableType variable_type<int32_t> = VariableType::kInt;
template <> inline constexpr VariableType variable_type<float> = VariableType::kFloat;
template <> inline constexpr VariableType variable_type<vec2> = VariableType::kVec2;
template <> inline constexpr VariableType variable_type<vec3> = VariableType::kVec3;
template <> inline constexpr VariableType variable_type<vec4> = VariableType::kVec4;

template <auto Find> struct VariableAccess;
template <class Owner, Variable *(*Find)(const Owner *, const char *)> struct VariableAccess<Find> {
    // 0, false or a zero vector when there is none of the type. Colours read as vectors.
    template <class T> static T get(const Owner *owner, const char *key) {
        const Variable *variable = Find(owner, key);
        VariableType type = variable ? variable->type : VariableType::kWidget;
        if (type == VariableType::kColor) type = VariableType::kVec4;
        return type == variable_type<T> ? reinterpret_cast<const T &>(variable->_vec4) : T{};
    }

    template <class T> static bool set(const Owner *owner, const char *key, T value) {
        Variable *variable = Find(owner, key);
        if (!variable || variable->type != variable_type<T>) return false;
        reinterpret_cast<T &>(variable->_vec4) = value;
        return true;
    }

    static const char *get_string(const Owner *owner, const char *key) {
        const Variable *variable = Find(owner, key);
        return variable ? variable->_string : nullptr;
    }

    static bool set_string(const Owner *owner, const char *key, const char *text) {
        Variable *variable = Find(owner, key);
        if (!variable || variable->type != VariableType::kString) return false;
        VariableSetString(variable, text);
        return true;
    }
};
