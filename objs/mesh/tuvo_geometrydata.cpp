/*
 * Turns the bulk data of a geometry into Lua calls and back. The setters take the blobs that such
 * calls carry, test them against what the geometry holds by then, and store them or leave the old
 * data in place with a line in the log. The writers print the matching calls, and kGeometryParts
 * ties a part's name to its blocks, its writer and, for derived data, its builder. Order matters:
 * the vertex layout comes before vertices, the primitive and level counts before elements, and
 * hull points before the triangles and edges that number them.
 */
#include "objs/mesh/tuvo_geometrydata.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/mesh/tuvo_convexhull.h"

#include <algorithm>
#include <cstring>

// The length that comes with a blob decides how much is used: bytes beyond it are ignored, but a
// blob with fewer is refused.
static constexpr const char *kShort = "it is shorter than its text says";

// A fault is the reason why the blob doesn't fit, or null.
static bool is_accepted(const Geometry &geometry, const char *part, const char *fault) {
    // The setters ask this before they change anything, so a refusal leaves the geometry as it
    // was.
    if (!fault) return true;
    std::string source = geometry.asset ? '"' + AssetPartFileName(*geometry.asset, part) + '"'
                                        : std::string("A geometry's ") + part + " data";
    LogPrint("%s is refused: %s. Export the mesh again.\n", source.c_str(), fault);
    return false;
}

// A side file only fills what isn't in memory.
static bool is_superseded(const SideData &block, bool otherwise = false) {
    // Outside of loading a setter replaces what is there. The second argument lets derived data be
    // turned away even though its block is empty.
    return SideDataIsLoading() && (block.data || otherwise);
}

// Copies instead of casting the pointer, since the bytes of a string need not be aligned for T.
// Bytes that don't fill a whole T are dropped: 10 bytes give two uint32_t.
template <class T> static std::vector<T> items(std::string_view bytes) {
    std::vector<T> list(bytes.size() / sizeof(T));
    if (!list.empty()) memcpy(list.data(), bytes.data(), list.size() * sizeof(T));
    return list;
}

// Whether the weights of every vertex lie in a list of that length.
static bool weights_suffice(const VertexConfig &config, std::string_view packed, uint64_t weight_count) {
    // A layout without weights names none, so a list of any length will do.
    const VertexAttribute *attribute = VertexConfigFind(config, kWeightLocation);
    if (!attribute) return true;
    // Steps from one vertex's weight attribute to the next. The bytes must be whole vertices of
    // this layout, or the last copy would read past their end.
    for (size_t start = attribute->offset; start < packed.size(); start += config.stride) {
        uint32_t first_and_count[2];
        memcpy(first_and_count, packed.data() + start, sizeof first_and_count);
        auto [first, count] = first_and_count;
        // Added in 64 bits: a first of 0xFFFFFFFF with a count of 2 would wrap to 1 in 32 bits and
        // pass. With a count of 0 the first weight doesn't matter.
        if (count && uint64_t(first) + count > weight_count) return false;
    }
    return true;
}

// The order of the tests counts: the stride must be known to be nonzero before anything is divided
// by it, and weights_suffice needs whole vertices.
static const char *vertex_fault(const Geometry &geometry, std::string_view vertices, uint32_t length) {
    const VertexConfig &config = geometry.vertexconfig;
    if (length > vertices.size()) return kShort;
    if (!config.stride) return "the geometry has no vertex layout yet";
    if (length % config.stride) return "it doesn't hold whole vertices of the geometry's layout";
    // Uses vertex_end, not the elements, which may not be in memory. With a stride of 40, 4000
    // bytes are 100 vertices: a vertex_end of 100 fits, 101 doesn't.
    for (const GeometryLOD &lod : geometry.lods) {
        if (lod.vertex_end > length / config.stride) return "the elements name vertices that it doesn't have";
    }
    // Weights that aren't in memory count as none and the test is skipped; weight_fault makes it
    // from the other side when they arrive.
    size_t weights = SideDataItems<Weight>(geometry.weights).size();
    if (weights && !weights_suffice(config, vertices.substr(0, length), weights))
        return "its vertices name weights that there aren't";
    return nullptr;
}

void GeometrySetVertexData(Geometry *geometry, std::string_view vertices, uint32_t length) {
    if (is_superseded(geometry->packed)) return;
    if (!is_accepted(*geometry, "vertex", vertex_fault(*geometry, vertices, length))) return;
    vertices = vertices.substr(0, length);
    // A block that isn't marked as changed after the set gives OpenGL nothing new, so neither the
    // flag nor the cache is touched.
    if (!SideDataSet(&geometry->packed, vertices) || !geometry->packed.changed) return;
    geometry->flags |= fRebuildBuffers;
    // The cache stands for the undeformed vertices. Left alone, it would still describe the ones
    // that were just replaced.
    if (!geometry->cache.empty()) geometry->cache.assign(vertices.begin(), vertices.end());
}

