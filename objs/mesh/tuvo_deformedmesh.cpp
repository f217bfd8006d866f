#include "objs/mesh/tuvo_deformedmesh.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/object/tuvo_objectplace.h"

#include <utility>

static constexpr size_t kMostSlots = UINT16_MAX;

void DeformedMeshShow(DeformedMesh *mesh, Mesh *shown) {
    DeformedMeshRestore(mesh);
    mesh->mesh = shown;
    if (shown && mesh->object->flags & kObjectKeepData) shown->geometry.flags |= fKeepData;
}

void DeformedMeshSetMesh(DeformedMesh *mesh, Mesh *shown) {
    DeformedMeshShow(mesh, shown);
    if (!mesh->mesh.missing)
        MaterialSlotsFit(&mesh->material_slots, shown ? shown->geometry.primitive_names.size() : 0);
}

bool DeformedMeshIsOutdated(const DeformedMesh &mesh) {
    return mesh.generation != GeometryGetGeneration(&mesh.mesh->geometry);
}

void DeformedMeshUpload(DeformedMesh *mesh) {
    static constexpr uint32_t kHeld = fLocked | fRebuildBuffers;
    if (DeformedMeshIsOutdated(*mesh)) DeformedMeshRestore(mesh); // the size and the layout may be others
    Geometry &geometry = mesh->mesh->geometry;
    mesh->generation = geometry.generation;
    geometry.is_posed = false;
    if ((geometry.flags & kHeld) == kHeld) return; // the elements that OpenGL has are for other vertices
    const SideData &vertices = geometry.packed;
    if (!gfx || !vertices.data) return; // without a window there is nothing to draw with

    GfxBindVertexArray(0);
    if (mesh->vertex_buffer) {
        GfxBindBuffer(GL_ARRAY_BUFFER, mesh->vertex_buffer);
        GfxBufferSubData(GL_ARRAY_BUFFER, 0, vertices.size, vertices.data);
    } else {
        mesh->vertex_buffer = GfxGenBuffer();
        GfxBindBuffer(GL_ARRAY_BUFFER, mesh->vertex_buffer);
        GfxBufferData(GL_ARRAY_BUFFER, vertices.size, vertices.data, GL_DYNAMIC_DRAW);
    }
}

void DeformedMeshRestore(DeformedMesh *mesh) {
    std::vector<uint32_t> arrays = std::exchange(mesh->vertex_arrays, {});
    if (!arrays.empty()) GfxDeleteVertexArrays(uint32_t(arrays.size()), arrays.data());
    if (mesh->vertex_buffer) GfxDeleteBuffers(1, &mesh->vertex_buffer);
    mesh->vertex_buffer = mesh->generation = 0;
}

static const GeometryLOD *find_lod(const DeformedMesh &mesh, int lod) {
    if (!mesh.mesh || lod < 0) return nullptr;
    const std::vector<GeometryLOD> &lods = mesh.mesh->geometry.lods;
    return size_t(lod) < lods.size() ? &lods[size_t(lod)] : nullptr;
}

bool DeformedMeshSetMaterial(DeformedMesh *mesh, uint8_t index, uint32_t key, uint16_t primitive,
                             Material *material) {
    const GeometryLOD *lod = find_lod(*mesh, index);
    size_t count = lod ? lod->primitives.size() : 0;
    if (mesh->mesh.missing) count = size_t(primitive) + 1; // nobody knows
    return primitive < count &&
           MaterialSlotsSet(&mesh->material_slots, index, key, primitive, material, count, kMostSlots);
}

Material *DeformedMeshGetMaterial(const DeformedMesh &mesh, uint8_t lod, uint32_t key, size_t primitive) {
    const MaterialSlot *slot = MaterialSlotsFind(mesh.material_slots, lod, key);
    return slot ? MaterialSlotGet(*slot, primitive) : nullptr;
}

bool DeformedMeshCopyMaterials(DeformedMesh *mesh, uint8_t lod, uint32_t from, uint32_t to) {
    return MaterialSlotsCopy(&mesh->material_slots, lod, from, to, kMostSlots);
}

void DeformedMeshTakeMaterials(DeformedMesh *mesh, const MaterialSlots &others) {
    for (int lod = 0; lod < DeformedMeshCountLODs(mesh); ++lod)
        MaterialSlotsAdd(&mesh->material_slots, uint16_t(lod), others, kMostSlots);
}

void DeformedMeshWriteMaterials(const DeformedMesh &mesh, LuaText *text) {
    int count = mesh.mesh.missing ? UINT8_MAX + 1 : DeformedMeshCountLODs(&mesh);
    for (int lod = 0; lod < count; ++lod) MaterialSlotsWriteLua(mesh.material_slots, uint16_t(lod), text);
}

void DeformedMeshSetBounds(Object *object, LocalBounds shape) {
    shape.size = -shape.size;
    ObjectSetShape(object, shape);
}

void DeformedMeshUpdateBounds(const DeformedMesh *mesh, Object *object) {
    MeshUpdateBounds(mesh->mesh, object);
}

int DeformedMeshCountLODs(const DeformedMesh *mesh) { return MeshCountLODs(mesh->mesh); }

int DeformedMeshSelectLOD(const DeformedMesh *mesh, const Camera &camera) {
    return MeshSelectLOD(mesh->mesh, *mesh->object, camera);
}

ShownPart DeformedMeshGetPart(const DeformedMesh *mesh, int lod, size_t) {
    return MeshGetPart(mesh->mesh, lod);
}

void DeformedMeshBindPart(DeformedMesh *mesh, int lod, size_t) {
    Mesh *shown = mesh->mesh;
    if (!shown) return;
    if (mesh->vertex_buffer && !DeformedMeshIsOutdated(*mesh)) {
        MeshBindLOD(shown, uint8_t(lod), mesh->vertex_buffer, &mesh->vertex_arrays);
    } else {
        MeshBindLOD(shown, uint8_t(lod));
    }
}

Material *DeformedMeshGetPartMaterial(const DeformedMesh *mesh, int lod, size_t, uint32_t key,
                                      size_t primitive) {
    return DeformedMeshGetMaterial(*mesh, uint8_t(lod), key, primitive);
}

ObjectShape DeformedMeshGetShape(const DeformedMesh *mesh) { return {mesh->mesh, &mesh->material_slots}; }
