#include "objs/physics/tuvo_rigidbody.h"

#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_world.h"

static btRigidBody *get_body(const RigidBody *rigidbody) { return rigidbody->physicobject->bullet_rigidbody; }

RigidBody *RigidBodyNew(PhysicObject *physicobject) {
    RigidBody *rigidbody = new RigidBody;
    rigidbody->physicobject = physicobject;
    return rigidbody;
}

void RigidBodyFree(RigidBody *rigidbody) {
    RigidBodyRemoveConstraint(rigidbody, nullptr);
    RefFree(rigidbody);
}

static void set_gravity(const RigidBody &rigidbody, btRigidBody *body) {
    bool has_own = !VecIsZero(rigidbody.gravity);
    int flags = body->getFlags();
    body->setFlags(has_own ? flags | BT_DISABLE_WORLD_GRAVITY : flags & ~BT_DISABLE_WORLD_GRAVITY);
    if (has_own) {
        body->setGravity(BulletVector(rigidbody.gravity));
    } else if (app_world) {
        body->setGravity(BulletVector(app_world->gravity));
    }
}

static void set_collision_flag(btRigidBody *body, int flag, bool on) {
    int flags = body->getCollisionFlags();
    body->setCollisionFlags(on ? flags | flag : flags & ~flag);
}

// The inertia is that of the colliders' common box.
static void set_mass(const RigidBody &rigidbody, btRigidBody *body) {
    bool is_kinematic = rigidbody.flags & kRigidBodyKinematic;
    float mass = is_kinematic ? 0 : rigidbody.mass;
    btVector3 inertia(0, 0, 0);
    if (mass != 0) rigidbody.physicobject->compound_shape->calculateLocalInertia(mass, inertia);
    body->setMassProps(mass, inertia * rigidbody.form_factor);
    body->updateInertiaTensor();
    set_collision_flag(body, btCollisionObject::CF_KINEMATIC_OBJECT, is_kinematic);
}

static void set_anisotropic_friction(const RigidBody &rigidbody, btRigidBody *body) {
    vec3 friction = rigidbody.anisotropic_friction;
    body->setAnisotropicFriction(BulletVector(friction),
                                 friction == vec3{1, 1, 1}
                                     ? btCollisionObject::CF_ANISOTROPIC_FRICTION_DISABLED
                                     : btCollisionObject::CF_ANISOTROPIC_FRICTION);
}

static void apply_settings(const RigidBody &rigidbody, btRigidBody *body) {
    set_collision_flag(body, btCollisionObject::CF_NO_CONTACT_RESPONSE,
                       rigidbody.flags & kRigidBodyNoResponse);
    body->setLinearFactor(BulletVector(rigidbody.linear_factor));
    body->setAngularFactor(BulletVector(rigidbody.angular_factor));
    body->setDamping(rigidbody.linear_damping, rigidbody.angular_damping);
    body->setSleepingThresholds(rigidbody.linear_sleeping_threshold, rigidbody.angular_sleeping_threshold);
    body->setContactProcessingThreshold(rigidbody.contact_processing_threshold);
    body->setCcdMotionThreshold(rigidbody.motion_threshold);
    body->setCcdSweptSphereRadius(rigidbody.swept_sphere_radius);
    set_anisotropic_friction(rigidbody, body);
}

void RigidBodyBuild(RigidBody *rigidbody) {
    btRigidBody *body = get_body(rigidbody);
    apply_settings(*rigidbody, body);
    set_mass(*rigidbody, body);
    set_gravity(*rigidbody, body);
    RigidBodyResetState(rigidbody);
}

void RigidBodyResetState(RigidBody *rigidbody) {
    if (btRigidBody *body = get_body(rigidbody)) body->forceActivationState(rigidbody->default_state);
}

bool RigidBodyMoves(const RigidBody &rigidbody) {
    return rigidbody.mass != 0 && !(rigidbody.flags & kRigidBodyKinematic);
}

// A body that ceases to move, or starts to, is another one for Bullet.
template <class Change> static void change_mass(RigidBody *rigidbody, Change change) {
    PhysicObject *physicobject = rigidbody->physicobject;
    bool moved = RigidBodyMoves(*rigidbody);
    change();
    btRigidBody *body = get_body(rigidbody);
    if (!body) return;
    if (moved != RigidBodyMoves(*rigidbody)) {
        WorldAbsence absence(physicobject);
        for (Collider *collider : physicobject->colliders)
            ColliderBuild(collider); // meshes need another shape
        set_mass(*rigidbody, body);
        if (moved) {
            PhysicObjectSettle(physicobject);
        } else {
            sleep_disturb(body); // Bullet puts what stands still to sleep
        }
    } else {
        set_mass(*rigidbody, body);
        if (moved) WorldNoteChange(physicobject, true);
    }
}

