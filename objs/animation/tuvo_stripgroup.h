// One track of a sequence: strips of one kind, in the order of their starts.
#pragma once

#include "objs/animation/tuvo_strip.h"

enum StripGroupFlag : int32_t { kStripGroupOpen = 1, kStripGroupMute = 2, kStripGroupLocked = 4 };

// What the group's time does when the sequence's goes beyond the last strip.
enum Extrapolation : int32_t { kDoNothing, kHoldForward, kReplay, kPingPong };

// What each kind has for all strips of a group. Uids name records of the scene, 0 for none.
struct StripGroupDirector {
    uint32_t renderlayer = 0;
    uint32_t main_camera = 0;   // between the cuts; after the last one its own stays
    bool main_listener = false; // kept for scripts
    RefOf<Object> virtual_camera;
};
struct StripGroupAudio {
    float pan = 0;
    uint32_t soundgroup = 0;
};
struct StripGroupActivity {
    uint32_t object = 0; // whose actions are played, 0 for the scene's
    int32_t blend_mode = 0;
};
struct StripGroupTrigger {
    Handler handler; // with a thread for each script
};
struct StripGroupConversation {
    uint32_t text = 0;
};
struct StripGroupSubSequence {
    uint32_t object = 0; // whose sequences are played, 0 for the scene's
};
struct StripGroupCreator {};

struct StripGroupData {
    int32_t type = kDirector;
    std::variant<StripGroupDirector, StripGroupAudio, StripGroupActivity, StripGroupTrigger,
                 StripGroupConversation, StripGroupSubSequence, StripGroupCreator>
        record;
};

struct StripGroup : Named {
    StripFolder *folder = nullptr;
    List<Strip, uint16_t> strips;
    int32_t extrapolation = kDoNothing;
    float playback_time = 0; // the group's own, as of the latest update
    float playback_loop = 0; // cycles by then, when it went beyond the last strip
    Round played = {};       // up to there
    StripGroupData data;
    int32_t flags = 0;
    vec3 color;
};

StripGroup *StripGroupNew(StripFolder *folder, const char *text, int type); // what is no kind directs
void StripGroupFree(StripGroup *group);                                     // which the folder has let go of
void StripGroupSetName(StripGroup *group, const char *name);

// Strips are added in the order of their starts, or sorted afterwards.
Strip *StripGroupAddStrip(StripGroup *group, const char *text);
bool StripGroupRemoveStrip(StripGroup *group, Strip *strip); // null removes all
void StripGroupSort(StripGroup *group);

Scene *StripGroupGetScene(StripGroup *group);
Animation *StripGroupGetAnimation(StripGroup *group); // whose actions or sequences its strips play, or null

float StripGroupGetEnd(const StripGroup &group);     // where its time stands still or begins anew
Strip *StripGroupGetLatest(const StripGroup &group); // that has started, which is updated; or null
void StripGroupUpdate(StripGroup *group);            // or keeps it quiet
// See SequenceLeap. Where the group is over by then, its next update may still show how it ends.
void StripGroupLeap(StripGroup *group, float time, bool shows_end = false);
bool StripGroupSkipsEnd(const StripGroup &group, double time); // which wasn't seen, to be there
void StripGroupHush(StripGroup *group);
void StripGroupRearm(StripGroup *group); // its triggers run again, also those at the very start

void StripGroupWriteLua(StripGroup *group, LuaText *text); // as "grp"; sorts the strips

// What editors do with the strips whose start or end is selected. All count on the strips' order.
struct StripMove {
    float offset;
    float threshold;       // the least length of a strip, and how near a neighbour is that snaps
    bool clamp_neighbours; // they aren't run into,
    bool snap_neighbours;  // follow when they are near,
    bool drag_neighbours;  // or always
};
bool StripGroupIsSelected(StripGroup *group);
uint16_t StripGroupIsRangeSelected(StripGroup *group);          // how many strips
void StripGroupShiftSelection(StripGroup *group, float offset); // and all that follows the first
bool StripGroupCanTransform(const StripGroup &group, const StripMove &move);
void StripGroupTransformSelection(StripGroup *group, const StripMove &move);
void StripGroupAutoBlendSelection(StripGroup *group);
