// Voronoi cells: of each site all that is nearer to it than to any other, within a convex hull.
#pragma once

#include "objs/math/tuvo_vector.h"

#include <cstdint>
#include <span>
#include <vector>

// A convex solid of closed triangles.
struct VoronoiCell {
    std::vector<vec3> points;
    std::vector<uint32_t> triangles; // three points each
};

// In the order of the sites, without those that are empty. Sites at one place get the same cell; a single
// site gets none.
std::vector<VoronoiCell> VoronoiCells(std::span<const vec3> sites, std::span<const vec3> hull);
