#include "objs/lvm/tuvo_handler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_lvm.h"

#include <utility>

static LvmThread *get_thread_at(Handler *handler, uint8_t index) {
    return index < handler->lvmthreads.count ? handler->lvmthreads[index] : nullptr;
}

// A negative index removes all.
static bool remove_thread_at(Handler *handler, int index) {
    if (index >= handler->lvmthreads.count) return false;
    return HandlerRemoveThread(handler, index < 0 ? nullptr : handler->lvmthreads[size_t(index)]);
}

static bool swap_threads(Handler *handler, uint8_t first, uint8_t second) {
    List<LvmThread> &threads = handler->lvmthreads;
    if (first >= threads.count || second >= threads.count) return false;
    std::swap(threads.items[first], threads.items[second]);
    return true;
}

static const ScriptMember kHandler[] = {
    method("AddThread", HandlerAddThread),
    method("GetThread", HandlerGetThread),
    method("GetThreadAt", get_thread_at),
    method("GetThreadIndex",
           [](Handler *handler, const LvmThread *thread) { return ListIndex(handler->lvmthreads, thread); }),
    method("SetThreadIndex", HandlerSetThreadIndex).expects(",unsigned char const"),
    method("RemoveThread", HandlerRemoveThread),
    method("RemoveThreadAt", remove_thread_at).expects("int const"),
    method("SwapThreads", swap_threads),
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
