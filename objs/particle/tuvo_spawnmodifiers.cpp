// Modifiers that bear particles.
#include "objs/base/tuvo_profiler.h"
#include "objs/particle/tuvo_modifiers.h"
#include "objs/particle/tuvo_particleemitter.h"

static float choose_time(float min, float max) {
    float shorter = MathMin(min, max), longer = MathMax(min, max);
    if (min == max) return max;
    return MathClamp(std::trunc(MathRandomf() * longer), std::trunc(shorter), std::trunc(longer));
}

static bool bears_particles(const ParticleModifier &modifier) {
    ParticleModifierType type = modifier.data.type;
    return type >= ParticleModifierType::kSpawn && type <= ParticleModifierType::kBranchSpawn &&
           type != ParticleModifierType::kSourceDestroyBurst;
}

void ParticleModifierSpan(ParticlePass *pass, const SpanModifier *settings) {
    ProfilerZone zone("ParticleModifierSpan");
    ModifierRun *run = pass->run;
    if (run->span == 0 && settings->min_time != 0 && settings->max_time != 0)
        run->span = choose_time(settings->min_time, settings->max_time);
    if (run->span == 0 || pass->particles->playback_time < run->span) return;
    for (ModifierRun &other : pass->particles->runs) {
        if (settings->loop) {
            other.fired.reset();
        } else if (bears_particles(*other.modifier)) {
            ParticlePassSwitchOff(pass, &other);
        }
    }
    if (settings->loop) pass->particles->playback_time = run->span = 0;
}

void ParticleModifierDelay(ParticlePass *pass, const DelayModifier *settings) {
    ProfilerZone zone("ParticleModifierDelay");
    ModifierRun *run = pass->run;
    run->elapsed += pass->particles->step;
    if (run->span == 0 && settings->max_time != 0)
        run->span = choose_time(settings->min_time, settings->max_time);
    if (run->elapsed < run->span) {
        pass->particles->step = 0;
    } else {
        run->elapsed = run->span = 0;
        ParticlePassSwitchOff(pass, run);
    }
}

uint32_t ParticleModifierSpawn(ParticlePass *pass, const SpawnModifier *settings) {
    ProfilerZone zone("ParticleModifierSpawn");
    float speed = ParticlePassEvaluate(*pass, settings->speed) * pass->particles->step;
    float rate = std::trunc(ParticlePassEvaluate(*pass, settings->rate));
    float wanted = rate * speed + pass->run->remainder;
    int32_t count = NumberToInt(wanted);
    pass->run->remainder = wanted - float(count);
    return ParticlePassEmit(pass, count, settings->lifetime);
}
