// The animation manager: all animations that there are, and what they do in a frame.
#pragma once

#include "objs/object/tuvo_scene.h"

struct _Anm {
    List<Animation, uint32_t> animations;
    List<Animation, uint32_t> directed; // those with action controllers or sequences
    uint32_t revision = 0;              // counts what comes and goes among animations, actions and channels
    double update_time = 0;             // App time of the latest pass
};

extern _Anm anm;

void AnmFree(); // once all scenes are gone

// The passes, once for each App time: all actions, then all action controllers and sequences. With
// selected_only, scenes in which something is selected animate that and nothing else.
void AnmUpdate(List<Scene> *scenes, bool selected_only);
void anm_follow_direction(Animation *animation); // it got an action controller or a sequence, or lost one
void AnmRewind();                                // all of them, when the App starts anew
void AnmBegin(Animation *animation);             // what plays in it goes on from now

// Null when it isn't there. Whoever gets one may edit it, so its scene is saved next time.
Animation *AnmGetAnimationAt(uint32_t index);
Animation *AnmGetObjectAnimation(Object *object);
Animation *AnmGetSceneAnimation(Scene *scene);
int AnmGetAnimationIndex(const Animation *animation); // -1 when absent
