#include "objs/animation/tuvo_stripgroup.h"

#include "objs/animation/tuvo_sequence.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_scene.h"

#include <algorithm>
#include <cmath>

StripGroup *StripGroupNew(StripFolder *folder, const char *text, int type) {
    StripGroup *group = new StripGroup;
    utils_parse_name_uid(group, text);
    group->folder = folder;
    group->data.type = type > kDirector && type <= kCreator ? type : kDirector;
    strip_make(&group->data.record, size_t(group->data.type));
    return group;
}

void StripGroupFree(StripGroup *group) {
    StripGroupRemoveStrip(group, nullptr);
    if (auto *trigger = StripGetData<StripGroupTrigger>(group)) HandlerClear(&trigger->handler);
    auto *director = StripGetData<StripGroupDirector>(group);
    if (Object *camera = director ? director->virtual_camera : nullptr) {
        camera->flags &= ~kObjectHeld;
        ObjectFree(camera);
    }
    RefFree(group);
}

void StripGroupSetName(StripGroup *group, const char *name) {
    ListRename(group, name, group->folder->stripgroups);
}

Strip *StripGroupAddStrip(StripGroup *group, const char *text) {
    return ListAddOwned(&group->strips, StripNew(group, text), StripFree);
}

bool StripGroupRemoveStrip(StripGroup *group, Strip *strip) {
    return ListFree(&group->strips, strip, StripFree);
}

void StripGroupSort(StripGroup *group) { std::ranges::stable_sort(group->strips, {}, &Strip::start_time); }

Scene *StripGroupGetScene(StripGroup *group) {
    const Animation &animation = *group->folder->sequence->animation;
    return animation.object ? animation.object->scene : animation.scene;
}

Animation *StripGroupGetAnimation(StripGroup *group) {
    const auto *activity = StripGetData<StripGroupActivity>(group);
    const auto *subsequence = StripGetData<StripGroupSubSequence>(group);
    Scene *scene = StripGroupGetScene(group);
    if (!scene || (!activity && !subsequence)) return nullptr;
    uint32_t uid = activity ? activity->object : subsequence->object;
    Object *object = uid ? SceneFindObject(*scene, uid) : nullptr;
    return object ? &object->animation : &scene->animation;
}

// Playing

void StripGroupArm(StripGroup *group) {
    for (Strip *strip : group->strips) {
        auto *trigger = StripGetData<StripTrigger>(strip);
        if (trigger && strip->start_time > 0) trigger->flags &= ~(kTriggerFired | kTriggerFailed);
        if (auto *activity = StripGetData<StripActivity>(strip)) activity->shown.reset();
        if (Sequence *sequence = StripGetSequence(strip)) SequenceArm(sequence);
    }
}

static void each_strip(StripGroup *group, void (*visit)(Strip *strip)) {
    if (!visit) return;
    ListWalk walk(&group->strips);
    while (Strip *strip = walk.next()) visit(strip);
}

static bool is_backwards(const StripGroup &group) {
    return group.extrapolation == kPingPong && std::fmod(group.cycle, 2.0f) != 0;
}

// One that runs forwards goes from 0 to the end, whatever frames there are.
static void begin_cycle(StripGroup *group, float cycle, float end) {
    bool goes_on = group->cycle >= 0 && cycle > group->cycle;
    if (goes_on && !is_backwards(*group)) { // the one that ends
        group->playback_time = end;
        each_strip(group, kStripKinds[group->data.type].over);
    }
    group->cycle = cycle;
    if (goes_on && !is_backwards(*group)) StripGroupArm(group); // the one that begins
}

// A time that repeats.
static float repeat(StripGroup *group, float time, float end) {
    float cycle = 0;
    if (!(end > 0)) {
        time = 0;
    } else if (!(end > time)) {
        group->playback_loop = time / end;
        cycle = std::trunc(group->playback_loop);
        time = (group->playback_loop - cycle) * end;
    }
    begin_cycle(group, cycle, end);
    return is_backwards(*group) ? end - time : time;
}

// False when the group is over.
static bool advance(StripGroup *group) {
    const Sequence &sequence = *group->folder->sequence;
    float time = sequence.playback_time * sequence.speed;
    float end = group->strips[group->strips.count - 1u]->end_time;
    switch (group->extrapolation) {
    case kDoNothing:
        group->playback_time = end > time ? time : end;
        return end > time;
    case kHoldForward:
        group->playback_time = time;
        break;
    case kReplay:
    case kPingPong:
        group->playback_time = repeat(group, time, end);
        break;
    }
    return true;
}

Strip *StripGroupGetLatest(const StripGroup &group) {
    for (size_t i = group.strips.count; i-- > 0;) {
        if (group.playback_time >= group.strips[i]->start_time) return group.strips[i];
    }
    return nullptr;
}

void StripGroupHush(StripGroup *group) {
    each_strip(group, kStripKinds[group->data.type].mute);
    each_strip(group, [](Strip *strip) {
        Sequence *inner = StripGetSequence(strip);
        if (inner && inner->state != kPlay) SequenceHush(inner); // the others play by themselves
    });
}

void StripGroupUpdate(StripGroup *group) {
    if (!group->strips.count) return;
    RefHold hold;
    const StripKind &kind = kStripKinds[group->data.type];
    if (group->flags & kStripGroupMute) return each_strip(group, kind.mute);
    ProfilerZone zone("StripGroupUpdate");
    if (!advance(group)) {
        each_strip(group, kind.over);
        return each_strip(group, kind.mute);
    }
    each_strip(group, kind.pass);
    if (Strip *strip = StripGroupGetLatest(*group)) StripUpdate(strip);
}

// The text

template <class Record> static void write_record(const Record &record, const char *name, LuaText *text) {
    LuaTextPrint(text, "grp=grp.data.%s\n", name);
    ScriptSave(text, "grp", &record);
}
static void write_record(const StripGroupConversation &conversation, const char *, LuaText *text) {
    LuaTextPrint(text, "grp.data.conversation.text=%u\n", conversation.text);
}
static void write_record(const StripGroupSubSequence &subsequence, const char *, LuaText *text) {
    LuaTextPrint(text, "grp.data.subsequence.object=%u\n", subsequence.object);
}
static void write_record(const StripGroupTrigger &, const char *, LuaText *) {}
static void write_record(const StripGroupCreator &, const char *, LuaText *) {}

void StripGroupWriteLua(StripGroup *group, LuaText *text) {
    ScriptSave(text, "grp", group);
    LuaTextPrint(text, "--{{\ngrp.flags=%d\ngrp.color=%v\n--}}\n", group->flags, group->color);
    StripGroupSort(group);
    for (const Strip *strip : group->strips) {
        LuaTextAdd(text, "str", "grp:AddStrip", *strip);
        StripWriteLua(*strip, text);
    }
    const char *name = kStripKinds[group->data.type].name;
    std::visit([&](const auto &record) { write_record(record, name, text); }, group->data.record);
}
