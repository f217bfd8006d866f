// Names for the bits of collision masks and filters.
#pragma once

#include "objs/base/tuvo_utils.h"

struct World;

struct CollisionLayer : Named {
    World *world = nullptr; // owner
    int32_t cap = 0;        // its bit, or bits
};

// A cap that is taken, 0 and -1 ask for the lowest free bit. Null when there is none, or no room.
CollisionLayer *WorldAddCollisionLayer(World *world, const char *text, int32_t cap);
bool WorldRemoveCollisionLayer(World *world, CollisionLayer *layer); // null removes all
void CollisionLayerSetName(CollisionLayer *layer, const char *name);
