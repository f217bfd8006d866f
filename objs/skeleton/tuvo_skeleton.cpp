/*
 * Keeps a skeleton's joints and derives from them the parent that each one follows and an order
 * with parents first. Both lists are made on request; an empty parents list marks them as
 * outdated, and replacing or setting joints empties it. Joint data and meshes are checked before
 * they are taken, and a refused one is logged and leaves what was there.
 */
#include "objs/skeleton/tuvo_skeleton.h"

#include "objs/base/tuvo_log.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"

#include <algorithm>
#include <cstring>

// Joints go to and from saved text as raw bytes, so the size is part of the format: 32 for the
// name, 4 for the parent and 64 for each matrix make 164.
static_assert(sizeof(Joint) == 164);

Skeleton *SkeletonNew(const char *name) {
    Skeleton *skeleton = new Skeleton;
    skeleton->asset = LibBindAsset(name, skeleton);
    return skeleton;
}

// A fault is the reason why something doesn't fit, or null.
static bool is_accepted(const Skeleton &skeleton, const char *what, const char *fault) {
    if (!fault) return true;
    LogPrint("The %s of the skeleton \"%s\" is refused: %s. Export both again.\n", what,
             skeleton.asset ? skeleton.asset->name : "", fault);
    return false;
}

// The old array's address and size must be handed over before the move, which puts another array
// in its place.
static void replace_joints(Skeleton *skeleton, std::vector<Joint> joints) {
    LvmInvalidatePointer(skeleton->joints.data(), skeleton->joints.size() * sizeof(Joint));
    skeleton->joints = std::move(joints);
    skeleton->parents.clear();
}

Skeleton *SkeletonFree(Skeleton *skeleton) {
    if (!AssetRelease(skeleton)) return skeleton;
    replace_joints(skeleton, {});
    skeleton->mesh = nullptr;
    RefRetire(skeleton);
    return nullptr;
}

// Each walk upwards marks joints with its start and ends at a marked one; meeting its own mark
// means that it went round a loop. With the parents 1, 2, 1 the walk from 0 marks all three and
// comes back to 1: joints 1 and 2 become roots, and 0 still follows 1.
static std::vector<int32_t> find_parents(const std::vector<Joint> &joints) {
    std::vector<int32_t> parents;
    for (const Joint &joint : joints) {
        // The cast makes a huge number of -1, so one comparison refuses negative indices and those
        // past the end.
        size_t parent = size_t(joint.parent_index);
        bool counts = parent < joints.size() && mat4_is_finite(mat4_inverse(joints[parent].bind_matrix));
        parents.push_back(counts ? joint.parent_index : -1);
    }
    std::vector<int32_t> passed_from(joints.size(), -1);
    for (int32_t start = 0; start < int32_t(joints.size()); ++start) {
        int32_t joint = start;
        for (; joint >= 0 && passed_from[size_t(joint)] < 0; joint = parents[size_t(joint)])
            passed_from[size_t(joint)] = start;
        // What an earlier start has marked is free of loops by now, so each joint is marked just
        // once.
        if (joint < 0 || passed_from[size_t(joint)] != start) continue;
        while (joint >= 0) joint = std::exchange(parents[size_t(joint)], -1); // round the loop
    }
    return parents;
}

// Climbs from each joint to the first one already listed and appends that way reversed. The
// parents 1, 2, -1 give the way 0, 1, 2 and so the order 2, 1, 0; the other two starts add
// nothing.
static std::vector<uint16_t> find_order(const std::vector<int32_t> &parents) {
    std::vector<uint16_t> order, way;
    std::vector<bool> is_found(parents.size());
    for (size_t start = 0; start < parents.size(); ++start) {
        for (int32_t joint = int32_t(start); joint >= 0 && !is_found[size_t(joint)];
             joint = parents[size_t(joint)]) {
            is_found[size_t(joint)] = true;
            way.push_back(uint16_t(joint));
        }
        order.insert(order.end(), way.rbegin(), way.rend());
        way.clear();
    }
    return order;
}

static void follow_joints(Skeleton *skeleton) {
    if (!skeleton->parents.empty()) return;
    skeleton->parents = find_parents(skeleton->joints);
    skeleton->order = find_order(skeleton->parents);
}

// The span shows the skeleton's own list, so it must not be kept across a change of the joints.
std::span<const int32_t> SkeletonGetParents(Skeleton *skeleton) {
    follow_joints(skeleton);
    return skeleton->parents;
}

std::span<const uint16_t> SkeletonGetOrder(Skeleton *skeleton) {
    follow_joints(skeleton);
    return skeleton->order;
}

Joint *SkeletonGetJoint(Skeleton *skeleton, const char *name) {
    if (!name) return nullptr;
    for (size_t i = skeleton->joints.size(); i-- > 0;) {
        if (std::string_view(skeleton->joints[i].name) == name) return &skeleton->joints[i];
    }
    return nullptr;
}

int SkeletonGetJointIndex(const Skeleton &skeleton, const Joint *joint) {
    for (size_t i = skeleton.joints.size(); i-- > 0;) {
        if (&skeleton.joints[i] == joint) return int(i);
    }
    return -1;
}

