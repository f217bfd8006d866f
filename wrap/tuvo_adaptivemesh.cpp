#include "objs/mesh/tuvo_adaptivemesh.h"
#include "wrap/tuvo_deformedmesh.h"

static const ScriptMember kAdaptiveMesh[] = {
    reference("object", &AdaptiveMesh::object),
    reference("mesh", &AdaptiveMesh::mesh),
    view("rendering_settings", &AdaptiveMesh::rendering_settings, kReadOnly),
    method("SetMesh", AdaptiveMeshSetMesh),
    method("SetMaterial", Materials<AdaptiveMesh>::set),
    method("GetMaterial", Materials<AdaptiveMesh>::get),
    method("CopyMaterials", Materials<AdaptiveMesh>::copy),
    method("GetTriCount", [](AdaptiveMesh *mesh) { return AdaptiveMeshGetTriCount(*mesh); }),
};

static const ScriptMember kRenderingSettings[] = {
    number("adaptation_method", &RenderingSettings::adaptation_method).saved(),
    number("lod_details", &RenderingSettings::lod_details).saved(),
    number("lod_outline", &RenderingSettings::lod_outline).saved(),
    number("lod_proximity", &RenderingSettings::lod_proximity).saved(),
    number("fps", &RenderingSettings::fps).saved(),
    number("sync_time", &RenderingSettings::sync_time),
};

static const ScriptConstant kAdaptationMethod[] = {
    {"kDefault", kDefault},
    {"kLevelOfDetails", kLevelOfDetails},
    {"kMicroDisplacements", kMicroDisplacements},
};

static const ScriptGroup kGroups[] = {{"_kAdaptationMethod", "AdaptationMethod", kAdaptationMethod}};
static const ScriptClass kClasses[] = {
    script_class<AdaptiveMesh>("AdaptiveMesh", kAdaptiveMesh),
    script_class<RenderingSettings>("RenderingSettings", kRenderingSettings),
};

extern const ScriptModule kAdaptiveMeshModule = {
    .name = "AdaptiveMesh", .classes = kClasses, .groups = kGroups};
