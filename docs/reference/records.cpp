/*
 * Runs a script that makes records and shows them through see(), and writes down as text what
 * their members hold. The script runs twice with different random seeds, and values that differ
 * between the runs are dropped. The callback is a plain function without captures, so the tables
 * and the results so far stand in file statics; RecordsRead has to set them before the script
 * starts, and readings can't overlap.
 */
#include "docs/reference/records.h"

#include "objs/math/tuvo_random.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>

static const Tables *tables;
static FirstValues first;

// Follows passes_as to its end before comparing, so a type that passes as another is found under
// the last one. Null for plain Lua values and for records without an address.
static const Class *class_at_top(lua_State *L) {
    const ScriptValue *value = ScriptGetValue(L, -1);
    const ScriptType *type = value && ScriptAddress(value) ? value->type : nullptr;
    while (type && type->passes_as) type = type->passes_as;
    for (const Class &listed : tables->classes) {
        if (listed.info->type == type) return &listed;
    }
    return nullptr;
}

// Pushes a member's value, or nil when reading it fails for want of data.
static void push_member(lua_State *L, int record, const Member &member) {
    // Reading may raise a Lua error, so it happens inside lua_pcall. The error message is swapped
    // for nil, so the stack grows by exactly one either way.
    lua_pushcfunction(L, [](lua_State *L) {
        lua_gettable(L, 1);
        return 1;
    });
    lua_pushvalue(L, record);
    lua_pushstring(L, member.row->name);
    if (lua_pcall(L, 2, 1, 0) == 0) return;
    lua_pop(L, 1);
    lua_pushnil(L);
}

// Scripts see a float's digits as those of a double.
static std::string number_text(double number) {
    char digits[32];
    int64_t whole = int64_t(number);
    // Keeps 100000 from turning into 1e+05. Other numbers go through float, so 0.10000000149011612
    // becomes 0.1.
    bool is_whole = std::abs(number) < 1e10 && double(whole) == number;
    char *end = is_whole ? std::to_chars(digits, std::end(digits), whole).ptr
                         : std::to_chars(digits, std::end(digits), float(number)).ptr;
    return {digits, end};
}

static std::string value_at_top(lua_State *L) {
    switch (lua_type(L, -1)) {
    case LUA_TNUMBER:
        return number_text(lua_tonumber(L, -1));
    case LUA_TBOOLEAN:
        return lua_toboolean(L, -1) ? "true" : "false";
    case LUA_TSTRING:
        return '"' + std::string(lua_tostring(L, -1)) + '"';
    case LUA_TNIL:
        return "nil";
    default:
        break;
    }
    const Class *value = class_at_top(L);
    if (!value || !islower(value->name[0])) return ""; // only plain values have small letters
    std::string text;
    for (const Member &part : value->members) {
        push_member(L, lua_gettop(L), part);
        text += (text.empty() ? "" : ", ") + value_at_top(L);
        lua_pop(L, 1);
    }
    if (value->name == "mat4" && text.find_first_not_of("0, ") == text.npos) return "all 0";
    if (text == "1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1") return "identity";
    return text;
}

// Reads the record on top of the stack, if it is the first of its class, and what it consists of. Parts
// depend on the record's kind, so they are looked at every time.
static void see(lua_State *L, int depth) {
    const Class *record = class_at_top(L);
    if (!record) return;
    luaL_checkstack(L, 8, nullptr);
    // Marked as seen before its members are followed, so a record that leads back to its own class
    // can't go on forever. A new class sets the depth back to 0; known ones are followed down to
    // depth 2.
    bool is_new = first.seen.insert(record->info->type).second;
    if (!is_new && depth > 2) return;
    int place = lua_gettop(L);
    for (const Member &member : record->members) {
        push_member(L, place, member);
        if (is_new) first.values[{record->info->type, member.row->name}] = value_at_top(L);
        if (member.type.record) see(L, is_new ? 0 : depth + 1);
        lua_pop(L, 1);
    }
}

static FirstValues run(lua_State *L, const std::string &script, uint32_t seed) {
    first = {};
    RandomSeed(seed);
    if (luaL_dofile(L, script.c_str())) {
        puts(lua_tostring(L, -1));
        exit(1);
    }
    // The script returns a table of names. The pop takes only the value, since lua_next needs the
    // key to go on.
    for (lua_pushnil(L); lua_next(L, -2); lua_pop(L, 1)) first.exempt.insert(lua_tostring(L, -1));
    lua_settop(L, 0);
    return first;
}

FirstValues RecordsRead(lua_State *L, const Tables &listed, const std::string &script) {
    tables = &listed;
    lua_register(L, "see", [](lua_State *L) {
        see(L, 0);
        lua_settop(L, 1);
        return 1;
    });
    FirstValues read = run(L, script, 1), again = run(L, script, 2);
    // A member missing from the second run is compared as an empty text.
    std::erase_if(read.values, [&](const auto &value) { return again.values[value.first] != value.second; });
    return read;
}
