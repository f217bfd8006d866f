// Constraints between what touches: they hold bodies together as they lie, until they break.
#include "objs/base/tuvo_profiler.h"
#include "objs/object/tuvo_object.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_constraintkind.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_softshape.h"
#include "objs/physics/tuvo_world.h"

#include <algorithm>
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

static bool may_join(const PhysicObject &first, const btRigidBody *body, bool with_static) {
    const PhysicObject &second = *owner_of(body);
    return PhysicLayersMeet(first.collisionlayer_mask, first.collisionlayer_filter,
                            second.collisionlayer_mask, second.collisionlayer_filter) &&
           (with_static || !body->isStaticOrKinematicObject());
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

static bool join(World *world, const Touch &touch, bool fixed, float breaking_threshold) {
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
                        float breaking_threshold, bool with_static) {
    int32_t count = 0;
    // Bullet drops the contacts of those that are joined, so all are looked up before.
    for (const Touch &touch : find_touches(world->bullet->dispatcher)) {
        auto [first, second] = touch.bodies;
        if (is_between(touch, object_a, object_b) && may_join(*owner_of(first), second, with_static) &&
            may_join(*owner_of(second), first, with_static) && first->checkCollideWithOverride(second))
            count += join(world, touch, fixed, breaking_threshold);
    }
    return count;
}

static bool is_anchored(const SoftBody &softbody, int32_t node) {
    return std::ranges::any_of(softbody.constraints, [&](const SoftConstraint *constraint) {
        return constraint->data.type == kAnchor &&
               static_cast<const AnchorConstraint *>(constraint)->node == node;
    });
}

static bool anchor_node(SoftBody *softbody, int32_t node, const btRigidBody *body, float influence) {
    auto *anchor = static_cast<AnchorConstraint *>(SoftBodyAddConstraint(softbody, "", kAnchor));
    if (!anchor) return false;
    const btVector3 &place = SoftBodyGetShape(softbody)->m_nodes[node].m_x;
    AnchorConstraintSetRigidBodyB(anchor, owner_of(body)->rigidbody);
    anchor->pivotA =
        Vec3MulMat4(BulletToVec3(place), mat4_inverse(softbody->physicobject->object->model_matrix));
    anchor->pivotB = BulletToVec3(body->getWorldTransform().inverse() * place);
    anchor->influence = influence;
    SoftConstraintBuild(anchor);
    return true;
}

static int32_t anchor_all(SoftBody *softbody, const Object *object_b, float influence, bool with_static) {
    const SoftShape *shape = SoftBodyGetShape(softbody);
    int32_t count = 0;
    for (int i = 0; shape && i < shape->m_rcontacts.size(); ++i) {
        const btSoftBody::RContact &contact = shape->m_rcontacts[i];
        const btRigidBody *body = btRigidBody::upcast(contact.m_cti.m_colObj);
        int32_t node = int32_t(contact.m_node - &shape->m_nodes[0]);
        if (body && (!object_b || owner_of(body)->object == object_b) &&
            may_join(*softbody->physicobject, body, with_static) && !is_anchored(*softbody, node))
            count += anchor_node(softbody, node, body, influence);
    }
    return count;
}

int32_t WorldGenerateConstraintsFromContacts(World *world, const Object *object_a, const Object *object_b,
                                             bool fixed, float breaking_threshold, float influence,
                                             bool with_static) {
    if (!object_a || !object_a->physicobject) return -1;
    ProfilerZone zone("btGenerateConstraintsFromContacts");
    if (SoftBody *softbody = object_a->physicobject->softbody)
        return anchor_all(softbody, object_b, influence, with_static);
    return join_all(world, object_a, object_b, fixed, breaking_threshold, with_static);
}
