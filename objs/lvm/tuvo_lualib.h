// Lua's standard libraries, with the engine's own functions where the stock ones would break a promise:
// chunks in our format, random numbers that are the same everywhere, faults that know which coroutine runs.
#pragma once

#include <lua.hpp>
#include <string>

void LuaLibOpen(lua_State *L);

std::string lvm_state_text(lua_State *L); // how reports and printed lines name a state

// Frees a native script extension, unless that has happened, once its function "luaclose_<name>" has run.
void lvm_unload_native_library(lua_State *L, void **library);
