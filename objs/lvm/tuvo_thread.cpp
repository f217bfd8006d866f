#include "objs/lvm/tuvo_thread.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_hook.h"
#include "objs/lvm/tuvo_ldb.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_script.h"

#include <cmath>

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

// Scripts see 0.1 where a float holds the nearest thing to it: six decimals, unless the number is so small
// that they would cut it. The product is exact.
static double get_decimals(float value) {
    static constexpr double kMostLost = 1e-5; // of the value
    double six_decimals = std::nearbyint(double(value) * 1e6) / 1e6;
    return std::fabs(six_decimals - value) <= kMostLost * std::fabs(value) ? six_decimals : value;
}

// False for the types that scripts have no global for.
static bool push_value(lua_State *L, const Variable &variable) {
    auto part = [](float value) { return float(get_decimals(value)); };
    const vec4 &v = variable._vec4;
    switch (variable.type) {
    case kBool:
        lua_pushboolean(L, variable._bool);
        return true;
    case kInt:
        lua_pushnumber(L, variable._int);
        return true;
    case kFloat:
        lua_pushnumber(L, get_decimals(variable._float));
        return true;
    case kVec2:
        ScriptPushCopy(L, vec2{part(v.x), part(v.y)});
        return true;
    case kVec3:
        ScriptPushCopy(L, vec3{part(v.x), part(v.y), part(v.z)});
        return true;
    case kVec4:
    case kColor:
        ScriptPushCopy(L, vec4{part(v.x), part(v.y), part(v.z), part(v.w)});
        return true;
    case kString:
        lua_pushstring(L, variable._string ? variable._string : "");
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
        if (is_set || !push_value(thread->state, *variable)) continue;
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
