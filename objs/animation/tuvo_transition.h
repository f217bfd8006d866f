// The way from one state of an action layer to another: when it is taken, and how long the two are blended.
#pragma once

#include "objs/animation/tuvo_actionclip.h"

enum TransitionFlag : int32_t {
    kTransitionEnabled = 1,
    kTransitionImmediate = 2, // doesn't wait for the exit point of a single clip
    kTransitionEquality = 4,  // what the fold of the conditions starts from
    kTransitionFailed = 16,   // a condition names a variable that is missing
};

struct TransitionCondition {
    VariableKey variable;
    int32_t comparison = 0; // a StencilFunction
    float value = 0;
    bool join = false; // by a logical and; otherwise by an or
};

struct Transition : Named {
    ActionLayer *actionlayer = nullptr;
    uint32_t src = 0, dst = 0; // the clips' uids
    float threshold = 0;       // the exit point, as a part of the cycle counted from its end
    float duration = 0;        // of the cross-fade
    float offset = 0;          // where the next clip starts
    int32_t flags = 0;
    std::vector<TransitionCondition> conditions;
};

Transition *TransitionNew(ActionLayer *layer, const char *text);
void TransitionFree(Transition *transition); // which the layer has let go of

// Two different clips, which no transition of the layer links yet.
bool TransitionSetLink(Transition *transition, const ActionClip *src, const ActionClip *dst);

int TransitionAddCondition(Transition *transition); // gives its index, or -1 when there is no room
bool TransitionRemoveCondition(Transition *transition, int index); // below 0 all
bool TransitionSetCondition(Transition *transition, uint8_t index, uint32_t variable, int comparison,
                            bool join, float value);

void TransitionWriteLua(const Transition &transition, LuaText *text); // as "tra"
