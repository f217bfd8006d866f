// What happens on a sequence's timeline, from when to when. The group that a strip is in says of which kind
// it is; tuvo_stripkind.cpp has a row for each:
//
//     director      shows a camera           activity      plays an action
//     audio         plays a sound            trigger       runs a script or a command
//     conversation  types a text             subsequence   plays another sequence
//     creator       brings an entity
//
// Records are named by their uids, which lead to them in every update: they may come and go.
#pragma once

#include "objs/animation/tuvo_channel.h"
#include "objs/base/tuvo_membership.h"
#include "objs/base/tuvo_run.h"
#include "objs/curve/tuvo_curve.h"
#include "objs/lvm/tuvo_handler.h"

#include <optional>
#include <variant>

struct Action;
struct Animation;
struct Entity;
struct Object;
struct Scene;
struct Script;
struct Sequence;
struct SoundBuffer;
struct StripFolder;
struct StripGroup;
struct StripSection;

enum StripGroupType : int32_t {
    kDirector,
    kAudio,
    kActivity,
    kTrigger,
    kConversation,
    kSubSequence,
    kCreator,
};

// What an editor has selected of a strip.
enum StripState : int32_t {
    fRangeNotSelected = 0,
    fStartTimeSelected = 2,
    fEndTimeSelected = 4,
    fRangeSelected = 6,
    fBlendInSelected = 8,
    fBlendOutSelected = 16,
};

struct StripDirector {
    uint32_t camera = 0;
    bool listener = false; // the App hears from there
};

struct StripAudio {
    AssetUse<SoundBuffer> soundbuffer;
    float start_time = 0, end_time = 0; // of the part that is heard, in seconds of the sound
    int32_t repeat_count = 0;
    Curve curve{0}; // its gain, over the time since the strip's start
    RefOf<Object> virtual_soundsource;
};

// It goes on repeating its part until the next strip starts: what opens a door lasts as long as that is open.
// With the end before the start it plays backwards, if its scale is 0 or below.
struct StripActivity {
    uint32_t action = 0;
    float start_time = 0, end_time = 0; // of the part that is played, in the action's time
    float scale = 1;                    // of a pass of it; 0 stretches one over the strip
    float influence = 1;
    bool actuators = false;
};

enum StripTriggerFlag : uint32_t {
    kTriggerContinuous = 1, // runs in every update
    kTriggerFired = 2,
    kTriggerFailed = 4, // the command had an error: it rests until it is set anew
};

struct StripTrigger {
    AssetUse<Script> script; // hears OnTrigger; without one the command runs
    std::optional<std::string> command;
    uint32_t flags = 0;
    RefOf<LvmThread> thread; // of the group's handler
};

struct StripConversation {
    bool interpolate = false;          // letter by letter
    std::optional<std::string> string; // stays until that of another strip
};

struct StripSubSequence {
    uint32_t sequence = 0;
    float speed = 1;
    bool is_shown = false;
};

// How an instance takes its place from the target.
enum PlacementMode : int32_t {
    kPivot,     // as a whole
    kTransform, // only the position
    kAttach,    // likewise, and hangs from it
    kDistribute,
};

struct StripCreator {
    AssetUse<Entity> entity;
    uint32_t target = 0;
    int32_t target_bone = 0; // 0 for the object itself
    int32_t placement = kPivot;
    std::vector<RefOf<Object>> objects; // of the instance, its root first
    bool has_created = false;           // since the time came into the strip
};

struct StripData {
    StripGroup *group = nullptr;
    std::variant<StripDirector, StripAudio, StripActivity, StripTrigger, StripConversation, StripSubSequence,
                 StripCreator>
        record;
};

struct Strip : Named {
    float start_time = 0, end_time = 0; // in the group's time
    bool auto_blend = false;            // the blends follow from overlaps
    float blend_in = 0, blend_out = 0;
    Curve curve_in{0}, curve_out{0};
    StripData data;
    StripSection *section = nullptr;
    int32_t state = fRangeNotSelected;
    std::optional<float> played; // up to this time of the group; none when it has yet to begin
};

// The record of a strip or a group, or null when it is of another kind: StripGetData<StripActivity>(strip).
template <class Record, class Owner> auto *StripGetData(Owner *owner) {
    return std::get_if<Record>(&owner->data.record);
}

// The kinds, by their type. Their records are those of the same place in StripData and StripGroupData.
struct StripKind {
    const char *name;                       // of the records among the members of the data
    bool blends = false;                    // into its neighbours
    bool arrives = false;                   // is also updated at its end, though no frame falls on that
    void (*update)(Strip *strip) = nullptr; // for the strip that started last
    void (*pass)(Strip *strip) = nullptr;   // for every strip, before that
    void (*hush)(Strip *strip) = nullptr;   // for every strip, while the group doesn't play
};
extern const StripKind kStripKinds[];

template <class... Records, size_t... I>
void strip_make(std::variant<Records...> *record, size_t type, std::index_sequence<I...>) {
    ((type == I ? void(record->template emplace<I>()) : void()), ...);
}
template <class... Records> void strip_make(std::variant<Records...> *record, size_t type) {
    strip_make(record, type, std::index_sequence_for<Records...>());
}

// Updates of kinds that fill a file of their own.
void strip_director_update(Strip *strip);
void strip_audio_update(Strip *strip);
void strip_audio_pass(Strip *strip);
void strip_audio_hush(Strip *strip);
void strip_audio_free_source(StripAudio *audio);
void strip_creator_update(Strip *strip);
void strip_creator_pass(Strip *strip);

Strip *StripNew(StripGroup *group, const char *text);
void StripFree(Strip *strip); // which the group has let go of
void StripSetName(Strip *strip, const char *name);
void StripUpdate(Strip *strip);

// The neighbour in its group that overlaps it, or -1.
int StripOverlapLeft(Strip *strip);
int StripOverlapRight(Strip *strip);
float StripGetLastTime(Strip *strip); // its end, or when the next has covered it; -INFINITY if from the start

// How much of a strip there is at a time: its curves say it where it begins and ends.
struct StripBlend {
    enum Side : uint8_t { kWhole, kIn, kOut } side;
    float share;
};
StripBlend StripGetBlend(const Strip &strip, float time);
bool StripHoldsTime(const Strip &strip, float time);

// Each is for one kind of strip, and refuses the others.
bool StripSetSoundBuffer(Strip *strip, SoundBuffer *soundbuffer);
bool StripSetScript(Strip *strip, Script *script);
bool StripSetEntity(Strip *strip, Entity *entity);
bool StripSetCommand(Strip *strip, const char *command);
bool StripSetString(Strip *strip, const char *string);
Action *StripGetAction(Strip *strip);
Sequence *StripGetSequence(Strip *strip);

// Null empties what was set before.
void strip_trigger_set_command(StripTrigger *trigger, const char *command);
void strip_conversation_set_string(StripConversation *conversation, const char *string);

void StripWriteLua(const Strip &strip, LuaText *text); // as "str"
