#include "objs/mesh/tuvo_geometry.h"

#include "objs/math/tuvo_matrix.h"
#include "objs/mesh/tuvo_convexhull.h"

#include <algorithm>
#include <cassert>
#include <cstring>

uint32_t GeometryGetGeneration(Geometry *geometry) {
    static uint32_t latest;
    bool has_changed = (geometry->flags & (fRebuildBuffers | fLocked)) == fRebuildBuffers;
    if (has_changed || !geometry->generation) {
        geometry->generation = ++latest;
        geometry->flags &= ~fRebuildBuffers;
    }
    return geometry->generation;
}

std::string_view geometry_undeformed(const Geometry &geometry) {
    return geometry.cache.empty() ? geometry_bytes(SideDataItems<uint8_t>(geometry.packed))
                                  : geometry_bytes(geometry.cache);
}

// Without a layout the mesh is only being made, perhaps in the place of an older one that left its files.
bool geometry_need(Geometry *geometry, SideData *block, const char *part) {
    bool is_stored = geometry->vertexconfig.stride && !(geometry->flags & fResident);
    return is_stored ? SideDataNeed(block, geometry->asset, part) : block->data != nullptr;
}

std::string_view geometry_need_vertices(Geometry *geometry, bool deformed) {
    if (deformed || geometry->cache.empty()) geometry_need(geometry, &geometry->packed, "vertex");
    return deformed ? geometry_bytes(SideDataItems<uint8_t>(geometry->packed))
                    : geometry_undeformed(*geometry);
}

// Elements are checked against the vertices, so it must be known by then how many there are.
void geometry_need_elements(Geometry *geometry, size_t lod) {
    if (lod >= geometry->lods.size() || geometry->lods[lod].elements.data) return;
    if (!geometry->asset || geometry->flags & fResident) return;
    if (!GeometryGetVertexCount(*geometry)) geometry_need(geometry, &geometry->packed, "vertex");
    SideDataLoad(geometry->asset, "element");
}

std::span<uint32_t> geometry_elements(const GeometryLOD &lod, size_t vertex_count) {
    assert(!lod.elements.data || std::ranges::all_of(lod.primitives, [&](const PrimitiveData &primitive) {
        return primitive.indice_offset / 4 + uint64_t(primitive.indice_count) <= lod.elements.size / 4;
    }));
    return lod.vertex_end <= vertex_count ? SideDataItems<uint32_t>(lod.elements) : std::span<uint32_t>();
}

bool geometry_set_elements(GeometryLOD *lod, std::span<const uint32_t> elements) {
    if (!SideDataSet(&lod->elements, geometry_bytes(elements))) return false;
    lod->vertex_end = elements.empty() ? 0 : uint64_t(*std::ranges::max_element(elements)) + 1;
    return true;
}

// All levels' elements are in memory then, and stay until they have been saved.
static void keep_elements(Geometry *geometry) {
    for (size_t i = 0; i < geometry->lods.size(); ++i) geometry_need_elements(geometry, i);
    for (GeometryLOD &lod : geometry->lods) lod.elements.changed = lod.elements.data;
}

void GeometryMakeResident(Geometry *geometry) {
    geometry->packed.changed = geometry_need(geometry, &geometry->packed, "vertex");
    geometry->weights.changed = geometry_need(geometry, &geometry->weights, "weight");
    keep_elements(geometry);
    geometry->flags |= fRebuildBuffers | fResident;
}

static void free_weights(Geometry *geometry) {
    LvmInvalidatePointer(geometry->weights.data, geometry->weights.size);
    SideDataFree(&geometry->weights);
}

void GeometryClear(Geometry *geometry) {
    SideDataFree(&geometry->packed);
    for (GeometryLOD &lod : geometry->lods) SideDataFree(&lod.elements);
    geometry_resize_vertices(geometry, 0);
    free_weights(geometry);
}

