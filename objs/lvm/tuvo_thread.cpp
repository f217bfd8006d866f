#include "objs/lvm/tuvo_thread.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_hook.h"
#include "objs/lvm/tuvo_ldb.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_script.h"

#include <charconv>
#include <iterator>

using enum VariableType;

static void open_state(LvmThread *thread) {
    lua_State *L = thread->state = lua_newthread(lvm->state);
    thread->registry_ref = luaL_ref(lvm->state, LUA_REGISTRYINDEX);

    // Only a thread that was resumed before may yield out of a plain call, though there is nothing to resume
    // yet.
    lua_resume(L, 0);
    lua_settop(L, 0);
    HookUpdate(thread);
}

// They fall back to those of the main state.
static void open_globals(lua_State *L) {
    lua_newtable(L);
    lua_newtable(L);
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    lua_setfield(L, -2, "__index");
    lua_setmetatable(L, -2);
    lua_replace(L, LUA_GLOBALSINDEX);
}

// The Lua thread may still be running: it stays until no dispatch is under way.
static void release_state(LvmThread *thread) {
    RefRetire(reinterpret_cast<void *>(intptr_t(thread->registry_ref)),
              [](void *reference) { luaL_unref(lvm->state, LUA_REGISTRYINDEX, int(intptr_t(reference))); });
}

LvmThread *LvmThreadNew(Handler *handler, const char *text) {
    LvmThread *thread = new LvmThread;
    utils_parse_name_uid(thread, text);
    thread->handler = handler;
    open_state(thread);
    open_globals(thread->state);
    ListAdd(&lvm->lvmthreads, thread);
    return thread;
}

void LvmThreadFree(LvmThread *thread) {
    bool is_held = ldb.lvmthread == thread;
    if (thread->handler) ListRemove(&thread->handler->lvmthreads, thread);
    thread->handler = nullptr;
    LvmThreadSetScript(thread, nullptr);
    release_state(thread);
    LvmInvalidate(thread);
    ListSwapRemove(&lvm->lvmthreads, thread);
    RefRetire(thread);
    if (is_held) LdbRun();
}

void LvmThreadRestart(LvmThread *thread) {
    release_state(thread);
    thread->error_bits = 0;
    open_state(thread);
    open_globals(thread->state);
}

void LvmThreadAbandon(LvmThread *thread) {
    lua_pushvalue(thread->state, LUA_GLOBALSINDEX);
    lua_xmove(thread->state, lvm->state, 1);
    release_state(thread);
    open_state(thread);
    lua_xmove(lvm->state, thread->state, 1);
    lua_replace(thread->state, LUA_GLOBALSINDEX);
}

std::string lvmthread_get_name(const LvmThread *thread) {
    const Asset *asset = thread->script ? thread->script->asset : nullptr;
    return asset ? std::string(asset->name) + ".scr" : std::string();
}

void lvmthread_take_events(LvmThread *thread) {
    thread->event_mask = thread->script ? thread->script->event_mask : 0;
    thread->error_mask = 0;
    if (thread->handler) thread->handler->knows_events = false;
}

void LvmThreadSetScript(LvmThread *thread, Script *script) {
    thread->script = script;
    VariableFreeAll(&thread->variables);
    lvmthread_take_events(thread);
    thread->script_revision = 0;
    if (script) LvmThreadSyncVariables(thread);
}

void LvmThreadSyncVariables(LvmThread *thread) {
    ProfilerZone zone("LvmThreadSyncVariables");
    if (!thread->script || thread->script->revision == thread->script_revision) return;
    VariablesFollow(&thread->variables, thread->script->variables);
}

void lvmthread_set_global(LvmThread *thread, const char *name) {
    lua_pushstring(thread->state, name);
    lua_insert(thread->state, -2);
    lua_rawset(thread->state, LUA_GLOBALSINDEX);
}

// The shortest number that the float stands for, such as 0.1.
static double get_decimals(float value) {
    char digits[64];
    char *end = std::to_chars(digits, std::end(digits), value, std::chars_format::fixed).ptr;
    double number = value;
    std::from_chars(digits, end, number);
    return number;
}

// Before the first event, the global holds what the script has set: more exactly than a float can.
static void take_number(lua_State *L, Variable *variable) {
    lua_pushstring(L, variable->name);
    lua_rawget(L, LUA_GLOBALSINDEX);
    if (lua_type(L, -1) == LUA_TNUMBER) variable->number = lua_tonumber(L, -1);
    lua_pop(L, 1);
}

// False for the types that scripts have no global for.
static bool push_value(lua_State *L, Variable *variable) {
    switch (variable->type) {
    case kBool:
        lua_pushboolean(L, variable->_bool);
        return true;
    case kInt:
        lua_pushnumber(L, variable->_int);
        return true;
    case kFloat:
        if (!(variable->flags & kVariablePushed)) take_number(L, variable);
        if (float(variable->number) != variable->_float) variable->number = get_decimals(variable->_float);
        lua_pushnumber(L, variable->number);
        return true;
    case kVec2:
        ScriptPushCopy(L, variable->_vec2);
        return true;
    case kVec3:
        ScriptPushCopy(L, variable->_vec3);
        return true;
    case kVec4:
    case kColor:
        ScriptPushCopy(L, variable->_vec4);
        return true;
    case kString:
        lua_pushstring(L, variable->_string ? variable->_string : "");
        return true;
    default:
        return false;
    }
}

void LvmThreadUpdateVariables(LvmThread *thread) {
    if (!thread->variables.count) return;
    ProfilerZone zone("LvmThreadUpdateVariables");
    for (Variable *variable : thread->variables) {
        bool is_set = variable->flags & kVariableConstant && variable->flags & kVariablePushed;
        if (is_set || !push_value(thread->state, variable)) continue;
        lvmthread_set_global(thread, variable->name);
        variable->flags |= kVariablePushed;
    }
}

void LvmThreadWriteLua(LvmThread *thread, LuaText *text) {
    ScriptSave(text, "thr", thread);
    uint32_t uid = thread->script.uid();
    if (!uid) return;
    LuaTextPrint(text, "thr:SetScript(Lib:GetScript(%u))\n", uid);
    LvmThreadSyncVariables(thread);
    for (const Variable *variable : thread->variables) {
        LuaTextLocal(text, "var", "thr:GetVariable(%u)", variable->uid);
        variable_write_value(*variable, text);
    }
}
