#include "objs/physics/tuvo_worldray.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/debug/tuvo_dbgdraw.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_world.h"

#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>

static void add_hit(WorldRay *ray, const btVector3 &point, const btVector3 &normal, float fraction,
                    const btCollisionObject *object) {
    if (ray->hit_count == std::size(ray->hits)) return;
    ray->hits[ray->hit_count++] = {BulletToVec3(point), VecNormalize(BulletToVec3(normal)), fraction,
                                   static_cast<PhysicObject *>(object->getUserPointer())};
}

template <class Results> static Results cast(const btCollisionWorld &world, WorldRay *ray) {
    btVector3 from = BulletVector(ray->ray_from), to = BulletVector(ray->ray_to);
    Results results(from, to);
    results.m_collisionFilterGroup = uint16_t(ray->collisionlayer_mask);
    results.m_collisionFilterMask = uint16_t(ray->collisionlayer_filter);
    using Flags = btTriangleRaycastCallback;
    results.m_flags = Flags::kF_KeepUnflippedNormal | Flags::kF_UseGjkConvexCastRaytest;
    if (ray->cull_face) results.m_flags |= btTriangleRaycastCallback::kF_FilterBackfaces;
    if (ray->ray_from != ray->ray_to) world.rayTest(from, to, results);
    ray->hit_count = 0;
    return results;
}

static void cast_all(const btCollisionWorld &world, WorldRay *ray) {
    auto results = cast<btCollisionWorld::AllHitsRayResultCallback>(world, ray);
    for (int i = 0; i < results.m_collisionObjects.size(); ++i) {
        add_hit(ray, results.m_hitPointWorld[i], results.m_hitNormalWorld[i], results.m_hitFractions[i],
                results.m_collisionObjects[i]);
    }
}

static void cast_single(const btCollisionWorld &world, WorldRay *ray) {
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
    explicit RayAction(void (*how)(const btCollisionWorld &, WorldRay *)) : cast(how) {
        ray.query_available = true;
    }
    ~RayAction() override { LvmInvalidate(&ray); }
    void updateAction(btCollisionWorld *world, btScalar) override {
        if (!std::exchange(ray.query_available, true)) cast(*world, &ray);
    }
    void debugDraw(btIDebugDraw *) override {
        if (!dbg_state || cast != cast_single) return;
        DbgDrawPoint(ray.ray_from, dbg_action_paths);
        DbgDrawPoint(ray.ray_to, dbg_action_paths);
        DbgDrawLine(ray.ray_from, ray.ray_to, dbg_action_paths);
    }

    void (*cast)(const btCollisionWorld &, WorldRay *);
    WorldRay ray;
};

static WorldRay *add_ray(World *world, void (*how)(const btCollisionWorld &, WorldRay *)) {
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
