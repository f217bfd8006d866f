#include "objs/bind/tuvo_value.h"

static ScriptValue *push_value(lua_State *L, const ScriptType *type, ScriptValue::Holder holder,
                               size_t copy_size) {
    auto *value = static_cast<ScriptValue *>(lua_newuserdata(L, sizeof(ScriptValue) + copy_size));
    value->mark = script_value_mark(value);
    value->type = type;
    value->holder = holder;
    value->parts = ScriptValue::kNone;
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

// The environment is a table of the views by name. Its number 1 is what has to live as long as they do.
static void push_parts(lua_State *L, ScriptValue *owner) {
    if (owner->parts == ScriptValue::kKept) {
        lua_getfenv(L, 1);
        return;
    }
    lua_createtable(L, 1, 4);
    if (owner->holder == ScriptValue::kView) {
        lua_getfenv(L, 1);
    } else {
        lua_pushvalue(L, 1);
    }
    lua_rawseti(L, -2, 1);
    lua_pushvalue(L, -1);
    lua_setfenv(L, 1);
    owner->parts = ScriptValue::kKept;
}

static bool is_scripts(ScriptValue::Holder holder) {
    return holder == ScriptValue::kCopy || holder == ScriptValue::kView;
}

static void push_new_view(lua_State *L, const ScriptType *type, ScriptValue::Holder holder, void *part) {
    if (holder == ScriptValue::kEngine) {
        script_push_record(L, type, part);
    } else {
        push_value(L, type, is_scripts(holder) ? ScriptValue::kView : holder, 0)->address = part;
    }
}

// Most of the engine's values are asked once and dropped, so their views are kept from the second time on.
void script_push_view(lua_State *L, const ScriptType *type, ScriptValue::Holder holder, void *part,
                      ScriptValue *owner) {
    if (owner->parts == ScriptValue::kKept) {
        lua_getfenv(L, 1);
        lua_pushvalue(L, 2);
        lua_rawget(L, -2);
        const auto *view = static_cast<const ScriptValue *>(lua_touserdata(L, -1));
        if (view && ScriptAddress(view) == part) return; // else the part moved or was freed meanwhile
    }
    push_new_view(L, type, holder, part);
    if (!is_scripts(holder) && owner->parts == ScriptValue::kNone) {
        owner->parts = ScriptValue::kAsked;
        return;
    }
    push_parts(L, owner);
    lua_pushvalue(L, 2);
    lua_pushvalue(L, -3);
    lua_rawset(L, -3);
    lua_setfenv(L, -2);
}
