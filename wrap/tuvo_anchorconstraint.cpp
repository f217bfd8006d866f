#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/physics/tuvo_softconstraint.h"

static RigidBody *get_body(AnchorConstraint *anchor) {
    return anchor->second.body ? anchor->second.body->rigidbody : nullptr;
}

static void set_influence(AnchorConstraint *anchor, float influence) {
    AnchorConstraintSetInfluence(anchor, MathClamp(influence, 0.0f, 10.0f));
}

static const ScriptMember kAnchorConstraint[] = {
    property(
        "softconstraint", +[](AnchorConstraint *anchor) -> SoftConstraint * { return anchor; }),
    live("pivotA", "anchorconstraint_pivot_a", &AnchorConstraint::pivotA, AnchorConstraintSetPivotA),
    live("pivotB", "anchorconstraint_pivot_b", &AnchorConstraint::pivotB, AnchorConstraintSetPivotB),
    property("rigidbodyB", "RigidBody *", get_body, AnchorConstraintSetRigidBodyB),
    number("collision_between_bodies", &AnchorConstraint::collision_between_bodies),
    property("influence", "float", &AnchorConstraint::influence, set_influence),
    method("GetNodeInfo", AnchorConstraintGetNodeInfo),
};

static const ScriptClass kClasses[] = {script_class<AnchorConstraint>("AnchorConstraint", kAnchorConstraint)};

extern const ScriptModule kAnchorConstraintModule = {.name = "AnchorConstraint", .classes = kClasses};
