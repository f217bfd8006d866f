// The memory of a Lua state. Scripts make and drop small values all the time, and Lua tells the size of what
// it frees, so these come from pools that need neither a search nor a header for each.
#pragma once

#include <cstddef>

// Lua's allocation function, for lua_newstate; the first argument is unused. For one thread.
void *LuaMemoryResize(void *, void *block, size_t old_size, size_t new_size);
