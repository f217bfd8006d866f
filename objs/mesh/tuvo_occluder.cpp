#include "objs/mesh/tuvo_occluder.h"

#include "objs/mesh/tuvo_materialslot.h"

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

void OccluderUpdateBounds(Occluder *occluder, Object *object) { MeshUpdateBounds(occluder->mesh, object); }

int OccluderCountLODs(const Occluder *occluder) { return MeshCountLODs(occluder->mesh); }

int OccluderSelectLOD(const Occluder *occluder, const Camera &camera) {
    return MeshSelectLOD(occluder->mesh, *occluder->object, camera);
}

ShownPart OccluderGetPart(const Occluder *occluder, int lod, size_t) {
    return MeshGetPart(occluder->mesh, lod);
}

// Nobody sees it, so it has no materials to pass on.
ObjectShape OccluderGetShape(const Occluder *occluder) {
    static const std::vector<MaterialSlot> kNone;
    return {occluder->mesh, &kNone};
}

void OccluderSetShape(Occluder *occluder, const ObjectShape &shape) { OccluderSetMesh(occluder, shape.mesh); }
