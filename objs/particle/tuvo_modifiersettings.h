// The settings of the kinds of modifier, each as it begins.
#pragma once

#include "objs/particle/tuvo_distribution.h"

// How long an emitter's cycle takes: a whole number of seconds between the two unless they are equal.
struct SpanModifier {
    bool loop = false; // otherwise it bears nothing more after the first
    float min_time = 1, max_time = 1;
};

// How long the modifiers behind it wait, likewise. Spans and bursts count that time, too.
struct DelayModifier {
    float min_time = 1, max_time = 1;
};

struct SpawnModifier {
    NumberDistribution speed = 1; // of the time that counts for the rate
    NumberDistribution rate = 20; // particles a second, whole ones
    NumberDistribution lifetime = 1;
};

// The families of kinds that change one array of data. They begin with the same fields, whether scripts see
// them or not.
struct DataModifier {
    int32_t layer_index = 0;
    int32_t source = 0; // a ParticleDataType
    int32_t operation = 0;
    bool relative = false; // the distribution follows each particle's age
};

template <int Axes, bool IsLayered, bool IsInitial> struct DataModifierOf : DataModifier {
    Distribution<Axes> value;
};
using InitialData1fModifier = DataModifierOf<1, false, true>;
using InitialData1f1iModifier = DataModifierOf<1, true, true>;
using InitialData2fModifier = DataModifierOf<2, false, true>;
using InitialData3fModifier = DataModifierOf<3, false, true>;
using InitialData3f1iModifier = DataModifierOf<3, true, true>;
using Data1fModifier = DataModifierOf<1, false, false>;
using Data1f1iModifier = DataModifierOf<1, true, false>;
using Data2fModifier = DataModifierOf<2, false, false>;
using Data3fModifier = DataModifierOf<3, false, false>;
using Data3f1iModifier = DataModifierOf<3, true, false>;

struct BurstEntry {
    uint32_t serial = 0; // no other of the modifier's ever has it
    float time = 0;      // at which the emitter bears so many particles
    uint32_t count = 0;
};

struct BurstModifier {
    NumberDistribution lifetime;
    std::vector<BurstEntry> bursts; // 255 at most
    uint32_t latest_serial = 0;
};

// So many particles in every step, or for each of the source's: when it is born, or in every step after its
// end until another one takes its place.
struct ConstantBurstModifier {
    NumberDistribution rate = 20;
    NumberDistribution lifetime = 1;
};

// So many for each metre that the object has moved.
struct CombustionModifier {
    NumberDistribution rate = 20;
    NumberDistribution lifetime = 1;
};

// Rows of particles from those that the source bears towards an object.
struct BranchSpawnModifier {
    BranchSpawnModifier();

    uint32_t target = 0; // its uid
    int32_t target_bone = 0;
    float distribution = 1; // the part of them that grow one
    NumberDistribution resolution = 5;
    VectorDistribution rotation;
    NumberDistribution distance = 1;
    NumberDistribution lifetime = 1;
    VectorDistribution displacement; // of each particle from its place in the row
};

struct RenderLayerModifier {
    int32_t mask = 0;
};

struct CollisionLayerModifier {
    int32_t mask = -1, filter = -1;
};

struct CollisionModifier {
    float margin = 0.08f;
    float destroy = 0; // how likely it is to end a particle
    int32_t steps = 4; // margins that it looks ahead
    bool relative = false;
    NumberDistribution restitution = 0.16f;
};

struct GoalModifier {
    uint32_t target = 0;
    int32_t target_bone = -1;
};

struct CentralVelocityModifier {
    VectorDistribution pivot;
};

// A picture that is made of cells, row by row.
struct SheetSettings {
    int32_t width = 512, height = 512, cell_width = 64, cell_height = 64;
};

struct AtlasModifier {
    int32_t layer_index = 0;
    bool randomize = false;
    SheetSettings sheet;
    NumberDistribution cell_index;
};

struct AnimationModifier {
    int32_t layer_index = 0;
    bool relative = false;
    SheetSettings sheet;
};

struct SourceUVModifier {
    int32_t from_layer = 0, to_layer = 0;
};

struct StretchByVelocityModifier {
    bool relative = false;
    VectorDistribution factor; // of the speed's square
    vec3 min_clamp, max_clamp;
};

struct ArcModifier {
    int32_t trigo_func = 0; // sine, cosine, tangent
    int32_t axis = 0;       // of the particle's own
    bool radius_relative = false;
    NumberDistribution radius;
    bool angle_relative = false;
    NumberDistribution angle;
};

struct OrbitModifier {
    bool radius_relative = false;
    NumberDistribution radius;
    bool angle_relative = false;
    NumberDistribution angle;
    bool velocity_align = false;
};

// Every so manieth of the particles, one less than the count.
struct NoiseChoice {
    uint32_t start = 0, stride = 0, count = 0;
};

struct InitialNoiseModifier {
    NoiseChoice choice;
    VectorDistribution value;
};

struct NoiseModifier {
    NoiseChoice choice;
    bool relative = false;
    VectorDistribution value;
    NumberDistribution frequency;
};

struct AlignModifier {
    bool relative = false;
    VectorDistribution direction;
};

struct BillboardModifier {
    int32_t axis = 0; // the world's, along which sprites stand; 2 for upright ones
};

struct DestroyModifier {
    int32_t source = 0;    // a ParticleDataType
    int32_t axis_type = 0; // a component, or 3 for the length
    int32_t func = 0;      // a comparison, as for stencils
    NumberDistribution value;
};

struct AbsorbModifier {
    uint32_t target = 0;
    int32_t target_bone = 0;
    bool relative = false;
    NumberDistribution threshold;
};
