#include "objs/lvm/tuvo_lualib.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_fault.h"
#include "objs/lvm/tuvo_chunk.h"
#include "objs/math/tuvo_random.h"

#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <dlfcn.h>
#include <string_view>

extern "C" {
#include <lua-bitop.h>
}

std::string lvm_state_text(lua_State *L) {
    char text[32];
    snprintf(text, sizeof text, "(0x%zx)", size_t(L));
    return text;
}

static int lvm_print(lua_State *L) {
    int count = lua_gettop(L);
    std::string state = lvm_state_text(L);
    lua_getglobal(L, "tostring");
    for (int i = 1; i <= count; ++i) {
        lua_pushvalue(L, count + 1);
        lua_pushvalue(L, i);
        lua_call(L, 1, 1);
        const char *text = lua_tostring(L, -1);
        if (!text) return luaL_error(L, "'tostring' must return a string to 'print'");
        if (i > 1) putchar('\t');
        LogPrint("%s >> %s", state.c_str(), text);
        lua_pop(L, 1);
    }
    LogPrint("\n");
    return 0;
}

static int give_loaded(lua_State *L, int status) {
    if (status == 0) return 1;
    lua_pushnil(L);
    lua_insert(L, -2);
    return 2;
}

static int lvm_loadstring(lua_State *L) {
    size_t length;
    const char *text = luaL_checklstring(L, 1, &length);
    return give_loaded(L, ChunkLoad(L, std::string_view(text, length), luaL_optstring(L, 2, text)));
}

// The piece stays at index 3 while it is read.
static const char *read_from_function(lua_State *L, void *, size_t *size) {
    luaL_checkstack(L, 2, "too many nested functions");
    lua_pushvalue(L, 1);
    lua_call(L, 0, 1);
    if (lua_isnil(L, -1)) {
        lua_pop(L, 1);
        *size = 0;
        return nullptr;
    }
    if (!lua_isstring(L, -1)) luaL_error(L, "reader function must return a string");
    lua_replace(L, 3);
    return lua_tolstring(L, 3, size);
}

static int lvm_load(lua_State *L) {
    const char *name = luaL_optstring(L, 2, "=(load)");
    luaL_checktype(L, 1, LUA_TFUNCTION);
    lua_settop(L, 3);
    return give_loaded(L, ChunkLoad(L, read_from_function, nullptr, name));
}

// A first line that begins with '#' is a note to the shell; its end stays, so that line numbers hold.
static std::string_view skip_shell_line(std::string_view content) {
    if (!content.starts_with('#')) return content;
    content.remove_prefix(std::min(content.find('\n'), content.size()));
    if (content.size() > 1 && content[1] == *LUA_SIGNATURE) content.remove_prefix(1);
    return content;
}

// Without a path it reads standard input.
static int load_file(lua_State *L, const char *path) {
    const char *name = path ? path : "stdin";
    auto fail = [&](const char *what) {
        lua_pushfstring(L, "cannot %s %s: %s", what, name, strerror(errno));
        return LUA_ERRFILE;
    };
    FILE *file = path ? fopen(path, "rb") : stdin;
    if (!file) return fail("open");
    std::string content;
    char block[BUFSIZ];
    while (size_t size = fread(block, 1, sizeof block, file)) content.append(block, size);
    int status = ferror(file) ? fail("read") : 0;
    if (path) fclose(file);
    if (status != 0) return status;
    std::string chunk_name = (path ? "@" : "=") + std::string(name);
    return ChunkLoad(L, skip_shell_line(content), chunk_name.c_str());
}

static int lvm_loadfile(lua_State *L) { return give_loaded(L, load_file(L, luaL_optstring(L, 1, nullptr))); }

static int lvm_dofile(lua_State *L) {
    const char *path = luaL_optstring(L, 1, nullptr);
    int top = lua_gettop(L);
    if (load_file(L, path) != 0) lua_error(L);
    lua_call(L, 0, LUA_MULTRET);
    return lua_gettop(L) - top;
}

// Runs the file at exactly this path, again at every call.
static int lvm_require(lua_State *L) {
    const char *path = luaL_checkstring(L, 1);
    std::string content;
    if (!UtilsReadFile(path, &content)) return luaL_error(L, "Unable to load module.");
    if (content.empty()) return luaL_error(L, "Module file is empty.");
    if (ChunkLoad(L, content, path) == 0) {
        lua_call(L, 0, LUA_MULTRET);
    } else {
        LogPrint("%s\n", lua_tostring(L, -1)); // scripts get it in the place of the module
    }
    return 1;
}

static int lvm_dump(lua_State *L) {
    luaL_checktype(L, 1, LUA_TFUNCTION);
    lua_settop(L, 1);
    std::string chunk;
    if (!ChunkDump(L, false, &chunk)) return luaL_error(L, "unable to dump given function");
    lua_pushlstring(L, chunk.data(), chunk.size());
    return 1;
}

