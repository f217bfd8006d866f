// Precompiled Lua code as files and scripts see it: Lua 5.1's own format, in which every size takes 4 bytes.
// The Lua library reads and writes sizes of 8 bytes, so whatever loads or dumps code goes through here. What
// reaches the library has been checked from end to end; a broken chunk fails with the library's own messages.
#pragma once

#include <lua.hpp>
#include <string>
#include <string_view>

// As lua_load and luaL_loadbuffer: text or a precompiled chunk.
int ChunkLoad(lua_State *L, lua_Reader reader, void *data, const char *name);
int ChunkLoad(lua_State *L, std::string_view chunk, const char *name);

// Gives the chunk of the Lua function on top of the stack, which stays there. False for a native function.
bool ChunkDump(lua_State *L, bool strip, std::string *chunk);
