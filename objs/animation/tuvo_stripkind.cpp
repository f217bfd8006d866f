// What the kinds of strip do while a sequence plays. Scripts that they run may change or free anything, the
// strip too: it is looked up again after each.
#include "objs/animation/tuvo_action.h"
#include "objs/animation/tuvo_sequence.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/lvm/tuvo_script.h"
#include "objs/lvm/tuvo_thread.h"
#include "objs/mesh/tuvo_text.h"
#include "objs/object/tuvo_scene.h"

#include <cmath>

// The group's time up to which the strip was played, or at which it begins.
static float get_time_before(const Strip &strip) {
    float from = float(strip.data.group->played.time), now = strip.data.group->playback_time;
    float edge = now < from ? strip.end_time : strip.start_time;
    return strip.played.value_or(MathClamp(edge, std::min(from, now), std::max(from, now)));
}

// A part of the action's time is repeated, or stretched over the strip.
static Round find_round(const Strip &strip, const StripActivity &activity, double time, float last) {
    double range = activity.end_time - activity.start_time;
    double length = activity.scale != 0 ? range * activity.scale : strip.end_time - strip.start_time;
    if (length == 0) return {0, activity.start_time};
    double rounds = (time - strip.start_time) / length, near = std::round(rounds);
    // What ends with the strip has arrived, though rounding may put it on either side.
    if (time == last && near > 0 && std::fabs(rounds - near) < 1e-4) return {near - 1, activity.end_time};
    double whole = activity.scale != 0 ? std::trunc(rounds) : 0;
    return {length > 0 ? whole : 0, float(activity.start_time + (rounds - whole) * range)};
}

// An action that is held goes on in the group's time.
static Played get_played(const Strip &strip, const StripActivity &activity, float last) {
    float before = get_time_before(strip), now = strip.data.group->playback_time;
    if (strip.data.group->extrapolation == kHoldForward && now > strip.end_time)
        return {{0, before}, {0, now}, !strip.played};
    return {find_round(strip, activity, before, last), find_round(strip, activity, now, last), !strip.played,
            activity.start_time, activity.end_time};
}

// While it blends in, what it covers is applied first.
static void update_activity(Strip *strip) {
    const StripGroup &group = *strip->data.group;
    RefOf<Strip> self = strip;
    StripBlend blend = StripGetBlend(*strip, group.playback_time);
    int left = blend.side == StripBlend::kIn ? StripOverlapLeft(strip) : -1;
    if (left >= 0) update_activity(group.strips[size_t(left)]);
    Action *action = self ? StripGetAction(strip) : nullptr;
    if (!action) return;
    auto *activity = StripGetData<StripActivity>(strip);
    int32_t mode = StripGetData<StripGroupActivity>(&group)->blend_mode;
    Played played = get_played(*strip, *activity, StripGetLastTime(strip));
    strip->played = group.playback_time;
    ActionUpdateC(action, float(played.now.time), activity->actuators ? &played : nullptr, BlendMode(mode),
                  blend.share * activity->influence, action->armature);
}

// Where the command stands, for its errors: "level@sequence.folder.group.strip".
static std::string get_command_name(const Strip &strip) {
    const StripGroup &group = *strip.data.group;
    const StripFolder &folder = *group.folder;
    const Sequence &sequence = *folder.sequence;
    const Scene *scene = StripGroupGetScene(strip.data.group);
    std::string name = scene && scene->asset ? scene->asset->name : "";
    name += '@';
    if (const Object *object = sequence.animation->object) name += std::string(object->name) + '.';
    for (const Named *part : std::initializer_list<const Named *>{&sequence, &folder, &group, &strip})
        name += std::string(part->name) + (part == &strip ? "" : ".");
    return name;
}

static void run_command(Strip *strip, const std::string &command) {
    std::string name = get_command_name(*strip);
    RefOf<Strip> self = strip;
    if (pro) ProfilerZoneBegin(UtilsHash(name), name.c_str());
    bool succeeded = LvmRun(nullptr, std::string(command), name.c_str()) == kLvmCompleted;
    if (pro) ProfilerZoneEnd();
    if (!succeeded && self) StripGetData<StripTrigger>(strip)->flags |= kTriggerFailed;
}

static void run_script(Strip *strip, StripTrigger *trigger) {
    Handler *handler = &StripGetData<StripGroupTrigger>(strip->data.group)->handler;
    if (!trigger->thread) trigger->thread = HandlerAddThread(handler, nullptr);
    LvmThread *thread = trigger->thread;
    if (!thread) return;
    if (thread->script != trigger->script) LvmThreadSetScript(thread, trigger->script);
    EventFields fields(kThisStrip);
    app_event.strip = strip;
    HandlerDispatchEventL(handler, uint8_t(ListIndex(handler->lvmthreads, thread)), kOnTrigger);
}

