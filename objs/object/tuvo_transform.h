// A placement relative to what something hangs from, twice: as location, rotation and scale, which scripts
// and saved text edit, and as the matrix that they make. Objects have one, and so do bones.
#pragma once

#include "objs/base/tuvo_ref.h"
#include "objs/base/tuvo_scope.h"
#include "objs/math/tuvo_matrix.h"

struct Transform {
    vec3 location;
    vec4 rotation; // Euler angles in degrees in x, y and z, or a quaternion
    vec3 scale = {1, 1, 1};
    mat4 basis_matrix = mat4_identity();
    bool is_waiting = false; // for the matrix that the three make now
    bool is_ahead = false;   // the matrix, of where its object is in the world
    bool is_taken = false;   // it is ahead as a parent has moved, which its object has left since
    bool is_held = false;    // its object, where constraints had it in its latest update
    Ref owner;               // that waited last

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
// The same from a matrix that isn't to be the transform's own. Rotation and scale stay as a script has set
// them if they make it but for the rounding: others may, too.
void TransformFollow(Transform *transform, const mat4 &matrix, bool is_quaternion, float rounding = 0);
// On the way from one matrix to another, by the shorter turn; also beyond them. All that is blended goes this
// way: it keeps mirroring and shear, and arrives, though it may be blended further in every frame.
mat4 TransformBlend(const mat4 &from, const mat4 &to, float weight);

// Whoever changed one of the three calls this. It calls compose(owner), which makes the matrix and tells whom
// it concerns: at once, or when the queue is processed if an action is at work.
void TransformUpdate(Transform *transform, void *owner, void (*compose)(void *owner));

// An action writes the numbers of a transform one by one. While it holds a pass open, what changes waits in
// the animation manager's queue, so that each matrix is made once. Scripts of events that are raised
// meanwhile see theirs made at once.
struct TransformPass {
    TransformPass();
    Holding<uint32_t> dispatches;
};

void AnmProcessQueue();
void AnmClearQueue(); // the matrices stay as they are
