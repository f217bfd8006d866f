#include "objs/particle/tuvo_particlesystem.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_presence.h"

#include <algorithm>

ParticleSystem *ParticleSystemNew(Object *object, int type) {
    ParticleSystem *system = new ParticleSystem{.object = object};
    ParticleSystemSetSystemType(system, SystemType(type));
    return system;
}

// What a system lets go of. It ends when the system has all that it gets instead: scripts hear of the
// objects' end, and may give it something else. They may do so while the network is at work.
struct FormerPlay {
    std::vector<Particles *> containers;
    ParticleNetwork *copy;

    explicit FormerPlay(ParticleSystem *system)
        : containers(std::exchange(system->particles, {})), copy(std::exchange(system->copy, nullptr)) {
        system->boxes.clear();
        system->network = nullptr;
    }
    ~FormerPlay() {
        for (Particles *particles : containers) {
            ParticlesEnd(particles);
            RefRetire(particles);
        }
        if (copy) ParticleNetworkFree(copy);
    }
    FormerPlay(const FormerPlay &) = delete;
    FormerPlay &operator=(const FormerPlay &) = delete;
};

void ParticleSystemFree(ParticleSystem *system) {
    LvmInvalidate(system); // scripts that hear of its objects' end don't find it
    FormerPlay{system};
    RefFree(system);
}

SystemType ParticleSystemGetType(const ParticleSystem &system) {
    return SystemType(system.object->data.subkind);
}

ParticleNetwork *ParticleSystemGetNetwork(const ParticleSystem &system) {
    return system.copy ? system.copy : static_cast<ParticleNetwork *>(system.network);
}

static bool has_matter(const ParticleNetwork &network) {
    return std::ranges::any_of(network.particleemitters, [](const ParticleEmitter *emitter) {
        return emitter->particles.type == ParticleType::kMatter;
    });
}

bool ParticleSystemSetParticleNetwork(ParticleSystem *system, ParticleNetwork *network) {
    ProfilerZone zone("ParticleSystemSetParticleNetwork");
    SystemType type = ParticleSystemGetType(*system);
    bool is_own = network && network == system->copy;
    bool is_idle = network && network->asset && !network->asset->links;
    AssetUse<ParticleNetwork> chosen = system->network; // keeps it while the system lets go of it
    if (!is_own) chosen = network;
    ParticleNetwork *copy =
        network && type == SystemType::kDiscrete ? ParticleNetworkCopy(*network) : nullptr;
    FormerPlay former(system);
    if (network && type == SystemType::kInstance && has_matter(*network)) return false;
    system->network = chosen;
    system->copy = copy;
    if (!network || copy) return true;
    if (type == SystemType::kTemplate) {
        for (size_t i = 0; i < network->particleemitters.count; ++i)
            system->particles.push_back(new Particles);
    }
    system->revision = network->revision;
    network->state = system->state;
    if (is_idle) ++network->stops; // in a level that comes again, it begins from the start
    return true;
}

void ParticleSystemSetSystemType(ParticleSystem *system, SystemType type) {
    AssetUse<ParticleNetwork> network = system->network;
    FormerPlay former(system);
    bool is_known = type == SystemType::kTemplate || type == SystemType::kDiscrete;
    system->object->data.subkind = int32_t(is_known ? type : SystemType::kInstance);
    if (network) {
        ParticleSystemSetParticleNetwork(system, network);
    } else {
        system->network = network; // it may be missing
    }
}

// All systems that play the network's own containers have one state.
static bool shares_state(const ParticleSystem &system) {
    return system.network && ParticleSystemGetType(system) == SystemType::kInstance;
}

int32_t ParticleSystemGetState(const ParticleSystem &system) {
    return shares_state(system) ? system.network->state : system.state;
}

static void change_state(ParticleSystem *system, RunState state, int event) {
    if (ParticleSystemGetState(*system) == state) return;
    system->state = state;
    if (shares_state(*system)) system->network->state = state;
    if (state == kStop) ++(shares_state(*system) ? system->network->stops : system->stops);
    ObjectRaise(system->object, event);
}

