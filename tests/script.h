// A Lua state with script modules open, for tests of what scripts see.
#pragma once

#include "objs/lvm/tuvo_lvm.h"
#include "wrap/tuvo_modules.h"

#include <gtest/gtest.h>
#include <string>

// What the code gives, or the error that it raises, as text. Without a "return" it is an expression.
inline std::string RunScript(lua_State *L, const std::string &code) {
    std::string chunk = code.find("return") == std::string::npos ? "return " + code : code;
    if (luaL_loadbuffer(L, chunk.data(), chunk.size(), "test") == 0) lua_pcall(L, 0, 1, 0);
    lua_getglobal(L, "tostring");
    lua_insert(L, -2);
    lua_call(L, 1, 1);
    std::string result = lua_tostring(L, -1);
    lua_pop(L, 1);
    return result;
}

// All that the code returns, as text with spaces between, or the error that it raises.
inline std::string RunForAll(lua_State *L, const std::string &code) {
    int before = lua_gettop(L);
    if (luaL_loadbuffer(L, code.data(), code.size(), "test") == 0) lua_pcall(L, 0, LUA_MULTRET, 0);
    std::string results;
    for (int i = before + 1; i <= lua_gettop(L); ++i) {
        lua_getglobal(L, "tostring");
        lua_pushvalue(L, i);
        lua_call(L, 1, 1);
        results += (i == before + 1 ? "" : " ") + std::string(lua_tostring(L, -1));
        lua_pop(L, 1);
    }
    lua_settop(L, before);
    return results;
}

// The member of what the code gives, as the engine finds it.
inline ScriptNumber FindNumber(lua_State *L, const std::string &owner, const char *member) {
    luaL_dostring(L, ("return " + owner).c_str());
    ScriptNumber number = ScriptFindNumber(L, -1, member);
    lua_settop(L, 0);
    return number;
}

using ScriptCases = std::initializer_list<std::pair<const char *, const char *>>; // code and what it gives

inline void ExpectScripts(ScriptCases cases, lua_State *L = lvm->state) {
    for (auto [code, result] : cases) EXPECT_EQ(RunScript(L, code), result) << code;
}

struct ScriptState {
    explicit ScriptState(std::span<const ScriptModule *const> modules = ScriptModules())
        : L(luaL_newstate()) {
        luaL_openlibs(L);
        ScriptOpenModules(L, modules);
    }
    ~ScriptState() { lua_close(L); }
    ScriptState(const ScriptState &) = delete;
    ScriptState &operator=(const ScriptState &) = delete;

    std::string run(const std::string &code) { return RunScript(L, code); }
    void expect(ScriptCases cases) { ExpectScripts(cases, L); }

    lua_State *L;
};
