// Where an emitter's new particles are born: the shape, and the settings of each. Shapes lie around the
// emitter; those with a direction reach towards its -z.
#pragma once

#include "objs/curve/tuvo_track.h"
#include "objs/mesh/tuvo_mesh.h"

#include <optional>

struct Object;
struct ParticleEmitter;
struct ParticlePass;
struct Particles;

enum class EmissionType : int32_t {
    kCentral,
    kCylindrical,
    kConical,
    kSectorial,
    kCubical,
    kSpherical,
    kShape,
    kWire,
    kSource,
    kMotion,
};

struct CylindricalEmission {
    float radius = 1, height = 1;
    bool centered = true;
    float step = 0; // degrees a second that the place turns on; 0 for any angle
};

struct ConicalEmission {
    float radius = 1, height = 1;
};

struct SectorialEmission {
    float angle = 45, distance = 1, height = 1;
};

struct CubicalEmission {
    vec3 size = {1, 1, 1};
};

struct SphericalEmission {
    bool hemi = false;
    float radius = 1;
};

// From the points of a mesh.
struct ShapeEmission {
    AssetUse<Mesh> mesh;
    std::string missing;  // what was asked for when there was no such mesh; it is saved all the same
    bool restore = false; // what deforms the mesh is undone before every step
};

struct WireAxis {
    CycleMode cycle_mode = CycleMode::kHold;
    Curve curve{kCurveVisible};
    AssetUse<Track> track; // in place of the curve
    vec4 color;

    const Curve &shown() const { return track ? track->curve : curve; }
};

struct WireEmission {
    uint32_t resolution = 20;
    bool relative = false; // walks the wire in so many points; otherwise the time says where on it
    WireAxis axes[3];

    WireEmission();
};

// From the particles of another emitter of the network.
struct SourceEmission {
    uint32_t particleemitter = 0; // its uid
};

// Between the emitter and an object.
struct MotionEmission {
    uint32_t target = 0; // its uid
    int32_t target_bone = -1;
};

// Each shape has its own place here, so what scripts keep of one never meets another's settings.
struct EmissionData {
    EmissionType type = EmissionType::kCentral;
    uint32_t count = 0;     // particles that were born so far
    float warmstart = 0;    // seconds that pass at once when the emitter starts
    bool randomize = false; // or less
    CylindricalEmission cylinder;
    ConicalEmission cone;
    SectorialEmission sector;
    CubicalEmission cube;
    SphericalEmission sphere;
    ShapeEmission shape;
    WireEmission wire;
    SourceEmission source;
    MotionEmission motion;
};

// Also clears the shape of the type. What is no type becomes kCentral.
void EmissionSetType(EmissionData *emission, EmissionType type);
void EmissionCopy(EmissionData *emission, const EmissionData &from); // but for what counts in its own network

// The place of an object, or of one of its bones, in the scene of the one that plays the effect.
std::optional<vec3> ParticleFindTarget(const Object &object, uint32_t target, int32_t bone);

// Gives a free slot the place of a new particle. False when the shape has none to give.
bool ParticleEmitterEmit(ParticlePass *pass, uint32_t slot);
float EmissionGetWarmstart(const EmissionData &emission); // of the next start
void EmissionBeginStep(const EmissionData &emission, Particles *particles);
// The box around the shape, in the emitter's space.
LocalBounds EmissionGetBounds(const EmissionData &emission);