void ParticleSystemPlay(ParticleSystem *system) {
    change_state(system, kPlay, ParticleSystemGetState(*system) == kPause ? kOnResume : kOnPlay);
}

void ParticleSystemPause(ParticleSystem *system) { change_state(system, kPause, kOnPause); }

void ParticleSystemStop(ParticleSystem *system) { change_state(system, kStop, kOnStop); }

ParticlePlay ParticleSystemGetPlay(const ParticleSystem &system, size_t index) {
    const List<ParticleEmitter> &emitters = ParticleSystemGetNetwork(system)->particleemitters;
    SystemType type = ParticleSystemGetType(system);
    auto container = [&](size_t i) -> Particles * {
        if (type != SystemType::kTemplate) return &emitters[i]->particles;
        return i < system.particles.size() ? system.particles[i] : nullptr;
    };
    ParticleEmitter *emitter = emitters[index];
    auto is_local = [&](const ParticleEmitter &of) {
        return type == SystemType::kInstance || of.flags & kEmitterLocalize;
    };
    ParticlePlay play = {emitter, container(index), nullptr, system.object, is_local(*emitter)};
    if (emitter->emission.type != EmissionType::kSource) return play;
    for (size_t i = 0; i < emitters.count; ++i) {
        if (emitters[i]->uid != emitter->emission.source.particleemitter) continue;
        play.source = container(i);
        const mat4 &object = system.object->model_matrix;
        mat4 way = play.is_local ? mat4_inverse(object) : object;
        if (is_local(*emitters[i]) != play.is_local && mat4_is_finite(way)) play.from_source = way;
    }
    return play;
}

// Stopped and played again in one frame, an effect begins from the start.
static void update_emitter(const ParticleSystem &system, const ParticlePlay &play) {
    int32_t state = play.emitter->state == kStop ? kStop : ParticleSystemGetState(system);
    uint32_t stops = play.emitter->stops + (shares_state(system) ? system.network->stops : system.stops);
    bool was_stopped = std::exchange(play.particles->stops, stops) != stops;
    if (play.particles->has_started && (was_stopped || state == kStop)) {
        ParticlesClear(play.particles);
        play.particles->has_played = true;
    }
    if (state == kStop) return;
    if (state == kPlay) {
        ParticleEmitterUpdate(play);
    } else {
        play.particles->sync_time = app_run.stats.app_time; // no time gathers
    }
    ParticlesShowObjects(play, play.emitter->flags & kEmitterVisible);
}

// How far beams and objects reach from the places of their particles, in the world.
static std::pair<vec3, vec3> find_reach(const Particles &particles) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(particles);
    bool has_beams = !ParticlesGet<kMotionData>(particles).empty();
    vec3 low, high;
    auto take = [&](vec3 center, vec3 size) {
        low = VecMin(low, center - size);
        high = VecMax(high, center + size);
    };
    if (!has_beams && objects.empty()) return {low, high};
    for (const LiveParticle &live : ParticlesGetLive(particles)) {
        vec3 beam = has_beams ? ParticlesGetBeam(particles, live.slot) : vec3();
        take({}, VecMax(beam, -beam));
        const Object *object = objects.empty() ? nullptr : objects[live.slot];
        if (!object) continue;
        // Its bounds are those of its latest update, when it may have been elsewhere.
        bool is_known = object->box.space != ObjectBox::kUnknown;
        take(is_known ? object->bounds.center - mat4_get_loc(object->box.matrix) : vec3(),
             object->bounds.size);
    }
    return {low, high};
}

