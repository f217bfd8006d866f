#include "objs/mesh/tuvo_staticmesh.h"
#include "objs/bind/tuvo_bind.h"

static StaticMeshLOD *find_lod(StaticMesh *mesh, uint8_t lod) {
    return lod < mesh->lods.size() ? &mesh->lods[lod] : nullptr;
}

static Mesh *get_mesh(StaticMesh *mesh, uint8_t index) {
    const StaticMeshLOD *lod = find_lod(mesh, index);
    if (!lod) return nullptr;
    return lod->mesh;
}

static Material *get_material(StaticMesh *mesh, uint8_t lod, int32_t mask, uint16_t primitive) {
    const MaterialSlot *slot = StaticMeshGetMaterial(*mesh, lod, uint32_t(mask));
    return slot ? MaterialSlotGet(*slot, primitive) : nullptr;
}

// Up to which the level is shown, in the unit of lod_method.
static bool set_distance(StaticMesh *mesh, uint8_t index, float distance) {
    StaticMeshLOD *lod = find_lod(mesh, index);
    if (lod) lod->distance = distance;
    return lod;
}

static bool set_base(StaticMesh *mesh, uint8_t lod) {
    if (!find_lod(mesh, lod)) return false;
    mesh->lod_base = lod;
    return true;
}

static const ScriptMember kStaticMesh[] = {
    reference("object", &StaticMesh::object),
    count("lod_count", &StaticMesh::lods),
    number("lod_base", &StaticMesh::lod_base, kReadOnly),
    number("lod_method", &StaticMesh::lod_method).expects("LODMethod").saved(),
    method("AddLOD", StaticMeshAddLOD),
    method("SetMesh", StaticMeshSetMesh),
    method("GetMesh", get_mesh),
    // The mask is the cap of a single layer. Each has materials of its own.
    method("SetMaterial",
           [](StaticMesh *mesh, uint8_t lod, int32_t mask, uint16_t primitive, Material *material) {
               return StaticMeshSetMaterial(mesh, lod, uint32_t(mask), primitive, material);
           }),
    method("GetMaterial", get_material),
    method("CopyMaterials",
           [](StaticMesh *mesh, int32_t from, int32_t to) {
               return StaticMeshCopyMaterials(mesh, uint32_t(from), uint32_t(to));
           }),
    method("SetDistance", set_distance),
    method("RemoveLOD", StaticMeshRemoveLOD),
    method("SwapLODs", StaticMeshSwapLODs),
    method("GetLOD", [](StaticMesh *mesh, float clip_end) { return StaticMeshGetLOD(*mesh, clip_end); }),
    method("SetBase", set_base),
};

static const ScriptConstant kLODMethod[] = {
    {"kClipEndRatio", kClipEndRatio},
    {"kCustomRatio", kCustomRatio},
    {"kCustomDistance", kCustomDistance},
};

static const ScriptGroup kGroups[] = {{"_kLODMethod", "LODMethod", kLODMethod}};
static const ScriptClass kClasses[] = {script_class<StaticMesh>("StaticMesh", kStaticMesh)};

extern const ScriptModule kStaticMeshModule = {.name = "StaticMesh", .classes = kClasses, .groups = kGroups};
