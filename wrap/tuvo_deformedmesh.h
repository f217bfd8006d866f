// What scripts do with the materials of objects that deform a mesh:
//     method("SetMaterial", Materials<SkeletalMesh>::set),
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/mesh/tuvo_deformedmesh.h"

template <class Record> struct Materials {
    // The mask is the cap of a single layer. Each has materials of its own.
    static bool set(Record *mesh, uint8_t lod, int32_t mask, uint16_t primitive, Material *material) {
        return DeformedMeshSetMaterial(mesh, lod, uint32_t(mask), primitive, material);
    }
    static bool copy(Record *mesh, uint8_t lod, int32_t from, int32_t to) {
        return DeformedMeshCopyMaterials(mesh, lod, uint32_t(from), uint32_t(to));
    }
    static Material *get(Record *mesh, uint8_t lod, int32_t mask, uint16_t primitive) {
        return DeformedMeshGetMaterial(*mesh, lod, uint32_t(mask), primitive);
    }
};
