#include "wrap/tuvo_jointconstraint.h"

static const std::vector<ScriptMember> kMembers = joint_members<LinearJointConstraint>(
    {"pivotA", "linearjointconstraint_pivot_a", "pivotB", "linearjointconstraint_pivot_b"});

static const ScriptClass kClasses[] = {
    script_class<LinearJointConstraint>("LinearJointConstraint", kMembers)};

extern const ScriptModule kLinearJointConstraintModule = {.name = "LinearJointConstraint",
                                                          .classes = kClasses};
