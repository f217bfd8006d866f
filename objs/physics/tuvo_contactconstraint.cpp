// Constraints between what touches: they hold bodies together as they lie, until they break.
#include "objs/base/tuvo_profiler.h"
#include "objs/object/tuvo_object.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_rigidkind.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_world.h"

#include <cfloat>

struct Touch {
    btRigidBody *bodies[2];
    btVector3 point;
};

static PhysicObject *owner_of(const btRigidBody *body) {
    return static_cast<PhysicObject *>(body->getUserPointer());
}

// The last one at which they touch, or are in each other at least as deep as at those before.
static const btManifoldPoint *find_point(const btPersistentManifold &manifold) {
    const btManifoldPoint *found = nullptr;
    float nearest = FLT_EPSILON;
    for (int i = 0; i < manifold.getNumContacts(); ++i) {
        const btManifoldPoint &point = manifold.getContactPoint(i);
        if (point.getDistance() >= nearest) continue;
        found = &point;
        nearest = std::abs(point.getDistance());
    }
    return found;
}

// Null for the second object stands for any. The same one twice has several bodies.
static bool is_between(const Touch &touch, const Object *object_a, const Object *object_b) {
    const Object *first = owner_of(touch.bodies[0])->object, *second = owner_of(touch.bodies[1])->object;
    return (first == object_a && (!object_b || second == object_b)) ||
           (second == object_a && (!object_b || first == object_b));
}

static bool may_join(const Touch &touch, bool with_static) {
    const PhysicObject *first = owner_of(touch.bodies[0]), *second = owner_of(touch.bodies[1]);
    return PhysicLayersMeet(first->collisionlayer_mask, first->collisionlayer_filter,
                            second->collisionlayer_mask, second->collisionlayer_filter) &&
           (with_static ||
            !(touch.bodies[0]->isStaticOrKinematicObject() || touch.bodies[1]->isStaticOrKinematicObject()));
}

static std::vector<Touch> find_touches(btDispatcher &dispatcher) {
    std::vector<Touch> touches;
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold &manifold = *dispatcher.getManifoldByIndexInternal(i);
        // Bullet only hands them out as constants.
        auto *first = const_cast<btRigidBody *>(btRigidBody::upcast(manifold.getBody0()));
        auto *second = const_cast<btRigidBody *>(btRigidBody::upcast(manifold.getBody1()));
        const btManifoldPoint *point = first && second ? find_point(manifold) : nullptr;
        if (point) touches.push_back({{first, second}, point->m_positionWorldOnA});
    }
    return touches;
}

static bool join(World *world, const Touch &touch, bool fixed, float breaking_threshold, bool is_glue) {
    RigidBody *first = owner_of(touch.bodies[0])->rigidbody, *second = owner_of(touch.bodies[1])->rigidbody;
    RigidConstraint *constraint = RigidBodyAddConstraint(first, "", fixed ? kFixed : kGeneric);
    if (!constraint) return false;
    if (!fixed) {
        auto *generic = static_cast<GenericConstraint *>(constraint);
        generic->linear_lower_limit = generic->linear_upper_limit = {};
        generic->angular_lower_limit = generic->angular_upper_limit = {};
    }
    constraint->collision_between_bodies = false;
    constraint->draw_size = 0.1f;
    constraint->is_glue = is_glue;
    constraint->breaking_impulse_threshold =
        breaking_threshold * (1 / touch.bodies[0]->getInvMass() + 1 / touch.bodies[1]->getInvMass());
    RigidConstraintSetRigidBodyB(constraint, second);
    btTransform place(btMatrix3x3::getIdentity(), touch.point);
    constraint_take_frame(touch.bodies[0]->getWorldTransform().inverse() * place, &constraint->pivotA,
                          &constraint->rotationA);
    constraint_take_frame(touch.bodies[1]->getWorldTransform().inverse() * place, &constraint->pivotB,
                          &constraint->rotationB);
    RigidConstraintBuild(constraint);
    return WorldAddRigidConstraint(world, constraint);
}

static int32_t join_all(World *world, const Object *object_a, const Object *object_b, bool fixed,
                        float breaking_threshold, bool with_static, bool is_glue) {
    int32_t count = 0;
    // Bullet drops the contacts of those that are joined, so all are looked up before.
    for (const Touch &touch : find_touches(world->bullet->dispatcher)) {
        if (is_between(touch, object_a, object_b) && may_join(touch, with_static) &&
            touch.bodies[0]->checkCollideWithOverride(touch.bodies[1]))
            count += join(world, touch, fixed, breaking_threshold, is_glue);
    }
    return count;
}

int32_t WorldGenerateConstraintsFromContacts(World *world, const Object *object_a, const Object *object_b,
                                             bool fixed, float breaking_threshold, float influence,
                                             bool with_static) {
    if (!object_a || !object_a->physicobject) return -1;
    ProfilerZone zone("btGenerateConstraintsFromContacts");
    if (SoftBody *softbody = object_a->physicobject->softbody)
        return SoftBodyAnchorContacts(softbody, object_b, influence, with_static);
    return join_all(world, object_a, object_b, fixed, breaking_threshold, with_static, false);
}

static btCollisionObject *body_of(const btBroadphaseProxy *proxy) {
    return static_cast<btCollisionObject *>(proxy->m_clientObject);
}

static bool is_piece_of(const btCollisionObject *body, const Object *object) {
    return btRigidBody::upcast(body) && static_cast<PhysicObject *>(body->getUserPointer())->object == object;
}

void WorldTouchPieces(World *world, const Object *object) {
    ProfilerZone zone("WorldTouchPieces");
    DynamicsWorld &dynamics = world->bullet->dynamics;
    const btCollisionObjectArray &bodies = dynamics.getCollisionObjectArray();
    // Once they are updated, their boxes reach as far as contacts do.
    for (int i = 0; i < bodies.size(); ++i) {
        if (is_piece_of(bodies[i], object)) dynamics.updateSingleAabb(bodies[i]);
    }
    btBroadphasePairArray &pairs = dynamics.getPairCache()->getOverlappingPairArray();
    for (int i = 0; i < pairs.size(); ++i) {
        Touch touch = {{btRigidBody::upcast(body_of(pairs[i].m_pProxy0)),
                        btRigidBody::upcast(body_of(pairs[i].m_pProxy1))},
                       {}};
        if (!touch.bodies[0] || !touch.bodies[1]) continue;
        bool is_its = is_piece_of(touch.bodies[0], object) || is_piece_of(touch.bodies[1], object);
        if (is_its && may_join(touch, false))
            sleep_look(&pairs[i], &world->bullet->dispatcher, dynamics.getDispatchInfo());
    }
}

void WorldGluePieces(World *world, const Object *object_a, const Object *object_b, bool fixed,
                     float breaking_threshold) {
    join_all(world, object_a, object_b, fixed, breaking_threshold, false, true);
}
