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

// What is so fast, and comes further in a step than it is large, isn't on its way: it was put there.
static bool was_put(const btRigidBody &body, btScalar step) {
    static constexpr btScalar kFast = 50; // units a second
    btScalar speed = body.getLinearVelocity().length(), radius;
    if (speed < kFast) return false;
    btVector3 middle;
    body.getCollisionShape()->getBoundingSphere(middle, radius);
    return speed * step > 2 * radius;
}

// Also how fast it turns.
static btScalar get_speed(const btRigidBody &body) {
    return btSqrt(body.getLinearVelocity().length2() + body.getAngularVelocity().length2());
}

static void go_on(btRigidBody *body, btScalar time) {
    btTransform place = body->getWorldTransform();
    btTransformUtil::integrateTransform(place, body->getLinearVelocity(), body->getAngularVelocity(), time,
                                        place);
    body->setWorldTransform(place);
}

// Its owner has moved it in this frame or in the former one, by as much as that was long. Of what that leaves
// open, it has the speed that is nearest to the one that it had. The times are in seconds.
static void take_speed(btRigidBody *body, float least, float most, btScalar step) {
    btScalar former = get_speed(*body);
    body->saveKinematicState(most);
    if (was_put(*body, step)) body->saveKinematicState(most); // from there: at rest
    btScalar slowest = get_speed(*body);
    if (!slowest) return;
    float faster = MathClamp(former / slowest, 1.0f, most / least);
    body->setLinearVelocity(body->getLinearVelocity() * faster);
    body->setAngularVelocity(body->getAngularVelocity() * faster);
}

static btVector3 along(const btVector3 &way, const btVector3 &gravity) {
    return gravity.isZero() ? btVector3(0, 0, 0) : gravity * (btDot(way, gravity) / gravity.length2());
}

// Whether a free body goes the way of the one that has it.
static bool follow(DynamicsWorld::Ways *ways, const btCollisionObject *leader, btCollisionObject *follower) {
    btRigidBody *body = btRigidBody::upcast(follower);
    auto found = ways->find(leader);
    if (found == ways->end() || !body || !body->isActive() || body->isStaticOrKinematicObject()) return false;
    btVector3 way = found->second;
    if (!ways->insert({body, way}).second) return false;
    btTransform place = body->getWorldTransform();
    place.setOrigin(place.getOrigin() + way);
    body->setCenterOfMassTransform(place);
    return true;
}

// The way of what it lies on, or null.
static const btVector3 *find_way(const btSoftBody &soft, const DynamicsWorld::Ways &ways,
                                 const btVector3 &gravity) {
    for (int i = 0; i < soft.m_rcontacts.size(); ++i) {
        const btSoftBody::sCti &surface = soft.m_rcontacts[i].m_cti;
        auto found = ways.find(surface.m_colObj);
        if (btDot(surface.m_normal, gravity) < 0 && surface.m_colObj->hasContactResponse() &&
            found != ways.end())
            return &found->second;
    }
    return nullptr;
}

// Not one that is pinned: it hangs there.
static void shift(SoftShape *shape, const btVector3 &way) {
    for (int i = 0; i < shape->m_nodes.size(); ++i) {
        if (shape->m_nodes[i].m_im <= 0) return;
    }
    for (int i = 0; i < shape->m_nodes.size(); ++i) {
        btSoftBody::Node *node = &shape->m_nodes[i];
        node->m_x += way;
        node->m_q += way;
    }
    SoftShapeFit(shape);
}

