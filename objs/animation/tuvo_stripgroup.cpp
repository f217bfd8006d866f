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
        if (Sequence *sequence = StripGetSequence(strip)) SequenceArm(sequence);
    }
}

// A time that repeats. Each cycle that runs forwards begins at 0.
static float repeat(StripGroup *group, float time, float end) {
    float cycle = 0;
    if (!(end > 0)) {
        time = 0;
    } else if (!(end > time)) {
        group->playback_loop = time / end;
        cycle = std::trunc(group->playback_loop);
        time = (group->playback_loop - cycle) * end;
    }
    bool is_backwards = group->extrapolation == kPingPong && std::fmod(cycle, 2.0f) != 0;
    if (std::exchange(group->cycle, cycle) != cycle && !is_backwards) StripGroupArm(group);
    return is_backwards ? end - time : time;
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

static void each_strip(StripGroup *group, void (*visit)(Strip *strip)) {
    if (!visit) return;
    ListWalk walk(&group->strips);
    while (Strip *strip = walk.next()) visit(strip);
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
    if (!advance(group)) return each_strip(group, kind.over);
    each_strip(group, kind.pass);
    for (size_t i = group->strips.count; i-- > 0;) {
        if (group->playback_time >= group->strips[i]->start_time) return StripUpdate(group->strips[i]);
    }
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
