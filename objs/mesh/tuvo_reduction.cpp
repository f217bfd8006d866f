#include "objs/mesh/tuvo_reduction.h"

#include "objs/lib/tuvo_assetfile.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/math/tuvo_vector.h"
#include "objs/mesh/tuvo_geometry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

static constexpr uint64_t kNoNode = UINT32_MAX;

// In side files. A tree is its nodes, depth first, then each vertex' leaf in 64 bits, then its scale. Readers
// look at the low half of node numbers only.
struct StoredNode {
    uint8_t state = 0; // 2 for the root: nothing is refined yet
    uint8_t leaf = 0;
    uint16_t unused0 = 0;
    uint32_t id = 0;
    uint32_t representative = 0;
    float radius = 0;
    vec3 center;
    uint32_t unused1 = 0;
    vec3 cone_axis;
    uint32_t unused2 = 0;
    float cone_angle = 0;
    uint32_t stamp = 0;
    uint64_t parent = kNoNode;
    std::array<uint64_t, 8> children;
};
static_assert(sizeof(StoredNode) == 128 && offsetof(StoredNode, parent) == 56);

float reduction_angle(float cosine) {
    return (-0.698131f * cosine * cosine - 0.872664f) * cosine + 1.570796f;
}

struct ReductionBuilder {
    std::vector<vec3> places, normals;
    std::vector<uint32_t> vertices; // as the nodes divide them
    std::vector<StoredNode> nodes = {};

    uint64_t build(uint32_t *first, uint32_t *end, uint64_t parent);
    void measure(StoredNode *node, std::span<const uint32_t> cluster) const;
    size_t eighth(const StoredNode &node, uint32_t vertex) const;
    uint64_t find_leaf(uint32_t vertex) const;
    void measure_cones(std::span<const uint32_t> elements, const std::vector<uint64_t> &leaves);
    float measure_scale() const;
};

static float &axis_of(vec3 &place, int axis) { return axis == 0 ? place.x : axis == 1 ? place.y : place.z; }

void ReductionBuilder::measure(StoredNode *node, std::span<const uint32_t> cluster) const {
    float longest = 0;
    std::array<float, 3> lengths;
    for (int axis = 0; axis < 3; ++axis) {
        vec3 least = places[cluster[0]], greatest = least;
        for (uint32_t vertex : cluster) {
            vec3 place = places[vertex];
            if (axis_of(place, axis) < axis_of(least, axis)) {
                least = place;
            } else if (axis_of(place, axis) > axis_of(greatest, axis)) {
                greatest = place;
            }
        }
        axis_of(node->center, axis) = (axis_of(least, axis) + axis_of(greatest, axis)) / 2;
        lengths[size_t(axis)] = VecSquaredLength(greatest - least);
        longest = std::max(longest, lengths[size_t(axis)]);
    }
    float smallest = std::sqrt(longest) / 2;
    node->radius = smallest;
    vec3 facing;
    for (uint32_t vertex : cluster) {
        float square = VecSquaredLength(places[vertex] - node->center);
        if (square > smallest * smallest) node->radius = (std::sqrt(square) + node->radius) / 2;
        facing += normals[vertex];
    }
    facing = VecNormalize(facing);
    node->representative = *std::ranges::max_element(
        cluster, {}, [&](uint32_t vertex) { return VecDot(normals[vertex], facing); });
}

size_t ReductionBuilder::eighth(const StoredNode &node, uint32_t vertex) const {
    vec3 place = places[vertex], center = node.center;
    return 4u * (place.x >= center.x) + 2u * (place.y >= center.y) + (place.z >= center.z);
}

uint64_t ReductionBuilder::build(uint32_t *first, uint32_t *end, uint64_t parent) {
    uint64_t id = nodes.size();
    nodes.push_back({.leaf = 1, .id = uint32_t(id), .representative = *first, .center = places[*first]});
    nodes[id].parent = parent;
    nodes[id].children.fill(kNoNode);
    // What lies where the first one does follows it to its leaf.
    while (end > first + 1 && places[end[-1]] == places[*first]) --end;
    if (end == first + 1) return id;

    StoredNode node = nodes[id];
    measure(&node, {first, end});
    std::array<uint32_t *, 9> bounds = {first};
    bounds[8] = end;
    for (size_t axis = 0, width = 8; axis < 3; ++axis, width /= 2) {
        for (size_t i = 0; i < 8; i += width)
            bounds[i + width / 2] = std::partition(bounds[i], bounds[i + width], [&](uint32_t vertex) {
                return !(eighth(node, vertex) & 4u >> axis);
            });
    }
    // Places that are neighbours as numbers can't be told apart by what lies between them.
    for (size_t i = 0; i < 8; ++i) {
        if (bounds[i] == first && bounds[i + 1] == end) return id;
    }
    node.leaf = 0;
    nodes[id] = node;
    for (size_t i = 0; i < 8; ++i) {
        if (bounds[i] == bounds[i + 1]) continue;
        uint64_t child = build(bounds[i], bounds[i + 1], id);
        nodes[id].children[i] = child;
    }
    return id;
}

