#include "objs/constraint/tuvo_constraint.h"
#include "objs/constraint/tuvo_constraintsettings.h"
#include "wrap/tuvo_kinddata.h"
#include "wrap/tuvo_settings.h"

static const char *get_name(Constraint *constraint) { return constraint->name; }

static const ScriptMember kConstraint[] = {
    reference("object", &Constraint::object),
    number("part_index", &Constraint::part_index, kReadOnly),
    view("data", &Constraint::data, kReadOnly),
    flags("flags", &Constraint::flags).saved(),
    bit<kConstraintEnabled>("enabled", &Constraint::flags),
    number("influence", &Constraint::influence).saved(),
    property("name", "char *", get_name, ConstraintSetName),
    number("uid", &Constraint::uid, kReadOnly),
    method("Evaluate", ConstraintEvaluate),
};

static const std::vector<ScriptMember> kConstraintData = kind_data<ConstraintData, constraint_kinds>();

using Rows = std::vector<ScriptMember>;

// The settings of every kind that has a single target of its own begin with it.
static const Rows kTarget = {
    uid("target", &ConstraintTarget::target).saved(),
    number("target_bone", &ConstraintTarget::target_bone).saved(),
};

template <class Where> static ScriptMember axis_flag(const char *name, Where where) {
    return number(name, where).saved();
}

template <class Settings, AxisFlags Settings::*Flags>
static Rows axis_flags(const char *x, const char *y, const char *z, const char *w = nullptr) {
    Rows rows = {axis_flag(x, at(Flags, &AxisFlags::x)), axis_flag(y, at(Flags, &AxisFlags::y)),
                 axis_flag(z, at(Flags, &AxisFlags::z))};
    if (w) rows.push_back(axis_flag(w, at(Flags, &AxisFlags::w)));
    return rows;
}

template <class Settings> static ScriptMember local_space() {
    return number("local_space", &Settings::local_space).saved();
}

static const Rows kTrackTo = script_rows({
    kTarget,
    {
        number("axis", &TrackToConstraint::axis).saved(),
        number("invert", &TrackToConstraint::invert).saved(),
        number("up_axis", &TrackToConstraint::up_axis).saved(),
        number("target_z", &TrackToConstraint::target_z).saved(),
    },
});

static const Rows kTrackAxis = script_rows({
    kTarget,
    {
        number("axis", &TrackAxisConstraint::axis).saved(),
        number("invert", &TrackAxisConstraint::invert).saved(),
    },
});

static const Rows kTrackLock = script_rows({
    kTarget,
    {
        number("axis", &TrackLockConstraint::axis).saved(),
        number("invert", &TrackLockConstraint::invert).saved(),
        number("lock_axis", &TrackLockConstraint::lock_axis).saved(),
    },
});

static const ScriptMember kTrackObjectGroup[] = {
    uid("group", &TrackObjectGroupConstraint::group).saved(),
    number("tracking", &TrackObjectGroupConstraint::tracking).expects("TrackingMethod").saved(),
};

using Clamp = ClampSettings<vec3>;
static const Rows kClamp = script_rows({
    axis_flags<Clamp, &Clamp::min_lock>("min_lock_x", "min_lock_y", "min_lock_z"),
    {view("min", &Clamp::min).saved()},
    axis_flags<Clamp, &Clamp::max_lock>("max_lock_x", "max_lock_y", "max_lock_z"),
    {view("max", &Clamp::max).saved(), local_space<Clamp>()},
});

using ClampQuaternion = ClampSettings<quat>;
static const Rows kClampQuaternion = script_rows({
    axis_flags<ClampQuaternion, &ClampQuaternion::min_lock>("min_lock_x", "min_lock_y", "min_lock_z",
                                                            "min_lock_w"),
    {view("min", &ClampQuaternion::min).saved()},
    axis_flags<ClampQuaternion, &ClampQuaternion::max_lock>("max_lock_x", "max_lock_y", "max_lock_z",
                                                            "max_lock_w"),
    {
        view("max", &ClampQuaternion::max).saved(),
        local_space<ClampQuaternion>(),
        number("normalize", &ClampQuaternionConstraint::normalize).saved(),
    },
});

