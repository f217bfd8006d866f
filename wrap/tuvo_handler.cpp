#include "objs/lvm/tuvo_handler.h"
#include "objs/base/tuvo_event.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_lvm.h"
#include "wrap/tuvo_listed.h"

using Threads = Listed<&Handler::lvmthreads>;

static const ScriptMember kHandler[] = {
    method("AddThread", HandlerAddThread),
    method("GetThread", HandlerGetThread),
    method("GetThreadAt", Threads::get),
    method("GetThreadIndex", Threads::index),
    method("SetThreadIndex", HandlerSetThreadIndex).expects(",unsigned char const"),
    method("RemoveThread", HandlerRemoveThread),
    method("RemoveThreadAt", Threads::remove<HandlerRemoveThread>).expects("int const"),
    method("SwapThreads", Threads::swap),
    method("CanDispatchEvent", HandlerCanDispatchEvent).expects("EventType const"),
    method("DispatchEvent", HandlerDispatchEvent).expects("EventType const"),
    method("DispatchEventC", HandlerDispatchEventC).expects("EventType const"),
    method("DispatchEventL", HandlerDispatchEventL).expects(",EventType const"),
    count("lvmthread_count", &Handler::lvmthreads),
    number("type", &Handler::type, kReadOnly),
};

static const ScriptClass kClasses[] = {script_class<Handler>("Handler", kHandler)};

// "kOnStart" and so on, for the functions that handle the events.
static std::span<const ScriptConstant> event_types() {
    static std::string names[kEventCount];
    static ScriptConstant constants[kEventCount];
    for (int i = 0; i < kEventCount; ++i) {
        std::string_view chunk = lvm_event_chunks[i].text;
        names[i] = i == kOnIgnoreNotResponding ? "kOnIgnoreNotResponding"
                                               : 'k' + std::string(chunk.substr(0, chunk.find('(')));
        constants[i] = {names[i].c_str(), i};
    }
    return constants;
}

static const ScriptGroup kGroups[] = {{"_kEventType", "EventType", event_types()}};

extern const ScriptModule kHandlerModule = {.name = "Handler", .classes = kClasses, .groups = kGroups};
