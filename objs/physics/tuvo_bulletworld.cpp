#include "objs/physics/tuvo_bulletworld.h"

#include "objs/base/tuvo_utils.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_softshape.h"

#include <BulletCollision/Gimpact/btGImpactCollisionAlgorithm.h>
#include <vector>

static btDefaultCollisionConstructionInfo pool_sizes() {
    btDefaultCollisionConstructionInfo info;
    info.m_defaultMaxPersistentManifoldPoolSize = 32768;
    info.m_defaultMaxCollisionAlgorithmPoolSize = 128;
    return info;
}

BulletWorld::BulletWorld()
    : configuration(pool_sizes()), dispatcher(&configuration),
      dynamics(&dispatcher, &broadphase, &solver, &configuration, &softbody_solver) {
    configuration.setConvexConvexMultipointIterations(3, 3);
    btGImpactCollisionAlgorithm::registerAlgorithm(&dispatcher);
    WorldListen(&dispatcher, &dynamics.meetings);
    dynamics.setLatencyMotionStateInterpolation(false); // else poses are a step late
    dynamics.setForceUpdateAllAabbs(false);             // only of those that are awake
    dynamics.softbody_solver = &softbody_solver;
    softbody_solver.softbodies = &dynamics.getSoftBodyArray();
}

// The longer an update takes, the more time the next one has to make up for. One that has taken long, and
// more than half of the time that it has made up for, lets go of the rest: so the next is shorter.
void DynamicsWorld::internalSingleStepSimulation(btScalar step) {
    static constexpr float kLong = 0.1f; // in seconds
    float taken = float(utils_microseconds() - update.start) * 1e-6f;
    if (!update.has_limit && taken > MathMax(kLong, update.made_up / 2)) return;
    update.made_up += step;
    btSoftRigidDynamicsWorld::internalSingleStepSimulation(step);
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
}

void DynamicsWorld::performDiscreteCollisionDetection() {
    look_for_contacts();
    WorldTellMeetings(&meetings);
}

void DynamicsWorld::forget(const btCollisionObject *object) {
    bullet_remove_if(&m_predictiveManifolds, [&](btPersistentManifold *manifold) {
        if (manifold->getBody0() != object && manifold->getBody1() != object) return false;
        m_dispatcher1->releaseManifold(manifold);
        return true;
    });
    SoftShapesForget(object);
}

void DynamicsWorld::detect_all() {
    std::vector<int> states;
    for (int i = 0; i < m_collisionObjects.size(); ++i) {
        states.push_back(m_collisionObjects[i]->getActivationState());
        m_collisionObjects[i]->setActivationState(ACTIVE_TAG);
    }
    look_for_contacts();
    for (size_t i = 0; i < states.size(); ++i) m_collisionObjects[int(i)]->forceActivationState(states[i]);
    WorldTellMeetings(&meetings);
}

void DynamicsWorld::wake_neighbours(const btCollisionObject *object) {
    SoftShapesWake(object);
    for (int i = m_dispatcher1->getNumManifolds(); i-- > 0;) {
        const btPersistentManifold *manifold = m_dispatcher1->getManifoldByIndexInternal(i);
        if (manifold->getBody0() == object) manifold->getBody1()->activate();
        if (manifold->getBody1() == object) manifold->getBody0()->activate();
    }
}

void DynamicsWorld::wake_touching(btCollisionObject *object) {
    struct Waker : ContactResultCallback {
        bool needsCollision(btBroadphaseProxy *proxy) const override {
            const auto *other = static_cast<const btCollisionObject *>(proxy->m_clientObject);
            return !other->isActive() && !other->isStaticObject() && btRigidBody::upcast(other) &&
                   ContactResultCallback::needsCollision(proxy);
        }
        btScalar addSingleResult(btManifoldPoint &, const btCollisionObjectWrapper *part0, int, int,
                                 const btCollisionObjectWrapper *part1, int, int) override {
            for (const btCollisionObjectWrapper *part : {part0, part1}) {
                if (part->getCollisionObject() != own) part->getCollisionObject()->activate();
            }
            return 0;
        }
        const btCollisionObject *own;
    } waker;
    waker.own = object;
    waker.m_collisionFilterGroup = object->getBroadphaseHandle()->m_collisionFilterGroup;
    waker.m_collisionFilterMask = object->getBroadphaseHandle()->m_collisionFilterMask;
    contactTest(object, waker);
    SoftShapesWake(object);
}
