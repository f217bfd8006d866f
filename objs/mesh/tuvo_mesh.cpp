#include "objs/mesh/tuvo_mesh.h"

#include "objs/base/tuvo_log.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_geometrydata.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"

#include <algorithm>
#include <cmath>
#include <utility>

Mesh *MeshNew(const char *name) {
    Mesh *mesh = new Mesh;
    mesh->asset = LibBindAsset(name, mesh);
    mesh->geometry.asset = mesh->asset;
    return mesh;
}

static void mesh_delete_buffers(Mesh *mesh) {
    std::vector<uint32_t> &arrays = mesh->vertex_arrays, &buffers = mesh->element_buffers;
    if (mesh->vertex_buffer) buffers.push_back(std::exchange(mesh->vertex_buffer, 0));
    if (!arrays.empty()) GfxDeleteVertexArrays(uint32_t(arrays.size()), arrays.data());
    if (!buffers.empty()) GfxDeleteBuffers(uint32_t(buffers.size()), buffers.data());
    arrays.clear();
    buffers.clear();
}

Mesh *MeshFree(Mesh *mesh) {
    if (!AssetRelease(mesh)) return mesh;
    mesh_delete_buffers(mesh);
    GeometryCleanup(&mesh->geometry);
    RefRetire(mesh);
    return nullptr;
}

// While somebody edits the vertices, OpenGL gets them again and again. Without an asset they can't come back.
static void release(const Geometry &geometry, SideData *block) {
    if (geometry.asset && !(geometry.flags & (fKeepData | fResident)) && geometry.vertices.empty())
        SideDataRelease(block);
}

// Meshes that scripts are filling have no files yet.
static void report_missing(const Geometry &geometry, const char *part) {
    if (!geometry.asset || !geometry.vertexconfig.stride || geometry.flags & fResident) return;
    bool is_stored = lib_file_exists(AssetFileName(*geometry.asset).c_str());
    if (is_stored && !lib_file_exists(AssetPartFileName(*geometry.asset, part).c_str()))
        LogPrint("The mesh \"%s\" can't be drawn: its \".%s\" file is missing. Export it again.\n",
                 geometry.asset->name, part);
}

// Missing data is uploaded as zeros: it draws nothing, and OpenGL reads nothing that isn't there.
static void mesh_build_vertex_buffer(Mesh *mesh) {
    if (mesh->vertex_buffer) {
        GfxBindBuffer(GL_ARRAY_BUFFER, mesh->vertex_buffer);
        return;
    }
    Geometry *geometry = &mesh->geometry;
    std::string_view vertices = geometry_need_vertices(geometry, false);
    std::string zeros;
    if (vertices.empty()) {
        report_missing(*geometry, "vertex");
        zeros.resize(std::max(geometry->packed.size, geometry->vertexconfig.stride));
        vertices = zeros;
    }
    mesh->vertex_buffer = GfxGenBuffer();
    GfxBindBuffer(GL_ARRAY_BUFFER, mesh->vertex_buffer);
    GfxBufferData(GL_ARRAY_BUFFER, uint32_t(vertices.size()), vertices.data(), GL_STATIC_DRAW);
    release(*geometry, &geometry->packed);
}

// The entry of a level, which may have come since the list was made, or gone while a side file ran.
static uint32_t *level_object(std::vector<uint32_t> *objects, const Mesh &mesh, uint8_t lod) {
    if (lod >= objects->size()) objects->resize(std::max(mesh.geometry.lods.size(), lod + size_t(1)));
    return &(*objects)[lod];
}

static void mesh_build_element_buffer(Mesh *mesh, uint8_t index) {
    uint32_t *buffer = level_object(&mesh->element_buffers, *mesh, index);
    if (*buffer) {
        GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, *buffer);
        return;
    }
    Geometry *geometry = &mesh->geometry;
    geometry_need_elements(geometry, index);
    if (index >= geometry->lods.size()) return;
    GeometryLOD *lod = &geometry->lods[index];
    std::span elements = geometry_elements(*lod, GeometryGetVertexCount(*geometry));
    std::vector<uint32_t> zeros;
    if (elements.empty()) {
        report_missing(*geometry, "element");
        zeros.resize(lod->elements.size / sizeof(uint32_t));
        elements = zeros;
    }
    *buffer = GfxGenBuffer();
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, *buffer);
    IndexList list = {elements.data(), uint32_t(elements.size()), uint32_t(elements.size_bytes()), 2};
    GfxUploadIndices(&list, false);
    lod->index_size = list.index_size;
    release(*geometry, &lod->elements);
}

