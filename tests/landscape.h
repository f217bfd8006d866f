// A hilly square of size x size places, from -1 to 1 on x and y, as a geometry with normals.
#pragma once

#include "objs/mesh/tuvo_surface.h"

#include <cmath>
#include <vector>

inline void BuildLandscape(Geometry *geometry, uint32_t size) {
    GeometryAllocVertexArray(geometry, size * size, false, false, true, 0, false, 0);
    std::vector<uint32_t> elements;
    for (uint32_t i = 0; i < size * size; ++i) {
        float x = float(i % size) / float(size - 1) * 2 - 1, y = float(i / size) / float(size - 1) * 2 - 1;
        geometry->vertices[i].position = {x, y, 0.1f * std::sin(5 * x) * std::cos(4 * y)};
        if (i % size == size - 1 || i / size == size - 1) continue;
        for (uint32_t corner : {0u, 1u, size + 1, 0u, size + 1, size}) elements.push_back(i + corner);
    }
    GeometryAllocPrimitives(geometry, 1, uint32_t(elements.size()));
    GeometrySetPrimitive(geometry, 0, "all", 4, uint32_t(elements.size()));
    geometry_set_elements(&geometry->lods[0], elements);
    GeometryCalculateNormals(geometry, false);
    GeometryCalculateLocalBounds(geometry);
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
}
