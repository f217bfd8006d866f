#include "objs/animation/tuvo_strip.h"

#include "objs/animation/tuvo_action.h"
#include "objs/animation/tuvo_sequence.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_script.h"

Strip *StripNew(StripGroup *group, const char *text) {
    Strip *strip = new Strip;
    utils_parse_name_uid(strip, text);
    strip->data.group = group;
    strip_make(&strip->data.record, size_t(group->data.type));
    strip->auto_blend = kStripKinds[group->data.type].blends;
    strip->curve_in.speed = strip->curve_out.speed = strip->auto_blend;
    return strip;
}

void StripFree(Strip *strip) {
    RefHold hold; // scripts may hear that what it plays stops
    if (auto hush = kStripKinds[strip->data.group->data.type].hush) hush(strip);
    auto *trigger = StripGetData<StripTrigger>(strip);
    if (LvmThread *thread = trigger ? trigger->thread : nullptr)
        HandlerRemoveThread(&StripGetData<StripGroupTrigger>(strip->data.group)->handler, thread);
    if (auto *audio = StripGetData<StripAudio>(strip)) strip_audio_free_source(audio);
    if (strip->section) StripSectionMembers::remove(strip->section, strip);
    strip->data.record.emplace<StripDirector>(); // lets go of the assets at once
    RefFree(strip);
}

void StripSetName(Strip *strip, const char *name) { ListRename(strip, name, strip->data.group->strips); }

void StripUpdate(Strip *strip) {
    ProfilerZone zone("StripUpdate");
    RefHold hold;
    if (auto update = kStripKinds[strip->data.group->data.type].update) update(strip);
}

int StripOverlapLeft(Strip *strip) {
    const List<Strip, uint16_t> &strips = strip->data.group->strips;
    int64_t left = ListIndex(strips, strip) - 1;
    return left >= 0 && strips[size_t(left)]->end_time > strip->start_time ? int(left) : -1;
}

int StripOverlapRight(Strip *strip) {
    const List<Strip, uint16_t> &strips = strip->data.group->strips;
    int64_t right = ListIndex(strips, strip) + 1;
    return right > 0 && right < strips.count && strip->end_time > strips[size_t(right)]->start_time
               ? int(right)
               : -1;
}

float StripGetLastTime(Strip *strip) {
    int right = StripOverlapRight(strip);
    if (right < 0) return strip->end_time;
    const Strip &next = *strip->data.group->strips[size_t(right)];
    float covered = next.start_time + next.blend_in;
    return covered > strip->start_time ? std::min(strip->end_time, covered) : -INFINITY;
}

bool StripHoldsTime(const Strip &strip, float time) {
    return time >= strip.start_time && time <= strip.end_time;
}

static float evaluate(const Curve &curve, float place) {
    return CurveEvaluate(&curve, place, CycleMode::kHold, false);
}

StripBlend StripGetBlend(const Strip &strip, float time) {
    float in = time - strip.start_time, left = strip.end_time - time;
    if (strip.blend_in != 0 && in >= 0 && time <= strip.start_time + strip.blend_in)
        return {StripBlend::kIn, evaluate(strip.curve_in, in / strip.blend_in)};
    if (strip.blend_out != 0 && left >= 0 && time >= strip.end_time - strip.blend_out)
        return {StripBlend::kOut, evaluate(strip.curve_out, 1 - left / strip.blend_out)};
    return {StripBlend::kWhole, 1};
}

// The records

bool StripSetSoundBuffer(Strip *strip, SoundBuffer *soundbuffer) {
    auto *audio = StripGetData<StripAudio>(strip);
    if (audio) audio->soundbuffer = soundbuffer;
    return audio;
}

bool StripSetScript(Strip *strip, Script *script) {
    auto *trigger = StripGetData<StripTrigger>(strip);
    if (!trigger) return false;
    trigger->flags &= ~kTriggerFailed;
    trigger->script = script;
    return true;
}

bool StripSetEntity(Strip *strip, Entity *entity) {
    auto *creator = StripGetData<StripCreator>(strip);
    if (creator) creator->entity = entity;
    return creator;
}

static void set_text(std::optional<std::string> *text, const char *next) {
    if (next || *text) *text = next ? next : "";
}

// A copy runs it on the records that were copied with it.
void strip_trigger_set_command(StripTrigger *trigger, const char *command) {
    trigger->flags &= ~kTriggerFailed;
    set_text(&trigger->command, command ? UidMapTranslate(command).c_str() : nullptr);
}

bool StripSetCommand(Strip *strip, const char *command) {
    auto *trigger = StripGetData<StripTrigger>(strip);
    if (trigger && command) strip_trigger_set_command(trigger, command);
    return trigger && command;
}

void strip_conversation_set_string(StripConversation *conversation, const char *string) {
    set_text(&conversation->string, string);
}

bool StripSetString(Strip *strip, const char *string) {
    auto *conversation = StripGetData<StripConversation>(strip);
    if (conversation) strip_conversation_set_string(conversation, string);
    return conversation;
}

Action *StripGetAction(Strip *strip) {
    const auto *activity = StripGetData<StripActivity>(strip);
    Animation *animation = activity && activity->action ? StripGroupGetAnimation(strip->data.group) : nullptr;
    return animation ? ListFind(animation->actions, activity->action) : nullptr;
}

Sequence *StripGetSequence(Strip *strip) {
    const auto *subsequence = StripGetData<StripSubSequence>(strip);
    Animation *animation =
        subsequence && subsequence->sequence ? StripGroupGetAnimation(strip->data.group) : nullptr;
    return animation ? ListFind(animation->sequences, subsequence->sequence) : nullptr;
}

// The text

static void write_asset(const char *kind, uint32_t uid, LuaText *text) {
    if (uid) LuaTextPrint(text, "str:Set%s(Lib:Get%s(%u))\n", kind, kind, uid);
}
template <class Record> static void write_asset(const Record &, LuaText *) {}
static void write_asset(const StripAudio &audio, LuaText *text) {
    write_asset("SoundBuffer", audio.soundbuffer.uid(), text);
}
static void write_asset(const StripTrigger &trigger, LuaText *text) {
    write_asset("Script", trigger.script.uid(), text);
}
static void write_asset(const StripCreator &creator, LuaText *text) {
    write_asset("Entity", creator.entity.uid(), text);
}

void StripWriteLua(const Strip &strip, LuaText *text) {
    ScriptSave(text, "str", &strip);
    std::visit([&](const auto &record) { write_asset(record, text); }, strip.data.record);
    LuaTextPrint(text, "str=str.data.%s\n", kStripKinds[strip.data.group->data.type].name);
    std::visit([&](const auto &record) { ScriptSave(text, "str", &record); }, strip.data.record);
}
