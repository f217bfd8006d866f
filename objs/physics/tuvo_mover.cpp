#include "objs/physics/tuvo_mover.h"

#include "objs/math/tuvo_scalar.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_softshape.h"
#include "objs/physics/tuvo_world.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

static constexpr btScalar kFast = 50; // units a second

static btScalar get_radius(const btRigidBody &body) {
    btVector3 middle;
    btScalar radius;
    body.getCollisionShape()->getBoundingSphere(middle, radius);
    return radius;
}

// What is so fast, and comes further in a step than it is large, isn't on its way: it was put there.
static bool was_put(const btRigidBody &body, btScalar step) {
    btScalar speed = body.getLinearVelocity().length();
    return speed >= kFast && speed * step > 2 * get_radius(body);
}

// Also how fast it turns.
static btScalar get_speed(const btRigidBody &body) {
    return btSqrt(body.getLinearVelocity().length2() + body.getAngularVelocity().length2());
}

// From rest, as a bat does: it turns, not so fast, and comes by no more than its radius.
static bool sets_out(const btRigidBody &body, btScalar time) {
    btScalar radius = get_radius(body), speed = body.getLinearVelocity().length(),
             around = body.getAngularVelocity().length() * radius;
    return speed <= 2 * around && get_speed(body) < kFast && (speed + around) * time <= radius;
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

static void go_on(btRigidBody *body, btScalar time) {
    btTransform place = body->getWorldTransform();
    btTransformUtil::integrateTransform(place, body->getLinearVelocity(), body->getAngularVelocity(), time,
                                        place);
    body->setWorldTransform(place);
}

// How far bodies rise or sink at once.
using Ways = std::unordered_map<const btCollisionObject *, btVector3>;

static btVector3 along(const btVector3 &way, const btVector3 &gravity) {
    return gravity.fuzzyZero() ? btVector3(0, 0, 0) : gravity * (btDot(way, gravity) / gravity.length2());
}

// Whether a free body goes the way of the one that has it.
static bool follow(Ways *ways, const btCollisionObject *leader, btCollisionObject *follower) {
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
static const btVector3 *find_way(const btSoftBody &soft, const Ways &ways, const btVector3 &gravity) {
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

static void take_along(DynamicsWorld *dynamics, Ways ways) {
    btDispatcher *dispatcher = dynamics->getDispatcher();
    btVector3 gravity = dynamics->getGravity();
    // Islands, which are all that touch or are tied, with somebody on the ground: no tie drags them into it.
    std::unordered_set<int> held;
    for (bool is_over = ways.empty(); !std::exchange(is_over, true);) {
        for (int i = 0; i < dispatcher->getNumManifolds(); ++i) {
            const btPersistentManifold &contacts = *dispatcher->getManifoldByIndexInternal(i);
            if (!contacts.getNumContacts() ||
                !dispatcher->needsResponse(contacts.getBody0(), contacts.getBody1()))
                continue;
            btScalar down = btDot(contacts.getContactPoint(0).m_normalWorldOnB, gravity);
            if (std::abs(down) <= 0.5f * gravity.length()) continue;
            auto *lower = const_cast<btCollisionObject *>(contacts.getBody0());
            auto *upper = const_cast<btCollisionObject *>(contacts.getBody1());
            if (down < 0) std::swap(lower, upper);
            if (lower->isStaticOrKinematicObject() && !ways.contains(lower))
                held.insert(upper->getIslandTag());
            is_over &= !follow(&ways, lower, upper);
        }
        for (int i = 0; i < dynamics->getNumConstraints(); ++i) {
            btTypedConstraint *tie = dynamics->getConstraint(i);
            btRigidBody *a = &tie->getRigidBodyA(), *b = &tie->getRigidBodyB();
            if (!tie->isEnabled()) continue;
            if (!held.contains(b->getIslandTag())) is_over &= !follow(&ways, a, b);
            if (!held.contains(a->getIslandTag())) is_over &= !follow(&ways, b, a);
        }
    }
    for (int i = 0; i < dynamics->getSoftBodyArray().size(); ++i) {
        auto *shape = static_cast<SoftShape *>(dynamics->getSoftBodyArray()[i]);
        if (const btVector3 *way = find_way(*shape, ways, gravity)) shift(shape, *way);
    }
}

void movers_set_out(DynamicsWorld *dynamics, float span, float step) {
    static constexpr float kLeast = 0.01f;
    Movers &movers = dynamics->movers;
    float delay = dynamics->update.delay;
    // Less than 1 when a limit of steps lets go of time, in which they come as far all the same.
    float pace = span / (delay + dynamics->update.time - dynamics->get_delay());
    auto [now, before] = std::exchange(movers.way_time, {});
    auto arrivals = std::exchange(movers.arrivals, {});
    Ways ways;
    movers.took = MathMax(now, before) * pace;
    movers.former = std::exchange(movers.pass, dynamics->meetings.pass);
    movers.under_way.clear();
    const btCollisionObjectArray &objects = dynamics->getCollisionObjectArray();
    for (int i = 0; i < objects.size(); ++i) {
        btRigidBody *body = btRigidBody::upcast(objects[i]);
        if (!body || !body->isKinematicObject()) continue;
        PhysicObjectFollowUnseen(static_cast<PhysicObject *>(body->getUserPointer()));
        // For as long as they are awake, Bullet would wake all that touch them. They do so themselves once
        // they move.
        body->setActivationState(ISLAND_SLEEPING);
        btScalar former = get_speed(*body);
        take_speed(body, MathMin(now, before) * pace, movers.took, step);
        btScalar speed = get_speed(*body);
        bool goes_on = speed && (speed <= 4 * former || sets_out(*body, movers.took));
        if (goes_on) go_on(body, -delay * pace); // back to the time of the last step
        movers.under_way.push_back({body, goes_on});
        auto found = arrivals.find(body);
        if (found == arrivals.end()) continue;
        const auto &[left, owners] = found->second;
        btVector3 way =
            along((goes_on ? body->getWorldTransform().getOrigin() : owners) - left, dynamics->getGravity());
        if (way.length() > kLeast) ways[body] = way;
    }
    take_along(dynamics, std::move(ways));
}

void movers_wake_others(const Movers &movers) {
    for (auto [body, goes_on] : movers.under_way) {
        if (get_speed(*body)) WorldNoteChange(static_cast<PhysicObject *>(body->getUserPointer()), true);
    }
}

static bool is_in(const btRigidBody &body, const btVector3 &point, btScalar depth, btScalar time) {
    btVector3 arm = point - body.getCenterOfMassPosition();
    return depth > body.getVelocityInLocalPoint(arm).length() * time;
}

// Whether a script has put it somewhere, or into the World, for this update or for the one before.
static bool is_new_there(const Movers &movers, const btCollisionObject &object) {
    const auto *physicobject = static_cast<const PhysicObject *>(object.getUserPointer());
    return std::max(physicobject->changed_in, physicobject->joined_in) >= movers.former;
}

// Whether it has come into somebody by a part of its way. Who was put there with it may be in it by a little,
// too, so for him that has to be a good part.
static bool has_hit(const Movers &movers, const btRigidBody &body, btDispatcher *dispatcher) {
    for (int i = 0; i < dispatcher->getNumManifolds(); ++i) {
        const btPersistentManifold &contacts = *dispatcher->getManifoldByIndexInternal(i);
        const btCollisionObject *a = contacts.getBody0(), *b = contacts.getBody1();
        if ((a != &body && b != &body) || !dispatcher->needsResponse(a, b)) continue;
        int part = is_new_there(movers, a == &body ? *b : *a) ? 4 : 16;
        for (int j = 0; j < contacts.getNumContacts(); ++j) {
            const btManifoldPoint &point = contacts.getContactPoint(j);
            if (is_in(body, point.m_positionWorldOnB, -point.getDistance() * part, movers.took)) return true;
        }
    }
    return false;
}

static bool has_hit(const Movers &movers, const btRigidBody &body, const btSoftBody &soft) {
    for (int i = 0; i < soft.m_rcontacts.size(); ++i) {
        const btSoftBody::sCti &surface = soft.m_rcontacts[i].m_cti;
        const btVector3 &node = soft.m_rcontacts[i].m_node->m_x;
        btScalar distance = btDot(node, surface.m_normal) + surface.m_offset;
        if (surface.m_colObj == &body && is_in(body, node, -distance * 4, movers.took)) return true;
    }
    return false;
}

static bool has_hit(DynamicsWorld *dynamics, const btRigidBody &body) {
    if (has_hit(dynamics->movers, body, dynamics->getDispatcher())) return true;
    for (int i = 0; i < dynamics->getSoftBodyArray().size(); ++i) {
        if (has_hit(dynamics->movers, body, *dynamics->getSoftBodyArray()[i])) return true;
    }
    return false;
}

void movers_strike(DynamicsWorld *dynamics) {
    for (auto [body, goes_on] : dynamics->movers.under_way) {
        // Slower ones may be bats that set out, and fling nobody far.
        if (goes_on || get_speed(*body) < kFast / 4 || has_hit(dynamics, *body)) continue;
        body->setLinearVelocity({0, 0, 0});
        body->setAngularVelocity({0, 0, 0});
    }
}

void movers_go_on(const Movers &movers, float step) {
    for (auto [body, goes_on] : movers.under_way) {
        if (goes_on) {
            go_on(body, step);
        } else { // as fast as it came again, which Bullet has noted apart
            body->setLinearVelocity(body->getInterpolationLinearVelocity());
            body->setAngularVelocity(body->getInterpolationAngularVelocity());
        }
    }
}

void movers_arrive(DynamicsWorld *dynamics) {
    for (auto [body, goes_on] : std::exchange(dynamics->movers.under_way, {})) {
        body->setActivationState(ACTIVE_TAG);
        btTransform place;
        body->getMotionState()->getWorldTransform(place);
        if (place == body->getWorldTransform()) continue;
        dynamics->movers.arrivals[body] = {body->getWorldTransform().getOrigin(), place.getOrigin()};
        body->setWorldTransform(place);
        dynamics->updateSingleAabb(body);
    }
}

void movers_forget(Movers *movers, const btCollisionObject *object) {
    std::erase_if(movers->under_way, [=](const Movers::Mover &mover) { return mover.body == object; });
    movers->arrivals.erase(object);
}