void GeometryCleanup(Geometry *geometry) {
    GeometryClear(geometry);
    geometry->packed = {};
    geometry->cache.clear();
    geometry_free_convex_hull(geometry);
    GeometryDestroyReductionData(geometry, false);
    geometry->lods.clear();
    geometry->primitive_names.clear();
    geometry->vertexconfig = {};
    geometry->flags |= fRebuildBuffers;
}

// Where the attribute of each location lies in a Vertex. All consist of 32-bit words.
struct VertexField {
    uint8_t components;
    uint16_t offset;
};

static constexpr std::array<VertexField, kLocationCount> kVertexFields = [] {
    std::array<VertexField, kLocationCount> fields = {};
    fields[kPositionLocation] = {3, offsetof(Vertex, position)};
    fields[kWeightLocation] = {2, offsetof(Vertex, weight_index)};
    fields[kPointSizeLocation] = {1, offsetof(Vertex, point_size)};
    fields[kNormalLocation] = {3, offsetof(Vertex, normal)};
    for (size_t i = 0; i < 4; ++i) {
        size_t layer = offsetof(Vertex, layers) + i * sizeof(VertexLayer);
        fields[kTexcoordLocation + 3 * i] = {2, uint16_t(layer + offsetof(VertexLayer, texcoord))};
        fields[kTangentLocation + 3 * i] = {4, uint16_t(layer + offsetof(VertexLayer, tangent))};
        fields[kColorLocation + 3 * i] = {4, uint16_t(offsetof(Vertex, colors) + i * sizeof(vec4))};
    }
    return fields;
}();

const VertexAttribute *VertexConfigFind(const VertexConfig &config, int location) {
    auto attribute = std::ranges::find(config.attributes, location, &VertexAttribute::location);
    return attribute == config.attributes.end() ? nullptr : &*attribute;
}

static void derive_layout(VertexConfig *config) {
    const VertexSwitches &switches = config->packed = config->switches;
    config->stride = 0;
    config->attributes.clear();
    auto add = [&](int location) {
        uint8_t components = kVertexFields[size_t(location)].components;
        config->attributes.push_back({uint8_t(location), components, config->stride});
        config->stride += components * 4u;
    };
    add(kPositionLocation);
    if (switches.weights) add(kWeightLocation);
    if (switches.point_sizes) add(kPointSizeLocation);
    if (switches.normals) add(kNormalLocation);
    for (int i = 0; i < switches.uv_layer; ++i) {
        add(kTexcoordLocation + 3 * i);
        if (switches.tangents >> i & 1) add(kTangentLocation + 3 * i);
    }
    for (int i = 0; i < switches.color_layer; ++i) add(kColorLocation + 3 * i);
}

static void pack(const VertexConfig &config, const Vertex &vertex, uint8_t *packed) {
    auto *fields = reinterpret_cast<const uint8_t *>(&vertex);
    for (const VertexAttribute &attribute : config.attributes) {
        memcpy(packed + attribute.offset, fields + kVertexFields[attribute.location].offset,
               attribute.components * 4u);
    }
}

static void unpack(const VertexConfig &config, const uint8_t *packed, Vertex *vertex) {
    auto *fields = reinterpret_cast<uint8_t *>(vertex);
    for (const VertexAttribute &attribute : config.attributes) {
        memcpy(fields + kVertexFields[attribute.location].offset, packed + attribute.offset,
               attribute.components * 4u);
    }
}

// Vertices that are packed already would be garbage in another layout. False when there is no room for them.
static bool repack(Geometry *geometry, const VertexConfig &layout) {
    const VertexConfig &config = geometry->vertexconfig;
    uint32_t count = GeometryGetVertexCount(*geometry);
    SideData packed;
    if (!SideDataResize(&packed, uint64_t(count) * layout.stride)) return false;
    std::vector<uint8_t> cache(geometry->cache.empty() ? 0 : packed.size);
    auto move = [&](const uint8_t *from, uint8_t *to) {
        Vertex vertex;
        unpack(config, from, &vertex);
        pack(layout, vertex, to);
    };
    for (size_t i = 0; i < count; ++i) {
        move(geometry->packed.data + i * config.stride, packed.data + i * layout.stride);
        if (!cache.empty()) move(&geometry->cache[i * config.stride], &cache[i * layout.stride]);
    }
    geometry->packed = std::move(packed);
    geometry->cache = std::move(cache);
    geometry->flags |= fRebuildBuffers;
    return true;
}

