#include "wrap/tuvo_rigidkind.h"

using Twist = TwistConstraint;

static const std::vector<ScriptMember> kTwistConstraint = script_rows({
    {owner_of<Twist>(), set_frames<Twist>()},
    settings<Twist, RigidConstraintApply, &Twist::angular_limit, &Twist::softness, &Twist::bias,
             &Twist::relaxation, &Twist::fix_threshold>("SetLimits"),
    settings<Twist, RigidConstraintApply, &Twist::motor_enabled, &Twist::motor_normalize_impulse,
             &Twist::motor_angular_target, &Twist::motor_max_impulse>("SetMotor"),
    settings<Twist, RigidConstraintReplace, &Twist::cfm_linear, &Twist::cfm_angular, &Twist::erp_linear>(
        "SetOverrides"),
    {method("GetAngle", TwistConstraintGetAngle)},
});

static const ScriptClass kClasses[] = {script_class<TwistConstraint>("TwistConstraint", kTwistConstraint)};

extern const ScriptModule kTwistConstraintModule = {.name = "TwistConstraint", .classes = kClasses};