static const Rows kClampDistance = script_rows({
    kTarget,
    {
        number("min_distance", &ClampDistanceConstraint::min_distance).saved(),
        number("max_distance", &ClampDistanceConstraint::max_distance).saved(),
    },
});

static const ScriptMember kClampMiddle[] = {
    uid("targetA", at(&ClampMiddleConstraint::a, &ConstraintTarget::target)).saved(),
    number("target_boneA", at(&ClampMiddleConstraint::a, &ConstraintTarget::target_bone)).saved(),
    uid("targetB", at(&ClampMiddleConstraint::b, &ConstraintTarget::target)).saved(),
    number("target_boneB", at(&ClampMiddleConstraint::b, &ConstraintTarget::target_bone)).saved(),
    number("equilibrium", &ClampMiddleConstraint::equilibrium).saved(),
};

static const ScriptMember kProportional[] = {
    number("lowest", &ProportionalConstraint::lowest).saved(),
    local_space<ProportionalConstraint>(),
};

static const Rows kSet = script_rows({
    {local_space<SetConstraint>()},
    axis_flags<SetConstraint, &SetConstraint::axis>("axis_x", "axis_y", "axis_z"),
    {view("vector", &SetConstraint::vector).saved()},
});

static const Rows kSetQuaternion = script_rows({
    {
        local_space<SetQuaternionConstraint>(),
        number("normalize", &SetQuaternionConstraint::normalize).saved(),
    },
    axis_flags<SetQuaternionConstraint, &SetQuaternionConstraint::axis>("axis_x", "axis_y", "axis_z",
                                                                        "axis_w"),
    {view("quaternion", &SetQuaternionConstraint::quaternion).saved()},
});

static const Rows kCopy = script_rows({kTarget, {local_space<CopyConstraint>()}});

static const ScriptMember kOffset[] = {
    local_space<OffsetConstraint>(),
    view("offset", &OffsetConstraint::offset).saved(),
};

static const ScriptMember kOffsetQuaternion[] = {
    local_space<OffsetQuaternionConstraint>(),
    number("normalize", &OffsetQuaternionConstraint::normalize).saved(),
    view("offset", &OffsetQuaternionConstraint::offset).saved(),
};

static const Rows kOffsetDirection = script_rows({
    kTarget,
    {
        local_space<OffsetDirectionConstraint>(),
        number("distance", &OffsetDirectionConstraint::distance).saved(),
    },
});

static const Rows kBillboardAlign =
    script_rows({kTarget, {number("spherical", &BillboardAlignConstraint::spherical).saved()}});

static const ScriptMember kAccelerationAlign[] = {
    number("rotation_x", &AccelerationAlignConstraint::rotation_x).saved(),
    number("rotation_z", &AccelerationAlignConstraint::rotation_z).saved(),
};

static const ScriptMember kFollowRoute[] = {
    uid("target", &FollowRouteConstraint::target).saved(),
    number("interpolation", &FollowRouteConstraint::interpolation).saved(),
};

static const ScriptMember kFollowRail[] = {uid("target", &FollowRailConstraint::target).saved()};

static const ScriptMember kFollowLimits[] = {
    uid("target", &FollowLimitsConstraint::target).saved(),
    number("weight", &FollowLimitsConstraint::weight).saved(),
};

static const ScriptMember kLerp[] = {number("interpolation", &LerpConstraint::interpolation).saved()};
static const ScriptMember kLerpRotation[] = {
    number("interpolation", &LerpRotationConstraint::interpolation).saved(),
};

static const Rows kInverseKinematics = script_rows({
    kTarget,
    {
        number("chain_length", &InverseKinematicsConstraint::chain_length).saved(),
        number("max_iterations", &InverseKinematicsConstraint::max_iterations).saved(),
        number("position_weight", &InverseKinematicsConstraint::position_weight).saved(),
        number("rotation_weight", &InverseKinematicsConstraint::rotation_weight).saved(),
        number("continuous", &InverseKinematicsConstraint::continuous).saved(),
        number("generic_solver", &InverseKinematicsConstraint::generic_solver).saved(),
        number("weight_nlerp", &InverseKinematicsConstraint::weight_nlerp).saved(),
        number("joint_rotations", &InverseKinematicsConstraint::joint_rotations).saved(),
        number("stretch_node", &InverseKinematicsConstraint::stretch_node).saved(),
        number("rotate_node", &InverseKinematicsConstraint::rotate_node).saved(),
        number("align_node", &InverseKinematicsConstraint::align_node).saved(),
    },
});

