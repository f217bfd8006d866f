#include "objs/scene/tuvo_shownmesh.h"

int ShownLODCount(const Object &object) {
    const StaticMesh *mesh = ObjectGetData<StaticMesh>(&object);
    return mesh ? int(mesh->lods.size()) : 0;
}

int ShownSelectLOD(const Object &object, const Camera &camera) {
    const StaticMesh *mesh = ObjectGetData<StaticMesh>(&object);
    return mesh ? StaticMeshGetLOD(*mesh, camera.clip_end) : -1;
}

// A static mesh has a whole mesh for each of its levels.
ShownMesh ShownGetMesh(const Object &object, int lod) {
    if (lod < 0 || lod >= ShownLODCount(object)) return {};
    Mesh *mesh = ObjectGetData<StaticMesh>(&object)->lods[size_t(lod)].mesh;
    if (!mesh || mesh->geometry.lods.empty()) return {};
    return {mesh, 0, &mesh->geometry.lods[0]};
}

Material *ShownGetMaterial(const Object &object, int lod, uint32_t key, size_t primitive) {
    const StaticMesh *mesh = ObjectGetData<StaticMesh>(&object);
    const MaterialSlot *slot = mesh ? StaticMeshGetMaterial(*mesh, uint8_t(lod), key) : nullptr;
    return slot ? MaterialSlotGet(*slot, primitive) : nullptr;
}
