// One state of an action layer: an action, several ones that are blended, or a place that transitions start
// from or lead to.
#pragma once

#include "objs/base/tuvo_luatext.h"
#include "objs/base/tuvo_utils.h"

struct ActionLayer;
struct ClipGroup;
struct Transition;

enum ClipType : int32_t {
    kSingle,
    kBlend1d,   // by a number
    kBlend2d,   // by a point
    kBlendFree, // each motion by a variable of its own
    kAnyState,  // its transitions leave any state; a transition to it leads back to the state before
    kExitState,
};

enum ExitStrategy : int32_t {
    kBackToEntry,
    kRestart, // all layers
    kTerminate,
    kGotoState,
};

enum ActionClipFlag : int32_t {
    kClipSelected = 1,
    kClipFailed = 2,    // an action, a variable or a state that it names is missing
    kClipActuators = 4, // its actions run their actuators
};

// A variable of the controller, by its uid. Rules are tested in every frame: they remember where it lay.
struct VariableKey {
    uint32_t uid = 0;
    mutable uint8_t place = 0;
};

struct Motion {
    vec2 place;           // of the parameter at which it plays alone; x is a number's
    VariableKey variable; // its weight, in a free blend
    char action[kNameLength + 1] = "";
    float speed = 1;
    float weight = 0; // as the blend was evaluated last
};

struct ActionClip : Named {
    ActionLayer *actionlayer = nullptr;
    ClipGroup *group = nullptr;
    int32_t type = kSingle;
    int32_t flags = 0;
    vec3 location;               // for tools
    std::vector<Motion> motions; // always one for kSingle
    VariableKey variable_x, variable_y;
    int32_t mode_2d = 0;
    int32_t exit_strategy = kBackToEntry;
    uint32_t exit_target = 0;
    std::vector<Transition *> exits; // see ActionLayerFindExits
};

ActionClip *ActionClipNew(ActionLayer *layer, const char *text, int type);
void ActionClipFree(ActionClip *clip); // which the layer has let go of
void ActionClipSetName(ActionClip *clip, const char *name);

// What doesn't fit the clip's type, or a motion that isn't there, is refused.
int ActionClipAddMotion(ActionClip *clip);                // gives its index, or -1
bool ActionClipRemoveMotion(ActionClip *clip, int index); // below 0 all
bool ActionClipSetMotion(ActionClip *clip, const char *action, float speed);
// An action that is blended begins anew after its last key.
bool ActionClipSetMotion1d(ActionClip *clip, uint8_t index, float threshold, const char *action, float speed);
bool ActionClipSetMotion2d(ActionClip *clip, uint8_t index, float x, float y, const char *action,
                           float speed);
bool ActionClipSetMotionFree(ActionClip *clip, uint8_t index, uint32_t variable, const char *action,
                             float speed);
bool ActionClipSetVariableMotion1d(ActionClip *clip, uint32_t variable);
bool ActionClipSetVariableMotion2d(ActionClip *clip, uint32_t x, uint32_t y, int mode);
bool ActionClipSetExitState(ActionClip *clip, int strategy, uint32_t target);
bool ActionClipSortMotions(ActionClip *clip);

// The weights of the motions at a parameter. They sum to 1.
bool ActionClipEvaluateMotion1dWeights(ActionClip *clip, float value);
bool ActionClipEvaluateMotion2dWeights(ActionClip *clip, vec2 value);
float ActionClipGetMotion2dWeightAt(ActionClip *clip, uint8_t index); // -1 when there is none

void ActionClipWriteLua(const ActionClip &clip, LuaText *text); // as "acc"
