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

void StripGroupLeap(StripGroup *group, bool to_start) {
    group->played = to_start ? std::optional(0.0f) : std::nullopt;
    group->cycle = 0;
    for (Strip *strip : group->strips) {
        auto *trigger = StripGetData<StripTrigger>(strip);
        if (to_start && trigger && strip->start_time > 0) trigger->flags &= ~(kTriggerFired | kTriggerFailed);
        if (auto *activity = StripGetData<StripActivity>(strip)) activity->shown.reset();
        Sequence *inner = StripGetSequence(strip);
        if (inner && inner->state != kPlay) SequenceLeap(inner, to_start); // others play by themselves
    }
}

// What an update shows, until a script stops the sequence or sends it elsewhere.
struct Moment {
    const Sequence &sequence;
    int state = sequence.state;
    double time = sequence.playback_time;

    bool lasts() const { return sequence.state == state && sequence.playback_time == time; }
};

template <class Visit> static void each_strip(StripGroup *group, const Moment &moment, Visit visit) {
    ListWalk walk(&group->strips);
    while (Strip *strip = walk.next()) {
        if (!moment.lasts()) break;
        visit(strip);
    }
}

// What plays gets to its end, though no frame falls on that; backwards, to its start.
static void arrive(StripGroup *group, float from, float to, const Moment &moment) {
    each_strip(group, moment, [=](Strip *strip) {
        bool ends = strip->end_time > from && strip->end_time <= to && StripOverlapRight(strip) < 0;
        bool begins = strip->start_time < from && strip->start_time >= to;
        if (!ends && !begins) return;
        group->playback_time = ends ? strip->end_time : strip->start_time;
        StripUpdate(strip);
    });
}

static void go_on(StripGroup *group, float time, const Moment &moment) {
    const StripKind &kind = kStripKinds[group->data.type];
    if (kind.arrives && group->played) arrive(group, *group->played, time, moment);
    if (!moment.lasts()) return;
    group->playback_time = time;
    if (kind.pass) each_strip(group, moment, kind.pass);
}

static bool runs_back(const StripGroup &group, float cycle) {
    return group.extrapolation == kPingPong && std::fmod(cycle, 2.0f) != 0;
}

// Each one plays to its end, and the next from its start, whatever frames there are.
static void begin_cycle(StripGroup *group, float cycle, float end, const Moment &moment) {
    if (cycle == group->cycle) return;
    if (!group->played || cycle < group->cycle) {
        group->played.reset();
    } else {
        // To and fro, the next one begins where the one before it ended.
        for (float ended : {group->cycle, cycle - 1}) {
            float edge = runs_back(*group, ended) ? 0 : end;
            go_on(group, edge, moment);
            if (!moment.lasts()) return;
            group->played = edge;
        }
        if (group->extrapolation == kReplay) StripGroupLeap(group, true);
    }
    group->cycle = cycle;
}

// A time that repeats.
static float repeat(StripGroup *group, float time, float end, const Moment &moment) {
    float cycle = 0;
    if (!(end > 0)) {
        time = 0;
    } else if (!(end > time)) {
        group->playback_loop = time / end;
        cycle = std::trunc(group->playback_loop);
        time = (group->playback_loop - cycle) * end;
    }
    begin_cycle(group, cycle, end, moment);
    return runs_back(*group, cycle) ? end - time : time;
}

static float find_time(StripGroup *group, float time, const Moment &moment) {
    float end = StripGroupGetEnd(*group);
    switch (group->extrapolation) {
    case kDoNothing:
        return end > time ? time : end;
    case kHoldForward:
        return time;
    case kReplay:
    case kPingPong:
        return repeat(group, time, end, moment);
    default:
        return group->playback_time;
    }
}

float StripGroupGetEnd(const StripGroup &group) { return group.strips[group.strips.count - 1u]->end_time; }

Strip *StripGroupGetLatest(const StripGroup &group) {
    for (size_t i = group.strips.count; i-- > 0;) {
        if (group.playback_time >= group.strips[i]->start_time) return group.strips[i];
    }
    return nullptr;
}

void StripGroupHush(StripGroup *group) {
    auto hush = kStripKinds[group->data.type].hush;
    if (!hush) return;
    ListWalk walk(&group->strips);
    while (Strip *strip = walk.next()) hush(strip);
}

void StripGroupUpdate(StripGroup *group) {
    if (!group->strips.count) return;
    RefHold hold;
    if (group->flags & kStripGroupMute) {
        group->played.reset();
        return StripGroupHush(group);
    }
    ProfilerZone zone("StripGroupUpdate");
    Moment moment = {*group->folder->sequence};
    float time = float(moment.time * moment.sequence.speed);
    bool is_over = group->extrapolation == kDoNothing && !(StripGroupGetEnd(*group) > time);
    time = find_time(group, time, moment);
    if (moment.lasts()) go_on(group, time, moment);
    if (!moment.lasts()) return;
    if (is_over) {
        StripGroupHush(group);
    } else if (Strip *strip = StripGroupGetLatest(*group)) {
        StripUpdate(strip);
    }
    if (moment.lasts()) group->played = time;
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