static LocalBounds find_box(const ParticlePlay &play) {
    const Particles &particles = *play.particles;
    LocalBounds box =
        particles.active ? ParticlesGetBounds(particles) : EmissionGetBounds(play.emitter->emission);
    if (!particles.active || play.is_local) {
        const mat4 &object = play.object->model_matrix;
        Bounds world;
        BoundsTransform(&world, box,
                        particles.active ? object : mat4_mul(object, play.emitter->local_matrix));
        BoundsSetExtent(&box, world.min, world.max);
    }
    auto [low, high] = find_reach(particles);
    BoundsSetExtent(&box, box.min + low, box.max + high);
    return box;
}

static bool has_finished(const ParticlePlay &play) {
    return !play.particles->active && ParticleEmitterHasFinished(*play.emitter, *play.particles);
}

uint32_t ParticleSystemGetActiveParticleCount(const ParticleSystem *system) {
    const ParticleNetwork *network = ParticleSystemGetNetwork(*system);
    uint32_t count = 0;
    for (size_t i = 0; network && i < network->particleemitters.count; ++i) {
        const Particles *particles = ParticleSystemGetPlay(*system, i).particles;
        if (particles) count += particles->active;
    }
    return count;
}

uint32_t ParticleSystemUpdate(ParticleSystem *system) {
    ParticleNetwork *network = ParticleSystemGetNetwork(*system);
    if (!network || ObjectGetPresence(*system->object) == Presence::kLoading) return 0;
    if (SceneTextRuns(*system->object->scene)) return 0; // maybe of its own stones, whose scripts update it
    ProfilerZone zone("ParticleSystemUpdate");
    RefHold hold;
    if (!system->copy && system->revision != network->revision) {
        ParticleSystemSetParticleNetwork(system, network);
        network = system->network;
        if (!network) return 0;
    }

    // Scripts may change the list, the network and the system meanwhile.
    system->boxes.resize(network->particleemitters.count);
    bool plays = !network->particleemitters.count;
    bool has_ended = true; // an emitter that hasn't played yet may do so later
    for (size_t i = 0; i < network->particleemitters.count; ++i) {
        ParticlePlay play = ParticleSystemGetPlay(*system, i);
        if (!play.particles) break;
        RefOf<ParticleEmitter> emitter = play.emitter;
        update_emitter(*system, play);
        if (system->object->freed || ParticleSystemGetNetwork(*system) != network) return 0;
        if (!emitter || i >= system->boxes.size()) continue;
        system->boxes[i] = find_box(play);
        emitter->min = system->boxes[i].min;
        emitter->max = system->boxes[i].max;
        if (emitter->state == kStop && play.particles->has_played) continue;
        plays = true;
        has_ended &= emitter->state != kStop && has_finished(play);
    }
    if (plays && has_ended && system->auto_delete && AppIsRunning()) {
        SceneRemoveObject(system->object->scene, system->object, true);
        return 0;
    }
    return ParticleSystemGetActiveParticleCount(system);
}

void ParticleSystemUpdateBounds(ParticleSystem *system, Object *object) {
    uint32_t count = ParticleSystemUpdate(system);
    if (object->freed) return;
    if (!count) return ObjectSetScaleBox(object);
    ProfilerZone zone("ParticleSystemUpdateBounds");
    const List<ParticleEmitter> &emitters = ParticleSystemGetNetwork(*system)->particleemitters;
    std::vector<vec3> corners;
    for (size_t i = 0; i < std::min<size_t>(emitters.count, system->boxes.size()); ++i) {
        if (!(emitters[i]->flags & kEmitterVisible)) continue;
        corners.push_back(system->boxes[i].min);
        corners.push_back(system->boxes[i].max);
    }
    if (corners.empty()) corners = {{-1, -1, -1}, {1, 1, 1}};
    LocalBounds all;
    BoundsSetAround(&all, corners, [](vec3 corner) { return corner; });
    ObjectSetPlacedBox(object, all, mat4_identity());
}

void ParticleSystemRewind(ParticleSystem *system) {
    const ParticleNetwork *network = ParticleSystemGetNetwork(*system);
    for (size_t i = network ? network->particleemitters.count : 0; i-- > 0;) {
        ParticlePlay play = ParticleSystemGetPlay(*system, i);
        if (play.particles) ParticlesClear(play.particles);
    }
}

