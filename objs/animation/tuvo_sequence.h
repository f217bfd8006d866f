// A timeline that directs a scene. It has folders, which hold groups: tracks of one kind each, whose strips
// say what happens from when to when. See tuvo_strip.h for the kinds.
//
// A sequence only counts the time. Each group makes its own time from it, which may hold, repeat or run to
// and fro, and updates the strip that started last.
#pragma once

#include "objs/animation/tuvo_stripgroup.h"
#include "objs/object/tuvo_animation.h"

struct Sequence : Named {
    Animation *animation = nullptr;
    int32_t state = kStop;
    uint8_t fps = 0;            // updates a second, at the most; 0 for all
    double sync_time = kNoTime; // App time of the latest; none when the next is due at once
    double clock_time = 0;      // App time at which the playback time was right
    double playback_time = 0;   // at the App's rate; the groups scale it by the speed
    double wait = 0;            // for the song that it follows
    double sought = kNoTime;    // the latest place where it was sent
    double leapt_to = kNoTime;  // since its latest update; scripts may have changed the speed by then
    float speed = 0;            // of all its time: to change it while it plays, seek the time divided by it
    int32_t flags = 0;
    bool is_visited = false; // together with what it plays; it may play itself
    List<StripFolder> stripfolders;
    Handler handler;
};

struct StripFolder : Named {
    Sequence *sequence = nullptr;
    List<StripGroup, uint16_t> stripgroups;
    List<StripSection> stripsections;
    bool open = false; // for tools
};

// Strips of any groups of a folder, which an editor treats as one.
struct StripSection : Named {
    StripFolder *folder = nullptr;
    vec4 color;
    List<Strip, uint16_t> strips;
};
using StripSectionMembers = Membership<&StripSection::strips, &Strip::section>;

Sequence *SequenceNew(Animation *animation, const char *text);
void SequenceFree(Sequence *sequence); // which the animation has let go of
void SequenceSetName(Sequence *sequence, const char *name);

// False when it is in that state already.
bool SequencePlay(Sequence *sequence);
bool SequencePause(Sequence *sequence);
bool SequenceStop(Sequence *sequence);
void SequenceSetState(Sequence *sequence, int state); // any other number does nothing
void SequenceSeek(Sequence *sequence, float time);
void SequenceUpdate(Sequence *sequence);       // if that is due, whatever its state
float SequenceGetDuration(Sequence *sequence); // from its first strip's start to the last end

// All of its groups at a time, which goes by at that rate, on behalf of another one's strip.
void SequenceUpdateAt(Sequence *sequence, float time, float rate = 1);
float SequenceGetRate(const Sequence &sequence); // of its groups' time, beside the clock on the wall
// Its time goes elsewhere: what lies between isn't played. Triggers after the start run again when it goes
// there.
void SequenceLeap(Sequence *sequence, double time);
void SequenceHush(Sequence *sequence); // until its next update

// Each removal takes null for all.
StripFolder *SequenceAddStripFolder(Sequence *sequence, const char *text);
bool SequenceRemoveStripFolder(Sequence *sequence, StripFolder *folder);
StripGroup *StripFolderAddStripGroup(StripFolder *folder, const char *text, int type);
bool StripFolderRemoveStripGroup(StripFolder *folder, StripGroup *group);
StripSection *StripFolderAddStripSection(StripFolder *folder, const char *text);
bool StripFolderRemoveStripSection(StripFolder *folder, StripSection *section);
void StripFolderSetName(StripFolder *folder, const char *name);
void StripSectionSetName(StripSection *section, const char *name);

void SequenceWriteLua(const Sequence &sequence, LuaText *text); // as "sqe"
