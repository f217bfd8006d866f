// The data of a mesh: its vertices, the packed form that OpenGL draws, and the elements of every level of
// detail. It is a part of the record that owns it, most often of a Mesh, whose side files hold the bulk of
// it.
//
// Whatever is in memory fits together: primitives lie within their level's elements, and elements are only
// handed out together with the vertices that they name.
#pragma once

#include "objs/gfx/tuvo_gfxdraw.h"
#include "objs/lib/tuvo_sidedata.h"
#include "objs/math/tuvo_bounds.h"
#include "objs/mesh/tuvo_reduction.h"

#include <span>
#include <vector>

enum GeometryFlag : uint32_t {
    fKeepData = 1,       // the data stays in memory once OpenGL has it
    fRebuildBuffers = 2, // OpenGL has an older state
    fLocked = 4,         // drawn at level 0, and from what OpenGL has
    fResident = 16,      // all data lies in memory; the side files hold an older state
};

struct VertexLayer {
    vec2 texcoord;
    vec4 tangent; // handedness in w
    vec3 bitangent;
};

struct Vertex {
    vec3 position;
    int32_t weight_index = 0; // of its first weight
    int32_t weight_count = 0;
    float point_size = 0;
    vec3 normal;
    VertexLayer layers[4];
    vec4 colors[4];
};

struct Weight {
    uint16_t joint_index = 0;
    uint16_t unused = 0; // saved with the rest
    float influence = 0;
};

// Which attributes vertices have when they are packed.
struct VertexSwitches {
    bool weights = false;
    bool point_sizes = false;
    bool normals = false;
    uint8_t uv_layer = 0;
    int32_t tangents = 0; // a bit for each uv layer
    uint8_t color_layer = 0;

    bool operator==(const VertexSwitches &) const = default;
};

// The switches as they are set, and the layout that the packed vertices have: GeometryUpdateVertexConfig
// derives it from them.
struct VertexConfig {
    VertexSwitches switches;
    VertexSwitches packed; // that the layout was derived from
    uint32_t stride = 0;   // 0 until there is a layout: then there are no packed vertices
    std::vector<VertexAttribute> attributes;
};

const VertexAttribute *VertexConfigFind(const VertexConfig &config, int location); // null when absent

struct PrimitiveData {
    int32_t mode = 0; // OpenGL's
    uint32_t indice_count = 0;
    uint32_t indice_offset = 0; // in bytes of 32-bit elements; scripts get it in elements
};

struct GeometryLOD {
    vec3 center, half_size;
    float error = 0; // how far it departs from the full mesh
    std::vector<PrimitiveData> primitives;
    SideData elements;       // 32-bit numbers of vertices, of all primitives
    uint64_t vertex_end = 0; // past the last vertex that they name; known like their size
    uint32_t index_size = 4; // of an element as OpenGL got it
};

// The distinct places of the vertices. Two vertices at one place differ in normals, say.
struct HullPoint {
    uint32_t first = 0, count = 0; // of its vertices in the list of indices
};

struct ConvexHullData {
    SideData points;  // vec3
    SideData ranges;  // a HullPoint for each point; may be absent
    SideData indices; // vertices, 32 bits each
};

struct TriangleMeshData {
    SideData indices;           // three points a triangle, 32 bits each; kNoPoint where there is none
    SideData primitive_numbers; // 16 bits a triangle
};

inline constexpr uint32_t kNoPoint = ~0u;

struct Geometry {
    RefOf<Asset> asset;           // of the owner; names the side files
    std::vector<Vertex> vertices; // absent most of the time
    SideData weights;
    VertexConfig vertexconfig;
    SideData packed;
    std::vector<uint8_t> cache; // the packed vertices as they were before something deformed them, or empty
    bool is_posed = false;      // a script had an object deform the packed vertices, to read them from here
    std::vector<std::string> primitive_names;
    std::vector<GeometryLOD> lods; // 255 at most; every one has the same primitives
    float lod_details = 0, lod_outline = 0;
    ConvexHullData convex_hull;
    TriangleMeshData triangle_mesh; // of level 0
    SideData triangle_edges;        // two points each, every edge once
    Reduction reduction;
    LocalBounds localbounds;
    uint32_t flags = 0;
    uint32_t generation = 0; // see GeometryGetGeneration
};

