// The one Lua hook of every script thread: for the watchdog, the debugger and runs in slices.
#pragma once

#include <lua.hpp>

struct LvmThread;

void HookUpdate(LvmThread *thread); // when what it is needed for has changed

// Suspends the Lua thread whose hook is running. False where Lua can't do that: inside a native call, a
// metamethod or an iterator.
bool HookYield(lua_State *L);

extern bool hook_tries_to_yield; // an error handler has to let that attempt pass
