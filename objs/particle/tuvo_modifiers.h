// What the kinds of modifier do, for their table. Those that bear particles give how many.
#pragma once

#include "objs/particle/tuvo_modifiersettings.h"
#include "objs/particle/tuvo_particlemodifier.h"

// A setting that follows the emitter's time, or each particle's age.
struct AgeOrTime {
    const Particles &particles;
    std::span<const float> duration = ParticlesGet<kDurationData>(particles);
    std::span<const float> lifetime = ParticlesGet<kLifetimeData>(particles);

    template <int Axes>
    DistributionValue<Axes> get(const Distribution<Axes> &distribution, bool relative, uint32_t slot) const {
        return DistributionEvaluate(distribution,
                                    relative ? duration[slot] / lifetime[slot] : particles.playback_time);
    }
};

void ParticleModifierSpan(ParticlePass *pass, const SpanModifier *settings);
void ParticleModifierDelay(ParticlePass *pass, const DelayModifier *settings);
uint32_t ParticleModifierSpawn(ParticlePass *pass, const SpawnModifier *settings);
uint32_t ParticleModifierSampleSpawn(ParticlePass *pass, const SpawnModifier *settings);
uint32_t ParticleModifierBurst(ParticlePass *pass, const BurstModifier *settings);
uint32_t ParticleModifierConstantBurst(ParticlePass *pass, const ConstantBurstModifier *settings);
uint32_t ParticleModifierSourceCreateBurst(ParticlePass *pass, const ConstantBurstModifier *settings);
uint32_t ParticleModifierSourceDestroyBurst(ParticlePass *pass, const ConstantBurstModifier *settings);
uint32_t ParticleModifierCombustion(ParticlePass *pass, const CombustionModifier *settings);
uint32_t ParticleModifierBranchSpawn(ParticlePass *pass, const BranchSpawnModifier *settings);
void ParticleModifierGoal(ParticlePass *pass, const GoalModifier *settings);
void ParticleModifierNormalToVelocity(ParticlePass *pass);

// All that change one array of data, by numbers with so many axes.
template <int Axes> void ParticleModifierChangeData(ParticlePass *pass, const DataModifier *settings);

void ParticleModifierTransferVelocity(ParticlePass *pass);
void ParticleModifierCentralVelocity(ParticlePass *pass, const CentralVelocityModifier *settings);
void ParticleModifierDirectionalVelocity(ParticlePass *pass);
void ParticleModifierStretchByVelocity(ParticlePass *pass, const StretchByVelocityModifier *settings);
void ParticleModifierArc(ParticlePass *pass, const ArcModifier *settings);
void ParticleModifierOrbit(ParticlePass *pass, const OrbitModifier *settings);
void ParticleModifierInitialNoise(ParticlePass *pass, InitialNoiseModifier *settings);
void ParticleModifierNoise(ParticlePass *pass, NoiseModifier *settings);

void ParticleModifierCollisionLayer(ParticlePass *pass, const CollisionLayerModifier *settings);
void ParticleModifierCollisionCallback(ParticlePass *pass);
void ParticleModifierCollision(ParticlePass *pass, const CollisionModifier *settings);

void ParticleModifierAtlas(ParticlePass *pass, const AtlasModifier *settings);
void ParticleModifierAnimation(ParticlePass *pass, const AnimationModifier *settings);
void ParticleModifierSourceUV(ParticlePass *pass, const SourceUVModifier *settings);
void ParticleModifierRenderLayer(ParticlePass *pass, const RenderLayerModifier *settings);
void ParticleModifierLookAt(ParticlePass *pass);
void ParticleModifierAlign(ParticlePass *pass, const AlignModifier *settings);
void ParticleModifierAlignToVelocity(ParticlePass *pass);
void ParticleModifierBillboard(ParticlePass *pass, const BillboardModifier *settings);
void ParticleModifierSort(ParticlePass *pass);

void ParticleModifierDestroy(ParticlePass *pass, const DestroyModifier *settings);
void ParticleModifierDestroyOnSourceLoss(ParticlePass *pass);
void ParticleModifierAbsorb(ParticlePass *pass, const AbsorbModifier *settings);
