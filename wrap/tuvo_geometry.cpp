#include "objs/bind/tuvo_bind.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_geometrydata.h"
#include "objs/mesh/tuvo_refinement.h"
#include "objs/mesh/tuvo_surface.h"
#include "wrap/tuvo_filled.h"

#include <algorithm>

template <class T> static std::vector<T *> references(std::span<T> items) {
    std::vector<T *> list;
    for (T &item : items) list.push_back(&item);
    return list;
}

// Makes sure that there is something to read or to write over.
static std::vector<Vertex> &restored_vertices(Geometry *geometry) {
    if (geometry->vertices.empty() && geometry->vertexconfig.stride)
        GeometryRestoreVertexArray(geometry, false);
    return geometry->vertices;
}

// Nil for a mesh without a file.
static std::optional<std::vector<Vertex *>> GeometryGetVertexArray(Geometry *geometry) {
    if (!geometry->asset) return {};
    return references(std::span(restored_vertices(geometry)));
}

static std::optional<std::vector<Weight *>> GeometryGetWeightArray(Geometry *geometry) {
    if (!geometry->asset) return {};
    return references(SideDataItems<Weight>(geometry->weights));
}

static std::optional<std::span<const uint32_t>> GeometryGetElementArray(Geometry *geometry) {
    if (!geometry->asset) return {};
    if (geometry->lods.empty()) return std::span<const uint32_t>();
    return SideDataItems<const uint32_t>(geometry->lods[0].elements);
}

static void check_count(size_t given, size_t count) {
    if (given != count) ScriptRaise("Source and destination count mismatch.");
}

static void GeometrySetVertexArray(Geometry *geometry, std::vector<Vertex> vertices) {
    check_count(vertices.size(), restored_vertices(geometry).size());
    GeometryReplaceVertices(geometry, vertices);
}

static void GeometrySetWeightArray(Geometry *geometry, std::vector<Weight> values) {
    geometry_need(geometry, &geometry->weights, "weight");
    check_count(values.size(), SideDataItems<Weight>(geometry->weights).size());
    GeometryMakeResident(geometry);
    std::span weights = SideDataItems<Weight>(geometry->weights);
    std::copy_n(values.begin(), std::min(values.size(), weights.size()), weights.begin());
}

static void GeometrySetElementArray(Geometry *geometry, std::vector<double> values) {
    geometry_need_elements(geometry, 0);
    geometry_need(geometry, &geometry->packed, "vertex");
    if (geometry->lods.empty()) return check_count(values.size(), 0);
    check_count(values.size(), geometry->lods[0].elements.size / sizeof(uint32_t));
    size_t vertex_count =
        geometry->vertices.empty() ? GeometryGetVertexCount(*geometry) : geometry->vertices.size();
    std::vector<uint32_t> elements;
    for (double value : values) {
        if (!(value > -1 && value < double(vertex_count))) ScriptRaise("Element index out of bounds.");
        elements.push_back(uint32_t(value));
    }
    GeometryMakeResident(geometry);
    if (!geometry->lods.empty()) geometry_set_elements(&geometry->lods[0], elements);
}

static bool has_packed(const Geometry *geometry) {
    return geometry->packed.data && geometry->vertexconfig.stride;
}

static bool has_triangles(const Geometry *geometry) {
    return !geometry->vertices.empty() && !geometry->lods.empty() && geometry->lods[0].elements.data;
}

static bool alloc_vertices(Geometry *geometry, uint32_t count, bool weights, bool point_sizes, bool normals,
                           uint8_t uv_layer, bool tangents, uint8_t color_layer) {
    return count && geometry->vertices.empty() &&
           GeometryAllocVertexArray(geometry, count, weights, point_sizes, normals, uv_layer, tangents,
                                    color_layer);
}

static bool alloc_weights(Geometry *geometry, uint32_t count) {
    return count && !geometry->weights.data &&
           SideDataResize(&geometry->weights, uint64_t(count) * sizeof(Weight));
}

static bool alloc_primitives(Geometry *geometry, uint16_t primitive_count, uint32_t element_count) {
    return element_count && geometry->primitive_names.empty() &&
           GeometryAllocPrimitives(geometry, primitive_count, element_count);
}

static bool build_vertices(Geometry *geometry) {
    return !geometry->vertices.empty() && geometry->vertexconfig.stride && GeometryBuildVertexData(geometry);
}

static bool build_some_vertices(Geometry *geometry, Geometry *, uint32_t first, uint32_t last) {
    return first <= last && last < geometry->vertices.size() && geometry->vertexconfig.stride &&
           GeometryBuildVertexData(geometry, first, last);
}

static bool restore_vertices(Geometry *geometry) {
    if (!geometry->vertexconfig.stride) return false;
    GeometryRestoreVertexArray(geometry, geometry->is_posed);
    return true;
}