void GeometryUpdateVertexConfig(Geometry *geometry) {
    VertexConfig *config = &geometry->vertexconfig;
    bool moves = config->stride && config->packed != config->switches;
    if (moves) geometry_need(geometry, &geometry->packed, "vertex");
    VertexConfig layout = *config;
    derive_layout(&layout);
    if (!moves || !geometry->packed.data || repack(geometry, layout)) *config = std::move(layout);
}

void geometry_resize_vertices(Geometry *geometry, size_t count) {
    std::vector<Vertex> &vertices = geometry->vertices;
    LvmInvalidatePointer(vertices.data(), vertices.size() * sizeof(Vertex));
    vertices.resize(count);
    if (!count) vertices.shrink_to_fit();
}

bool GeometryAllocVertexArray(Geometry *geometry, uint32_t count, bool weights, bool point_sizes,
                              bool normals, uint8_t uv_layer, bool tangents, uint8_t color_layer) {
    if (count > UINT32_MAX / sizeof(vec3)) return false;
    VertexSwitches *switches = &geometry->vertexconfig.switches;
    switches->weights = weights;
    switches->point_sizes = point_sizes;
    switches->normals = normals;
    switches->uv_layer = std::min<uint8_t>(uv_layer, 4);
    switches->color_layer = std::min<uint8_t>(color_layer, 4);
    if (tangents) switches->tangents |= (1 << switches->uv_layer) - 1;
    geometry_resize_vertices(geometry, count);
    return true;
}

bool GeometryBuildVertexData(Geometry *geometry, uint32_t first, uint32_t last) {
    if (first || last) geometry_need(geometry, &geometry->packed, "vertex");
    const VertexConfig &config = geometry->vertexconfig;
    uint32_t count = uint32_t(geometry->vertices.size());
    last = last ? std::min(last, count) : count;
    if (!SideDataResize(&geometry->packed, uint64_t(count) * config.stride)) return false;
    if (geometry->reduction.vertices.size() != count) GeometryDestroyReductionData(geometry, false);
    // Its points are groups of all vertices.
    if (SideDataItems<uint32_t>(geometry->convex_hull.indices).size() != count)
        geometry_free_convex_hull(geometry);
    // What deforms the vertices starts from the new ones.
    std::vector<uint8_t> *cache = &geometry->cache;
    if (!cache->empty()) cache->resize(geometry->packed.size);
    for (uint32_t i = first; i < last; ++i) {
        uint8_t *packed = geometry->packed.data + size_t(i) * config.stride;
        pack(config, geometry->vertices[i], packed);
        if (!cache->empty()) memcpy(&(*cache)[size_t(i) * config.stride], packed, config.stride);
    }
    geometry->flags |= fRebuildBuffers;
    return true;
}

void GeometryRestoreVertexArray(Geometry *geometry, bool deformed) {
    // The elements are checked against the vertices, and their file may let go of these.
    if (deformed || geometry->cache.empty()) SideDataNeed(&geometry->packed, geometry->asset, "vertex");
    if (!geometry->lods.empty() && !geometry->lods[0].elements.data && geometry->asset)
        SideDataLoad(geometry->asset, "element");
    std::string_view vertices = geometry_need_vertices(geometry, deformed);
    const VertexConfig &config = geometry->vertexconfig;
    if (vertices.empty() || !config.stride) return;
    geometry_resize_vertices(geometry, 0);
    geometry_resize_vertices(geometry, vertices.size() / config.stride);
    auto *packed = reinterpret_cast<const uint8_t *>(vertices.data());
    for (Vertex &vertex : geometry->vertices) {
        unpack(config, packed, &vertex);
        packed += config.stride;
    }
}

