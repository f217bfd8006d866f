// How a PhysicObject moves when forces, contacts and constraints move it. Settings are kept here; Bullet's
// body gets them as soon as there is one.
#pragma once

#include "objs/physics/tuvo_physicobject.h"

struct RigidConstraint;

enum RigidBodyFlag : uint32_t {
    kRigidBodyKinematic = 1,
    kRigidBodyNoResponse = 2,   // contacts are told but push nobody
    kRigidBodyRemoveBroken = 4, // constraints go once they break
};

// Of a body; Bullet's numbers.
enum ActivationState : int32_t {
    kActive = 1,
    kDeactivated = 2,
    kWantsDeactivation = 3,
    kDisableDeactivation = 4, // this and the next only end by force
    kDisableSimulation = 5,
};

struct RigidBody {
    PhysicObject *physicobject = nullptr; // owner
    uint32_t flags = 0;
    int32_t default_state = kActive; // of a new body
    float mass = 1;                  // 0 stands still
    float form_factor = 0.4f;        // of the inertia that the colliders' box would have
    vec3 linear_factor = {1, 1, 1}, angular_factor = {1, 1, 1};
    vec3 anisotropic_friction = {1, 1, 1};
    float linear_damping = 0.04f, angular_damping = 0.1f;
    float linear_sleeping_threshold = 0.8f, angular_sleeping_threshold = 1;
    float contact_processing_threshold = 1;
    float motion_threshold = 0.01f, swept_sphere_radius = 0; // for fast bodies
    vec3 gravity;                                            // zero for the World's
    List<RigidConstraint, uint16_t> constraints;             // that start at this body
};

RigidBody *RigidBodyNew(PhysicObject *physicobject);
void RigidBodyFree(RigidBody *rigidbody);
void RigidBodyBuild(RigidBody *rigidbody); // the settings to a new body of Bullet's

bool RigidBodyMoves(const RigidBody &rigidbody); // by forces
void RigidBodySetMass(RigidBody *rigidbody, float mass, float form_factor);
void RigidBodySetKinematic(RigidBody *rigidbody, bool on);
void RigidBodySetGravity(RigidBody *rigidbody, vec3 gravity);
void RigidBodyApplySettings(RigidBody *rigidbody); // after a change of those that need nothing else

// What follows needs a built body, and does nothing without one.
int32_t RigidBodyGetActivationState(const RigidBody *rigidbody); // kDeactivated without a body
void RigidBodyActivate(RigidBody *rigidbody, bool force);
void RigidBodySetActivationState(RigidBody *rigidbody, ActivationState state); // but by force
void RigidBodyResetState(RigidBody *rigidbody);                                // to its default, by force

// In Bullet's body, where they change with every step; null without one.
vec3 *RigidBodyGetForce(const RigidBody *rigidbody);
vec3 *RigidBodyGetTorque(const RigidBody *rigidbody);
vec3 *RigidBodyGetLinearVelocity(const RigidBody *rigidbody);
vec3 *RigidBodyGetAngularVelocity(const RigidBody *rigidbody);
// From such a vector back to its owner: how far into Bullet's bodies the function finds it, and whose body
// that is.
ptrdiff_t rigidbody_offset(vec3 *(*get)(const RigidBody *rigidbody));
RigidBody *rigidbody_of(const btRigidBody *body);

void RigidBodyClearForces(RigidBody *rigidbody);
void RigidBodyClearVelocities(RigidBody *rigidbody);
void RigidBodyApplyCentralForce(RigidBody *rigidbody, vec3 force); // adds to the others until the next step
void RigidBodySetTorque(RigidBody *rigidbody, vec3 torque);        // likewise
void RigidBodyApplyForce(RigidBody *rigidbody, vec3 force, vec3 place);
void RigidBodyApplyImpulse(RigidBody *rigidbody, vec3 impulse, vec3 place);
void RigidBodyApplyTorqueImpulse(RigidBody *rigidbody, vec3 torque);
void RigidBodyApplyCentralImpulse(RigidBody *rigidbody, vec3 impulse);
void RigidBodySetLinearVelocity(RigidBody *rigidbody, vec3 velocity);
void RigidBodySetAngularVelocity(RigidBody *rigidbody, vec3 velocity);

RigidConstraint *RigidBodyAddConstraint(RigidBody *rigidbody, const char *text,
                                        int32_t type);                             // null when full
bool RigidBodyRemoveConstraint(RigidBody *rigidbody, RigidConstraint *constraint); // null removes all
int32_t RigidBodyGetNumConstraintLinks(const RigidBody *rigidbody); // of it in the World, -1 without a body
