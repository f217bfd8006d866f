#include "objs/animation/tuvo_action.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_variable.h"
#include "wrap/tuvo_listed.h"

using Channels = Listed<&Action::channels>;

static const char *get_name(Action *action) { return action->name; }
static int get_state(Action *action) { return action->state; }
static bool is_build(Action *action) { return action->flags & kActionBuild; }

// One that rests out of view plays again when it is loaded.
static void write_state(const Action *action, LuaText *text) {
    LuaTextMembers(text, "act", {{"state", ActionGetLastingState(*action)}});
}

// The type is "number" or "boolean", or "vec3 *" and the like for a part of a vector.
static Channel *add_channel(Action *action, const char *name, const char *code, const char *type) {
    static constexpr struct {
        std::string_view name;
        VariableType type;
    } kTypes[] = {{"boolean", VariableType::kBool},
                  {"vec2 *", VariableType::kVec2},
                  {"vec3 *", VariableType::kVec3},
                  {"vec4 *", VariableType::kVec4},
                  {"quat *", VariableType::kQuat}};
    VariableType found = VariableType::kFloat;
    for (const auto &row : kTypes) {
        if (type && row.name == type) found = row.type;
    }
    return ActionAddChannel(action, name, code, int(found));
}

static Channel *get_channel_by_code(Action *action, const char *code) {
    for (size_t i = action->channels.count; code && i-- > 0;) {
        if (action->channels[i]->code == code) return action->channels[i];
    }
    return nullptr;
}

static const ScriptMember kAction[] = {
    reference("animation", &Action::animation),
    count("channel_count", &Action::channels),
    reference("armature", &Action::armature),
    view("handler", &Action::handler, kReadOnly),
    property("state", "State", get_state, ActionSetState).saved(write_state),
    number("view_state", &Action::view_state).expects("State").saved(),
    number("fps", &Action::fps).saved(),
    number("sync_time", &Action::sync_time),
    number("uid", &Action::uid, kReadOnly),
    property("name", "char *", get_name, ActionSetName),
    property("build", "bool", is_build, ActionSetBuild),
    flags("flags", &Action::flags).saved_without(kActionBuilt | kActionCulled),

    method("AddChannel", add_channel),
    method("AddChannel", ActionAddChannel).expects(",,VariableType const"),
    method("GetChannel", Channels::find),
    method("GetChannelByCode", get_channel_by_code),
    method("GetChannelAt", Channels::get),
    method("GetChannelIndex", Channels::index),
    method("RemoveChannel", ActionRemoveChannel),
    method("RemoveChannelAt", Channels::remove<ActionRemoveChannel>),
    method("SwapChannels", ActionSwapChannels),
    method("Play", ActionPlay),
    method("Pause", ActionPause),
    method("Stop", ActionStop),
    method("Seek", ActionSeek),
    method("GetDuration", ActionGetDuration),
    method("Cleanup", ActionCleanup),
    method("SetArmature", ActionSetArmature),
    method("Build", ActionBuild),
    method("Rebuild", ActionRebuild),
    method("Update", ActionUpdate),
    method("SetSpeed", ActionSetSpeed),
    method("SetReverse", ActionSetReverse),
};

static const ScriptClass kClasses[] = {script_class<Action>("Action", kAction)};

extern const ScriptModule kActionModule = {.name = "Action", .classes = kClasses};