uint64_t ReductionBuilder::find_leaf(uint32_t vertex) const {
    uint64_t id = 0;
    while (!nodes[id].leaf) {
        uint64_t child = nodes[id].children[eighth(nodes[id], vertex)];
        if (child == kNoNode) break;
        id = child;
    }
    return id;
}

void ReductionBuilder::measure_cones(std::span<const uint32_t> elements,
                                     const std::vector<uint64_t> &leaves) {
    // Calls change(node, normal) for each node above each corner.
    auto each_corner = [&](auto change) {
        for (size_t i = 0; i + 2 < elements.size(); i += 3) {
            vec3 corner = places[elements[i]];
            vec3 normal = VecNormalizeFast(
                Vec3Cross(corner - places[elements[i + 1]], corner - places[elements[i + 2]]));
            for (size_t j = i; j < i + 3; ++j) {
                for (uint64_t id = leaves[elements[j]]; id != kNoNode; id = nodes[id].parent)
                    change(&nodes[id], normal);
            }
        }
    };
    each_corner([](StoredNode *node, vec3 normal) { node->cone_axis += normal; });
    for (StoredNode &node : nodes) {
        if (node.leaf) continue;
        node.cone_axis = VecNormalize(node.cone_axis);
        node.cone_angle = 1; // a cosine until all have been seen
    }
    each_corner([](StoredNode *node, vec3 normal) {
        node->cone_angle = std::min(node->cone_angle, VecDot(node->cone_axis, normal));
    });
    for (StoredNode &node : nodes) {
        if (!node.leaf) node.cone_angle = reduction_angle(node.cone_angle);
    }
}

float ReductionBuilder::measure_scale() const {
    float sum = 0;
    for (const StoredNode &node : nodes) {
        if (node.leaf && node.parent != kNoNode) sum += nodes[node.parent].radius;
    }
    return sum / float(places.size());
}

static void append(std::string *bytes, const void *data, size_t size) {
    bytes->append(static_cast<const char *>(data), size);
}

int GeometryBuildReductionData(Geometry *geometry) {
    if (!geometry->reduction.nodes.empty()) return kReductionExists;
    std::string_view vertices = geometry_need_vertices(geometry, false);
    geometry_need_elements(geometry, 0);
    const VertexConfig &config = geometry->vertexconfig;
    const VertexAttribute *normals = VertexConfigFind(config, kNormalLocation);
    if (!config.packed.normals || !normals) return kReductionLacksNormals;

    ReductionBuilder builder;
    for (size_t start = 0; start + config.stride <= vertices.size(); start += config.stride) {
        vec3 place, normal;
        memcpy(&place, &vertices[start], sizeof place);
        memcpy(&normal, &vertices[start + normals->offset], sizeof normal);
        // What isn't a number is nowhere in particular.
        for (int axis = 0; axis < 3; ++axis) {
            if (!std::isfinite(axis_of(place, axis))) axis_of(place, axis) = 0;
        }
        builder.vertices.push_back(uint32_t(builder.places.size()));
        builder.places.push_back(place);
        builder.normals.push_back(normal);
    }
    uint32_t count = uint32_t(builder.places.size());
    if (!count || geometry->lods.empty()) return kReductionLacksNormals;
    builder.build(builder.vertices.data(), builder.vertices.data() + count, kNoNode);
    builder.nodes[0].state = 2;
    std::vector<uint64_t> leaves(count);
    for (uint32_t i = 0; i < count; ++i) leaves[i] = builder.find_leaf(i);
    builder.measure_cones(geometry_elements(geometry->lods[0], count), leaves);
    float scale = builder.measure_scale();

    std::string stored;
    append(&stored, builder.nodes.data(), builder.nodes.size() * sizeof(StoredNode));
    append(&stored, leaves.data(), leaves.size() * sizeof leaves[0]);
    append(&stored, &scale, sizeof scale);
    reduction_read(stored, count, &geometry->reduction);
    SideDataSet(&geometry->reduction.stored, stored);
    return kReductionBuilt;
}

