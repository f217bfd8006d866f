// The rows that the kinds of rigid constraints share.
#pragma once

#include "objs/physics/tuvo_rigidconstraint.h"
#include "wrap/tuvo_settings.h"

template <class Kind> ScriptMember owner_of() {
    return property(
        "rigidconstraint", +[](Kind *constraint) -> RigidConstraint * { return constraint; });
}

template <class Kind> ScriptMember set_frames() {
    return setter<Kind, RigidConstraintApplyFrames, &Kind::pivotA, &Kind::rotationA, &Kind::pivotB,
                  &Kind::rotationB>("SetFrames");
}