// Numbers what the data has been so far, of all geometries. Whoever made something from the data for OpenGL
// keeps the number and makes it again when there is another. A locked geometry keeps its own.
uint32_t GeometryGetGeneration(Geometry *geometry);

template <class T> std::span<T> SideDataItems(const SideData &block) {
    return {reinterpret_cast<T *>(block.data), block.data ? block.size / sizeof(T) : 0};
}
// The other way round: what a block is set to.
template <class List> std::string_view geometry_bytes(const List &list) {
    std::span items(list);
    return {reinterpret_cast<const char *>(items.data()), items.size_bytes()};
}

uint32_t GeometryCountTriangles(const GeometryLOD &lod);

// The packed vertices, in memory or not.
inline uint32_t GeometryGetVertexCount(const Geometry &geometry) {
    uint32_t stride = geometry.vertexconfig.stride;
    return stride ? geometry.packed.size / stride : 0;
}
inline vec3 &geometry_packed_position(const Geometry &geometry, uint32_t vertex) {
    return *reinterpret_cast<vec3 *>(geometry.packed.data + size_t(vertex) * geometry.vertexconfig.stride);
}
// The packed vertices without what deforms them: what is saved and what a Mesh gives to OpenGL.
std::string_view geometry_undeformed(const Geometry &geometry);
// The same or, when asked for, as something has deformed them last; from the side file if need be.
std::string_view geometry_need_vertices(Geometry *geometry, bool deformed);

// Make sure of data that may lie in the geometry's side files. These are scripts: look the levels up again.
bool geometry_need(Geometry *geometry, SideData *block, const char *part);
void geometry_need_elements(Geometry *geometry, size_t lod);

// A level's elements when they are in memory and there are as many vertices as they ask for.
std::span<uint32_t> geometry_elements(const GeometryLOD &lod, size_t vertex_count);
bool geometry_set_elements(GeometryLOD *lod, std::span<const uint32_t> elements);

// False when there are too many vertices to pack.
bool GeometryAllocVertexArray(Geometry *geometry, uint32_t count, bool weights, bool point_sizes,
                              bool normals, uint8_t uv_layer, bool tangents, uint8_t color_layer);
void geometry_resize_vertices(Geometry *geometry, size_t count);
void GeometryUpdateVertexConfig(Geometry *geometry); // vertices that are packed already follow
// Packs the vertices from first to before last, or up to the end for 0.
bool GeometryBuildVertexData(Geometry *geometry, uint32_t first = 0, uint32_t last = 0);
void GeometryRestoreVertexArray(Geometry *geometry, bool deformed); // from the packed ones
// Before vertices, weights or elements change as no side file knows them: gets what only the files hold, and
// keeps it all until it is saved.
void GeometryMakeResident(Geometry *geometry);

void GeometryClear(Geometry *geometry);   // vertices, weights and elements
void GeometryCleanup(Geometry *geometry); // everything

// The coarsest level whose error is below the threshold in the picture, where a unit of length looks this
// long.
int GeometrySelectLOD(const Geometry &geometry, float unit, float threshold);
bool GeometryRemoveLOD(Geometry *geometry, uint8_t index); // not level 0
bool GeometryClearLODs(Geometry *geometry, uint8_t keep);

bool GeometryAllocPrimitives(Geometry *geometry, uint16_t primitive_count, uint32_t element_count);
bool GeometrySetPrimitive(Geometry *geometry, uint16_t index, const char *name, int32_t mode, uint32_t count);
PrimitiveData GeometryGetPrimitive(const Geometry *geometry, uint16_t index); // of level 0
bool GeometryRenamePrimitive(Geometry *geometry, uint16_t index, const char *name);
