// What happens to an emitter's particles in a frame, phase by phase.
//
// Scripts that hear of it may change the network. What they remove is left alone from then on; what they add
// counts from the next step.
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/base/tuvo_scope.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_scene.h"
#include "objs/particle/tuvo_particlesystem.h"

#include <algorithm>

void ParticlePlayRaise(const ParticlePlay &play, int event) {
    EventRaise(&play.emitter->handler, event, kThisParticleEmitter, [&] {
        app_event.particleemitter = play.emitter;
        app_event.particles = play.particles;
    });
}

// Keeps what each modifier has come to, whatever happened to their list.
static void follow_modifiers(Particles *particles, const List<ParticleModifier> &modifiers) {
    std::vector<ModifierRun> &runs = particles->runs;
    for (size_t i = 0; i < modifiers.count; ++i) {
        ParticleModifier *modifier = modifiers[i];
        if (i < runs.size() && runs[i].modifier == modifier) continue;
        auto place = runs.begin() + ptrdiff_t(std::min(i, runs.size()));
        auto known =
            std::find_if(place, runs.end(), [&](const ModifierRun &run) { return run.modifier == modifier; });
        if (known != runs.end()) {
            std::rotate(place, known, known + 1);
        } else {
            runs.insert(place, {.modifier = modifier});
        }
    }
    runs.resize(modifiers.count);
}

static bool is_enabled(const ParticleEmitter &emitter, const Particles &particles, const ModifierRun &run) {
    if (!run.modifier || !(run.modifier->flags & kModifierEnabled)) return false;
    return !run.is_off || &particles == &emitter.particles; // whose modifiers themselves are switched
}

// The length of the emitter's cycle here, 1 when there is none.
static float get_span(const ParticleEmitter &emitter, const Particles &particles) {
    for (const ModifierRun &run : particles.runs) {
        if (is_enabled(emitter, particles, run) && run.modifier->data.type == ParticleModifierType::kSpan)
            return run.span;
    }
    return 1;
}

float particlepass_cycle_time(const ParticlePass &pass) {
    float span = get_span(*pass.emitter, *pass.particles), time = pass.particles->playback_time;
    return span != 0 ? time / span : time;
}

void ParticlePassSwitchOff(ParticlePass *pass, ModifierRun *run) {
    run->is_off = true;
    if (pass->particles == &pass->emitter->particles) run->modifier->flags &= ~uint32_t(kModifierEnabled);
}

uint32_t ParticlePassEmit(ParticlePass *pass, int32_t count, const NumberDistribution &lifetime) {
    std::span<float> lifetimes = ParticlesGet<kLifetimeData>(*pass->particles);
    std::span<float> durations = ParticlesGet<kDurationData>(*pass->particles);
    int32_t born = 0;
    for (uint32_t slot = 0; slot < lifetimes.size() && born < count; ++slot) {
        if (lifetimes[slot] != 0) continue;
        if (!ParticleEmitterEmit(pass, slot)) break;
        durations[slot] = 0;
        lifetimes[slot] = ParticlePassEvaluate(*pass, lifetime);
        ++born;
    }
    return uint32_t(born);
}

uint32_t ParticlePassRun(ParticlePass *pass, ParticlePhase phase) {
    pass->phase = phase;
    static_cast<ParticleNotes &>(*pass) = {};
    uint32_t born = 0;
    for (size_t i = 0; i < pass->particles->runs.size(); ++i) {
        ModifierRun *run = &pass->particles->runs[i];
        if (!is_enabled(*pass->emitter, *pass->particles, *run)) continue;
        const ParticleModifierKind &kind = *run->modifier->kind;
        if (!(kind.phases & phase) || !kind.run || (kind.needs_source && !pass->source)) continue;
        if (!ParticlesHas(*pass->particles, ParticleModifierGetArrays(*run->modifier))) continue;
        pass->modifier = run->modifier;
        pass->run = run;
        born += kind.run(pass);
        // It may have ended some, or made them old.
        static constexpr uint64_t kTimes = ParticleDataBit(kDurationData) | ParticleDataBit(kLifetimeData);
        if (phase == kStepPhase && kind.arrays & kTimes) ParticlesLeaveFreed(pass->particles);
        if (phase == kInitialPhase && kind.arrays & kTimes) ParticlesFindNewSlots(pass->particles);
    }
    return born;
}

// Particles made of matter each carry a copy of the entity. It stays with the slot. Its scripts may do
// anything.
static void add_objects(const ParticlePass &pass) {
    const ParticleSystem *system = ObjectGetData<ParticleSystem>(pass.object);
    if (!system || std::ranges::count(system->origins, pass.particles->entity.record)) return;
    ParticleOrigins origins = system->origins;
    origins.push_back(pass.particles->entity.record);
    Holding made_now(&particle_origins, origins);
    mat4 place = mat4_set_loc(mat4_identity(), mat4_get_loc(pass.matrix));
    for (uint32_t slot : SlotList(pass.particles->slots)) {
        const Entity *entity = pass.particles->entity;
        std::span<RefOf<Object>> objects = ParticlesGet<kObjectData>(*pass.particles);
        Scene *scene = pass.object->scene;
        if (!scene || !entity || slot >= objects.size() || objects[slot]) continue;
        Object *object = SceneAddEntity(scene, *entity, place);
        if (!object) continue;
        object->flags |= kObjectSpawned;
        ParticleHide(object);
        objects = ParticlesGet<kObjectData>(*pass.particles);
        if (slot < objects.size()) objects[slot] = object;
    }
}

