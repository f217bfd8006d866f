// Raises an event if anybody listens. Who does hears what fill() writes into the event block, and gets what
// the event is about as "this":
//     EventRaise(&scene->handler, kOnAdd, kThisScene, [&] {
//         app_event.scene = scene;
//         app_event.object = object;
//     });
// Afterwards the block says again what it said before, to an event in whose dispatch this one was raised.
#pragma once

#include "objs/base/tuvo_event.h"
#include "objs/lvm/tuvo_handler.h"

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

// Keeps what the event block says of an outer event.
struct EventFields {
    explicit EventFields(const Prelude &subject);
    ~EventFields();
    EventFields(const EventFields &) = delete;
    EventFields &operator=(const EventFields &) = delete;

    EventSubject outer;
    Prelude outer_prelude;
};

template <class Fill> void EventRaise(Handler *handler, int event, const Prelude &subject, Fill fill) {
    // Most handlers are empty, and every frame asks them thousands of times.
    if (!handler->lvmthreads.count && !handler->callbacks.count) return;
    if (!HandlerCanDispatchEvent(handler, event)) return;
    EventFields fields(subject);
    fill();
    HandlerDispatchEvent(handler, event);
}
