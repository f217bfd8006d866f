#include "objs/skeleton/tuvo_skeletalmesh.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/constraint/tuvo_constraint.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/skeleton/tuvo_skin.h"

SkeletalMesh *SkeletalMeshNew(Object *object) {
    SkeletalMesh *mesh = new SkeletalMesh;
    mesh->object = object;
    return mesh;
}

void SkeletalMeshFree(SkeletalMesh *mesh) {
    SkeletalMeshSetSkeleton(mesh, nullptr);
    RefFree(mesh);
}

// Materials are kept for a mesh that can't be had at present.
static Mesh *get_mesh(const SkeletalMesh &mesh) {
    const Skeleton *skeleton = mesh.skeleton;
    uint32_t missing = skeleton ? skeleton->mesh.missing : mesh.skeleton.missing;
    if (missing) asset_missing = {AssetType::kMesh, missing};
    return skeleton ? static_cast<Mesh *>(skeleton->mesh) : nullptr;
}

void SkeletalMeshFollowSkeleton(SkeletalMesh *mesh) {
    if (mesh->skeleton && mesh->mesh != mesh->skeleton->mesh) DeformedMeshShow(mesh, get_mesh(*mesh));
}

static void add_bones(SkeletalMesh *mesh, size_t count) {
    while (mesh->bones.count < count) ListAdd(&mesh->bones, BoneNew(mesh, mesh->bones.count));
}

void SkeletalMeshSetSkeleton(SkeletalMesh *mesh, Skeleton *skeleton) {
    ProfilerZone zone("SkeletalMeshSetSkeleton");
    ListFree(&mesh->bones, static_cast<Bone *>(nullptr), BoneFree);
    mesh->skeleton = skeleton;
    DeformedMeshSetMesh(mesh, get_mesh(*mesh));
    if (!skeleton) return;
    add_bones(mesh, skeleton->joints.size());
    SkeletalMeshSetBindPose(mesh);
}

Object *BoneGetObject(const Bone &bone) { return bone.skeletalmesh->object; }

// Joints may have been replaced since the bones were made.
Bone *BoneGetParent(const Bone &bone) {
    const SkeletalMesh &mesh = *bone.skeletalmesh;
    if (!mesh.skeleton) return nullptr;
    std::span<const int32_t> parents = SkeletonGetParents(mesh.skeleton);
    size_t parent = bone.index < parents.size() ? size_t(parents[bone.index]) : SIZE_MAX;
    return parent < mesh.bones.count ? mesh.bones[parent] : nullptr;
}

static void bound_bones(SkeletalMesh *mesh) {
    BoundsSetAround(&mesh->localbounds, std::span(mesh->bones.items, mesh->bones.count),
                    [](const Bone *bone) { return mat4_get_loc(bone->pose_matrix); });
}

void SkeletalMeshSetBindPose(SkeletalMesh *mesh) {
    const std::vector<Joint> &joints = mesh->skeleton->joints;
    for (Bone *bone : mesh->bones) {
        if (bone->index < joints.size()) bone->pose_matrix = joints[bone->index].bind_matrix;
    }
    for (Bone *bone : mesh->bones) {
        const Bone *parent = BoneGetParent(*bone);
        BoneDecomposeBasis(bone, parent ? mat4_mul(mat4_inverse(parent->pose_matrix), bone->pose_matrix)
                                        : bone->pose_matrix);
    }
    bound_bones(mesh);
}

Bone *SkeletalMeshGetBone(const SkeletalMesh &mesh, const char *name) {
    const Joint *joint = mesh.skeleton ? SkeletonGetJoint(mesh.skeleton, name) : nullptr;
    size_t index = joint ? size_t(SkeletonGetJointIndex(*mesh.skeleton, joint)) : SIZE_MAX;
    return index < mesh.bones.count ? mesh.bones[index] : nullptr;
}

Bone *ObjectGetBone(const Object &object, uint16_t index) {
    const SkeletalMesh *mesh = ObjectGetData<SkeletalMesh>(&object);
    return mesh && index < mesh->bones.count ? mesh->bones[index] : nullptr;
}

