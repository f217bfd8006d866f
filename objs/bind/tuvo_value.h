// What a script holds when it holds something of the engine's: a reference to a record, a view of a part of
// one, or a copy of its own.
#pragma once

#include "objs/base/tuvo_ref.h"

#include <cstddef>
#include <cstdint>
#include <lua.hpp>

struct ScriptClass;
struct ScriptFields;
struct ScriptMember;

// The script side of a C++ type. Rows, wrappers and engine code find it through script_type<T>, for which a
// declaration of T is enough; it has a name from the moment its module opened.
struct ScriptType {
    const char *name = nullptr;        // "vec3"
    const ScriptClass *info = nullptr; // null for types that scripts can only hold and pass on
    const ScriptType *passes_as = nullptr;
    int metatable = LUA_NOREF;
    ScriptFields *fields = nullptr;
};

template <class T> inline ScriptType script_type;

// The payload of a Lua userdata. A copy's bytes lie right behind it.
struct ScriptValue {
    enum Holder : uint8_t {
        kEngine, // a record that may be freed: asked for its address at every use
        kStatic, // memory that lives as long as the process
        kCopy,   // the script's own
        kView,   // a part of a script's own copy, which the value's environment keeps alive
    };

    uint32_t mark; // tells our values from any other userdata, with or without a metatable
    Holder holder;
    enum Parts : uint8_t { kNone, kAsked, kKept } parts; // views of them that the value's environment keeps
    const ScriptType *type;
    union {
        Ref ref;
        void *address;
    };
};

inline uint32_t script_value_mark(const ScriptValue *value) {
    return uint32_t((uintptr_t(value) * 0x9E3779B97F4A7C15ull) >> 32);
}

// Null for anything that isn't one of ours.
inline ScriptValue *ScriptGetValue(lua_State *L, int index) {
    auto *value = static_cast<ScriptValue *>(lua_touserdata(L, index));
    if (!value || lua_objlen(L, index) < sizeof(ScriptValue)) return nullptr; // a light one has no length
    return value->mark == script_value_mark(value) ? value : nullptr;
}

// Null once the record is gone.
inline void *ScriptAddress(const ScriptValue *value) {
    return value->holder == ScriptValue::kEngine ? RefGet(value->ref) : value->address;
}

inline bool ScriptTypeIs(const ScriptType *type, const ScriptType *wanted) {
    while (type && type != wanted) type = type->passes_as;
    return type;
}

void script_push_record(lua_State *L, const ScriptType *type, const void *record); // nil for null
void script_push_static(lua_State *L, const ScriptType *type, const void *record);
// Gives the place of the copy's bytes.
void *script_push_copy(lua_State *L, const ScriptType *type, size_t size);
// A view of a part, which lies where the holder says. It belongs to the value at index 1, under the name
// at 2.
void script_push_view(lua_State *L, const ScriptType *type, ScriptValue::Holder holder, void *part,
                      ScriptValue *owner);

template <class T> void ScriptPush(lua_State *L, T *record) {
    script_push_record(L, &script_type<T>, record);
}

template <class T> void ScriptPushCopy(lua_State *L, const T &value) {
    new (script_push_copy(L, &script_type<T>, sizeof(T))) T(value);
}

// The error that ended a script while another one waits for the engine: a reference to its value, or
// LUA_NOREF. The engine finishes what it does first; then the error is raised in the script that called.
extern int script_error;

// A number or a flag of the engine's that scripts may write. Whoever sets it again and again, as animations
// do, finds it once.
struct ScriptNumber {
    // What lies at its place. Only the row can write what a function has to hear of, or what is a single bit.
    enum Type : uint8_t { kNone, kByRow, kUnsigned8, kUnsigned16, kInt32, kFloat, kBool, kDouble };

    Type type = kNone;
    const ScriptClass *owner = nullptr;
    const ScriptMember *row = nullptr;
    RefOf<void> record; // the row's
    RefOf<void> place;
};

ScriptNumber ScriptFindNumber(lua_State *L, int index, const char *name); // of the value at the index

// Makes it kept * what it is + added, unless it is that already. For a protected call, with this as light
// userdata.
struct ScriptNumberChange {
    ScriptNumber number;
    double kept, added;
};
int ScriptChangeNumber(lua_State *L);
