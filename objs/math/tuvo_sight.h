// A segment that looks for the nearest of many triangles: those of a mesh, or the faces of a box.
//
// Corners are taken to where the segment runs up the Z axis from the origin. There it meets a triangle whose
// corners surround the axis. Neighbours decide that from the same numbers, so nothing passes between them,
// and it doesn't matter how small they are or how far from the world's origin.
#pragma once

#include "objs/math/tuvo_matrix.h"

struct Sight {
    vec3 start;
    mat3 axes;         // in the world; the third is the segment's direction
    float nearest = 0; // the distance to what it met; the segment's length while that is nothing
    vec3 normal;       // of the triangle there, on the side from where its corners run counter-clockwise
};

Sight SightAlong(vec3 start, vec3 end);
mat4 SightView(const Sight &sight, const mat4 &matrix); // from the matrix's space to the segment's
inline vec3 SightPoint(const Sight &sight) { return sight.start + sight.axes.r2 * sight.nearest; }

bool sight_meets_at(Sight *sight, float along, vec3 across);

// Whether the segment meets this triangle, given in its own space, before all others so far. Culling leaves
// out triangles seen from behind.
inline bool SightMeets(Sight *sight, vec3 a, vec3 b, vec3 c, bool cull) {
    auto side = [](vec3 a, vec3 b) { return a.x * b.y - a.y * b.x; };
    float u = side(b, c), v = side(c, a), w = side(a, b);
    if ((u > 0 || v > 0 || w > 0) && (cull || u < 0 || v < 0 || w < 0)) return false;
    float along = (u * a.z + v * b.z + w * c.z) / (u + v + w);
    return along > 0 && along < sight->nearest && sight_meets_at(sight, along, Vec3Cross(b - a, c - a));
}
bool SightMeetsBox(Sight *sight, const bbox &box, bool cull); // given in the world
