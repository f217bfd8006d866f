// The physics part of an object, or of a part of one that moves by itself, like a bone. It holds what makers
// set; PhysicObjectBuild makes Bullet's objects from it, and as often as it is called they become what the
// settings ask for then. The World takes them in and lets them go; see tuvo_world.h.
//
// Bullet knows no scale, so the PhysicObject keeps its owner's and the shapes have it.
#pragma once

#include "objs/base/tuvo_list.h"
#include "objs/base/tuvo_luatext.h"
#include "objs/base/tuvo_ref.h"
#include "objs/math/tuvo_matrix.h"

class btCollisionObject;
class btCompoundShape;
class btRigidBody;
class btSoftBody;
struct Collider;
struct Object;
struct PhysicObject;
struct PhysicUser;
struct RigidBody;
struct SoftBody;

// What can own a PhysicObject. The table is written out where all that it names is known, in
// objs/scene/tuvo_physicowners.cpp.
struct PhysicOwner {
    const char *path; // in saved text, from its object to the owner, "%d" its part
    mat4 (*get_place)(const PhysicObject &, const mat4 &object_place); // in the world
    mat4 (*get_basis)(const PhysicObject &);                           // where its own transform has it now
    void (*set_place)(PhysicObject *, bool has_moved);                 // to the body's
    // Null, or called when something struck the body while it stood still.
    void (*hear_strike)(PhysicObject *struck) = nullptr;
    // Null, or whether the body and the other one are parts of what was whole: these don't strike each other.
    bool (*was_one_with)(const PhysicObject &part, const PhysicObject &other) = nullptr;
};
enum PhysicOwnerKind : uint8_t { kOwnerObject, kOwnerBone, kOwnerShard, kPhysicOwnerCount };
extern const PhysicOwner physic_owners[kPhysicOwnerCount];

enum PhysicObjectFlag : uint32_t {
    kPhysicForceCompound = 1,    // lets the physic material of a single collider count, too
    kPhysicMaterialCallback = 2, // contacts follow the colliders' materials and raise OnContact
};

// What every update and every meeting reads comes first.
struct PhysicObject {
    Object *object = nullptr; // the owner, or what the owner is a part of
    PhysicOwnerKind owner = kOwnerObject;
    bool has_moved = false;   // by the simulation, since the owner got its place
    bool has_strayed = false; // likewise, since it was placed
    bool has_news = false;    // likewise, since a script changed its owner
    bool has_work = false;    // more for updates than to keep the owner there; see physicobject_note_work
    uint32_t changed_in = 0;  // the World's pass in which sleepers notice it
    uint32_t joined_in = 0;   // that in which it learns what it touches, though both may sleep
    // Two meet if the mask of each shares a bit with the other's filter.
    int32_t collisionlayer_mask = 0, collisionlayer_filter = 0;
    bool *has_one_moved = nullptr; // of its owner's many, which needn't look at each of them; or null
    mat4 place = mat4_identity();  // that the owner got last
    btCollisionObject *collision_object = nullptr; // null until it is built; one of the next two or neither
    btRigidBody *bullet_rigidbody = nullptr;
    btSoftBody *bullet_softbody = nullptr;
    btCompoundShape *compound_shape = nullptr; // of all colliders
    vec3 scale = {1, 1, 1};                    // negative when mirrored

    int32_t part_index = -1; // of a bone or a shard
    void *part = nullptr;    // the part itself
    uint32_t flags = 0;
    List<Collider, uint8_t> colliders;
    RigidBody *rigidbody = nullptr; // what it has neither of them for stands still
    SoftBody *softbody = nullptr;   // counts more than a rigid body
    mat4 initial_transform = {};
    float friction = 0.5f, restitution = 0;
    std::vector<PhysicUser *> users;
    uint32_t push_time = 0; // the World's updates when a force acted last
};
// After a change of what makes updates longer: being pushed by the owner, colliders that follow it,
// constraints that go once they break.
void physicobject_note_work(PhysicObject *physicobject);

// What becomes of a PhysicObject, for those that hold on to it.
enum class PhysicNews {
    kPlacing,  // it stands elsewhere now, by no simulation
    kJoined,   // it is in the World now
    kLeaving,  // it is about to leave the World
    kStripped, // Bullet's objects are about to be deleted
    kBuilt,    // there are new ones
    kEnding,   // it is about to be freed: whoever hears this lets go of it
};