static void launch_objects(const ParticlePass &pass) {
    if (ParticlesGet<kObjectData>(*pass.particles).empty()) return;
    ParticlesPlace(pass);
    ParticlesTurn(*pass.particles);
    ParticlesLaunchObjects(pass);
}

static void begin_new(ParticlePass *pass) {
    ProfilerZone zone("particleemitter_initial_phase");
    ParticlesFindNewSlots(pass->particles);
    if (pass->particles->entity) add_objects(*pass);
    pass->time = particlepass_cycle_time(*pass);
    SlotList born = pass->particles->slots;
    ParticlePassRun(pass, kInitialPhase);
    pass->particles->slots = std::move(born);
    launch_objects(*pass);
}

static void change_all(ParticlePass *pass) {
    ProfilerZone zone("particleemitter_apply_modifiers");
    ParticlesFindSlots(pass->particles);
    pass->time = particlepass_cycle_time(*pass);
    ParticlePassRun(pass, kStepPhase);
    if (!pass->is_moved) ParticlesMove(*pass->particles);
    ParticlesFollowBodies(*pass);
    ParticlesListLive(pass->particles);
}

static bool step_once(ParticlePass *pass) {
    uint32_t born;
    {
        ProfilerZone zone("particleemitter_emission_phase");
        EmissionBeginStep(&pass->emitter->emission, pass->particles->step);
        born = ParticlePassRun(pass, kEmissionPhase);
    }
    if (born) begin_new(pass);
    change_all(pass);
    return born != 0;
}

static bool remove_ended(ParticlePass *pass) {
    ProfilerZone zone("ParticleEmitterPreprocess");
    ParticlesFindSlots(pass->particles);
    uint32_t born = ParticlePassRun(pass, kRemovalPhase);
    if (born) begin_new(pass);
    return born != 0;
}

// The container's settings and arrays are those that the emitter asks for now.
static void follow_emitter(const ParticlePlay &play) {
    const Particles &wanted = play.emitter->particles;
    if (play.particles != &wanted) {
        play.particles->type = wanted.type;
        ParticlesSetEntity(play.particles, wanted.entity);
        if (play.particles->count != wanted.count) ParticlesSetCount(play.particles, wanted.count);
    }
    static constexpr uint64_t kAlways =
        ParticleDataBit(kDurationData) | ParticleDataBit(kLifetimeData) | ParticleDataBit(kBasisMatrixData) |
        ParticleDataBit(kWorldMatrixData) | ParticleDataBit(kLiveData) | ParticleDataBit(kBirthData);
    uint64_t arrays = kAlways;
    if (wanted.type == ParticleType::kMatter) arrays |= ParticleDataBit(kObjectData);
    if (wanted.type == ParticleType::kTrail || play.emitter->emission.type == EmissionType::kMotion)
        arrays |= ParticleDataBit(kMotionData);
    for (const ParticleModifier *modifier : play.emitter->modifiers) {
        if (modifier->flags & kModifierEnabled) arrays |= ParticleModifierGetArrays(*modifier);
    }
    ParticlesSetLayout(play.particles, arrays);
}

// Begins the frame's step, and gives false when no time has passed. The first one has no past; a frame in
// which a level was loaded may have taken long.
static bool begin_step(const ParticlePlay &play) {
    static constexpr float kLongestFirst = 0.5f;
    Particles *particles = play.particles;
    const AppStats &stats = app_run.stats;
    if (particles->sync_time == stats.app_time) return false;
    bool has_past = particles->has_started || particles->sync_time != 0;
    particles->step = has_past ? MathMax(stats.app_time - particles->sync_time, stats.delta_time)
                               : MathMin(stats.delta_time, kLongestFirst);
    if (!std::exchange(particles->has_started, true))
        particles->warmstart = EmissionGetWarmstart(play.emitter->emission);
    particles->sync_time = stats.app_time;
    particles->playback_time += particles->step;
    return particles->step != 0;
}

static bool is_due(const ParticlePlay &play) {
    if (!AppIsDue(play.emitter->fps, play.particles->update_time)) return false;
    play.particles->update_time = app_run.stats.app_time;
    return true;
}

// A start at which some time has passed already.
static bool warm_up(ParticlePass *pass) {
    static constexpr int kMostSteps = 3600;
    Particles *particles = pass->particles;
    bool has_born = false;
    for (int i = 0; i < kMostSteps && particles->step != 0; ++i) {
        particles->warmstart -= particles->step;
        if (!(particles->warmstart > 0)) break;
        particles->playback_time += particles->step;
        ParticlesAge(particles, particles->step);
        has_born |= step_once(pass);
    }
    if (particles->step != 0) particles->warmstart = 0;
    return has_born;
}

void ParticleEmitterUpdate(const ParticlePlay &play) {
    if (!begin_step(play)) return;
    follow_emitter(play);
    follow_modifiers(play.particles, play.emitter->modifiers);
    if (ParticlesAge(play.particles, play.particles->step)) ParticlePlayRaise(play, kOnDestroy);
    if (play.emitter->freed) return;

    const mat4 &local = play.emitter->local_matrix;
    ParticlePass pass = {play};
    pass.matrix = play.is_local ? local : mat4_mul(play.object->model_matrix, local);
    remove_ended(&pass);
    if (!is_due(play)) return;
    ProfilerZone zone("ParticleEmitterUpdate");
    bool has_born = step_once(&pass);
    has_born |= warm_up(&pass);
    if (has_born) ParticlePlayRaise(play, kOnCreate);
}
