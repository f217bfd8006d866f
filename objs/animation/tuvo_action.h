// A set of channels that play together, such as a walk or the beat of a wing.
//
// Text mode    each update runs the channels' assignments, as a script would. Every action starts in it.
// Bound mode   each path is followed once, and updates write straight to where it leads.
#pragma once

#include "objs/animation/tuvo_channel.h"
#include "objs/base/tuvo_run.h"
#include "objs/object/tuvo_animation.h"
#include "objs/skeleton/tuvo_armature.h"

enum ActionFlag : uint32_t {
    kActionBuild = 1,  // bound mode
    kActionBuilt = 2,  // all paths have been followed
    kActionCulled = 4, // plays, but rests while its object is out of view
};

struct Action : Named {
    Animation *animation = nullptr;
    int32_t state = kStop;
    int32_t view_state = kPlay; // in place of playing, while its object is out of view
    uint8_t fps = 0;            // updates a second, at the most; 0 for all
    double sync_time = kNoTime; // App time of the latest
    float duration = 0;         // of its longest channel when its paths were followed last
    uint32_t flags = 0;
    AssetUse<Armature> armature; // the joints that it moves; null for all
    Handler handler;
    List<Channel, uint16_t> channels;
    std::vector<ChannelDrive> drives; // of the channels, in their order
};

// What it does when its object is in view.
inline int32_t ActionGetLastingState(const Action &action) {
    return action.flags & kActionCulled ? int32_t(kPlay) : action.state;
}

Action *ActionNew(Animation *animation, const char *text); // "name" or "name@uid"
void ActionFree(Action *action);                           // which the animation has let go of
void ActionSetName(Action *action, const char *name);

Channel *ActionAddChannel(Action *action, const char *text, const char *code, int type); // null when full
bool ActionRemoveChannel(Action *action, Channel *channel);                              // null removes all
bool ActionSwapChannels(Action *action, uint16_t a, uint16_t b);
int ActionCleanup(Action *action); // removes those without keys and those that failed; gives how many

// The states of the channels stay as they are. False when there is nothing to change.
void ActionSetState(Action *action, int state); // any other number does nothing
bool ActionPlay(Action *action);
bool ActionPause(Action *action);
bool ActionStop(Action *action); // seeks all channels to their start
bool ActionSeek(Action *action, float time);

// What plays leaps: to go on from where it was, seek that time divided by the speed.
void ActionSetSpeed(Action *action, float speed);

void ActionSetReverse(Action *action, bool reverse);
float ActionGetDuration(Action *action);
void ActionRaise(Action *action, int event); // on its Handler

// Only one of the skeleton that the animation's object has; otherwise the action has none.
bool ActionSetArmature(Action *action, Armature *armature);

void ActionSetBuild(Action *action, bool build);
bool ActionBuild(Action *action);   // follows the paths that haven't been; false when one fails
bool ActionRebuild(Action *action); // all of them, in bound mode
void ActionUnbind(Action *action, ChannelDrive *drive);

void ActionUpdate(Action *action); // if that is due

enum BlendMode : int32_t { kMix, kOverwrite };

// The values at a time, with a weight: what is driven goes from where it is towards them, so that several
// calls make layers. Actuators run for what was played, unless that is null. For the time of the call the
// armature stands for the action's own.
void ActionUpdateC(Action *action, double time, const Played *played, BlendMode mode, float weight,
                   const Armature *armature);

void ActionWriteLua(const Action *action, LuaText *text); // for the variable "act"
