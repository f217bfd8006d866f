// What the modules of scripts and utilities share:
//     method("GetBreakpoint", For<Script, CodeGetBreakpoint>::call)
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_code.h"
#include "objs/lvm/tuvo_ldb.h"

// A function of the records' common part as one of Record's own.
template <class Record, auto Function> struct For;
template <class Record, class Result, class... Arguments, Result (*Function)(Code *, Arguments...)>
struct For<Record, Function> {
    static Result call(Record *record, Arguments... arguments) { return Function(record, arguments...); }
};

inline uint32_t code_count_breakpoints(Code *code) { return uint32_t(code->breakpoints.size()); }
inline void code_update(Code *code) { ldb_release_script(code->asset); }

// These are functions of the module: scripts may give nil for the record.
inline Variable *code_add_variable(Code *code, const char *text, VariableType type) {
    return code ? VariableAdd(&code->variables, text, type) : nullptr;
}
inline Variable *code_get_variable(Code *code, const char *key) {
    return code ? ListFind(code->variables, key) : nullptr;
}
inline void code_clear_variables(Code *code) {
    if (code) VariableFreeAll(&code->variables);
}