static const char *weight_fault(const Geometry &geometry, std::string_view weights, uint32_t length) {
    if (length > weights.size()) return kShort;
    if (length % sizeof(Weight)) return "it doesn't hold whole weights";
    // Without packed vertices in memory this is empty and any count is accepted; vertex_fault then
    // tests the vertices against these weights.
    std::string_view packed = geometry_bytes(SideDataItems<uint8_t>(geometry.packed));
    if (!weights_suffice(geometry.vertexconfig, packed, length / sizeof(Weight)))
        return "the vertices name weights that it doesn't have";
    return nullptr;
}

void GeometrySetWeightData(Geometry *geometry, std::string_view weights, uint32_t length) {
    static_assert(sizeof(Weight) == 8);
    if (is_superseded(geometry->weights)) return;
    if (!is_accepted(*geometry, "weight", weight_fault(*geometry, weights, length))) return;
    // Taken before the set, after which the block may point elsewhere: the invalidation concerns
    // the old memory, and is only due when the set succeeded.
    std::span replaced = SideDataItems<Weight>(geometry->weights);
    if (SideDataSet(&geometry->weights, weights.substr(0, length)))
        LvmInvalidatePointer(replaced.data(), replaced.size_bytes());
}

// Starts the levels anew, with unnamed primitives and no elements. GeometrySetElementData relies
// on both counts, to find the level and to know where the elements begin in its blob.
void GeometrySetPrimitiveData(Geometry *geometry, uint16_t primitive_count, uint16_t lod_count) {
    if (!geometry->lods.empty()) geometry->flags |= fRebuildBuffers;
    geometry->primitive_names.assign(primitive_count, "");
    geometry->lods.clear();
    // Cut to eight bits, like the index by which GeometrySetElementData reaches a level.
    geometry->lods.resize(uint8_t(lod_count));
    for (GeometryLOD &lod : geometry->lods) lod.primitives.resize(primitive_count);
}

// An element blob begins with the first bytes of a GeometryLOD as they lie in memory: center,
// half_size and error, 12 + 12 + 4 = 28 bytes. Moving these fields or changing PrimitiveData
// changes what saved blobs mean, hence the assertion.
static constexpr size_t kLODHeader = offsetof(GeometryLOD, error) + sizeof(float);
static_assert(kLODHeader == 28 && sizeof(PrimitiveData) == 12);

static const char *element_fault(const Geometry &geometry, std::span<const PrimitiveData> primitives,
                                 std::span<const uint32_t> elements) {
    for (const PrimitiveData &primitive : primitives) {
        // The offset is in bytes, the count in elements: offset 12 with count 6 needs 12 / 4 + 6 =
        // 9 elements. The sum is made in 64 bits so that it can't wrap.
        if (primitive.indice_offset % 4 ||
            primitive.indice_offset / 4 + uint64_t(primitive.indice_count) > elements.size())
            return "a primitive reaches beyond the elements";
    }
    // A count of 0 means that the vertices aren't known yet. Then any number passes here, and
    // vertex_fault compares it by vertex_end once vertices come.
    uint32_t vertices = GeometryGetVertexCount(geometry);
    if (vertices && std::ranges::any_of(elements, [&](uint32_t vertex) { return vertex >= vertices; }))
        return "an element names a vertex that there isn't";
    return nullptr;
}

void GeometrySetElementData(Geometry *geometry, uint8_t index, std::string_view blob, uint32_t length) {
    if (index >= geometry->lods.size() || is_superseded(geometry->lods[index].elements)) return;
    // Where the elements begin, after the header and one PrimitiveData for each primitive: with
    // two primitives, 28 + 2 * 12 = 52.
    size_t start = kLODHeader + geometry->primitive_names.size() * sizeof(PrimitiveData);
    // The comparison with start has to come before the subtraction, which is unsigned and would
    // wrap for a shorter blob.
    const char *fault = length > blob.size() ? kShort
                        : length < start || (length - start) % 4
                            ? "it doesn't match the geometry's primitives"
                            : nullptr;
    if (!is_accepted(*geometry, "element", fault)) return;
    auto primitives = items<PrimitiveData>(blob.substr(kLODHeader, start - kLODHeader));
    auto elements = items<uint32_t>(blob.substr(start, length - start));
    if (!is_accepted(*geometry, "element", element_fault(*geometry, primitives, elements))) return;

    GeometryLOD *lod = &geometry->lods[index];
    // The elements go first because storing them can fail; the old header and primitives then
    // still belong to the old elements.
    if (!geometry_set_elements(lod, elements)) return;
    // Overwrites only the plain floats at the front. The cast to void is there because the struct
    // as a whole, with its vectors, may not be copied bytewise.
    memcpy(static_cast<void *>(lod), blob.data(), kLODHeader);
    lod->primitives = std::move(primitives);
    if (lod->elements.changed) geometry->flags |= fRebuildBuffers;
}

