#include "objs/physics/tuvo_rigidconstraint.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_object.h"
#include "objs/physics/tuvo_bullet.h"
#include "objs/physics/tuvo_rigidkind.h"
#include "objs/physics/tuvo_sleep.h"
#include "objs/physics/tuvo_world.h"

#include <btBulletDynamicsCommon.h>
#include <cmath>

static const RigidKind &kind_of(const RigidConstraint &constraint) {
    return rigid_kinds[constraint.data.type];
}

static void hear(void *constraint, PhysicNews news) {
    RigidConstraintHear(static_cast<RigidConstraint *>(constraint), news);
}

RigidConstraint *RigidConstraintOf(const PhysicUser &user) {
    return user.hear == hear ? static_cast<RigidConstraint *>(user.record) : nullptr;
}

RigidConstraint *RigidConstraintNew(RigidBody *rigidbody, const char *text, int32_t type) {
    type = type > kBall && type < kRigidKinds ? type : kBall;
    RigidConstraint *constraint = rigid_kinds[type].create();
    constraint->data = {RigidConstraintType(type), constraint};
    constraint->rigidbodyA = rigidbody;
    constraint->second = {hear, constraint};
    utils_parse_name_uid(constraint, text);
    return constraint;
}

static void unbuild(RigidConstraint *constraint) {
    world_lift_constraint(constraint);
    delete std::exchange(constraint->constraint, nullptr);
}

void RigidConstraintFree(RigidConstraint *constraint) {
    unbuild(constraint);
    sleep_note_tie(*constraint);
    PhysicUserSetBody(&constraint->second, nullptr);
    kind_of(*constraint).release(constraint);
}

// The rotations of the engine turn row vectors. Bullet gets them as they stand, so it turns the other way.
static btTransform get_frame(vec3 pivot, vec3 rotation) {
    auto [x, y, z] = mat3_set_rot(mat3_identity(), rotation);
    btMatrix3x3 axes(x.x, x.y, x.z, y.x, y.y, y.z, z.x, z.y, z.z);
    return btTransform(axes, BulletVector(pivot));
}

void constraint_take_frame(const btTransform &frame, vec3 *pivot, vec3 *rotation) {
    const btMatrix3x3 &axes = frame.getBasis();
    *pivot = BulletToVec3(frame.getOrigin());
    *rotation = mat3_get_rot({BulletToVec3(axes[0]), BulletToVec3(axes[1]), BulletToVec3(axes[2])});
}

static ConstraintEnds get_ends(const RigidConstraint &constraint, btRigidBody &bodyA, btRigidBody &bodyB) {
    return {bodyA, bodyB, get_frame(constraint.pivotA, constraint.rotationA),
            get_frame(constraint.hold, constraint.rotationB)};
}

static vec3 get_hold(const RigidConstraint &constraint, const btRigidBody &bodyA, const btRigidBody &bodyB) {
    ProfilerZone zone("btBuildConstraintFrames");
    if (&bodyB != &btTypedConstraint::getFixedBody() || !(constraint.pivotB == vec3()))
        return constraint.pivotB;
    return BulletToVec3(bodyA.getWorldTransform() * BulletVector(constraint.pivotA));
}

static void apply(const RigidConstraint &constraint, btTypedConstraint *built) {
    kind_of(constraint).apply(constraint, built);
    built->setBreakingImpulseThreshold(constraint.breaking_impulse_threshold);
    built->setOverrideNumSolverIterations(constraint.num_solver_iterations);
}

static btTypedConstraint *make(const RigidConstraint &constraint, const ConstraintEnds &ends) {
    btTypedConstraint *built = kind_of(constraint).build(constraint, ends);
    apply(constraint, built);
    built->setEnabled(constraint.enabled);
    built->setDbgDrawSize(constraint.draw_size);
    built->setUserConstraintPtr(const_cast<RigidConstraint *>(&constraint));
    return built;
}

static void place_anew(RigidConstraint *constraint) {
    world_place_constraint(constraint);
    sleep_note_tie(*constraint);
}

static void rebuild(RigidConstraint *constraint) {
    unbuild(constraint);
    btRigidBody *bodyA = constraint->rigidbodyA->physicobject->bullet_rigidbody;
    if (!bodyA) return;
    const PhysicObject *second = constraint->second.body;
    btRigidBody *bodyB =
        second && second->bullet_rigidbody ? second->bullet_rigidbody : &btTypedConstraint::getFixedBody();
    constraint->hold = get_hold(*constraint, *bodyA, *bodyB);
    constraint->constraint = make(*constraint, get_ends(*constraint, *bodyA, *bodyB));
    constraint->is_broken = false;
    constraint->was_enabled.reset();
    place_anew(constraint);
}

void RigidConstraintBuild(RigidConstraint *constraint) {
    ProfilerZone zone("RigidConstraintBuild");
    if (constraint->constraint && app_world) constraint->is_in_world = true;
    rebuild(constraint);
}

