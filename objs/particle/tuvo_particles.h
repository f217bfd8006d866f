// The particles of one emitter, as one system plays it: an array for every kind of datum, with an element for
// each slot. A slot whose lifetime is 0 is free; particles never move to another one.
//
// Which arrays there are follows from the emitter's settings. Whoever works on particles asks for arrays by
// their kind and gets a span, which is empty for an array that there isn't:
//
//     std::span<vec3> velocity = ParticlesGet<kVelocityData>(particles);
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/base/tuvo_run.h"
#include "objs/math/tuvo_bounds.h"

#include <span>
#include <vector>

struct Object;
struct ParticleEmitter;
struct ParticleModifier;

enum class ParticleType : int32_t {
    kSprite, // without kAtlas, its TEXCOORD0 goes from 0, -1 to 1, 0
    kPointSprite,
    kTrail,
    kMatter,
};

// The order is that of saved modifiers, which name their source by the number.
enum ParticleDataType : int32_t {
    kSelfData, // none
    kDurationData,
    kLifetimeData,
    kSizeData,
    kRotationData,
    kScaleData,
    kColor0Data,
    kAlpha0Data = kColor0Data + 4, // there are four layers of these
    kVelocityData = kAlpha0Data + 4,
    kForceData,
    kAngleData,
    kOffsetData,
    kUser0Data,
    kTexCoord0Data = kUser0Data + 4,
    kBasisMatrixData = kTexCoord0Data + 4,
    kWorldMatrixData,
    // Scripts don't see the rest.
    kLiveData,
    kObjectData,
    kBirthData,
    kMotionData, // of beams: from the middle, where the particle is, to the emitter
    kParticleDataCount
};
inline constexpr int kParticleLayers = 4;

constexpr uint64_t ParticleDataBit(int type) { return uint64_t(1) << type; }

// Where a particle comes from. The source is a particle of another emitter.
struct ParticleBirth {
    uint32_t serial = 0; // among all that its emitter bore
    uint32_t source_slot = ~0u, source_serial = ~0u;
};

// What is alive, the highest slot first until a draw sorts it.
struct LiveParticle {
    uint32_t slot;
    float distance; // from the camera, when it was sorted
};

// The elements of each kind of array; void for those that are accessed as a Ref.
template <int Type> struct ParticleDatum { using type = vec3; };
template <> struct ParticleDatum<kDurationData> { using type = float; };
template <> struct ParticleDatum<kLifetimeData> { using type = float; };
template <> struct ParticleDatum<kSizeData> { using type = vec2; };
template <int Type>
requires(Type >= kAlpha0Data && Type < kAlpha0Data + kParticleLayers) struct ParticleDatum<Type> {
    using type = float;
};
template <int Type>
requires(Type >= kTexCoord0Data && Type < kTexCoord0Data + kParticleLayers) struct ParticleDatum<Type> {
    using type = rect4;
};
template <> struct ParticleDatum<kBasisMatrixData> { using type = mat4; };
template <> struct ParticleDatum<kWorldMatrixData> { using type = mat4; };
template <> struct ParticleDatum<kLiveData> { using type = LiveParticle; };
template <> struct ParticleDatum<kObjectData> { using type = RefOf<Object>; };
template <> struct ParticleDatum<kBirthData> { using type = ParticleBirth; };

uint32_t ParticleDataStride(int type); // bytes of an element

// What a modifier has come to in this container: several systems may play one emitter.
struct ModifierRun {
    RefOf<ParticleModifier> modifier;
    bool is_off = false; // a Span or a Delay has switched it off here, until the container starts again
    float span = 0;      // that a Span or a Delay has chosen, 0 for none
    float elapsed = 0;   // of a Delay, or since a Noise
    float remainder = 0; // of a particle
    std::vector<uint32_t> fired; // bursts, by their serials
};

// Slots from the first up to before the end.
struct SlotRange {
    uint32_t first, end;
};

// Slots that belong together, the highest first: for (uint32_t slot : slots) ... Whoever needs speed takes
// the ranges, which are long where most slots are used.
struct SlotList {
    struct Iterator {
        const SlotRange *range, *last;
        uint32_t above;

        uint32_t operator*() const { return above - 1; }
        Iterator &operator++() {
            if (--above == range->first && ++range != last) above = range->end;
            return *this;
        }
        bool operator==(const Iterator &other) const { return range == other.range; }
    };
    Iterator begin() const {
        const SlotRange *first = ranges.data();
        return {first, first + ranges.size(), ranges.empty() ? 0 : first->end};
    }
    Iterator end() const {
        const SlotRange *last = ranges.data() + ranges.size();
        return {last, last, 0};
    }

    std::vector<SlotRange> ranges;
};

