#include "objs/physics/tuvo_softsolver.h"

#include "objs/base/tuvo_scope.h"
#include "objs/physics/tuvo_sleep.h"
#include "objs/physics/tuvo_softcluster.h"
#include "objs/physics/tuvo_softconstraint.h"

#include <BulletSoftBody/btSoftBodyInternals.h>

template <class Visit> static void each_shape(const SoftSolver &solver, Visit visit) {
    for (int i = 0; solver.softbodies && i < solver.softbodies->size(); ++i)
        visit(static_cast<SoftShape *>((*solver.softbodies)[i]));
}

template <class Visit> static void each_node(SoftShape *shape, Visit visit) {
    for (int i = 0; i < shape->m_nodes.size(); ++i) visit(&shape->m_nodes[i]);
}

void SoftSolver::clear_forces() {
    each_shape(*this, [](SoftShape *shape) {
        each_node(shape, [](btSoftBody::Node *node) { (node->*kNodeForce).setZero(); });
    });
}

// Pressure is shared out over the volume, of which a flat body has none.
static bool is_flat(const SoftShape &shape) {
    return shape.m_cfg.kPR && std::fabs(shape.getVolume()) < 1e-6f;
}

// Held ones would go on as they moved when something took hold of them.
static void prepare(btSoftBody::Node *node) {
    if (node->m_im <= 0) node->m_v.setZero();
    node->m_f = node->*kNodeForce;
    node->*kNodeStart = node->m_x;
}

// What Bullet can't solve gives numbers that are none, which would spread: such nodes stay where they were.
static void hold_lost_nodes(SoftShape *shape) {
    bool has_lost = false;
    each_node(shape, [&](btSoftBody::Node *node) {
        if (std::isfinite(node->m_x.length2() + node->m_v.length2())) return;
        node->m_x = node->m_q = node->*kNodeStart;
        node->m_v.setZero();
        has_lost = true;
    });
    if (has_lost) SoftShapeFit(shape);
}

// Other cloths push one that sleeps, too. What Bullet took for its speed would grow with every step.
static void stay(SoftShape *shape) {
    if (!shape->m_scontacts.size()) return;
    each_node(shape, [](btSoftBody::Node *node) { node->m_q = node->m_x; });
    shape->m_scontacts.resizeNoInitialize(0);
}

void SoftSolver::predictMotion(btScalar dt) {
    each_shape(*this, [&](SoftShape *shape) {
        sleep_update_soft(shape, dt);
        shape->m_sst.sdt = dt; // also those at rest meet others
        shape->m_sst.isdt = 1 / dt;
        if (!shape->isActive()) return stay(shape);
        SoftShapeRefresh(shape);
        each_node(shape, prepare);
        btVector3 *world_gravity = &shape->m_worldInfo->m_gravity;
        Holding gravity(world_gravity, shape->gravity.isZero() ? *world_gravity : shape->gravity);
        Holding pressure(&shape->m_cfg.kPR, is_flat(*shape) ? 0 : shape->m_cfg.kPR);
        SoftShapePredict(shape, dt);
        hold_lost_nodes(shape);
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
        hold_lost_nodes(shape);
        shape->integrateMotion();
    });
}

void SoftSolver::processCollision(btSoftBody *softbody, const btCollisionObjectWrapper *other) {
    int contacts = softbody->m_rcontacts.size(), joints = softbody->m_joints.size();
    softbody->defaultCollisionHandler(other);
    if (softbody->m_rcontacts.size() == contacts && softbody->m_joints.size() == joints) return;
    if (!sleep_meet_soft(static_cast<SoftShape *>(softbody), *other->getCollisionObject()))
        softbody->m_rcontacts.resizeNoInitialize(contacts); // it rests on what it knows
}

// A node in the plane of a face that it meets: Bullet finds no way out, or one that leads to the next face.
static bool is_in_plane(const btSoftBody::SContact &contact) {
    static constexpr float kThin = 1e-3f;
    btSoftBody::Node *const *corner = contact.m_face->m_n;
    const btVector3 &origin = corner[0]->m_x;
    btVector3 normal = btCross(corner[1]->m_x - origin, corner[2]->m_x - origin);
    return std::fabs(btDot(normal, contact.m_node->m_x - origin)) <= kThin * normal.length();
}

static void wake_struck(const btSoftBody &striker, btSoftBody *struck) {
    const auto &shape = static_cast<const SoftShape &>(striker);
    bool is_fast = VecMagnitude(*SoftBodyGetVelocity(shape.softbody, -1)) >= shape.m_sleepingThreshold;
    if (shape.isActive() && is_fast && !struck->isActive()) sleep_disturb(struck);
}

void SoftSolver::processCollision(btSoftBody *softbody, btSoftBody *other) {
    auto ignores = [](const btSoftBody &body, const btSoftBody *met) {
        return body.m_collisionDisabledObjects.findLinearSearch(met) < body.m_collisionDisabledObjects.size();
    };
    if (ignores(*softbody, other) || ignores(*other, softbody)) return;
    static constexpr int kOwn = btSoftBody::fCollision::CL_SELF;
    Holding flags(&softbody->m_cfg.collisions, softbody->m_cfg.collisions & ~kOwn);
    softbody->defaultCollisionHandler(other);
    for (btSoftBody *body : {softbody, other}) bullet_remove_if(&body->m_scontacts, is_in_plane);
    if (!softbody->m_scontacts.size() && !other->m_scontacts.size()) return;
    wake_struck(*softbody, other);
    wake_struck(*other, softbody);
}