void RigidBodySetMass(RigidBody *rigidbody, float mass, float form_factor) {
    change_mass(rigidbody, [&] {
        rigidbody->mass = mass;
        rigidbody->form_factor = form_factor;
    });
}

static void set_flag(RigidBody *rigidbody, uint32_t flag, bool on) {
    rigidbody->flags = on ? rigidbody->flags | flag : rigidbody->flags & ~flag;
    physicobject_note_work(rigidbody->physicobject);
}

void RigidBodySetKinematic(RigidBody *rigidbody, bool on) {
    change_mass(rigidbody, [&] { set_flag(rigidbody, kRigidBodyKinematic, on); });
    if (!on) RigidBodySetGravity(rigidbody, rigidbody->gravity);
}

void RigidBodySetGravity(RigidBody *rigidbody, vec3 gravity) {
    rigidbody->gravity = gravity;
    if (btRigidBody *body = get_body(rigidbody)) {
        set_gravity(*rigidbody, body);
        RigidBodyActivate(rigidbody, true);
    }
}

static bool gains_way(const btVector3 &before, vec3 factor) {
    return (before.x() == 0 && factor.x != 0) || (before.y() == 0 && factor.y != 0) ||
           (before.z() == 0 && factor.z != 0);
}

// As a brake does, also bit by bit. The damping that all have at first is too weak to hold anybody.
static bool lets_go(float before, float damping) { return before > 0.2f && damping < before; }

static bool is_freed(const btRigidBody &body, const RigidBody &rigidbody) {
    return gains_way(body.getLinearFactor(), rigidbody.linear_factor) ||
           gains_way(body.getAngularFactor(), rigidbody.angular_factor) ||
           lets_go(body.getLinearDamping(), rigidbody.linear_damping) ||
           lets_go(body.getAngularDamping(), rigidbody.angular_damping) ||
           (body.getLinearSleepingThreshold() > 0 && rigidbody.linear_sleeping_threshold <= 0) ||
           !(body.getAnisotropicFriction() == BulletVector(rigidbody.anisotropic_friction));
}

// Most of them wake nobody, or a wall would break when its pieces get another damping. But what was held in
// the air falls, what lies on a slope slides, and so does who lies on what he falls through now.
void RigidBodyApplySettings(RigidBody *rigidbody) {
    btRigidBody *body = get_body(rigidbody);
    if (!body) return;
    bool had_response = body->hasContactResponse();
    bool wakes = is_freed(*body, *rigidbody);
    apply_settings(*rigidbody, body);
    if (wakes || body->hasContactResponse() != had_response) WorldNoteChange(rigidbody->physicobject, true);
}

// A btVector3 begins with the same three floats.
static vec3 *in_place(const btVector3 &vector) {
    return reinterpret_cast<vec3 *>(const_cast<btVector3 *>(&vector));
}

vec3 *RigidBodyGetForce(const RigidBody *rigidbody) {
    const btRigidBody *body = get_body(rigidbody);
    return body ? in_place(body->getTotalForce()) : nullptr;
}

vec3 *RigidBodyGetTorque(const RigidBody *rigidbody) {
    const btRigidBody *body = get_body(rigidbody);
    return body ? in_place(body->getTotalTorque()) : nullptr;
}

vec3 *RigidBodyGetLinearVelocity(const RigidBody *rigidbody) {
    const btRigidBody *body = get_body(rigidbody);
    return body ? in_place(body->getLinearVelocity()) : nullptr;
}

vec3 *RigidBodyGetAngularVelocity(const RigidBody *rigidbody) {
    const btRigidBody *body = get_body(rigidbody);
    return body ? in_place(body->getAngularVelocity()) : nullptr;
}

// Only Bullet knows, and it is the same for all.
ptrdiff_t rigidbody_offset(vec3 *(*get)(const RigidBody *rigidbody)) {
    btRigidBody body(0, nullptr, nullptr);
    PhysicObject physicobject;
    physicobject.bullet_rigidbody = &body;
    RigidBody rigidbody;
    rigidbody.physicobject = &physicobject;
    return reinterpret_cast<char *>(get(&rigidbody)) - reinterpret_cast<char *>(&body);
}

