#include "objs/skeleton/tuvo_skeletalmesh.h"
#include "objs/animation/tuvo_retarget.h"
#include "wrap/tuvo_deformedmesh.h"

#include <algorithm>

static int get_bone_index(SkeletalMesh *mesh, const Bone *bone) {
    return bone && bone->skeletalmesh == mesh ? bone->index : -1;
}

static bool set_material(SkeletalMesh *mesh, uint8_t lod, int32_t mask, uint16_t primitive,
                         Material *material) {
    SkeletalMeshFollowSkeleton(mesh);
    return Materials<SkeletalMesh>::set(mesh, lod, mask, primitive, material);
}

static bool set_bind_pose(SkeletalMesh *mesh) {
    if (!mesh->skeleton) return false;
    SkeletalMeshSetBindPose(mesh);
    return true;
}

static bool calculate_pose(SkeletalMesh *mesh) {
    if (!SkeletalMeshCalculatePose(mesh)) return false;
    mesh->mesh->geometry.is_posed = true;
    return true;
}

static bool have_selection(SkeletalMesh *mesh) {
    return std::ranges::any_of(mesh->bones, [](const Bone *bone) { return bone->flags & kBoneSelected; });
}

static const ScriptMember kSkeletalMesh[] = {
    reference("object", &SkeletalMesh::object),
    reference("skeleton", &SkeletalMesh::skeleton),
    count("bone_count", &SkeletalMesh::bones),
    method("SetSkeleton", SkeletalMeshSetSkeleton),
    method("SetMaterial", set_material),
    method("CopyMaterials", Materials<SkeletalMesh>::copy),
    method("GetMaterial", Materials<SkeletalMesh>::get),
    method("GetBone", SkeletalMeshGetBone),
    method("GetBoneIndex", get_bone_index),
    method("GetBoneAt", SkeletalMeshGetBoneAt),
    method("SetBindPose", set_bind_pose),
    method("CalculatePose", calculate_pose),
    method("UpdatePose", SkeletalMeshUpdatePose),
    method("HaveSelection", have_selection),
    method("RetargetAction", SkeletalMeshRetargetAction),
    method("GetPose", SkeletalMeshGetPose),
    method("SetPose", SkeletalMeshSetPose),
};

static const ScriptClass kClasses[] = {script_class<SkeletalMesh>("SkeletalMesh", kSkeletalMesh)};

extern const ScriptModule kSkeletalMeshModule = {.name = "SkeletalMesh", .classes = kClasses};
