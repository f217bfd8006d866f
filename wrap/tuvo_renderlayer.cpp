#include "objs/camera/tuvo_renderlayer.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/sensor/tuvo_sceneray.h"

static const char *get_name(RenderLayer *layer) { return layer->name; }

static const ScriptMember kRenderLayer[] = {
    reference("scene", &RenderLayer::scene),
    flags("occlusion_mask", &RenderLayer::occlusion_mask).saved(),
    reference("camera", &RenderLayer::camera).saved(RenderLayerWriteCamera),
    reference("sensor", &RenderLayer::sensor),
    reference("material", &RenderLayer::material).saved(RenderLayerWriteMaterial),
    number("sorting_method", &RenderLayer::sorting_method).expects("SortingMethod").saved(),
    number("cap", &RenderLayer::cap),
    property("name", "char *", get_name, RenderLayerSetName),
    number("uid", &RenderLayer::uid, kReadOnly),

    method("SetCamera", RenderLayerSetCamera),
    method("SetSensor", RenderLayerSetSensor),
    method("SetMaterial", [](RenderLayer *layer, Material *material) { layer->material = material; }),
};

static const ScriptClass kClasses[] = {script_class<RenderLayer>("RenderLayer", kRenderLayer)};

static ScriptConstant kind(const char *name, ObjectType type) {
    return {name, int32_t(ObjectGetKind(type).mask)};
}

static const ScriptConstant kInclusionMask[] = {
    kind("fEmpty", ObjectType::kEmpty),
    kind("fCamera", ObjectType::kCamera),
    kind("fStaticMesh", ObjectType::kStaticMesh),
    kind("fAdaptiveMesh", ObjectType::kAdaptiveMesh),
    kind("fDynamicMesh", ObjectType::kDynamicMesh),
    kind("fSkeletalMesh", ObjectType::kSkeletalMesh),
    kind("fFracturedMesh", ObjectType::kFracturedMesh),
    kind("fSoundSource", ObjectType::kSoundSource),
    kind("fLightSource", ObjectType::kLightSource),
    kind("fText", ObjectType::kText),
    kind("fParticleSystem", ObjectType::kParticleSystem),
    {"fParticles", fParticles},
    kind("fEnergyField", ObjectType::kEnergyField),
    kind("fRoute", ObjectType::kRoute),
    kind("fRay", ObjectType::kRay),
    kind("fProbe", ObjectType::kProbe),
    kind("fRegion", ObjectType::kRegion),
    kind("fOccluder", ObjectType::kOccluder),
    {"fFastOcclusion", fFastOcclusion},
    {"fNotEqual", fNotEqual},
};

static const ScriptGroup kGroups[] = {{"_fInclusionMask", "InclusionMask", kInclusionMask}};

extern const ScriptModule kRenderLayerModule = {
    .name = "RenderLayer", .classes = kClasses, .groups = kGroups};
