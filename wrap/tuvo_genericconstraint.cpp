#include "wrap/tuvo_rigidkind.h"

using Generic = GenericConstraint;

static const std::vector<ScriptMember> kGenericConstraint = script_rows({
    {owner_of<Generic>(), set_frames<Generic>()},
    settings<Generic, RigidConstraintApply, &Generic::linear_lower_limit, &Generic::linear_upper_limit,
             &Generic::angular_lower_limit, &Generic::angular_upper_limit>("SetLimits"),
    settings<Generic, GenericConstraintApplyLinearMotor, &Generic::motor_linear_x, &Generic::motor_linear_y,
             &Generic::motor_linear_z, &Generic::motor_linear_target_velocity,
             &Generic::motor_linear_max_force, &Generic::motor_linear_softness,
             &Generic::motor_linear_damping, &Generic::motor_linear_restitution,
             &Generic::motor_spring_linear_equilibrium_point, &Generic::motor_spring_linear_stiffness,
             &Generic::motor_spring_linear_damping>("SetLinearMotor",
                                                    "MotorType const,MotorType const,MotorType const"),
    settings<Generic, GenericConstraintApplyAngularMotor, &Generic::motor_angular_x,
             &Generic::motor_angular_y, &Generic::motor_angular_z, &Generic::motor_angular_target_velocity,
             &Generic::motor_angular_max_force, &Generic::motor_angular_max_force_limits,
             &Generic::motor_angular_softness, &Generic::motor_angular_damping,
             &Generic::motor_angular_restitution, &Generic::motor_spring_angular_equilibrium_point,
             &Generic::motor_spring_angular_stiffness, &Generic::motor_spring_angular_damping>(
        "SetAngularMotor", "MotorType,MotorType const,MotorType const"),
    settings<Generic, RigidConstraintReplace, &Generic::cfm_linear, &Generic::cfm_stop_linear,
             &Generic::cfm_angular, &Generic::cfm_stop_angular>("SetOverridesCFM"),
    settings<Generic, RigidConstraintReplace, &Generic::erp_stop_linear, &Generic::erp_stop_angular>(
        "SetOverridesERP"),
    {method("GetLocation", GenericConstraintGetLocation),
     method("GetRotation", GenericConstraintGetRotation)},
});

static const ScriptClass kClasses[] = {
    script_class<GenericConstraint>("GenericConstraint", kGenericConstraint)};

extern const ScriptModule kGenericConstraintModule = {.name = "GenericConstraint", .classes = kClasses};
