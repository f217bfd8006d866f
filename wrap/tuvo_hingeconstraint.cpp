#include "wrap/tuvo_rigidkind.h"

using Hinge = HingeConstraint;

static const std::vector<ScriptMember> kHingeConstraint = script_rows({
    {owner_of<Hinge>(),
     number("use_referenceFrameA", &Hinge::use_referenceFrameA).then(RigidConstraintReplace).saved(),
     set_frames<Hinge>(), number("angular_only", &Hinge::angular_only).then(RigidConstraintApply).saved()},
    settings<Hinge, RigidConstraintApply, &Hinge::angular_lower_limit, &Hinge::angular_upper_limit,
             &Hinge::softness, &Hinge::bias, &Hinge::relaxation>("SetLimits"),
    settings<Hinge, RigidConstraintApply, &Hinge::motor_enabled, &Hinge::motor_target_velocity,
             &Hinge::motor_max_impulse>("SetMotor"),
    settings<Hinge, RigidConstraintReplace, &Hinge::cfm, &Hinge::cfm_stop, &Hinge::erp_stop>("SetOverrides"),
    {method("GetAngle", HingeConstraintGetAngle)},
});

static const ScriptClass kClasses[] = {script_class<HingeConstraint>("HingeConstraint", kHingeConstraint)};

extern const ScriptModule kHingeConstraintModule = {.name = "HingeConstraint", .classes = kClasses};
