#include "objs/animation/tuvo_sequence.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/base/tuvo_scope.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_raise.h"

#include <algorithm>
#include <cmath>
#include <vector>

Sequence *SequenceNew(Animation *animation, const char *text) {
    Sequence *sequence = new Sequence;
    utils_parse_name_uid(sequence, text);
    sequence->animation = animation;
    sequence->handler.type = AssetTag(".sqe");
    return sequence;
}

void SequenceFree(Sequence *sequence) {
    HandlerClear(&sequence->handler);
    SequenceRemoveStripFolder(sequence, nullptr);
    RefFree(sequence);
}

void SequenceSetName(Sequence *sequence, const char *name) {
    ListRename(sequence, name, sequence->animation->sequences);
}

// Playing

static void raise(Sequence *sequence, int event) {
    EventRaise(&sequence->handler, event, kThisSequence, [&] { app_event.sequence = sequence; });
}

template <class Visit> static void each_group(Sequence *sequence, Visit visit) {
    ListWalk folders(&sequence->stripfolders);
    while (StripFolder *folder = folders.next()) {
        ListWalk groups(&folder->stripgroups);
        while (StripGroup *group = groups.next()) visit(group);
    }
}

void SequenceLeap(Sequence *sequence, double time) {
    float scaled = float(time * sequence->speed);
    each_group(sequence, [=](StripGroup *group) { StripGroupLeap(group, scaled); });
}

void SequenceHush(Sequence *sequence) {
    if (std::exchange(sequence->is_visited, true)) return;
    RefHold hold;
    each_group(sequence, StripGroupHush);
    sequence->is_visited = false;
}

static void leap(Sequence *sequence); // to its playback_time

bool SequencePlay(Sequence *sequence) {
    int before = std::exchange(sequence->state, int32_t(kPlay));
    if (before == kPlay) return false;
    ProfilerZone zone("SequencePlay");
    RefHold hold;
    sequence->clock_time = app_run.stats.app_time;
    sequence->sync_time = sequence->sought = kNoTime;
    // Another may have shown it, or it was sent to its end.
    if (before == kStop || sequence->leapt_to != kNoTime) leap(sequence);
    raise(sequence, before == kPause ? kOnResume : kOnPlay);
    return true;
}

bool SequencePause(Sequence *sequence) {
    if (std::exchange(sequence->state, int32_t(kPause)) == kPause) return false;
    ProfilerZone zone("SequencePause");
    RefHold hold;
    SequenceHush(sequence);
    raise(sequence, kOnPause);
    return true;
}

bool SequenceStop(Sequence *sequence) {
    if (std::exchange(sequence->state, int32_t(kStop)) == kStop) return false;
    ProfilerZone zone("SequenceStop");
    RefHold hold;
    SequenceHush(sequence);
    each_group(sequence, StripGroupRearm);
    sequence->playback_time = 0;
    leap(sequence);
    raise(sequence, kOnStop);
    return true;
}

void SequenceSetState(Sequence *sequence, int state) {
    if (state == kStop) SequenceStop(sequence);
    if (state == kPlay) SequencePlay(sequence);
    if (state == kPause) SequencePause(sequence);
}

// Sequences may play each other, and even themselves at another time. What would come to the same time again
// never ends.
struct SequencePass {
    const Sequence *sequence;
    double time;
    float rate; // beside the clock on the wall
    const SequencePass *outer;
    int depth = outer ? outer->depth + 1 : 1;

    bool ends() const {
        static constexpr int kDeepest = 16;
        for (const SequencePass *pass = outer; pass; pass = pass->outer) {
            if (pass->sequence == sequence && pass->time == time) return false;
        }
        return depth <= kDeepest;
    }
};
static const SequencePass *innermost;

