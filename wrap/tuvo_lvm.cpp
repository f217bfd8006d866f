#include "objs/lvm/tuvo_lvm.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_thread.h"

static uint32_t get_memory_use() {
    return uint32_t(lua_gc(lvm->state, LUA_GCCOUNT, 0)) * 1024 +
           uint32_t(lua_gc(lvm->state, LUA_GCCOUNTB, 0));
}

static LvmThread *get_thread_at(uint32_t index) {
    return index < lvm->lvmthreads.count ? lvm->lvmthreads[index] : nullptr;
}

static const ScriptMember kLvm[] = {
    count("lvmthread_count", &_Lvm::lvmthreads),
    view("output", &_Lvm::output, kReadOnly),
    number("revision", &_Lvm::revision),
    method("GetMemUsage", get_memory_use),
    method("GetThread", [](const char *key) { return ListFind(lvm->lvmthreads, key); }),
    method("GetThreadAt", get_thread_at),
    method("GetThreadIndex", [](LvmThread *thread) { return ListIndex(lvm->lvmthreads, thread); }),
};

static const ScriptClass kClasses[] = {script_class<_Lvm>("_Lvm", kLvm, kSingleton)};

static const ScriptVariable kVariables[] = {singleton<lvm>("Lvm")};

extern const ScriptModule kLvmModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
