// What ties a rigid body to a second one, or to the world: a ball joint, a hinge, a slider and so on. The
// record holds what scripts and saved text set, for good; RigidConstraintBuild makes Bullet's constraint of
// it. Each kind adds its own settings; how they reach Bullet stands in tuvo_rigidkind.cpp.
#pragma once

#include "objs/physics/tuvo_rigidbody.h"

#include <optional>

class btTypedConstraint;

enum RigidConstraintType : int32_t { kBall, kFixed, kHinge, kTwist, kSlider, kGeneric, kRigidKinds };

struct RigidConstraintData {
    RigidConstraintType type;
    RigidConstraint *record; // one of those below
};

struct RigidConstraint : Named {
    RigidConstraintData data;
    RigidBody *rigidbodyA = nullptr; // owner
    PhysicUser second;               // the other one; null for the world

    // Where it takes hold of each body, in the body's own space; of the world in the world's, where 0, 0, 0
    // stands for the place of pivot A. Rotations are Euler angles in degrees, the other way round than those
    // of objects.
    vec3 pivotA, rotationA, pivotB, rotationB;

    float draw_size = 0.3f;
    float breaking_impulse_threshold = 1e9f;
    int32_t num_solver_iterations = -1; // the World's
    bool collision_between_bodies = true;
    bool enabled = true;

    btTypedConstraint *constraint = nullptr; // null until it is built
    vec3 hold;                               // of pivot B, as the built one has it
    bool holds = false;                      // as far as its bodies know, since it was placed
    bool is_broken = false;                  // since it was built, even if it was enabled again
    std::optional<bool> was_enabled;         // of one that is built again once its body is
    bool is_in_world = false;                // as somebody asked; Bullet has it while both bodies are in, too
    bool is_simulated = false;               // Bullet has it
    bool is_glue = false; // holds a broken object's pieces: ends with either body and is never saved
};

// Overrides below zero leave a parameter to the World.

struct BallConstraint : RigidConstraint {
    static constexpr RigidConstraintType kType = kBall;
    // ignores the rotations
    float tau = 0.3f, damping = 1, impulse_clamp = 0;
    float cfm = -0.1f, erp = -0.1f;
};

struct FixedConstraint : RigidConstraint {
    static constexpr RigidConstraintType kType = kFixed;
};

struct HingeConstraint : RigidConstraint {
    static constexpr RigidConstraintType kType = kHinge;

    bool use_referenceFrameA = false;
    bool angular_only = false;
    float angular_lower_limit = -180, angular_upper_limit = 180;
    float softness = 0.9f, bias = 0.3f, relaxation = 1;
    bool motor_enabled = false;
    float motor_target_velocity = 0; // radians a second
    float motor_max_impulse = 0;
    float cfm = -0.1f, cfm_stop = -0.1f, erp_stop = -0.1f;
};

struct TwistConstraint : RigidConstraint {
    static constexpr RigidConstraintType kType = kTwist;

    vec3 angular_limit = {180, 180, 180}; // how far it twists, then the cone in which it swings
    float softness = 1, bias = 0.3f, relaxation = 1;
    float fix_threshold = 0.04f;
    bool motor_enabled = false;
    bool motor_normalize_impulse = false;
    vec3 motor_angular_target;
    float motor_max_impulse = 0;
    float cfm_linear = 0, cfm_angular = 0, erp_linear = 0.7f;
};

struct SliderConstraint : RigidConstraint {
    static constexpr RigidConstraintType kType = kSlider;

    bool use_linear_referenceA = false;
    float linear_lower_limit = -1, linear_upper_limit = 1;
    float angular_lower_limit = -180, angular_upper_limit = 180;
    bool motor_linear_enabled = false;
    float motor_linear_target_velocity = 0, motor_linear_max_force = 0;
    bool motor_angular_enabled = false;
    float motor_angular_target_velocity = 0, motor_angular_max_force = 0; // radians a second
    float cfm_linear = 0, cfm_angular = 0;
    float cfm_stop_limit_linear = 0, cfm_stop_ortho_linear = 0;
    float cfm_stop_limit_angular = 0, cfm_stop_ortho_angular = 0;
    float erp_limit_linear = 1, erp_ortho_linear = 1;
    float erp_limit_angular = 1, erp_ortho_angular = 1;
};

enum MotorType : int32_t { kDisabled, kEnabled, kSpring };

// A lower limit above the upper one frees an axis. A car is the first body and its wheel the second one,
// which spins about x and is steered about z, both the other way round.
struct GenericConstraint : RigidConstraint {
    static constexpr RigidConstraintType kType = kGeneric;

