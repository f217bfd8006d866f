// Moves the packed vertices of a geometry: towards those of another one, or with the points of its hull.
#pragma once

#include "objs/mesh/tuvo_geometry.h"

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

// Changes the packed vertices; there are as many in both, and the cache holds what they were. Places add up
// what each call moves them by, and the box grows with them. All else goes from where the calls before have
// left it.
void GeometryBlend(Geometry *geometry, const Geometry &goal, uint32_t options, float weight,
                   LocalBounds *bounds);

// Where a point of the hull is now, and where the surface faces there.
struct DrapedPoint {
    vec3 place, normal;
};
// False, and nothing happens, when the hull has other points, or vertices that the geometry has no more.
bool GeometryDrape(Geometry *geometry, std::span<const DrapedPoint> points);