// The derived lists hold indices, not names, so they stay valid here.
bool SkeletonRenameJoint(Skeleton *skeleton, uint16_t index, const char *name) {
    if (index >= skeleton->joints.size()) return false;
    std::vector<const Joint *> all;
    for (const Joint &joint : skeleton->joints) all.push_back(&joint);
    utils_make_unique_name(
        skeleton->joints[index].name, name,
        [&](const char *wanted) { return SkeletonGetJoint(skeleton, wanted); }, all);
    return true;
}

// A parent outside the list becomes -1, but a loop is let in, since find_parents cuts it. The
// inverse is made here to keep both matrices in step.
bool SkeletonSetJoint(Skeleton *skeleton, uint16_t index, const char *name, int32_t parent_index,
                      const mat4 &bind_matrix) {
    std::vector<Joint> &joints = skeleton->joints;
    if (index >= joints.size()) return false;
    Joint *joint = &joints[index];
    utils_copy_text(joint->name, name ? name : "");
    joint->parent_index = size_t(parent_index) < joints.size() ? parent_index : -1;
    joint->bind_matrix = bind_matrix;
    joint->inverse_matrix = mat4_inverse(bind_matrix);
    skeleton->parents.clear();
    return true;
}

// New joints name joint 0 as their parent, and so does joint 0 itself; find_parents leaves that
// one a root.
void SkeletonAllocJoints(Skeleton *skeleton, uint16_t count) {
    replace_joints(skeleton, std::vector<Joint>(count));
}

// Bytes after the last whole joint are ignored: 400 bytes give two joints of 164 and leave 72
// over.
void SkeletonSetJointData(Skeleton *skeleton, std::string_view data, uint32_t size) {
    size_t count = size / sizeof(Joint);
    const char *fault = size > data.size()   ? "it is shorter than its text says"
                        : count > UINT16_MAX ? "it holds more than 65535 joints"
                                             : nullptr;
    if (!is_accepted(*skeleton, "joint data", fault)) return;
    std::vector<Joint> joints(count);
    if (count) memcpy(static_cast<void *>(joints.data()), data.data(), count * sizeof(Joint));
    // A name that fills its whole field would otherwise be read on into the parent index.
    for (Joint &joint : joints) joint.name[kNameLength] = '\0';
    replace_joints(skeleton, std::move(joints));
}

// The side file with the weights may be missing: then there is nothing to object to.
static const char *mesh_fault(const Skeleton &skeleton, Mesh *mesh) {
    // The answer holds for the joints of this moment. Replacing them later doesn't check the bound
    // mesh again; SkinVertices copes with indices that have no bone.
    Geometry *geometry = &mesh->geometry;
    if (!geometry->vertexconfig.switches.weights) return "its vertices have no weights";
    geometry_need(geometry, &geometry->weights, "weight");
    auto fits = [&](const Weight &weight) { return weight.joint_index < skeleton.joints.size(); };
    return std::ranges::all_of(SideDataItems<Weight>(geometry->weights), fits)
               ? nullptr
               : "its weights name joints that there aren't";
}

bool SkeletonVerifyMesh(const Skeleton &skeleton, Mesh *mesh) { return mesh && !mesh_fault(skeleton, mesh); }

// Null skips the check and unbinds. A refused mesh leaves the one bound before in place, unless
// the skeleton is loading.
bool SkeletonSetMesh(Skeleton *skeleton, Mesh *mesh) {
    if (mesh && !is_accepted(*skeleton, "mesh", mesh_fault(*skeleton, mesh))) {
        // Only one of the two files may be new: the next saving still names the mesh.
        bool is_loading = skeleton->asset && skeleton->asset->flags & kAssetLoading;
        if (is_loading && mesh->asset) skeleton->mesh.missing = mesh->asset->uid;
        return false;
    }
    skeleton->mesh = mesh;
    return true;
}

void SkeletonCalculateLocalBounds(Skeleton *skeleton) {
    BoundsSetAround(&skeleton->localbounds, skeleton->joints,
                    [](const Joint &joint) { return mat4_get_loc(joint.bind_matrix); });
}

void SkeletonWriteLua(const Skeleton *skeleton, LuaText *text) {
    LuaTextLocal(text, "skl", "Skeleton.New(%q)", skeleton->asset->name);
    LuaTextLocal(text, "bnd", "skl.localbounds");
    ScriptSave(text, "bnd", &skeleton->localbounds);
    std::string_view joints = geometry_bytes(skeleton->joints);
    if (!joints.empty())
        LuaTextPrint(text, "Skeleton.SetJointData(skl,\"%s\",%d)\n", utils_escape_bytes(joints),
                     joints.size());
    // Has to come after the joints: SkeletonSetMesh compares the weights with those that are there
    // when the text runs.
    if (uint32_t uid = skeleton->mesh.uid()) LuaTextPrint(text, "skl:SetMesh(Lib:GetMesh(%u))\n", uid);
}