// Gives the groups whose end the next update still shows, as it skips the rest of the film. What ends last
// comes last, and stays.
static std::vector<RefOf<StripGroup>> skip(Sequence *sequence, double time) {
    double scaled = time * sequence->speed;
    std::vector<RefOf<StripGroup>> skipped;
    if (!(scaled < SequenceGetDuration(sequence))) {
        each_group(sequence, [&](StripGroup *group) {
            if (StripGroupSkipsEnd(*group, scaled)) skipped.push_back(group);
        });
    }
    std::ranges::stable_sort(skipped, {}, [](const auto &group) { return StripGroupGetEnd(*group); });
    SequenceLeap(sequence, time);
    for (const auto &group : skipped) StripGroupLeap(group, float(scaled), true);
    return skipped;
}

// While it plays, that is seen at once: whoever skips the rest may put things elsewhere then.
static void leap(Sequence *sequence) {
    RefHold hold;
    double time = sequence->leapt_to = sequence->playback_time;
    std::vector<RefOf<StripGroup>> skipped = skip(sequence, time);
    SequencePass pass = {sequence, time, app_run.stats.time_scale, innermost};
    if (sequence->state != kPlay || !pass.ends()) return;
    Holding under_way(&innermost, &pass);
    for (const auto &group : skipped) { // until a script sends it elsewhere
        if (group && sequence->playback_time == time) StripGroupUpdate(group);
    }
}

// The next update runs at once, whatever the rate, and so do triggers at that time.
//
// Scripts keep a film in step with a song by sending it, mostly in every frame, to about where it is. Then it
// plays what lies between, and doesn't go back when the song's own time, which goes on in steps, lags behind.
// Its own marks always send it elsewhere.
void SequenceSeek(Sequence *sequence, float time) {
    static constexpr double kStep = 0.05, kPast = 0.0005, kLate = 0.25;
    double now = app_run.stats.app_time, ahead = time - sequence->playback_time;
    double most = kStep + std::fabs(app_run.stats.delta_time);
    bool winds_back = time < std::exchange(sequence->sought, time); // which no song does
    winds_back |= !(time > 0) && ahead < -kLate;                    // nor does it begin so late
    bool is_in_step = sequence->state == kPlay && !innermost && !winds_back &&
                      std::fabs(ahead - (now - sequence->clock_time)) < most;
    sequence->clock_time = now - 0.001;
    sequence->sync_time = kNoTime;
    sequence->wait = is_in_step ? std::max(-ahead, 0.0) : 0;
    if (is_in_step) {
        sequence->playback_time += std::max(ahead, 0.0);
        return;
    }
    sequence->playback_time = time > 0 ? time : 0;
    if (!(time > 0)) each_group(sequence, [](StripGroup *group) { group->playback_time = 0; });
    // What stands right there has just run: a script may hold the film at a mark.
    if (time > 0 && ahead < 0 && ahead > -most) sequence->playback_time += kPast;
    leap(sequence);
}

// A script that stops the sequence has seen the last of it.
static void update_groups(Sequence *sequence, float rate) {
    SequencePass pass = {sequence, sequence->playback_time, rate, innermost};
    if (!pass.ends()) return;
    Holding under_way(&innermost, &pass);
    each_group(sequence, [&, state = sequence->state](StripGroup *group) {
        if (sequence->state == state) StripGroupUpdate(group);
    });
}

void SequenceUpdateAt(Sequence *sequence, float time, float rate) {
    RefHold hold;
    Holding at_time(&sequence->playback_time, time);
    update_groups(sequence, rate);
}

float SequenceGetRate(const Sequence &sequence) {
    bool is_at_work = innermost && innermost->sequence == &sequence;
    return sequence.speed * (is_at_work ? innermost->rate : app_run.stats.time_scale);
}

