#include "objs/physics/tuvo_softsolver.h"

#include "objs/base/tuvo_scope.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_softshape.h"

#include <BulletSoftBody/btSoftBodyInternals.h>

template <class Visit> static void each_shape(const SoftSolver &solver, Visit visit) {
    for (int i = 0; solver.softbodies && i < solver.softbodies->size(); ++i)
        visit(static_cast<SoftShape *>((*solver.softbodies)[i]));
}

void SoftSolver::prepare_contacts() {
    each_shape(*this, [](SoftShape *shape) { SoftBodyPrepareContacts(shape->softbody); });
}

static bool is_free(const btCollisionObject *object) {
    return btRigidBody::upcast(object) && !object->isStaticOrKinematicObject();
}

// What lies on it would sink in if it slept.
static bool carries_something(const SoftShape &shape) {
    for (int i = 0; i < shape.m_rcontacts.size(); ++i) {
        if (is_free(shape.m_rcontacts[i].m_cti.m_colObj)) return true;
    }
    return SoftBodyIsTied(*shape.softbody);
}

static void fall_asleep(SoftShape *shape) {
    shape->setActivationState(ISLAND_SLEEPING);
    for (int i = 0; i < shape->m_nodes.size(); ++i) {
        shape->m_nodes[i].m_v.setZero();
        shape->m_nodes[i].m_f.setZero();
    }
}

// Its slow moments add up.
static void update_sleep(SoftShape *shape, float dt) {
    int state = shape->getActivationState();
    if (state == ISLAND_SLEEPING || state == DISABLE_DEACTIVATION) return;
    float speed = VecMagnitude(*SoftBodyGetVelocity(shape->softbody, -1));
    if (speed && speed < shape->m_sleepingThreshold)
        shape->setDeactivationTime(shape->getDeactivationTime() + dt);
    if (gDisableDeactivation || !gDeactivationTime || carries_something(*shape)) return;
    bool is_over = state == ACTIVE_TAG && shape->getDeactivationTime() > gDeactivationTime;
    if (is_over || state == WANTS_DEACTIVATION) fall_asleep(shape);
}

// Pressure is shared out over the volume, of which a flat body has none.
static bool is_flat(const SoftShape &shape) {
    return shape.m_cfg.kPR && std::fabs(shape.getVolume()) < 1e-6f;
}

void SoftSolver::predictMotion(btScalar dt) {
    each_shape(*this, [&](SoftShape *shape) {
        update_sleep(shape, dt);
        shape->m_sst.sdt = dt; // also those at rest meet others
        shape->m_sst.isdt = 1 / dt;
        shape->m_rcontacts.resizeNoInitialize(0);
        shape->m_scontacts.resizeNoInitialize(0);
        if (!shape->isActive()) return;
        SoftShapeRefresh(shape);
        btVector3 *world_gravity = &shape->m_worldInfo->m_gravity;
        Holding gravity(world_gravity, shape->gravity.isZero() ? *world_gravity : shape->gravity);
        Holding pressure(&shape->m_cfg.kPR, is_flat(*shape) ? 0 : shape->m_cfg.kPR);
        shape->btSoftBody::predictMotion(dt);
    });
}

void SoftSolver::solveConstraints(btScalar) {
    each_shape(*this, [](SoftShape *shape) {
        if (!shape->isActive()) return;
        SoftBodyHoldAnchors(shape->softbody);
        SoftShapeRefresh(shape);
        shape->btSoftBody::solveConstraints();
    });
}

void SoftSolver::updateSoftBodies() {
    each_shape(*this, [](SoftShape *shape) {
        if (!shape->isActive()) return;
        static constexpr int kBetweenClusters =
            btSoftBody::fCollision::CL_SS | btSoftBody::fCollision::CL_SELF;
        if ((shape->m_cfg.collisions & kBetweenClusters) == kBetweenClusters) {
            btSoftColliders::CollideCL_SS collider; // Bullet's own handler takes the two flags for none
            collider.ProcessSoftSoft(shape, shape);
        }
        shape->integrateMotion();
    });
}

static void wake(btSoftBody *softbody, const btCollisionObject *other) {
    const btRigidBody *body = btRigidBody::upcast(other);
    bool moves =
        body && other->isActive() &&
        (is_free(other) || !body->getLinearVelocity().isZero() || !body->getAngularVelocity().isZero());
    if (moves && !softbody->isActive()) softbody->activate();
}

void SoftSolver::processCollision(btSoftBody *softbody, const btCollisionObjectWrapper *other) {
    int contacts = softbody->m_rcontacts.size(), joints = softbody->m_joints.size();
    softbody->defaultCollisionHandler(other);
    if (softbody->m_rcontacts.size() > contacts || softbody->m_joints.size() > joints)
        wake(softbody, other->getCollisionObject());
}

void SoftSolver::processCollision(btSoftBody *softbody, btSoftBody *other) {
    auto ignores = [](const btSoftBody &body, const btSoftBody *met) {
        return body.m_collisionDisabledObjects.findLinearSearch(met) < body.m_collisionDisabledObjects.size();
    };
    if (ignores(*softbody, other) || ignores(*other, softbody)) return;
    static constexpr int kOwn = btSoftBody::fCollision::CL_SELF;
    Holding flags(&softbody->m_cfg.collisions, softbody->m_cfg.collisions & ~kOwn);
    softbody->defaultCollisionHandler(other);
}
