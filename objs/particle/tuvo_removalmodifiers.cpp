// Modifiers that end particles. They only make their age and their lifetime equal: the next step frees them,
// and scripts hear of it.
#include "objs/base/tuvo_profiler.h"
#include "objs/object/tuvo_object.h"
#include "objs/particle/tuvo_modifiers.h"
#include "objs/particle/tuvo_particleemitter.h"

static float get_tested(const float *value, uint32_t width, int32_t axis) {
    if (width == 1) return *value;
    if (axis != 3) return uint8_t(axis) < width ? value[uint8_t(axis)] : 0;
    float square = 0;
    for (uint32_t i = 0; i < width; ++i) square += value[i] * value[i];
    return std::sqrt(square);
}

static bool holds(int32_t comparison, float a, float b) {
    switch (comparison) {
    case 1:
        return a < b;
    case 2:
        return a == b;
    case 3:
        return a <= b;
    case 4:
        return a > b;
    case 5:
        return a >= b;
    case 6:
        return a != b;
    default:
        return comparison == 7;
    }
}

void ParticleModifierDestroy(ParticlePass *pass, const DestroyModifier *settings) {
    ProfilerZone zone("ParticleModifierDestroy");
    ParticleFloats data = ParticlesGetFloats(*pass->particles, settings->source);
    if (!data.data || data.width > 3) return;
    std::span<const float> duration = ParticlesGet<kDurationData>(*pass->particles);
    std::span<float> lifetime = ParticlesGet<kLifetimeData>(*pass->particles);
    for (uint32_t slot : pass->slots()) {
        float threshold = ParticlePassEvaluate(*pass, settings->value);
        float tested = get_tested(data.data + size_t(slot) * data.width, data.width, settings->axis_type);
        if (holds(settings->func, tested, threshold)) lifetime[slot] = duration[slot];
    }
}

void ParticleModifierDestroyOnSourceLoss(ParticlePass *pass) {
    ProfilerZone zone("ParticleModifierDestroyOnSourceLoss");
    std::span<const float> source = ParticlesGet<kLifetimeData>(*pass->source);
    std::span<const ParticleBirth> births = ParticlesGet<kBirthData>(*pass->particles);
    std::span<const float> duration = ParticlesGet<kDurationData>(*pass->particles);
    std::span<float> lifetime = ParticlesGet<kLifetimeData>(*pass->particles);
    for (uint32_t slot : pass->slots()) {
        uint32_t from = births[slot].source_slot;
        if (from < source.size() && source[from] == 0) lifetime[slot] = duration[slot];
    }
}

void ParticleModifierAbsorb(ParticlePass *pass, const AbsorbModifier *settings) {
    ProfilerZone zone("ParticleModifierAbsorb");
    vec3 target = ParticleFindTarget(*pass->object, settings->target, settings->target_bone).value_or(vec3());
    std::span<const mat4> worlds = ParticlesGet<kWorldMatrixData>(*pass->particles);
    std::span<float> duration = ParticlesGet<kDurationData>(*pass->particles);
    AgeOrTime at{*pass->particles};
    ParticlesPlace(*pass); // those of the latest draw are old
    for (uint32_t slot : pass->slots()) {
        float distance = VecDistance(mat4_get_loc(worlds[slot]), target);
        if (distance < at.get(settings->threshold, settings->relative, slot))
            duration[slot] = at.lifetime[slot];
    }
}
