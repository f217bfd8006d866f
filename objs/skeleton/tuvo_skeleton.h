// The skeleton asset: named joints, each with its place in the bind pose, and the mesh whose weights name
// them by index. Skinned meshes make a bone of every joint.
//
// Joints may be replaced at any time, and files name parents that can't be: whoever follows parents takes
// those of SkeletonGetParents.
#pragma once

#include "objs/base/tuvo_utils.h"
#include "objs/mesh/tuvo_mesh.h"

// As it lies in files.
struct Joint {
    char name[kNameLength + 1] = "";
    int32_t parent_index = 0; // -1 for a root
    mat4 bind_matrix;         // its place in the model at bind time
    mat4 inverse_matrix;      // of the same
};

struct Skeleton {
    Asset *asset = nullptr;
    AssetUse<Mesh> mesh;
    std::vector<Joint> joints;    // 65535 at most, in any order
    std::vector<int32_t> parents; // see SkeletonGetParents; empty when they are outdated, as is the order
    std::vector<uint16_t> order;
    LocalBounds localbounds;
};

Skeleton *SkeletonNew(const char *name);    // a name, or null
Skeleton *SkeletonFree(Skeleton *skeleton); // null when it was freed

// The parent that each joint follows, -1 for none: for a root, for one that leads back to itself, and below a
// joint whose place has no inverse.
std::span<const int32_t> SkeletonGetParents(Skeleton *skeleton);
std::span<const uint16_t> SkeletonGetOrder(Skeleton *skeleton); // of all joints, parents first

Joint *SkeletonGetJoint(Skeleton *skeleton, const char *name);           // the last of the name
int SkeletonGetJointIndex(const Skeleton &skeleton, const Joint *joint); // -1 for another skeleton's
bool SkeletonRenameJoint(Skeleton *skeleton, uint16_t index, const char *name);
bool SkeletonSetJoint(Skeleton *skeleton, uint16_t index, const char *name, int32_t parent_index,
                      const mat4 &bind_matrix);
void SkeletonAllocJoints(Skeleton *skeleton, uint16_t count); // in the place of all that there are
void SkeletonSetJointData(Skeleton *skeleton, std::string_view data, uint32_t size);

// False for a mesh without weights, or whose weights name joints that there aren't.
bool SkeletonVerifyMesh(const Skeleton &skeleton, Mesh *mesh);
bool SkeletonSetMesh(Skeleton *skeleton, Mesh *mesh); // null unbinds

void SkeletonCalculateLocalBounds(Skeleton *skeleton); // around the joints
void SkeletonWriteLua(const Skeleton *skeleton, LuaText *text);
