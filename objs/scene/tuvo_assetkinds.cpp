// Every loop over the kinds of asset runs in this order or in its reverse.
#include "objs/animation/tuvo_controller.h"
#include "objs/base/tuvo_column.h"
#include "objs/curve/tuvo_path.h"
#include "objs/curve/tuvo_track.h"
#include "objs/fracture/tuvo_fracture.h"
#include "objs/lvm/tuvo_script.h"
#include "objs/lvm/tuvo_utility.h"
#include "objs/material/tuvo_material.h"
#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_scene.h"
#include "objs/particle/tuvo_particlenetwork.h"
#include "objs/physics/tuvo_physicmaterial.h"
#include "objs/scene/tuvo_entity.h"
#include "objs/skeleton/tuvo_armature.h"
#include "objs/sound/tuvo_audioeffect.h"
#include "objs/sound/tuvo_audiofilter.h"
#include "objs/sound/tuvo_soundbuffer.h"
#include "objs/texture/tuvo_cubemap.h"
#include "objs/texture/tuvo_texture.h"
#include "objs/texture/tuvo_videobuffer.h"

constinit AssetKind asset_kinds[kAssetKindCount] = {
    {
        .type = AssetType::kScene,
        .name = "Scene",
        .free = column<SceneFree>,
        .write = column<SceneWriteLua>,
    },
    {
        .type = AssetType::kTexture,
        .name = "Texture",
        .parts = {"texmap"},
        .free = column<TextureFree>,
        .write = column<TextureWriteLua>,
    },
    {
        .type = AssetType::kCubemap,
        .name = "Cubemap",
        .free = column<CubemapFree>,
        .write = column<CubemapWriteLua>,
    },
    {
        .type = AssetType::kMaterial,
        .name = "Material",
        .free = column<MaterialFree>,
        .write = column<MaterialWriteLua>,
    },
    {
        .type = AssetType::kPhysicMaterial,
        .name = "PhysicMaterial",
        .free = column<PhysicMaterialFree>,
        .write = column<PhysicMaterialWriteLua>,
    },
    {
        .type = AssetType::kSoundBuffer,
        .name = "SoundBuffer",
        .parts = {"sound"},
        .free = column<SoundBufferFree>,
        .write = column<SoundBufferWriteLua>,
    },
    {
        .type = AssetType::kVideoBuffer,
        .name = "VideoBuffer",
        .free = column<VideoBufferFree>,
        .write = column<VideoBufferWriteLua>,
    },
    {
        .type = AssetType::kMesh,
        .name = "Mesh",
        .parts = {"vertex", "weight", "element", "convexhull", "trianglemesh", "triangleedges", "reduction"},
        .free = column<MeshFree>,
        .write = column<MeshWriteLua>,
    },
    {
        .type = AssetType::kSkeleton,
        .name = "Skeleton",
        .free = column<SkeletonFree>,
        .write = column<SkeletonWriteLua>,
    },
    {
        .type = AssetType::kScript,
        .name = "Script",
        .free = column<ScriptFree>,
        .write = column<ScriptWriteLua>,
        .rename = column<ScriptSetName>,
    },
    {
        .type = AssetType::kShader,
        .name = "Shader",
        .free = column<ShaderFree>,
        .write = column<ShaderWriteLua>,
        .rename = column<ShaderSetName>,
    },
    {
        .type = AssetType::kTrack,
        .name = "Track",
        .free = column<TrackFree>,
        .write = column<TrackWriteLua>,
    },
    {
        .type = AssetType::kUtility,
        .name = "Utility",
        .free = column<UtilityFree>,
        .write = column<UtilityWriteLua>,
        .rename = column<code_set_name>,
    },
    {
        .type = AssetType::kEntity,
        .name = "Entity",
        .free = column<EntityFree>,
        .write = column<EntityWriteLua>,
    },
    {
        .type = AssetType::kFracture,
        .name = "Fracture",
        .parts = {"fracture"},
        .free = column<FractureFree>,
        .write = column<FractureWriteLua>,
    },
    {
        .type = AssetType::kParticleNetwork,
        .name = "ParticleNetwork",
        .free = column<ParticleNetworkFree>,
        .write = column<ParticleNetworkWriteLua>,
    },
    {
        .type = AssetType::kPath,
        .name = "Path",
        .free = column<PathFree>,
        .write = column<PathWriteLua>,
    },
    {
        .type = AssetType::kAudioEffect,
        .name = "AudioEffect",
        .free = column<AudioEffectFree>,
        .write = column<AudioEffectWriteLua>,
    },
    {
        .type = AssetType::kAudioFilter,
        .name = "AudioFilter",
        .free = column<AudioFilterFree>,
        .write = column<AudioFilterWriteLua>,
    },
    {
        .type = AssetType::kArmature,
        .name = "Armature",
        .free = column<ArmatureFree>,
        .write = column<ArmatureWriteLua>,
    },
    {
        .type = AssetType::kController,
        .name = "Controller",
        .free = column<ControllerFree>,
        .write = column<ControllerWriteLua>,
    },
};
