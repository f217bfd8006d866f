#include "objs/mesh/tuvo_dynamicmesh.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/mesh/tuvo_morphtarget.h"
#include "objs/object/tuvo_objectplace.h"

#include <utility>

DynamicMesh *DynamicMeshNew(Object *object) {
    DynamicMesh *mesh = new DynamicMesh;
    mesh->object = object;
    return mesh;
}

static bool is_soft(const DynamicMesh &mesh) {
    const PhysicObject *physicobject = mesh.object->physicobject;
    return physicobject && PhysicObjectIsSoft(physicobject);
}

void DynamicMeshFree(DynamicMesh *mesh) {
    if (is_soft(*mesh)) PhysicObjectFree(std::exchange(mesh->object->physicobject, nullptr));
    DynamicMeshRemoveMorphTarget(mesh, nullptr);
    DeformedMeshSetMesh(mesh, nullptr);
    RefFree(mesh);
}

void DynamicMeshSetMesh(DynamicMesh *mesh, Mesh *shown) {
    ProfilerZone zone("DynamicMeshSetMesh");
    if (mesh->mesh) DynamicMeshRemoveMorphTarget(mesh, nullptr);
    if (shown && is_soft(*mesh)) ObjectRemovePhysics(mesh->object); // its shape is the old mesh's
    DeformedMeshSetMesh(mesh, shown);
    ++mesh->revision;
    if (shown) MeshBuildCache(shown);
}

MorphTarget *DynamicMeshAddMorphTarget(DynamicMesh *mesh, const char *text) {
    if (mesh->morph_targets.count == UINT16_MAX) return nullptr;
    MorphTarget *target = MorphTargetNew(mesh, text);
    ListAdd(&mesh->morph_targets, target);
    return target;
}

bool DynamicMeshRemoveMorphTarget(DynamicMesh *mesh, MorphTarget *target) {
    return ListFree(&mesh->morph_targets, target, MorphTargetFree);
}

// Nothing without a weight, a mesh or leave to take part.
static MorphShare get_share(const MorphTarget &target) {
    if (!target.mesh || !target.weight || !(target.options & fPosition)) return {};
    return {GeometryGetGeneration(&target.mesh->geometry), target.options, target.weight};
}

// A target's mesh may have changed since it was set.
static bool fits(const Geometry &goal, const Geometry &geometry) {
    uint32_t stride = goal.vertexconfig.stride;
    return stride && geometry_undeformed(goal).size() / stride == GeometryGetVertexCount(geometry);
}

static void blend_all(DynamicMesh *mesh) {
    RefHold hold;
    MeshBuildCache(mesh->mesh); // may run a side file, which is a script
    if (!mesh->mesh || !mesh->mesh->geometry.packed.data) return;
    Geometry *geometry = &mesh->mesh->geometry;
    mesh->localbounds = geometry->localbounds;
    for (const MorphTarget *target : mesh->morph_targets) {
        MorphShare share = get_share(*target);
        if (!share.weight || !fits(target->mesh->geometry, *geometry)) continue;
        GeometryBlend(geometry, target->mesh->geometry, share.options, share.weight, &mesh->localbounds);
    }
}

static bool drape(DynamicMesh *mesh) {
    RefHold hold;
    MeshBuildCache(mesh->mesh); // may run a side file, which is a script
    Geometry *geometry = mesh->mesh ? &mesh->mesh->geometry : nullptr;
    return geometry && geometry->packed.data && GeometryDrape(geometry, mesh->draped);
}

bool DynamicMeshUpdate(DynamicMesh *mesh) {
    ProfilerZone zone("DynamicMeshUpdate");
    if (!mesh->draped.empty()) {
        if (!std::exchange(mesh->is_draped_anew, false) && !DeformedMeshIsOutdated(*mesh)) return true;
        if (drape(mesh)) {
            DeformedMeshUpload(mesh);
            return true;
        }
        mesh->draped.clear(); // they are those of another mesh
    }
    size_t count = mesh->morph_targets.count;
    bool has_shares = false, has_changed = mesh->blended.size() != count;
    mesh->blended.resize(count);
    for (size_t i = 0; i < count; ++i) {
        MorphShare share = get_share(*mesh->morph_targets[i]);
        has_shares |= share.weight != 0;
        has_changed |= share != mesh->blended[i];
        mesh->blended[i] = share;
    }
    if (!has_shares) {
        DeformedMeshRestore(mesh);
    } else if (has_changed || DeformedMeshIsOutdated(*mesh)) {
        blend_all(mesh);
        if (mesh->mesh) DeformedMeshUpload(mesh);
    }
    return has_shares && mesh->mesh;
}

void DynamicMeshWriteLua(const DynamicMesh *mesh, LuaText *text) {
    uint32_t uid = mesh->mesh.uid();
    if (!uid) return;
    LuaTextPrint(text, "msh:SetMesh(Lib:GetMesh(%u))\n", uid);
    DeformedMeshWriteMaterials(*mesh, text);
    for (const MorphTarget *target : mesh->morph_targets) {
        Named shown = utils_text_name(*target);
        LuaTextLocal(text, "mtr", "msh:AddMorphTarget(%q)", &shown);
        if (*target->name != *shown.name) LuaTextPrint(text, "mtr.name=%q\n", target->name);
        MorphTargetWriteLua(target, text);
    }
}

void DynamicMeshUpdateBounds(DynamicMesh *mesh, Object *object) {
    if (!mesh->mesh) return ObjectSetScaleBox(object);
    ProfilerZone zone("DynamicMeshUpdateBounds");
    bool is_blended = DynamicMeshUpdate(mesh);
    if (!mesh->mesh || !mesh->draped.empty()) return; // a soft body knows its bounds
    const LocalBounds &shape = is_blended ? mesh->localbounds : mesh->mesh->geometry.localbounds;
    mesh->morph_targets.count ? DeformedMeshSetBounds(object, shape) : ObjectSetShape(object, shape);
}

ShownPart DynamicMeshGetPart(const DynamicMesh *mesh, int lod, size_t index) {
    ShownPart part = DeformedMeshGetPart(mesh, lod, index);
    part.world_normals = !mesh->draped.empty();
    return part;
}

// What scripts have changed since the last update counts.
void DynamicMeshBindPart(DynamicMesh *mesh, int lod, size_t part) {
    ProfilerZone zone("DynamicMeshSetLOD");
    if (mesh->mesh) DynamicMeshUpdate(mesh);
    DeformedMeshBindPart(mesh, lod, part);
}

bool DynamicMeshDeform(DynamicMesh *mesh) {
    if (!mesh->mesh || !DynamicMeshUpdate(mesh)) return false;
    if (!mesh->draped.empty()) return drape(mesh);
    blend_all(mesh);
    return true;
}

void DynamicMeshSetShape(DynamicMesh *mesh, const ObjectShape &shape) {
    DynamicMeshSetMesh(mesh, shape.mesh);
    DeformedMeshTakeMaterials(mesh, *shape.materials);
}
