#include "objs/animation/tuvo_action.h"
#include "objs/animation/tuvo_sequence.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_listed.h"

using Strips = Listed<&StripGroup::strips>;

static const char *get_name(StripGroup *group) { return group->name; }

static bool can_transform(StripGroup *group, float offset, float threshold, bool clamp, bool snap,
                          bool drag) {
    return StripGroupCanTransform(*group, {offset, threshold, clamp, snap, drag});
}
static void transform(StripGroup *group, float offset, float threshold, bool clamp, bool snap, bool drag) {
    StripGroupTransformSelection(group, {offset, threshold, clamp, snap, drag});
}

static const ScriptMember kStripGroup[] = {
    reference("folder", &StripGroup::folder),
    count("strip_count", &StripGroup::strips),
    view("data", &StripGroup::data, kReadOnly),
    number("playback_time", &StripGroup::playback_time, kReadOnly),
    number("playback_loop", &StripGroup::playback_loop, kReadOnly),
    number("extrapolation", &StripGroup::extrapolation).saved(),
    property("name", "char *", get_name, StripGroupSetName),
    view("color", &StripGroup::color),
    bit<kStripGroupMute>("mute", &StripGroup::flags),
    bit<kStripGroupLocked>("locked", &StripGroup::flags),
    bit<kStripGroupOpen>("open", &StripGroup::flags),
    flags("flags", &StripGroup::flags),
    number("uid", &StripGroup::uid, kReadOnly),

    method("AddStrip", StripGroupAddStrip),
    method("GetScene", StripGroupGetScene),
    method("GetAnimation", StripGroupGetAnimation),
    method("GetStrip", Strips::find),
    method("GetStripAt", Strips::get),
    method("GetStripIndex", Strips::index),
    method("SetStripIndex", Strips::set_index),
    method("RemoveStrip", StripGroupRemoveStrip),
    method("RemoveStripAt", Strips::remove<StripGroupRemoveStrip>),
    method("IsSelected", StripGroupIsSelected),
    method("IsRangeSelected", StripGroupIsRangeSelected),
    method("Sort", StripGroupSort),
    method("CanTransform", can_transform),
    method("ShiftSelection", StripGroupShiftSelection),
    method("TransformSelection", transform),
    method("AutoBlendSelection", StripGroupAutoBlendSelection),
};

template <class Record> static Record *get_record(StripGroupData *data) {
    return std::get_if<Record>(&data->record);
}

static const ScriptMember kStripGroupData[] = {
    number("type", &StripGroupData::type, kReadOnly),
    property("director", get_record<StripGroupDirector>),
    property("audio", get_record<StripGroupAudio>),
    property("activity", get_record<StripGroupActivity>),
    property("conversation", get_record<StripGroupConversation>),
    property("subsequence", get_record<StripGroupSubSequence>),
};

static const ScriptMember kDirectorMembers[] = {
    uid("renderlayer", &StripGroupDirector::renderlayer).saved(),
    uid("main_camera", &StripGroupDirector::main_camera).saved(),
    number("main_listener", &StripGroupDirector::main_listener).saved(),
    reference("virtual_camera", &StripGroupDirector::virtual_camera),
};
static const ScriptMember kAudioMembers[] = {
    number("pan", &StripGroupAudio::pan).saved(),
    uid("soundgroup", &StripGroupAudio::soundgroup).saved(),
};
static const ScriptMember kActivityMembers[] = {
    uid("object", &StripGroupActivity::object).saved(),
    number("blend_mode", &StripGroupActivity::blend_mode).saved(),
};
static const ScriptMember kConversationMembers[] = {uid("text", &StripGroupConversation::text)};
static const ScriptMember kSubSequenceMembers[] = {uid("object", &StripGroupSubSequence::object)};

static const ScriptClass kClasses[] = {
    script_class<StripGroup>("StripGroup", kStripGroup),
    script_class<StripGroupData>("StripGroupData", kStripGroupData),
    script_class<StripGroupDirector>("StripGroupDirector", kDirectorMembers),
    script_class<StripGroupAudio>("StripGroupAudio", kAudioMembers),
    script_class<StripGroupActivity>("StripGroupActivity", kActivityMembers),
    script_class<StripGroupConversation>("StripGroupConversation", kConversationMembers),
    script_class<StripGroupSubSequence>("StripGroupSubSequence", kSubSequenceMembers),
};

static const ScriptConstant kExtrapolation[] = {
    {"kDoNothing", kDoNothing},
    {"kHoldForward", kHoldForward},
    {"kReplay", kReplay},
    {"kPingPong", kPingPong},
};
static const ScriptConstant kBlendMode[] = {{"kMix", kMix}, {"kOverwrite", kOverwrite}};
static const ScriptConstant kPlacementMode[] = {
    {"kTransform", kTransform},
    {"kPivot", kPivot},
    {"kAttach", kAttach},
    {"kDistribute", kDistribute},
};
static const ScriptConstant kStripGroupType[] = {
    {"kDirector", kDirector},         {"kAudio", kAudio},
    {"kActivity", kActivity},         {"kTrigger", kTrigger},
    {"kConversation", kConversation}, {"kSubSequence", kSubSequence},
    {"kCreator", kCreator},
};
static const ScriptGroup kGroups[] = {
    {"_kExtrapolation", "Extrapolation", kExtrapolation},
    {"_kBlendMode", "BlendMode", kBlendMode},
    {"_kPlacementMode", "PlacementMode", kPlacementMode},
    {"_kStripGroupType", "StripGroupType", kStripGroupType},
};

extern const ScriptModule kStripGroupModule = {.name = "StripGroup", .classes = kClasses, .groups = kGroups};
