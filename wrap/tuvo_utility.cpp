#include "objs/lvm/tuvo_utility.h"
#include "wrap/tuvo_code.h"
#include "wrap/tuvo_variableaccess.h"

static void set_breakpoint(Utility *utility, uint32_t line, bool enabled) {
    CodeSetBreakpoint(utility, line, enabled);
}

static const ScriptMember kUtility[] = {
    reference("asset", &Utility::asset),
    reference("nodetree", &Utility::nodetree),
    view("source", &Utility::source, kReadOnly),
    count("breakpoint_count", &Utility::breakpoints),
    number("activate_breakpoints", &Utility::activate_breakpoints),
    method("GetBreakpoint", For<Utility, CodeGetBreakpoint>::call),
    method("AddBreakpoint", For<Utility, CodeAddBreakpoint>::call),
    method("SetBreakpoint", set_breakpoint),
    method("RemoveBreakpoint", For<Utility, CodeRemoveBreakpoint>::call),
    method("Update", For<Utility, code_update>::call),
    method("UseNodes", NodeTreeUse<Utility>),
    method("IsUsingNodes", NodeTreeIsUsed<Utility>),
};

static const ScriptClass kClasses[] = {script_class<Utility>("Utility", kUtility)};

static const std::vector<ScriptMember> kFunctions =
    VariableFunctions<Utility>::add_functions({method("New", UtilityNew)});

extern const ScriptModule kUtilityModule = {.name = "Utility", .classes = kClasses, .functions = kFunctions};