static bool calculate_normals(Geometry *geometry, bool separate) {
    if (!has_triangles(geometry)) return false;
    GeometryCalculateNormals(geometry, separate);
    return true;
}

static bool calculate_tangents(Geometry *geometry, uint8_t layer, bool separate) {
    if (layer >= std::size(Vertex().layers) || !has_triangles(geometry)) return false;
    GeometryCalculateTangents(geometry, layer, separate);
    return true;
}

static bool calculate_bounds(Geometry *geometry) {
    if (!has_packed(geometry)) return false;
    GeometryCalculateLocalBounds(geometry);
    return true;
}

static bool transform_pivot(Geometry *geometry, const mat4 &matrix, bool also_vertices) {
    if (!has_packed(geometry)) return false;
    GeometryTransformPivot(geometry, matrix, also_vertices);
    return true;
}

static bool apply_transform(Geometry *geometry, const mat4 &matrix) {
    if (!has_packed(geometry)) return false;
    GeometryApplyTransform(geometry, matrix);
    return true;
}

static Vertex get_vertex(Geometry *geometry, uint32_t index) {
    return index < geometry->vertices.size() ? geometry->vertices[index] : Vertex();
}

static double get_element(Geometry *geometry, uint32_t index) {
    if (geometry->lods.empty()) return -1;
    std::span elements = SideDataItems<uint32_t>(geometry->lods[0].elements);
    return index < elements.size() ? double(elements[index]) : -1;
}

static uint32_t count_triangles(Geometry *geometry, uint8_t lod) {
    return lod < geometry->lods.size() ? GeometryCountTriangles(geometry->lods[lod]) : 0;
}

static Reduction *get_reduction(Geometry *geometry) {
    return geometry->reduction.nodes.empty() ? nullptr : &geometry->reduction;
}

static constexpr uint32_t kUnsavedFlags = fRebuildBuffers | fLocked | 8 | fResident;

static const ScriptMember kGeometry[] = {
    reference("asset", &Geometry::asset),
    view("vertexconfig", &Geometry::vertexconfig, kReadOnly),
    view("localbounds", &Geometry::localbounds, kReadOnly),
    count("lod_count", &Geometry::lods),
    count("primitive_count", &Geometry::primitive_names),
    flags("flags", &Geometry::flags).saved_without(kUnsavedFlags),
    property("reduction", get_reduction),
    number("lod_details", &Geometry::lod_details).saved(),
    number("lod_outline", &Geometry::lod_outline).saved(),
    property("vertex_array", "table", GeometryGetVertexArray, GeometrySetVertexArray),
    property("weight_array", "table", GeometryGetWeightArray, GeometrySetWeightArray),
    property("element_array", "table", GeometryGetElementArray, GeometrySetElementArray),
    method("Clear", GeometryClear),
    method("Cleanup", GeometryCleanup),
    method("BuildVertexData", build_vertices),
    method("BuildSubVertexData", build_some_vertices),
    method("CalculateNormals", calculate_normals),
    method("CalculateTangents", calculate_tangents),
    method("RestoreVertexArray", restore_vertices),
    method("GetVertexAt", get_vertex),
    method("GetElementAt", get_element),
    method("BuildConvexHull", [](Geometry *geometry) { GeometryBuildConvexHull(geometry); }),
    method("BuildTriangleMesh", [](Geometry *geometry) { GeometryBuildTriangleMesh(geometry); }),
    method("BuildTriangleEdges", [](Geometry *geometry) { GeometryBuildTriangleEdges(geometry); }),
    method("UpdateConvexHull",
           [](Geometry *geometry) {
               if (geometry->convex_hull.points.data) GeometryUpdateConvexHull(geometry, geometry->is_posed);
           }),
    method("GetPrimitive", GeometryGetPrimitive),
    method("RenamePrimitive", GeometryRenamePrimitive),
    method("BuildReductionData", GeometryBuildReductionData),
    method("DestroyReductionData", GeometryDestroyReductionData),
    method("GenerateLODs", GeometryGenerateLODs),
    method("RemoveLOD", GeometryRemoveLOD),
    method("ClearLODs", GeometryClearLODs),
    method("GetTriCount", count_triangles),
    method("CalculateLocalBounds", calculate_bounds),
    method("TransformPivot", transform_pivot),
    method("ApplyTransform", apply_transform),
    method("UpdateVertexConfig", GeometryUpdateVertexConfig),
    method("Raycast",
           [](Geometry *geometry, uint8_t lod, const mat4 &matrix, vec3 start, vec3 end, bool cull) {
               return GeometryRaycast(geometry, lod, matrix, start, end, cull, false, geometry->is_posed);
           }),
    method("AllocVertexArray", alloc_vertices),
    method("AllocWeights", alloc_weights),
    method("AllocPrimitives", alloc_primitives),
    method("SetPrimitive", GeometrySetPrimitive).expects(",,BeginMode"),
    method("Lock", [](Geometry *geometry) { geometry->flags |= fLocked; }),
    method("Unlock", [](Geometry *geometry) { geometry->flags &= ~fLocked; }),
};

