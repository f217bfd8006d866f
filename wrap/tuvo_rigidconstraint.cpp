#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_rigidkind.h"

using Constraint = RigidConstraint;

template <class Kind> static ScriptMember record_of_kind() {
    return property(
        rigid_kinds[Kind::kType].member, +[](RigidConstraintData *data) {
            return data->type == Kind::kType ? static_cast<Kind *>(data->record) : nullptr;
        });
}

static const ScriptMember kRigidConstraintData[] = {
    number("type", &RigidConstraintData::type, kReadOnly),
    record_of_kind<FixedConstraint>(),
    record_of_kind<BallConstraint>(),
    record_of_kind<HingeConstraint>(),
    record_of_kind<TwistConstraint>(),
    record_of_kind<SliderConstraint>(),
    record_of_kind<GenericConstraint>(),
};

static const char *get_name(Constraint *constraint) { return constraint->name; }

// For tools only.
static void write_draw_size(const Constraint *constraint, LuaText *text) {
    LuaTextPrint(text, "--{{\nrbc.draw_size=%f\n--}}\n", constraint->draw_size);
}

// What broke is whole when it is loaded.
static void write_enabled(const Constraint *constraint, LuaText *text) {
    LuaTextPrint(text, "rbc.enabled=%b\n", constraint->enabled);
}

static const ScriptMember kRigidConstraint[] = {
    reference("rigidbodyA", &Constraint::rigidbodyA),
    copy("pivotA", &Constraint::pivotA, kReadOnly),
    copy("rotationA", &Constraint::rotationA, kReadOnly),
    copy("pivotB", &Constraint::pivotB, kReadOnly),
    copy("rotationB", &Constraint::rotationB, kReadOnly),
    view("data", &Constraint::data, kReadOnly),
    number("uid", &Constraint::uid, kReadOnly),
    property("name", "char *", get_name, RigidConstraintSetName),
    property("rigidbodyB", "RigidBody *", RigidConstraintGetRigidBodyB, RigidConstraintSetRigidBodyB),
    number("breaking_impulse_threshold", &Constraint::breaking_impulse_threshold)
        .then(RigidConstraintApply)
        .saved(),
    number("draw_size", &Constraint::draw_size).saved(write_draw_size),
    number("num_solver_iterations", &Constraint::num_solver_iterations).then(RigidConstraintApply).saved(),
    property("collision_between_bodies", "bool", &Constraint::collision_between_bodies,
             RigidConstraintSetCollisionBetweenBodies)
        .saved(),
    property("enabled", "bool", RigidConstraintIsEnabled, RigidConstraintSetEnabled).saved(write_enabled),
    method("GetAppliedImpulse", RigidConstraintGetAppliedImpulse),
    method("ReachBreakingPoint", RigidConstraintReachBreakingPoint),
    method("Build", RigidConstraintBuild),
};

static const ScriptClass kClasses[] = {
    script_class<RigidConstraint>("RigidConstraint", kRigidConstraint),
    script_class<RigidConstraintData>("RigidConstraintData", kRigidConstraintData),
};

static const ScriptConstant kRigidConstraintType[] = {
    {"kFixed", kFixed}, {"kBall", kBall},     {"kHinge", kHinge},
    {"kTwist", kTwist}, {"kSlider", kSlider}, {"kGeneric", kGeneric},
};
static const ScriptConstant kMotorType[] = {
    {"kDisabled", kDisabled}, {"kEnabled", kEnabled}, {"kSpring", kSpring}};
static const ScriptGroup kGroups[] = {
    {"_kRigidConstraintType", "RigidConstraintType", kRigidConstraintType},
    {"_kMotorType", "MotorType", kMotorType},
};

extern const ScriptModule kRigidConstraintModule = {
    .name = "RigidConstraint", .classes = kClasses, .groups = kGroups};
