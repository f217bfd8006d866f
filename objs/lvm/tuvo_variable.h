// One named, typed value with editing hints. Scripts expose their tunable globals as Variables; scenes,
// objects, materials and shaders keep values of their own in them.
#pragma once

#include "objs/base/tuvo_list.h"
#include "objs/base/tuvo_luatext.h"
#include "objs/math/tuvo_types.h"

#include <span>

enum class VariableType : int32_t {
    kBool = 'b',
    kInt = 'i',
    kFloat = 'f',
    kVec2 = 'p',
    kVec3 = 'v',
    kVec4 = 'h',
    kColor = 'c',
    kQuat = 'q',
    kString = 's',
    kWidget = 'w', // no value of its own, like any other letter
};

enum VariableFlag : uint32_t {
    kVariableReadOnly = 1, // an editing hint
    kVariableUniform = 2,  // materials hand an object's variable to the shader
    kVariableConstant = 4, // a thread's globals get the value once, and again when it was set anew
    kVariablePushed = 8,   // they have it
    kVariableKept = 16,    // its code is missing: the type is that of the first value it gets
};

struct Variable : Named {
    Variable() : _vec4{0, 0, 0, 0} {}

    VariableType type = VariableType::kWidget; // never changes otherwise
    uint32_t flags = 0;
    float step = 0;
    vec2 range;
    char comment[128] = "";

    union {
        vec4 _vec4; // colours too
        bool _bool;
        int32_t _int;
        float _float;
        vec2 _vec2;
        vec3 _vec3;
        quat _quat;
    };
    char *_string = nullptr; // null until one is set
    double number = 0;       // that a thread's script sees, as long as _float is the nearest float to it
};

Variable *VariableNew(const char *text, VariableType type); // "name" or "name@uid"
// The uid follows from the name. Threads and materials save values for the variables of their code by uid,
// and find them again though the code was built anew and never saved.
Variable *VariableNewNamed(const std::string &name, VariableType type);
void VariableFree(Variable *variable);
bool VariableSetString(Variable *variable, const char *text); // false when there is nothing to store

// Says in the log why SetVariableFloat and the like have set nothing: the variable is of another type, or one
// is called almost like that. Otherwise scripts may mean all that have it.
void variable_tell_unset(std::span<Variable *const> variables, const Variable *variable, const char *key,
                         VariableType type);

// Takes over the identity and the editing hints, not the value.
void VariableCopySettings(Variable *variable, const Variable &from);

Variable *VariableCopy(const Variable &variable);
void VariableFreeAll(List<Variable> *variables);

// Null when the list is full. The text is "name" or "name@uid".
template <class Count>
Variable *VariableAdd(List<Variable, Count> *variables, const char *text, VariableType type) {
    Variable *variable = VariableNew(text, type);
    if (ListAdd(variables, variable)) return variable;
    VariableFree(variable);
    return nullptr;
}

// Saved text sets a value by the uid, and the code that would say more of it is missing. The variable keeps
// the value until the code is there again. Null for a name, or when there is no room.
Variable *VariableKeep(List<Variable> *variables, const char *key);

// Out of the list; null when it has none of this name and type.
Variable *VariableTake(List<Variable> *variables, const char *name, VariableType type);
// Gives a list its own copies of those that are wanted, in their order. Those that it has already keep their
// values.
void VariablesFollow(List<Variable> *variables, const List<Variable> &wanted);

// Append the lines that set the variable called "var" in a saved text.
void VariableWriteLua(const Variable &variable, LuaText *text);
// All that aren't hidden by a '.' before their name, of the record in the owner's variable.
void VariablesWriteLua(const List<Variable, uint16_t> &variables, const char *owner, LuaText *text);
void variable_write_value(const Variable &variable, LuaText *text);
