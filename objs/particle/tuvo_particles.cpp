#include "objs/particle/tuvo_particles.h"

#include "objs/base/tuvo_log.h"
#include "objs/gfx/tuvo_gfxstate.h"
#include "objs/object/tuvo_scene.h"
#include "objs/particle/tuvo_particlemodifier.h"
#include "objs/physics/tuvo_world.h"

#include <algorithm>

static constexpr auto kStrides = []<int... Type>(std::integer_sequence<int, Type...>) {
    return std::array<uint32_t, sizeof...(Type)>{uint32_t(sizeof(typename ParticleDatum<Type>::type))...};
}
(std::make_integer_sequence<int, kParticleDataCount>());

uint32_t ParticleDataStride(int type) { return kStrides[size_t(type)]; }

// Scripts hear of each, and may change the array.
static void remove_objects(Particles *particles) {
    for (uint32_t i = 0; particles->arrays[kObjectData] && i < particles->allocated_count; ++i) {
        auto *objects = reinterpret_cast<RefOf<Object> *>(particles->arrays[kObjectData]);
        Object *object = std::exchange(objects[i], {});
        if (object) SceneRemoveObject(object->scene, object, false);
    }
}

static void free_array(Particles *particles, int type) {
    if (type == kObjectData) remove_objects(particles);
    uint8_t *array = std::exchange(particles->arrays[type], nullptr);
    if (!array) return;
    LvmInvalidatePointer(array, size_t(particles->allocated_count) * kStrides[size_t(type)]);
    free(array);
    std::erase(particles->kinds, uint8_t(type));
    particles->layout &= ~ParticleDataBit(type);
}

static bool add_array(Particles *particles, int type) {
    // An element more: no slots are a length, too.
    void *array = calloc(size_t(particles->allocated_count) + 1, kStrides[size_t(type)]);
    if (!array) return false;
    particles->arrays[type] = static_cast<uint8_t *>(array);
    particles->kinds.push_back(uint8_t(type));
    particles->layout |= ParticleDataBit(type);
    return true;
}

static void free_all(Particles *particles) {
    while (!particles->kinds.empty()) free_array(particles, particles->kinds.back());
    particles->allocated_count = 0;
    particles->active = 0;
}

void ParticlesFreeBuffers(Particles *particles) {
    if (uint32_t array = std::exchange(particles->vertex_array, 0)) GfxDeleteVertexArrays(1, &array);
    if (uint32_t buffer = std::exchange(particles->vertex_buffer, 0)) GfxDeleteBuffers(1, &buffer);
}

Particles::~Particles() {
    free_all(this);
    ParticlesFreeBuffers(this);
}

ParticleFloats ParticlesGetFloats(const Particles &particles, int type) {
    // Whole numbers and references are nobody's operand.
    if (type <= kSelfData || type > kWorldMatrixData || !particles.arrays[type]) return {};
    return {reinterpret_cast<float *>(particles.arrays[type]),
            kStrides[size_t(type)] / uint32_t(sizeof(float))};
}

const ModifierRun *ParticlesFindRun(const Particles &particles, const ParticleModifier &modifier) {
    for (const ModifierRun &run : particles.runs) {
        if (run.modifier == &modifier) return &run;
    }
    return nullptr;
}

// All arrays or none: the old ones stay until there are new ones of every kind.
static bool grow(Particles *particles, uint32_t count) {
    std::vector<uint8_t *> grown;
    for (uint8_t type : particles->kinds) {
        auto *array = static_cast<uint8_t *>(calloc(size_t(count) + 1, kStrides[type]));
        if (!array) {
            for (uint8_t *other : grown) free(other);
            return false;
        }
        grown.push_back(array);
    }
    for (size_t i = 0; i < grown.size(); ++i) {
        uint8_t **array = &particles->arrays[particles->kinds[i]];
        size_t size = size_t(particles->allocated_count) * kStrides[particles->kinds[i]];
        memcpy(grown[i], *array, size);
        RefMove(*array, size, grown[i]);
        free(std::exchange(*array, grown[i]));
    }
    particles->allocated_count = count;
    return true;
}

static void hide(const Particles &particles, uint32_t slot) {
    std::span<RefOf<Object>> objects = ParticlesGet<kObjectData>(particles);
    Object *object = objects.empty() ? nullptr : objects[slot];
    if (object) ParticleHide(object);
}

bool ParticlesSetCount(Particles *particles, uint32_t count) {
    if (count && count == particles->refused_count) return false;
    if (count > particles->allocated_count && !particles->kinds.empty() && !grow(particles, count)) {
        particles->refused_count = count;
        LogPrint("There is no memory for %u particles: the emitter keeps room for %u.\n", count,
                 particles->count);
        return false;
    }
    for (uint32_t slot = count; slot < particles->count; ++slot) hide(*particles, slot);
    particles->count = count;
    if (particles->kinds.empty()) return true;
    ParticlesFindSlots(particles);
    ParticlesListLive(particles);
    return true;
}