// Saved text speaks of all bones that there were. The skeleton may be missing by now, or have fewer joints:
// what is set of the others, and what hangs from them, is kept for the next saving.
Bone *SkeletalMeshGetBoneAt(SkeletalMesh *mesh, uint16_t index) {
    bool is_known = index < UINT16_MAX && mesh->skeleton.uid();
    if (is_known && ObjectIsBeingLoaded(*mesh->object)) add_bones(mesh, index + size_t(1));
    return index < mesh->bones.count ? mesh->bones[index] : nullptr;
}

// Zeros, which move nothing, for a bone whose joint is gone or has no inverse.
static mat4 get_skin_matrix(const SkeletalMesh &mesh, const Bone &bone) {
    const Skeleton *skeleton = mesh.skeleton;
    if (!skeleton || bone.index >= skeleton->joints.size()) return {};
    mat4 skin = mat4_mul(bone.pose_matrix, skeleton->joints[bone.index].inverse_matrix);
    return mat4_is_finite(skin) ? skin : mat4();
}

static mat4 get_pose(const Bone &bone) {
    const Bone *parent = BoneGetParent(bone);
    const mat4 &basis = bone.transform.basis_matrix;
    return parent ? mat4_mul(parent->pose_matrix, basis) : basis;
}

// Calls visit(bone, parent) for all bones, parents first; a root has none, nor has one whose joint is gone.
template <class Visit> static void visit_down(SkeletalMesh *mesh, Visit visit) {
    std::span<const uint16_t> order;
    if (Skeleton *skeleton = mesh->skeleton) order = SkeletonGetOrder(skeleton);
    for (uint16_t index : order) {
        if (index < mesh->bones.count) visit(mesh->bones[index], BoneGetParent(*mesh->bones[index]));
    }
    for (size_t i = order.size(); i < mesh->bones.count; ++i) visit(mesh->bones[i], nullptr);
}

void BonePoseChildren(Bone *moved) {
    std::vector<bool> has_moved(moved->skeletalmesh->bones.count);
    has_moved[moved->index] = true;
    visit_down(moved->skeletalmesh, [&](Bone *bone, const Bone *parent) {
        if (!parent || !has_moved[parent->index]) return;
        bone->pose_matrix = get_pose(*bone);
        has_moved[bone->index] = true;
    });
}

// Bones that their bodies have moved take along what hangs from them, as animation and constraints have posed
// it.
static void follow_bodies(SkeletalMesh *mesh) {
    std::vector<mat4> posed(mesh->bones.count);
    for (const Bone *bone : mesh->bones) posed[bone->index] = bone->pose_matrix;
    visit_down(mesh, [&](Bone *bone, const Bone *parent) {
        if (parent && parent->pose_matrix != posed[parent->index]) {
            mat4 place = mat4_mul(mat4_inverse(posed[parent->index]), bone->pose_matrix);
            bone->pose_matrix =
                mat4_is_finite(place) ? mat4_mul(parent->pose_matrix, place) : get_pose(*bone);
        }
        if (bone->physicobject) PhysicObjectUpdate(bone->physicobject);
    });
}

// A chain that reaches for something asks the constraints of its bones itself.
static void evaluate_constraints(const SkeletalMesh &mesh) {
    for (Bone *bone : mesh.bones) {
        for (Constraint *constraint : bone->constraints) {
            if (!(constraint->flags & kConstraintEnabled) || bone->flags & kBoneSolved) continue;
            ConstraintEvaluate(constraint);
            BonePoseChildren(bone);
        }
    }
}

