#include "objs/mesh/tuvo_surface.h"

#include "objs/math/tuvo_sight.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_mesh.h"

#include <algorithm>

// Adds up what triangles contribute to their corners, once for each group of vertices that share it.
template <class Sum> struct CornerSums {
    std::vector<uint32_t> group_of;
    std::vector<Sum> sums;

    CornerSums(const std::vector<Vertex> &vertices, bool separate) : sums(vertices.size()) {
        if (separate) return;
        uint32_t count = uint32_t(vertices.size());
        VertexGroups groups = geometry_group(count, [&](uint32_t i) { return vertices[i].position; });
        group_of = geometry_group_of(groups.vertices, groups.ranges, count);
    }
    Sum &operator[](uint32_t vertex) { return sums[group_of.empty() ? vertex : group_of[vertex]]; }
};

// Calls visit(a, b, c) with the vertices of each triangle of level 0.
template <class Visit> static void each_triangle(const Geometry &geometry, Visit visit) {
    if (geometry.lods.empty()) return;
    std::span elements = geometry_elements(geometry.lods[0], geometry.vertices.size());
    for (size_t i = 0; i + 2 < elements.size(); i += 3) visit(elements[i], elements[i + 1], elements[i + 2]);
}

void GeometryCalculateNormals(Geometry *geometry, bool separate) {
    std::vector<Vertex> &vertices = geometry->vertices;
    CornerSums<vec3> sums(vertices, separate);
    each_triangle(*geometry, [&](uint32_t a, uint32_t b, uint32_t c) {
        vec3 corner = vertices[a].position;
        // As long as twice the triangle's area, so that large triangles weigh more.
        vec3 normal = Vec3Cross(corner - vertices[b].position, corner - vertices[c].position);
        for (uint32_t vertex : {a, b, c}) sums[vertex] += normal;
    });
    for (uint32_t i = 0; i < vertices.size(); ++i) vertices[i].normal = VecNormalizeFast(sums[i]);
    geometry->vertexconfig.switches.normals = true;
}

void GeometryCalculateTangents(Geometry *geometry, uint8_t layer, bool separate) {
    struct Sum {
        vec3 tangent, bitangent;
    };
    std::vector<Vertex> &vertices = geometry->vertices;
    CornerSums<Sum> sums(vertices, separate);
    each_triangle(*geometry, [&](uint32_t a, uint32_t b, uint32_t c) {
        vec3 corner = vertices[a].position;
        vec3 e1 = vertices[b].position - corner, e2 = vertices[c].position - corner;
        vec2 uv = vertices[a].layers[layer].texcoord;
        vec2 d1 = vertices[b].layers[layer].texcoord - uv, d2 = vertices[c].layers[layer].texcoord - uv;
        float determinant = d1.x * d2.y - d2.x * d1.y;
        float r = 1 / (determinant == 0 ? 1 : determinant);
        vec3 tangent = (e1 * d2.y - e2 * d1.y) * r, bitangent = (e2 * d1.x - e1 * d2.x) * r;
        for (uint32_t vertex : {a, b, c}) {
            sums[vertex].tangent += tangent;
            sums[vertex].bitangent += bitangent;
        }
    });
    for (uint32_t i = 0; i < vertices.size(); ++i) {
        vec3 normal = vertices[i].normal, tangent = VecNormalizeFast(sums[i].tangent);
        vec3 bitangent = VecNormalizeFast(sums[i].bitangent);
        float side = VecDot(Vec3Cross(normal, tangent), bitangent);
        float handedness = side == 0 ? 0 : side < 0 ? -1 : 1;
        // Points against the texture's direction: shaders are written for it.
        vec3 across = VecNormalizeFast(VecDot(tangent, normal) * normal - tangent);
        vertices[i].layers[layer].tangent = Vec3ToVec4(across, handedness);
        vertices[i].layers[layer].bitangent = bitangent;
    }
    geometry->vertexconfig.switches.tangents |= 1 << layer;
}

