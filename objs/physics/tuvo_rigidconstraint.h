// A tie between the rigid body that owns it and a second one, or the world.
#pragma once

#include "objs/physics/tuvo_rigidbody.h"

class btTypedConstraint;

struct RigidConstraint : Named {
    RigidBody *rigidbodyA = nullptr; // owner
    PhysicUser second;               // null for the world
    bool collision_between_bodies = true;
    bool enabled = true;
    btTypedConstraint *constraint = nullptr; // null until it is built
    bool is_in_world = false;                // as somebody asked; Bullet has it while both bodies are in, too
    bool is_simulated = false;               // Bullet has it
};

RigidConstraint *RigidConstraintNew(RigidBody *rigidbody, const char *text, int32_t type);
void RigidConstraintFree(RigidConstraint *constraint); // not out of its body's list

bool RigidConstraintReachBreakingPoint(const RigidConstraint *constraint);
bool RigidConstraintIsSimulated(const PhysicUser &user); // whether it is one that Bullet has

// What becomes of either body.
void RigidConstraintHear(RigidConstraint *constraint, PhysicNews news);
