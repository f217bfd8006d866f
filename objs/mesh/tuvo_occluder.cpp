#include "objs/mesh/tuvo_occluder.h"

#include "objs/camera/tuvo_camera.h"
#include "objs/mesh/tuvo_materialslot.h"
#include "objs/object/tuvo_objectplace.h"

Occluder *OccluderNew(Object *object) { return new Occluder{.object = object}; }

void OccluderFree(Occluder *occluder) {
    occluder->mesh = nullptr;
    RefFree(occluder);
}

void OccluderSetMesh(Occluder *occluder, Mesh *mesh) {
    occluder->mesh = mesh;
    if (mesh && occluder->object->flags & kObjectKeepData) mesh->geometry.flags |= fKeepData;
}

void OccluderWriteMesh(const Occluder *occluder, LuaText *text) {
    uint32_t uid = occluder->mesh.uid();
    if (uid) LuaTextPrint(text, "occ:SetMesh(Lib:GetMesh(%u))\n", uid);
}

void OccluderUpdateBounds(Occluder *occluder, Object *object) {
    if (!occluder->mesh) return ObjectSetScaleBox(object);
    ObjectSetShape(object, occluder->mesh->geometry.localbounds);
}

int OccluderCountLODs(const Occluder *occluder) {
    return occluder->mesh ? int(occluder->mesh->geometry.lods.size()) : 0;
}

int OccluderSelectLOD(const Occluder *occluder, const Camera &camera) {
    return occluder->mesh ? MeshSelectLOD(*occluder->mesh, *occluder->object, camera) : -1;
}

ShownPart OccluderGetPart(const Occluder *occluder, int lod, size_t) {
    if (lod < 0 || lod >= OccluderCountLODs(occluder)) return {};
    Mesh *mesh = occluder->mesh;
    return {&mesh->geometry, uint8_t(lod), &mesh->geometry.lods[size_t(lod)], mesh->vertex_buffer};
}

// Nobody sees it, so it has no materials to pass on.
ObjectShape OccluderGetShape(const Occluder *occluder) {
    static const std::vector<MaterialSlot> kNone;
    return {occluder->mesh, &kNone};
}

void OccluderSetShape(Occluder *occluder, const ObjectShape &shape) { OccluderSetMesh(occluder, shape.mesh); }
