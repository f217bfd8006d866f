// The event dispatcher that every record which raises events embeds: its script threads, in the order in
// which they hear of an event, and the native callbacks that hear of it before them. See tuvo_raise.h.
#pragma once

#include "objs/base/tuvo_list.h"

struct LuaText;
struct LvmThread;

struct EventCallback {
    int32_t event;
    void (*function)();
};

struct Handler {
    List<LvmThread> lvmthreads;
    List<EventCallback> callbacks; // the engine has none; native extensions add theirs
    uint32_t type = 0;             // of the owner, for scripts
    uint8_t hold = 0;              // while it isn't 0 no event is raised
    bool knows_events = false;     // whoever changes the threads or their masks clears it
    uint64_t updates = 0;          // its events of updates that are under way, by number
    uint64_t events = 0;           // that some thread may hear, by number
};

LvmThread *HandlerAddThread(Handler *handler, const char *text); // "name" or "name@uid"; null when full
// By uid, or by the name of its script.
LvmThread *HandlerGetThread(const Handler &handler, const char *key);
bool HandlerSetThreadIndex(Handler *handler, LvmThread *thread, uint8_t index);
bool HandlerRemoveThread(Handler *handler, LvmThread *thread); // null removes all
void HandlerClear(Handler *handler);                           // before the owner is freed

bool HandlerCanDispatchEvent(Handler *handler, int event);
void HandlerDispatchEvent(Handler *handler, int event);
void HandlerDispatchEventL(Handler *handler, uint8_t index, int event); // to one thread only
void HandlerDispatchEventC(Handler *handler, int event);                // to the native callbacks only

// Who was at what, as a line to tell before the error; empty for what fails outside of events.
std::string handler_describe_failure(const LvmThread *thread);

void HandlerWriteLua(const Handler &handler, LuaText *text); // as "hdl"
// If it has threads, of the record in the owner's variable.
void HandlerWriteLuaOf(const Handler &handler, const char *owner, LuaText *text);
