// What scripts keep of a skinned mesh's bones: a copy of their matrices.
#pragma once

#include "objs/math/tuvo_matrix.h"

#include <vector>

struct Pose {
    std::vector<mat4> matrices; // of each bone, relative to its parent
};

// Moves the first towards the second. False when they aren't of as many bones.
bool PoseBlend(Pose *pose, const Pose *other, float factor);
