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
        bool plays = strip->end_time > from && strip->start_time <= to;
        float last = plays ? StripGetLastTime(strip) : from;
        float been = strip->played.value_or(from); // further than the others, when its script paused the film
        bool ends = last > from && last <= to && been < last;
        bool begins = strip->start_time < from && strip->start_time >= to && been > strip->start_time;
        if (!ends && !begins) return;
        group->playback_time = ends ? last : strip->start_time;
        StripUpdate(strip);
    });
}

static void go_on(StripGroup *group, float time, const Moment &moment) {
    const StripKind &kind = kStripKinds[group->data.type];
    if (kind.arrives) arrive(group, float(group->played.time), time, moment);
    if (!moment.lasts()) return;
    group->playback_time = time;
    if (kind.pass) each_strip(group, moment, kind.pass);
}

// It goes on from there. Only what was played up to there doesn't begin anew. Triggers after the start run
// again when it goes there.
static void go_to(StripGroup *group, const Round &place) {
    group->played = place;
    for (Strip *strip : group->strips) {
        if (strip->played != float(place.time)) strip->played.reset();
        auto *trigger = StripGetData<StripTrigger>(strip);
        if (trigger && place.time == 0 && strip->start_time > 0)
            trigger->flags &= ~(kTriggerFired | kTriggerFailed);
    }
}

static bool runs_back(const StripGroup &group, double cycle) {
    return group.extrapolation == kPingPong && std::fmod(cycle, 2) != 0;
}

// Each cycle plays to its end, and the next from its start, whatever frames there are. To and fro, that is
// where the one before it ended.
static void end_cycle(StripGroup *group, double cycle, float end, const Moment &moment) {
    float last = runs_back(*group, cycle) ? 0 : end;
    go_on(group, last, moment);
    if (moment.lasts()) go_to(group, {cycle + 1, group->extrapolation == kReplay ? 0 : last});
}

// The group's own time, for the sequence's, which may go on for days.
static Round find_place(const StripGroup &group, double time) {
    double end = StripGroupGetEnd(group);
    if (group.extrapolation == kDoNothing) return {0, std::min(end, time)};
    if (group.extrapolation == kHoldForward) return {0, time};
    if (group.extrapolation != kReplay && group.extrapolation != kPingPong) return {0, group.playback_time};
    if (!(end > 0)) return {0, 0};
    if (end > time) return {0, time};
    double loop = time / end, cycle = std::trunc(loop), rest = (loop - cycle) * end;
    return {cycle, runs_back(group, cycle) ? end - rest : rest};
}

void StripGroupLeap(StripGroup *group, float time, bool shows_end) {
    if (!group->strips.count) return;
    Round place = find_place(*group, time);
    float end = StripGroupGetEnd(*group);
    if (shows_end && group->extrapolation == kDoNothing && place.time == end)
        place.time = std::nextafter(end, 0.0f);
    for (Strip *strip : group->strips) strip->played.reset();
    go_to(group, place);
}

bool StripGroupSkipsEnd(const StripGroup &group, double time) {
    bool shows = kStripKinds[group.data.type].arrives && group.data.type != kSubSequence;
    if (!shows || !group.strips.count || group.extrapolation != kDoNothing) return false;
    float end = StripGroupGetEnd(group);
    bool has_ended = group.played.time == end || group.strips[group.strips.count - 1u]->played == end;
    return !(end > time) && !has_ended;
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

void StripGroupRearm(StripGroup *group) {
    for (Strip *strip : group->strips) {
        if (auto *trigger = StripGetData<StripTrigger>(strip))
            trigger->flags &= ~(kTriggerFired | kTriggerFailed);
    }
}

void StripGroupUpdate(StripGroup *group) {
    if (!group->strips.count) return;
    RefHold hold;
    if (group->flags & kStripGroupMute) {
        group->played.number = INFINITY; // it goes on wherever it is then
        return StripGroupHush(group);
    }
    ProfilerZone zone("StripGroupUpdate");
    Moment moment = {*group->folder->sequence};
    double time = moment.time * moment.sequence.speed;
    float end = StripGroupGetEnd(*group);
    Round place = find_place(*group, time);
    if (place.number > 0) group->playback_loop = float(time / end);
    double cycles = place.number - group->played.number, most = group->extrapolation == kPingPong ? 2 : 1;
    if (cycles < 0) go_to(group, place);
    if (cycles > most) go_to(group, {place.number - most, place.time}); // of a long frame the latest counts
    for (double left = std::min(cycles, most); moment.lasts() && left > 0; --left)
        end_cycle(group, place.number - left, end, moment); // in which the film may play itself
    if (moment.lasts()) go_on(group, float(place.time), moment);
    if (!moment.lasts()) return;
    if (group->extrapolation == kDoNothing && !(end > time)) {
        StripGroupHush(group);
    } else if (Strip *strip = StripGroupGetLatest(*group)) {
        StripUpdate(strip);
    }
    if (moment.lasts()) go_to(group, place); // strips that it has left begin anew when it comes back to them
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
