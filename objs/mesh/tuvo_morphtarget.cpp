#include "objs/mesh/tuvo_morphtarget.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"

MorphTarget *MorphTargetNew(DynamicMesh *owner, const char *text) {
    MorphTarget *target = new MorphTarget;
    target->dynamicmesh = owner;
    utils_parse_name_uid(target, text);
    return target;
}

void MorphTargetFree(MorphTarget *target) {
    target->mesh.hold(nullptr);
    RefFree(target);
}

void MorphTargetRename(MorphTarget *target, const char *name) {
    ListRename(target, name, target->dynamicmesh->morph_targets);
}

// Of a mesh whose vertices are lost nobody knows how many there were.
static bool fits(Mesh *shape, Mesh *shown) {
    for (Mesh *mesh : {shape, shown}) {
        if (mesh->geometry.cache.empty()) MeshBuildCache(mesh);
    }
    auto is_lost = [](const Mesh *mesh) {
        return mesh->geometry.vertexconfig.stride && mesh->geometry.cache.empty();
    };
    return is_lost(shape) || is_lost(shown) ||
           GeometryGetVertexCount(shape->geometry) == GeometryGetVertexCount(shown->geometry);
}

MorphResult MorphTargetSetMesh(MorphTarget *target, Mesh *mesh) {
    RefHold hold; // side files are scripts
    const AssetUse<Mesh> &shown = target->dynamicmesh->mesh;
    if (!shown && !shown.missing) return kMorphNoMesh;
    if (mesh && mesh == shown) return kMorphOwnMesh;
    bool had_cache = mesh && !mesh->geometry.cache.empty();
    if (mesh && shown && !fits(mesh, shown)) {
        if (!had_cache) mesh->geometry.cache = {};
        // One may only have been exported before the other: saving keeps the reference.
        bool is_loading = ObjectIsBeingLoaded(*target->dynamicmesh->object);
        if (is_loading && mesh->asset) target->mesh.missing = mesh->asset->uid;
        LogPrint(
            "The morph target \"%s\" isn't shown: its mesh doesn't have as many vertices as the object's. "
            "Export both again.\n",
            target->name);
        return kMorphOtherVertices;
    }
    target->mesh = mesh;
    if (mesh && target->dynamicmesh->object->flags & kObjectKeepData) mesh->geometry.flags |= fKeepData;
    return kMorphSet;
}

void MorphTargetWriteLua(const MorphTarget *target, LuaText *text) {
    if (uint32_t uid = target->mesh.uid()) LuaTextPrint(text, "mtr:SetMesh(Lib:GetMesh(%u))\n", uid);
    ScriptSave(text, "mtr", target);
}