void SequenceUpdate(Sequence *sequence) {
    if (!AppIsDue(sequence->fps, sequence->sync_time)) return;
    ProfilerZone zone("SequenceUpdate");
    RefHold hold;
    double now = app_run.stats.app_time, elapsed = now - std::exchange(sequence->clock_time, now);
    double begin = std::exchange(sequence->leapt_to, kNoTime);
    if (begin != kNoTime) skip(sequence, begin);
    elapsed -= std::clamp(elapsed, 0.0, std::exchange(sequence->wait, 0.0));
    sequence->playback_time = std::max(sequence->playback_time + elapsed, 0.0);
    sequence->sync_time = now;
    if (AppWasPutBack(elapsed)) SequenceLeap(sequence, sequence->playback_time);
    update_groups(sequence, app_run.stats.time_scale);
    raise(sequence, kOnUpdate);
}

float SequenceGetDuration(Sequence *sequence) {
    float start = 1e9f, end = -1e9f;
    bool has_strips = false;
    each_group(sequence, [&](StripGroup *group) {
        for (const Strip *strip : group->strips) {
            has_strips = true;
            start = std::min(start, strip->start_time);
            end = std::max(end, strip->end_time);
        }
    });
    return has_strips ? end - start : 0;
}

// What it holds

static void free_section(StripSection *section) {
    StripSectionMembers::remove(section, nullptr);
    RefFree(section);
}

static void free_folder(StripFolder *folder) {
    StripFolderRemoveStripGroup(folder, nullptr);
    StripFolderRemoveStripSection(folder, nullptr);
    RefFree(folder);
}

StripFolder *SequenceAddStripFolder(Sequence *sequence, const char *text) {
    return ListAddNamed(&sequence->stripfolders, text, &StripFolder::sequence, sequence, free_folder);
}

bool SequenceRemoveStripFolder(Sequence *sequence, StripFolder *folder) {
    return ListFree(&sequence->stripfolders, folder, free_folder);
}

StripGroup *StripFolderAddStripGroup(StripFolder *folder, const char *text, int type) {
    return ListAddOwned(&folder->stripgroups, StripGroupNew(folder, text, type), StripGroupFree);
}

bool StripFolderRemoveStripGroup(StripFolder *folder, StripGroup *group) {
    return ListFree(&folder->stripgroups, group, StripGroupFree);
}

StripSection *StripFolderAddStripSection(StripFolder *folder, const char *text) {
    return ListAddNamed(&folder->stripsections, text, &StripSection::folder, folder, free_section);
}

bool StripFolderRemoveStripSection(StripFolder *folder, StripSection *section) {
    return ListFree(&folder->stripsections, section, free_section);
}

void StripFolderSetName(StripFolder *folder, const char *name) {
    ListRename(folder, name, folder->sequence->stripfolders);
}

void StripSectionSetName(StripSection *section, const char *name) {
    ListRename(section, name, section->folder->stripsections);
}

// The text

// Its strips are looked for in its own folder.
static void write_section(const StripSection &section, LuaText *text) {
    LuaTextAdd(text, "sct", "dir:AddStripSection", section);
    LuaTextPrint(text, "--{{\nsct.color=%v\n--}}\n", section.color);
    for (const Strip *strip : section.strips) {
        const StripGroup *group = strip->data.group;
        if (group->folder != section.folder) continue;
        LuaTextPrint(text, "sct:AddStrip(sct.folder:GetStripGroup(%u):GetStrip(%u))\n", group->uid,
                     strip->uid);
    }
}

static void write_folder(const StripFolder &folder, LuaText *text) {
    LuaTextAdd(text, "dir", "sqe:AddStripFolder", folder);
    LuaTextMembers(text, "dir", {{"open", folder.open}});
    for (StripGroup *group : folder.stripgroups) {
        LuaTextAdd(text, "grp", "dir:AddStripGroup", *group, "," + std::to_string(group->data.type));
        StripGroupWriteLua(group, text);
    }
    for (const StripSection *section : folder.stripsections) write_section(*section, text);
}

void SequenceWriteLua(const Sequence &sequence, LuaText *text) {
    ScriptSave(text, "sqe", &sequence);
    for (const StripFolder *folder : sequence.stripfolders) write_folder(*folder, text);
    HandlerWriteLuaOf(sequence.handler, "sqe", text);
}
