// What the two kinds of joints between soft bodies and others show: points are called pivots, directions
// axes.
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_softconstraint.h"

struct JointNames {
    const char *first, *first_view, *second, *second_view;
};

template <class Joint> std::vector<ScriptMember> joint_members(const JointNames &names) {
    return {
        property(
            "softconstraint", +[](Joint *joint) -> SoftConstraint * { return joint; }),
        number("cfm", &Joint::cfm, kReadOnly),
        number("erp", &Joint::erp, kReadOnly),
        number("split", &Joint::split, kReadOnly),
        live(names.first, names.first_view, &Joint::pivotA, JointConstraintSetPivotA),
        live(names.second, names.second_view, &Joint::pivotB, JointConstraintSetPivotB),
        property(
            "physicobjectB", "PhysicObject *", +[](Joint *joint) { return joint->second.body; },
            +[](Joint *joint, PhysicObject *body) { JointConstraintSetPhysicobjectB(joint, body); }),
        number("collision_between_bodies", &Joint::collision_between_bodies),
        method("SetSettings",
               [](Joint *joint, float cfm, float erp, float split) {
                   joint->cfm = cfm;
                   joint->erp = erp;
                   joint->split = split;
               }),
    };
}