static void run_trigger(Strip *strip) {
    auto *trigger = StripGetData<StripTrigger>(strip);
    if (!trigger->script && !trigger->command) return;
    trigger->flags |= kTriggerFired;
    if (trigger->script) {
        run_script(strip, trigger);
    } else {
        run_command(strip, *trigger->command);
    }
}

static void update_trigger(Strip *strip) {
    auto *trigger = StripGetData<StripTrigger>(strip);
    float time = strip->data.group->playback_time;
    if (strip->start_time > time) trigger->flags &= ~kTriggerFailed;
    if (trigger->flags & kTriggerFailed) return;
    ProfilerZone zone("strip_trigger_update");
    if (trigger->flags & kTriggerContinuous && StripHoldsTime(*strip, time)) run_trigger(strip);
}

// Others run once when the time passes their start, and again after it went back. The group's own time
// doesn't go past its end, where the last ones may stand.
static void pass_trigger(Strip *strip) {
    auto *trigger = StripGetData<StripTrigger>(strip);
    if (trigger->flags & kTriggerContinuous) return;
    const StripGroup &group = *strip->data.group;
    const Sequence &sequence = *group.folder->sequence;
    float time = group.playback_time;
    if (time == StripGroupGetEnd(group)) time = float(sequence.playback_time * sequence.speed);
    if (strip->start_time > time && trigger->flags & kTriggerFired)
        trigger->flags &= ~(kTriggerFired | kTriggerFailed);
    if (time > strip->start_time && !(trigger->flags & kTriggerFired)) run_trigger(strip);
}

// The text object keeps what it was given last.
static void update_conversation(Strip *strip) {
    StripGroup *group = strip->data.group;
    if (!StripHoldsTime(*strip, group->playback_time)) return;
    uint32_t uid = StripGetData<StripGroupConversation>(group)->text;
    Scene *scene = uid ? StripGroupGetScene(group) : nullptr;
    Text *text = scene ? ObjectGetData<Text>(SceneFindObject(*scene, uid)) : nullptr;
    if (!text) return;
    ProfilerZone zone("strip_conversation_upate");
    const auto &conversation = *StripGetData<StripConversation>(strip);
    std::string shown = conversation.string.value_or("");
    float way = (group->playback_time - strip->start_time) / (strip->end_time - strip->start_time);
    if (conversation.interpolate && way <= 0.99f) shown.resize(size_t(float(shown.size()) * way));
    if (text->string.value_or("") != shown) TextSetString(text, shown.c_str());
}

static void update_subsequence(Strip *strip) {
    Sequence *sequence = StripGetSequence(strip);
    if (!sequence) return;
    ProfilerZone zone("strip_subsequence_update");
    const StripGroup &group = *strip->data.group;
    auto *subsequence = StripGetData<StripSubSequence>(strip);
    subsequence->is_shown = true;
    float speed = subsequence->speed;
    if (!strip->played && sequence->state != kPlay) // otherwise it plays by itself
        SequenceLeap(sequence, (get_time_before(*strip) - strip->start_time) * speed);
    strip->played = group.playback_time;
    SequenceUpdateAt(sequence, (group.playback_time - strip->start_time) * speed,
                     SequenceGetRate(*group.folder->sequence) * speed);
}

// What it has begun goes silent, unless it plays by itself.
static void hush_subsequence(Strip *strip) {
    if (!std::exchange(StripGetData<StripSubSequence>(strip)->is_shown, false)) return;
    Sequence *sequence = StripGetSequence(strip);
    if (sequence && sequence->state != kPlay) SequenceHush(sequence);
}

static void pass_subsequence(Strip *strip) {
    if (strip != StripGroupGetLatest(*strip->data.group)) hush_subsequence(strip);
}

constinit const StripKind kStripKinds[] = {
    {.name = "director", .blends = true, .arrives = true, .update = strip_director_update},
    {
        .name = "audio",
        .blends = true,
        .update = strip_audio_update,
        .pass = strip_audio_pass,
        .hush = strip_audio_hush,
    },
    {.name = "activity", .blends = true, .arrives = true, .update = update_activity},
    {.name = "trigger", .update = update_trigger, .pass = pass_trigger},
    {.name = "conversation", .arrives = true, .update = update_conversation},
    {
        .name = "subsequence",
        .arrives = true,
        .update = update_subsequence,
        .pass = pass_subsequence,
        .hush = hush_subsequence,
    },
    {.name = "creator", .update = strip_creator_update, .pass = strip_creator_pass},
};