static const Rows kElliptic = script_rows({
    kTarget,
    {
        number("angle_x", &Elliptic::angle_x).saved(),
        number("angle_z", &Elliptic::angle_z).saved(),
        number("distance", &Elliptic::distance).saved(),
    },
});

static const ScriptMember kOrthoAnchor[] = {
    uid("target", &OrthoAnchor::target).saved(),
    number("anchor", &OrthoAnchor::anchor).saved(),
    number("value", &OrthoAnchor::value).saved(),
    number("relative", &OrthoAnchor::relative).saved(),
};

static const ScriptClass kClasses[] = {
    script_class<Constraint>("Constraint", kConstraint),
    script_class<ConstraintData>("ConstraintData", kConstraintData),
    script_class<TrackToConstraint>("TrackToConstraint", kTrackTo),
    script_class<TrackAxisConstraint>("TrackAxisConstraint", kTrackAxis),
    script_class<TrackLockConstraint>("TrackLockConstraint", kTrackLock),
    script_class<TrackTargetConstraint>("TrackTargetConstraint", kTarget),
    script_class<TrackObjectGroupConstraint>("TrackObjectGroupConstraint", kTrackObjectGroup),
    script_class<ClampConstraint>("ClampConstraint", kClamp),
    script_class<ClampRotationConstraint>("ClampRotationConstraint", kClamp),
    script_class<ClampQuaternionConstraint>("ClampQuaternionConstraint", kClampQuaternion),
    script_class<ClampDistanceConstraint>("ClampDistanceConstraint", kClampDistance),
    script_class<ClampMiddleConstraint>("ClampMiddleConstraint", kClampMiddle),
    script_class<ProportionalConstraint>("ProportionalConstraint", kProportional),
    script_class<SetConstraint>("SetConstraint", kSet),
    script_class<SetQuaternionConstraint>("SetQuaternionConstraint", kSetQuaternion),
    script_class<CopyConstraint>("CopyConstraint", kCopy),
    script_class<OffsetConstraint>("OffsetConstraint", kOffset),
    script_class<OffsetQuaternionConstraint>("OffsetQuaternionConstraint", kOffsetQuaternion),
    script_class<OffsetDirectionConstraint>("OffsetDirectionConstraint", kOffsetDirection),
    script_class<BillboardAlignConstraint>("BillboardAlignConstraint", kBillboardAlign),
    script_class<AccelerationAlignConstraint>("AccelerationAlignConstraint", kAccelerationAlign),
    script_class<FollowRouteConstraint>("FollowRouteConstraint", kFollowRoute),
    script_class<FollowRailConstraint>("FollowRailConstraint", kFollowRail),
    script_class<FollowLimitsConstraint>("FollowLimitsConstraint", kFollowLimits),
    script_class<LerpConstraint>("LerpConstraint", kLerp),
    script_class<LerpRotationConstraint>("LerpRotationConstraint", kLerpRotation),
    script_class<InverseKinematicsConstraint>("InverseKinematicsConstraint", kInverseKinematics),
    script_class<Elliptic>("Elliptic", kElliptic),
    script_class<OrthoAnchor>("OrthoAnchor", kOrthoAnchor),
};

static const std::vector<ScriptConstant> kConstraintType = kind_constants<constraint_kinds>();

static const ScriptConstant kTrackingMethod[] = {
    {"kGroupCenter", int32_t(TrackingMethod::kGroupCenter)},
    {"kObjectBounds", int32_t(TrackingMethod::kObjectBounds)},
    {"kObjectPriority", int32_t(TrackingMethod::kObjectPriority)},
};

static const ScriptGroup kGroups[] = {
    {"_kConstraintType", "ConstraintType", kConstraintType},
    {"_kTrackingMethod", "TrackingMethod", kTrackingMethod},
};

extern const ScriptModule kConstraintModule = {.name = "Constraint", .classes = kClasses, .groups = kGroups};
