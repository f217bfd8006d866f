#include "objs/mesh/tuvo_dynamicmesh.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/mesh/tuvo_morphtarget.h"
#include "wrap/tuvo_listed.h"

using Targets = Listed<&DynamicMesh::morph_targets>;

static const ScriptMember kDynamicMesh[] = {
    reference("object", &DynamicMesh::object),
    reference("mesh", &DynamicMesh::mesh),
    count("morphtarget_count", &DynamicMesh::morph_targets),
    number("revision", &DynamicMesh::revision),
    method("SetMesh", DynamicMeshSetMesh),
    method("SetMaterial",
           [](DynamicMesh *mesh, uint8_t lod, int32_t mask, uint16_t primitive, Material *material) {
               return DeformedMeshSetMaterial(mesh, lod, uint32_t(mask), primitive, material);
           }),
    method("CopyMaterials",
           [](DynamicMesh *mesh, uint8_t lod, int32_t from, int32_t to) {
               return DeformedMeshCopyMaterials(mesh, lod, uint32_t(from), uint32_t(to));
           }),
    method("GetMaterial",
           [](DynamicMesh *mesh, uint8_t lod, int32_t mask, uint16_t primitive) {
               return DeformedMeshGetMaterial(*mesh, lod, uint32_t(mask), primitive);
           }),
    method("AddMorphTarget", DynamicMeshAddMorphTarget),
    method("GetMorphTarget", Targets::find),
    method("GetMorphTargetAt", Targets::get),
    method("GetMorphTargetIndex", Targets::index),
    method("RemoveMorphTarget", DynamicMeshRemoveMorphTarget),
    method("RemoveMorphTargetAt", Targets::remove<DynamicMeshRemoveMorphTarget>),
};

static const ScriptClass kClasses[] = {script_class<DynamicMesh>("DynamicMesh", kDynamicMesh)};

extern const ScriptModule kDynamicMeshModule = {.name = "DynamicMesh", .classes = kClasses};