static const char *hull_fault(const Geometry &geometry, std::span<const HullPoint> ranges,
                              std::span<const uint32_t> vertices) {
    // Each range must end within the list: first 4 and count 2 need at least 6 vertices.
    for (HullPoint range : ranges) {
        if (uint64_t(range.first) + range.count > vertices.size())
            return "a point's vertices lie beyond the list";
    }
    // As with elements, the numbers are only compared when there is a vertex count to compare them
    // with.
    uint32_t count = GeometryGetVertexCount(geometry);
    if (count && std::ranges::any_of(vertices, [&](uint32_t vertex) { return vertex >= count; }))
        return "a point names a vertex that there isn't";
    return nullptr;
}

void GeometrySetConvexHullData(Geometry *geometry, std::string_view points, uint32_t points_length,
                               std::string_view ranges, std::string_view indices, uint32_t indices_length) {
    // What follows from the stored vertices is of no use once they have changed.
    if (is_superseded(geometry->convex_hull.points, geometry->packed.changed)) return;
    // The ranges come without a length of their own, as there must be one for each point: 36 bytes
    // of points are 3 points, which take 3 * 8 = 24 bytes of ranges.
    size_t ranges_length = points_length / sizeof(vec3) * sizeof(HullPoint);
    // Without ranges nothing says which vertices belong to which point, so the indices are dropped
    // too. write_convex_hull prints nil for this case.
    if (!ranges.data()) ranges_length = indices_length = 0;
    const char *fault =
        points_length > points.size() || ranges_length > ranges.size() || indices_length > indices.size()
            ? kShort
        : points_length % sizeof(vec3) || indices_length % 4 ? "it doesn't hold whole points and vertices"
                                                             : nullptr;
    if (!is_accepted(*geometry, "convexhull", fault)) return;
    ranges = ranges.substr(0, ranges_length);
    indices = indices.substr(0, indices_length);
    fault = hull_fault(*geometry, items<HullPoint>(ranges), items<uint32_t>(indices));
    if (!is_accepted(*geometry, "convexhull", fault)) return;

    ConvexHullData *hull = &geometry->convex_hull;
    if (!SideDataSetAll({{&hull->points, points.substr(0, points_length)},
                         {&hull->ranges, ranges},
                         {&hull->indices, indices}}))
        return;
    // Triangles and edges hold numbers of hull points, which would now mean other places.
    geometry->triangle_mesh = {}; // over other points
    geometry->triangle_edges = {};
}

// Needs the hull points in memory: without them the count is 0, and every corner except kNoPoint
// is refused.
static const char *corner_fault(const Geometry &geometry, std::string_view corners) {
    size_t count = SideDataItems<vec3>(geometry.convex_hull.points).size();
    for (uint32_t point : items<uint32_t>(corners)) {
        if (point >= count && point != kNoPoint) return "it names a point that there isn't";
    }
    return nullptr;
}

void GeometrySetTriangleMeshData(Geometry *geometry, std::string_view triangles, uint32_t triangles_length,
                                 std::string_view primitive_numbers, uint32_t numbers_length) {
    if (is_superseded(geometry->triangle_mesh.indices, geometry->packed.changed)) return;
    // A triangle takes three 4-byte points and one 2-byte primitive number, so 24 bytes of
    // triangles go with exactly 4 bytes of numbers. The corners are looked at last, when the
    // lengths are known to fit.
    const char *fault = triangles_length > triangles.size() || numbers_length > primitive_numbers.size()
                            ? kShort
                        : triangles_length % 12 || numbers_length != triangles_length / 12 * 2
                            ? "it doesn't hold whole triangles with a primitive each"
                            : corner_fault(*geometry, triangles.substr(0, triangles_length));
    if (!is_accepted(*geometry, "trianglemesh", fault)) return;
    TriangleMeshData *mesh = &geometry->triangle_mesh;
    SideDataSetAll({{&mesh->indices, triangles.substr(0, triangles_length)},
                    {&mesh->primitive_numbers, primitive_numbers.substr(0, numbers_length)}});
}

