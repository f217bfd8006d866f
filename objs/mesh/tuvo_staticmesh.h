// An object that shows a mesh as it is, a finer or a coarser one by its distance.
#pragma once

#include "objs/mesh/tuvo_materialslot.h"
#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_objectkind.h"

enum LODMethod : int32_t { kClipEndRatio, kCustomRatio, kCustomDistance };

struct StaticMeshLOD {
    AssetUse<Mesh> mesh;
    MaterialSlots material_slots; // 255 at most; their lod is this one's index
    float distance = 0;           // up to which it is shown; the method says in which unit
};

struct StaticMesh {
    Object *object = nullptr; // owner
    int32_t lod_method = kClipEndRatio;
    int32_t lod_base = -1;           // gives the object its bounds; -1 before the first level
    std::vector<StaticMeshLOD> lods; // 255 at most
};

StaticMesh *StaticMeshNew(Object *object);
void StaticMeshFree(StaticMesh *mesh);

int StaticMeshAddLOD(StaticMesh *mesh); // the new level's index, -1 when there is no room for one more
bool StaticMeshSetMesh(StaticMesh *mesh, uint8_t lod, Mesh *shown);
bool StaticMeshRemoveLOD(StaticMesh *mesh, int32_t lod); // all for a negative one
bool StaticMeshSwapLODs(StaticMesh *mesh, uint8_t a, uint8_t b);
int StaticMeshGetLOD(const StaticMesh &mesh,
                     float clip_end); // for the distance to the camera; -1 without levels

bool StaticMeshSetMaterial(StaticMesh *mesh, uint8_t lod, uint32_t key, uint16_t primitive,
                           Material *material);
const MaterialSlot *StaticMeshGetMaterial(const StaticMesh &mesh, uint8_t lod, uint32_t key);
// In the last level that has materials for the first key.
bool StaticMeshCopyMaterials(StaticMesh *mesh, uint32_t from, uint32_t to);

void StaticMeshWriteLua(const StaticMesh *mesh, LuaText *text); // for the variable "msh"

// As the table of kinds asks for it.
void StaticMeshUpdateBounds(StaticMesh *mesh, Object *object);
int StaticMeshCountLODs(const StaticMesh *mesh);
int StaticMeshSelectLOD(const StaticMesh *mesh, const Camera &camera);
ShownPart StaticMeshGetPart(const StaticMesh *mesh, int lod, size_t part);
void StaticMeshBindPart(const StaticMesh *mesh, int lod, size_t part);
Material *StaticMeshGetPartMaterial(const StaticMesh *mesh, int lod, size_t part, uint32_t key,
                                    size_t primitive);
ObjectShape StaticMeshGetShape(const StaticMesh *mesh);
void StaticMeshSetShape(StaticMesh *mesh, const ObjectShape &shape);
