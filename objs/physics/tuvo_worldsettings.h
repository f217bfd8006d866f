// What the World tells Bullet of its settings.
#pragma once

#include "objs/physics/tuvo_world.h"

void WorldStartSettings(World *world); // of a new World
void WorldApplySettings(World *world); // after a change of those that need nothing else
void WorldSetGravity(World *world, vec3 gravity);
void WorldSetSolverMode(World *world, int32_t mode);
void WorldSetTraversalMode(World *world, int32_t mode); // for all Worlds
void WorldSetContinuous(World *world, bool on);
