#include "objs/lvm/tuvo_handler.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_scope.h"
#include "objs/bind/tuvo_value.h"
#include "objs/lvm/tuvo_ldb.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/lvm/tuvo_script.h"

#include <cstring>
#include <iterator>

LvmThread *HandlerAddThread(Handler *handler, const char *text) {
    LvmThread *thread = LvmThreadNew(handler, text);
    handler->knows_events = false;
    return ListAddOwned(&handler->lvmthreads, thread, LvmThreadFree);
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
    for (EventCallback *callback : handler->callbacks) delete callback;
    handler->callbacks = {};
}

static bool is_event(int event) { return event >= 0 && event < kEventCount; }

static constexpr uint64_t get_bit(int event) { return uint64_t(1) << event; }
static bool has_bit(uint64_t mask, int event) { return mask & get_bit(event); }

static uint64_t heard_events(const Handler &handler) {
    uint64_t events = 0;
    for (const LvmThread *thread : handler.lvmthreads) events |= thread->event_mask | thread->error_mask;
    return events;
}

static bool is_heard(const Handler &handler, int event) {
    for (const LvmThread *thread : handler.lvmthreads) {
        if (thread->enabled && has_bit(thread->event_mask | thread->error_mask, event)) return true;
    }
    return false;
}

// A script may update its owner in an event that updates raise. That one isn't raised again meanwhile.
static constexpr uint64_t kOfUpdates = get_bit(kOnCreate) | get_bit(kOnUpdate) | get_bit(kOnState);

bool HandlerCanDispatchEvent(Handler *handler, int event) {
    if (ldb.lvmthread || handler->hold || !is_event(event) || has_bit(handler->updates, event)) return false;
    if (!std::exchange(handler->knows_events, true)) handler->events = heard_events(*handler);
    if (has_bit(handler->events, event) && is_heard(*handler, event)) return true;
    for (const EventCallback *callback : handler->callbacks) {
        if (callback->event == event && callback->function) return true;
    }
    return false;
}

// Most events tell a thread what it heard the frame before. Then the old values of the globals "event" and
// "this" stay, and an update makes no garbage.
static void push_global(lua_State *L, const char *name) {
    lua_pushstring(L, name);
    lua_rawget(L, LUA_GLOBALSINDEX);
}

