// A script thread: one running instance of a script.
#pragma once

#include <lua.hpp>

struct LvmThread {
    lua_State *state = nullptr;
};
