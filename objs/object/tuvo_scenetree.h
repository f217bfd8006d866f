// What lies where in a scene: sensors, regions, rays and picks ask for what may concern them, in place of
// looking at every object.
//
// The tree is made for the first question. Whoever writes an object's matrix or its bounds reports it, and
// the tree looks at the object again before its next answer.
#pragma once

#include "objs/object/tuvo_scene.h"

// The objects that may reach into the box with their bounding sphere, or lie in it with their origin; or
// reach a segment. Some of them don't: whoever asks tests them. In the scene's order.
std::vector<Object *> SceneFindInBox(Scene *scene, vec3 min, vec3 max);
std::vector<Object *> SceneFindOnWay(Scene *scene, vec3 start, vec3 end);

void scene_tree_add(Object *object); // to its scene's, if there is one
void scene_tree_remove(Object *object);
void scene_tree_free(Scene *scene);

void scene_tree_look_again(Object *object);
inline void ObjectReportPlace(Object *object) {
    if (object->tree_place.leaf && !object->tree_place.change) scene_tree_look_again(object);
}