void ParticlesSetLayout(Particles *particles, uint64_t mask) {
    if (mask == particles->layout) return;
    if (particles->kinds.empty()) particles->allocated_count = particles->count;
    for (int type = kParticleDataCount; type-- > 0;) {
        if (!(mask & ParticleDataBit(type))) free_array(particles, type);
    }
    for (int type = 0; type < kParticleDataCount; ++type) {
        if (!(mask & ParticleDataBit(type)) || particles->arrays[type] || add_array(particles, type))
            continue;
        LogPrint("There is no memory for %u particles: none are born.\n", particles->count);
        free_all(particles);
        particles->refused_count = std::exchange(particles->count, 0);
        return ParticlesSetLayout(particles, mask);
    }
}

void ParticleHide(Object *object) {
    if (!(object->flags & kObjectWaiting)) {
        object->flags |= object->flags & kObjectVisible ? kObjectWaiting | kObjectWasSeen : kObjectWaiting;
        object->flags &= ~uint32_t(kObjectVisible);
        if (object->physicobject && app_world) WorldRemovePhysicObject(app_world, object->physicobject);
    }
    for (Object *child : object->attachments) ParticleHide(child);
}

void ParticleShow(Object *object) {
    if (object->flags & kObjectWaiting) {
        if (object->flags & kObjectWasSeen) object->flags |= kObjectVisible;
        object->flags &= ~uint32_t(kObjectWaiting | kObjectWasSeen);
        if (object->physicobject && app_world) WorldAddPhysicObject(app_world, object->physicobject);
    }
    for (Object *child : object->attachments) ParticleShow(child);
}

void ParticlesSetEntity(Particles *particles, Entity *entity) {
    if (entity != particles->entity) {
        remove_objects(particles);
        particles->is_faulty = false;
    }
    particles->entity = entity;
}

void ParticlesLeaveFreed(Particles *particles) {
    std::span<const float> lifetime = ParticlesGet<kLifetimeData>(*particles);
    for (uint32_t slot : particles->slots) {
        if (lifetime[slot] == 0) hide(*particles, slot);
    }
    ParticlesFindSlots(particles);
}

uint32_t ParticlesAge(Particles *particles, float step) {
    ParticlesFindSlots(particles);
    if (!ParticlesGrowOlder(*particles, step)) return 0;
    std::span<const float> duration = ParticlesGet<kDurationData>(*particles);
    std::span<float> lifetime = ParticlesGet<kLifetimeData>(*particles);
    uint32_t ended = 0;
    for (uint32_t slot : particles->slots) {
        if (duration[slot] < lifetime[slot]) continue;
        lifetime[slot] = 0;
        hide(*particles, slot);
        ++ended;
    }
    ParticlesFindSlots(particles);
    ParticlesListLive(particles);
    return ended;
}

void ParticlesHideObjects(const Particles &particles) {
    for (uint32_t slot = 0; slot < ParticlesGet<kObjectData>(particles).size(); ++slot) hide(particles, slot);
}

LocalBounds ParticlesGetBounds(const Particles &particles) {
    std::span<const mat4> places = ParticlesGet<kBasisMatrixData>(particles);
    std::span<const vec2> sizes = ParticlesGet<kSizeData>(particles);
    std::span<const vec3> scales = ParticlesGet<kScaleData>(particles);
    std::span<const vec3> offsets = ParticlesGet<kOffsetData>(particles);
    bool has_objects = !ParticlesGet<kObjectData>(particles).empty(); // which have bounds of their own
    vec3 min = {1e9f, 1e9f, 1e9f}, max = -min;
    for (const LiveParticle &live : ParticlesGetLive(particles)) {
        uint32_t slot = live.slot;
        vec3 place = mat4_get_loc(places[slot]);
        if (!offsets.empty()) place += offsets[slot];
        float side = has_objects ? 0 : sizes.empty() ? 0.5f : VecHigh(sizes[slot]);
        vec3 half = vec3{side, side, side} * (scales.empty() ? vec3{1, 1, 1} : scales[slot]);
        min = VecMin(min, place - half);
        max = VecMax(max, place + half);
    }
    LocalBounds bounds;
    BoundsSetExtent(&bounds, min, max);
    return bounds;
}

vec3 ParticlesGetBeam(const Particles &particles, uint32_t slot) {
    std::span<const vec3> scales = ParticlesGet<kScaleData>(particles);
    return ParticlesGet<kMotionData>(particles)[slot] * (scales.empty() ? 1 : scales[slot].x);
}

void ParticlesClear(Particles *particles) {
    ParticlesHideObjects(*particles);
    for (uint8_t type : particles->kinds) {
        if (type == kObjectData) continue;
        memset(particles->arrays[type], 0, size_t(particles->allocated_count) * kStrides[type]);
    }
    particles->active = 0;
    particles->step = particles->sync_time = particles->playback_time = particles->emission_angle = 0;
    particles->emission_point = 0;
    particles->has_started = particles->is_faulty = false;
    particles->update_time = kNoTime;
    particles->runs.clear();
}

void ParticlesForget(const Particles &particles, uint32_t slot) {
    for (uint8_t type : particles.kinds) {
        if (particles.sums & ParticleDataBit(type))
            memset(particles.arrays[type] + size_t(slot) * kStrides[type], 0, kStrides[type]);
    }
}

void ParticlesEnd(Particles *particles) {
    remove_objects(particles);
    LvmInvalidate(particles);
    for (uint8_t type : particles->kinds)
        LvmInvalidatePointer(particles->arrays[type], size_t(particles->allocated_count) * kStrides[type]);
}
