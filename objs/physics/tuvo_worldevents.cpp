#include "objs/physics/tuvo_worldevents.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_scope.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_object.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_softbody.h"
#include "objs/physics/tuvo_world.h"

#include <algorithm>
#include <span>

static PhysicObject *get_physicobject(const btCollisionObject *object) {
    return static_cast<PhysicObject *>(object->getUserPointer());
}

// Most objects have no scripts.
static bool hears(const PhysicObject &physicobject, EventType event) {
    Handler *handler = &physicobject.object->handler;
    return (handler->lvmthreads.count || handler->callbacks.count) && HandlerCanDispatchEvent(handler, event);
}

// Null when nobody listens.
static WorldContact *note(WorldMeetings *meetings, EventType event, PhysicObject *a, PhysicObject *b) {
    if (meetings->is_telling) return nullptr;
    bool a_hears = hears(*a, event), b_hears = hears(*b, event);
    if (!a_hears && !b_hears) return nullptr;
    WorldContact contact;
    contact.physicobject0 = a;
    contact.physicobject1 = b;
    return &meetings->noted.emplace_back(WorldMeeting{event, {a_hears, b_hears}, false, contact}).contact;
}

static WorldMeetings *current; // of the pass under way

// Bullet calls back for rigid shapes only. What a soft body touches is known by the distance to its surface,
// not by its part.
static void note_soft_contacts(const btSoftBody &soft, int first, PhysicObject *a, PhysicObject *b) {
    if (!((a->flags | b->flags) & kPhysicMaterialCallback)) return;
    bool is_second = get_physicobject(&soft) == b;
    const PhysicObject &own = *(is_second ? b : a);
    for (int i = first; i < soft.m_rcontacts.size(); ++i) {
        WorldContact *contact = note(current, kOnContact, a, b);
        if (!contact) return;
        const btSoftBody::sCti &surface = soft.m_rcontacts[i].m_cti;
        const btSoftBody::Node *node = soft.m_rcontacts[i].m_node;
        contact->distance = btDot(node->m_x, surface.m_normal) + surface.m_offset;
        btVector3 foot = node->m_x - surface.m_normal * contact->distance;
        contact->point = BulletToVec3(is_second ? node->m_x : foot);
        contact->normal = BulletToVec3(is_second ? -surface.m_normal : surface.m_normal);
        (is_second ? contact->local1 : contact->local0) =
            Vec3MulMat4(BulletToVec3(node->m_x), mat4_inverse(own.object->model_matrix));
        (is_second ? contact->local0 : contact->local1) =
            BulletToVec3(surface.m_colObj->getWorldTransform().invXform(foot));
        (is_second ? contact->physicmaterial1 : contact->physicmaterial0) =
            SoftBodyFindMaterial(own.softbody, int32_t(node - &soft.m_nodes[0]));
    }
}

static bool hears_strikes(const PhysicObject &physicobject) {
    return physic_owners[physicobject.owner].hear_strike && physicobject.rigidbody &&
           PhysicObjectIsStatic(&physicobject);
}

bool world_touches(const btBroadphasePair &pair) {
    btManifoldArray manifolds;
    if (pair.m_algorithm) pair.m_algorithm->getAllContactManifolds(manifolds);
    for (int i = 0; i < manifolds.size(); ++i) {
        if (manifolds[i]->getNumContacts()) return true;
    }
    return false;
}

static bool was_one_with(const PhysicObject &part, const PhysicObject &other) {
    const PhysicOwner &owner = physic_owners[part.owner];
    return owner.was_one_with && owner.was_one_with(part, other);
}

// False for two that never were parts of one thing. In the whole these touched without the margins around
// their hulls. Where they lie in each other all the same, they part slowly, or they would burst apart.
static bool ease_contacts(const btBroadphasePair &pair, const PhysicObject &a, const PhysicObject &b) {
    bool a_was = was_one_with(a, b), b_was = was_one_with(b, a);
    if (!a_was && !b_was) return false;
    const btCollisionShape &shape_a = *a.collision_object->getCollisionShape();
    const btCollisionShape &shape_b = *b.collision_object->getCollisionShape();
    if (!shape_a.isConvex() || !shape_b.isConvex()) return true; // triangles would pass into each other
    float margins = (a_was ? shape_a.getMargin() : 0) + (b_was ? shape_b.getMargin() : 0);
    btManifoldArray manifolds;
    if (pair.m_algorithm) pair.m_algorithm->getAllContactManifolds(manifolds);
    for (int i = 0; i < manifolds.size(); ++i) {
        for (int k = 0; k < manifolds[i]->getNumContacts(); ++k) {
            btManifoldPoint *point = &manifolds[i]->getContactPoint(k);
            point->m_distance1 += margins;
            point->m_contactPointFlags |= BT_CONTACT_FLAG_HAS_CONTACT_ERP;
            point->m_contactERP = 0.02f; // others have the World's, which is 0.1 at first
        }
    }
    return true;
}

