// The loops that every step makes over all slots. Most of these may be free, or none: both are passed in
// blocks.
#include "objs/particle/tuvo_particles.h"

#include <bit>

static constexpr uint32_t kBlock = 32;

// How many elements of a block aren't 0; -0 is.
static uint32_t count_filled(const float *block) {
    auto *bits = reinterpret_cast<const uint32_t *>(block);
    uint32_t count = 0;
    for (uint32_t i = 0; i < kBlock; ++i) count += (bits[i] << 1) != 0;
    return count;
}

static void add(std::vector<SlotRange> *ranges, uint32_t first, uint32_t end) {
    if (!ranges->empty() && ranges->back().first == end) {
        ranges->back().first = first;
    } else {
        ranges->push_back({first, end});
    }
}

void ParticlesFindSlots(Particles *particles) {
    std::span<const float> lifetime = ParticlesGet<kLifetimeData>(*particles);
    std::vector<SlotRange> *ranges = &particles->slots.ranges;
    ranges->clear();
    for (uint32_t end = uint32_t(lifetime.size()), start; end; end = start) {
        start = (end - 1) / kBlock * kBlock;
        uint32_t filled = end - start == kBlock ? count_filled(&lifetime[start]) : 1;
        if (filled == kBlock) {
            add(ranges, start, end);
        } else if (filled) {
            for (uint32_t slot = end; slot-- > start;) {
                if (lifetime[slot] != 0) add(ranges, slot, slot + 1);
            }
        }
    }
}

void ParticlesFindNewSlots(Particles *particles) {
    std::span<const float> duration = ParticlesGet<kDurationData>(*particles);
    ParticlesFindSlots(particles);
    std::vector<SlotRange> found;
    for (uint32_t slot : particles->slots) {
        if (duration[slot] == 0) add(&found, slot, slot + 1);
    }
    particles->slots.ranges = std::move(found);
}

void ParticlesListLive(Particles *particles) {
    LiveParticle *next = ParticlesGet<kLiveData>(*particles).data(), *first = next;
    for (SlotRange range : particles->slots.ranges) {
        for (uint32_t slot = range.end; slot-- > range.first;) *next++ = {slot, 0};
    }
    particles->active = uint32_t(next - first);
}

bool ParticlesGrowOlder(const Particles &particles, float step) {
    float *duration = ParticlesGet<kDurationData>(particles).data();
    const float *lifetime = ParticlesGet<kLifetimeData>(particles).data();
    uint32_t ended = 0;
    for (SlotRange range : particles.slots.ranges) {
        for (uint32_t slot = range.first; slot < range.end; ++slot) {
            duration[slot] += step;
            ended |= !(duration[slot] < lifetime[slot]);
        }
    }
    return ended;
}

void ParticlesMove(const Particles &particles) {
    float step = particles.step;
    mat4 *places = ParticlesGet<kBasisMatrixData>(particles).data();
    vec3 *velocity = ParticlesGet<kVelocityData>(particles).data();
    const vec3 *force = ParticlesGet<kForceData>(particles).data();
    if (!velocity && !force) return;
    for (SlotRange range : particles.slots.ranges) {
        for (uint32_t slot = range.first; slot < range.end; ++slot) {
            if (velocity && force) velocity[slot] += force[slot] * step;
            vec3 way = (velocity ? velocity : force)[slot] * step;
            vec4 *place = &places[slot].r3;
            place->x += way.x;
            place->y += way.y;
            place->z += way.z;
        }
    }
}
