#include "objs/mesh/tuvo_convexhull.h"

#include "objs/base/tuvo_profiler.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <unordered_set>

std::vector<uint32_t> geometry_group_of(std::span<const uint32_t> vertices, std::span<const HullPoint> ranges,
                                        size_t vertex_count) {
    std::vector<uint32_t> group_of(vertex_count, kNoPoint);
    for (size_t i = 0; i < ranges.size(); ++i) {
        for (uint32_t vertex : vertices.subspan(ranges[i].first, ranges[i].count)) {
            if (vertex < vertex_count) group_of[vertex] = uint32_t(i);
        }
    }
    return group_of;
}

ConvexHullData *GeometryBuildConvexHull(Geometry *geometry) {
    ConvexHullData *hull = &geometry->convex_hull;
    if (geometry_need(geometry, &hull->points, "convexhull")) return hull;
    ProfilerZone zone("GeometryBuildConvexHull");
    std::string_view vertices = geometry_need_vertices(geometry, false);
    if (vertices.empty()) return nullptr;
    size_t stride = geometry->vertexconfig.stride;
    auto place = [&](uint32_t i) { return *reinterpret_cast<const vec3 *>(vertices.data() + i * stride); };
    VertexGroups groups = geometry_group(uint32_t(vertices.size() / stride), place);
    std::vector<vec3> points;
    for (HullPoint range : groups.ranges) points.push_back(place(groups.vertices[range.first]));
    bool is_built = SideDataSetAll({{&hull->points, geometry_bytes(points)},
                                    {&hull->ranges, geometry_bytes(groups.ranges)},
                                    {&hull->indices, geometry_bytes(groups.vertices)}});
    return is_built ? hull : nullptr;
}

std::vector<vec3> geometry_hull_points(const Geometry &geometry, std::string_view packed) {
    const ConvexHullData &hull = geometry.convex_hull;
    std::span points = SideDataItems<vec3>(hull.points);
    std::vector<vec3> moved(points.begin(), points.end());
    std::span indices = SideDataItems<uint32_t>(hull.indices);
    std::span ranges = SideDataItems<HullPoint>(hull.ranges);
    size_t stride = geometry.vertexconfig.stride;
    assert(ranges.empty() || ranges.size() == points.size());
    for (size_t i = 0; i < ranges.size(); ++i) {
        assert(uint64_t(ranges[i].first) + ranges[i].count <= indices.size());
        size_t start = ranges[i].count ? indices[ranges[i].first] * stride : packed.size();
        if (start + sizeof(vec3) <= packed.size()) memcpy(&moved[i], packed.data() + start, sizeof(vec3));
    }
    return moved;
}

void GeometryUpdateConvexHull(Geometry *geometry, bool deformed) {
    ProfilerZone zone("GeometryUpdateConvexHull");
    geometry_need_vertices(geometry, deformed); // the hull's file is checked against them
    ConvexHullData *hull = GeometryBuildConvexHull(geometry);
    std::string_view vertices = geometry_need_vertices(geometry, deformed);
    if (!hull || vertices.empty()) return;
    std::vector<vec3> moved = geometry_hull_points(*geometry, vertices);
    std::ranges::copy(moved, SideDataItems<vec3>(hull->points).begin());
}

void geometry_free_convex_hull(Geometry *geometry) {
    geometry->convex_hull = {};
    geometry->triangle_mesh = {};
    geometry->triangle_edges = {};
}