static void note_strike(const btBroadphasePair &pair, PhysicObject *a, PhysicObject *b) {
    bool a_hears = hears_strikes(*a), b_hears = hears_strikes(*b);
    if (current->is_telling || (!a_hears && !b_hears)) return;
    if (!sleep_has_news(*a, *b) || !world_touches(pair)) return;
    WorldMeeting meeting = {{}, {a_hears, b_hears}, true, {}};
    meeting.contact.physicobject0 = a;
    meeting.contact.physicobject1 = b;
    current->noted.push_back(meeting);
}

static void meet(btBroadphasePair &pair, btCollisionDispatcher &dispatcher, const btDispatcherInfo &info) {
    PhysicObject *a = get_physicobject(static_cast<btCollisionObject *>(pair.m_pProxy0->m_clientObject));
    PhysicObject *b = get_physicobject(static_cast<btCollisionObject *>(pair.m_pProxy1->m_clientObject));
    if (!PhysicLayersMeet(a->collisionlayer_mask, a->collisionlayer_filter, b->collisionlayer_mask,
                          b->collisionlayer_filter))
        return;
    ProfilerZone zone("world_near_callback");
    note(current, kOnOverlap, a, b);
    const btSoftBody *soft = a->bullet_softbody ? a->bullet_softbody : b->bullet_softbody;
    int known = soft ? soft->m_rcontacts.size() : 0;
    if (sleep_meet(&pair, *a, *b, &dispatcher, info) && !ease_contacts(pair, *a, *b)) note_strike(pair, a, b);
    if (soft) note_soft_contacts(*soft, known, a, b);
    if (WorldContact *contact = note(current, kOnCollide, a, b)) {
        contact->distance =
            VecDistance(mat4_get_loc(a->object->model_matrix), mat4_get_loc(b->object->model_matrix));
    }
}

// Bullet tells of a triangle or of a child, and what it is a part of.
static Collider *find_collider(const btCollisionObjectWrapper *part) {
    while (part && !part->getCollisionShape()->getUserPointer()) part = part->m_parent;
    return part ? static_cast<Collider *>(part->getCollisionShape()->getUserPointer()) : nullptr;
}

static void fill_point(WorldContact *contact, const btManifoldPoint &point) {
    contact->point = BulletToVec3(point.m_positionWorldOnB);
    contact->normal = VecNormalizeFast(BulletToVec3(point.m_normalWorldOnB));
    contact->distance = point.m_distance1;
    contact->lifetime = point.m_lifeTime;
    contact->applied_impulse = point.m_appliedImpulse;
}

static bool touch(btManifoldPoint &point, const btCollisionObjectWrapper *part0, int, int index0,
                  const btCollisionObjectWrapper *part1, int, int index1) {
    ProfilerZone zone("world_material_combiner");
    const btCollisionObject *object0 = part0->getCollisionObject(), *object1 = part1->getCollisionObject();
    Collider *collider0 = find_collider(part0), *collider1 = find_collider(part1);
    PhysicMaterial *material0 = ColliderFindMaterial(collider0, index0);
    PhysicMaterial *material1 = ColliderFindMaterial(collider1, index1);
    if (WorldContact *contact =
            note(current, kOnContact, get_physicobject(object0), get_physicobject(object1))) {
        fill_point(contact, point);
        contact->local0 = BulletToVec3(point.m_localPointA);
        contact->local1 = BulletToVec3(point.m_localPointB);
        contact->collider0 = collider0;
        contact->collider1 = collider1;
        contact->physicmaterial0 = material0;
        contact->physicmaterial1 = material1;
    }
    point.m_combinedFriction =
        PhysicCombine(material0 ? material0->friction_combiner : int32_t(kMultiply),
                      material0 ? material0->friction : object0->getFriction(),
                      material1 ? material1->friction : object1->getFriction(), point.m_combinedFriction);
    point.m_combinedRestitution = PhysicCombine(
        material0 ? material0->restitution_combiner : int32_t(kMultiply),
        material0 ? material0->restitution : object0->getRestitution(),
        material1 ? material1->restitution : object1->getRestitution(), point.m_combinedRestitution);
    return true;
}

void WorldListen(btCollisionDispatcher *dispatcher, WorldMeetings *meetings) {
    current = meetings;
    dispatcher->setNearCallback(meet);
    gContactAddedCallback = touch;
}

