// What classes that own variables share: finding one, and reading or writing its value by its name in one
// call.
//     using Variables = VariableAccess<Material>;
//     method("GetVariable", Variables::find),
//     ...
//     static const std::vector<ScriptMember> kMaterial = Variables::add_accessors({ the class's own rows });
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_variable.h"
#include "wrap/tuvo_listed.h"

#include <array>
#include <bit>

template <class T> inline constexpr VariableType variable_type = {};
template <> inline constexpr VariableType variable_type<bool> = VariableType::kBool;
template <> inline constexpr VariableType variable_type<int32_t> = VariableType::kInt;
template <> inline constexpr VariableType variable_type<float> = VariableType::kFloat;
template <> inline constexpr VariableType variable_type<vec2> = VariableType::kVec2;
template <> inline constexpr VariableType variable_type<vec3> = VariableType::kVec3;
template <> inline constexpr VariableType variable_type<vec4> = VariableType::kVec4;
template <> inline constexpr VariableType variable_type<quat> = VariableType::kQuat;

template <class Owner> struct VariableAccess : Listed<&Owner::variables> {
    using Listed<&Owner::variables>::find;

    // With the variables of code that saved text can't have: a thread's script, a material's shader.
    template <auto Code> static Variable *find_or_keep(Owner *owner, const char *key) {
        Variable *variable = find(owner, key);
        return variable || !(owner->*Code).missing ? variable : VariableKeep(&owner->variables, key);
    }

    // All zero when there is none of the type, a quaternion too. Colours read as vectors.
    template <class T> static T get_value(Owner *owner, const char *key) {
        const Variable *variable = find(owner, key);
        VariableType type = variable ? variable->type : VariableType::kWidget;
        if (type == VariableType::kColor) type = VariableType::kVec4;
        if (type == variable_type<T>) return reinterpret_cast<const T &>(variable->_vec4);
        return std::bit_cast<T>(std::array<char, sizeof(T)>{});
    }

    // Null when there is none of the type, which the log tells.
    static Variable *find_to_set(Owner *owner, const char *key, VariableType type) {
        Variable *variable = find(owner, key);
        if (variable && variable->type == type) return variable;
        if constexpr (requires { owner->shader; }) {
            if (owner->shader && !owner->shader->program) return nullptr; // the log has told why
        }
        variable_tell_unset(std::span<Variable *const>(owner->variables), variable, key, type);
        return nullptr;
    }

    template <class T> static bool set_value(Owner *owner, const char *key, T value) {
        Variable *variable = find_to_set(owner, key, variable_type<T>);
        if (variable) reinterpret_cast<T &>(variable->_vec4) = value;
        return variable;
    }

    static const char *get_string(Owner *owner, const char *key) {
        const Variable *variable = find(owner, key);
        return variable ? variable->_string : nullptr;
    }

    static bool set_string(Owner *owner, const char *key, const char *text) {
        Variable *variable = find_to_set(owner, key, VariableType::kString);
        if (variable) VariableSetString(variable, text);
        return variable;
    }

    // Between the class's own rows.
    static std::vector<ScriptMember> add_accessors(std::vector<ScriptMember> rows,
                                                   const std::vector<ScriptMember> &more = {}) {
        rows.insert(rows.end(), {
                                    method("GetVariableBool", get_value<bool>),
                                    method("SetVariableBool", set_value<bool>).expects(",bool const"),
                                    method("GetVariableInt", get_value<int32_t>),
                                    method("SetVariableInt", set_value<int32_t>).expects(",int const"),
                                    method("GetVariableFloat", get_value<float>),
                                    method("SetVariableFloat", set_value<float>).expects(",float const"),
                                    method("GetVariableVec2", get_value<vec2>),
                                    method("SetVariableVec2", set_value<vec2>),
                                    method("GetVariableVec3", get_value<vec3>),
                                    method("SetVariableVec3", set_value<vec3>),
                                    method("GetVariableVec4", get_value<vec4>),
                                    method("SetVariableVec4", set_value<vec4>),
                                });
        rows.insert(rows.end(), more.begin(), more.end());
        return rows;
    }
};

// The module functions for records that declare variables: scripts may give nil for the record.
template <class Record> struct VariableFunctions {
    static Variable *add(Record *record, const char *text, VariableType type) {
        return record ? VariableAdd(&record->variables, text, type) : nullptr;
    }
    static Variable *get(const Record *record, const char *key) {
        return record ? ListFind(record->variables, key) : nullptr;
    }
    static void clear(Record *record) {
        if (record) VariableFreeAll(&record->variables);
    }

    static std::vector<ScriptMember> add_functions(std::vector<ScriptMember> rows) {
        rows.insert(rows.end(), {
                                    method("AddVariable", add).expects(",,VariableType const"),
                                    method("GetVariable", get),
                                    method("ClearVariables", clear),
                                });
        return rows;
    }
};