// Bullet's bodies go and come back when colliders change. What was broken stays so.
static void strip(RigidConstraint *constraint) {
    if (!constraint->constraint) return;
    constraint->was_enabled = constraint->constraint->isEnabled();
    unbuild(constraint);
}

static void restore(RigidConstraint *constraint) {
    if (!constraint->was_enabled) return;
    bool enabled = *constraint->was_enabled, is_broken = constraint->is_broken;
    rebuild(constraint);
    if (!constraint->constraint) return;
    constraint->constraint->setEnabled(enabled);
    world_place_constraint(constraint);
    constraint->is_broken = is_broken;
}

// To the place in the world at which the second body is, which is about to go.
static void hold_on(RigidConstraint *constraint) {
    const btRigidBody *bodyB = constraint->second.body->bullet_rigidbody;
    if (!bodyB) return;
    btTransform frame = get_frame(constraint->pivotB, constraint->rotationB);
    constraint_take_frame(bodyB->getWorldTransform() * frame, &constraint->pivotB, &constraint->rotationB);
}

void RigidConstraintHear(RigidConstraint *constraint, PhysicNews news) {
    switch (news) {
    case PhysicNews::kPlacing:
        return RigidConstraintApplyFrames(constraint);
    case PhysicNews::kJoined:
        return world_place_constraint(constraint);
    case PhysicNews::kLeaving:
        return world_lift_constraint(constraint);
    case PhysicNews::kStripped:
        return strip(constraint);
    case PhysicNews::kBuilt:
        return restore(constraint);
    case PhysicNews::kEnding:
        if (constraint->is_glue) {
            RigidBodyRemoveConstraint(constraint->rigidbodyA, constraint);
            return;
        }
        hold_on(constraint);
        strip(constraint);
        PhysicUserSetBody(&constraint->second, nullptr);
        restore(constraint);
    }
}

void RigidConstraintSetName(RigidConstraint *constraint, const char *name) {
    if (!name) *constraint->name = 0;
    ListRename(constraint, name, constraint->rigidbodyA->constraints);
}

RigidBody *RigidConstraintGetRigidBodyB(const RigidConstraint *constraint) {
    return constraint->second.body ? constraint->second.body->rigidbody : nullptr;
}

void RigidConstraintSetRigidBodyB(RigidConstraint *constraint, RigidBody *rigidbody) {
    if (rigidbody == RigidConstraintGetRigidBodyB(constraint)) return;
    if (rigidbody == constraint->rigidbodyA) {
        LogPrint("The constraint \"%s\" can't tie a body to itself: give it another rigidbodyB.\n",
                 constraint->name);
        return;
    }
    world_lift_constraint(constraint); // the former one notices
    PhysicUserSetBody(&constraint->second, rigidbody ? rigidbody->physicobject : nullptr);
    if (constraint->constraint) RigidConstraintBuild(constraint);
}

void RigidConstraintSetCollisionBetweenBodies(RigidConstraint *constraint, bool on) {
    if (std::exchange(constraint->collision_between_bodies, on) == on) return;
    place_anew(constraint);
}

void RigidConstraintSetEnabled(RigidConstraint *constraint, bool on) {
    constraint->enabled = on;
    if (!constraint->constraint || constraint->constraint->isEnabled() == on) return;
    constraint->constraint->setEnabled(on);
    place_anew(constraint);
}

bool RigidConstraintIsEnabled(const RigidConstraint *constraint) {
    return constraint->constraint ? constraint->constraint->isEnabled() : constraint->enabled;
}

bool RigidConstraintReachBreakingPoint(const RigidConstraint *constraint) { return constraint->is_broken; }

void RigidConstraintNoteBreak(RigidConstraint *constraint) {
    if (!constraint->holds || constraint->constraint->isEnabled()) return;
    constraint->is_broken = true;
    place_anew(constraint);
}

float RigidConstraintGetAppliedImpulse(const RigidConstraint *constraint) {
    return constraint->constraint ? constraint->constraint->getAppliedImpulse() : 0;
}

void RigidConstraintApplyFrames(RigidConstraint *constraint) {
    btTypedConstraint *built = constraint->constraint;
    if (!built) return;
    btRigidBody &bodyA = built->getRigidBodyA(), &bodyB = built->getRigidBodyB();
    constraint->hold = get_hold(*constraint, bodyA, bodyB);
    kind_of(*constraint).set_frames(built, get_ends(*constraint, bodyA, bodyB));
    RigidConstraintApply(constraint); // a twist's motor aims in the space of its frames
}

void RigidConstraintApply(RigidConstraint *constraint) {
    if (!constraint->constraint) return;
    apply(*constraint, constraint->constraint);
    sleep_note_tie(*constraint);
}

