// What scripts do with the constraints of an object or a bone.
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/constraint/tuvo_constraint.h"
#include "wrap/tuvo_listed.h"

template <class Owner, Constraint *(*Add)(Owner *, const char *, ConstraintType),
          bool (*Remove)(Owner *, Constraint *)>
std::vector<ScriptMember> add_constraints(std::vector<ScriptMember> rows) {
    using Constraints = Listed<&Owner::constraints>;
    rows.insert(rows.end(),
                {
                    count("constraint_count", &Owner::constraints),
                    method("AddConstraint", Add).expects(",ConstraintType const"),
                    method("GetConstraint", Constraints::find),
                    method("GetConstraintAt", Constraints::get),
                    method("GetConstraintIndex", Constraints::index),
                    method("SetConstraintIndex", Constraints::set_index).expects(",unsigned char const"),
                    method("RemoveConstraint", Remove),
                    method("RemoveConstraintAt", Constraints::template remove<Remove>),
                    method("SwapConstraints", Constraints::swap),
                });
    return rows;
}