void GeometrySetTriangleEdgesData(Geometry *geometry, std::string_view edges, uint32_t length) {
    if (is_superseded(geometry->triangle_edges, geometry->packed.changed)) return;
    const char *fault = length > edges.size() ? kShort
                        : length % 8          ? "it doesn't hold whole edges"
                                              : corner_fault(*geometry, edges.substr(0, length));
    if (is_accepted(*geometry, "triangleedges", fault))
        SideDataSet(&geometry->triangle_edges, edges.substr(0, length));
}

void GeometrySetReductionData(Geometry *geometry, std::string_view reduction, uint32_t length) {
    if (is_superseded(geometry->reduction.stored)) return;
    uint32_t count = GeometryGetVertexCount(*geometry);
    // Read into a separate tree, so that the present reduction survives a blob that can't be read
    // or stored. It is only destroyed once the new one is complete.
    Reduction tree;
    const char *fault =
        length > reduction.size() ? kShort : reduction_read(reduction.substr(0, length), count, &tree);
    if (!is_accepted(*geometry, "reduction", fault)) return;
    if (!SideDataSet(&tree.stored, reduction.substr(0, length))) return;
    GeometryDestroyReductionData(geometry, false);
    geometry->reduction = std::move(tree);
}

// A block that isn't in memory gives an empty string, though its size may still be known. The
// writers print that size beside the string, so they are meant for blocks that are in memory.
static std::string escaped(const SideData &block) {
    return utils_escape_bytes(geometry_bytes(SideDataItems<uint8_t>(block)));
}

static void write_vertices(const Geometry &geometry, const std::string &expression, LuaText *text) {
    // A pose that something has put on the packed vertices is not saved.
    std::string_view vertices = geometry_undeformed(geometry);
    LuaTextPrint(text, "Geometry.SetVertexData(%s,\"%s\",%d)\n", expression, utils_escape_bytes(vertices),
                 vertices.size());
}

static void write_weights(const Geometry &geometry, const std::string &expression, LuaText *text) {
    LuaTextPrint(text, "Geometry.SetWeightData(%s,\"%s\",%d)\n", expression, escaped(geometry.weights),
                 geometry.weights.size);
}

static void write_elements(const Geometry &geometry, const std::string &expression, LuaText *text) {
    // There is a call for each level, so a longer expression is put into a local once instead of
    // being repeated.
    if (expression != "geo") LuaTextLocal(text, "geo", "%s", expression);
    for (size_t i = 0; i < geometry.lods.size(); ++i) {
        const GeometryLOD &lod = geometry.lods[i];
        // A level that isn't in memory is left out, but the others keep their own index, so they
        // return to the right place.
        if (!lod.elements.data) continue;
        // Builds what GeometrySetElementData takes apart: header, primitives, elements. The order
        // must stay the same in both.
        std::string blob(reinterpret_cast<const char *>(&lod), kLODHeader);
        blob += geometry_bytes(lod.primitives);
        blob += geometry_bytes(SideDataItems<uint8_t>(lod.elements));
        LuaTextPrint(text, "Geometry.SetElementData(geo,%d,\"%s\",%d)\n", i, utils_escape_bytes(blob),
                     blob.size());
    }
}

static void write_convex_hull(const Geometry &geometry, const std::string &expression, LuaText *text) {
    const ConvexHullData &hull = geometry.convex_hull;
    // Made for the undeformed vertices instead of copied from hull.points, so the saved points
    // agree with the saved vertices.
    std::vector<vec3> points = geometry_hull_points(geometry, geometry_undeformed(geometry));
    std::string_view blob = geometry_bytes(points);
    LuaTextPrint(text, "Geometry.SetConvexHullData(%s,\"%s\",%d,", expression, utils_escape_bytes(blob),
                 blob.size());
    if (hull.ranges.data) {
        LuaTextPrint(text, "\"%s\",\"%s\",%d)\n", escaped(hull.ranges), escaped(hull.indices),
                     hull.indices.size);
    } else {
        LuaTextPrint(text, "nil,nil,0)\n");
    }
}

static void write_triangle_mesh(const Geometry &geometry, const std::string &expression, LuaText *text) {
    const TriangleMeshData &mesh = geometry.triangle_mesh;
    LuaTextPrint(text, "Geometry.SetTriangleMeshData(%s,\"%s\",%d,\"%s\",%d)\n", expression,
                 escaped(mesh.indices), mesh.indices.size, escaped(mesh.primitive_numbers),
                 mesh.primitive_numbers.size);
}

