// Plays a controller for the scene or object that owns the animation: a state machine for each of its layers.
//
// Whatever the rules ask for is found when they have changed, and remembered: the owner's variables, and the
// transitions that leave each state. Every event in between may change or free anything, and an update whose
// controller isn't the same any more ends there.
#pragma once

#include "objs/animation/tuvo_action.h"
#include "objs/animation/tuvo_controller.h"

enum ActionControllerFlag : int32_t { kControllerEnabled = 1, kControllerTerminated = 2 };

// The state of one layer. Without a clip the next update enters the layer's first.
struct ActiveClip {
    RefOf<ActionClip> previous; // that is faded out
    double previous_time = 0;
    RefOf<ActionClip> actionclip;
    double playback_time = 0;
    RefOf<Transition> transition; // that led here; null for a state that was forced
    float transition_duration = 0;
    RefOf<ActionClip> transition_source;  // the way back there is tested first
    float blend = 0;                      // weight of the clip against the previous one
    float blend_time = 0;                 // since the change
    uint32_t change = 0;                  // number of the latest
    bool is_leaving = false;              // while the clip hears of it
    double shown = 0, previous_shown = 0; // the two times at which they were shown last
    double start = 0, previous_start = 0; // where they began
};

struct ActionController : Named {
    RefOf<ActionController> self;
    Animation *animation = nullptr;
    int32_t flags = 0;
    AssetUse<Controller> controller;
    uint8_t fps = 0;      // updates a second, at the most; 0 for all
    double sync_time = 0; // App time of the latest; 0 when there is nothing to catch up
    float speed = 0;
    std::vector<ActiveClip> activeclips;    // of the layers, in their order
    std::vector<RefOf<Variable>> variables; // the owner's, in the order of the controller's
    uint32_t controller_revision = 0;       // that the two were made for
    Handler handler;
};

ActionController *ActionControllerNew(Animation *animation, const char *text);
void ActionControllerFree(ActionController *aco); // which the animation has let go of
void ActionControllerSetName(ActionController *aco, const char *name);

// False for one that is made for another skeleton.
bool ActionControllerSetController(ActionController *aco, Controller *controller);
void ActionControllerUpdate(ActionController *aco, bool force); // force only makes it start anew
bool ActionControllerRestart(ActionController *aco);

// 0, or -1 without a controller, -2 without a layer's key, -3 without a clip's, -4 and -5 when there is none.
int ActionControllerSetState(ActionController *aco, const char *layer, const char *clip, float offset,
                             float duration);

Variable *ActionControllerGetVariable(ActionController *aco, uint32_t uid); // the owner's
ActiveClip *ActionControllerGetActiveClip(ActionController *aco, uint8_t index);

void ActionControllerWriteLua(const ActionController &aco, LuaText *text); // as "aco"
