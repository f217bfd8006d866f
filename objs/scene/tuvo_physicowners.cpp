// What can own a PhysicObject, and how each of them gets one.
#include "objs/base/tuvo_event.h"
#include "objs/fracture/tuvo_shard.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"

static mat4 get_object_place(const PhysicObject &, const mat4 &object_place) { return object_place; }

static mat4 get_object_basis(const PhysicObject &physicobject) {
    const Object &object = *physicobject.object;
    const mat4 &basis = object.transform.basis_matrix;
    return object.root ? mat4_mul(ObjectGetRootMatrix(object), basis) : basis;
}

// A free body at rest moves, too, as seen from a parent that goes away. Others lie where their object is
// shown, which its constraints may have shifted.
static void set_object_place(PhysicObject *physicobject, bool has_moved) {
    Object *object = physicobject->object;
    ObjectSetModel(object, physicobject->place);
    if (has_moved || (object->root && PhysicObjectIsFree(physicobject))) ObjectFollowModel(object);
}

static const Bone &get_bone(const PhysicObject &physicobject) {
    return *static_cast<const Bone *>(physicobject.part);
}

static mat4 get_bone_place(const PhysicObject &physicobject, const mat4 &object_place) {
    return mat4_mul(object_place, get_bone(physicobject).pose_matrix);
}

static mat4 get_bone_basis(const PhysicObject &physicobject) {
    const Bone &bone = get_bone(physicobject);
    const Bone *parent = BoneGetParent(bone);
    mat4 root = physicobject.object->model_matrix;
    if (parent) root = mat4_mul(root, parent->pose_matrix);
    return mat4_mul(root, bone.transform.basis_matrix);
}

// Most bodies go along with their bone. Its pose then stays as it is, down to the last bit: otherwise it
// would count as moved in every frame.
static void set_bone_place(PhysicObject *physicobject, bool) {
    const mat4 &object_place = physicobject->object->model_matrix;
    if (physicobject->place == get_bone_place(*physicobject, object_place)) return;
    mat4 pose = mat4_mul(mat4_inverse(object_place), physicobject->place);
    if (mat4_is_finite(pose)) static_cast<Bone *>(physicobject->part)->pose_matrix = pose;
}

static Shard *get_shard(const PhysicObject &physicobject) { return static_cast<Shard *>(physicobject.part); }

static mat4 get_shard_place(const PhysicObject &physicobject, const mat4 &) {
    return get_shard(physicobject)->model_matrix;
}
static mat4 get_shard_basis(const PhysicObject &physicobject) {
    return get_shard(physicobject)->model_matrix;
}

static void set_shard_place(PhysicObject *physicobject, bool) {
    Shard *shard = get_shard(*physicobject);
    if (memcmp(&shard->model_matrix, &physicobject->place, sizeof(mat4)) != 0)
        ShardPlace(shard, physicobject->place);
}

static void hear_strike(PhysicObject *struck) { ShardHearStrike(get_shard(*struck)); }

static bool was_shard_with(const PhysicObject &part, const PhysicObject &other) {
    return ShardWasOneWith(*get_shard(part), other);
}

const PhysicOwner physic_owners[kPhysicOwnerCount] = {
    {"", get_object_place, get_object_basis, set_object_place},
    {".data.skeletalmesh:GetBoneAt(%d)", get_bone_place, get_bone_basis, set_bone_place},
    {".data.fracturedmesh:GetShardAt(%d)", get_shard_place, get_shard_basis, set_shard_place, hear_strike,
     was_shard_with},
};

template <class Owner> static bool remove_physics(Owner *owner) {
    PhysicObject *physicobject = owner->physicobject;
    const WorldContact &told = app_event.contact;
    if (!physicobject || told.physicobject0 == physicobject || told.physicobject1 == physicobject)
        return false;
    PhysicObjectSettle(physicobject);
    owner->physicobject = nullptr;
    PhysicObjectFree(physicobject);
    return true;
}

PhysicObject *ObjectAddPhysics(Object *object) {
    if (!object->physicobject) object->physicobject = PhysicObjectNew(object, kOwnerObject, object, -1);
    return object->physicobject;
}

PhysicObject *BoneAddPhysics(Bone *bone) {
    if (!bone->physicobject)
        bone->physicobject = PhysicObjectNew(bone->skeletalmesh->object, kOwnerBone, bone, bone->index);
    return bone->physicobject;
}

bool ObjectRemovePhysics(Object *object) { return remove_physics(object); }
bool BoneRemovePhysics(Bone *bone) { return remove_physics(bone); }
