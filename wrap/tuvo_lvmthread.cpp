#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_script.h"
#include "wrap/tuvo_eventmask.h"
#include "wrap/tuvo_variableaccess.h"

static Variable *get_variable(const LvmThread *thread, const char *key) {
    return ListFind(thread->variables, key);
}

using Variables = VariableAccess<get_variable>;

static Variable *get_variable_at(const LvmThread *thread, uint8_t index) {
    return index < thread->variables.count ? thread->variables[index] : nullptr;
}

static int64_t get_variable_index(const LvmThread *thread, const Variable *variable) {
    return ListIndex(thread->variables, variable);
}

static Asset *get_asset(LvmThread *thread) { return thread->script ? thread->script->asset : nullptr; }

static const ScriptMember kLvmThread[] = {
    property("event_mask", EventMaskOf<&LvmThread::event_mask>::get),
    property("error_mask", EventMaskOf<&LvmThread::error_mask>::get),
    reference("handler", &LvmThread::handler),
    property("asset", get_asset),
    count("variable_count", &LvmThread::variables),
    number("enabled", &LvmThread::enabled),

    method("SetScript", LvmThreadSetScript),
    method("GetVariable", get_variable),
    method("GetVariableAt", get_variable_at).expects("unsigned char"),
    method("GetVariableIndex", get_variable_index),
    method("GetVariableBool", Variables::get<bool>),
    method("SetVariableBool", Variables::set<bool>),
    method("GetVariableInt", Variables::get<int32_t>),
    method("SetVariableInt", Variables::set<int32_t>),
    method("GetVariableFloat", Variables::get<float>),
    method("SetVariableFloat", Variables::set<float>),
    method("GetVariableVec2", Variables::get<vec2>),
    method("SetVariableVec2", Variables::set<vec2>),
    method("GetVariableVec3", Variables::get<vec3>),
    method("SetVariableVec3", Variables::set<vec3>),
    method("GetVariableVec4", Variables::get<vec4>),
    method("SetVariableVec4", Variables::set<vec4>),
    method("GetVariableString", Variables::get_string),
    method("SetVariableString", Variables::set_string),
};

static const ScriptClass kClasses[] = {
    script_class<LvmThread>("LvmThread", kLvmThread, kConstArguments),
    script_class<EventMask>("int64_t *|long long", {}, kHeldOnly),
};

extern const ScriptModule kLvmThreadModule = {.name = "LvmThread", .classes = kClasses};
