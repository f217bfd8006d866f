#include "objs/particle/tuvo_particlenetwork.h"

#include "objs/base/tuvo_rename.h"
#include "objs/base/tuvo_run.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/particle/tuvo_modifiersettings.h"

#include <algorithm>

ParticleEmitter *ParticleEmitterNew(ParticleNetwork *network, const char *text) {
    ParticleEmitter *emitter = new ParticleEmitter;
    utils_parse_name_uid(emitter, text);
    emitter->particlenetwork = network;
    emitter->handler.type = AssetTag(".pem");
    emitter->particles.count = 20;
    return emitter;
}

void ParticleEmitterFree(ParticleEmitter *emitter) {
    HandlerClear(&emitter->handler);
    ParticleEmitterRemoveParticleModifier(emitter, nullptr);
    ParticlesEnd(&emitter->particles);
    RefFree(emitter);
}

void ParticleEmitterSetName(ParticleEmitter *emitter, const char *name) {
    ListRename(emitter, name, emitter->particlenetwork->particleemitters);
}

ParticleModifier *ParticleEmitterAddParticleModifier(ParticleEmitter *emitter, const char *text,
                                                     ParticleModifierType type) {
    return ListAddOwned(&emitter->modifiers, ParticleModifierNew(emitter, text, type), ParticleModifierFree);
}

bool ParticleEmitterRemoveParticleModifier(ParticleEmitter *emitter, ParticleModifier *modifier) {
    return ListFree(&emitter->modifiers, modifier, ParticleModifierFree);
}

void ParticleEmitterSort(ParticleEmitter *emitter) {
    for (ParticleModifier *modifier : emitter->modifiers) modifier->sort_key = modifier->kind->sort_key;
    std::stable_sort(
        emitter->modifiers.begin(), emitter->modifiers.end(),
        [](const ParticleModifier *a, const ParticleModifier *b) { return a->sort_key < b->sort_key; });
}

static bool change_state(ParticleEmitter *emitter, RunState state, int event) {
    if (emitter->state == state) return false;
    emitter->state = state;
    EventRaise(&emitter->handler, event, kThisParticleEmitter, [&] { app_event.particleemitter = emitter; });
    return true;
}

bool ParticleEmitterPlay(ParticleEmitter *emitter) {
    return change_state(emitter, kPlay, emitter->state == kPause ? kOnResume : kOnPlay);
}

bool ParticleEmitterPause(ParticleEmitter *emitter) { return change_state(emitter, kPause, kOnPause); }

// Its systems clear the particles.
bool ParticleEmitterStop(ParticleEmitter *emitter) {
    if (emitter->state == kStop) return false;
    emitter->particles.runs.clear(); // scripts see at once that its Delays work again
    // Files that were saved after a Delay had passed have it switched off.
    for (ParticleModifier *modifier : emitter->modifiers) {
        if (modifier->data.type == ParticleModifierType::kDelay) modifier->flags |= kModifierEnabled;
    }
    emitter->particles.playback_time = 0;
    emitter->particles.has_played = true; // even if it never began: nobody waits for it now
    ++emitter->stops;
    return change_state(emitter, kStop, kOnStop);
}

static const ParticleModifier *get_span(const ParticleEmitter &emitter) {
    for (const ParticleModifier *modifier : emitter.modifiers) {
        if (modifier->flags & kModifierEnabled && modifier->data.type == ParticleModifierType::kSpan)
            return modifier;
    }
    return nullptr;
}

float ParticleEmitterGetDuration(const ParticleEmitter &emitter, const Particles &particles) {
    const ParticleModifier *span = get_span(emitter);
    if (!span) return 1;
    const ModifierRun *run = ParticlesFindRun(particles, *span);
    return run ? run->span : 0;
}

static bool is_to_come(const BurstModifier &settings, const ModifierRun *run) {
    return std::ranges::any_of(settings.bursts, [&](const BurstEntry &burst) {
        return burst.count && (!run || !std::ranges::count(run->fired, burst.serial));
    });
}

