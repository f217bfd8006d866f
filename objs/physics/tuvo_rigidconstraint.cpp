#include "objs/physics/tuvo_rigidconstraint.h"

#include "objs/physics/tuvo_world.h"

#include <BulletDynamics/ConstraintSolver/btTypedConstraint.h>

static void hear(void *constraint, PhysicNews news) {
    RigidConstraintHear(static_cast<RigidConstraint *>(constraint), news);
}

RigidConstraint *RigidConstraintNew(RigidBody *rigidbody, const char *text, int32_t) {
    RigidConstraint *constraint = new RigidConstraint;
    constraint->rigidbodyA = rigidbody;
    constraint->second = {hear, constraint};
    utils_parse_name_uid(constraint, text);
    return constraint;
}

void RigidConstraintFree(RigidConstraint *constraint) {
    WorldRemoveRigidConstraint(app_world, constraint);
    PhysicUserSetBody(&constraint->second, nullptr);
    RigidBodyWake(constraint->rigidbodyA);
    RefFree(constraint);
}

bool RigidConstraintReachBreakingPoint(const RigidConstraint *constraint) {
    const btTypedConstraint *built = constraint->constraint;
    return built && constraint->enabled && !built->isEnabled();
}

bool RigidConstraintIsSimulated(const PhysicUser &user) {
    return user.hear == hear && static_cast<const RigidConstraint *>(user.record)->is_simulated;
}

void RigidConstraintHear(RigidConstraint *constraint, PhysicNews news) {
    switch (news) {
    case PhysicNews::kJoined:
        return world_place_constraint(constraint);
    case PhysicNews::kLeaving:
        return world_lift_constraint(constraint);
    case PhysicNews::kEnding:
        return PhysicUserSetBody(&constraint->second, nullptr);
    default:
        return;
    }
}