template <class Field> static ScriptPath<Field> config_switch(Field VertexSwitches::*field) {
    return at(&VertexConfig::switches, field);
}

// The vertices have room for four layers of each kind.
template <uint8_t VertexSwitches::*Count> static ScriptMember layer_count(const char *name) {
    return property(
        name, "unsigned char", config_switch(Count),
        +[](VertexConfig *config, uint8_t count) { config->switches.*Count = std::min<uint8_t>(count, 4); });
}

static const ScriptMember kVertexConfig[] = {
    number("weights", config_switch(&VertexSwitches::weights)).saved(),
    number("point_sizes", config_switch(&VertexSwitches::point_sizes)).saved(),
    number("normals", config_switch(&VertexSwitches::normals)).saved(),
    layer_count<&VertexSwitches::uv_layer>("uv_layer").saved(),
    number("tangents", config_switch(&VertexSwitches::tangents)).saved(),
    layer_count<&VertexSwitches::color_layer>("color_layer").saved(),
};

static ptrdiff_t layer_offset(int layer) {
    return ptrdiff_t(offsetof(Vertex, layers) + size_t(layer) * sizeof(VertexLayer));
}
static ScriptMember texcoord(const char *name, int layer) {
    return view(name, ScriptPath<vec2>{layer_offset(layer) + script_offset(&VertexLayer::texcoord)});
}
static ScriptMember tangent(const char *name, int layer) {
    return view(name, ScriptPath<vec4>{layer_offset(layer) + script_offset(&VertexLayer::tangent)});
}
static ScriptMember color(const char *name, int layer) {
    return view(name, ScriptPath<vec4>{ptrdiff_t(offsetof(Vertex, colors) + size_t(layer) * sizeof(vec4))});
}

static const ScriptMember kVertex[] = {
    copy("position", &Vertex::position),
    copy("normal", &Vertex::normal),
    number("weight_index", &Vertex::weight_index),
    number("weight_count", &Vertex::weight_count),
    texcoord("texcoord0", 0),
    texcoord("texcoord1", 1),
    texcoord("texcoord2", 2),
    texcoord("texcoord3", 3),
    tangent("tangent0", 0),
    tangent("tangent1", 1),
    tangent("tangent2", 2),
    tangent("tangent3", 3),
    color("color0", 0),
    color("color1", 1),
    color("color2", 2),
    color("color3", 3),
};

static const ScriptMember kWeight[] = {
    number("joint_index", &Weight::joint_index),
    number("influence", &Weight::influence),
};

static const ScriptMember kPrimitiveData[] = {
    number("mode", &PrimitiveData::mode, kReadOnly),
    number("indice_offset", &PrimitiveData::indice_offset, kReadOnly),
    number("indice_count", &PrimitiveData::indice_count, kReadOnly),
};

static const ScriptMember kGeometryRay[] = {
    number("hit", &GeometryRay::hit, kReadOnly),
    copy("hit_point", &GeometryRay::hit_point, kReadOnly),
    copy("hit_normal", &GeometryRay::hit_normal, kReadOnly),
    number("primitive_index", &GeometryRay::primitive_index, kReadOnly),
};

static const ScriptClass kClasses[] = {
    script_class<Geometry>("Geometry", kGeometry),
    script_class<VertexConfig>("VertexConfig", kVertexConfig),
    script_class<Vertex>("Vertex", kVertex),
    script_class<Reduction>("Reduction", {}, kHeldOnly),
    script_class<Weight>("Weight", kWeight),
    script_class<PrimitiveData>("PrimitiveData", kPrimitiveData),
    script_class<GeometryRay>("GeometryRay", kGeometryRay),
};

static const ScriptMember kFunctions[] = {
    method("SetVertexData", Filled<GeometrySetVertexData>::call),
    method("SetWeightData", Filled<GeometrySetWeightData>::call),
    method("SetPrimitiveData", Filled<GeometrySetPrimitiveData>::call),
    method("SetElementData", Filled<GeometrySetElementData>::call),
    method("SetConvexHullData", Filled<GeometrySetConvexHullData>::call),
    method("SetTriangleMeshData", Filled<GeometrySetTriangleMeshData>::call),
    method("SetTriangleEdgesData", Filled<GeometrySetTriangleEdgesData>::call),
    method("SetReductionData", Filled<GeometrySetReductionData>::call),
};

extern const ScriptModule kGeometryModule = {
    .name = "Geometry", .classes = kClasses, .functions = kFunctions};
