#include "objs/navigation/tuvo_chunkymesh.h"

#include "objs/math/tuvo_vector.h"

#include <algorithm>

struct ChunkItem {
    vec2 min, max; // of the triangle
    uint32_t triangle;
};

// The nodes below follow their node.
static void subdivide(ChunkyMesh *mesh, std::span<ChunkItem> items, uint32_t most,
                      std::span<const uint32_t> triangles) {
    size_t index = mesh->nodes.size();
    vec2 min = items[0].min, max = items[0].max;
    for (const ChunkItem &item : items) {
        min = VecMin(min, item.min);
        max = VecMax(max, item.max);
    }
    mesh->nodes.push_back({min, max, uint32_t(mesh->triangles.size() / 3), 0, 0});
    if (items.size() <= most) {
        mesh->nodes[index].count = uint32_t(items.size());
        for (const ChunkItem &item : items) {
            auto corners = triangles.subspan(item.triangle * size_t(3), 3);
            mesh->triangles.insert(mesh->triangles.end(), corners.begin(), corners.end());
        }
    } else {
        float vec2::*axis = max.y - min.y > max.x - min.x ? &vec2::y : &vec2::x;
        size_t half = items.size() / 2;
        std::ranges::nth_element(items, items.begin() + ptrdiff_t(half), {},
                                 [&](const ChunkItem &item) { return item.min.*axis; });
        subdivide(mesh, items.first(half), most, triangles);
        subdivide(mesh, items.subspan(half), most, triangles);
    }
    mesh->nodes[index].end = uint32_t(mesh->nodes.size());
}

ChunkyMesh chunkymesh_create(std::vector<vec3> vertices, std::span<const uint32_t> triangles,
                             uint32_t triangles_per_chunk) {
    ChunkyMesh mesh;
    mesh.vertices = std::move(vertices);
    std::vector<ChunkItem> items;
    items.reserve(triangles.size() / 3);
    for (uint32_t i = 0; i < triangles.size() / 3; ++i) {
        auto corners = triangles.subspan(i * size_t(3), 3);
        if (std::ranges::max(corners) >= mesh.vertices.size()) continue;
        vec3 a = mesh.vertices[corners[0]], b = mesh.vertices[corners[1]], c = mesh.vertices[corners[2]];
        if (!std::isfinite(VecSum(a) + VecSum(b) + VecSum(c))) continue;
        vec3 min = VecMin(a, VecMin(b, c)), max = VecMax(a, VecMax(b, c));
        mesh.min = items.empty() ? min : VecMin(mesh.min, min);
        mesh.max = items.empty() ? max : VecMax(mesh.max, max);
        items.push_back({{min.x, min.z}, {max.x, max.z}, i});
    }
    mesh.triangles.reserve(triangles.size());
    if (!items.empty()) subdivide(&mesh, items, triangles_per_chunk, triangles);
    return mesh;
}

std::vector<std::span<const int32_t>> chunkymesh_get_overlapping(const ChunkyMesh &mesh, vec2 min, vec2 max) {
    std::vector<std::span<const int32_t>> chunks;
    for (size_t i = 0; i < mesh.nodes.size();) {
        const ChunkyMesh::Node &node = mesh.nodes[i];
        if (min.x > node.max.x || max.x < node.min.x || min.y > node.max.y || max.y < node.min.y) {
            i = node.end;
            continue;
        }
        if (node.count)
            chunks.push_back(
                std::span(mesh.triangles).subspan(node.first * size_t(3), node.count * size_t(3)));
        ++i;
    }
    return chunks;
}
