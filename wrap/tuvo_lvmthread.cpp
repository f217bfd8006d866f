#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_script.h"
#include "objs/lvm/tuvo_thread.h"
#include "wrap/tuvo_eventmask.h"
#include "wrap/tuvo_variableaccess.h"

using Variables = VariableAccess<LvmThread>;

static Asset *get_asset(LvmThread *thread) { return thread->script ? thread->script->asset : nullptr; }

static const std::vector<ScriptMember> kLvmThread = Variables::add_accessors(
    {
        property("event_mask", EventMaskOf<&LvmThread::event_mask>::get),
        property("error_mask", EventMaskOf<&LvmThread::error_mask>::get),
        reference("handler", &LvmThread::handler),
        property("asset", get_asset),
        count("variable_count", &LvmThread::variables),
        number("enabled", &LvmThread::enabled).saved(),

        method("SetScript", LvmThreadSetScript),
        method("GetVariable", Variables::find_or_keep<&LvmThread::script>),
        method("GetVariableAt", Variables::get).expects("unsigned char"),
        method("GetVariableIndex", Variables::index),
    },
    {
        method("GetVariableString", Variables::get_string),
        method("SetVariableString", Variables::set_string),
    });

static const ScriptClass kClasses[] = {
    script_class<LvmThread>("LvmThread", kLvmThread, kConstArguments),
    script_class<EventMask>("int64_t *|long long", {}, kHeldOnly),
};

extern const ScriptModule kLvmThreadModule = {.name = "LvmThread", .classes = kClasses};