struct Particles {
    ParticleType type = ParticleType::kSprite;
    uint32_t count = 0;             // slots
    AssetUse<struct Entity> entity; // of which every particle carries a copy
    bool is_faulty = false;         // the entity's text has a mistake, which the log has told
    float step = 0;                 // seconds that the latest sync took
    double sync_time = 0;           // the App's at that sync; a script may have set it
    uint32_t sync_frame = 0;        // likewise, by its number
    float playback_time = 0;        // since the start
    uint32_t active = 0;            // live particles

    uint8_t *arrays[kParticleDataCount] = {}; // of no less than count elements
    std::vector<uint8_t> kinds;               // of the arrays, in the order in which they came
    uint64_t layout = 0;                      // the same as a mask
    uint64_t sums = 0;                        // those of them to which steps add
    uint32_t allocated_count = 0;             // elements that every array has
    uint32_t refused_count = 0;               // for which there was no memory

    uint32_t stops = 0;            // of emitter and system, as it knows them
    bool has_started = false;      // since it was empty
    bool has_played = false;       // until it was stopped
    bool is_shown = true;          // what its particles carry, unless the emitter or the object is hidden
    double update_time = kNoTime;  // the App's at the emitter's latest step
    float warmstart = 0;           // seconds that are still to be gone through at once
    float emission_angle = 0;      // of the next particle, where the emission's cylinder turns
    uint32_t emission_point = 0;   // likewise, on a wire
    std::vector<ModifierRun> runs; // in the order of the emitter's modifiers
    SlotList slots;                // that a phase works on

    uint32_t vertex_array = 0, vertex_buffer = 0; // OpenGL's, 0 until it is drawn
    uint32_t vertex_count = 0;                    // of the latest draw
    uint32_t vertex_layout = 0;                   // that the two were made for
    const Object *drawn_for = nullptr;            // whose places the vertices have; it may be gone

    Particles() = default;
    ~Particles();
    Particles(const Particles &) = delete;
    Particles &operator=(const Particles &) = delete;
};

template <int Type> std::span<typename ParticleDatum<Type>::type> ParticlesGet(const Particles &particles) {
    using Datum = typename ParticleDatum<Type>::type;
    return {reinterpret_cast<Datum *>(particles.arrays[Type]), particles.arrays[Type] ? particles.count : 0};
}
// One of four layers.
template <int First>
std::span<typename ParticleDatum<First>::type> ParticlesGetLayer(const Particles &particles, int layer) {
    using Datum = typename ParticleDatum<First>::type;
    uint8_t *array = particles.arrays[First + layer];
    return {reinterpret_cast<Datum *>(array), array ? particles.count : 0};
}
// An array of which only a setting knows the kind, as so many floats a particle.
struct ParticleFloats {
    float *data = nullptr; // null when there is none
    uint32_t width = 0;
};
ParticleFloats ParticlesGetFloats(const Particles &particles, int type);

inline std::span<LiveParticle> ParticlesGetLive(const Particles &particles) {
    return ParticlesGet<kLiveData>(particles).first(particles.active);
}

// Null before the modifier's first step here.
const ModifierRun *ParticlesFindRun(const Particles &particles, const ParticleModifier &modifier);

// Makes room for more slots, or uses less. Without the memory it stays as it is, which the log tells.
bool ParticlesSetCount(Particles *particles, uint32_t count);
// Gives the container the arrays of the mask, and takes the others away.
void ParticlesSetLayout(Particles *particles, uint64_t mask);

// Chooses the slots of the next phase: all that are alive, or those whose particles are new.
void ParticlesFindSlots(Particles *particles);
void ParticlesFindNewSlots(Particles *particles);
void ParticlesLeaveFreed(Particles *particles); // those of the slots that are free by now
// Loops over these.
void ParticlesListLive(Particles *particles);                    // as what is drawn
bool ParticlesGrowOlder(const Particles &particles, float step); // whether one has reached its end
void ParticlesMove(const Particles &particles);

// A new particle doesn't go on with the sums of the one that was in its slot.
void ParticlesForget(const Particles &particles, uint32_t slot);
// Lets the particles grow older. Gives how many ended.
uint32_t ParticlesAge(Particles *particles, float step);
void ParticlesClear(Particles *particles); // it starts again
void ParticlesSetEntity(Particles *particles, Entity *entity);
void ParticlesHideObjects(const Particles &particles);
void ParticleHide(Object *object); // what particles carry waits for the next one, and its body with it
void ParticleShow(Object *object);
LocalBounds ParticlesGetBounds(const Particles &particles);       // around what is alive, in its space; of
                                                                  // objects only around their places
vec3 ParticlesGetBeam(const Particles &particles, uint32_t slot); // from its middle to one of its ends

void ParticlesFreeBuffers(Particles *particles); // the next draw makes new ones
void ParticlesEnd(Particles *particles);         // before it is freed: scripts and the scene let go of it
