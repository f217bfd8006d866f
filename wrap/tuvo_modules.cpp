#include "wrap/tuvo_modules.h"
#include "objs/app/tuvo_app.h"

// The main module's tables
extern const ScriptModule kAnmModule;
extern const ScriptModule kAppModule;
extern const ScriptModule kCtxModule;
extern const ScriptModule kDbgModule;
extern const ScriptModule kDbgSettingsModule;
extern const ScriptModule kGfxModule;
extern const ScriptModule kLdbModule;
extern const ScriptModule kLibModule;
extern const ScriptModule kLvmModule;
extern const ScriptModule kMathModule;
extern const ScriptModule kProModule;
extern const ScriptModule kSfxModule;
extern const ScriptModule kUtilsModule;
extern const ScriptModule kValuesModule;

extern const ScriptModule kAbilityModule;
extern const ScriptModule kActionClipModule;
extern const ScriptModule kActionControllerModule;
extern const ScriptModule kActionLayerModule;
extern const ScriptModule kActionModule;
extern const ScriptModule kAnchorConstraintModule;
extern const ScriptModule kAngularJointConstraintModule;
extern const ScriptModule kAnimationModule;
extern const ScriptModule kApplicationModule;
extern const ScriptModule kArmatureModule;
extern const ScriptModule kAssetModule;
extern const ScriptModule kAudioEffectModule;
extern const ScriptModule kAudioFilterModule;
extern const ScriptModule kAudioPresetModule;
extern const ScriptModule kBallConstraintModule;
extern const ScriptModule kBoneModule;
extern const ScriptModule kBoundsModule;
extern const ScriptModule kCameraModule;
extern const ScriptModule kChannelModule;
extern const ScriptModule kClipGroupModule;
extern const ScriptModule kCommentModule;
extern const ScriptModule kConstraintModule;
extern const ScriptModule kControllerModule;
extern const ScriptModule kColliderModule;
extern const ScriptModule kCollisionLayerModule;
extern const ScriptModule kColorBandModule;
extern const ScriptModule kColorVectorModule;
extern const ScriptModule kConnectionModule;
extern const ScriptModule kCubemapModule;
extern const ScriptModule kCurveModule;
extern const ScriptModule kDistributionModule;
extern const ScriptModule kAdaptiveMeshModule;
extern const ScriptModule kDynamicMeshModule;
extern const ScriptModule kEnergyFieldModule;
extern const ScriptModule kEntityModule;
extern const ScriptModule kFixedConstraintModule;
extern const ScriptModule kFractureModule;
extern const ScriptModule kFontModule;
extern const ScriptModule kFracturedMeshModule;
extern const ScriptModule kFrameBufferModule;
extern const ScriptModule kGenericConstraintModule;
extern const ScriptModule kGeometryModule;
extern const ScriptModule kGraphicsModule;
extern const ScriptModule kHandlerModule;
extern const ScriptModule kHingeConstraintModule;
extern const ScriptModule kLightSourceModule;
extern const ScriptModule kLinearJointConstraintModule;
extern const ScriptModule kLvmThreadModule;
extern const ScriptModule kMapModule;
extern const ScriptModule kMaterialModule;
extern const ScriptModule kMeshModule;
extern const ScriptModule kMorphTargetModule;
extern const ScriptModule kNavigationModule;
extern const ScriptModule kObjectCellModule;
extern const ScriptModule kObjectGridModule;
extern const ScriptModule kObjectGroupModule;
extern const ScriptModule kNodeBlockModule;
extern const ScriptModule kNodeGroupModule;
extern const ScriptModule kNodeListModule;
extern const ScriptModule kNodeTreeModule;
extern const ScriptModule kObjectModule;
extern const ScriptModule kObstacleModule;
extern const ScriptModule kOccluderModule;
extern const ScriptModule kParticleDataModule;
extern const ScriptModule kParticleEmitterModule;
extern const ScriptModule kParticleModifierModule;
extern const ScriptModule kParticleNetworkModule;
extern const ScriptModule kParticlesModule;
extern const ScriptModule kParticleSystemModule;
extern const ScriptModule kPathModule;
extern const ScriptModule kPhysicMaterialModule;
extern const ScriptModule kPhysicObjectModule;
extern const ScriptModule kPinConstraintModule;
extern const ScriptModule kPoseModule;
extern const ScriptModule kProbeModule;
extern const ScriptModule kRayModule;
extern const ScriptModule kRegionModule;
extern const ScriptModule kRenderLayerModule;
extern const ScriptModule kRigidBodyModule;
extern const ScriptModule kRigidConstraintModule;
extern const ScriptModule kRouteModule;
extern const ScriptModule kSamplerModule;
extern const ScriptModule kSceneModule;
extern const ScriptModule kScriptModule;
extern const ScriptModule kSensorModule;
extern const ScriptModule kSequenceModule;
extern const ScriptModule kShaderModule;
extern const ScriptModule kShardModule;
extern const ScriptModule kSkeletalMeshModule;
extern const ScriptModule kSkeletonModule;
extern const ScriptModule kSliderConstraintModule;
extern const ScriptModule kSocketModule;
extern const ScriptModule kSoundBufferModule;
extern const ScriptModule kSoundGroupModule;
extern const ScriptModule kSoftBodyModule;
extern const ScriptModule kSoftConstraintModule;
extern const ScriptModule kSoundModule;
extern const ScriptModule kSoundSourceModule;
extern const ScriptModule kStaticMeshModule;
extern const ScriptModule kStreamModule;
extern const ScriptModule kStripFolderModule;
extern const ScriptModule kStripGroupModule;
extern const ScriptModule kStripModule;
extern const ScriptModule kStripSectionModule;
extern const ScriptModule kTexmapModule;
extern const ScriptModule kTextureModule;
extern const ScriptModule kTextModule;
extern const ScriptModule kTrackModule;
extern const ScriptModule kTransitionModule;
extern const ScriptModule kTwistConstraintModule;
extern const ScriptModule kUtilityModule;
extern const ScriptModule kVariableModule;
extern const ScriptModule kVideoBufferModule;
extern const ScriptModule kVideoModule;
extern const ScriptModule kWorldModule;
extern const ScriptModule kZoneModule;