static bool is_removed(const PhysicObject *physicobject) {
    return physicobject && physicobject->object->flags & kObjectRemoved;
}

// What a script has removed stays in the World until the scene's next update, for several steps when frames
// are long. It hears nothing more, and the others hear of it once: so coins count once, and shots that end
// themselves still hit.
static bool is_over(std::span<const WorldMeeting> told, const WorldMeeting &meeting, int side) {
    PhysicObject *a = meeting.contact.physicobject0, *b = meeting.contact.physicobject1;
    if (is_removed(side ? b : a)) return true;
    return is_removed(side ? a : b) && std::ranges::any_of(told, [&](const WorldMeeting &earlier) {
               return earlier.event == meeting.event && !earlier.is_strike &&
                      earlier.contact.physicobject0 == a && earlier.contact.physicobject1 == b;
           });
}

void WorldTellMeetings(WorldMeetings *meetings) {
    if (meetings->noted.empty() || meetings->is_telling) return;
    RefHold hold;
    Holding telling(&meetings->is_telling, true);
    std::vector<WorldMeeting> noted = std::exchange(meetings->noted, {});
    std::erase_if(noted, [](const WorldMeeting &meeting) {
        const WorldContact &contact = meeting.contact;
        return !meeting.is_strike && (is_removed(contact.physicobject0) || is_removed(contact.physicobject1));
    });
    for (size_t i = 0; i < noted.size(); ++i) {
        const WorldMeeting &meeting = noted[i];
        for (int side : {0, 1}) {
            if (!meetings->is_telling) return; // the World has ended
            PhysicObject *a = meeting.contact.physicobject0, *b = meeting.contact.physicobject1;
            if (!a || !b) break; // a script has freed one
            if (!meeting.is_heard[side]) continue;
            if (meeting.is_strike) {
                physic_owners[(side ? b : a)->owner].hear_strike(side ? b : a);
                continue;
            }
            if (is_over({noted.data(), i}, meeting, side)) continue;
            Object *object = (side ? b : a)->object;
            Holding contact(&app_event.contact, meeting.contact);
            EventRaise(&object->handler, meeting.event, kThisObject,
                       [&] { app_event.object = RefSelf(object); });
        }
    }
}

// Calls visit(manifold, is_second) for each pair that the PhysicObject is in, until it gives true.
template <class Visit> static void each_manifold(const PhysicObject *physicobject, Visit visit) {
    if (!app_world) return;
    const btCollisionDispatcher &dispatcher = app_world->bullet->dispatcher;
    for (int i = dispatcher.getNumManifolds(); i-- > 0;) {
        const btPersistentManifold *manifold = dispatcher.getManifoldByIndexInternal(i);
        bool is_second = get_physicobject(manifold->getBody1()) == physicobject;
        bool is_in = is_second || get_physicobject(manifold->getBody0()) == physicobject;
        if (is_in && visit(*manifold, is_second)) return;
    }
}

int32_t PhysicObjectGetContactCount(const PhysicObject *physicobject) {
    if (!app_world) return -1;
    int32_t count = 0;
    each_manifold(physicobject, [&](const btPersistentManifold &manifold, bool) {
        count += manifold.getNumContacts();
        return false;
    });
    return count;
}

static Collider *get_collider(const btCollisionObject *object) {
    return btSoftBody::upcast(object)
               ? nullptr
               : static_cast<Collider *>(object->getCollisionShape()->getUserPointer());
}

WorldContact PhysicObjectGetContactAt(const PhysicObject *physicobject, uint32_t index) {
    WorldContact contact;
    each_manifold(physicobject, [&](const btPersistentManifold &manifold, bool is_second) {
        uint32_t count = uint32_t(manifold.getNumContacts());
        if (index >= count) {
            index -= count;
            return false;
        }
        const btManifoldPoint &point = manifold.getContactPoint(int(index));
        struct Side {
            const btCollisionObject *object;
            int index;
            vec3 local;
        } sides[] = {{manifold.getBody0(), point.m_index0, BulletToVec3(point.m_localPointA)},
                     {manifold.getBody1(), point.m_index1, BulletToVec3(point.m_localPointB)}};
        const Side &own = sides[is_second], &other = sides[!is_second];
        fill_point(&contact, point);
        contact.physicobject0 = get_physicobject(own.object);
        contact.physicobject1 = get_physicobject(other.object);
        contact.collider0 = get_collider(own.object);
        contact.collider1 = get_collider(other.object);
        contact.physicmaterial0 = ColliderFindMaterial(contact.collider0, own.index);
        contact.physicmaterial1 = ColliderFindMaterial(contact.collider1, other.index);
        contact.local0 = own.local;
        contact.local1 = other.local;
        return true;
    });
    return contact;
}