int GeometrySelectLOD(const Geometry &geometry, float unit, float threshold) {
    if (geometry.flags & fLocked) return 0;
    for (int i = int(geometry.lods.size()) - 1; i > 0; --i) {
        const GeometryLOD &lod = geometry.lods[size_t(i)];
        bool is_read = lod.error || lod.half_size != vec3(); // from its side file
        if (is_read && threshold > unit * lod.error + 0.000001f) return i;
    }
    return 0;
}

// The side file numbers the levels as they were, so it is of no use for the others once one is gone.
static void remove_lods(Geometry *geometry, size_t first, size_t count) {
    keep_elements(geometry);
    std::vector<GeometryLOD> &lods = geometry->lods;
    size_t end = std::min(first + count, lods.size());
    if (first < end) lods.erase(lods.begin() + ptrdiff_t(first), lods.begin() + ptrdiff_t(end));
    geometry->flags |= fRebuildBuffers;
}

bool GeometryRemoveLOD(Geometry *geometry, uint8_t index) {
    if (!index || index >= geometry->lods.size()) return false;
    remove_lods(geometry, index, 1);
    return true;
}

bool GeometryClearLODs(Geometry *geometry, uint8_t keep) {
    if (!keep || keep >= geometry->lods.size()) return false;
    remove_lods(geometry, keep, geometry->lods.size() - keep);
    return true;
}

bool GeometryAllocPrimitives(Geometry *geometry, uint16_t primitive_count, uint32_t element_count) {
    GeometryLOD lod;
    lod.primitives.resize(primitive_count);
    if (!SideDataResize(&lod.elements, uint64_t(element_count) * sizeof(uint32_t))) return false;
    lod.vertex_end = 1;
    geometry->primitive_names.assign(primitive_count, "");
    geometry->lods.clear();
    geometry->lods.push_back(std::move(lod));
    return true;
}

static std::string primitive_name(const char *text) { return std::string(text ? text : "", 0, kNameLength); }

bool GeometrySetPrimitive(Geometry *geometry, uint16_t index, const char *name, int32_t mode,
                          uint32_t count) {
    geometry_need_elements(geometry, 0);
    if (index >= geometry->primitive_names.size() || geometry->lods.empty()) return false;
    GeometryLOD *lod = &geometry->lods[0];
    uint64_t first = 0;
    for (uint16_t i = 0; i < index; ++i) first += lod->primitives[i].indice_count;
    if (first + count > lod->elements.size / sizeof(uint32_t)) return false;
    geometry->primitive_names[index] = primitive_name(name);
    lod->primitives[index] = {mode, count, uint32_t(first * sizeof(uint32_t))};
    lod->elements.changed = true; // they are saved together
    return true;
}

PrimitiveData GeometryGetPrimitive(const Geometry *geometry, uint16_t index) {
    if (index >= geometry->primitive_names.size() || geometry->lods.empty()) return {};
    PrimitiveData primitive = geometry->lods[0].primitives[index];
    primitive.indice_offset /= sizeof(uint32_t);
    return primitive;
}

bool GeometryRenamePrimitive(Geometry *geometry, uint16_t index, const char *name) {
    std::vector<std::string> &names = geometry->primitive_names;
    if (index >= names.size()) return false;
    std::string wanted = primitive_name(name);
    // Any number of primitives may go without a name.
    if (!wanted.empty() && std::ranges::find(names, wanted) != names.end())
        wanted = utils_free_name(wanted, {names.begin(), names.end()});
    names[index] = wanted;
    return true;
}

uint32_t GeometryCountTriangles(const GeometryLOD &lod) {
    uint32_t count = 0;
    for (const PrimitiveData &primitive : lod.primitives) count += primitive.indice_count / 3;
    return count;
}