std::span<const ScriptModule *const> ScriptModules() {
    // clang-format off
    static const ScriptModule *const kModules[] = {
        &kCtxModule,
        &kValuesModule,
        &kMathModule,
        &kProModule,
        &kSfxModule,
        &kUtilsModule,
        &kAppModule,
        &kDbgSettingsModule,
        &kDbgModule,
        &kAnmModule,
        &kGfxModule,
        &kLdbModule,
        &kLibModule,
        &kLvmModule,

        &kApplicationModule,
        &kGraphicsModule,
        &kSoundModule,
        &kAssetModule,
        &kObjectModule,
        &kVariableModule,
        &kSceneModule,
        &kObjectGroupModule,
        &kObjectGridModule,
        &kObjectCellModule,
        &kRenderLayerModule,
        &kLightSourceModule,
        &kStreamModule,
        &kSamplerModule,
        &kHandlerModule,
        &kLvmThreadModule,
        &kScriptModule,
        &kMaterialModule,
        &kShaderModule,
        &kTextureModule,
        &kCubemapModule,
        &kTexmapModule,
        &kFontModule,
        &kColorBandModule,
        &kColorVectorModule,
        &kVideoBufferModule,
        &kVideoModule,
        &kTextModule,
        &kFrameBufferModule,
        &kGeometryModule,
        &kBoundsModule,
        &kMeshModule,
        &kCameraModule,
        &kProbeModule,
        &kStaticMeshModule,
        &kAdaptiveMeshModule,
        &kDynamicMeshModule,
        &kMorphTargetModule,
        &kOccluderModule,
        &kSkeletonModule,
        &kArmatureModule,
        &kPoseModule,
        &kSkeletalMeshModule,
        &kConstraintModule,
        &kBoneModule,
        &kUtilityModule,
        &kNodeTreeModule,
        &kNodeBlockModule,
        &kNodeGroupModule,
        &kNodeListModule,
        &kSocketModule,
        &kEntityModule,
        &kCurveModule,
        &kTrackModule,
        &kAnimationModule,
        &kActionModule,
        &kChannelModule,
        &kParticleNetworkModule,
        &kParticleEmitterModule,
        &kParticlesModule,
        &kParticleSystemModule,
        &kParticleDataModule,
        &kDistributionModule,
        &kParticleModifierModule,
        &kEnergyFieldModule,
        &kNavigationModule,
        &kAbilityModule,
        &kObstacleModule,
        &kMapModule,
        &kZoneModule,
        &kConnectionModule,
        &kRouteModule,
        &kPathModule,
        &kSensorModule,
        &kRegionModule,
        &kRayModule,
        &kActionLayerModule,
        &kActionClipModule,
        &kClipGroupModule,
        &kCommentModule,
        &kTransitionModule,
        &kControllerModule,
        &kActionControllerModule,
        &kSequenceModule,
        &kStripFolderModule,
        &kStripSectionModule,
        &kStripGroupModule,
        &kStripModule,
        &kSoundBufferModule,
        &kSoundSourceModule,
        &kSoundGroupModule,
        &kAudioFilterModule,
        &kAudioEffectModule,
        &kAudioPresetModule,
        &kFractureModule,
        &kWorldModule,
        &kCollisionLayerModule,
        &kPhysicMaterialModule,
        &kPhysicObjectModule,
        &kColliderModule,
        &kRigidBodyModule,
        &kSoftBodyModule,
        &kSoftConstraintModule,
        &kPinConstraintModule,
        &kAnchorConstraintModule,
        &kLinearJointConstraintModule,
        &kAngularJointConstraintModule,
        &kRigidConstraintModule,
        &kBallConstraintModule,
        &kFixedConstraintModule,
        &kHingeConstraintModule,
        &kTwistConstraintModule,
        &kSliderConstraintModule,
        &kGenericConstraintModule,
        &kFracturedMeshModule,
        &kShardModule,
    };
    // clang-format on
    return kModules;
}

void AppInit(const char *program_path) { AppInit(program_path, ScriptModules()); }