// Of the mesh's own vertices, or of those in a buffer.
static void mesh_build_vertex_array(Mesh *mesh, std::vector<uint32_t> *vertex_arrays, uint8_t index,
                                    uint32_t vertex_buffer = 0) {
    uint32_t *vertex_array = level_object(vertex_arrays, *mesh, index);
    if (*vertex_array) {
        GfxBindVertexArray(*vertex_array);
        return;
    }
    *vertex_array = GfxGenVertexArray();
    GfxBindVertexArray(*vertex_array);
    if (vertex_buffer) {
        GfxBindBuffer(GL_ARRAY_BUFFER, vertex_buffer);
    } else {
        mesh_build_vertex_buffer(mesh);
    }
    mesh_build_element_buffer(mesh, index);
    GfxApplyVertexLayout(mesh->geometry.vertexconfig.stride, mesh->geometry.vertexconfig.attributes);
}

static void follow_geometry(Mesh *mesh) {
    uint32_t generation = GeometryGetGeneration(&mesh->geometry);
    if (mesh->generation != generation) mesh_delete_buffers(mesh);
    mesh->generation = generation;
}

uint32_t MeshSetLOD(Mesh *mesh, uint8_t lod, bool use_vertex_array, bool bind_vertex_buffer,
                    bool bind_element_buffer) {
    ProfilerZone zone("MeshSetLOD");
    Geometry *geometry = &mesh->geometry;
    bool locked = geometry->flags & fLocked;
    follow_geometry(mesh);
    if (lod >= geometry->lods.size()) return mesh->vertex_buffer;
    if (use_vertex_array && glGenVertexArrays) {
        mesh_build_vertex_array(mesh, &mesh->vertex_arrays, locked ? 0 : lod);
        if (!bind_vertex_buffer) return mesh->vertex_buffer;
    }
    if (bind_vertex_buffer) mesh_build_vertex_buffer(mesh);
    if (bind_element_buffer) mesh_build_element_buffer(mesh, lod);
    return mesh->vertex_buffer;
}

void MeshBindLOD(Mesh *mesh, uint8_t lod) {
    bool has_arrays = glGenVertexArrays;
    MeshSetLOD(mesh, lod, has_arrays, !has_arrays, !has_arrays);
}

void MeshBindLOD(Mesh *mesh, uint8_t lod, uint32_t vertex_buffer, std::vector<uint32_t> *vertex_arrays) {
    follow_geometry(mesh);
    if (lod >= mesh->geometry.lods.size()) return;
    if (glGenVertexArrays) return mesh_build_vertex_array(mesh, vertex_arrays, lod, vertex_buffer);
    GfxBindBuffer(GL_ARRAY_BUFFER, vertex_buffer);
    mesh_build_element_buffer(mesh, lod);
}

int MeshCountLODs(const Mesh *mesh) { return mesh ? int(mesh->geometry.lods.size()) : 0; }

// How long a unit of the object looks where it is nearest to the eye, in diagonals of the picture: the mean
// of all ways that it may point, so that it changes with the distance alone. Endless for who stands in the
// object, and through a camera that has drawn nothing yet.
static float measure_unit(const Object &object, const Camera &camera) {
    const mat4 &place = object.model_matrix, &lens = camera.projection_matrix;
    if (lens.r1.y == 0) return INFINITY;
    float scale = std::max({VecSquaredLength(Vec4ToVec3(place.r0)), VecSquaredLength(Vec4ToVec3(place.r1)),
                            VecSquaredLength(Vec4ToVec3(place.r2))});
    static constexpr float kDiagonal = 8, kAxes = 3; // the diagonal is squared, from -1 to 1 on both axes
    float width = lens.r0.x, height = lens.r1.y;
    float unit = std::sqrt(scale * (width * width + height * height) / (kDiagonal * kAxes));
    bool is_parallel = lens.r2.w == 0;
    return is_parallel ? unit : unit / BoundsGetDistance(object.bounds, camera.position);
}

int MeshSelectLOD(const Mesh *mesh, const Object &object, const Camera &camera, float threshold) {
    int count = MeshCountLODs(mesh);
    return count > 1 ? GeometrySelectLOD(mesh->geometry, measure_unit(object, camera), threshold) : count - 1;
}

int MeshSelectLOD(const Mesh *mesh, const Object &object, const Camera &camera) {
    return mesh ? MeshSelectLOD(mesh, object, camera, mesh->geometry.lod_details) : -1;
}

