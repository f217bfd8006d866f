// Faults in native code called from scripts become script errors.
#pragma once

#include <lua.hpp>

extern lua_State *fault_state; // the innermost state that called native code