// A constraint, an anchor or a joint, built or not, of which the PhysicObject is the second body.
struct PhysicUser {
    void (*hear)(void *record, PhysicNews news) = nullptr;
    void *record = nullptr;
    PhysicObject *body = nullptr;
};
void PhysicUserSetBody(PhysicUser *user, PhysicObject *body); // null for none
// To the users and to the constraints of its own rigid body.
void PhysicObjectTell(PhysicObject *physicobject, PhysicNews news);

PhysicObject *PhysicObjectNew(Object *object, PhysicOwnerKind owner, void *part, int32_t part_index);
void PhysicObjectFree(PhysicObject *physicobject);

Collider *PhysicObjectAddCollider(PhysicObject *physicobject, const char *text,
                                  int32_t type); // null when full
// Null removes all. With update, the body's inertia follows.
bool PhysicObjectRemoveCollider(PhysicObject *physicobject, Collider *collider, bool update);
// Takes over the colliders of what hangs from the object, with which it moves as one then. Without keep, its
// own go first. False when there are none to take.
bool PhysicObjectGenerateColliders(PhysicObject *physicobject, bool keep);
RigidBody *PhysicObjectAddRigidBody(PhysicObject *physicobject);

void PhysicObjectBuild(PhysicObject *physicobject);
void PhysicObjectUpdateDynamicColliders(PhysicObject *physicobject); // after its owner's bounds
void physicobject_reshape(PhysicObject *physicobject); // after a change among the colliders' shapes

// For its owner, which has that place already. With initial, the body returns there when it is reset.
void PhysicObjectSetTransform(PhysicObject *physicobject, const mat4 &place, bool initial);
// Places the body, and its owner goes along. With initial, it returns there when it is reset.
void PhysicObjectPut(PhysicObject *physicobject, const mat4 &place, bool initial);
void PhysicObjectResetTransform(PhysicObject *physicobject);
// No force will move it any more: its object takes it from where it lies now, not from where it began.
void PhysicObjectSettle(PhysicObject *physicobject);
// Before a force acts on the body. Forces last until the World has made a step with them. What pushes in
// every frame mustn't add up until then, so those of earlier frames give way.
void physicobject_renew_forces(PhysicObject *physicobject);
void PhysicObjectUpdate(PhysicObject *physicobject); // in every frame: between the body and the owner
// A kinematic one has no updates while its owner is hidden, or in a scene that isn't active. It goes along
// all the same: a lift would leap when it is back, and fling whoever stands on it.
void PhysicObjectFollowUnseen(PhysicObject *physicobject);

bool PhysicObjectIsStatic(const PhysicObject *physicobject);
bool PhysicObjectIsKinematic(const PhysicObject *physicobject); // moved by its owner, not by forces
bool PhysicObjectIsFree(const PhysicObject *physicobject);      // moved by forces, though it may be at rest

int32_t PhysicObjectGetActivationState(const PhysicObject *physicobject); // kDeactivated until it is built

vec3 PhysicObjectGetVelocity(const PhysicObject *physicobject); // of a soft body its nodes' mean

void PhysicObjectApplySurface(PhysicObject *physicobject); // after a change of friction or restitution
// Contacts raise OnContact, and physic materials count.
void PhysicObjectSetMaterialCallback(PhysicObject *physicobject, bool on);
// Two PhysicObjects, or one and whoever else has a mask and a filter.
inline bool PhysicLayersMeet(int32_t mask0, int32_t filter0, int32_t mask1, int32_t filter1) {
    return mask0 & filter1 && mask1 & filter0;
}

// The owner is a variable. The World takes the new one in if there is one.
void PhysicObjectWriteLua(const PhysicObject *physicobject, const char *owner, LuaText *text);
// What ties it to others, once the text has made them all. Null writes nothing.
void PhysicObjectWriteTies(const PhysicObject *physicobject, LuaText *text);
// For a line that looks it up in the scene "scn": "scn:GetObject(12).physicobject".
std::string PhysicObjectGetPath(const PhysicObject &physicobject);
// The condition under which the path leads somewhere.
std::string PhysicObjectGetPathTest(const PhysicObject &physicobject);