ShownPart MeshGetPart(Mesh *mesh, int lod) {
    if (lod < 0 || lod >= MeshCountLODs(mesh)) return {};
    return {&mesh->geometry, uint8_t(lod), &mesh->geometry.lods[size_t(lod)], mesh->vertex_buffer};
}

void MeshUpdateBounds(const Mesh *mesh, Object *object) {
    if (!mesh) return ObjectSetScaleBox(object);
    ProfilerZone zone("GeometryUpdateBounds");
    ObjectSetShape(object, mesh->geometry.localbounds);
}

void GeometryDrawPrimitive(const GeometryLOD &lod, size_t index) {
    const PrimitiveData &primitive = lod.primitives[index];
    uintptr_t offset = uintptr_t(primitive.indice_offset) / sizeof(uint32_t) * lod.index_size;
    if (!primitive.indice_count) return;
    GfxDrawElements(GLenum(primitive.mode), primitive.indice_count, lod.index_size,
                    reinterpret_cast<const void *>(offset));
}

void MeshUpdateVertexBuffer(Mesh *mesh) {
    if (!mesh->vertex_buffer) return;
    std::string_view vertices = geometry_undeformed(mesh->geometry);
    GfxBindVertexArray(0);
    GfxBindBuffer(GL_ARRAY_BUFFER, mesh->vertex_buffer);
    GfxBufferData(GL_ARRAY_BUFFER, uint32_t(vertices.size()), vertices.data(), GL_STATIC_DRAW);
    GfxBindBuffer(GL_ARRAY_BUFFER, 0);
}

void MeshRestore(Mesh *mesh) {
    ProfilerZone zone("MeshRestore");
    Geometry *geometry = &mesh->geometry;
    geometry->is_posed = false;
    SideData *packed = &geometry->packed;
    if (geometry->cache.empty()) {
        if (!(geometry->flags & fResident)) SideDataReload(packed, geometry->asset, "vertex");
        return;
    }
    bool changed = packed->changed;
    if (SideDataResize(packed, geometry->cache.size())) std::ranges::copy(geometry->cache, packed->data);
    packed->changed = changed;
}

void MeshBuildCache(Mesh *mesh) {
    ProfilerZone zone("MeshBuildCache");
    Geometry *geometry = &mesh->geometry;
    if (!geometry->cache.empty()) return MeshRestore(mesh);
    if (!(geometry->flags & fResident)) SideDataRelease(&geometry->packed); // it may be deformed already
    if (!geometry_need(geometry, &geometry->packed, "vertex")) return;
    geometry->cache.assign(geometry->packed.data, geometry->packed.data + geometry->packed.size);
}

static bool is_stored(const Mesh &mesh, const GeometryPart &part) {
    return lib_file_exists(AssetPartFileName(*mesh.asset, part.name).c_str());
}

// What follows from the vertices is outdated once they have changed, in memory as in the side files.
static void renew_derived_parts(Mesh *mesh) {
    for (const GeometryPart &part : kGeometryParts) {
        if (!part.build) continue;
        if (is_stored(*mesh, part)) part.build(&mesh->geometry);
        for (SideData *block : part.blocks(&mesh->geometry)) block->changed = true;
    }
}

static void save_part(Mesh *mesh, const GeometryPart &part) {
    Geometry *geometry = &mesh->geometry;
    std::vector<SideData *> blocks = part.blocks(geometry);
    if (std::ranges::none_of(blocks, &SideData::data)) return;
    if (is_stored(*mesh, part) && std::ranges::none_of(blocks, &SideData::changed)) return;
    // The new file replaces the old one with all that it holds.
    if (geometry->asset && !std::ranges::all_of(blocks, &SideData::data)) {
        SideDataLoad(geometry->asset, part.name);
        blocks = part.blocks(geometry);
    }
    LuaText text = SideDataText();
    part.write(*geometry, "Lib:GetMesh(" + std::to_string(mesh->asset->uid) + ").geometry", &text);
    SideDataSave(text, mesh->asset, part.name, [mesh, &part] {
        for (SideData *block : part.blocks(&mesh->geometry)) block->changed = false;
    });
}

void MeshWriteLua(Mesh *mesh, LuaText *text) {
    Geometry *geometry = &mesh->geometry;
    LuaTextLocal(text, "msh", "Mesh.New(%q)", mesh->asset->name);
    LuaTextLocal(text, "geo", "msh.geometry");
    GeometryWriteLua(geometry, text);
    if (geometry->packed.changed) renew_derived_parts(mesh);
    for (const GeometryPart &part : kGeometryParts) save_part(mesh, part);
    geometry->flags &= ~fKeepData;
}
