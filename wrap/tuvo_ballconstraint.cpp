#include "wrap/tuvo_rigidkind.h"

using Ball = BallConstraint;

template <vec3 RigidConstraint::*Pivot> static void set_pivot(Ball *ball, vec3 pivot) {
    ball->*Pivot = pivot;
    RigidConstraintApplyFrames(ball);
}

static const std::vector<ScriptMember> kBallConstraint = script_rows({
    {owner_of<Ball>(),
     live("pivotA", "ballconstraint_pivot_a", &Ball::pivotA, set_pivot<&Ball::pivotA>).saved(),
     live("pivotB", "ballconstraint_pivot_b", &Ball::pivotB, set_pivot<&Ball::pivotB>).saved()},
    settings<Ball, RigidConstraintApply, &Ball::tau, &Ball::damping, &Ball::impulse_clamp>("SetSettings"),
    settings<Ball, RigidConstraintReplace, &Ball::cfm, &Ball::erp>("SetOverrides"),
});

static const ScriptClass kClasses[] = {script_class<BallConstraint>("BallConstraint", kBallConstraint)};

extern const ScriptModule kBallConstraintModule = {.name = "BallConstraint", .classes = kClasses};
