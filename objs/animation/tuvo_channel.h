// One animated number of an action. A channel names it by a path, Lua code such as "this.location.x" in which
// "this" is the animation's owner, and plays a curve into it, on a clock of its own.
//
// An action updates its channels in every frame, thousands of them in a crowd. What that needs of each is its
// drive. The action keeps the drives side by side, and the channel itself is looked at only when somebody
// listens to it.
#pragma once

#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_value.h"
#include "objs/curve/tuvo_track.h"
#include "objs/lvm/tuvo_handler.h"

struct Action;
struct Channel;

inline constexpr uint8_t kRecord = 4; // a channel's fourth state, beside kStop, kPlay and kPause

enum ChannelFlag : uint32_t {
    kChannelMute = 0x1,
    kChannelContinuous = 0x2, // counts as changed in every update
    kChannelNormalize = 0x4,  // divides by how far the curve's values reach
    kChannelBound = 0x8,      // its path was followed
    kChannelFailed = 0x10,    // in vain, or what it led to is gone
    kChannelVisible = 0x20,   // this and the next for tools
    kChannelLocked = 0x40,
};

struct ChannelDrive {
    Channel *channel;
    RefOf<const Curve> curve; // the track's or the channel's own
    double clock_time = 0;    // App time at which the playback time was right
    double playback_time = 0;
    float value = 1e9f; // the latest
    CycleMode cycle_mode = {};
    uint32_t flags = kChannelVisible;

    // Where the path leads: a number, and the object or the bone whose matrix follows from it.
    RefOf<void> bound_member;
    RefOf<void> recompute_owner;
    int16_t recompute_index = -1; // the bone's, -1 for an object
    uint8_t bound_type = 0;       // see ScriptNumber

    uint8_t state = kStop;
    bool has_handler = false; // somebody may listen
    bool is_due = false;      // the value still has to be assigned by the function
    int32_t assignment = -2;  // that function, in Lua's registry
};

enum ActuatorFlag : uint32_t { kActuatorEnabled = 1, kActuatorRecursive = 2 };

// A mark on the timeline, at which a channel raises OnActuator.
struct ChannelActuator {
    float playback_time;
    uint32_t flags;
    double passings = 0; // that were told of by the channel's own clock
};

// How far something has got that begins anew after its end.
struct Round {
    double number; // of those that have ended
    double time;
};

// What was played since the latest update of whoever plays an action by another clock than its own. Actuators
// run for which before < place <= now, or backwards now <= place < before. What begins has nothing before:
// those that stand right there run, too.
struct Played {
    Round before, now;
    bool begins = false;
    double start = 0, end = 0; // of a round
};

struct Channel : Named {
    Action *action = nullptr;
    ChannelDrive *drive = nullptr; // null once the action has let go of the channel
    std::string code;              // the path
    int32_t type = 0;              // a VariableType: how the path is assigned to
    ScriptNumber number;           // where it leads
    vec4 color;                    // for tools
    std::vector<ChannelActuator> actuators;
    Curve curve{kCurveVisible};
    AssetUse<Track> track; // whose curve is played in the place of the own one
    Handler *handler = nullptr;
};

Channel *ChannelNew(Action *action, const char *text, const char *code, int type); // "name" or "name@uid"
void ChannelFree(Channel *channel);           // which the action has let go of
Handler *ChannelGetHandler(Channel *channel); // makes it for the first who asks

void ChannelSetName(Channel *channel, const char *name);
void ChannelSetCode(Channel *channel, const char *code);
void channel_set_code(Channel *channel, std::string code);
void ChannelSetTrack(Channel *channel, Track *track); // null for the own curve
Curve *ChannelGetCurve(Channel *channel);             // that it plays

// False when it is in that state already, or can't be.
bool ChannelPlay(Channel *channel);
bool ChannelPause(Channel *channel);
bool ChannelStop(Channel *channel);
bool ChannelRecord(Channel *channel);
void ChannelSeek(Channel *channel, float time);
float ChannelGetDuration(Channel *channel);

// Moves the clock on and takes the curve's value. Gives whether it has changed. Only what has a handler
// raises events here, whose scripts may free the channel.
bool ChannelUpdate(ChannelDrive *drive);
void ChannelEvaluateActuators(Channel *channel, const Played &played); // by another clock
void ChannelRaise(Channel *channel, int event);

void ChannelAddActuator(Channel *channel, float time, bool enabled, bool recursive);
bool ChannelRemoveActuator(Channel *channel, float time, float tolerance); // the first near it; below 0 all
int ChannelHaveActuator(Channel *channel, float time, float tolerance);    // the last near it, or -1
void ChannelSortActuators(Channel *channel);

void ChannelWriteLua(const Channel *channel, LuaText *text); // for the variable "cha"