void RigidConstraintReplace(RigidConstraint *constraint) {
    btTypedConstraint *former = constraint->constraint;
    if (!former) return;
    ConstraintEnds ends = get_ends(*constraint, former->getRigidBodyA(), former->getRigidBodyB());
    ends.former = former;
    btTypedConstraint *built = make(*constraint, ends);
    built->setEnabled(former->isEnabled());
    built->setDbgDrawSize(former->getDbgDrawSize());
    built->internalSetAppliedImpulse(former->internalGetAppliedImpulse());
    unbuild(constraint);
    constraint->constraint = built;
    place_anew(constraint);
}

static void apply_motors(GenericConstraint *generic, int first_axis) {
    RigidConstraintApply(generic);
    auto *built = static_cast<btGeneric6DofSpringConstraint *>(generic->constraint);
    if (!built) return;
    for (int axis = first_axis; axis < first_axis + 3; ++axis) built->setEquilibriumPoint(axis);
}

void GenericConstraintApplyLinearMotor(GenericConstraint *generic) { apply_motors(generic, 0); }

void GenericConstraintApplyAngularMotor(GenericConstraint *generic) { apply_motors(generic, 3); }

float HingeConstraintGetAngle(HingeConstraint *hinge) {
    auto *built = static_cast<btHingeConstraint *>(hinge->constraint);
    return built ? built->getHingeAngle() * kDegreesPerRadian : 0;
}

float TwistConstraintGetAngle(TwistConstraint *twist) {
    auto *built = static_cast<btConeTwistConstraint *>(twist->constraint);
    return built ? built->getTwistAngle() * kDegreesPerRadian : 0;
}

float SliderConstraintGetLinearPos(SliderConstraint *slider) {
    auto *built = static_cast<btSliderConstraint *>(slider->constraint);
    return built ? built->getLinearPos() : 0;
}

// Bullet measures it only between limits, not of a crank that turns freely.
static float get_angle(btSliderConstraint &slider) {
    if (slider.getLowerAngLimit() <= slider.getUpperAngLimit()) return slider.getAngularPos();
    const btMatrix3x3 &axes = slider.getCalculatedTransformA().getBasis();
    btVector3 arm = slider.getCalculatedTransformB().getBasis().getColumn(1);
    return std::atan2(arm.dot(axes.getColumn(2)), arm.dot(axes.getColumn(1)));
}

float SliderConstraintGetAngularPos(SliderConstraint *slider) {
    auto *built = static_cast<btSliderConstraint *>(slider->constraint);
    return built ? get_angle(*built) * kDegreesPerRadian : 0;
}

vec3 GenericConstraintGetLocation(GenericConstraint *generic) {
    auto *built = static_cast<btGeneric6DofSpringConstraint *>(generic->constraint);
    if (!built) return {};
    return {built->getRelativePivotPosition(0), built->getRelativePivotPosition(1),
            built->getRelativePivotPosition(2)};
}

vec3 GenericConstraintGetRotation(GenericConstraint *generic) {
    auto *built = static_cast<btGeneric6DofSpringConstraint *>(generic->constraint);
    if (!built) return {};
    vec3 angles;
    btMatrix3x3 relative =
        built->getCalculatedTransformA().getBasis().inverse() * built->getCalculatedTransformB().getBasis();
    relative.getEulerZYX(angles.x, angles.y, angles.z);
    return angles;
}

// Bodies that are gone from the text leave the constraint alone, unbuilt.
static void write_second(const PhysicObject &second, LuaText *text) {
    LuaTextPrint(text, "if %s then rbc.rigidbodyB=%s.rigidbody end\n", PhysicObjectGetPathTest(second),
                 PhysicObjectGetPath(second));
}

static void write(const RigidConstraint &constraint, LuaText *text) {
    Named shown = utils_text_name(constraint);
    LuaTextLocal(text, "rbc", "pob.rigidbody:AddConstraint(%q,%d)", &shown, constraint.data.type);
    if (*constraint.name != *shown.name) LuaTextPrint(text, "rbc.name=%q\n", constraint.name);
    const PhysicObject *second = constraint.second.body;
    if (second) write_second(*second, text);
    ScriptSave(text, "rbc", &constraint);
    LuaTextLocal(text, "cst", "rbc.data.%s", kind_of(constraint).member);
    kind_of(constraint).write(constraint, text);
    LuaTextPrint(text, "%s\n", second ? "if rbc.rigidbodyB then rbc:Build() end" : "rbc:Build()");
    LuaTextPrint(text, "if App.world then App.world:AddRigidConstraint(rbc) end\n");
}

void RigidBodyWriteConstraints(const RigidBody &rigidbody, LuaText *text) {
    for (const RigidConstraint *constraint : rigidbody.constraints) {
        if (!constraint->second.body && !constraint->is_glue) write(*constraint, text);
    }
}

void RigidBodyWriteTies(const RigidBody &rigidbody, LuaText *text) {
    for (const RigidConstraint *constraint : rigidbody.constraints) {
        if (!constraint->second.body || constraint->is_glue) continue;
        LuaTextItem(text);
        LuaTextLocal(text, "pob", "%s", PhysicObjectGetPath(*rigidbody.physicobject));
        write(*constraint, text);
    }
}
