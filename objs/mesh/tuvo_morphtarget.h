// One of the meshes that a dynamic mesh is drawn towards, and how far.
#pragma once

#include "objs/mesh/tuvo_blend.h"
#include "objs/mesh/tuvo_dynamicmesh.h"

struct MorphTarget : Named {
    DynamicMesh *dynamicmesh = nullptr; // owner
    AssetUse<Mesh> mesh;                // with as many vertices as the owner's
    uint32_t options = fPosition;
    float weight = 0;
};

// Only dynamic meshes make and free them. The text is "name" or "name@uid".
MorphTarget *MorphTargetNew(DynamicMesh *owner, const char *text);
void MorphTargetFree(MorphTarget *target);

void MorphTargetRename(MorphTarget *target, const char *name); // to the nearest name that is free

enum MorphResult : int32_t {
    kMorphSet = 0,
    kMorphNoMesh = -2,  // the owner has none
    kMorphOwnMesh = -3, // it is the owner's
    kMorphOtherVertices = -4,
};
MorphResult MorphTargetSetMesh(MorphTarget *target, Mesh *mesh);

void MorphTargetWriteLua(const MorphTarget *target, LuaText *text); // for the variable "mtr"
