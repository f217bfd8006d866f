#include "objs/physics/tuvo_sleep.h"

#include "objs/base/tuvo_scope.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "objs/physics/tuvo_softshape.h"
#include "objs/physics/tuvo_world.h"

#include <utility>

void sleep_disturb(const btCollisionObject *body) {
    if (body) body->activate();
}

void sleep_end(const btCollisionObject *body, bool force) {
    if (!body) return;
    if (force) body->forceActivationState(ACTIVE_TAG);
    body->setActivationState(ACTIVE_TAG); // also of what stands still
    body->activate(force);
}

void sleep_note_tie(const RigidConstraint &constraint) {
    sleep_disturb(constraint.rigidbodyA->physicobject->bullet_rigidbody);
    if (const PhysicObject *second = constraint.second.body) sleep_disturb(second->bullet_rigidbody);
}

void sleep_note_tie(const SoftConstraint &constraint) {
    sleep_disturb(constraint.softbodyA->physicobject->bullet_softbody);
}

static bool touches(const btSoftBody &soft, const btCollisionObject *object) {
    for (int i = 0; i < soft.m_rcontacts.size(); ++i) {
        if (soft.m_rcontacts[i].m_cti.m_colObj == object) return true;
    }
    return false;
}

void sleep_disturb_soft(const btCollisionObject *object) {
    const btSoftBodyArray &softbodies = app_world->bullet->dynamics.getSoftBodyArray();
    for (int i = 0; i < softbodies.size(); ++i) {
        if (touches(*softbodies[i], object)) sleep_disturb(softbodies[i]);
    }
}

static const PhysicObject &get_physicobject(const btCollisionObject &object) {
    return *static_cast<PhysicObject *>(object.getUserPointer());
}

static uint32_t get_pass() { return app_world->bullet->dynamics.meetings.pass; }

static bool has_changed(const PhysicObject &physicobject) { return physicobject.changed_in == get_pass(); }

// What may fall has to know on what it lies. The parts of a level needn't look at each other.
static bool has_joined(const PhysicObject &a, const PhysicObject &b) {
    return (a.joined_in == get_pass() || b.joined_in == get_pass()) &&
           !(a.collision_object->isStaticOrKinematicObject() &&
             b.collision_object->isStaticOrKinematicObject());
}

void sleep_note_join(PhysicObject *physicobject) {
    physicobject->joined_in = get_pass();
    physicobject->changed_in = 0; // or it is of another World
}

void sleep_note_return(PhysicObject *physicobject) { physicobject->changed_in = get_pass(); }

void sleep_note_change(PhysicObject *physicobject) {
    sleep_disturb_soft(physicobject->collision_object);
    sleep_disturb(physicobject->collision_object);
    physicobject->changed_in = get_pass();
}

void ContactDispatcher::dispatchAllCollisionPairs(btOverlappingPairCache *pairs, const btDispatcherInfo &info,
                                                  btDispatcher *dispatcher) {
    Holding looking(&is_looking, true);
    btCollisionDispatcher::dispatchAllCollisionPairs(pairs, info, dispatcher);
}

// Those that are tied to each other from now on still hold.
void ContactDispatcher::clearManifold(btPersistentManifold *contacts) {
    const btCollisionObject *first = contacts->getBody0(), *second = contacts->getBody1();
    if (!is_looking && contacts->getNumContacts() && needsResponse(first, second) &&
        first->checkCollideWith(second)) {
        parted.insert({first, second});
    }
    btCollisionDispatcher::clearManifold(contacts);
}

void ContactDispatcher::wake_parted() {
    for (const btCollisionObject *object : std::exchange(parted, {})) {
        if (!has_changed(get_physicobject(*object))) sleep_disturb(object);
    }
}

// For Bullet what never moves is always awake.
static bool rests(const PhysicObject &physicobject) {
    const btCollisionObject &object = *physicobject.collision_object;
    return !object.isActive() || object.isStaticOrKinematicObject();
}

// What stands still has changed, and the other one hasn't gone along.
static bool has_come(const PhysicObject &a, const PhysicObject &b) {
    return has_changed(a) && !has_changed(b) && a.collision_object->isStaticOrKinematicObject();
}

