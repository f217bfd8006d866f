// What scripts are told when a call doesn't fit. This is the slow road: it works out again, from the tables
// and in the fixed order of the checks, what is wrong first.
#pragma once

#include "objs/bind/tuvo_bind.h"

#include <functional>

int script_line_at(lua_State *L, int level); // -1 where there is none
// Where the calling script is. Between it and the wrapper may stand one native function, such as pcall.
int script_caller_level(lua_State *L);
void script_push_type_name(lua_State *L, int index); // as messages name the value's type
bool script_fits(lua_State *L, const ScriptMethod *method, bool numbers_are_texts);

// Lua's position prefix is empty where a native function called, which for members is the metamethod.
[[noreturn]] void script_raise_at(lua_State *L, bool with_position, const char *message);
[[noreturn]] void script_refuse_count(lua_State *L, const std::string &name, int expected); // of arguments
[[noreturn]] void script_refuse_overloads(lua_State *L, const ScriptMethod *variants);
[[noreturn]] void script_refuse_write(lua_State *L, bool by_metamethod); // to what is read-only

// Says once in the log what has no effect, and where it stands, if a script runs. Some make the same slip in
// every frame, so what takes long to find out is asked for only then. Defined by the script host, which knows
// what runs.
void script_tell_slip(lua_State *L, const std::string &slip,
                      const std::function<std::string()> &find_rest = nullptr);
