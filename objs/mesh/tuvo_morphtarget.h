// One of the meshes that a dynamic mesh is drawn towards, and how far.
#pragma once

#include "objs/mesh/tuvo_dynamicmesh.h"

enum MorphOption : uint32_t {
    fPosition = 2,  // takes part at all, with places and normals
    fTexCoord0 = 4, // and its tangents; a bit for each layer
    fTexCoord1 = 8,
    fTexCoord2 = 16,
    fTexCoord3 = 32,
    fColor0 = 64, // likewise
    fColor1 = 128,
    fColor2 = 256,
    fColor3 = 512,
};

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
