#include "objs/bind/tuvo_refuse.h"

#include <cstring>

int script_line_at(lua_State *L, int level) {
    lua_Debug record;
    if (!lua_getstack(L, level, &record)) return -1;
    lua_getinfo(L, "l", &record);
    return record.currentline;
}

int script_caller_level(lua_State *L) { return script_line_at(L, 1) == -1 ? 2 : 1; }

void script_push_type_name(lua_State *L, int index) {
    if (lua_type(L, index) != LUA_TUSERDATA) {
        lua_pushstring(L, luaL_typename(L, index));
        return;
    }
    const ScriptValue *value = ScriptGetValue(L, index);
    if (value && !ScriptAddress(value)) {
        lua_pushliteral(L, "nil");
    } else if (value && value->type->name) {
        const ScriptType *type = value->type;
        while (type->passes_as) type = type->passes_as;
        lua_pushfstring(L, "%s *", type->name);
    } else {
        lua_pushliteral(L, "userdata (unknown type)");
    }
}

static const char *name_of(const ScriptType *type) { return type && type->name ? type->name : "void"; }

static std::string name_in_errors(const ScriptMethod *method) {
    return std::string(method->scope) + (method->owner ? "::" : "") + method->row->name;
}

// The name that a value of a wrong class is refused under.
static std::string wrapper_name(const ScriptMethod *method) {
    if (!method->owner) return method->row->name;
    const char *use = method->use == ScriptMethod::kGet   ? "_get"
                      : method->use == ScriptMethod::kSet ? "_set"
                                                          : "";
    return std::string(method->scope) + "_" + method->row->name + use;
}

struct ExpectedArgument {
    ScriptArgument argument;
    std::string text;
};

static ScriptArgument receiver_of(const ScriptClass &owner) {
    return {ScriptArgument::kRecord, " *", owner.type};
}

// All arguments as a script counts them, the value that a member belongs to first.
static std::vector<ExpectedArgument> expected_arguments(const ScriptMethod *method) {
    std::vector<ExpectedArgument> list;
    const ScriptMember &row = *method->row;
    if (method->use != ScriptMethod::kCall || method->skipped)
        list.push_back({receiver_of(*method->owner), ""});
    if (method->use != ScriptMethod::kGet) {
        for (const ScriptArgument &argument : row.arguments) list.push_back({argument, ""});
    }
    if (method->use == ScriptMethod::kCall && method->owner) list[0].argument = receiver_of(*method->owner);

    bool is_const =
        method->owner && method->owner->options & kConstArguments && method->use == ScriptMethod::kCall;
    for (ExpectedArgument &expected : list) {
        const ScriptArgument &argument = expected.argument;
        switch (argument.kind) {
        case ScriptArgument::kRecord:
            expected.text = std::string(name_of(argument.type)) + argument.text;
            break;
        case ScriptArgument::kCopy:
            expected.text =
                std::string(name_of(argument.type)) + (method->use == ScriptMethod::kCall ? " const" : "");
            break;
        case ScriptArgument::kText:
            expected.text = argument.text;
            break;
        default:
            expected.text = std::string(argument.text) + (is_const ? " const" : "");
        }
    }

    // The row's own texts stand for what follows the record.
    size_t at = method->owner ? 1 : 0;
    for (const char *text = row.expected; text && at < list.size(); ++at) {
        const char *end = strchr(text, ',');
        if (*text && end != text) list[at].text = end ? std::string(text, end) : text;
        text = end ? end + 1 : nullptr;
    }
    return list;
}

static bool is_kind(lua_State *L, int index, ScriptArgument::Kind kind) {
    const ScriptValue *value;
    switch (kind) {
    case ScriptArgument::kNumber:
    case ScriptArgument::kUnsigned:
        return lua_isnumber(L, index);
    case ScriptArgument::kFlag:
        return lua_isboolean(L, index) || lua_isnumber(L, index);
    case ScriptArgument::kText:
        return lua_isnil(L, index) || lua_isstring(L, index);
    case ScriptArgument::kTable:
        return lua_istable(L, index);
    case ScriptArgument::kRecord:
        if (lua_isnil(L, index)) return true;
        [[fallthrough]];
    case ScriptArgument::kCopy:
        value = ScriptGetValue(L, index);
        return value && ScriptAddress(value);
    }
    return false;
}

static bool is_type(lua_State *L, int index, const ScriptArgument &argument) {
    if (!argument.type || lua_isnil(L, index)) return true;
    return ScriptTypeIs(ScriptGetValue(L, index)->type, argument.type);
}