    vec3 linear_lower_limit = {-1, -1, -1}, linear_upper_limit = {1, 1, 1};
    vec3 angular_lower_limit = {-180, -180, -180}, angular_upper_limit = {180, 180, 180};

    MotorType motor_linear_x = kDisabled, motor_linear_y = kDisabled, motor_linear_z = kDisabled;
    vec3 motor_linear_target_velocity, motor_linear_max_force;
    float motor_linear_softness = 0.7f, motor_linear_damping = 1, motor_linear_restitution = 0.5f;
    vec3 motor_spring_linear_equilibrium_point; // only kept: springs rest where they were set
    vec3 motor_spring_linear_stiffness;
    vec3 motor_spring_linear_damping = {1, 1, 1}; // 1 damps nothing; 0.1 / sqrt(mass * stiffness) is best

    MotorType motor_angular_x = kDisabled, motor_angular_y = kDisabled, motor_angular_z = kDisabled;
    vec3 motor_angular_target_velocity, motor_angular_max_force, motor_angular_max_force_limits; // in radians
    vec3 motor_angular_softness = {0.5f, 0.5f, 0.5f}, motor_angular_damping = {1, 1, 1};
    vec3 motor_angular_restitution;
    vec3 motor_spring_angular_equilibrium_point; // likewise
    vec3 motor_spring_angular_stiffness, motor_spring_angular_damping = {1, 1, 1};

    vec3 cfm_linear, cfm_stop_linear, cfm_angular, cfm_stop_angular;
    vec3 erp_stop_linear = {0.2f, 0.2f, 0.2f}, erp_stop_angular = {0.2f, 0.2f, 0.2f};
};

RigidConstraint *RigidConstraintNew(RigidBody *rigidbody, const char *text, int32_t type);
void RigidConstraintFree(RigidConstraint *constraint); // not out of its body's list

// Nothing without a built first body. A second one that isn't built yet doesn't count until the next time.
// Only who was built before goes into the World by itself.
void RigidConstraintBuild(RigidConstraint *constraint);
void RigidConstraintHear(RigidConstraint *constraint, PhysicNews news); // of either body
RigidConstraint *RigidConstraintOf(const PhysicUser &user);             // null when the user is none

void RigidConstraintSetName(RigidConstraint *constraint,
                            const char *name); // to the nearest that is free; null for none
RigidBody *RigidConstraintGetRigidBodyB(const RigidConstraint *constraint);
void RigidConstraintSetRigidBodyB(RigidConstraint *constraint, RigidBody *rigidbody); // null for the world
void RigidConstraintSetCollisionBetweenBodies(RigidConstraint *constraint, bool on);

void RigidConstraintSetEnabled(RigidConstraint *constraint, bool on);
bool RigidConstraintIsEnabled(const RigidConstraint *constraint); // not once it broke
bool RigidConstraintReachBreakingPoint(const RigidConstraint *constraint);
// After a step. Bullet disables what breaks, and lets its bodies sleep on, even in the air, and pass through
// each other.
void RigidConstraintNoteBreak(RigidConstraint *constraint);
float RigidConstraintGetAppliedImpulse(const RigidConstraint *constraint); // in the last step

// To the built constraint, after a change of the fields. Its bodies wake.
void RigidConstraintApplyFrames(RigidConstraint *constraint);
void RigidConstraintApply(RigidConstraint *constraint);
void RigidConstraintReplace(RigidConstraint *constraint); // for overrides and reference frames
// Springs along the axes, or around them, then rest where they are. The others keep their place: a wheel's
// motor is set in every frame.
void GenericConstraintApplyLinearMotor(GenericConstraint *constraint);
void GenericConstraintApplyAngularMotor(GenericConstraint *constraint);

float HingeConstraintGetAngle(HingeConstraint *hinge); // in degrees, like all but the last
float TwistConstraintGetAngle(TwistConstraint *twist);
float SliderConstraintGetLinearPos(SliderConstraint *slider);
float SliderConstraintGetAngularPos(SliderConstraint *slider);
vec3 GenericConstraintGetLocation(GenericConstraint *generic);
vec3 GenericConstraintGetRotation(GenericConstraint *generic); // radians about Z, Y and X

// The constraints to the world, of a body whose PhysicObject the text has as "pob"; and those to other
// bodies, once the text has made them all.
void RigidBodyWriteConstraints(const RigidBody &rigidbody, LuaText *text);
void RigidBodyWriteTies(const RigidBody &rigidbody, LuaText *text);
