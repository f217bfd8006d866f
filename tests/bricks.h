// Chunks without cutting: a wall of bricks.
#pragma once

#include "objs/fracture/tuvo_fracture.h"
#include "objs/mesh/tuvo_surface.h"

// The front, which looks along Z, is a second primitive if there are two.
inline void MakeBox(Geometry *geometry, vec3 half, uint16_t primitives) {
    static constexpr uint32_t kElements[] = {0, 2, 3, 0, 3, 1, 0, 1, 5, 0, 5, 4, 2, 6, 7, 2, 7, 3,
                                             0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5, 4, 5, 7, 4, 7, 6};
    GeometryAllocVertexArray(geometry, 8, false, false, false, 0, false, 0);
    for (int i = 0; i < 8; ++i) {
        vec3 corner = {i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f};
        geometry->vertices[size_t(i)].position = half * corner;
    }
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    GeometryCalculateLocalBounds(geometry);
    GeometryAllocPrimitives(geometry, primitives, 36);
    GeometrySetPrimitive(geometry, 0, "all", 4, primitives == 1 ? 36 : 30);
    if (primitives == 2) GeometrySetPrimitive(geometry, 1, "", 4, 6);
    geometry_set_elements(&geometry->lods[0], kElements);
    geometry->flags |= fResident | fKeepData;
}

// Rows of them along X, one above the other along Y.
inline void MakeBricks(Fracture *fracture, int columns, int rows, vec3 half, int32_t options) {
    MakeBox(&fracture->mesh->geometry, half * vec3{float(columns), float(rows), 1}, 1);
    FractureAllocChunks(fracture, uint16_t(columns * rows));
    for (int i = 0; i < columns * rows; ++i) {
        FractureChunk *chunk = FractureGetChunk(fracture, uint16_t(i));
        MakeBox(&chunk->mesh->geometry, half, 2);
        chunk->options = options;
        vec3 place = {float(2 * (i % columns) + 1 - columns), float(2 * (i / columns) + 1 - rows), 0};
        chunk->local_matrix = mat4_set_loc(mat4_identity(), place * half);
    }
    ++fracture->revision;
}
