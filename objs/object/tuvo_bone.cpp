#include "objs/object/tuvo_bone.h"

#include "objs/object/tuvo_objectplace.h"

static bool is_quaternion(const Bone &bone) { return bone.flags & kBoneQuaternion; }

static void compose(void *bone) {
    Bone &owner = *static_cast<Bone *>(bone);
    TransformCompose(&owner.transform, is_quaternion(owner));
    if (owner.physicobject) PhysicObjectFollow(owner.physicobject);
}

void BoneUpdateBasis(Bone *bone) { TransformUpdate(&bone->transform, bone, compose); }

void BoneDecomposeBasis(Bone *bone, const mat4 &matrix) {
    bone->transform.basis_matrix = matrix;
    TransformDecompose(&bone->transform, is_quaternion(*bone));
}

Bone *BoneNew(SkeletalMesh *skeletalmesh, uint16_t index) {
    Bone *bone = new Bone;
    bone->skeletalmesh = skeletalmesh;
    bone->index = index;
    return bone;
}

void BoneFree(Bone *bone) {
    for (Object *object : bone->attachments) {
        object->root_bone = nullptr;
        ObjectSetBasis(object, mat4_mul(bone->pose_matrix, object->transform.basis_matrix));
    }
    ListFree(&bone->constraints, static_cast<Constraint *>(nullptr), ConstraintFree);
    if (bone->physicobject) PhysicObjectFree(bone->physicobject);
    RefFree(bone);
}
