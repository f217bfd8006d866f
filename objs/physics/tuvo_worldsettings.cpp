#include "objs/physics/tuvo_worldsettings.h"

#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_collider.h"

extern bool gContactCalcArea3Points; // Bullet's, which it declares nowhere

int32_t physic_traversal_mode = btQuantizedBvh::TRAVERSAL_STACKLESS_CACHE_FRIENDLY;

void WorldApplySettings(World *world) {
    gDeactivationTime = world->deactivation_time;
    gContactBreakingThreshold = world->contact_breaking_threshold;
    BulletWorld &bullet = *world->bullet;
    bullet.dispatcher.setDispatcherFlags(
        world->relative_contact_breaking_threshold
            ? btCollisionDispatcher::CD_USE_RELATIVE_CONTACT_BREAKING_THRESHOLD
            : 0);
    bullet.softbody_solver.setNumberOfPositionIterations(world->position_iterations);
    bullet.softbody_solver.setNumberOfVelocityIterations(world->velocity_iterations);

    btContactSolverInfo &solver = bullet.dynamics.getSolverInfo();
    solver.m_tau = world->tau;
    solver.m_damping = world->damping;
    solver.m_friction = world->friction;
    solver.m_restitution = world->restitution;
    solver.m_numIterations = world->iterations;
    solver.m_globalCfm = world->cfm;
    solver.m_erp = world->erp;
    solver.m_linearSlop = world->linear_slop;
    solver.m_warmstartingFactor = world->warmstart_factor;
    solver.m_restingContactRestitutionThreshold = world->resting_contact_restitution_frames;
    solver.m_minimumSolverBatchSize = world->min_batch_size;
    solver.m_solverMode = world->solver_mode & ~kUse3PointsArea;
    solver.m_splitImpulse = world->split_impulse;
    solver.m_splitImpulsePenetrationThreshold = world->split_impulse_penetration_threshold;
    solver.m_erp2 = world->split_impulse_erp;

    btSoftBodyWorldInfo &info = WorldGetSoftInfo();
    info.m_gravity = BulletVector(world->gravity);
    info.air_density = world->air_density;
    info.water_density = world->water_density;
    info.water_offset = world->water_offset;
    info.water_normal = BulletVector(world->water_normal);
}

void WorldStartSettings(World *world) {
    static bool is_first = true;
    if (std::exchange(is_first, false)) gContactCalcArea3Points = false;
    world->deactivation_time = gDeactivationTime;
    world->contact_breaking_threshold = gContactBreakingThreshold;
    WorldApplySettings(world);
    WorldSetGravity(world, world->gravity);
}

// Bullet would leave those that sleep their old gravity, and asleep.
void WorldSetGravity(World *world, vec3 gravity) {
    world->gravity = gravity;
    WorldApplySettings(world);
    DynamicsWorld &dynamics = world->bullet->dynamics;
    dynamics.setGravity(BulletVector(gravity));
    btAlignedObjectArray<btRigidBody *> &bodies = dynamics.getNonStaticRigidBodies();
    for (int i = 0; i < bodies.size(); ++i) {
        if (bodies[i]->getFlags() & BT_DISABLE_WORLD_GRAVITY) continue;
        if (bodies[i]->getGravity() != BulletVector(gravity)) sleep_disturb(bodies[i]);
        bodies[i]->setGravity(BulletVector(gravity));
    }
}

void WorldSetSolverMode(World *world, int32_t mode) {
    world->solver_mode = mode;
    gContactCalcArea3Points = mode & kUse3PointsArea;
    WorldApplySettings(world);
}

void WorldSetTraversalMode(World *world, int32_t mode) {
    world->traversal_mode = physic_traversal_mode = mode;
    const btCollisionObjectArray &objects = world->bullet->dynamics.getCollisionObjectArray();
    for (int i = 0; i < objects.size(); ++i) {
        for (Collider *collider : static_cast<PhysicObject *>(objects[i]->getUserPointer())->colliders)
            ColliderSetTraversalMode(collider);
    }
}

void WorldSetContinuous(World *world, bool on) {
    world->continuous = on;
    world->bullet->dynamics.getDispatchInfo().m_useContinuous = on;
}
