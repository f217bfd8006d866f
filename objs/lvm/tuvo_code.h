// What the code assets, scripts and utilities, have in common: a source text, the variables that tools edit
// in its place, and the debugger's breakpoints.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/lvm/tuvo_variable.h"
#include "objs/node/tuvo_nodetree.h"

#include <vector>

struct Breakpoint {
    int32_t line = -1; // -1 when there is none
    bool enabled = false;
};

struct Code {
    Asset *asset = nullptr;
    Stream source; // named as the asset, with ".lua"
    List<Variable> variables;
    std::vector<Breakpoint> breakpoints;
    bool activate_breakpoints = true;
    NodeTree *nodetree = nullptr; // that tools made the source of
};

void code_set_name(Code *code, const char *name);
void code_free(Code *code); // what the record holds

void CodeAddBreakpoint(Code *code, uint32_t line);

// A line may have several breakpoints. These look at the latest.
Breakpoint CodeGetBreakpoint(Code *code, uint32_t line);
bool CodeSetBreakpoint(Code *code, uint32_t line, bool enabled);

bool CodeRemoveBreakpoint(Code *code, uint32_t line); // the oldest there

// Append the lines that restore them. The module's name is that of the record's script class, and the record
// is held by the variable.
void code_write_breakpoints(const Code &code, const char *variable, LuaText *text);
void code_write_variables(const Code &code, const char *module, const char *variable, LuaText *text);