[[noreturn]] static void refuse_value(lua_State *L, const std::string &name, int argument, int value_index,
                                      const char *expected) {
    int line = script_line_at(L, script_caller_level(L));
    script_push_type_name(L, value_index);
    lua_pushfstring(L, "%d: Error in %s (arg %d), expected '%s' got '%s'", line, name.c_str(), argument,
                    expected, lua_tostring(L, -1));
    lua_error(L);
    __builtin_unreachable();
}

[[noreturn]] static void refuse_type(lua_State *L, const std::string &name, int index, const char *expected) {
    refuse_value(L, name, index, index, expected);
}

void script_raise_at(lua_State *L, bool with_position, const char *message) {
    if (with_position) {
        luaL_where(L, 1);
        lua_pushstring(L, message);
        lua_concat(L, 2);
    } else {
        lua_pushstring(L, message);
    }
    lua_error(L);
    __builtin_unreachable();
}

void script_refuse_count(lua_State *L, const std::string &name, int expected) {
    std::string count = std::to_string(expected);
    std::string message = std::to_string(script_line_at(L, 1)) + ": Error in " + name + " expected " + count +
                          ".." + count + " args, got " + std::to_string(lua_gettop(L));
    script_raise_at(L, true, message.c_str());
}

// Lua errors are C++ exceptions here, so the strings on the way are freed.
void script_refuse(lua_State *L, const ScriptMethod *method) {
    std::vector<ExpectedArgument> expected = expected_arguments(method);
    int count = int(expected.size());
    if (lua_gettop(L) != count) script_refuse_count(L, name_in_errors(method), count);
    for (int i = 0; i < count; ++i) {
        if (!is_kind(L, i + 1, expected[i].argument.kind)) {
            refuse_type(L, name_in_errors(method), i + 1, expected[i].text.c_str());
        }
    }
    for (int i = 0; i < count; ++i) {
        if (!is_type(L, i + 1, expected[i].argument)) {
            std::string type = std::string(name_of(expected[i].argument.type)) + " *";
            refuse_type(L, wrapper_name(method), i + 1, type.c_str());
        }
    }
    for (int i = 0; i < count; ++i) {
        if (expected[i].argument.kind == ScriptArgument::kUnsigned && !(lua_tonumber(L, i + 1) >= 0)) {
            script_raise_at(L, true, "number must not be negative");
        }
    }
    // What is left is nil where a record is needed.
    int missing = 1;
    while (missing < count && !lua_isnil(L, missing)) ++missing;
    refuse_type(L, name_in_errors(method), missing, expected[missing - 1].text.c_str());
}

bool script_fits(lua_State *L, const ScriptMethod *method, bool numbers_are_texts) {
    std::vector<ExpectedArgument> expected = expected_arguments(method);
    if (lua_gettop(L) != int(expected.size())) return false;
    for (size_t i = 0; i < expected.size(); ++i) {
        const ScriptArgument &argument = expected[i].argument;
        int index = int(i + 1);
        if (!is_kind(L, index, argument.kind) || !is_type(L, index, argument)) return false;
        if (argument.kind == ScriptArgument::kText && lua_type(L, index) == LUA_TNUMBER && !numbers_are_texts)
            return false;
    }
    return true;
}

void script_refuse_overloads(lua_State *L, const ScriptMethod *variants) {
    std::string message = "Wrong arguments for overloaded function '" + wrapper_name(variants) +
                          "'\n  Possible C/C++ prototypes are:\n";
    for (const ScriptMethod *method = variants; method < variants + variants->variants; ++method) {
        std::vector<ExpectedArgument> expected = expected_arguments(method);
        message += "    " + name_in_errors(method) + "(";
        for (size_t i = method->owner ? 1 : 0; i < expected.size(); ++i) {
            message += expected[i].text + (i + 1 < expected.size() ? "," : "");
        }
        message += ")\n";
    }
    script_raise_at(L, true, message.c_str());
}

void script_refuse_write(lua_State *L, bool by_metamethod) {
    std::string message =
        std::to_string(script_line_at(L, by_metamethod ? 1 : 2)) + ": This variable is immutable";
    script_raise_at(L, !by_metamethod, message.c_str());
}

void script_refuse_item(lua_State *L, const ScriptArgument &expected) {
    if (!expected.type) script_raise_at(L, true, "Invalid source array value.");
    refuse_value(L, "table", 1, lua_gettop(L), (std::string(expected.type->name) + " *").c_str());
}