void DynamicsWorld::take_along(Ways ways) {
    std::unordered_set<const btCollisionObject *> held; // by the ground: no tie drags them into it
    for (bool is_over = ways.empty(); !std::exchange(is_over, true);) {
        for (int i = 0; i < m_dispatcher1->getNumManifolds(); ++i) {
            const btPersistentManifold &contacts = *m_dispatcher1->getManifoldByIndexInternal(i);
            if (!contacts.getNumContacts() ||
                !m_dispatcher1->needsResponse(contacts.getBody0(), contacts.getBody1()))
                continue;
            btScalar down = btDot(contacts.getContactPoint(0).m_normalWorldOnB, getGravity());
            if (std::abs(down) <= 0.5f * getGravity().length()) continue;
            auto *a = const_cast<btCollisionObject *>(contacts.getBody0());
            auto *b = const_cast<btCollisionObject *>(contacts.getBody1());
            if (down < 0) std::swap(a, b);
            if (a->isStaticOrKinematicObject() && !ways.contains(a)) held.insert(b);
            is_over &= !follow(&ways, a, b);
        }
        for (int i = 0; i < m_constraints.size(); ++i) {
            btRigidBody *a = &m_constraints[i]->getRigidBodyA(), *b = &m_constraints[i]->getRigidBodyB();
            if (!m_constraints[i]->isEnabled()) continue;
            if (!held.contains(b)) is_over &= !follow(&ways, a, b);
            if (!held.contains(a)) is_over &= !follow(&ways, b, a);
        }
    }
    for (int i = 0; i < getSoftBodyArray().size(); ++i) {
        auto *shape = static_cast<SoftShape *>(getSoftBodyArray()[i]);
        if (const btVector3 *way = find_way(*shape, ways, getGravity())) shift(shape, *way);
    }
}

// Owners move kinematic bodies once a frame, and the World mostly hears of it in the next one, which may be
// longer or shorter. There they go on as fast as they came, unless they have just set out, or were put
// somewhere. So what they strike flies off alike, however long the frames are. What stands on a body rises
// and sinks with it where it doesn't begin as its last step has left it, as after a long frame, or where it
// stops.
void DynamicsWorld::saveKinematicState(btScalar span) {
    static constexpr float kLeast = 0.01f;
    // Less than 1 when a limit of steps lets go of time, in which they come as far all the same.
    float pace = span / (update.delay + update.time - get_delay());
    auto [now, before] = std::exchange(way_time, {});
    auto known = std::exchange(ahead, {});
    Ways ways;
    pushed.clear();
    steady.clear();
    for (int i = 0; i < m_collisionObjects.size(); ++i) {
        btRigidBody *body = btRigidBody::upcast(m_collisionObjects[i]);
        if (!body || !body->isKinematicObject()) continue;
        pushed.push_back(body);
        // For as long as they are awake, Bullet would wake all that touch them. They do so themselves once
        // they move.
        body->setActivationState(ISLAND_SLEEPING);
        btScalar former = get_speed(*body);
        take_speed(body, MathMin(now, before) * pace, MathMax(now, before) * pace, m_fixedTimeStep);
        bool goes_on = get_speed(*body) && get_speed(*body) <= 4 * former;
        if (goes_on) {
            steady.push_back(body);
            go_on(body, -update.delay * pace); // back to the time of the last step
        }
        auto found = known.find(body);
        if (found == known.end()) continue;
        const auto &[left, owners] = found->second;
        btVector3 way =
            along((goes_on ? body->getWorldTransform().getOrigin() : owners) - left, getGravity());
        if (way.length() > kLeast) ways[body] = way;
    }
    take_along(std::move(ways));
}

void DynamicsWorld::arrive() {
    for (btRigidBody *body : std::exchange(pushed, {})) {
        body->setActivationState(ACTIVE_TAG);
        btTransform place;
        body->getMotionState()->getWorldTransform(place);
        if (place == body->getWorldTransform()) continue;
        ahead[body] = {body->getWorldTransform().getOrigin(), place.getOrigin()};
        body->setWorldTransform(place);
        updateSingleAabb(body);
    }
}

// The longer an update takes, the more time the next one has to make up for. One that has taken long, and
// more than half of the time that it has made up for, lets go of the rest: so the next is shorter.
void DynamicsWorld::internalSingleStepSimulation(btScalar step) {
    static constexpr float kLong = 0.1f; // in seconds
    float taken = float(world_watch() - update.start) * 1e-6f;
    if (!update.has_limit && taken > MathMax(kLong, update.made_up / 2)) return;
    update.made_up += step;
    for (btRigidBody *body : pushed) {
        if (get_speed(*body)) WorldNoteChange(static_cast<PhysicObject *>(body->getUserPointer()), true);
    }
    btSoftRigidDynamicsWorld::internalSingleStepSimulation(step);
    for (btRigidBody *body : steady) go_on(body, step);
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
    std::erase(pushed, object);
    std::erase(steady, object);
    ahead.erase(object);
}

void DynamicsWorld::detect_all() {
    {
        Holding sleepers(&meetings.with_sleepers, true);
        Holding boxes(&m_forceUpdateAllAabbs, true);
        look_for_contacts();
    }
    WorldTellMeetings(&meetings);
}
