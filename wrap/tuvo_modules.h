// The script modules, in the order in which they open. The main module comes first; several tables add to it.
#pragma once

#include "objs/bind/tuvo_bind.h"

std::span<const ScriptModule *const> ScriptModules();
void AppInit(const char *program_path); // with all of them
