#include "wrap/tuvo_rigidkind.h"

using Slider = SliderConstraint;

static const std::vector<ScriptMember> kSliderConstraint = script_rows({
    {owner_of<Slider>(), set_frames<Slider>(),
     number("use_linear_referenceA", &Slider::use_linear_referenceA).then(RigidConstraintReplace).saved()},
    settings<Slider, RigidConstraintApply, &Slider::linear_lower_limit, &Slider::linear_upper_limit,
             &Slider::angular_lower_limit, &Slider::angular_upper_limit>("SetLimits"),
    settings<Slider, RigidConstraintApply, &Slider::motor_linear_enabled,
             &Slider::motor_linear_target_velocity, &Slider::motor_linear_max_force>("SetLinearMotor"),
    settings<Slider, RigidConstraintApply, &Slider::motor_angular_enabled,
             &Slider::motor_angular_target_velocity, &Slider::motor_angular_max_force>("SetAngularMotor"),
    settings<Slider, RigidConstraintReplace, &Slider::cfm_linear, &Slider::cfm_angular,
             &Slider::cfm_stop_limit_linear, &Slider::cfm_stop_ortho_linear, &Slider::cfm_stop_limit_angular,
             &Slider::cfm_stop_ortho_angular>("SetOverridesCFM"),
    settings<Slider, RigidConstraintReplace, &Slider::erp_limit_linear, &Slider::erp_ortho_linear,
             &Slider::erp_limit_angular, &Slider::erp_ortho_angular>("SetOverridesERP"),
    {method("GetLinearPos", SliderConstraintGetLinearPos),
     method("GetAngularPos", SliderConstraintGetAngularPos)},
});

static const ScriptClass kClasses[] = {script_class<SliderConstraint>("SliderConstraint", kSliderConstraint)};

extern const ScriptModule kSliderConstraintModule = {.name = "SliderConstraint", .classes = kClasses};
