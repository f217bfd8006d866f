// The scenes that play. The App updates and draws them in the order of its list, and each counts as one use
// of its asset. A name may be a uid as text.
#pragma once

#include "objs/object/tuvo_scene.h"

// A scene joins the list with those that belong to it. False when it is in there, or for lack of room.
bool AppAddScene(Scene *scene);

// Whether the scene has joined the list, or will once it is loaded.
bool AppLoadScene(const char *name, bool asynchronous);
// Adds what a scene holds to another one, the target.
bool AppLoadSceneAdditive(const char *name, Scene *target, bool asynchronous);

Scene *AppGetScene(const char *name);
Scene *AppGetSceneAt(uint8_t index);
int AppGetSceneIndex(const char *name); // -1 when it isn't in the list
// Scenes are drawn in this order.
bool AppSetSceneIndex(const char *name, uint8_t index);

bool AppUnloadScene(const char *name); // whether it was there; one that is still loading is called off
void AppUnloadAll();                 // and every other asset that nothing holds; the App's scripts begin anew
bool app_remove_scene(Scene *scene); // from the list only; false when it isn't in there
