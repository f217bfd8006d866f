#include "objs/lvm/tuvo_hook.h"

#include "objs/base/tuvo_dbg.h"
#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_utils.h"
#include "objs/lvm/tuvo_ldb.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_thread.h"

bool hook_tries_to_yield;

struct Yielded {};

static const char *yield_or_fail(lua_State *L, void *, size_t *) {
    lua_yield(L, 0);
    throw Yielded();
}

// Where Lua can't yield it raises an error, and it doesn't tell beforehand. Only a reader of code runs
// protected without counting as a native call, which would be one more reason not to yield.
bool HookYield(lua_State *L) {
    lua_Debug record;
    lua_getstack(L, 0, &record);
    lua_getinfo(L, "l", &record); // stores the position, which the error would lose
    hook_tries_to_yield = true;
    lua_load(L, yield_or_fail, nullptr, "");
    hook_tries_to_yield = false;
    lua_pop(L, 1);
    return lua_status(L) == LUA_YIELD;
}

static constexpr uint32_t kWatchdogLimit = 5000; // milliseconds

static bool is_watched(const LvmThread *thread) {
    return dbg_state && !((thread->event_mask | thread->error_mask) >> kOnIgnoreNotResponding & 1);
}

static bool is_inside_native_call(lua_State *L) {
    lua_Debug record;
    for (int level = 0; lua_getstack(L, level, &record); ++level) {
        lua_getinfo(L, "S", &record);
        if (*record.what == 'C') return true;
    }
    return false;
}

static void lvm_check_not_responding(LvmThread *thread, int line) {
    if (utils_milliseconds() - thread->watchdog_time < kWatchdogLimit) return;
    if (is_inside_native_call(thread->state)) return;
    thread->error_bits |= kThreadStopped;
    lua_pushfstring(thread->state, "%d: The thread has stop responding.", line);
    lua_error(thread->state);
}

static constexpr int kSliceCheck = 100; // instructions, among which may be long native calls

static void on_hook(lua_State *L, lua_Debug *record) {
    LvmThread *thread = lvm->running_thread;
    bool is_its_own = thread && thread->state == L; // and not a coroutine that the script made
    if (!is_its_own || lua_status(L) == LUA_YIELD) return;
    if (record->event == LUA_HOOKCOUNT) {
        if (utils_milliseconds() - thread->watchdog_time >= thread->slice) HookYield(L);
    } else if (is_watched(thread) || ldb.started) {
        if (is_watched(thread)) lvm_check_not_responding(thread, record->currentline);
        if (ldb.started) ldb_line(thread, record->currentline);
    } else {
        HookUpdate(thread);
    }
}

void HookUpdate(LvmThread *thread) {
    int line = is_watched(thread) || ldb.started ? LUA_MASKLINE : 0;
    int count = thread->slice ? LUA_MASKCOUNT : 0;
    lua_sethook(thread->state, on_hook, line | count, kSliceCheck);
}
