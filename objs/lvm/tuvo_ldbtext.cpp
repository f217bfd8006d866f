// All values are looked at on the main state: the held thread's own stack must stay as it is.
#include "objs/lvm/tuvo_ldbtext.h"

#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_thread.h"

#include <cstring>
#include <set>

static constexpr int kDeepest = 4;         // of tables and records inside others, which may be endless
static constexpr int kMostEntries = 8;     // of a table
static constexpr size_t kLongestText = 32; // of a string
static constexpr int kLastCall = 7;

struct LdbText {
    lua_State *L;
    int met;                     // on its stack: a list of the engine's values among the script's
    std::string script, records; // what the two look like
    std::set<std::string> described;
};

static std::string address_text(const void *address) {
    char text[24];
    snprintf(text, sizeof text, "0x%zx", size_t(address));
    return text;
}

static std::string escape(std::string_view text) {
    std::string escaped;
    for (char c : text) {
        if (c == '\n') {
            escaped += "\\n";
        } else if (c == '\t') {
            escaped += "\\t";
        } else if (c == '\r') {
            escaped += "\\r";
        } else {
            escaped += c;
        }
    }
    return escaped;
}

static std::string number_text(double number) {
    char text[32];
    snprintf(text, sizeof text, LUA_NUMBER_FMT, number);
    return text;
}

static std::string quote(std::string_view text) {
    bool is_cut = text.size() > kLongestText;
    return '"' + escape(text.substr(0, kLongestText)) + (is_cut ? "...\"" : "\"");
}

// The value on top of the stack: "(number) 5".
static std::string describe(lua_State *L) {
    if (const ScriptValue *value = ScriptGetValue(L, -1)) {
        const char *name = value->type->name;
        return std::string("(") + (name ? name : "userdata") + ") " + address_text(ScriptAddress(value));
    }
    std::string type = std::string("(") + luaL_typename(L, -1) + ") ";
    switch (lua_type(L, -1)) {
    case LUA_TBOOLEAN:
        return type + (lua_toboolean(L, -1) ? "true" : "false");
    case LUA_TNUMBER:
        return type + number_text(lua_tonumber(L, -1));
    case LUA_TSTRING:
        return type + quote({lua_tostring(L, -1), lua_objlen(L, -1)});
    default:
        return type + address_text(lua_topointer(L, -1)); // 0 for nil
    }
}

static void write_value(LdbText *text, int depth);

// The table lies on top of the stack.
static void write_entries(LdbText *text, int depth) {
    lua_State *L = text->L;
    int entries = 0, numbered = 0;
    lua_pushnil(L);
    while (lua_next(L, -2)) {
        const char *key = lua_type(L, -2) == LUA_TSTRING ? lua_tostring(L, -2) : nullptr;
        if (key && (strcmp(key, "__index") == 0 || strcmp(key, "__newindex") == 0)) {
            lua_pop(L, 1);
            continue;
        }
        if (entries++ == kMostEntries) {
            lua_pop(L, 2);
            break;
        }
        std::string name = key ? escape(key) : '[' + std::to_string(++numbered) + ']';
        text->script += std::string(size_t(depth + 2), '\t') + "v " + name + " = ";
        write_value(text, depth + 1);
    }
}

// Writes the value on top of the stack with what it holds, and pops it.
static void write_value(LdbText *text, int depth) {
    text->script += describe(text->L) + '\n';
    if (lua_istable(text->L, -1) && depth <= kDeepest) write_entries(text, depth);
    if (ScriptGetValue(text->L, -1)) {
        lua_rawseti(text->L, text->met, int(lua_objlen(text->L, text->met)) + 1);
    } else {
        lua_pop(text->L, 1);
    }
}

static void write_globals(LdbText *text, lua_State *from) {
    lua_State *L = text->L;
    lua_pushvalue(from, LUA_GLOBALSINDEX);
    lua_xmove(from, L, 1);
    lua_pushnil(L);
    while (lua_next(L, -2)) {
        if (lua_isfunction(L, -1) || lua_isthread(L, -1)) {
            lua_pop(L, 1);
            continue;
        }
        lua_insert(L, -2);
        std::string key = lua_type(L, -1) == LUA_TSTRING ? escape(lua_tostring(L, -1)) : describe(L);
        lua_insert(L, -2);
        text->script += "\tg " + key + " = ";
        write_value(text, 1);
    }
    lua_pop(L, 1);
}

// On top of the thread's own stack.
static void write_local(LdbText *text, lua_State *from, const char *name) {
    lua_xmove(from, text->L, 1);
    text->script += std::string("\t\tl ") + name + " = ";
    if (*name == '(') { // Lua's own
        text->script += describe(text->L) + '\n';
        lua_pop(text->L, 1);
    } else {
        write_value(text, 1);
    }
}

static void write_calls(LdbText *text, lua_State *from, int level) {
    lua_Debug call;
    for (int number = 0; level <= kLastCall && lua_getstack(from, level, &call); ++level) {
        lua_getinfo(from, "Slnf", &call); // pushes the function
        lua_xmove(from, text->L, 1);
        int function = lua_gettop(text->L);
        if (call.currentline >= 0) {
            text->script += "\tf " + std::to_string(number++) + ' ' + (call.name ? call.name : call.what) +
                            " (" + std::to_string(call.currentline) + ")\n";
            for (int i = 1; const char *name = lua_getupvalue(text->L, function, i); ++i) {
                text->script += std::string("\t\tu ") + name + " = ";
                write_value(text, 1);
            }
            for (int i = 1; const char *name = lua_getlocal(from, &call, i); ++i) {
                write_local(text, from, name);
            }
        }
        lua_pop(text->L, 1);
    }
}

static void push_member(lua_State *L, const char *name) {
    luaL_getmetafield(L, -1, ".get");
    lua_getfield(L, -1, name);
    lua_remove(L, -2);
    lua_pushvalue(L, -2);
    lua_pcall(L, 1, 1, 0); // some raise an error when they have nothing to tell
}

// Writes the value on top of the stack with its members, once, and pops it.
static void write_record(LdbText *text, int depth) {
    lua_State *L = text->L;
    const ScriptValue *value = ScriptGetValue(L, -1);
    std::string line = "= " + describe(L) + '\n';
    text->records += line;
    const ScriptClass *info = value->type->info;
    bool has_members = info && ScriptAddress(value) && depth <= kDeepest;
    if (has_members && text->described.insert(line).second) {
        for (const ScriptMember &member : info->members) {
            if (member.call) continue;
            text->records += std::string(size_t(depth), '\t') + "v " + member.name + ' ';
            push_member(L, member.name);
            if (ScriptGetValue(L, -1)) {
                write_record(text, depth + 1);
            } else {
                text->records += "= " + describe(L) + '\n';
                lua_pop(L, 1);
            }
        }
    }
    lua_pop(L, 1);
}

std::string LdbWriteText(LvmThread *thread, int level) {
    lua_State *L = lvm->state;
    FaultScope scope(L);
    int top = lua_gettop(L);
    lua_checkstack(L, 64);
    lua_newtable(L);
    LdbText text = {L, top + 1, "", "", {}};

    text.script = "t " + utils_get_local_ip() + '@' + lvmthread_get_name(thread) + " = (thread) " +
                  address_text(thread->state) + "::" + std::to_string(lua_status(thread->state)) + '\n';
    write_globals(&text, thread->state);
    write_calls(&text, thread->state, level);
    for (int i = 1; i <= int(lua_objlen(L, text.met)); ++i) {
        lua_rawgeti(L, text.met, i);
        write_record(&text, 1);
    }
    lua_settop(L, top);
    return text.records + text.script;
}