bool sleep_has_news(const PhysicObject &a, const PhysicObject &b) {
    return !rests(a) || !rests(b) || has_come(a, b) || has_come(b, a);
}

void sleep_look(btBroadphasePair *pair, btCollisionDispatcher *dispatcher, const btDispatcherInfo &info) {
    const auto *object = static_cast<const btCollisionObject *>(pair->m_pProxy0->m_clientObject);
    int state = object->getActivationState();
    object->forceActivationState(ACTIVE_TAG); // Bullet only looks at what is awake
    btCollisionDispatcher::defaultNearCallback(*pair, *dispatcher, info);
    object->forceActivationState(state);
}

static int count_soft_contacts(const PhysicObject &a, const PhysicObject &b) {
    const btSoftBody *soft = a.bullet_softbody ? a.bullet_softbody : b.bullet_softbody;
    return soft ? soft->m_rcontacts.size() : 0;
}

bool sleep_meet(btBroadphasePair *pair, const PhysicObject &a, const PhysicObject &b,
                btCollisionDispatcher *dispatcher, const btDispatcherInfo &info) {
    bool rest = rests(a) && rests(b);
    bool is_told = has_changed(a) || has_changed(b), is_due = is_told || has_joined(a, b);
    if (!rest && !is_due) { // as most are: Bullet wakes whom it has to
        btCollisionDispatcher::defaultNearCallback(*pair, *dispatcher, info);
        return true;
    }
    bool is_news = has_come(a, b) || has_come(b, a), touched = is_news && world_touches(*pair);
    int known = count_soft_contacts(a, b);
    WorldMeetings &meetings = app_world->bullet->dynamics.meetings;
    if (rest && (is_due || meetings.with_sleepers)) {
        // What comes to lie there asleep has to know on what. Scripts needn't hear of it.
        Holding silence(&meetings.is_telling, meetings.is_telling || (!is_told && !meetings.with_sleepers));
        sleep_look(pair, dispatcher, info);
    } else if (!rest || a.bullet_softbody || b.bullet_softbody) {
        btCollisionDispatcher::defaultNearCallback(*pair, *dispatcher, info);
    } else {
        return false;
    }
    if (is_news && (touched || world_touches(*pair) || count_soft_contacts(a, b) > known)) {
        sleep_disturb(a.collision_object);
        sleep_disturb(b.collision_object);
    }
    return true;
}

static bool is_moving(const btRigidBody &body) {
    return !body.getLinearVelocity().isZero() || !body.getAngularVelocity().isZero();
}

bool sleep_meet_soft(SoftShape *shape, const btCollisionObject &other) {
    const btRigidBody *body = btRigidBody::upcast(&other);
    bool is_free = body && !body->isStaticOrKinematicObject();
    if (is_free) shape->is_loaded = true;
    if (shape->isActive()) return true;
    bool is_woken = has_come(get_physicobject(other), *shape->softbody->physicobject) ||
                    (body && body->isActive() && (is_free || is_moving(*body)));
    if (is_woken) sleep_disturb(shape);
    return is_woken;
}

static void fall_asleep(SoftShape *shape) {
    shape->setActivationState(ISLAND_SLEEPING);
    for (int i = 0; i < shape->m_nodes.size(); ++i) {
        btSoftBody::Node *node = &shape->m_nodes[i];
        node->m_v = node->*kNodeForce = {0, 0, 0};
    }
}

// Its slow moments add up.
void sleep_update_soft(SoftShape *shape, float step) {
    int state = shape->getActivationState();
    if (state == ISLAND_SLEEPING || state == DISABLE_DEACTIVATION) return;
    // What lies on it, or hangs from it, would sink if it slept.
    if (std::exchange(shape->is_loaded, false) || SoftBodyIsTied(*shape->softbody))
        return sleep_disturb(shape);
    float speed = VecMagnitude(*SoftBodyGetVelocity(shape->softbody, -1));
    if (speed && speed < shape->m_sleepingThreshold)
        shape->setDeactivationTime(shape->getDeactivationTime() + step);
    if (gDisableDeactivation || !gDeactivationTime) return;
    bool is_over = state == ACTIVE_TAG && shape->getDeactivationTime() > gDeactivationTime;
    if (is_over || state == WANTS_DEACTIVATION) fall_asleep(shape);
}
