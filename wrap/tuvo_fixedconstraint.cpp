#include "wrap/tuvo_rigidkind.h"

static const ScriptMember kFixedConstraint[] = {
    owner_of<FixedConstraint>(),
    set_frames<FixedConstraint>(),
};

static const ScriptClass kClasses[] = {script_class<FixedConstraint>("FixedConstraint", kFixedConstraint)};

extern const ScriptModule kFixedConstraintModule = {.name = "FixedConstraint", .classes = kClasses};
