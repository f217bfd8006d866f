// Coarser versions of a geometry, cut out of its reduction tree: levels of detail that are kept, and what one
// view needs now.
#pragma once

#include "objs/math/tuvo_matrix.h"
#include "objs/mesh/tuvo_geometry.h"

// Replaces the levels after the first by as many as make up the count, or fewer when the mesh has no more
// steps. Gives the number of levels; -1, with nothing changed, when there is no reduction tree or the count
// is below 2. The larger lod_outline is, the coarser they are: 0.001 is a start, and at 0 nothing is left
// out.
int GeometryGenerateLODs(Geometry *geometry, uint8_t count);

struct AdaptView {
    mat4 model_view; // from the geometry into the camera's space
    mat4 projection;
    float near = 0;
    float details =
        0; // of what turns to the eye: the area on the near plane, times a million, that is refined
    float outline = 0; // of silhouettes

    bool operator==(const AdaptView &) const = default;
};

// What is left of the full mesh. Its arrays are used again and again.
struct AdaptedMesh {
    std::vector<uint32_t> stand_ins; // the vertex that stands for each
    std::vector<uint32_t> elements;
    uint32_t element_count = 0; // of those that count
    GeometryLOD lod;            // without elements
};

// False for a locked geometry and for one without a reduction tree.
bool GeometryAdapt(Geometry *geometry, const AdaptView &view, AdaptedMesh *adapted);
