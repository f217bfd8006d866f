// The script asset: the code that script threads run.
#pragma once

#include "objs/lvm/tuvo_code.h"

struct Script : Code {
    uint32_t revision = 0;   // raised by every build; threads that ran an older one start anew
    uint64_t event_mask = 0; // the events that it handles, by number
    Stream binary;           // the compiled chunk
};

Script *ScriptNew(const char *name); // a name, or null
void ScriptFree(Script *script);
void ScriptSetName(Script *script, const char *name); // of its texts, which follow the asset's

bool ScriptAddBreakpoint(Script *script, uint32_t line); // false when the line has one

// Compiles the source and runs it once, to see which events it handles and which globals it sets: those are
// its variables. What tools have set for them stays as long as name and type do. False when the source
// doesn't compile, which is reported; then the script stays as it was.
bool ScriptBuild(Script *script);

void ScriptWriteLua(const Script *script, LuaText *text);
