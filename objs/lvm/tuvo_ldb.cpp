#include "objs/lvm/tuvo_ldb.h"

#include "objs/lvm/tuvo_hook.h"
#include "objs/lvm/tuvo_ldbtext.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/lvm/tuvo_script.h"

#include <utility>

_Ldb ldb;

static bool is_deeper(lua_State *L, int depth) {
    lua_Debug record;
    return lua_getstack(L, depth, &record);
}

static void hold(LvmThread *thread, int line, int level) {
    ldb.run = ldb.break_request = false;
    ldb.lvmthread = thread;
    ldb.currentline = line;
    ldb.event = app_event.type;
    lua_gc(lvm->state, LUA_GCSTOP, 0);
    if (ldb.on_break) ldb.on_break(thread->state, &ldb);

    std::string text = LdbWriteText(thread, level);
    StreamSetData(&ldb.callstack, text);
    StreamSetData(&ldb.userdata, text);
    ++ldb.revision;
    if (ldb.on_snapshot) ldb.on_snapshot();
}

void ldb_line(LvmThread *thread, int line) {
    if (!thread->handler || ldb.lvmthread || line <= 0) return;
    LdbResumed *resumed = ldb.resumed.thread == thread ? &ldb.resumed : nullptr;
    if (resumed) {
        if (line == resumed->line) return;
        resumed->line = -1;
    }
    bool stops;
    if (resumed && resumed->step != LdbStep::kNone) {
        stops = resumed->step == LdbStep::kInto || !is_deeper(thread->state, resumed->depth);
    } else {
        Script *script = thread->script;
        stops = ldb.break_request ||
                (script && script->activate_breakpoints && CodeGetBreakpoint(script, line).enabled);
    }
    if (stops && HookYield(thread->state)) hold(thread, line, 0);
}

void ldb_break_on_error(LvmThread *thread, int level) {
    if (!ldb.started || !thread->handler || ldb.lvmthread) return;
    lua_Debug record;
    for (; lua_getstack(thread->state, level, &record); ++level) {
        lua_getinfo(thread->state, "l", &record);
        if (record.currentline > 0) return hold(thread, record.currentline, level);
    }
}

static bool is_suspended(const LvmThread *thread) { return thread && lua_status(thread->state) == LUA_YIELD; }

static void resume(LvmThread *thread, LdbResumed resumed, int event) {
    while (is_deeper(thread->state, resumed.depth)) ++resumed.depth;
    EventScope scope(event);
    std::swap(resumed, ldb.resumed);
    LvmThreadResume(thread);
    ldb.resumed = resumed;
}

static void go_on(LdbStep step) {
    LvmThread *thread = ldb.lvmthread;
    LdbResumed resumed = {thread, ldb.currentline, step};
    int event = ldb.event;

    ldb.run = true;
    ldb.break_request = false;
    ldb.lvmthread = nullptr;
    ldb.currentline = ldb.event = -1;
    StreamClear(&ldb.callstack);
    ++ldb.revision;
    lua_gc(lvm->state, LUA_GCRESTART, 0);

    if (is_suspended(thread)) resume(thread, resumed, event); // others have failed
    if (ldb.run) AppGoOn();
}

void LdbRun() {
    if (ldb.started && !ldb.run) go_on(LdbStep::kNone);
}

void LdbBreak() {
    if (!ldb.run) return;
    ldb.run = false;
    ldb.break_request = true;
}

void LdbStepOver() {
    if (is_suspended(ldb.lvmthread)) go_on(LdbStep::kOver);
}

void LdbStepInto() {
    if (is_suspended(ldb.lvmthread)) go_on(LdbStep::kInto);
}

void ldb_release_script(const Asset *asset) {
    LvmThread *thread = ldb.lvmthread;
    if (!thread || !asset || !thread->script || thread->script->asset != asset) return;
    LvmThreadAbandon(thread);
    LdbRun();
}

static void update_hooks() {
    for (LvmThread *thread : lvm->lvmthreads) HookUpdate(thread);
}

void LdbStart() {
    if (ldb.started) return;
    ldb.started = ldb.run = true;
    ldb.revision = 0;
    update_hooks();
}

void LdbStop() {
    if (!ldb.started) return;
    ldb.started = false;
    update_hooks();
    if (!ldb.run) go_on(LdbStep::kNone);
    ldb.run = false;
    StreamFree(&ldb.callstack);
    StreamFree(&ldb.userdata);
}