static bool is_waiting(const ParticleEmitter &emitter, const Particles &particles) {
    return std::ranges::any_of(emitter.modifiers, [&](const ParticleModifier *modifier) {
        const ModifierRun *run = ParticlesFindRun(particles, *modifier);
        if (!(modifier->flags & kModifierEnabled) || (run && run->is_off)) return false;
        if (modifier->data.type == ParticleModifierType::kBurst)
            return is_to_come(*static_cast<const BurstModifier *>(modifier->data.settings), run);
        return modifier->data.type == ParticleModifierType::kDelay;
    });
}

bool ParticleEmitterHasFinished(const ParticleEmitter &emitter, const Particles &particles) {
    if (is_waiting(emitter, particles)) return false;
    float duration = ParticleEmitterGetDuration(emitter, particles);
    if (const ParticleModifier *span = get_span(emitter); span && duration == 0) {
        auto *settings = static_cast<const SpanModifier *>(span->data.settings);
        if (settings->min_time != 0 && settings->max_time != 0) return false; // the next cycle begins
    }
    return particles.playback_time >= duration;
}

void ParticleEmitterSetParticleType(ParticleEmitter *emitter, ParticleType type, uint32_t count) {
    if (type != ParticleType::kMatter) ParticlesSetEntity(&emitter->particles, nullptr);
    emitter->particles.type = type;
    ParticlesSetCount(&emitter->particles, count);
}

bool ParticleEmitterSetEmissionEntity(ParticleEmitter *emitter, Entity *entity) {
    if (emitter->particles.type != ParticleType::kMatter) return false;
    ParticlesSetEntity(&emitter->particles, entity);
    return true;
}

void ParticleEmitterSetEmissionType(ParticleEmitter *emitter, EmissionType type) {
    EmissionSetType(&emitter->emission, type);
}

void ParticleEmitterSetEmissionWarmstart(ParticleEmitter *emitter, float warmstart, bool randomize) {
    emitter->emission.warmstart = warmstart;
    emitter->emission.randomize = randomize;
    Particles *particles = &emitter->particles;
    float passed = particles->has_started ? particles->playback_time : 0;
    particles->warmstart = MathMax(EmissionGetWarmstart(emitter->emission) - passed, 0);
}

bool ParticleEmitterSetEmissionGeometry(ParticleEmitter *emitter, const char *name) {
    if (emitter->emission.type != EmissionType::kShape) return false;
    Mesh *mesh = LibGetMesh(name);
    if (mesh) GeometryBuildConvexHull(&mesh->geometry);
    emitter->emission.shape.mesh = mesh;
    emitter->emission.shape.missing = mesh || !name ? "" : name;
    return true;
}

bool ParticleEmitterSetEmissionSource(ParticleEmitter *emitter, const char *key) {
    if (emitter->emission.type != EmissionType::kSource) return false;
    const ParticleEmitter *source = ListFind(emitter->particlenetwork->particleemitters, key);
    if (source == emitter) source = nullptr;
    emitter->emission.source.particleemitter = source ? source->uid : 0;
    return source;
}

bool ParticleEmitterSetEmissionGoal(ParticleEmitter *emitter, vec3 start, vec3 goal) {
    if (emitter->emission.type != EmissionType::kWire) return false;
    for (int i = 0; i < 3; ++i) {
        Curve *curve = &emitter->emission.wire.axes[i].curve;
        while (curve->keyframes.size() > 2) CurveRemoveKeyframe(curve, &curve->keyframes.back());
        while (curve->keyframes.size() < 2)
            CurveAddKeyframe(curve, 0, InterpolationType::kLerp, HandleType::kSmooth, {}, 0, 0, 0);
        auto set = [](Keyframe *key, float time, float value) {
            key->interpolation_type = InterpolationType::kLerp;
            key->key = {{}, {time, value}, {}};
        };
        set(&curve->keyframes[0], 0, (&start.x)[i]);
        set(&curve->keyframes[1], 1, (&goal.x)[i]);
    }
    return true;
}

bool ParticleEmitterSetEmissionTrack(ParticleEmitter *emitter, Track *track, uint8_t axis) {
    if (emitter->emission.type != EmissionType::kWire || axis > 2) return false;
    emitter->emission.wire.axes[axis].track = track;
    return true;
}
