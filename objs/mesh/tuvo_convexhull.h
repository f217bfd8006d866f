// A geometry as distinct points and triangles over them, for what doesn't care that vertices are split where
// normals or texture coordinates differ. Each part is built on demand and stays; the side files keep it.
#pragma once

#include "objs/base/tuvo_utils.h"
#include "objs/mesh/tuvo_geometry.h"

#include <algorithm>

// Vertices that count as one: those of equal hash whose places lie within 0.001. Group k holds the vertices
// of ranges[k] in the list.
struct VertexGroups {
    std::vector<uint32_t> vertices;
    std::vector<HullPoint> ranges;
};
template <class Hash, class Place> VertexGroups geometry_group(uint32_t count, Hash hash_of, Place place_of);
template <class Place> VertexGroups geometry_group(uint32_t count, Place place_of); // by the place alone
// The group that each vertex is in, kNoPoint for none.
std::vector<uint32_t> geometry_group_of(std::span<const uint32_t> vertices, std::span<const HullPoint> ranges,
                                        size_t vertex_count);

// Null or false when the geometry has nothing to build from.
ConvexHullData *GeometryBuildConvexHull(Geometry *geometry);
TriangleMeshData *GeometryBuildTriangleMesh(Geometry *geometry);
SideData *GeometryBuildTriangleEdges(Geometry *geometry);

// Moves the points to where the packed vertices are now.
void GeometryUpdateConvexHull(Geometry *geometry, bool deformed);
std::vector<vec3> geometry_hull_points(const Geometry &geometry, std::string_view packed);
void geometry_free_convex_hull(Geometry *geometry); // and what is built over its points

// Rounds vertices to three decimals and makes one of those that are equal then. Gives the fraction that went.
float geometry_weld_vertices(Geometry *geometry);

template <class Hash, class Place> VertexGroups geometry_group(uint32_t count, Hash hash_of, Place place_of) {
    std::vector<uint64_t> sorted(count);
    for (uint32_t i = 0; i < count; ++i) sorted[i] = uint64_t(hash_of(i)) << 32 | i;
    std::sort(sorted.begin(), sorted.end());

    VertexGroups groups;
    groups.vertices.reserve(count);
    uint64_t opening = 0;
    for (uint64_t entry : sorted) {
        uint32_t vertex = uint32_t(entry);
        if (groups.ranges.empty() || entry >> 32 != opening >> 32 ||
            !(VecDistance(place_of(vertex), place_of(uint32_t(opening))) < 0.001f)) {
            groups.ranges.push_back({uint32_t(groups.vertices.size()), 0});
            opening = entry;
        }
        groups.vertices.push_back(vertex);
        ++groups.ranges.back().count;
    }
    return groups;
}

template <class Place> VertexGroups geometry_group(uint32_t count, Place place_of) {
    auto hash = [&](uint32_t i) {
        vec3 place = place_of(i);
        return UtilsHash({reinterpret_cast<const char *>(&place), sizeof place});
    };
    return geometry_group(count, hash, place_of);
}