size_t ParticleSystemCountBoxes(const ParticleSystem *system, int) { return system->boxes.size(); }

std::optional<LocalBounds> ParticleSystemGetBox(const ParticleSystem *system, size_t emitter) {
    const ParticleNetwork *network = ParticleSystemGetNetwork(*system);
    bool is_shown = network && emitter < network->particleemitters.count &&
                    network->particleemitters[emitter]->flags & kEmitterVisible;
    if (!is_shown) return {};
    return system->boxes[emitter];
}

int ParticleSystemCountLODs(const ParticleSystem *) { return 1; }

int ParticleSystemSelectLOD(const ParticleSystem *system, const Camera &) {
    bool shows = ParticleSystemGetState(*system) != kStop && ParticleSystemGetActiveParticleCount(system);
    return shows ? 0 : -1;
}

// Visits what each emitter fills here, while the network stays.
template <class Visit> static void each_play(const ParticleSystem &system, Visit visit) {
    const ParticleNetwork *network = ParticleSystemGetNetwork(system);
    if (!network) return;
    for (size_t i = 0; ParticleSystemGetNetwork(system) == network && i < network->particleemitters.count;
         ++i) {
        ParticlePlay play = ParticleSystemGetPlay(system, i);
        if (play.particles && play.particles->active) visit(play, i);
    }
}

void ParticleSystemHide(ParticleSystem *system) {
    each_play(*system, [](const ParticlePlay &play, size_t) { ParticlesShowObjects(play, false); });
}

void ParticleSystemPrepareDraw(ParticleSystem *system, const Camera &camera) {
    each_play(*system, [&](const ParticlePlay &play, size_t) {
        ParticleEmitterPrepareDraw(play, camera);
        ParticlePlayRaise(play, kOnUpdate);
    });
}

void ParticleSystemDraw(ParticleSystem *system, const DrawCall &call) {
    uint32_t key = uint32_t(call.layer.cap);
    gfx->model_matrix = system->object->model_matrix;
    each_play(*system, [&](const ParticlePlay &play, size_t emitter) {
        const MaterialSlot *slot = MaterialSlotsFind(system->material_slots, 0, key);
        Material *material = slot ? MaterialSlotGet(*slot, emitter) : nullptr;
        if (material) ParticleEmitterDraw(play, material, call.view);
    });
}

static constexpr size_t kMostSlots = UINT16_MAX;

bool ParticleSystemSetMaterial(ParticleSystem *system, uint32_t key, uint8_t emitter, Material *material) {
    const ParticleNetwork *network = ParticleSystemGetNetwork(*system);
    size_t count = network ? network->particleemitters.count : 0;
    if (system->network.missing) count = size_t(emitter) + 1; // nobody knows
    return emitter < count &&
           MaterialSlotsSet(&system->material_slots, 0, key, emitter, material, count, kMostSlots);
}

bool ParticleSystemCopyMaterials(ParticleSystem *system, uint32_t from, uint32_t to) {
    return MaterialSlotsCopy(&system->material_slots, 0, from, to, kMostSlots);
}

void ParticleSystemWriteLua(const ParticleSystem *system, LuaText *text) {
    LuaTextMembers(text, "psy",
                   {{"auto_delete", system->auto_delete}, {"state", ParticleSystemGetState(*system)}});
    uint32_t uid = system->network.uid();
    if (!uid) return;
    LuaTextPrint(text, "psy:SetParticleNetwork(Lib:GetParticleNetwork(%u))\n", uid);
    for (const MaterialSlot &slot : system->material_slots) {
        for (size_t i = 0; i < slot.materials.size(); ++i) {
            uint32_t material = slot.materials[i].uid();
            if (material)
                LuaTextPrint(text, "psy:SetMaterial(%d,%d,Lib:GetMaterial(%u))\n", int32_t(slot.key), i,
                             material);
        }
    }
}
