// Actions that were made for one skinned mesh, played by another.
#pragma once

#include "objs/skeleton/tuvo_skeletalmesh.h"

// Gives the mesh's object an action that moves its bones as the named one moves the source's, joint by joint
// of the same name. Its result is how many channels that leaves out; below 0 there is no such action.
int SkeletalMeshRetargetAction(SkeletalMesh *mesh, const SkeletalMesh *source, const char *name);
