// The event dispatcher that every record which raises events embeds: its script threads, in the order in
// which they hear of an event, and the native callbacks that hear of it before them.
//
//     if (EventRaise raise{&scene->handler, kOnAdd, kThisScene}) {
//         app_event.object = object;
//         raise.dispatch();
//         app_event.object = nullptr;
//     }
#pragma once

#include "objs/base/tuvo_event.h"
#include "objs/lvm/tuvo_thread.h"

#include <optional>

struct EventCallback {
    int32_t event;
    void (*function)();
};

struct Handler {
    List<LvmThread> lvmthreads;
    List<EventCallback> callbacks; // the engine has none; native extensions add theirs
    uint32_t type = 0;             // of the owner, for scripts
    uint8_t hold = 0;              // while it isn't 0 no event is raised
};

LvmThread *HandlerAddThread(Handler *handler, const char *text); // "name" or "name@uid"; null when full
// By uid, or by the name of its script.
LvmThread *HandlerGetThread(const Handler &handler, const char *key);
bool HandlerSetThreadIndex(Handler *handler, LvmThread *thread, uint8_t index);
bool HandlerRemoveThread(Handler *handler, LvmThread *thread); // null removes all
void HandlerClear(Handler *handler);                           // before the owner is freed

bool HandlerCanDispatchEvent(const Handler &handler, int event);
void HandlerDispatchEvent(Handler *handler, int event);
void HandlerDispatchEventL(Handler *handler, uint8_t index, int event); // to one thread only
void HandlerDispatchEventC(Handler *handler, int event);                // to the native callbacks only

void HandlerWriteLua(const Handler &handler, LuaText *text); // as "hdl"
// If it has threads, of the record in the owner's variable.
void HandlerWriteLuaOf(const Handler &handler, const char *owner, LuaText *text);

// Marks an event as under way. What is removed meanwhile stays in memory until the outermost one is over.
struct EventScope {
    explicit EventScope(int event) : outer(event_dispatches++ ? app_event.type : -1) {
        app_event.type = event;
    }
    ~EventScope() {
        --event_dispatches;
        app_event.type = outer;
    }
    EventScope(const EventScope &) = delete;
    EventScope &operator=(const EventScope &) = delete;

    RefHold hold;
    int32_t outer;
};

// Asks whether anybody listens; if so, fill in the event block and dispatch. At the end an outer event, in
// whose dispatch this one was raised, finds the block as it left it.
struct EventRaise {
    // Most handlers are empty, and every frame asks them thousands of times.
    EventRaise(Handler *handler, int event, const Prelude &prelude) : handler(handler), event(event) {
        if (handler->lvmthreads.count || handler->callbacks.count) begin(prelude);
    }
    ~EventRaise() {
        if (outer) end();
    }
    EventRaise(const EventRaise &) = delete;
    EventRaise &operator=(const EventRaise &) = delete;
    explicit operator bool() const { return outer.has_value(); }
    void dispatch();

    void begin(const Prelude &prelude);
    void end();

    Handler *handler;
    int event;
    std::optional<EventSubject> outer; // while somebody listens
    Prelude outer_prelude;
};
