// Modifiers that give particles their way.
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/object/tuvo_object.h"
#include "objs/particle/tuvo_modifiers.h"
#include "objs/particle/tuvo_particleemitter.h"

void ParticleModifierTransferVelocity(ParticlePass *pass) {
    ProfilerZone zone("ParticleModifierTransferVelocity");
    std::span<vec3> velocity = ParticlesGet<kVelocityData>(*pass->particles);
    for (uint32_t slot : pass->slots()) velocity[slot] = pass->object->acceleration;
}

void ParticleModifierDirectionalVelocity(ParticlePass *pass) {
    ProfilerZone zone("ParticleModifierDirectionalVelocity");
    std::span<vec3> velocity = ParticlesGet<kVelocityData>(*pass->particles);
    vec3 direction = VecNormalizeFast(-Vec4ToVec3(pass->matrix.r2));
    for (uint32_t slot : pass->slots()) velocity[slot] = direction;
}

void ParticleModifierCentralVelocity(ParticlePass *pass, const CentralVelocityModifier *settings) {
    ProfilerZone zone("ParticleModifierCentralVelocity");
    std::span<vec3> velocity = ParticlesGet<kVelocityData>(*pass->particles);
    std::span<const mat4> places = ParticlesGet<kBasisMatrixData>(*pass->particles);
    for (uint32_t slot : pass->slots()) {
        vec3 pivot = Vec3MulMat4(DistributionEvaluate(settings->pivot, pass->time), pass->matrix);
        velocity[slot] = VecNormalizeFast(mat4_get_loc(places[slot]) - pivot);
    }
}

void ParticleModifierStretchByVelocity(ParticlePass *pass, const StretchByVelocityModifier *settings) {
    ProfilerZone zone("ParticleModifierStretchByVelocity");
    AgeOrTime at{*pass->particles};
    std::span<const vec3> velocity = ParticlesGet<kVelocityData>(*pass->particles);
    std::span<vec3> scale = ParticlesGet<kScaleData>(*pass->particles);
    for (uint32_t slot : pass->slots()) {
        vec3 stretch = at.get(settings->factor, settings->relative, slot) * VecSquaredLength(velocity[slot]);
        scale[slot] = VecMap(
            [](float value, float min, float max) { return min > value   ? min
                                                           : max < value ? max
                                                                         : value; },
            stretch, settings->min_clamp, settings->max_clamp);
    }
}

void ParticleModifierArc(ParticlePass *pass, const ArcModifier *settings) {
    ProfilerZone zone("ParticleModifierArc");
    uint8_t axis = uint8_t(settings->axis);
    if (axis > 2) return;
    AgeOrTime at{*pass->particles};
    std::span<vec3> angles = ParticlesGet<kAngleData>(*pass->particles);
    std::span<mat4> places = ParticlesGet<kBasisMatrixData>(*pass->particles);
    for (uint32_t slot : pass->slots()) {
        float radius = at.get(settings->radius, settings->radius_relative, slot);
        float angle = at.get(settings->angle, settings->angle_relative, slot);
        (&angles[slot].x)[axis] = angle;
        angle *= kRadiansPerDegree;
        float way = settings->trigo_func == 1   ? std::cos(angle)
                    : settings->trigo_func == 2 ? std::tan(angle)
                                                : std::sin(angle);
        places[slot].r3 += (&places[slot].r0)[axis] * (radius * way * app_run.stats.delta_time);
    }
}

void ParticleModifierOrbit(ParticlePass *pass, const OrbitModifier *settings) {
    ProfilerZone zone("ParticleModifierOrbit");
    AgeOrTime at{*pass->particles};
    std::span<const vec3> velocity = ParticlesGet<kVelocityData>(*pass->particles);
    std::span<mat4> places = ParticlesGet<kBasisMatrixData>(*pass->particles);
    for (uint32_t slot : pass->slots()) {
        float radius = at.get(settings->radius, settings->radius_relative, slot) * app_run.stats.delta_time;
        float angle = at.get(settings->angle, settings->angle_relative, slot) * kRadiansPerDegree;
        float across = std::sin(angle) * radius, along = std::cos(angle) * radius;
        vec3 way = {across, along, 0};
        if (settings->velocity_align && !velocity.empty()) {
            vec3 direction = VecNormalizeFast(velocity[slot]);
            way = VecNormalizeFast(vec3{direction.y, -direction.x, 0}) * across + vec3{0, 0, along};
        }
        places[slot].r3 += Vec3ToVec4(way, 0);
    }
}

template <class Visit> static void each_chosen(const ParticlePass &pass, NoiseChoice *choice, Visit visit) {
    if (int32_t(choice->stride) < 1) choice->stride = 1;
    uint32_t place = 0, visited = 1;
    for (uint32_t slot : pass.slots()) {
        if (visited >= choice->count) return;
        if (place >= choice->start && (place - choice->start) % choice->stride == 0) {
            visit(slot);
            ++visited;
        }
        ++place;
    }
}

void ParticleModifierInitialNoise(ParticlePass *pass, InitialNoiseModifier *settings) {
    ProfilerZone zone("ParticleModifierInitialNoise");
    std::span<const float> duration = ParticlesGet<kDurationData>(*pass->particles);
    std::span<vec3> offset = ParticlesGet<kOffsetData>(*pass->particles);
    each_chosen(*pass, &settings->choice, [&](uint32_t slot) {
        if (duration[slot] == 0)
            offset[slot] = DistributionEvaluate(settings->value, pass->particles->playback_time);
    });
}

void ParticleModifierNoise(ParticlePass *pass, NoiseModifier *settings) {
    ProfilerZone zone("ParticleModifierNoise");
    float frequency = DistributionEvaluate(settings->frequency, pass->particles->playback_time);
    float period = 1 / MathClamp(frequency, 1.0f, 1e9f);
    pass->run->elapsed += pass->particles->step;
    if (!(pass->run->elapsed > period)) return;
    pass->run->elapsed -= period;
    AgeOrTime at{*pass->particles};
    std::span<vec3> offset = ParticlesGet<kOffsetData>(*pass->particles);
    each_chosen(*pass, &settings->choice,
                [&](uint32_t slot) { offset[slot] = at.get(settings->value, settings->relative, slot); });
}
