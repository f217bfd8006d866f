#include "objs/lvm/tuvo_ldb.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kLdb[] = {
    number("run", &_Ldb::run, kReadOnly),
    reference("lvmthread", &_Ldb::lvmthread),
    number("currentline", &_Ldb::currentline, kReadOnly),
    number("event", &_Ldb::event, kReadOnly),
    view("callstack", &_Ldb::callstack, kReadOnly),
    view("userdata", &_Ldb::userdata, kReadOnly),
    number("revision", &_Ldb::revision),
    method("Start", LdbStart),
    method("Stop", LdbStop),
    method("Run", LdbRun),
    method("Break", LdbBreak),
    method("StepOver", LdbStepOver),
    method("StepInto", LdbStepInto),
};

static const ScriptClass kClasses[] = {script_class<_Ldb>("_Ldb", kLdb, kSingleton)};

static const ScriptVariable kVariables[] = {
    {"Ldb", &script_type<_Ldb>, []() -> const void * { return &ldb; }}};

extern const ScriptModule kLdbModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