bool SkeletalMeshUpdatePose(SkeletalMesh *mesh, bool with_physics) {
    ProfilerZone zone("SkeletalMeshUpdatePose");
    RefHold hold;
    for (Bone *bone : mesh->bones) {
        bone->pose_matrix = get_pose(*bone);
        bone->flags &= ~kBoneSolved;
    }
    ObjectRaise(mesh->object, kOnBegin);
    evaluate_constraints(*mesh);
    ObjectRaise(mesh->object, kOnEnd);
    auto has_body = [](const Bone *bone) { return bone->physicobject; };
    if (with_physics && std::any_of(mesh->bones.begin(), mesh->bones.end(), has_body)) follow_bodies(mesh);
    bool has_moved = false;
    for (Bone *bone : mesh->bones) {
        mat4 skin = get_skin_matrix(*mesh, *bone);
        has_moved |= memcmp(&skin, &bone->skin_matrix, sizeof skin) != 0;
        bone->skin_matrix = skin;
    }
    mesh->has_moved |= has_moved;
    return has_moved;
}

bool SkeletalMeshCalculatePose(SkeletalMesh *mesh) {
    ProfilerZone zone("SkeletalMeshCalculatePose");
    RefHold hold;
    SkeletalMeshFollowSkeleton(mesh);
    if (mesh->mesh) MeshBuildCache(mesh->mesh); // may run a side file, which is a script
    if (!mesh->mesh) return false;
    Geometry *geometry = &mesh->mesh->geometry;
    std::optional<LocalBounds> box = SkinVertices(geometry, mesh->bones);
    mesh->localbounds = box.value_or(geometry->localbounds);
    return box.has_value();
}

// Gives OpenGL the vertices as the bones have them. What can't be had isn't asked for in every frame.
static void update_buffer(SkeletalMesh *mesh) {
    if (!mesh->mesh) return;
    if (!DeformedMeshIsOutdated(*mesh) && !(mesh->has_moved && mesh->vertex_buffer)) return;
    SkeletalMeshCalculatePose(mesh);
    ProfilerZone zone("SkeletalMeshUpdate");
    if (mesh->mesh) DeformedMeshUpload(mesh);
    mesh->has_moved = false;
}

void SkeletalMeshUpdateBounds(SkeletalMesh *mesh, Object *object) {
    if (!mesh->skeleton) return ObjectSetScaleBox(object);
    ProfilerZone zone("SkeletalMeshUpdateBounds");
    RefHold hold;
    SkeletalMeshUpdatePose(mesh, true);
    if (!mesh->skeleton) return; // a script took it away meanwhile
    SkeletalMeshFollowSkeleton(mesh);
    if (mesh->mesh) {
        update_buffer(mesh);
    } else {
        bound_bones(mesh);
    }
    DeformedMeshSetBounds(object, mesh->localbounds);
}

void SkeletalMeshBindPart(SkeletalMesh *mesh, int lod, size_t part) {
    ProfilerZone zone("SkeletalMeshSetLOD");
    update_buffer(mesh);
    DeformedMeshBindPart(mesh, lod, part);
}

ObjectShape SkeletalMeshGetShape(SkeletalMesh *mesh) {
    SkeletalMeshFollowSkeleton(mesh);
    return DeformedMeshGetShape(mesh);
}

bool SkeletalMeshGetPose(const SkeletalMesh &mesh, Pose *pose) {
    if (!pose || !mesh.bones.count) return false;
    pose->matrices.clear();
    for (const Bone *bone : mesh.bones) pose->matrices.push_back(bone->transform.basis_matrix);
    return true;
}

bool SkeletalMeshSetPose(SkeletalMesh *mesh, const Pose *pose) {
    if (!pose || !mesh->bones.count || pose->matrices.size() != mesh->bones.count) return false;
    for (Bone *bone : mesh->bones) BoneDecomposeBasis(bone, pose->matrices[bone->index]);
    return true;
}

void SkeletalMeshWriteLua(SkeletalMesh *mesh, LuaText *text) {
    SkeletalMeshFollowSkeleton(mesh);
    uint32_t uid = mesh->skeleton.uid();
    if (!uid) return;
    LuaTextPrint(text, "msh:SetSkeleton(Lib:GetSkeleton(%u))\n", uid);
    for (const Bone *bone : mesh->bones) {
        LuaTextLocal(text, "bon", "msh:GetBoneAt(%d)", bone->index);
        ScriptSave(text, "bon", bone);
    }
    DeformedMeshWriteMaterials(*mesh, text);
}
