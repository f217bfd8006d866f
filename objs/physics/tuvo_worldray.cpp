#include "objs/physics/tuvo_worldray.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/debug/tuvo_dbgdraw.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_world.h"

#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>
#include <LinearMath/btAabbUtil2.h>
#include <algorithm>

uint8_t WorldRayCountHits(WorldRay *ray) {
    auto is_gone = [](const WorldRayHit &hit) { return !hit.physicobject; };
    ray->hit_count = uint8_t(std::remove_if(ray->hits, ray->hits + ray->hit_count, is_gone) - ray->hits);
    return ray->hit_count;
}

static void add_hit(WorldRay *ray, const btVector3 &point, const btVector3 &normal, float fraction,
                    const btCollisionObject *object) {
    if (ray->hit_count == std::size(ray->hits)) return;
    ray->hits[ray->hit_count++] = {BulletToVec3(point), VecNormalize(BulletToVec3(normal)), fraction,
                                   static_cast<PhysicObject *>(object->getUserPointer())};
}

// Takes a ray through the World as Bullet does, but meets boxes where they are: Bullet rounds their edges by
// the margin.
struct RayPass : btBroadphaseRayCallback {
    RayPass(const btVector3 &from, const btVector3 &to, btCollisionWorld::RayResultCallback *hits)
        : start(btMatrix3x3::getIdentity(), from), end(btMatrix3x3::getIdentity(), to), results(hits) {
        btVector3 direction = (to - from).normalized();
        for (int axis = 0; axis < 3; ++axis) {
            m_rayDirectionInverse[axis] = direction[axis] == 0 ? 1e30f : 1 / direction[axis];
            m_signs[axis] = m_rayDirectionInverse[axis] < 0;
        }
        m_lambda_max = direction.dot(to - from);
    }

    bool process(const btBroadphaseProxy *proxy) override {
        auto *object = static_cast<btCollisionObject *>(proxy->m_clientObject);
        if (results->needsCollision(object->getBroadphaseHandle()))
            meet(object, object->getCollisionShape(), object->getWorldTransform());
        return true;
    }

    void meet(btCollisionObject *object, const btCollisionShape *shape, const btTransform &place) {
        if (shape->isCompound()) {
            const auto *compound = static_cast<const btCompoundShape *>(shape);
            for (int i = 0; i < compound->getNumChildShapes(); ++i)
                meet(object, compound->getChildShape(i), place * compound->getChildTransform(i));
        } else if (shape->getShapeType() == BOX_SHAPE_PROXYTYPE) {
            meet_box(object, static_cast<const btBoxShape *>(shape)->getHalfExtentsWithMargin(), place);
        } else {
            static constexpr uint32_t kExact = btTriangleRaycastCallback::kF_UseGjkConvexCastRaytest;
            static constexpr float kThinnest = 0.001f; // the exact way doesn't see what has no margin
            results->m_flags &= ~kExact;
            if (shape->getMargin() >= kThinnest) results->m_flags |= kExact;
            btSoftRigidDynamicsWorld::rayTestSingle(start, end, object, shape, place, *results);
        }
    }

    void meet_box(const btCollisionObject *object, const btVector3 &half, const btTransform &place) {
        btScalar fraction = results->m_closestHitFraction;
        btVector3 inwards(0, 0, 0); // and zero for a ray that starts inside, which doesn't meet it
        btVector3 from = place.invXform(start.getOrigin()), to = place.invXform(end.getOrigin());
        if (!btRayAabb(from, to, -half, half, fraction, inwards) || inwards.isZero()) return;
        btCollisionWorld::LocalRayResult hit(object, nullptr, place.getBasis() * -inwards, fraction);
        results->addSingleResult(hit, true);
    }

    btTransform start, end;
    btCollisionWorld::RayResultCallback *results;
};

