#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kPro[] = {
    method("Start", ProfilerStart).expects("ProfilerMode"),
    method("Stop", ProfilerStop),
    method("Clear", ProfilerClear),
};

static const ScriptClass kClasses[] = {script_class<_Pro>("_Pro", kPro, kSingleton)};

// There also while no profiler runs: scripts start it with this.
static const ScriptVariable kVariables[] = {companion<_Pro>("Pro")};

extern const ScriptModule kProModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
