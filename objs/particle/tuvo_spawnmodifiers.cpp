// Modifiers that bear particles.
#include "objs/base/tuvo_profiler.h"
#include "objs/math/tuvo_number.h"
#include "objs/object/tuvo_object.h"
#include "objs/particle/tuvo_modifiers.h"
#include "objs/particle/tuvo_particleemitter.h"

#include <algorithm>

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
            other.fired.clear();
        } else if (bears_particles(*other.modifier)) {
            other.is_off = true;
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
        run->is_off = true;
    }
}

static int32_t evaluate_count(const ParticlePass &pass, const NumberDistribution &distribution) {
    return NumberToInt(ParticlePassEvaluate(pass, distribution));
}

// The whole ones of a steady stream. What is left of one comes with the next.
static int32_t take_whole(ParticlePass *pass, float due) {
    due += pass->run->remainder;
    int32_t count = NumberToInt(due);
    float rest = due - float(count);
    pass->run->remainder = rest < 1 ? rest : 0; // of no number, nothing
    return count;
}

static int32_t count_due(ParticlePass *pass, const SpawnModifier &settings) {
    float time = ParticlePassEvaluate(*pass, settings.speed) * pass->particles->step;
    return take_whole(pass, std::trunc(ParticlePassEvaluate(*pass, settings.rate)) * time);
}

uint32_t ParticleModifierSpawn(ParticlePass *pass, const SpawnModifier *settings) {
    ProfilerZone zone("ParticleModifierSpawn");
    return ParticlePassEmit(pass, count_due(pass, *settings), settings->lifetime);
}

// Scripts may have removed bursts and added others.
static bool fire(std::vector<uint32_t> *fired, const BurstModifier &settings, uint32_t serial) {
    if (std::ranges::count(*fired, serial)) return false;
    std::erase_if(
        *fired, [&](uint32_t old) { return !std::ranges::count(settings.bursts, old, &BurstEntry::serial); });
    fired->push_back(serial);
    return true;
}

uint32_t ParticleModifierBurst(ParticlePass *pass, const BurstModifier *settings) {
    ProfilerZone zone("ParticleModifierBurst");
    float start = pass->particles->playback_time - pass->particles->step;
    for (const BurstEntry &burst : settings->bursts) {
        if (start < burst.time || !fire(&pass->run->fired, *settings, burst.serial)) continue;
        return ParticlePassEmit(pass, int32_t(std::min<uint32_t>(burst.count, INT32_MAX)),
                                settings->lifetime);
    }
    return 0;
}

uint32_t ParticleModifierConstantBurst(ParticlePass *pass, const ConstantBurstModifier *settings) {
    ProfilerZone zone("ParticleModifierConstantBurst");
    return ParticlePassEmit(pass, evaluate_count(*pass, settings->rate), settings->lifetime);
}

uint32_t ParticleModifierCombustion(ParticlePass *pass, const CombustionModifier *settings) {
    ProfilerZone zone("ParticleModifierCombustion");
    float way = VecMagnitude(pass->object->acceleration);
    return ParticlePassEmit(pass, take_whole(pass, float(evaluate_count(*pass, settings->rate)) * way),
                            settings->lifetime);
}

// Finds free slots, one after the other, for particles that come from one of the source's.
struct Births {
    ParticlePass *pass;
    int64_t slot; // where the search goes on
    int step;
    std::span<float> lifetime = ParticlesGet<kLifetimeData>(*pass->particles);
    uint32_t count = 0;

    Births(ParticlePass *pass, bool from_last)
        : pass(pass), slot(from_last ? int64_t(pass->particles->count) - 1 : 0), step(from_last ? -1 : 1) {}

    bool bear(uint32_t source_slot, const mat4 &place, float seconds) { // false when there is no room
        auto is_inside = [&] { return slot >= 0 && slot < int64_t(lifetime.size()); };
        while (is_inside() && lifetime[size_t(slot)] != 0) slot += step;
        if (!is_inside()) return false;
        const Particles &particles = *pass->particles;
        size_t free = size_t(slot);
        ParticlesForget(particles, uint32_t(free));
        lifetime[free] = seconds;
        ParticlesGet<kDurationData>(particles)[free] = 0;
        ParticlesGet<kBasisMatrixData>(particles)[free] = place;
        ParticlesGet<kBirthData>(particles)[free] = {
            pass->emitter->emission.count++, source_slot,
            ParticlesGet<kBirthData>(*pass->source)[source_slot].serial};
        slot += step;
        ++count;
        return true;
    }
};

uint32_t ParticleModifierSampleSpawn(ParticlePass *pass, const SpawnModifier *settings) {
    ProfilerZone zone("ParticleModifierSampleSpawn");
    if (count_due(pass, *settings) == 0) return 0;
    std::span<const vec3> offsets = ParticlesGet<kOffsetData>(*pass->source);
    Births births(pass, false);
    for (const LiveParticle &live : ParticlesGetLive(*pass->source)) {
        mat4 place = ParticlePassFindSource(*pass, live.slot);
        if (!offsets.empty()) {
            vec3 offset = offsets[live.slot];
            place = mat4_translate(place, offset.x, offset.y, offset.z);
        }
        if (!births.bear(live.slot, place, ParticlePassEvaluate(*pass, settings->lifetime))) break;
    }
    return births.count;
}

