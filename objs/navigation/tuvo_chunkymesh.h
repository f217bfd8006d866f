// The triangles that maps are built from, in chunks of neighbours, so that a tile looks only at those near
// it.
//
// Everything that maps keep lies in the space of the navigation library, whose y points up.
#pragma once

#include "objs/math/tuvo_types.h"

#include <cstdint>
#include <span>
#include <vector>

inline vec3 map_from_world(vec3 p) { return {p.x, p.z, -p.y}; }
inline vec3 map_to_world(vec3 p) { return {p.x, -p.z, p.y}; }

struct ChunkyMesh {
    struct Node {
        vec2 min, max;         // along x and z
        uint32_t first, count; // of the chunk's triangles; none for a node that has others below it
        uint32_t end;          // the node after those below
    };
    std::vector<vec3> vertices;
    std::vector<int32_t> triangles; // three vertices each, chunk by chunk
    std::vector<Node> nodes;
    vec3 min, max;
};

ChunkyMesh chunkymesh_create(std::vector<vec3> vertices, std::span<const uint32_t> triangles,
                             uint32_t triangles_per_chunk);
// The triangles of all chunks that overlap the rectangle or touch it.
std::vector<std::span<const int32_t>> chunkymesh_get_overlapping(const ChunkyMesh &mesh, vec2 min, vec2 max);
