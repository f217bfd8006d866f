#include "objs/animation/tuvo_action.h"
#include "objs/animation/tuvo_sequence.h"
#include "objs/bind/tuvo_bind.h"

static const char *get_name(Strip *strip) { return strip->name; }

static bool blends(const Strip *strip) { return kStripKinds[strip->data.group->data.type].blends; }

static void write_curve(const Curve &curve, const char *place, LuaText *text) {
    LuaTextLocal(text, "crv", "%s", place);
    CurveWriteLua(&curve, text);
}
static void write_curve_in(const Strip *strip, LuaText *text) {
    if (blends(strip)) write_curve(strip->curve_in, "str.curve_in", text);
}
static void write_curve_out(const Strip *strip, LuaText *text) {
    if (blends(strip)) write_curve(strip->curve_out, "str.curve_out", text);
}

static Object *get_root(StripCreator *creator) {
    return creator && !creator->objects.empty() ? +creator->objects[0] : nullptr;
}
static Object *get_instance(Strip *strip) { return get_root(StripGetData<StripCreator>(strip)); }

static const ScriptMember kStrip[] = {
    reference("section", &Strip::section),
    view("data", &Strip::data, kReadOnly),
    number("start_time", &Strip::start_time).saved(),
    number("end_time", &Strip::end_time).saved(),
    number("auto_blend", &Strip::auto_blend).saved(blends),
    number("blend_in", &Strip::blend_in).saved(blends),
    number("blend_out", &Strip::blend_out).saved(blends),
    view("curve_in", &Strip::curve_in, kReadOnly).saved(write_curve_in),
    view("curve_out", &Strip::curve_out, kReadOnly).saved(write_curve_out),
    number("state", &Strip::state).saved(),
    property("name", "char *", get_name, StripSetName),
    number("uid", &Strip::uid, kReadOnly),

    method("SetSoundBuffer", StripSetSoundBuffer),
    method("SetScript", StripSetScript),
    method("SetEntity", StripSetEntity),
    method("SetCommand", StripSetCommand),
    method("SetString", StripSetString),
    method("GetAction", StripGetAction),
    method("GetSequence", StripGetSequence),
    method("GetEntityObject", get_instance),
    method("OverlapLeft", StripOverlapLeft),
    method("OverlapRight", StripOverlapRight),
    method("Update", StripUpdate),
};

template <class Record> static Record *get_record(StripData *data) {
    return std::get_if<Record>(&data->record);
}

static const ScriptMember kStripData[] = {
    reference("group", &StripData::group),
    property("director", get_record<StripDirector>),
    property("audio", get_record<StripAudio>),
    property("activity", get_record<StripActivity>),
    property("trigger", get_record<StripTrigger>),
    property("conversation", get_record<StripConversation>),
    property("subsequence", get_record<StripSubSequence>),
    property("creator", get_record<StripCreator>),
};

static const ScriptMember kDirectorMembers[] = {
    uid("camera", &StripDirector::camera).saved(),
    number("listener", &StripDirector::listener).saved(),
};

static void set_gain_curve(StripAudio *audio, Curve *from) {
    if (!from || from == &audio->curve) return;
    CurveClear(&audio->curve);
    audio->curve.keyframes = from->keyframes;
    audio->curve.speed = from->speed;
    audio->curve.flags = from->flags;
    audio->curve.texture = from->texture;
}
static void write_gain_curve(const StripAudio *audio, LuaText *text) {
    write_curve(audio->curve, "str.curve", text);
}

static const ScriptMember kAudioMembers[] = {
    reference("soundbuffer", &StripAudio::soundbuffer),
    reference("virtual_soundsource", &StripAudio::virtual_soundsource),
    number("repeat_count", &StripAudio::repeat_count, kReadOnly),
    number("start_time", &StripAudio::start_time).saved(),
    number("end_time", &StripAudio::end_time).saved(),
    script_with_setter(view("curve", &StripAudio::curve), set_gain_curve).saved(write_gain_curve),
};

static const ScriptMember kActivityMembers[] = {
    uid("action", &StripActivity::action).saved(),
    number("start_time", &StripActivity::start_time).saved(),
    number("end_time", &StripActivity::end_time).saved(),
    number("scale", &StripActivity::scale).saved(),
    number("influence", &StripActivity::influence).saved(),
    number("actuators", &StripActivity::actuators).saved(),
};

static const char *get_command(StripTrigger *trigger) {
    return trigger->command ? trigger->command->c_str() : nullptr;
}
static void write_command(const StripTrigger *trigger, LuaText *text) {
    if (trigger->command) LuaTextPrint(text, "str.command=%q\n", UidMapTranslate(*trigger->command));
}

static const ScriptMember kTriggerMembers[] = {
    reference("script", &StripTrigger::script),
    bit<kTriggerFailed>("error", &StripTrigger::flags, kReadOnly),
    bit<kTriggerContinuous>("continuous", &StripTrigger::flags).saved(),
    property("command", "char *", get_command, strip_trigger_set_command).saved(write_command),
};

static const char *get_string(StripConversation *conversation) {
    return conversation->string ? conversation->string->c_str() : nullptr;
}
static void write_string(const StripConversation *conversation, LuaText *text) {
    if (conversation->string) LuaTextPrint(text, "str.string=%q\n", *conversation->string);
}

static const ScriptMember kConversationMembers[] = {
    property("string", "char *", get_string, strip_conversation_set_string).saved(write_string),
    number("interpolate", &StripConversation::interpolate).saved(),
};

static const ScriptMember kSubSequenceMembers[] = {
    uid("sequence", &StripSubSequence::sequence).saved(),
    number("speed", &StripSubSequence::speed).saved(),
};

static const ScriptMember kCreatorMembers[] = {
    uid("target", &StripCreator::target).saved(),
    number("target_bone", &StripCreator::target_bone).saved(),
    number("placement", &StripCreator::placement).saved(),
    reference("entity", &StripCreator::entity),
    property("object", get_root),
};

static const ScriptClass kClasses[] = {
    script_class<Strip>("Strip", kStrip),
    script_class<StripData>("StripData", kStripData),
    script_class<StripDirector>("StripDirector", kDirectorMembers),
    script_class<StripAudio>("StripAudio", kAudioMembers),
    script_class<StripActivity>("StripActivity", kActivityMembers),
    script_class<StripTrigger>("StripTrigger", kTriggerMembers),
    script_class<StripConversation>("StripConversation", kConversationMembers),
    script_class<StripSubSequence>("StripSubSequence", kSubSequenceMembers),
    script_class<StripCreator>("StripCreator", kCreatorMembers),
};

static const ScriptConstant kStripState[] = {
    {"fRangeNotSelected", fRangeNotSelected}, {"fStartTimeSelected", fStartTimeSelected},
    {"fEndTimeSelected", fEndTimeSelected},   {"fBlendInSelected", fBlendInSelected},
    {"fBlendOutSelected", fBlendOutSelected}, {"fRangeSelected", fRangeSelected},
};
static const ScriptGroup kGroups[] = {{"_fStripState", "StripState", kStripState}};

extern const ScriptModule kStripModule = {.name = "Strip", .classes = kClasses, .groups = kGroups};
