// What happens to an object in a frame.
#pragma once

#include "objs/object/tuvo_object.h"

// The object and everything below it. The first update raises its OnCreate, all later ones its OnUpdate.
void ObjectUpdate(Object *object, bool with_bounds, bool with_physics = true);
void ObjectUpdateBounds(Object *object); // whatever has changed

// An update of many objects. Scripts may change the lists that it walks: every object is updated once.
struct UpdatePass {
    UpdatePass();
    // The objects of the list that stand on their own, or whose parent has been updated without them.
    void update(const List<Object, uint32_t> &objects);

    uint64_t number;
};

// Places what has been shown, or made, since the scene's update. It would be seen for a frame where it
// vanished, or where the original of a copy is.
void ScenePlaceShown(Scene *scene);
