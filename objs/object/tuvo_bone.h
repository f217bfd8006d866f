// The bones of skinned meshes: what each joint of a skeleton does at present in one of the objects that it
// moves. A skinned mesh makes one for each joint, in their order, and poses them in every update; see
// objs/skeleton/tuvo_skeletalmesh.h. Objects may hang from a bone.
#pragma once

#include "objs/object/tuvo_object.h"

struct SkeletalMesh;

enum BoneFlag : uint32_t {
    kBoneSelected = 0x1,
    kBoneVisible = 0x2,
    kBoneSolved = 0x4,                   // placed by a chain that reaches for something, until the next pose
    kBoneQuaternion = kObjectQuaternion, // as objects say it of their rotation
};

struct Bone {
    SkeletalMesh *skeletalmesh = nullptr; // owner
    uint16_t index = 0;                   // among its bones, and of its joint
    uint32_t flags = kBoneVisible | kBoneQuaternion;
    Transform transform;                // relative to the parent bone
    mat4 pose_matrix = mat4_identity(); // the place in the object's space, from the last update
    mat4 skin_matrix;                   // what has moved since the mesh was bound; zero before any update
    PhysicObject *physicobject = nullptr;
    List<Constraint> constraints;
    List<Object, uint16_t> attachments; // objects that hang from it; their parent is the mesh's object
};

Bone *BoneNew(SkeletalMesh *skeletalmesh, uint16_t index);
void BoneFree(Bone *bone); // what hangs from it then hangs from the object, where it is

Object *BoneGetObject(const Bone &bone);
Bone *BoneGetParent(const Bone &bone); // null for a root
void BonePoseChildren(Bone *bone);     // and all below them, after a change of its pose matrix

Bone *ObjectGetBone(const Object &object, uint16_t index); // null when it has no such bone
PhysicObject *BoneAddPhysics(Bone *bone);                  // the one that it has, or a new one
bool BoneRemovePhysics(Bone *bone);

void BoneUpdateBasis(Bone *bone);                        // as ObjectUpdateBasis
void BoneDecomposeBasis(Bone *bone, const mat4 &matrix); // the new basis matrix, and the three from it