RigidBody *rigidbody_of(const btRigidBody *body) {
    return static_cast<PhysicObject *>(body->getUserPointer())->rigidbody;
}

int32_t RigidBodyGetActivationState(const RigidBody *rigidbody) {
    const btRigidBody *body = get_body(rigidbody);
    return body ? body->getActivationState() : int32_t(kDeactivated);
}

void RigidBodyActivate(RigidBody *rigidbody, bool force) { sleep_end(get_body(rigidbody), force); }

void RigidBodySetActivationState(RigidBody *rigidbody, ActivationState state) {
    if (btRigidBody *body = get_body(rigidbody)) body->setActivationState(state);
}

void RigidBodyClearForces(RigidBody *rigidbody) {
    btRigidBody *body = get_body(rigidbody);
    if (!body) return;
    body->clearForces();
    body->setDeactivationTime(0);
}

void RigidBodyClearVelocities(RigidBody *rigidbody) {
    btRigidBody *body = get_body(rigidbody);
    if (!body) return;
    body->setLinearVelocity({0, 0, 0});
    body->setAngularVelocity({0, 0, 0});
    body->setDeactivationTime(0);
}

template <class Push> static void push(RigidBody *rigidbody, Push push) {
    btRigidBody *body = get_body(rigidbody);
    if (!body) return;
    push(body);
    sleep_disturb(body);
}

void RigidBodyApplyCentralForce(RigidBody *rigidbody, vec3 force) {
    physicobject_renew_forces(rigidbody->physicobject);
    push(rigidbody, [&](btRigidBody *body) { body->applyCentralForce(BulletVector(force)); });
}

void RigidBodySetTorque(RigidBody *rigidbody, vec3 torque) {
    physicobject_renew_forces(rigidbody->physicobject);
    push(rigidbody, [&](btRigidBody *body) { body->applyTorque(BulletVector(torque)); });
}

void RigidBodyApplyForce(RigidBody *rigidbody, vec3 force, vec3 place) {
    physicobject_renew_forces(rigidbody->physicobject);
    push(rigidbody, [&](btRigidBody *body) { body->applyForce(BulletVector(force), BulletVector(place)); });
}

void RigidBodyApplyImpulse(RigidBody *rigidbody, vec3 impulse, vec3 place) {
    push(rigidbody,
         [&](btRigidBody *body) { body->applyImpulse(BulletVector(impulse), BulletVector(place)); });
}

void RigidBodyApplyTorqueImpulse(RigidBody *rigidbody, vec3 torque) {
    push(rigidbody, [&](btRigidBody *body) { body->applyTorqueImpulse(BulletVector(torque)); });
}

void RigidBodyApplyCentralImpulse(RigidBody *rigidbody, vec3 impulse) {
    push(rigidbody, [&](btRigidBody *body) { body->applyCentralImpulse(BulletVector(impulse)); });
}

void RigidBodySetLinearVelocity(RigidBody *rigidbody, vec3 velocity) {
    push(rigidbody, [&](btRigidBody *body) { body->setLinearVelocity(BulletVector(velocity)); });
}

void RigidBodySetAngularVelocity(RigidBody *rigidbody, vec3 velocity) {
    push(rigidbody, [&](btRigidBody *body) { body->setAngularVelocity(BulletVector(velocity)); });
}

RigidConstraint *RigidBodyAddConstraint(RigidBody *rigidbody, const char *text, int32_t type) {
    static constexpr uint16_t kMost = UINT16_MAX - 1;
    if (rigidbody->constraints.count >= kMost) return nullptr;
    RigidConstraint *constraint = RigidConstraintNew(rigidbody, text, type);
    ListAdd(&rigidbody->constraints, constraint);
    return constraint;
}

bool RigidBodyRemoveConstraint(RigidBody *rigidbody, RigidConstraint *constraint) {
    return ListFree(&rigidbody->constraints, constraint, RigidConstraintFree);
}

int32_t RigidBodyGetNumConstraintLinks(const RigidBody *rigidbody) {
    if (!get_body(rigidbody)) return -1;
    int32_t count = 0;
    for (const RigidConstraint *constraint : rigidbody->constraints) count += constraint->is_simulated;
    for (const PhysicUser *user : rigidbody->physicobject->users) {
        const RigidConstraint *constraint = RigidConstraintOf(*user);
        count += constraint && constraint->is_simulated;
    }
    return count;
}
