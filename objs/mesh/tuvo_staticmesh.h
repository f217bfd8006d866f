// An object that shows a mesh as it is, a finer or a coarser one by its distance.
#pragma once

#include "objs/mesh/tuvo_materialslot.h"
#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_object.h"

enum LODMethod : int32_t { kClipEndRatio, kCustomRatio, kCustomDistance };

struct StaticMeshLOD {
    AssetUse<Mesh> mesh;
    std::vector<MaterialSlot> material_slots; // 255 at most
    float distance = 0;                       // up to which it is shown; the method says in which unit
};

struct StaticMesh {
    Object *object = nullptr; // owner
    int32_t lod_method = kClipEndRatio;
    int32_t lod_base = -1;           // gives the object its bounds; -1 without levels
    std::vector<StaticMeshLOD> lods; // 255 at most
};

int StaticMeshGetLOD(const StaticMesh &mesh, float clip_end); // -1 without levels
const MaterialSlot *StaticMeshGetMaterial(const StaticMesh &mesh, uint8_t lod, uint32_t key);
