// How soft bodies meet meshes, which stand still or move.
#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionDispatcher.h>

extern const int kSoftMeshSize; // in bytes, for the dispatcher's pool
void SoftMeshRegister(btCollisionDispatcher *dispatcher);
