#include "objs/base/tuvo_column.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/camera/tuvo_lightsource.h"
#include "objs/mesh/tuvo_dynamicmesh.h"
#include "objs/mesh/tuvo_occluder.h"
#include "objs/mesh/tuvo_staticmesh.h"
#include "objs/navigation/tuvo_route.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/particle/tuvo_energyfield.h"
#include "objs/particle/tuvo_particlesystem.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"
#include "objs/sound/tuvo_soundsource.h"

// New takes the object, and the subkind if the kind has one.
template <auto New> static void *makes(Object *object, int subkind) {
    if constexpr (std::is_invocable_v<decltype(New), Object *, int>) {
        return New(object, subkind);
    } else {
        return New(object);
    }
}

// The members that the record's script table marks as saved.
template <class Record> static void saves(void *record, LuaText *text) {
    ScriptSave(text, ObjectGetKind(object_type<Record>).local, static_cast<Record *>(record));
}

static Object *itself(Object *object) { return object; }

constinit ObjectKind object_kinds[kObjectKindCount] = {
    {
        .type = ObjectType::kEmpty,
        .name = "kEmpty",
        .member = "empty",
        .mask = 0x1,
        .make = makes<itself>,
    },
    {
        .type = ObjectType::kCamera,
        .name = "kCamera",
        .member = "camera",
        .subkind = "lens_type",
        .local = "cam",
        .mask = 0x2,
        .make = makes<CameraNew>,
        .free = column<CameraDataFree>,
        .update_bounds = column<CameraUpdateBounds>,
        .write = saves<Camera>,
    },
    {
        .type = ObjectType::kStaticMesh,
        .name = "kStaticMesh",
        .member = "staticmesh",
        .local = "msh",
        .mask = 0x4,
        .is_geometry = true,
        .is_hit_by_bounds = false,
        .make = makes<StaticMeshNew>,
        .free = column<StaticMeshFree>,
        .update_bounds = column<StaticMeshUpdateBounds>,
        .write = column<StaticMeshWriteLua>,
        .count_lods = column<StaticMeshCountLODs>,
        .select_lod = column<StaticMeshSelectLOD>,
        .get_part = column<StaticMeshGetPart>,
        .bind_part = column<StaticMeshBindPart>,
        .get_material = column<StaticMeshGetPartMaterial>,
        .get_shape = column<StaticMeshGetShape>,
        .set_shape = column<StaticMeshSetShape>,
    },
    {
        .type = ObjectType::kDynamicMesh,
        .name = "kDynamicMesh",
        .member = "dynamicmesh",
        .local = "msh",
        .mask = 0x10,
        .is_geometry = true,
        .is_hit_by_bounds = false,
        .make = makes<DynamicMeshNew>,
        .free = column<DynamicMeshFree>,
        .update_bounds = column<DynamicMeshUpdateBounds>,
        .write = column<DynamicMeshWriteLua>,
        .count_lods = column<DeformedMeshCountLODs>,
        .select_lod = column<DeformedMeshSelectLOD>,
        .get_part = column<DynamicMeshGetPart>,
        .bind_part = column<DynamicMeshBindPart>,
        .get_material = column<DeformedMeshGetPartMaterial>,
        .deform = column<DynamicMeshDeform>,
        .get_shape = column<DeformedMeshGetShape>,
        .set_shape = column<DynamicMeshSetShape>,
    },
    {
        .type = ObjectType::kAdaptiveMesh,
        .name = "kAdaptiveMesh",
        .member = "adaptivemesh",
        .local = "msh",
        .mask = 0x8,
        .is_geometry = true,
        .is_hit_by_bounds = false,
    },
    {
        .type = ObjectType::kSkeletalMesh,
        .name = "kSkeletalMesh",
        .member = "skeletalmesh",
        .local = "msh",
        .mask = 0x20,
        .is_geometry = true,
        .is_hit_by_bounds = false,
        .make = makes<SkeletalMeshNew>,
        .free = column<SkeletalMeshFree>,
        .update_bounds = column<SkeletalMeshUpdateBounds>,
        .write = column<SkeletalMeshWriteLua>,
        .count_lods = column<DeformedMeshCountLODs>,
        .select_lod = column<DeformedMeshSelectLOD>,
        .get_part = column<DeformedMeshGetPart>,
        .bind_part = column<SkeletalMeshBindPart>,
        .get_material = column<DeformedMeshGetPartMaterial>,
        .deform = column<SkeletalMeshCalculatePose>,
        .get_shape = column<SkeletalMeshGetShape>,
    },
    {
        .type = ObjectType::kFracturedMesh,
        .name = "kFracturedMesh",
        .member = "fracturedmesh",
        .local = "msh",
        .mask = 0x40,
        .is_geometry = true,
        .is_hit_by_bounds = false,
    },
    {
        .type = ObjectType::kSoundSource,
        .name = "kSoundSource",
        .member = "soundsource",
        .subkind = "speaker_type",
        .local = "snd",
        .mask = 0x80,
        .make = makes<SoundSourceNew>,
        .free = column<SoundSourceFree>,
        .leave_scene = column<SoundSourceLeaveGroup>,
        .update_bounds = column<SoundSourceUpdateBounds>,
        .write = saves<SoundSource>,
    },
    {
        .type = ObjectType::kLightSource,
        .name = "kLightSource",
        .member = "lightsource",
        .subkind = "light_type",
        .local = "lgt",
        .mask = 0x100,
        .make = makes<LightSourceNew>,
        .free = column<LightSourceDataFree>,
        .update_bounds = column<LightSourceUpdateBounds>,
        .write = saves<LightSource>,
    },
    {
        .type = ObjectType::kOccluder,
        .name = "kOccluder",
        .member = "occluder",
        .local = "occ",
        .mask = 0x20000,
        .is_geometry = true,
        .is_hit_by_bounds = false,
        .make = makes<OccluderNew>,
        .free = column<OccluderFree>,
        .update_bounds = column<OccluderUpdateBounds>,
        .write = saves<Occluder>,
        .count_lods = column<OccluderCountLODs>,
        .select_lod = column<OccluderSelectLOD>,
        .get_part = column<OccluderGetPart>,
        .get_shape = column<OccluderGetShape>,
        .set_shape = column<OccluderSetShape>,
    },
    {
        .type = ObjectType::kText,
        .name = "kText",
        .member = "text",
        .local = "txt",
        .mask = 0x200,
        .is_geometry = true,
    },
    {
        .type = ObjectType::kParticleSystem,
        .name = "kParticleSystem",
        .member = "particlesystem",
        .subkind = "system_type",
        .local = "psy",
        .mask = 0x400,
        .is_hit_by_bounds = false,
        .make = makes<ParticleSystemNew>,
        .free = column<ParticleSystemFree>,
        .update_bounds = column<ParticleSystemUpdateBounds>,
        .write = column<ParticleSystemWriteLua>,
        .rewind = column<ParticleSystemRewind>,
        .count_lods = column<ParticleSystemCountLODs>,
        .select_lod = column<ParticleSystemSelectLOD>,
        .count_parts = column<ParticleSystemCountBoxes>,
        .get_box = column<ParticleSystemGetBox>,
        .prepare = column<ParticleSystemPrepareDraw>,
        .draw = column<ParticleSystemDraw>,
    },
    {
        .type = ObjectType::kEnergyField,
        .name = "kEnergyField",
        .member = "energyfield",
        .subkind = "field_type",
        .local = "efd",
        .mask = 0x1000,
        .make = makes<EnergyFieldNew>,
        .free = column<EnergyFieldFree>,
        .update_bounds = column<EnergyFieldUpdateBounds>,
        .write = saves<EnergyField>,
    },
    {
        .type = ObjectType::kRoute,
        .name = "kRoute",
        .member = "route",
        .subkind = "route_type",
        .local = "rot",
        .mask = 0x2000,
        .make = makes<RouteNew>,
        .free = column<RouteFree>,
        .update_bounds = column<RouteUpdateBounds>,
        .update = column<RouteUpdate>,
        .write = column<RouteWriteLua>,
    },
    {
        .type = ObjectType::kRay,
        .name = "kRay",
        .member = "ray",
        .subkind = "ray_type",
        .local = "ray",
        .mask = 0x4000,
    },
    {
        .type = ObjectType::kProbe,
        .name = "kProbe",
        .member = "probe",
        .subkind = "probe_type",
        .local = "prb",
        .mask = 0x8000,
    },
    {
        .type = ObjectType::kRegion,
        .name = "kRegion",
        .member = "region",
        .local = "rgn",
        .mask = 0x10000,
    },
};
