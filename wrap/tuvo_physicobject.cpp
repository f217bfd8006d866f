#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidbody.h"
#include "objs/physics/tuvo_softbody.h"
#include "objs/physics/tuvo_world.h"
#include "objs/physics/tuvo_worldevents.h"
#include "wrap/tuvo_listed.h"

using Colliders = Listed<&PhysicObject::colliders>;

static bool remove_collider_at(PhysicObject *physicobject, int index, bool update) {
    const List<Collider, uint8_t> &colliders = physicobject->colliders;
    if (index < 0) return PhysicObjectRemoveCollider(physicobject, nullptr, false);
    return index < colliders.count &&
           PhysicObjectRemoveCollider(physicobject, colliders[size_t(index)], update);
}

static bool has_material_callback(PhysicObject *physicobject) {
    return physicobject->flags & kPhysicMaterialCallback;
}

static void note_layers(PhysicObject *physicobject) { WorldNoteChange(physicobject); }

static const ScriptMember kPhysicObject[] = {
    reference("object", &PhysicObject::object),
    reference("rigidbody", &PhysicObject::rigidbody),
    reference("softbody", &PhysicObject::softbody),
    count("collider_count", &PhysicObject::colliders),
    copy("initial_transform", &PhysicObject::initial_transform),
    flags("flags", &PhysicObject::flags),
    bit<kPhysicForceCompound>("force_compound", &PhysicObject::flags),
    property("material_callback", "bool", has_material_callback, PhysicObjectSetMaterialCallback),
    flags("collisionlayer_mask", &PhysicObject::collisionlayer_mask).then(note_layers),
    flags("collisionlayer_filter", &PhysicObject::collisionlayer_filter).then(note_layers),
    number("friction", &PhysicObject::friction).then(PhysicObjectApplySurface),
    number("restitution", &PhysicObject::restitution).then(PhysicObjectApplySurface),

    method("AddCollider", PhysicObjectAddCollider).expects(",CollisionBounds const"),
    method("GetCollider", Colliders::find),
    method("GetColliderAt", Colliders::get),
    method("GetColliderIndex", Colliders::index),
    method("RemoveCollider", PhysicObjectRemoveCollider),
    method("RemoveColliderAt", remove_collider_at),
    method("AddRigidBody", PhysicObjectAddRigidBody),
    method("AddSoftBody", PhysicObjectAddSoftBody),
    method("Build", PhysicObjectBuild),
    method("SetTransform", PhysicObjectPut),
    method("ResetTransform", PhysicObjectResetTransform),
    method("GetActivationState", PhysicObjectGetActivationState),
    method("IsStatic", PhysicObjectIsStatic),
    method("IsKinematic", PhysicObjectIsKinematic),
    method("IsActive",
           [](PhysicObject *physicobject) {
               int32_t state = PhysicObjectGetActivationState(physicobject);
               return state != kDeactivated && state != kDisableSimulation;
           }),
    method("GetContactCount", PhysicObjectGetContactCount),
    method("GetContactAt", PhysicObjectGetContactAt),
    method("GenerateColliders", PhysicObjectGenerateColliders),
};

static const ScriptClass kClasses[] = {
    script_class<PhysicObject>("PhysicObject", kPhysicObject, kZeroIsFalse)};

static const ScriptConstant kActivationState[] = {
    {"kActive", kActive},
    {"kDeactivated", kDeactivated},
    {"kWantsDeactivation", kWantsDeactivation},
    {"kDisableDeactivation", kDisableDeactivation},
    {"kDisableSimulation", kDisableSimulation},
};
static const ScriptGroup kGroups[] = {{"_kActivationState", "ActivationState", kActivationState}};

extern const ScriptModule kPhysicObjectModule = {
    .name = "PhysicObject", .classes = kClasses, .groups = kGroups};