static const ScriptValue *get_value(lua_State *L, const char *name, const ScriptType *type) {
    push_global(L, name);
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

// They push nothing, and give false, when the global "this" stands for it already.
static bool push_app(lua_State *L) {
    lua_getglobal(L, "App");
    return true;
}

template <auto Record> static bool push_record(lua_State *L) {
    auto *record = +(app_event.*Record);
    using Type = std::remove_pointer_t<decltype(record)>;
    const ScriptValue *value = record ? get_value(L, "this", &script_type<Type>) : nullptr;
    if (value && ScriptAddress(value) == record) return false;
    ScriptPush(L, record);
    return true;
}

template <auto Slots> static bool push_slot(lua_State *L) {
    ScriptPushCopy(L, (app_input.*Slots)[app_prelude.slot]);
    return true;
}

// Records begin with their name, or with their asset.
template <auto Record> static const char *name_of_named() {
    auto *named = reinterpret_cast<const Named *>(+(app_event.*Record));
    return named ? named->name : "";
}
template <auto Record> static const char *name_of_asset() {
    auto *asset = reinterpret_cast<Asset *const *>(+(app_event.*Record));
    return asset && *asset ? (*asset)->name : "";
}

// A video begins with its texture, which begins with its asset.
static const char *name_of_video() {
    auto *texture = reinterpret_cast<Asset **const *>(+app_event.video);
    return texture && **texture ? (**texture)->name : "";
}

// What an event may be about.
static constexpr struct {
    PreludeSelector subject;
    bool (*push)(lua_State *L); // what becomes "this"
    const char *noun = nullptr;
    const char *(*name)() = nullptr;
} kSubjects[] = {
    {kThisApp, push_app},
    {kThisScene, push_record<&AppEvent::scene>, "scene", name_of_asset<&AppEvent::scene>},
    {kThisObject, push_record<&AppEvent::object>, "object", name_of_named<&AppEvent::object>},
    {kThisSensor, push_record<&AppEvent::sensor>, "sensor", name_of_named<&AppEvent::sensor>},
    {kThisMaterial, push_record<&AppEvent::material>, "material", name_of_asset<&AppEvent::material>},
    {kThisVideo, push_record<&AppEvent::video>, "video", name_of_video},
    {kThisParticleEmitter, push_record<&AppEvent::particleemitter>, "particle emitter",
     name_of_named<&AppEvent::particleemitter>},
    {kThisAction, push_record<&AppEvent::action>, "action", name_of_named<&AppEvent::action>},
    {kThisChannel, push_record<&AppEvent::channel>, "channel", name_of_named<&AppEvent::channel>},
    {kThisActionController, push_record<&AppEvent::actioncontroller>, "action controller",
     name_of_named<&AppEvent::actioncontroller>},
    {kThisActionClip, push_record<&AppEvent::actionclip>, "action clip",
     name_of_named<&AppEvent::actionclip>},
    {kThisSequence, push_record<&AppEvent::sequence>, "sequence", name_of_named<&AppEvent::sequence>},
    {kThisStrip, push_record<&AppEvent::strip>, "strip", name_of_named<&AppEvent::strip>},
    {kThisTouche, push_slot<&AppInput::touches>},
    {kThisGamepad, push_slot<&AppInput::gamepads>},
};

static void set_this(LvmThread *thread) {
    for (const auto &row : kSubjects) {
        if (row.subject == app_prelude.selector && row.push(thread->state))
            lvmthread_set_global(thread, "this");
    }
}

std::string handler_describe_failure(const LvmThread *thread) {
    std::string name = thread && thread->at_work ? lvmthread_get_name(thread) : "";
    if (name.empty() || !is_event(app_event.type))
        return ""; // the script may have ended the level, and itself
    std::string subject;
    for (const auto &row : kSubjects) {
        if (row.subject == app_prelude.selector && row.noun)
            subject = std::string(" of the ") + row.noun + " \"" + row.name() + '"';
    }
    return "The script \"" + name + "\" fails in " + lvm_event_chunks[app_event.type].text + subject + ":\n";
}

// A thread that raises an event which it hears itself, as by changing the level in OnUpdate, goes on with its
// own globals. The state may have been replaced by then.
struct OuterGlobals {
    explicit OuterGlobals(lua_State *state) : L(state) {
        lua_checkstack(L, 8);
        for (const char *name : kNames) push_global(L, name);
    }
    ~OuterGlobals() {
        for (size_t i = std::size(kNames); i-- > 0;) {
            lua_pushstring(L, kNames[i]);
            lua_insert(L, -2);
            lua_rawset(L, LUA_GLOBALSINDEX);
        }
    }
    static constexpr const char *kNames[] = {"event", "this"};
    lua_State *L;
};

static void call_callbacks(Handler *handler, int event) {
    ListWalk walk(&handler->callbacks);
    while (EventCallback *callback = walk.next()) {
        if (callback->event == event && callback->function) callback->function();
    }
}

static bool runs_a_script(const LvmThread *thread) { return thread->script && thread->script->asset; }

// The script was rebuilt, or never ran in this thread.
static void restart_thread(LvmThread *thread) {
    lvmthread_take_events(thread);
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

static void call_event(LvmThread *thread, int event) {
    lua_State *L = thread->state;
    set_event(thread);
    set_this(thread);
    lua_rawgeti(L, LUA_REGISTRYINDEX, lvm_event_chunks[event].function);
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    lua_setfenv(L, -2);
    std::string zone = pro ? lvmthread_get_name(thread) : "";
    if (pro) ProfilerZoneBegin(UtilsHash(zone), zone.c_str());
    LvmCall(thread);
    if (pro) ProfilerZoneEnd();
}

static void run_event(LvmThread *thread, int event) {
    if (is_waiting(thread)) return;
    if (runs_a_script(thread) && thread->script_revision != thread->script->revision) restart_thread(thread);
    if (!thread->enabled || !runs_a_script(thread) || !has_bit(thread->event_mask, event)) return;
    if (is_waiting(thread)) return; // held right at its start
    Holding at_work(&thread->at_work, thread->state);
    if (at_work.outer == thread->state) {
        OuterGlobals globals(thread->state);
        call_event(thread, event);
    } else {
        LvmThreadUpdateVariables(thread);
        call_event(thread, event);
    }
}

void HandlerDispatchEvent(Handler *handler, int event) {
    if (!is_event(event)) return;
    EventScope scope(event);
    Holding updates(&handler->updates, handler->updates | (kOfUpdates & get_bit(event)));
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

EventFields::EventFields(const Prelude &subject)
    : outer(app_event), outer_prelude(std::exchange(app_prelude, subject)) {}

// Between events, the block and the prelude stay as the latest one left them.
EventFields::~EventFields() {
    if (event_dispatches) {
        static_cast<EventSubject &>(app_event) = outer;
        app_prelude = outer_prelude;
    } else {
        static_cast<EventRecords &>(app_event) = {};
    }
}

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
