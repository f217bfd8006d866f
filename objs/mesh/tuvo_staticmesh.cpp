#include "objs/mesh/tuvo_staticmesh.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/object/tuvo_objectplace.h"

static constexpr size_t kMostLODs = 255, kMostSlots = 255;

StaticMesh *StaticMeshNew(Object *object) { return new StaticMesh{.object = object}; }

void StaticMeshFree(StaticMesh *mesh) {
    mesh->lods.clear();
    RefFree(mesh);
}

int StaticMeshAddLOD(StaticMesh *mesh) {
    if (mesh->lods.size() == kMostLODs) return -1;
    if (mesh->lods.empty()) mesh->lod_base = 0;
    mesh->lods.emplace_back();
    return int(mesh->lods.size()) - 1;
}

bool StaticMeshSetMesh(StaticMesh *mesh, uint8_t index, Mesh *shown) {
    if (index >= mesh->lods.size()) return false;
    StaticMeshLOD *lod = &mesh->lods[index];
    lod->mesh = shown;
    if (!lod->mesh.missing)
        MaterialSlotsFit(&lod->material_slots, shown ? shown->geometry.primitive_names.size() : 0);
    if (shown && mesh->object->flags & kObjectKeepData) shown->geometry.flags |= fKeepData;
    return true;
}

static void number_slots(StaticMesh *mesh) {
    for (size_t i = 0; i < mesh->lods.size(); ++i) {
        for (MaterialSlot &slot : mesh->lods[i].material_slots) slot.lod = uint16_t(i);
    }
}

bool StaticMeshRemoveLOD(StaticMesh *mesh, int32_t index) {
    if (index < 0) {
        while (StaticMeshRemoveLOD(mesh, 0)) {}
        return true;
    }
    int32_t last = int32_t(mesh->lods.size()) - 1;
    if (index > last) return false;
    mesh->lods.erase(mesh->lods.begin() + index);
    number_slots(mesh);
    if (mesh->lod_base == last && last) mesh->lod_base = index == last ? 0 : last - 1;
    return true;
}

bool StaticMeshSwapLODs(StaticMesh *mesh, uint8_t a, uint8_t b) {
    if (a >= mesh->lods.size() || b >= mesh->lods.size()) return false;
    std::swap(mesh->lods[a], mesh->lods[b]);
    number_slots(mesh);
    return true;
}

// The first level whose band holds the measure. A level that doesn't reach less far than the next is passed
// over.
static int lod_by_bands(const std::vector<StaticMeshLOD> &lods, float measure) {
    size_t i = 0;
    while (i + 1 < lods.size() && !(lods[i].distance >= measure && lods[i + 1].distance > lods[i].distance)) {
        ++i;
    }
    return int(i);
}

int StaticMeshGetLOD(const StaticMesh &mesh, float clip_end) {
    int last = int(mesh.lods.size()) - 1;
    if (last <= 0) return last;
    ProfilerZone zone("StaticMeshGetLOD");
    float distance = std::fabs(mesh.object->bounds.distance);
    if (mesh.lod_method == kCustomRatio) return lod_by_bands(mesh.lods, distance / clip_end);
    if (mesh.lod_method == kCustomDistance) return lod_by_bands(mesh.lods, distance);
    if (mesh.lod_method != kClipEndRatio) return last;
    float width = clip_end / float(mesh.lods.size()), start = 0;
    for (int i = 0; i < last; ++i) {
        float end = start + width;
        if (start <= distance && distance < end) return i;
        start = end;
    }
    return last;
}

bool StaticMeshSetMaterial(StaticMesh *mesh, uint8_t index, uint32_t key, uint16_t primitive,
                           Material *material) {
    if (index >= mesh->lods.size()) return false;
    StaticMeshLOD *lod = &mesh->lods[index];
    size_t count = lod->mesh ? lod->mesh->geometry.primitive_names.size() : 0;
    if (lod->mesh.missing) count = size_t(primitive) + 1; // nobody knows
    return primitive < count &&
           MaterialSlotsSet(&lod->material_slots, index, key, primitive, material, count, kMostSlots);
}

