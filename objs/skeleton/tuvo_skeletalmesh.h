// An object that shows a mesh bent by bones. Each bone follows its parent, and the vertices follow the bones
// that their weights name.
//
//     basis_matrix   relative to the parent bone; scripts and animation write it
//     pose_matrix    in the object's space, made from it in every update
//     skin_matrix    from where the bone was when the mesh was bound to where it is
//
// Vertices are bent again only once a bone has moved.
#pragma once

#include "objs/mesh/tuvo_deformedmesh.h"
#include "objs/object/tuvo_bone.h"
#include "objs/skeleton/tuvo_pose.h"
#include "objs/skeleton/tuvo_skeleton.h"

struct SkeletalMesh : DeformedMesh { // its mesh is the skeleton's
    AssetUse<Skeleton> skeleton;
    List<Bone, uint16_t> bones; // one a joint as they were when the skeleton was set
    LocalBounds localbounds;    // of the bent vertices
    bool has_moved = false;     // since the vertices were given to OpenGL
};

SkeletalMesh *SkeletalMeshNew(Object *object);
void SkeletalMeshFree(SkeletalMesh *mesh);

// Makes new bones, in the bind pose. Null takes all away.
void SkeletalMeshSetSkeleton(SkeletalMesh *mesh, Skeleton *skeleton);
void SkeletalMeshSetBindPose(SkeletalMesh *mesh);
// The skeleton may get another mesh at any time. Whoever needs to know it before the next update calls this.
void SkeletalMeshFollowSkeleton(SkeletalMesh *mesh);

Bone *SkeletalMeshGetBone(const SkeletalMesh &mesh, const char *joint); // of the last joint of the name
Bone *SkeletalMeshGetBoneAt(SkeletalMesh *mesh, uint16_t index);

// Makes the matrices of all bones, with physics also from what their bodies do. Gives whether one has moved.
bool SkeletalMeshUpdatePose(SkeletalMesh *mesh, bool with_physics);
// Puts the bent vertices in the place of the geometry's packed ones. False for a mesh that can't be bent.
bool SkeletalMeshCalculatePose(SkeletalMesh *mesh);

// Of the bones' basis matrices. False when the pose isn't of as many bones.
bool SkeletalMeshGetPose(const SkeletalMesh &mesh, Pose *pose);
bool SkeletalMeshSetPose(SkeletalMesh *mesh, const Pose *pose);

void SkeletalMeshWriteLua(SkeletalMesh *mesh, LuaText *text); // for the variable "msh"

// As the table of kinds asks for it.
void SkeletalMeshUpdateBounds(SkeletalMesh *mesh, Object *object);
void SkeletalMeshBindPart(SkeletalMesh *mesh, int lod, size_t part);
ObjectShape SkeletalMeshGetShape(SkeletalMesh *mesh);