static void write_triangle_edges(const Geometry &geometry, const std::string &expression, LuaText *text) {
    LuaTextPrint(text, "Geometry.SetTriangleEdgesData(%s,\"%s\",%d)\n", expression,
                 escaped(geometry.triangle_edges), geometry.triangle_edges.size);
}

static void write_reduction(const Geometry &geometry, const std::string &expression, LuaText *text) {
    LuaTextPrint(text, "Geometry.SetReductionData(%s,\"%s\",%d)\n", expression,
                 escaped(geometry.reduction.stored), geometry.reduction.stored.size);
}

using Blocks = std::vector<SideData *>;

// The pointers lead into the list of levels and are void as soon as levels are added or removed.
static Blocks element_blocks(Geometry *geometry) {
    Blocks blocks;
    for (GeometryLOD &lod : geometry->lods) blocks.push_back(&lod.elements);
    return blocks;
}

static Blocks hull_blocks(Geometry *geometry) {
    ConvexHullData *hull = &geometry->convex_hull;
    return {&hull->points, &hull->ranges, &hull->indices};
}

static Blocks triangle_mesh_blocks(Geometry *geometry) {
    return {&geometry->triangle_mesh.indices, &geometry->triangle_mesh.primitive_numbers};
}

static Blocks reduction_blocks(Geometry *geometry) { return {&geometry->reduction.stored}; }

// Makes a plain function for a single block out of a pointer to its member, so that the table can
// name it.
template <SideData Geometry::*Block> static Blocks one_block(Geometry *geometry) {
    return {&(geometry->*Block)};
}

static void build_reduction(Geometry *geometry) {
    GeometryDestroyReductionData(geometry, false);
    GeometryBuildReductionData(geometry);
}

// Gives builders one common signature for the table; whatever they return is dropped.
template <auto Build> static void build(Geometry *geometry) { Build(geometry); }

// The names are the same ones that the setters give to is_accepted. GeometryWriteLua picks entries
// by number, so a change of order has to be made there too. The first three have no builder: they
// are the source from which the other four are made.
extern const GeometryPart kGeometryParts[7] = {
    {"vertex", one_block<&Geometry::packed>, write_vertices},
    {"weight", one_block<&Geometry::weights>, write_weights},
    {"element", element_blocks, write_elements},
    {"convexhull", hull_blocks, write_convex_hull, build<GeometryBuildConvexHull>},
    {"trianglemesh", triangle_mesh_blocks, write_triangle_mesh, build<GeometryBuildTriangleMesh>},
    {"triangleedges", one_block<&Geometry::triangle_edges>, write_triangle_edges,
     build<GeometryBuildTriangleEdges>},
    {"reduction", reduction_blocks, write_reduction, build_reduction},
};

void GeometryWriteLua(Geometry *geometry, LuaText *text) {
    VertexConfig config = geometry->vertexconfig;
    // The switches may have been set anew since the vertices were packed. The script derives its
    // layout from the saved switches, and that layout must be the one that the saved vertices
    // have.
    if (config.stride) config.switches = config.packed;
    LuaTextLocal(text, "cfg", "geo.vertexconfig");
    ScriptSave(text, "cfg", &config);
    // Must come before any vertex data, which is refused while there is no layout.
    LuaTextPrint(text, "geo:UpdateVertexConfig()\n");
    LuaTextPrint(text, "Geometry.SetPrimitiveData(geo,%d,%d)\n", geometry->primitive_names.size(),
                 geometry->lods.size());
    for (size_t i = 0; i < geometry->primitive_names.size(); ++i)
        LuaTextPrint(text, "geo:RenamePrimitive(%d,%q)\n", i, geometry->primitive_names[i]);
    ScriptSave(text, "geo", geometry);
    LuaTextLocal(text, "bnd", "geo.localbounds");
    ScriptSave(text, "bnd", &geometry->localbounds);
    // With an asset the bulk stays out of the script, since the side files carry it.
    if (geometry->asset) return;
    // The hull (3) precedes triangles (4) and edges (5), because setting it clears both and their
    // corners are checked against its points. The reduction (6) isn't written here.
    for (int i : {3, 4, 5, 0, 1, 2}) { // what the vertices are for comes before them
        const GeometryPart &part = kGeometryParts[i];
        Blocks blocks = part.blocks(geometry);
        // One block in memory is enough for a part to be written; a part with none gets no call at
        // all.
        if (std::ranges::any_of(blocks, [](SideData *block) { return block->data; }))
            part.write(*geometry, "geo", text);
    }
}
