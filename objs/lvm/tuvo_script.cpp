#include "objs/lvm/tuvo_script.h"

#include "objs/base/tuvo_event.h"
#include "objs/bind/tuvo_pass.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_thread.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

using enum VariableType;

void ScriptSetName(Script *script, const char *name) {
    code_set_name(script, name);
    utils_copy_text(script->binary.name, std::string(script->source.name) + ".luac");
}

Script *ScriptNew(const char *name) {
    Script *script = new Script;
    ScriptSetName(script, name);
    script->asset = LibBindAsset(name, script);
    return script;
}

void ScriptFree(Script *script) {
    if (!AssetRelease(script)) return;
    code_free(script);
    StreamFree(&script->binary);
    RefRetire(script);
}

bool ScriptAddBreakpoint(Script *script, uint32_t line) {
    if (line > INT32_MAX || CodeGetBreakpoint(script, line).line == int32_t(line)) return false;
    CodeAddBreakpoint(script, line);
    return true;
}

// Whether a number reads as one without decimals: 3 and 3.0 do, 3.5 and 2^40 don't.
static bool is_whole(double number) {
    char text[32];
    snprintf(text, sizeof text, LUA_NUMBER_FMT, number);
    return text == std::to_string(std::clamp(strtol(text, nullptr, 10), long(INT32_MIN), long(INT32_MAX)));
}

static bool names_a_color(std::string name) {
    std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) { return tolower(c); });
    return name.find("color") != name.npos;
}

// A Variable with the value on top of the stack, or null for what can't be edited.
static Variable *variable_from(lua_State *L, const char *name) {
    auto make = [&](VariableType type, auto Variable::*field, auto value) {
        Variable *variable = VariableNewNamed(name, type);
        variable->*field = value;
        return variable;
    };
    if (lua_isboolean(L, -1)) return make(kBool, &Variable::_bool, lua_toboolean(L, -1) != 0);
    if (lua_type(L, -1) == LUA_TNUMBER) {
        double number = lua_tonumber(L, -1);
        return is_whole(number) ? make(kInt, &Variable::_int, int32_t(std::lround(number)))
                                : make(kFloat, &Variable::_float, float(number));
    }
    if (lua_type(L, -1) == LUA_TSTRING) {
        const char *text = lua_tostring(L, -1);
        bool is_text = strlen(text) == lua_objlen(L, -1); // and not bytes
        return is_text ? make(kString, &Variable::_string, strdup(text)) : nullptr;
    }
    vec2 pair;
    vec3 triple;
    vec4 four;
    if (ScriptPass<vec2>::take(L, -1, 0, &pair)) return make(kVec2, &Variable::_vec2, pair);
    if (ScriptPass<vec3>::take(L, -1, 0, &triple)) return make(kVec3, &Variable::_vec3, triple);
    if (ScriptPass<vec4>::take(L, -1, 0, &four)) {
        return make(names_a_color(name) ? kColor : kVec4, &Variable::_vec4, four);
    }
    return nullptr;
}

// The bit of the event that a function of this name handles, if it is one.
static uint64_t event_bit(const std::string &name) {
    std::string call = name + "()";
    for (int event = 0; event < kOnIgnoreNotResponding; ++event) {
        if (lvm_event_chunks[event].text == call) return uint64_t(1) << event;
    }
    return 0;
}

static void add_variable(Script *script, Variable *variable, List<Variable> *old) {
    if (Variable *before = VariableTake(old, variable->name, variable->type)) {
        VariableCopySettings(variable, *before);
        VariableFree(before);
    }
    if (!ListAdd(&script->variables, variable)) VariableFree(variable);
}

// The thread has run the script.
static void take_globals(Script *script, LvmThread *thread, List<Variable> *old) {
    lua_State *L = thread->state;
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    lua_pushnil(L);
    while (lua_next(L, -2)) {
        const char *name = lua_type(L, -2) == LUA_TSTRING ? lua_tostring(L, -2) : nullptr;
        if (name && lua_isfunction(L, -1)) {
            script->event_mask |= event_bit(name);
        } else if (Variable *variable = name ? variable_from(L, name) : nullptr) {
            add_variable(script, variable, old);
        }
        lua_pop(L, 1);
    }
    lua_pop(L, 1);
}

bool ScriptBuild(Script *script) {
    const char *name = script->asset ? script->asset->name : nullptr;
    if (!LvmCompile(StreamView(script->source).data(), "main", false, &script->binary, name)) return false;
    const char *exempt = lvm_event_chunks[kOnIgnoreNotResponding].text;
    bool is_exempt = StreamView(script->source).find(exempt) != std::string_view::npos;
    script->event_mask = uint64_t(is_exempt) << kOnIgnoreNotResponding;

    LvmThread *thread = LvmThreadNew(nullptr, nullptr); // its use of the script keeps that loaded
    LvmThreadSetScript(thread, script);
    LvmRun(thread, StreamView(script->binary), lvmthread_get_name(thread).c_str());
    List<Variable> old = std::exchange(script->variables, {});
    take_globals(script, thread, &old);
    VariableFreeAll(&old);
    LvmThreadFree(thread);
    ++script->revision;
    return true;
}

void ScriptWriteLua(const Script *script, LuaText *text) {
    LuaTextLocal(text, "scr", "Script.New(%q)", script->asset->name);
    LuaTextMembers(text, "scr",
                   {{"revision", script->revision}, {"event_mask", int64_t(script->event_mask)}});
    LuaTextPrint(text, "local str\n--{{\nstr=scr.source\n");
    StreamWriteLuaText(script->source, "str", text->out);
    LuaTextPrint(text, "--}}\nstr=scr.binary\n");
    StreamWriteLuaData(script->binary, "str", text->out);
    LuaTextPrint(text, "--{{\n");
    code_write_breakpoints(*script, "scr", text);
    LuaTextPrint(text, "scr.activate_breakpoints=%b\n--}}\n", script->activate_breakpoints);
    code_write_variables(*script, "Script", "scr", text);
    if (!script->nodetree) return;
    LuaTextPrint(text, "--{{\n");
    NodeTreeWriteLua(*script->nodetree, "scr", text);
    LuaTextPrint(text, "--}}\n");
}