template <class Results> static Results cast(DynamicsWorld &world, WorldRay *ray) {
    btVector3 from = BulletVector(ray->ray_from), to = BulletVector(ray->ray_to);
    Results results(from, to);
    results.m_collisionFilterGroup = uint16_t(ray->collisionlayer_mask);
    results.m_collisionFilterMask = uint16_t(ray->collisionlayer_filter);
    results.m_flags = btTriangleRaycastCallback::kF_KeepUnflippedNormal;
    if (ray->cull_face) results.m_flags |= btTriangleRaycastCallback::kF_FilterBackfaces;
    if (ray->ray_from != ray->ray_to) {
        RayPass pass(from, to, &results);
        world.getBroadphase()->rayTest(from, to, pass);
    }
    ray->hit_count = 0;
    return results;
}

static void cast_all(DynamicsWorld &world, WorldRay *ray) {
    auto results = cast<btCollisionWorld::AllHitsRayResultCallback>(world, ray);
    for (int i = 0; i < results.m_collisionObjects.size(); ++i) {
        add_hit(ray, results.m_hitPointWorld[i], results.m_hitNormalWorld[i], results.m_hitFractions[i],
                results.m_collisionObjects[i]);
    }
}

static void cast_single(DynamicsWorld &world, WorldRay *ray) {
    auto result = cast<btCollisionWorld::ClosestRayResultCallback>(world, ray);
    if (!result.hasHit()) return;
    add_hit(ray, result.m_hitPointWorld, result.m_hitNormalWorld, result.m_closestHitFraction,
            result.m_collisionObject);
}

WorldRay WorldRaycast(World *world, vec3 from, vec3 to, int32_t mask, int32_t filter, bool cull_face) {
    ProfilerZone zone("WorldRaycast");
    WorldRay ray = {from, to, mask, filter, cull_face};
    cast_all(world->bullet->dynamics, &ray);
    return ray;
}

WorldRay WorldSingleRaycast(World *world, vec3 from, vec3 to, int32_t mask, int32_t filter, bool cull_face) {
    ProfilerZone zone("WorldSingleRaycast");
    WorldRay ray = {from, to, mask, filter, cull_face};
    cast_single(world->bullet->dynamics, &ray);
    return ray;
}

// Bullet calls it in every step.
struct RayAction : btActionInterface {
    explicit RayAction(void (*how)(DynamicsWorld &, WorldRay *)) : cast(how) { ray.query_available = true; }
    ~RayAction() override { LvmInvalidate(&ray); }
    void updateAction(btCollisionWorld *world, btScalar) override {
        if (!std::exchange(ray.query_available, true)) cast(*static_cast<DynamicsWorld *>(world), &ray);
    }
    void debugDraw(btIDebugDraw *) override {
        if (!dbg_state || cast != cast_single) return;
        DbgDrawPoint(ray.ray_from, dbg_action_paths);
        DbgDrawPoint(ray.ray_to, dbg_action_paths);
        DbgDrawLine(ray.ray_from, ray.ray_to, dbg_action_paths);
    }

    void (*cast)(DynamicsWorld &, WorldRay *);
    WorldRay ray;
};

static WorldRay *add_ray(World *world, void (*how)(DynamicsWorld &, WorldRay *)) {
    RayAction *action = new RayAction(how);
    world->bullet->dynamics.addAction(action);
    return &action->ray;
}

WorldRay *WorldAddRaycast(World *world) { return add_ray(world, cast_all); }
WorldRay *WorldAddSingleRaycast(World *world) { return add_ray(world, cast_single); }

// Rays are the only actions.
static void remove(DynamicsWorld *dynamics, btActionInterface *action) {
    dynamics->removeAction(action);
    delete action;
}

WorldRay *WorldRemoveRaycast(World *world, WorldRay *ray) {
    DynamicsWorld *dynamics = &world->bullet->dynamics;
    for (btActionInterface *action : dynamics->actions()) {
        if (&static_cast<RayAction *>(action)->ray != ray) continue;
        remove(dynamics, action);
        return nullptr;
    }
    return ray;
}

void WorldRemoveRaycasts(World *world) {
    DynamicsWorld *dynamics = &world->bullet->dynamics;
    while (!dynamics->actions().empty()) remove(dynamics, dynamics->actions().back());
}
