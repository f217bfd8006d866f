// What the kinds of rigid constraints do their own way.
#pragma once

#include "objs/physics/tuvo_rigidconstraint.h"

#include <LinearMath/btTransform.h>

struct ConstraintEnds {
    btRigidBody &bodyA, &bodyB;
    btTransform frameA, frameB;                // each in its body's space
    const btTypedConstraint *former = nullptr; // that the new one replaces; its springs rest where they did
};

struct RigidKind {
    const char *member; // of the constraint's data
    RigidConstraint *(*create)();
    void (*release)(RigidConstraint *constraint);
    // With the settings that Bullet doesn't take back.
    btTypedConstraint *(*build)(const RigidConstraint &constraint, const ConstraintEnds &ends);
    void (*set_frames)(btTypedConstraint *built, const ConstraintEnds &ends);
    void (*apply)(const RigidConstraint &constraint, btTypedConstraint *built); // the other settings
    void (*write)(const RigidConstraint &constraint, LuaText *text);
};

extern const RigidKind rigid_kinds[kRigidKinds]; // by RigidConstraintType

// The pivot and the rotation that make such a frame.
void constraint_take_frame(const btTransform &frame, vec3 *pivot, vec3 *rotation);
