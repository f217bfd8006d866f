// What the kinds of constraint can be told. Where a target is a skinned mesh, target_bone may name one of its
// bones. With local_space a kind works on the owner's place relative to its parent. What stands behind a line
// of its own is what a constraint remembers from one update to the next; nobody else sees it.
#pragma once

#include "objs/math/tuvo_vector.h"

#include <vector>

struct ConstraintTarget {
    uint32_t target = 0; // uid; 0 for none
    int32_t target_bone = -1;
};

struct TrackToConstraint : ConstraintTarget {
    int32_t axis = 1; // 0 to 2 for X to Z
    bool invert = false;
    int32_t up_axis = 2;
    bool target_z = false; // up is the target's Z, not the world's
};

struct TrackAxisConstraint : ConstraintTarget {
    int32_t axis = 1;
    bool invert = false;
};

struct TrackLockConstraint : ConstraintTarget {
    int32_t axis = 0;
    bool invert = false;
    int32_t lock_axis = 0;
};

struct TrackTargetConstraint : ConstraintTarget {};

enum class TrackingMethod : int32_t { kGroupCenter, kObjectBounds, kObjectPriority };

struct TrackObjectGroupConstraint {
    uint32_t group = 0; // uid
    TrackingMethod tracking = TrackingMethod::kGroupCenter;
};

struct AxisFlags {
    bool x = false, y = false, z = false, w = false;
};

template <class Vector> struct ClampSettings {
    bool local_space = false;
    AxisFlags min_lock, max_lock; // the limits that count
    Vector min = Vector() * 0, max = Vector() * 0;
};

struct ClampConstraint : ClampSettings<vec3> {};

struct ClampRotationConstraint : ClampSettings<vec3> {

    vec3 last_rotation;
};

struct ClampQuaternionConstraint : ClampSettings<quat> {
    bool normalize = false;

    quat last_quaternion = {0, 0, 0, 0};
};

struct ClampDistanceConstraint : ConstraintTarget {
    float min_distance = 0, max_distance = 0;
};

struct ClampMiddleConstraint {
    ConstraintTarget a, b;
    float equilibrium = 0; // 1 at a, -1 at b
};

struct ProportionalConstraint {
    bool local_space = false;
    bool lowest = false;
};

struct SetConstraint {
    bool local_space = false;
    AxisFlags axis;
    vec3 vector;
};

struct SetQuaternionConstraint {
    bool local_space = false;
    bool normalize = false;
    AxisFlags axis;
    quat quaternion = {0, 0, 0, 0};
};

struct CopyConstraint : ConstraintTarget {
    bool local_space = false;
};

struct OffsetConstraint {
    bool local_space = false;
    vec3 offset;
};

struct OffsetQuaternionConstraint {
    bool local_space = false;
    bool normalize = false;
    quat offset = {0, 0, 0, 0};
};

struct OffsetDirectionConstraint : ConstraintTarget {
    bool local_space = false;
    float distance = 0;
};

// Turns the -y side to the target, such as the camera.
struct BillboardAlignConstraint : ConstraintTarget {
    bool spherical = false;
};

struct AccelerationAlignConstraint {
    bool rotation_x = true, rotation_z = true;
};

struct FollowRouteConstraint {
    uint32_t target = 0;
    float interpolation = 0; // a part of the route's length

    vec3 last_step;
    float last_interpolation = 0;
};

struct FollowRailConstraint {
    uint32_t target = 0;
};

struct FollowLimitsConstraint {
    uint32_t target = 0;
    float weight = 1;
};

struct LerpConstraint {
    float interpolation = 0; // a second; 0 doesn't smooth

    vec3 smoothed_value;
};

struct LerpRotationConstraint {
    float interpolation = 0;

    quat smoothed_rotation = {0, 0, 0, 0};
};

struct InverseKinematicsConstraint : ConstraintTarget {
    int32_t chain_length = 0; // how many bones above the owner bend
    bool generic_solver = false;
    bool continuous = false; // bends the last solution on, not the animated pose
    int32_t max_iterations = 5;
    float position_weight = 1; // how much of the way to the target the chain's end goes
    float rotation_weight = 0; // how much the bone above the owner turns with the target
    bool weight_nlerp = false; // the end goes on an arc round the chain's base
    bool joint_rotations = true;
    bool stretch_node = false; // the owner is put at the chain's end
    bool rotate_node = false;  // and turned along
    bool align_node = false;   // as the target is

    std::vector<vec3> solution;
};

struct Elliptic : ConstraintTarget {
    float angle_x = 0, angle_z = 0; // degrees
    float distance = 0;
};

struct OrthoAnchor {
    uint32_t target = UINT32_MAX; // a camera's uid
    int32_t anchor = 0;           // the left, right, lower or upper border of its ortho, which no zoom scales
    float value = 0;
    bool relative = false; // the value multiplies the border's place instead of being added
};
