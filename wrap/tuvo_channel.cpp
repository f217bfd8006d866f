#include "objs/animation/tuvo_action.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"

// A row of what lies in the channel's drive. The original functions stand where rows of numbers and flags
// have none of their own.
static ScriptMember driven(ScriptMember row) {
    row.getter = reinterpret_cast<void (*)()>(row.read);
    row.setter = reinterpret_cast<void (*)()>(row.write);
    row.saver = reinterpret_cast<void (*)()>(row.save_value);
    row.read = [](const ScriptAccessCall &call) {
        ScriptAccessCall inner = call;
        inner.record = static_cast<Channel *>(call.record)->drive;
        reinterpret_cast<decltype(row.read)>(call.row->getter)(inner);
    };
    row.write = [](const ScriptAccessCall &call, int value_index) {
        ScriptAccessCall inner = call;
        inner.record = static_cast<Channel *>(call.record)->drive;
        return reinterpret_cast<decltype(row.write)>(call.row->setter)(inner, value_index);
    };
    if (row.save) {
        row.save = [](const ScriptSaving &saving) {
            ScriptSaving inner = saving;
            inner.record = static_cast<Channel *>(saving.record)->drive;
            reinterpret_cast<decltype(row.save)>(saving.row->saver)(inner);
        };
    }
    return row;
}

static const char *get_name(Channel *channel) { return channel->name; }
static const char *get_code(Channel *channel) { return channel->code.c_str(); }
static int get_state(Channel *channel) { return channel->drive->state; }

static void set_state(Channel *channel, int state) {
    if (state == kStop) ChannelStop(channel);
    if (state == kPlay) ChannelPlay(channel);
    if (state == kPause) ChannelPause(channel);
    if (state == kRecord) ChannelRecord(channel);
}

static bool is_locked(Channel *channel) { return channel->drive->flags & kChannelLocked; }

// What an editor has selected could still be moved.
static void set_locked(Channel *channel, bool locked) {
    uint32_t *flags = &channel->drive->flags;
    *flags = locked ? *flags | kChannelLocked : *flags & ~kChannelLocked;
    if (!locked) return;
    for (Keyframe &keyframe : ChannelGetCurve(channel)->keyframes) keyframe.state = fNoSelection;
}

static void write_color(const Channel *channel, LuaText *text) {
    LuaTextPrint(text, "--{{\ncha.color=%v\n--}}\n", channel->color);
}

static Curve *get_curve(Channel *channel) {
    if (channel->track && channel->track->asset) lib_touch(channel->track->asset);
    return ChannelGetCurve(channel);
}

static ChannelActuator *get_actuator(Channel *channel, uint8_t index) {
    return index < channel->actuators.size() ? &channel->actuators[index] : nullptr;
}

static float get_actuator_time(Channel *channel, uint8_t index) {
    const ChannelActuator *actuator = get_actuator(channel, index);
    return actuator ? actuator->playback_time : -1;
}

static bool set_actuator_time(Channel *channel, uint8_t index, float time) {
    ChannelActuator *actuator = get_actuator(channel, index);
    if (actuator) actuator->playback_time = time;
    return actuator;
}

template <ActuatorFlag Flag> static bool get_actuator_flag(Channel *channel, uint8_t index) {
    const ChannelActuator *actuator = get_actuator(channel, index);
    return actuator && actuator->flags & Flag;
}

template <ActuatorFlag Flag> static bool set_actuator_flag(Channel *channel, uint8_t index, bool value) {
    ChannelActuator *actuator = get_actuator(channel, index);
    if (actuator) actuator->flags = value ? actuator->flags | Flag : actuator->flags & ~Flag;
    return actuator;
}

static const ScriptMember kChannel[] = {
    reference("action", &Channel::action),
    number("type", &Channel::type, kReadOnly),
    driven(number("value", &ChannelDrive::value, kReadOnly)),
    property("handler", ChannelGetHandler),
    reference("track", &Channel::track),
    count("actuator_count", &Channel::actuators),
    driven(
        flags("flags", &ChannelDrive::flags).saved_without(kChannelBound | kChannelFailed, kChannelVisible)),
    driven(bit<kChannelVisible>("visible", &ChannelDrive::flags).saved()),
    property("state", "State", get_state, set_state).saved(),
    driven(number("cycle_mode", &ChannelDrive::cycle_mode).saved()),
    view("color", &Channel::color).saved(write_color),
    driven(number("playback_time", &ChannelDrive::playback_time)),
    property("name", "char *", get_name, ChannelSetName),
    driven(bit<kChannelNormalize>("normalize", &ChannelDrive::flags)),
    driven(bit<kChannelMute>("mute", &ChannelDrive::flags)),
    property("locked", "bool", is_locked, set_locked),
    driven(bit<kChannelContinuous>("continuous", &ChannelDrive::flags)),
    property("code", get_code),
    number("uid", &Channel::uid, kReadOnly),
    view("curve", &Channel::curve, kReadOnly),

    method("Play", ChannelPlay),
    method("Pause", ChannelPause),
    method("Stop", ChannelStop),
    method("Seek", ChannelSeek),
    method("Record", ChannelRecord),
    method("GetPlaybackTime", [](Channel *channel) { return channel->drive->playback_time; }),
    method("GetDuration", ChannelGetDuration),
    method("AddActuator", ChannelAddActuator),
    method("SortActuators", ChannelSortActuators),
    method("HaveActuator", ChannelHaveActuator),
    method("RemoveActuator", ChannelRemoveActuator),
    method("GetActuatorPlaybackTime", get_actuator_time),
    method("IsActuatorEnabled", get_actuator_flag<kActuatorEnabled>),
    method("IsActuatorRecursive", get_actuator_flag<kActuatorRecursive>),
    method("SetActuatorPlaybackTime", set_actuator_time),
    method("SetActuatorEnable", set_actuator_flag<kActuatorEnabled>),
    method("SetActuatorRecursive", set_actuator_flag<kActuatorRecursive>),
    method("ClearActuators", [](Channel *channel) { channel->actuators.clear(); }),
    method("SetTrack", ChannelSetTrack),
    method("GetCurve", get_curve),
    method("SetCode", ChannelSetCode),
};

static const ScriptClass kClasses[] = {script_class<Channel>("Channel", kChannel, kZeroIsFalse)};

static const ScriptConstant kCycleMode[] = {
    {"kHold", int32_t(CycleMode::kHold)},       {"kLoop", int32_t(CycleMode::kLoop)},
    {"kMirror", int32_t(CycleMode::kMirror)},   {"kExtrapolate", int32_t(CycleMode::kExtrapolate)},
    {"kStandBy", int32_t(CycleMode::kStandBy)},
};

static const ScriptGroup kGroups[] = {{"_kCycleMode", "CycleMode", kCycleMode}};

extern const ScriptModule kChannelModule = {.name = "Channel", .classes = kClasses, .groups = kGroups};
