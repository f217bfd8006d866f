#include "objs/animation/tuvo_actioncontroller.h"
#include "objs/bind/tuvo_bind.h"

static const char *get_name(ActionController *aco) { return aco->name; }

static const ScriptMember kActionController[] = {
    reference("animation", &ActionController::animation),
    reference("controller", &ActionController::controller),
    view("handler", &ActionController::handler, kReadOnly),
    number("fps", &ActionController::fps).saved(),
    number("speed", &ActionController::speed).saved(),
    number("sync_time", &ActionController::sync_time),
    bit<kControllerTerminated>("terminated", &ActionController::flags, kReadOnly),
    property("name", "char *", get_name, ActionControllerSetName),
    bit<kControllerEnabled>("enabled", &ActionController::flags),
    flags("flags", &ActionController::flags).saved(),
    number("uid", &ActionController::uid, kReadOnly),

    method("SetController", ActionControllerSetController),
    method("SetState", ActionControllerSetState),
    method("Restart", ActionControllerRestart),
    method("GetVariable", ActionControllerGetVariable),
    method("GetActiveClip", ActionControllerGetActiveClip),
    method("Update", ActionControllerUpdate),
};

static const ScriptMember kActiveClip[] = {
    reference("previous", &ActiveClip::previous),
    number("previous_time", &ActiveClip::previous_time, kReadOnly),
    reference("actionclip", &ActiveClip::actionclip),
    number("playback_time", &ActiveClip::playback_time, kReadOnly),
    reference("transition", &ActiveClip::transition),
    number("transition_duration", &ActiveClip::transition_duration, kReadOnly),
    reference("transition_source", &ActiveClip::transition_source),
    number("blend", &ActiveClip::blend, kReadOnly),
    number("blend_time", &ActiveClip::blend_time, kReadOnly),
};

static const ScriptClass kClasses[] = {
    script_class<ActionController>("ActionController", kActionController),
    script_class<ActiveClip>("ActiveClip", kActiveClip),
};

extern const ScriptModule kActionControllerModule = {.name = "ActionController", .classes = kClasses};
