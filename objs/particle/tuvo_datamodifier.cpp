// Modifiers that change one array of data: choose the slots, fetch the operands, apply an operation.
#include "objs/base/tuvo_profiler.h"
#include "objs/particle/tuvo_modifiers.h"

enum DataOperation : int32_t { kSet, kAdd };

template <int Axes> void ParticleModifierChangeData(ParticlePass *pass, const DataModifier *settings) {
    ProfilerZone zone("ParticleModifierChangeData");
    using Value = DistributionValue<Axes>;
    const Particles &particles = *pass->particles;
    auto *value = &static_cast<const DataModifierOf<Axes, false, false> *>(settings)->value;
    int target = std::countr_zero(ParticleModifierGetArrays(*pass->modifier));
    auto *data = reinterpret_cast<Value *>(particles.arrays[target]);
    std::span<float> duration = ParticlesGet<kDurationData>(particles);
    std::span<float> lifetime = ParticlesGet<kLifetimeData>(particles);
    if (!data) return;
    for (uint32_t slot : pass->slots()) {
        if (lifetime[slot] == 0) continue;
        Value operand =
            DistributionEvaluate(*value, settings->relative ? duration[slot] / lifetime[slot] : pass->time);
        if (settings->operation == kSet) data[slot] = operand;
        if (settings->operation == kAdd) data[slot] = data[slot] + operand;
    }
}

template void ParticleModifierChangeData<1>(ParticlePass *, const DataModifier *);
template void ParticleModifierChangeData<2>(ParticlePass *, const DataModifier *);
template void ParticleModifierChangeData<3>(ParticlePass *, const DataModifier *);
