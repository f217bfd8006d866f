// A placement relative to what something hangs from, twice: as location, rotation and scale, which scripts
// and saved text edit, and as the matrix that they make. Objects have one, and so do bones.
#pragma once

#include "objs/math/tuvo_matrix.h"

struct Transform {
    vec3 location;
    vec4 rotation; // Euler angles in degrees in x, y and z, or a quaternion
    vec3 scale = {1, 1, 1};
    mat4 basis_matrix = mat4_identity();
    bool is_waiting = false; // for the end of a TransformPass

    // The axes after a rotation, kept because most that moves doesn't turn.
    struct Turn {
        vec4 rotation;
        int32_t is_quaternion = -1; // there was none yet
    } turn;
    mat3 axes;
};

void TransformCompose(Transform *transform, bool is_quaternion); // the matrix from the three
// The three that make the matrix again. The scale of a mirrored one is negative on all axes; for a sheared
// one, which no three make, the nearest rotation.
void TransformDecompose(Transform *transform, bool is_quaternion);

// Whoever changed one of the three calls this. It calls compose(owner), which makes the matrix and tells whom
// it concerns: at once, or at the end of the pass.
void TransformUpdate(Transform *transform, void *owner, void (*compose)(void *owner));

// Animation writes the numbers of a transform one by one. While it holds a pass open, the owners of what
// changes wait, and each matrix is made once.
struct TransformPass {
    TransformPass();
    ~TransformPass();
    TransformPass(const TransformPass &) = delete;
    TransformPass &operator=(const TransformPass &) = delete;
};
