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

inline void code_update(Code *code) { ldb_release_script(code->asset); }
