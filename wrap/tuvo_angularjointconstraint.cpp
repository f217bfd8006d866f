#include "wrap/tuvo_jointconstraint.h"

static const std::vector<ScriptMember> kMembers = joint_members<AngularJointConstraint>(
    {"axisA", "angularjointconstraint_axis_a", "axisB", "angularjointconstraint_axis_b"});

static const ScriptClass kClasses[] = {
    script_class<AngularJointConstraint>("AngularJointConstraint", kMembers)};

extern const ScriptModule kAngularJointConstraintModule = {.name = "AngularJointConstraint",
                                                           .classes = kClasses};