const MaterialSlot *StaticMeshGetMaterial(const StaticMesh &mesh, uint8_t lod, uint32_t key) {
    return lod < mesh.lods.size() ? MaterialSlotsFind(mesh.lods[lod].material_slots, lod, key) : nullptr;
}

bool StaticMeshCopyMaterials(StaticMesh *mesh, uint32_t from, uint32_t to) {
    for (size_t i = mesh->lods.size(); i-- > 0;) {
        MaterialSlots *slots = &mesh->lods[i].material_slots;
        if (MaterialSlotsFind(*slots, uint16_t(i), from))
            return MaterialSlotsCopy(slots, uint16_t(i), from, to, kMostSlots);
    }
    return false;
}

void StaticMeshWriteLua(const StaticMesh *mesh, LuaText *text) {
    for (size_t i = 0; i < mesh->lods.size(); ++i) {
        const StaticMeshLOD &lod = mesh->lods[i];
        LuaTextPrint(text, "msh:AddLOD()\n");
        LuaTextPrint(text, "msh:SetDistance(%d,%f)\n", i, lod.distance);
        uint32_t uid = lod.mesh.uid();
        if (!uid) continue;
        LuaTextPrint(text, "msh:SetMesh(%d,Lib:GetMesh(%u))\n", i, uid);
        MaterialSlotsWriteLua(lod.material_slots, uint16_t(i), text);
    }
    if (!mesh->lods.empty()) LuaTextPrint(text, "msh:SetBase(%d)\n", mesh->lod_base);
    ScriptSave(text, "msh", mesh);
}

static const StaticMeshLOD *base_lod(const StaticMesh &mesh) {
    size_t base = size_t(mesh.lod_base);
    return base < mesh.lods.size() ? &mesh.lods[base] : nullptr;
}

void StaticMeshUpdateBounds(StaticMesh *mesh, Object *object) {
    const StaticMeshLOD *base = base_lod(*mesh);
    MeshUpdateBounds(base ? +base->mesh : nullptr, object);
}

int StaticMeshCountLODs(const StaticMesh *mesh) { return int(mesh->lods.size()); }

int StaticMeshSelectLOD(const StaticMesh *mesh, const Camera &camera) {
    return StaticMeshGetLOD(*mesh, camera.clip_end);
}

// There is a whole mesh for each of the levels.
static Mesh *mesh_at(const StaticMesh &mesh, int lod) {
    if (lod < 0 || size_t(lod) >= mesh.lods.size()) return nullptr;
    return mesh.lods[size_t(lod)].mesh;
}

ShownPart StaticMeshGetPart(const StaticMesh *mesh, int lod, size_t) {
    return MeshGetPart(mesh_at(*mesh, lod), 0);
}

void StaticMeshBindPart(const StaticMesh *mesh, int lod, size_t) {
    if (Mesh *shown = mesh_at(*mesh, lod)) MeshBindLOD(shown, 0);
}

Material *StaticMeshGetPartMaterial(const StaticMesh *mesh, int lod, size_t, uint32_t key, size_t primitive) {
    const MaterialSlot *slot = StaticMeshGetMaterial(*mesh, uint8_t(lod), key);
    return slot ? MaterialSlotGet(*slot, primitive) : nullptr;
}

ObjectShape StaticMeshGetShape(const StaticMesh *mesh) {
    const StaticMeshLOD *base = base_lod(*mesh);
    return base ? ObjectShape{base->mesh, &base->material_slots} : ObjectShape();
}

void StaticMeshSetShape(StaticMesh *mesh, const ObjectShape &shape) {
    StaticMeshSetMesh(mesh, uint8_t(StaticMeshAddLOD(mesh)), shape.mesh);
    MaterialSlotsAdd(&mesh->lods[0].material_slots, 0, *shape.materials, kMostSlots);
}
