#include "objs/lvm/tuvo_code.h"

void code_set_name(Code *code, const char *name) {
    utils_copy_text(code->source.name, std::string(name ? name : "") + ".lua");
}

void code_free(Code *code) {
    NodeTreeUse(code, false);
    VariableFreeAll(&code->variables);
    StreamFree(&code->source);
}

static Breakpoint *latest_at(Code *code, uint32_t line) {
    for (size_t i = code->breakpoints.size(); i-- > 0;) {
        if (code->breakpoints[i].line == int32_t(line)) return &code->breakpoints[i];
    }
    return nullptr;
}

Breakpoint CodeGetBreakpoint(Code *code, uint32_t line) {
    const Breakpoint *breakpoint = latest_at(code, line);
    return breakpoint ? *breakpoint : Breakpoint();
}

void CodeAddBreakpoint(Code *code, uint32_t line) {
    if (line <= INT32_MAX) code->breakpoints.push_back({int32_t(line), true}); // no text has more lines
}

bool CodeSetBreakpoint(Code *code, uint32_t line, bool enabled) {
    Breakpoint *breakpoint = latest_at(code, line);
    if (breakpoint) breakpoint->enabled = enabled;
    return breakpoint;
}

bool CodeRemoveBreakpoint(Code *code, uint32_t line) {
    for (Breakpoint &breakpoint : code->breakpoints) {
        if (breakpoint.line != int32_t(line)) continue;
        breakpoint = code->breakpoints.back();
        code->breakpoints.pop_back();
        return true;
    }
    return false;
}

void code_write_breakpoints(const Code &code, const char *variable, LuaText *text) {
    for (const Breakpoint &breakpoint : code.breakpoints) {
        LuaTextPrint(text, "%s:AddBreakpoint(%d)\n", variable, breakpoint.line);
        if (!breakpoint.enabled)
            LuaTextPrint(text, "%s:SetBreakpoint(%d,false)\n", variable, breakpoint.line);
    }
}

void code_write_variables(const Code &code, const char *module, const char *variable, LuaText *text) {
    for (const Variable *value : code.variables) {
        LuaTextLocal(text, "var", "%s.AddVariable(%s,%q,%d)", module, variable, value, value->type);
        VariableWriteLua(*value, text);
    }
}