// So many for each of the source's particles to which something has just happened.
template <class Happened> static uint32_t
burst_at_source(ParticlePass *pass, const ConstantBurstModifier &settings, Happened happened) {
    int32_t rate = evaluate_count(*pass, settings.rate);
    if (rate <= 0) return 0;
    std::span<const float> duration = ParticlesGet<kDurationData>(*pass->source);
    std::span<const float> lifetime = ParticlesGet<kLifetimeData>(*pass->source);
    Births births(pass, true);
    for (uint32_t slot = uint32_t(lifetime.size()); slot-- > 0;) {
        if (!happened(duration[slot], lifetime[slot])) continue;
        for (int32_t i = 0; i < rate; ++i) {
            if (!births.bear(slot, ParticlePassFindSource(*pass, slot),
                             ParticlePassEvaluate(*pass, settings.lifetime)))
                return births.count;
        }
    }
    return births.count;
}

uint32_t ParticleModifierSourceCreateBurst(ParticlePass *pass, const ConstantBurstModifier *settings) {
    ProfilerZone zone("ParticleModifierSourceCreateBurst");
    return burst_at_source(pass, *settings,
                           [](float duration, float lifetime) { return duration == 0 && lifetime != 0; });
}

// A slot tells of the particle that ended in it until another one is born there.
uint32_t ParticleModifierSourceDestroyBurst(ParticlePass *pass, const ConstantBurstModifier *settings) {
    ProfilerZone zone("ParticleModifierSourceDestroyBurst");
    return burst_at_source(pass, *settings,
                           [](float duration, float lifetime) { return duration != 0 && lifetime == 0; });
}

BranchSpawnModifier::BranchSpawnModifier() {
    rotation.type = displacement.type = DistributionType::kRandom;
    rotation.lower.value = {-10, 10, 10};
    rotation.upper.value = {10, 10, 10};
    displacement.lower.value = {-0.1f, -0.1f, -0.1f};
    displacement.upper.value = {0.1f, 0.1f, 0.1f};
}

// From the world into the emitter's space; infinite when it has no size.
static mat4 get_way_in(const ParticlePass &pass) {
    return mat4_inverse(mat4_mul(pass.object->model_matrix, pass.emitter->local_matrix));
}

// The direction is in the emitter's space. False when there is no more room.
static bool grow_branch(Births *births, const BranchSpawnModifier &settings, uint32_t source_slot, vec3 start,
                        vec3 direction) {
    const ParticlePass &pass = *births->pass;
    vec3 angles = ParticlePassEvaluate(pass, settings.rotation);
    direction = Vec3MulMat3(direction, mat3_set_rot(mat3_normalize(mat4_get_mat3(pass.matrix)), angles));
    float count = ParticlePassEvaluate(pass, settings.resolution);
    float length = ParticlePassEvaluate(pass, settings.distance);
    float lifetime = ParticlePassEvaluate(pass, settings.lifetime);
    for (int i = 0; float(i) < count; ++i) {
        if (i) start += direction * (length / count) + ParticlePassEvaluate(pass, settings.displacement);
        if (!births->bear(source_slot, mat4_set_loc(mat4_identity(), start), lifetime)) return false;
    }
    return true;
}

uint32_t ParticleModifierBranchSpawn(ParticlePass *pass, const BranchSpawnModifier *settings) {
    ProfilerZone zone("ParticleModifierBranchSpawn");
    mat4 way_in = get_way_in(*pass), inverse = mat4_inverse(pass->matrix);
    if (!mat4_is_finite(way_in) || !mat4_is_finite(inverse)) return 0;
    std::optional<vec3> target = ParticleFindTarget(*pass->object, settings->target, settings->target_bone);
    vec3 aim = target ? Vec3MulMat4(*target, way_in) : vec3();

    std::span<const float> duration = ParticlesGet<kDurationData>(*pass->source);
    std::span<const vec3> offsets = ParticlesGet<kOffsetData>(*pass->source);
    Births births(pass, false);
    for (const LiveParticle &live : ParticlesGetLive(*pass->source)) {
        if (duration[live.slot] != 0 || MathRandomf() > settings->distribution) continue;
        vec3 start = mat4_get_loc(ParticlePassFindSource(*pass, live.slot));
        if (!offsets.empty()) start += offsets[live.slot];
        vec3 direction = VecNormalizeFast(aim - Vec3MulMat4(start, inverse));
        if (!grow_branch(&births, *settings, live.slot, start, direction)) break;
    }
    return births.count;
}

void ParticleModifierGoal(ParticlePass *pass, const GoalModifier *settings) {
    ProfilerZone zone("ParticleModifierGoal");
    if (pass->emitter->emission.type != EmissionType::kWire) return;
    mat4 way_in = get_way_in(*pass);
    if (!mat4_is_finite(way_in)) return;
    std::optional<vec3> target = ParticleFindTarget(*pass->object, settings->target, settings->target_bone);
    ParticleEmitterSetEmissionGoal(pass->emitter,
                                   Vec3MulMat4(mat4_get_loc(pass->object->model_matrix), way_in),
                                   target ? Vec3MulMat4(*target, way_in) : vec3());
}

void ParticleModifierNormalToVelocity(ParticlePass *pass) {
    pass->takes_normals = pass->emitter->emission.type == EmissionType::kShape;
}