TriangleMeshData *GeometryBuildTriangleMesh(Geometry *geometry) {
    TriangleMeshData *mesh = &geometry->triangle_mesh;
    const ConvexHullData *hull = GeometryBuildConvexHull(geometry);
    if (!hull) return nullptr;
    if (geometry_need(geometry, &mesh->indices, "trianglemesh")) return mesh;

    geometry_need_elements(geometry, 0);
    if (geometry->lods.empty()) return nullptr;
    const GeometryLOD *lod = &geometry->lods[0];
    std::vector<uint32_t> point_of =
        geometry_group_of(SideDataItems<uint32_t>(hull->indices), SideDataItems<HullPoint>(hull->ranges),
                          GeometryGetVertexCount(*geometry));
    std::span elements = geometry_elements(*lod, point_of.size());
    if (elements.empty()) return nullptr;

    std::vector<uint32_t> corners;
    std::vector<uint16_t> primitive_numbers;
    for (size_t i = lod->primitives.size(); i-- > 0;) {
        const PrimitiveData &primitive = lod->primitives[i];
        uint32_t count = primitive.indice_count / 3;
        for (uint32_t vertex : elements.subspan(primitive.indice_offset / 4, count * 3))
            corners.push_back(point_of[vertex]);
        primitive_numbers.insert(primitive_numbers.end(), count, uint16_t(i));
    }
    bool is_built = SideDataSetAll({{&mesh->indices, geometry_bytes(corners)},
                                    {&mesh->primitive_numbers, geometry_bytes(primitive_numbers)}});
    return is_built ? mesh : nullptr;
}

SideData *GeometryBuildTriangleEdges(Geometry *geometry) {
    const TriangleMeshData *mesh = GeometryBuildTriangleMesh(geometry);
    if (!mesh) return nullptr;
    if (geometry_need(geometry, &geometry->triangle_edges, "triangleedges")) return &geometry->triangle_edges;

    std::vector<uint32_t> edges;
    std::unordered_set<uint64_t> known;
    auto add = [&](uint32_t a, uint32_t b) {
        if (!known.insert(uint64_t(std::min(a, b)) << 32 | std::max(a, b)).second) return;
        edges.push_back(a);
        edges.push_back(b);
    };
    std::span corners = SideDataItems<uint32_t>(mesh->indices);
    for (size_t i = 0; i + 2 < corners.size(); i += 3) {
        add(corners[i], corners[i + 1]);
        add(corners[i + 1], corners[i + 2]);
        add(corners[i + 2], corners[i]);
    }
    SideDataSet(&geometry->triangle_edges, geometry_bytes(edges));
    return &geometry->triangle_edges;
}

static void round_to_weld(float *numbers, size_t count) {
    for (size_t i = 0; i < count; ++i) numbers[i] = MathNormalizeFloat(numbers[i], 3);
}

template <class V> static void round_to_weld(V *vector) {
    round_to_weld(&vector->x, sizeof(V) / sizeof(float));
}

float geometry_weld_vertices(Geometry *geometry) {
    const VertexSwitches &config = geometry->vertexconfig.switches;
    std::vector<Vertex> &vertices = geometry->vertices;
    for (Vertex &vertex : vertices) {
        round_to_weld(&vertex.position);
        round_to_weld(&vertex.normal);
        for (int i = 0; i < config.uv_layer; ++i) {
            round_to_weld(&vertex.layers[i].texcoord);
            if (i && config.tangents) round_to_weld(&vertex.layers[i].tangent);
        }
        for (int i = 0; i < config.color_layer; ++i) round_to_weld(&vertex.colors[i]);
    }

    uint32_t count = uint32_t(vertices.size());
    VertexGroups groups = geometry_group(
        count,
        [&](uint32_t i) {
            return UtilsHash({reinterpret_cast<const char *>(&vertices[i]), sizeof(Vertex)});
        },
        [&](uint32_t i) { return vertices[i].position; });
    // In the order in which they first stood: elements may be written afterwards.
    std::ranges::sort(groups.ranges, {}, [&](HullPoint range) { return groups.vertices[range.first]; });
    std::vector<Vertex> kept;
    kept.reserve(groups.ranges.size());
    for (HullPoint range : groups.ranges) kept.push_back(vertices[groups.vertices[range.first]]);
    std::vector<uint32_t> place = geometry_group_of(groups.vertices, groups.ranges, count);
    for (GeometryLOD &lod : geometry->lods) {
        std::vector<uint32_t> elements;
        for (uint32_t vertex : geometry_elements(lod, count)) elements.push_back(place[vertex]);
        if (!elements.empty()) geometry_set_elements(&lod, elements);
    }
    geometry_resize_vertices(geometry, 0);
    vertices = std::move(kept);
    return count ? 1 - float(vertices.size()) / float(count) : 0;
}
