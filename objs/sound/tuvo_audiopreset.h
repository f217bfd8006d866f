// A mix of a scene that scripts go back to, or fade to from another.
#pragma once

#include "objs/object/tuvo_scene.h"

struct AudioPreset : Named {
    Scene *scene = nullptr;
    int32_t type = 0;
};

AudioPreset *SceneAddAudioPreset(Scene *scene, const char *name, int type); // null when there is no room
bool SceneRemoveAudioPreset(Scene *scene, AudioPreset *preset);             // null removes all
