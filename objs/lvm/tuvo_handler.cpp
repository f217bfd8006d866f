#include "objs/lvm/tuvo_handler.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_value.h"
#include "objs/lvm/tuvo_ldb.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_script.h"

#include <cstring>

LvmThread *HandlerAddThread(Handler *handler, const char *text) {
    LvmThread *thread = LvmThreadNew(handler, text);
    if (ListAdd(&handler->lvmthreads, thread)) return thread;
    LvmThreadFree(thread);
    return nullptr;
}

LvmThread *HandlerGetThread(const Handler &handler, const char *key) {
    return ListFind(handler.lvmthreads, key, [](const LvmThread *thread) -> const char * {
        return thread->script && thread->script->asset ? thread->script->asset->name : nullptr;
    });
}

bool HandlerSetThreadIndex(Handler *handler, LvmThread *thread, uint8_t index) {
    return ListMove(&handler->lvmthreads, thread, index);
}

bool HandlerRemoveThread(Handler *handler, LvmThread *thread) {
    return ListFree(&handler->lvmthreads, thread, LvmThreadFree);
}

void HandlerClear(Handler *handler) {
    LvmInvalidate(handler);
    HandlerRemoveThread(handler, nullptr);
    ListClear(&handler->lvmthreads);
    for (EventCallback *callback : handler->callbacks) delete callback;
    ListClear(&handler->callbacks);
}

static bool is_event(int event) { return event >= 0 && event < kEventCount; }

static bool has_bit(uint64_t mask, int event) { return mask >> event & 1; }

bool HandlerCanDispatchEvent(const Handler &handler, int event) {
    if (ldb.lvmthread || handler.hold || !is_event(event)) return false;
    for (const LvmThread *thread : handler.lvmthreads) {
        if (thread->enabled && has_bit(thread->event_mask | thread->error_mask, event)) return true;
    }
    for (const EventCallback *callback : handler.callbacks) {
        if (callback->event == event && callback->function) return true;
    }
    return false;
}

// Most events tell a thread what it heard the frame before. Then the old values of the globals "event" and
// "this" stay, and an update makes no garbage.
static const ScriptValue *get_value(lua_State *L, const char *name, const ScriptType *type) {
    lua_pushstring(L, name);
    lua_rawget(L, LUA_GLOBALSINDEX);
    const ScriptValue *value = ScriptGetValue(L, -1);
    lua_pop(L, 1);
    return value && value->type == type ? value : nullptr;
}

// A copy of the event block, which the script may keep and change.
static void set_event(LvmThread *thread) {
    const ScriptValue *value = get_value(thread->state, "event", &script_type<AppEvent>);
    if (value && value->holder == ScriptValue::kCopy && !memcmp(value->address, &app_event, sizeof app_event))
        return;
    ScriptPushCopy(thread->state, app_event);
    lvmthread_set_global(thread, "event");
}

// False, and nothing pushed, when the global "this" stands for the record already.
template <class T> static bool push_subject(lua_State *L, T *record) {
    const ScriptValue *value = record ? get_value(L, "this", &script_type<T>) : nullptr;
    if (value && ScriptAddress(value) == record) return false;
    ScriptPush(L, record);
    return true;
}

static bool push_this(lua_State *L) {
    switch (app_prelude.selector) {
    case kThisApp:
        lua_getglobal(L, "App");
        return true;
    case kThisScene:
        return push_subject<Scene>(L, app_event.scene);
    case kThisObject:
        return push_subject<Object>(L, app_event.object);
    case kThisMaterial:
        return push_subject<Material>(L, app_event.material);
    case kThisTouche:
        ScriptPushCopy(L, app_input.touches[app_prelude.slot]);
        return true;
    case kThisGamepad:
        ScriptPushCopy(L, app_input.gamepads[app_prelude.slot]);
        return true;
    default:
        lua_pushnil(L);
        return true;
    }
}

static void call_callbacks(Handler *handler, int event) {
    ListWalk walk(&handler->callbacks);
    while (EventCallback *callback = walk.next()) {
        if (callback->event == event && callback->function) callback->function();
    }
}

static bool runs_a_script(const LvmThread *thread) { return thread->script && thread->script->asset; }

// The script was rebuilt, or never ran in this thread.
static void restart_thread(LvmThread *thread) {
    thread->event_mask = thread->script->event_mask;
    thread->error_mask = 0;
    LvmThreadRestart(thread);
    LvmThreadSyncVariables(thread);
    thread->script_revision = thread->script->revision;
    LvmRun(thread, StreamView(thread->script->binary), lvmthread_get_name(thread).c_str());
}

// Whether it still is in an earlier event. A script that yields there by itself has ended it.
static bool is_waiting(LvmThread *thread) {
    if (lua_status(thread->state) != LUA_YIELD) return false;
    if (ldb.lvmthread == thread) return true;
    LvmThreadAbandon(thread);
    return false;
}

static void run_event(LvmThread *thread, int event) {
    if (is_waiting(thread)) return;
    if (runs_a_script(thread) && thread->script_revision != thread->script->revision) restart_thread(thread);
    if (!thread->enabled || !runs_a_script(thread) || !has_bit(thread->event_mask, event)) return;
    if (is_waiting(thread)) return; // held right at its start
    LvmThreadUpdateVariables(thread);
    lua_State *L = thread->state;
    set_event(thread);
    if (push_this(L)) lvmthread_set_global(thread, "this");
    lua_rawgeti(L, LUA_REGISTRYINDEX, lvm_event_chunks[event].function);
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    lua_setfenv(L, -2);
    std::string zone = pro ? lvmthread_get_name(thread) : "";
    if (pro) ProfilerZoneBegin(UtilsHash(zone), zone.c_str());
    LvmCall(thread);
    if (pro) ProfilerZoneEnd();
}

void HandlerDispatchEvent(Handler *handler, int event) {
    if (!is_event(event)) return;
    EventScope scope(event);
    call_callbacks(handler, event);
    ListWalk walk(&handler->lvmthreads);
    while (LvmThread *thread = walk.next()) {
        if (thread->enabled) run_event(thread, event);
    }
}

void HandlerDispatchEventL(Handler *handler, uint8_t index, int event) {
    if (!is_event(event) || index >= handler->lvmthreads.count) return;
    EventScope scope(event);
    run_event(handler->lvmthreads[index], event);
}

void HandlerDispatchEventC(Handler *handler, int event) {
    EventScope scope(event);
    call_callbacks(handler, event);
}

void EventRaise::begin(const Prelude &prelude) {
    if (!HandlerCanDispatchEvent(*handler, event)) return;
    outer = app_event;
    outer_prelude = app_prelude;
    app_prelude = prelude;
}

void EventRaise::end() {
    if (!event_dispatches) return;
    static_cast<EventSubject &>(app_event) = *outer;
    app_prelude = outer_prelude;
}

void EventRaise::dispatch() { HandlerDispatchEvent(handler, event); }

void HandlerWriteLua(const Handler &handler, LuaText *text) {
    for (LvmThread *thread : handler.lvmthreads) {
        LuaTextLocal(text, "thr", "hdl:AddThread(%q)", thread);
        LvmThreadWriteLua(thread, text);
    }
}

void HandlerWriteLuaOf(const Handler &handler, const char *owner, LuaText *text) {
    if (!handler.lvmthreads.count) return;
    LuaTextLocal(text, "hdl", "%s.handler", owner);
    HandlerWriteLua(handler, text);
}
