#include "objs/lvm/tuvo_script.h"
#include "wrap/tuvo_code.h"
#include "wrap/tuvo_eventmask.h"
#include "wrap/tuvo_variableaccess.h"

// As for every member of flags: 0 clears all, a negative number clears those of its magnitude.
static void set_event_mask(Script *script, double number) {
    int64_t events = NumberTo<int64_t>(number);
    if (events > 0) {
        script->event_mask |= uint64_t(events);
    } else {
        script->event_mask &= events ? uint64_t(events) - 1 : 0;
    }
}

static const ScriptMember kBreakpoint[] = {
    number("line", &Breakpoint::line, kReadOnly),
    number("enabled", &Breakpoint::enabled, kReadOnly),
};

static const ScriptMember kScript[] = {
    reference("asset", &Script::asset),
    reference("nodetree", &Script::nodetree),
    view("source", &Script::source, kReadOnly),
    view("binary", &Script::binary, kReadOnly),
    count("breakpoint_count", &Script::breakpoints),
    number("revision", &Script::revision),
    number("activate_breakpoints", &Script::activate_breakpoints),
    property("event_mask", "int64_t", EventMaskOf<&Script::event_mask>::get, set_event_mask),
    method("GetBreakpoint", For<Script, CodeGetBreakpoint>::call),
    method("AddBreakpoint", ScriptAddBreakpoint),
    method("SetBreakpoint", For<Script, CodeSetBreakpoint>::call),
    method("RemoveBreakpoint", For<Script, CodeRemoveBreakpoint>::call),
    method("Update", For<Script, code_update>::call),
    method("UseNodes", NodeTreeUse<Script>),
    method("IsUsingNodes", NodeTreeIsUsed<Script>),
    method("Build", ScriptBuild),
};

static const ScriptClass kClasses[] = {
    script_class<Breakpoint>("Breakpoint", kBreakpoint),
    script_class<Script>("Script", kScript),
};

static const std::vector<ScriptMember> kFunctions =
    VariableFunctions<Script>::add_functions({method("New", ScriptNew)});

extern const ScriptModule kScriptModule = {.name = "Script", .classes = kClasses, .functions = kFunctions};
