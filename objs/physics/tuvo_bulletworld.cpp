#include "objs/physics/tuvo_bulletworld.h"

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
}

void DynamicsWorld::performDiscreteCollisionDetection() {
    btSoftRigidDynamicsWorld::performDiscreteCollisionDetection();
    WorldTellMeetings(&meetings);
}

template <class Items, class Leaves> static void remove_where(Items *items, Leaves leaves) {
    for (int i = items->size(); i-- > 0;) {
        if (!leaves((*items)[i])) continue;
        items->swap(i, items->size() - 1);
        items->pop_back();
    }
}

void DynamicsWorld::forget(const btCollisionObject *object) {
    remove_where(&m_predictiveManifolds, [&](btPersistentManifold *manifold) {
        if (manifold->getBody0() != object && manifold->getBody1() != object) return false;
        m_dispatcher1->releaseManifold(manifold);
        return true;
    });
    btSoftBodyArray &softbodies = getSoftBodyArray();
    for (int i = 0; i < softbodies.size(); ++i) forget_softly(softbodies[i], object);
}

void DynamicsWorld::forget_softly(btSoftBody *softbody, const btCollisionObject *object) {
    remove_where(&softbody->m_rcontacts,
                 [&](const btSoftBody::RContact &contact) { return contact.m_cti.m_colObj == object; });
    // These name nodes and faces, of whichever soft body.
    if (btSoftBody::upcast(object)) softbody->m_scontacts.resize(0);
    remove_where(&softbody->m_joints, [&](btSoftBody::Joint *joint) {
        if (joint->Type() != btSoftBody::Joint::eType::Contact) return false;
        if (joint->m_bodies[0].m_collisionObject != object && joint->m_bodies[1].m_collisionObject != object)
            return false;
        btAlignedFree(joint);
        return true;
    });
}

void DynamicsWorld::detect_all() {
    std::vector<int> states;
    for (int i = 0; i < m_collisionObjects.size(); ++i) {
        states.push_back(m_collisionObjects[i]->getActivationState());
        m_collisionObjects[i]->setActivationState(ACTIVE_TAG);
    }
    btSoftRigidDynamicsWorld::performDiscreteCollisionDetection();
    for (size_t i = 0; i < states.size(); ++i) m_collisionObjects[int(i)]->forceActivationState(states[i]);
    WorldTellMeetings(&meetings);
}

void DynamicsWorld::wake_neighbours(const btCollisionObject *object) {
    for (int i = m_dispatcher1->getNumManifolds(); i-- > 0;) {
        const btPersistentManifold *manifold = m_dispatcher1->getManifoldByIndexInternal(i);
        if (manifold->getBody0() == object) manifold->getBody1()->activate();
        if (manifold->getBody1() == object) manifold->getBody0()->activate();
    }
}
