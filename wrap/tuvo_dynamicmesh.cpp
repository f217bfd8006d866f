#include "objs/mesh/tuvo_dynamicmesh.h"
#include "objs/mesh/tuvo_morphtarget.h"
#include "wrap/tuvo_deformedmesh.h"
#include "wrap/tuvo_listed.h"

using Targets = Listed<&DynamicMesh::morph_targets>;

static const ScriptMember kDynamicMesh[] = {
    reference("object", &DynamicMesh::object),
    reference("mesh", &DynamicMesh::mesh),
    count("morphtarget_count", &DynamicMesh::morph_targets),
    number("revision", &DynamicMesh::revision),
    method("SetMesh", DynamicMeshSetMesh),
    method("SetMaterial", Materials<DynamicMesh>::set),
    method("CopyMaterials", Materials<DynamicMesh>::copy),
    method("GetMaterial", Materials<DynamicMesh>::get),
    method("AddMorphTarget", DynamicMeshAddMorphTarget),
    method("GetMorphTarget", Targets::find),
    method("GetMorphTargetAt", Targets::get),
    method("GetMorphTargetIndex", Targets::index),
    method("RemoveMorphTarget", DynamicMeshRemoveMorphTarget),
    method("RemoveMorphTargetAt", Targets::remove<DynamicMeshRemoveMorphTarget>),
};

static const ScriptClass kClasses[] = {script_class<DynamicMesh>("DynamicMesh", kDynamicMesh)};

extern const ScriptModule kDynamicMeshModule = {.name = "DynamicMesh", .classes = kClasses};
