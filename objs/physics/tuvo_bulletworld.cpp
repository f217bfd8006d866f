#include "objs/physics/tuvo_bulletworld.h"

#include "objs/base/tuvo_scope.h"
#include "objs/base/tuvo_utils.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_softmesh.h"
#include "objs/physics/tuvo_softshape.h"
#include "objs/physics/tuvo_world.h"

#include <BulletCollision/Gimpact/btGImpactCollisionAlgorithm.h>

static btDefaultCollisionConstructionInfo pool_sizes() {
    btDefaultCollisionConstructionInfo info;
    info.m_defaultMaxPersistentManifoldPoolSize = 32768;
    info.m_defaultMaxCollisionAlgorithmPoolSize = 128;
    info.m_customCollisionAlgorithmMaxElementSize = kSoftMeshSize;
    return info;
}

BulletWorld::BulletWorld()
    : configuration(pool_sizes()), dispatcher(&configuration),
      dynamics(&dispatcher, &broadphase, &solver, &configuration, &softbody_solver) {
    configuration.setConvexConvexMultipointIterations(3, 3);
    btGImpactCollisionAlgorithm::registerAlgorithm(&dispatcher);
    SoftMeshRegister(&dispatcher);
    WorldListen(&dispatcher, &dynamics.meetings);
    dynamics.setLatencyMotionStateInterpolation(false); // else poses are a step late
    dynamics.setForceUpdateAllAabbs(false);             // only of those that are awake
    dynamics.softbody_solver = &softbody_solver;
    softbody_solver.softbodies = &dynamics.getSoftBodyArray();
}

uint32_t (*world_watch)() = utils_microseconds;

void DynamicsWorld::saveKinematicState(btScalar span) { movers_set_out(this, span, m_fixedTimeStep); }

// The longer an update takes, the more time the next one has to make up for. One that has taken long, and
// more than half of the time that it has made up for, lets go of the rest: so the next is shorter.
void DynamicsWorld::internalSingleStepSimulation(btScalar step) {
    static constexpr float kLong = 0.1f; // in seconds
    float taken = float(world_watch() - update.start) * 1e-6f;
    if (!update.has_limit && taken > MathMax(kLong, update.made_up / 2)) return;
    update.made_up += step;
    movers_wake_others(movers);
    btSoftRigidDynamicsWorld::internalSingleStepSimulation(step);
    movers_go_on(movers, step);
    if (getSoftBodyArray().size()) stop_lost_bodies();
}

// Soft bodies that Bullet can't solve push with what is no number, which would spread.
void DynamicsWorld::stop_lost_bodies() {
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        btRigidBody *body = m_nonStaticRigidBodies[i];
        if (std::isfinite(body->getLinearVelocity().length2() + body->getAngularVelocity().length2()))
            continue;
        body->setLinearVelocity({0, 0, 0});
        body->setAngularVelocity({0, 0, 0});
    }
}

void DynamicsWorld::predictUnconstraintMotion(btScalar step) {
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        btRigidBody *body = m_nonStaticRigidBodies[i];
        if (!body->isActive() || body->isStaticOrKinematicObject()) continue;
        body->applyDamping(step);
        body->predictIntegratedTransform(step, body->getInterpolationWorldTransform());
    }
    softbody_solver->predictMotion(step);
}

void DynamicsWorld::clearForces() {
    if (!update.made_up) return;
    btSoftRigidDynamicsWorld::clearForces();
    softbody_solver->clear_forces();
}

void DynamicsWorld::look_for_contacts() {
    for (int i = 0; i < getSoftBodyArray().size(); ++i)
        SoftBodyPrepareContacts(static_cast<SoftShape *>(getSoftBodyArray()[i])->softbody);
    btSoftRigidDynamicsWorld::performDiscreteCollisionDetection();
    static constexpr uint32_t kSeldom = 64;
    if (++meetings.pass % kSeldom == 0) WorldGetSoftInfo().m_sparsesdf.GarbageCollect(1); // what nobody uses
}

void DynamicsWorld::performDiscreteCollisionDetection() {
    look_for_contacts();
    WorldTellMeetings(&meetings);
}

void DynamicsWorld::solveConstraints(btContactSolverInfo &info) {
    movers_strike(this);
    btSoftRigidDynamicsWorld::solveConstraints(info);
    for (int i = 0; i < m_constraints.size(); ++i) {
        if (!m_constraints[i]->isEnabled())
            RigidConstraintNoteBreak(
                static_cast<RigidConstraint *>(m_constraints[i]->getUserConstraintPtr()));
    }
}

void DynamicsWorld::forget(const btCollisionObject *object) {
    bullet_remove_if(&m_predictiveManifolds, [&](btPersistentManifold *manifold) {
        if (manifold->getBody0() != object && manifold->getBody1() != object) return false;
        m_dispatcher1->releaseManifold(manifold);
        return true;
    });
    SoftShapesForget(object);
    movers_forget(&movers, object);
}

void DynamicsWorld::detect_all() {
    {
        Holding sleepers(&meetings.with_sleepers, true);
        Holding boxes(&m_forceUpdateAllAabbs, true);
        look_for_contacts();
    }
    WorldTellMeetings(&meetings);
}
