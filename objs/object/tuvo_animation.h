// What moves a scene or an object over time: every one has an Animation, which owns its actions. What actions
// do stands above, in objs/animation/.
#pragma once

#include "objs/base/tuvo_list.h"

struct Action;
struct ActionController;
struct LuaText;
struct Object;
struct Scene;
struct Sequence;

struct Animation {
    uint32_t type = 0;        // ".scn", or the kind that the object had at first
    Scene *scene = nullptr;   // the owner is one
    Object *object = nullptr; // of the two
    int32_t index = -1;       // in the manager's list
    List<Action, uint16_t> actions;
    List<ActionController> actioncontrollers;
    List<Sequence, uint16_t> sequences;
};

// The manager lists the animations that are there. See tuvo_anm.h.
void AnmAddAnimation(Animation *animation);
bool AnmRemoveAnimation(Animation *animation); // false when it isn't in the list

void AnimationFree(Animation *animation); // what it owns; before its own owner is freed

Action *AnimationAddAction(Animation *animation, const char *text); // "name" or "name@uid"; null when full
Action *AnimationGetAction(const Animation *animation, const char *key); // by uid or name
bool AnimationRemoveAction(Animation *animation, Action *action);        // null removes all

// Action controllers and sequences are named in the same way; null when full.
ActionController *AnimationAddActionController(Animation *animation, const char *text);
bool AnimationRemoveActionController(Animation *animation, ActionController *aco);
Sequence *AnimationAddSequence(Animation *animation, const char *text);
bool AnimationRemoveSequence(Animation *animation, Sequence *sequence);

void AnimationActionsUpdate(Animation *animation);
void AnimationActionControllersUpdate(Animation *animation);
void AnimationSequencesUpdate(Animation *animation); // of those that play

// The channels that look the scene up find the other one instead.
void AnimationMoveToScene(Animation *animation, const Scene &from, const Scene &to);

void AnimationWriteLua(const Animation &animation, const char *owner, LuaText *text); // if it holds something