void GeometryDestroyReductionData(Geometry *geometry, bool remove_file) {
    if (remove_file) {
        if (geometry->asset && lib_is_writable())
            remove(AssetPartFileName(*geometry->asset, "reduction").c_str());
        return;
    }
    LvmInvalidatePointer(&geometry->reduction, sizeof geometry->reduction);
    geometry->reduction = {};
}

// Gives each node its end. False unless the nodes are one tree, depth first.
static bool find_ends(const std::vector<StoredNode> &stored, std::vector<ReductionNode> *nodes) {
    for (size_t i = stored.size(); i-- > 0;) {
        uint32_t end = uint32_t(i) + 1;
        for (uint64_t child : stored[i].children) {
            if (uint32_t(child) == kNoNode) continue;
            if (uint32_t(child) != end || end >= stored.size()) return false;
            end = (*nodes)[end].end;
        }
        (*nodes)[i].end = end;
    }
    return (*nodes)[0].end == stored.size();
}

const char *reduction_read(std::string_view bytes, uint32_t vertex_count, Reduction *reduction) {
    size_t rest = vertex_count * sizeof(uint64_t) + sizeof(float);
    if (!vertex_count) return "the geometry has no vertices yet";
    if (bytes.size() <= rest || (bytes.size() - rest) % sizeof(StoredNode))
        return "it is for another number of vertices";
    std::vector<StoredNode> stored((bytes.size() - rest) / sizeof(StoredNode));
    std::vector<uint64_t> leaves(vertex_count);
    memcpy(static_cast<void *>(stored.data()), bytes.data(), stored.size() * sizeof(StoredNode));
    memcpy(leaves.data(), bytes.data() + bytes.size() - rest, leaves.size() * sizeof leaves[0]);

    Reduction read;
    memcpy(&read.scale, bytes.data() + bytes.size() - sizeof read.scale, sizeof read.scale);
    read.nodes.resize(stored.size() + 1);
    if (!find_ends(stored, &read.nodes)) return "its nodes are no tree";
    for (size_t i = 0; i < stored.size(); ++i) {
        const StoredNode &node = stored[i];
        if (node.representative >= vertex_count) return "a node names a vertex that there isn't";
        read.nodes[i] = {node.center,
                         node.radius,
                         node.cone_axis,
                         node.cone_angle,
                         node.representative,
                         read.nodes[i].end,
                         0};
    }
    // Sorts the vertices by their leaves.
    for (uint64_t leaf : leaves) {
        if (uint32_t(leaf) >= stored.size()) return "a vertex names a node that there isn't";
        ++read.nodes[uint32_t(leaf) + 1].first_vertex;
    }
    for (size_t i = 0; i < stored.size(); ++i) read.nodes[i + 1].first_vertex += read.nodes[i].first_vertex;
    read.vertices.resize(vertex_count);
    std::vector<uint32_t> next(stored.size());
    for (size_t i = 0; i < stored.size(); ++i) next[i] = read.nodes[i].first_vertex;
    for (uint32_t i = 0; i < vertex_count; ++i) read.vertices[next[uint32_t(leaves[i])]++] = i;
    *reduction = std::move(read);
    return nullptr;
}

bool geometry_need_reduction(Geometry *geometry) {
    geometry_need_vertices(geometry, false);
    geometry_need_elements(geometry, 0);
    if (geometry->reduction.nodes.empty() && geometry->asset &&
        lib_file_exists(AssetPartFileName(*geometry->asset, "reduction").c_str()))
        SideDataLoad(geometry->asset, "reduction");
    if (geometry->lods.empty() || geometry->reduction.nodes.empty() || !geometry->packed.data) return false;
    uint32_t count = GeometryGetVertexCount(*geometry);
    uint64_t named = 0; // by primitives, which may share elements
    for (const PrimitiveData &primitive : geometry->lods[0].primitives) named += primitive.indice_count;
    return count == geometry->reduction.vertices.size() &&
           named <= geometry_elements(geometry->lods[0], count).size();
}
