#include "objs/bind/tuvo_value.h"

static ScriptValue *push_value(lua_State *L, const ScriptType *type, ScriptValue::Holder holder,
                               size_t copy_size) {
    auto *value = static_cast<ScriptValue *>(lua_newuserdata(L, sizeof(ScriptValue) + copy_size));
    value->mark = script_value_mark(value);
    value->type = type;
    value->holder = holder;
    if (type->metatable != LUA_NOREF) {
        lua_rawgeti(L, LUA_REGISTRYINDEX, type->metatable);
        lua_setmetatable(L, -2);
    }
    return value;
}

void script_push_record(lua_State *L, const ScriptType *type, const void *record) {
    if (!record) {
        lua_pushnil(L);
        return;
    }
    push_value(L, type, ScriptValue::kEngine, 0)->ref = RefTo(record);
}

void script_push_static(lua_State *L, const ScriptType *type, const void *record) {
    push_value(L, type, ScriptValue::kStatic, 0)->address = const_cast<void *>(record);
}

void *script_push_copy(lua_State *L, const ScriptType *type, size_t size) {
    ScriptValue *value = push_value(L, type, ScriptValue::kCopy, size);
    return value->address = value + 1;
}

void script_push_view(lua_State *L, const ScriptType *type, void *part, int owner_index) {
    lua_pushvalue(L, owner_index);
    const auto *owner = static_cast<const ScriptValue *>(lua_touserdata(L, -1));
    push_value(L, type, ScriptValue::kView, 0)->address = part;
    if (owner->holder == ScriptValue::kView) {
        lua_getfenv(L, -2); // already holds the copy that both are parts of
    } else {
        lua_createtable(L, 1, 0);
        lua_pushvalue(L, -3);
        lua_rawseti(L, -2, 1);
    }
    lua_setfenv(L, -2);
    lua_remove(L, -2);
}
