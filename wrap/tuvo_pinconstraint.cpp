#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_softconstraint.h"

static const ScriptMember kPinConstraint[] = {
    property(
        "softconstraint", +[](PinConstraint *pin) -> SoftConstraint * { return pin; }),
    live("pivotA", "pinconstraint_pivot_a", &PinConstraint::pivotA, PinConstraintSetPivotA),
    method("GetNodeInfo", PinConstraintGetNodeInfo),
};

static const ScriptClass kClasses[] = {script_class<PinConstraint>("PinConstraint", kPinConstraint)};

extern const ScriptModule kPinConstraintModule = {.name = "PinConstraint", .classes = kClasses};