static int lvm_random(lua_State *L) {
    double fraction = double(RandomNext() % kRandomMax) / kRandomMax;
    int low = 1, high;
    switch (lua_gettop(L)) {
    case 0:
        lua_pushnumber(L, fraction);
        return 1;
    case 1:
        high = luaL_checkint(L, 1);
        break;
    case 2:
        low = luaL_checkint(L, 1);
        high = luaL_checkint(L, 2);
        break;
    default:
        return luaL_error(L, "wrong number of arguments");
    }
    luaL_argcheck(L, low <= high, lua_gettop(L), "interval is empty");
    lua_pushnumber(L, std::floor(fraction * (double(high) - low + 1)) + low);
    return 1;
}

static int lvm_randomseed(lua_State *L) {
    RandomSeed(uint32_t(luaL_checkint(L, 1)));
    return 0;
}

// Lua's own coroutine functions, which do the work, on the same arguments and upvalues.
static lua_CFunction stock_resume, stock_wrap, stock_call_wrapped;

static int lvm_resume(lua_State *L) {
    lua_State *coroutine = lua_tothread(L, 1);
    FaultScope scope(coroutine ? coroutine : L);
    return stock_resume(L);
}

static int call_wrapped(lua_State *L) {
    FaultScope scope(lua_tothread(L, lua_upvalueindex(1)));
    return stock_call_wrapped(L);
}

static int lvm_wrap(lua_State *L) {
    stock_wrap(L);
    stock_call_wrapped = lua_tocfunction(L, -1);
    lua_getupvalue(L, -1, 1);
    lua_pushcclosure(L, call_wrapped, 1);
    return 1;
}

// The path that the package library opened a native library by, empty for others.
static std::string find_library_path(lua_State *L, void *library) {
    static constexpr std::string_view kKey = "LOADLIB: ";
    std::string path;
    lua_pushnil(L);
    while (path.empty() && lua_next(L, LUA_REGISTRYINDEX)) {
        if (lua_type(L, -2) == LUA_TSTRING && lua_type(L, -1) == LUA_TUSERDATA) {
            std::string_view key = lua_tostring(L, -2);
            size_t at = key.find(kKey);
            if (at != key.npos && *static_cast<void **>(lua_touserdata(L, -1)) == library) {
                path = key.substr(at + kKey.size());
            }
        }
        lua_pop(L, 1);
    }
    if (!path.empty()) lua_pop(L, 1);
    return path;
}

static void call_luaclose(lua_State *L, void *library) {
    std::string path = find_library_path(L, library);
    if (path.empty()) return;
    std::string function = "luaclose_" + std::string(utils_get_stem(path));
    if (void *close = dlsym(library, function.c_str())) {
        lua_pushcfunction(L, reinterpret_cast<lua_CFunction>(close));
        lua_call(L, 0, 0);
    }
}

void lvm_unload_native_library(lua_State *L, void **library) {
    if (!*library) return;
    call_luaclose(L, *library);
    dlclose(*library);
    *library = nullptr;
}

static int lvm_native_library_gc(lua_State *L) {
    lvm_unload_native_library(L, static_cast<void **>(luaL_checkudata(L, 1, "_LOADLIB")));
    return 0;
}

static lua_CFunction replace(lua_State *L, const char *table, const char *name, lua_CFunction function) {
    lua_getglobal(L, table);
    lua_getfield(L, -1, name);
    lua_CFunction stock = lua_tocfunction(L, -1);
    lua_pushcfunction(L, function);
    lua_setfield(L, -3, name);
    lua_pop(L, 2);
    return stock;
}

void LuaLibOpen(lua_State *L) {
    static const luaL_Reg kLibraries[] = {
        {"", luaopen_base},     {"package", luaopen_package}, {"table", luaopen_table},
        {"io", luaopen_io},     {"os", luaopen_os},           {"string", luaopen_string},
        {"math", luaopen_math}, {"debug", luaopen_debug},     {"bit", luaopen_bit},
    };
    for (const luaL_Reg &library : kLibraries) {
        lua_pushcfunction(L, library.func);
        lua_pushstring(L, library.name);
        lua_call(L, 1, 0);
    }

    lua_register(L, "print", lvm_print);
    lua_register(L, "load", lvm_load);
    lua_register(L, "loadstring", lvm_loadstring);
    lua_register(L, "loadfile", lvm_loadfile);
    lua_register(L, "dofile", lvm_dofile);
    lua_register(L, "require", lvm_require);
    replace(L, "string", "dump", lvm_dump);
    replace(L, "math", "random", lvm_random);
    replace(L, "math", "randomseed", lvm_randomseed);
    stock_resume = replace(L, "coroutine", "resume", lvm_resume);
    stock_wrap = replace(L, "coroutine", "wrap", lvm_wrap);

    luaL_getmetatable(L, "_LOADLIB");
    lua_pushcfunction(L, lvm_native_library_gc);
    lua_setfield(L, -2, "__gc");
    lua_pop(L, 1);
}