void GeometryCalculateLocalBounds(Geometry *geometry) {
    BoundsSetAround(&geometry->localbounds, geometry->vertices,
                    [](const Vertex &vertex) { return vertex.position; });
}

void GeometryApplyTransform(Geometry *geometry, const mat4 &matrix) {
    if (geometry->vertices.empty()) GeometryRestoreVertexArray(geometry, false);
    geometry_need_elements(geometry, 0); // for the normals
    for (Vertex &vertex : geometry->vertices) vertex.position = Vec3MulMat4(vertex.position, matrix);
    GeometryCalculateLocalBounds(geometry);
    GeometryCalculateNormals(geometry, true);
    for (uint8_t i = 0; i < geometry->vertexconfig.switches.uv_layer; ++i)
        GeometryCalculateTangents(geometry, i, true);
    GeometryBuildVertexData(geometry);
    if (Mesh *mesh = AssetGetRecord<Mesh>(geometry->asset))
        MeshUpdateVertexBuffer(mesh); // a locked one gets it no other way
}

void GeometryTransformPivot(Geometry *geometry, const mat4 &matrix, bool also_vertices) {
    size_t stride = geometry->vertexconfig.stride;
    auto transform = [&](uint8_t *data, size_t size) {
        for (uint8_t *end = data + size; data + stride <= end; data += stride) {
            vec3 *position = reinterpret_cast<vec3 *>(data);
            *position = Vec3MulMat4(*position, matrix);
        }
    };
    if (!stride || !geometry->packed.data) return;
    transform(geometry->packed.data, geometry->packed.size);
    transform(geometry->cache.data(), geometry->cache.size());
    geometry->packed.changed = true;
    if (!also_vertices) return;
    for (Vertex &vertex : geometry->vertices) vertex.position = Vec3MulMat4(vertex.position, matrix);
}

void GeometryReplaceVertices(Geometry *geometry, std::span<const Vertex> vertices) {
    GeometryMakeResident(geometry);
    size_t weights = SideDataItems<Weight>(geometry->weights).size();
    for (const Vertex &vertex : vertices) {
        uint64_t first = uint32_t(vertex.weight_index);
        if (first >= weights || first + uint32_t(vertex.weight_count) > weights)
            geometry->vertexconfig.switches.weights = false;
    }
    geometry_resize_vertices(geometry, vertices.size());
    std::ranges::copy(vertices, geometry->vertices.begin());
    geometry_free_convex_hull(geometry);
    geometry_weld_vertices(geometry);
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    GeometryCalculateLocalBounds(geometry);
}

GeometryRay GeometryRaycast(Geometry *geometry, uint8_t lod_index, const mat4 &matrix, vec3 start, vec3 end,
                            bool cull, bool mirrored, bool deformed) {
    GeometryRay ray;
    geometry_need_elements(geometry, lod_index);
    std::string_view vertices = geometry_need_vertices(geometry, deformed);
    if (vertices.empty() || lod_index >= geometry->lods.size()) return ray;
    const GeometryLOD &lod = geometry->lods[lod_index];
    size_t stride = geometry->vertexconfig.stride;
    std::span elements = geometry_elements(lod, vertices.size() / stride);
    if (elements.empty()) return ray;

    Sight sight = SightAlong(start, end);
    if (mirrored) sight.axes.r0 = -sight.axes.r0; // makes fronts of backs
    mat4 view = SightView(sight, matrix);
    auto corner = [&](uint32_t vertex) {
        return Vec3MulMat4(*reinterpret_cast<const vec3 *>(vertices.data() + vertex * stride), view);
    };
    for (size_t i = 0; i < lod.primitives.size(); ++i) {
        const PrimitiveData &primitive = lod.primitives[i];
        const uint32_t *corners = elements.data() + primitive.indice_offset / 4;
        for (uint32_t last = 3; last <= primitive.indice_count; last += 3, corners += 3) {
            if (SightMeets(&sight, corner(corners[0]), corner(corners[1]), corner(corners[2]), cull))
                ray = {true, SightPoint(sight), sight.normal, int32_t(i)};
        }
    }
    return ray;
}
