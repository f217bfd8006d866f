// What happens to an emitter's particles in a frame, phase by phase.
//
// Scripts hear of it between phases, and may change everything then: see ParticlePassBegin.
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_scene.h"
#include "objs/particle/tuvo_modifiersettings.h"
#include "objs/particle/tuvo_particlesystem.h"

#include <algorithm>

void ParticlePlayRaise(const ParticlePlay &play, int event) {
    EventRaise(&play.emitter->handler, event, kThisParticleEmitter, [&] {
        app_event.object = play.object;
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

static bool is_enabled(const ModifierRun &run) {
    return !run.is_off && run.modifier->flags & kModifierEnabled;
}

// The length of the emitter's cycle here, 1 when there is none.
static float get_span(const Particles &particles) {
    for (const ModifierRun &run : particles.runs) {
        if (is_enabled(run) && run.modifier->data.type == ParticleModifierType::kSpan) return run.span;
    }
    return 1;
}

float particlepass_cycle_time(const ParticlePass &pass) {
    float span = get_span(*pass.particles), time = pass.particles->playback_time;
    return span != 0 ? time / span : time;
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

// The arrays that the modifier changes by what they hold. Angles may go on: they repeat.
static uint64_t get_sums(const ParticleModifier &modifier) {
    ParticleModifierType type = modifier.data.type;
    if (type < ParticleModifierType::kInitialLifetime || type >= ParticleModifierType::kTransferVelocity)
        return 0;
    bool is_set = static_cast<const DataModifier *>(modifier.data.settings)->operation == 0;
    return is_set ? 0 : ParticleModifierGetArrays(modifier) & ~ParticleDataBit(kRotationData);
}

// The container's settings and arrays are those that the emitter asks for.
static void follow_emitter(const ParticlePlay &play) {
    const Particles &wanted = play.emitter->particles;
    if (play.particles != &wanted) {
        play.particles->type = wanted.type;
        ParticlesSetEntity(play.particles, wanted.entity); // of which scripts may hear
        if (play.particles->count != wanted.count) ParticlesSetCount(play.particles, wanted.count);
    }
    static constexpr uint64_t kAlways =
        ParticleDataBit(kDurationData) | ParticleDataBit(kLifetimeData) | ParticleDataBit(kBasisMatrixData) |
        ParticleDataBit(kWorldMatrixData) | ParticleDataBit(kLiveData) | ParticleDataBit(kBirthData);
    uint64_t arrays = kAlways;
    if (wanted.type == ParticleType::kMatter) arrays |= ParticleDataBit(kObjectData);
    if (wanted.type == ParticleType::kTrail || play.emitter->emission.type == EmissionType::kMotion)
        arrays |= ParticleDataBit(kMotionData);
    uint64_t sums = 0;
    for (const ParticleModifier *modifier : play.emitter->modifiers) {
        if (!(modifier->flags & kModifierEnabled)) continue;
        arrays |= ParticleModifierGetArrays(*modifier);
        sums |= get_sums(*modifier);
    }
    if (arrays & ParticleDataBit(kForceData)) sums |= ParticleDataBit(kVelocityData);
    play.particles->sums |= sums; // fields have told theirs
    ParticlesSetLayout(play.particles, arrays);
}

bool ParticlePassBegin(ParticlePass *pass, ParticlePhase phase) {
    if (pass->is_over()) return false;
    follow_emitter(*pass);
    follow_modifiers(pass->particles, pass->emitter->modifiers);
    pass->phase = phase;
    pass->time = particlepass_cycle_time(*pass);
    static_cast<ParticleNotes &>(*pass) = {};
    if (phase == kInitialPhase) {
        ParticlesFindNewSlots(pass->particles);
    } else if (phase != kEmissionPhase) { // which looks for free ones
        ParticlesFindSlots(pass->particles);
    }
    return !pass->is_over();
}

uint32_t ParticlePassRun(ParticlePass *pass) {
    uint32_t born = 0;
    for (ModifierRun &run : pass->particles->runs) {
        if (!is_enabled(run)) continue;
        const ParticleModifierKind &kind = *run.modifier->kind;
        if (!(kind.phases & pass->phase) || !kind.run || (kind.needs_source && !pass->source)) continue;
        pass->modifier = run.modifier;
        pass->run = &run;
        born += kind.run(pass);
        // It may have ended some, or made them old.
        static constexpr uint64_t kTimes = ParticleDataBit(kDurationData) | ParticleDataBit(kLifetimeData);
        if (pass->phase == kStepPhase && kind.arrays & kTimes) ParticlesLeaveFreed(pass->particles);
        if (pass->phase == kInitialPhase && kind.arrays & kTimes) ParticlesFindNewSlots(pass->particles);
    }
    return born;
}

// Look-ups don't find what particles carry, and nobody has selected it.
static void mark_spawned(Object *object) {
    object->flags |= kObjectSpawned;
    object->flags &= ~uint32_t(kObjectSelected);
    for (Object *child : object->attachments) mark_spawned(child);
}

// Particles made of matter each carry a copy of the entity. It stays with the slot. Its scripts may do
// anything. An effect in there doesn't throw the entity again, which would never end.
static void add_objects(const ParticlePass &pass) {
    const Particles &particles = *pass.particles;
    const ParticleSystem &system = *ObjectGetData<ParticleSystem>(pass.object);
    if (ParticleSystemGetType(system) == SystemType::kInstance) return; // nobody would take them away
    RefOf<Entity> entity = particles.entity.record;
    std::vector<RefOf<Entity>> origins = system.origins;
    if (std::ranges::count(origins, entity)) return;
    origins.push_back(entity);
    mat4 place = mat4_set_loc(mat4_identity(), mat4_get_loc(pass.matrix));
    for (uint32_t slot : SlotList(particles.slots)) {
        std::span<RefOf<Object>> objects = ParticlesGet<kObjectData>(particles);
        if (slot >= objects.size() || objects[slot]) continue;
        Scene *scene = pass.object->scene;
        uint32_t next = scene->objects.count, errors = lvm->revision;
        Object *object = SceneAddEntity(scene, *entity, place);
        bool is_wanted = !pass.is_over() && entity && particles.entity == entity;
        objects = ParticlesGet<kObjectData>(particles);
        if (!is_wanted || slot >= objects.size()) {
            if (object) SceneRemoveObject(object->scene, object, false);
            return;
        }
        for (; next < scene->objects.count; ++next) {
            auto *effect = ObjectGetData<ParticleSystem>(scene->objects[next]);
            if (effect) effect->origins = origins;
        }
        pass.particles->is_faulty = !object && lvm->revision != errors;
        if (pass.particles->is_faulty) return;
        if (!object) continue;
        mark_spawned(object);
        ParticleHide(object);
        objects[slot] = object;
    }
}

static void begin_new(ParticlePass *pass) {
    ProfilerZone zone("particleemitter_initial_phase");
    if (!ParticlePassBegin(pass, kInitialPhase)) return;
    if (pass->particles->entity && !pass->particles->is_faulty) {
        add_objects(*pass);
        if (!ParticlePassBegin(pass, kInitialPhase)) return;
    }
    SlotList born = pass->particles->slots;
    ParticlePassRun(pass);
    pass->particles->slots = std::move(born);
    if (ParticlesGet<kObjectData>(*pass->particles).empty()) return;
    ParticlesPlace(*pass);
    ParticlesTurn(*pass->particles);
    ParticlesLaunchObjects(*pass);
}

static void report_contacts(const ParticlePass &pass) {
    for (const WorldContact &contact : pass.contacts) {
        if (pass.is_over()) return;
        EventRaise(&pass.emitter->handler, kOnContact, kThisParticleEmitter, [&] {
            app_event.object = pass.object;
            app_event.particleemitter = pass.emitter;
            app_event.particles = pass.particles;
            app_event.contact = contact;
        });
    }
}

static void change_all(ParticlePass *pass) {
    ProfilerZone zone("particleemitter_apply_modifiers");
    if (!ParticlePassBegin(pass, kStepPhase)) return;
    ParticlePassRun(pass);
    if (!pass->is_moved) ParticlesMove(*pass->particles);
    ParticlesFollowBodies(*pass);
    ParticlesCarryObjects(*pass); // nobody may see them
    ParticlesListLive(pass->particles);
    report_contacts(*pass);
}

static bool step_once(ParticlePass *pass) {
    uint32_t born;
    {
        ProfilerZone zone("particleemitter_emission_phase");
        if (!ParticlePassBegin(pass, kEmissionPhase)) return false;
        EmissionBeginStep(pass->emitter->emission, pass->particles);
        born = ParticlePassRun(pass);
    }
    if (born) begin_new(pass);
    change_all(pass);
    return born != 0;
}

static void remove_ended(ParticlePass *pass) {
    ProfilerZone zone("ParticleEmitterPreprocess");
    if (ParticlePassBegin(pass, kRemovalPhase) && ParticlePassRun(pass)) begin_new(pass);
}

// Begins the frame's step, and gives false when no time has passed. It takes as long as the latest one is
// ago. After the start, and after a rest in which the object was hidden or its scene stood still, it takes
// only as long as the frame: all that would have been born before would come at once.
static bool begin_step(const ParticlePlay &play) {
    static constexpr float kLongest = 0.5f; // of these frames, in which a level may have been loaded
    Particles *particles = play.particles;
    const AppStats &stats = app_run.stats;
    double passed = stats.app_time - particles->sync_time;
    if (passed == 0) return false;
    bool is_new = !particles->has_started && particles->sync_time == 0;
    bool has_rested = particles->has_started && stats.frame - particles->sync_frame > 1 && passed > kLongest;
    particles->step =
        is_new || has_rested ? MathMin(stats.delta_time, kLongest) : MathMax(passed, stats.delta_time);
    if (!std::exchange(particles->has_started, true))
        particles->warmstart = EmissionGetWarmstart(play.emitter->emission);
    particles->sync_time = stats.app_time;
    particles->sync_frame = stats.frame;
    particles->playback_time += particles->step;
    return particles->step != 0;
}

static bool is_due(const ParticlePlay &play) {
    if (!AppIsDue(play.emitter->fps, play.particles->update_time)) return false;
    play.particles->update_time = app_run.stats.app_time;
    return true;
}

// A start at which some time has passed already. When frames are so short that it would take too many steps,
// these are longer.
static bool warm_up(ParticlePass *pass) {
    static constexpr int kMostSteps = 3600;
    static constexpr float kMostSeconds = 600;
    Particles *particles = pass->particles;
    bool has_born = false;
    float shortest = MathMin(particles->warmstart, kMostSeconds) / kMostSteps;
    if (particles->step != 0) particles->step = MathMax(particles->step, shortest);
    for (int i = 0; i < kMostSteps && particles->step != 0 && !pass->is_over(); ++i) {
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
    ParticlePass pass = {play};
    play.emitter->latest = pass.particles_ref;
    pass.matrix = play.emitter->local_matrix;
    if (!play.is_local) pass.matrix = mat4_mul(play.object->model_matrix, pass.matrix);
    if (ParticlesAge(play.particles, play.particles->step)) ParticlePlayRaise(play, kOnDestroy);
    remove_ended(&pass);
    if (pass.is_over() || !is_due(play)) return;
    ProfilerZone zone("ParticleEmitterUpdate");
    bool has_born = step_once(&pass);
    has_born |= warm_up(&pass);
    if (has_born) ParticlePlayRaise(play, kOnCreate);
}
