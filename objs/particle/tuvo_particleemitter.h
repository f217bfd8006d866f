// One source of particles in a network: where they are born, how many there can be, what they look like and
// the modifiers that they go through.
#pragma once

#include "objs/lvm/tuvo_handler.h"
#include "objs/particle/tuvo_distribution.h"
#include "objs/particle/tuvo_emission.h"
#include "objs/particle/tuvo_particlemodifier.h"

struct DrawView;
struct Material;
struct ParticleNetwork;

enum ParticleEmitterFlag : uint32_t {
    kEmitterVisible = 1,
    kEmitterLocalize = 2,   // its particles stay with the object that plays them
    kEmitterVolumetric = 4, // they are born anywhere in the shape, not only on its surface
};

struct ParticleEmitter : Named {
    ParticleNetwork *particlenetwork = nullptr; // owner
    Handler handler;
    int32_t state = 0;  // a RunState
    uint32_t stops = 0; // after each of them its particles start anew
    uint8_t fps = 0;    // steps a second, each as long as a frame, so less happens; 0 for one in every frame
    uint32_t flags = 0;
    EmissionData emission;
    // Its own container, which says for all others how many slots there are and what particles look like.
    Particles particles;
    RefOf<Particles> latest; // of the containers that it fills
    vec3 min, max;           // around the particles, in the world
    mat4 local_matrix = mat4_identity();
    List<ParticleModifier> modifiers; // in the order in which they work
};

ParticleEmitter *ParticleEmitterNew(ParticleNetwork *network, const char *text); // "name" or "name@uid"
void ParticleEmitterFree(ParticleEmitter *emitter);
void ParticleEmitterSetName(ParticleEmitter *emitter, const char *name);

ParticleModifier *ParticleEmitterAddParticleModifier(ParticleEmitter *emitter, const char *text,
                                                     ParticleModifierType type); // null when full
bool ParticleEmitterRemoveParticleModifier(ParticleEmitter *emitter,
                                           ParticleModifier *modifier); // null removes all
void ParticleEmitterSort(ParticleEmitter *emitter);

// False when they had nothing to change.
bool ParticleEmitterPlay(ParticleEmitter *emitter);
bool ParticleEmitterPause(ParticleEmitter *emitter);
bool ParticleEmitterStop(ParticleEmitter *emitter);

void ParticleEmitterSetParticleType(ParticleEmitter *emitter, ParticleType type, uint32_t count);
bool ParticleEmitterSetEmissionEntity(ParticleEmitter *emitter, Entity *entity);

// Each of them is for one type of emission, and false for others.
void ParticleEmitterSetEmissionType(ParticleEmitter *emitter, EmissionType type);
void ParticleEmitterSetEmissionWarmstart(ParticleEmitter *emitter, float warmstart, bool randomize);
bool ParticleEmitterSetEmissionGeometry(ParticleEmitter *emitter, const char *mesh);
bool ParticleEmitterSetEmissionSource(ParticleEmitter *emitter, const char *key);
bool ParticleEmitterSetEmissionGoal(ParticleEmitter *emitter, vec3 start, vec3 goal);
bool ParticleEmitterSetEmissionTrack(ParticleEmitter *emitter, Track *track, uint8_t axis);

// How long a cycle of it takes there, 1 when nothing says so; 0 while that isn't known.
float ParticleEmitterGetDuration(const ParticleEmitter &emitter, const Particles &particles);

bool ParticleEmitterHasFinished(const ParticleEmitter &emitter, const Particles &particles); // its cycle

void ParticleEmitterWriteLua(const ParticleEmitter *emitter, LuaText *text); // as "pem"

float particlepass_cycle_time(const ParticlePass &pass);

void ParticleEmitterUpdate(const ParticlePlay &play); // what happens to them in a frame
// Their places in the world, as the camera sees them, and the vertices that it draws.
void ParticleEmitterPrepareDraw(const ParticlePlay &play, const Camera &camera);
void ParticleEmitterDraw(const ParticlePlay &play, Material *material, const DrawView &view);

void ParticlePlayRaise(const ParticlePlay &play, int event); // on the emitter's Handler

// Every phase begins with the emitter's settings as they are now, with the arrays that these need and with
// its slots: scripts may have changed anything since the last one. False when they have ended it all.
bool ParticlePassBegin(ParticlePass *pass, ParticlePhase phase);

// Steps of a phase, for the container's slots. No script runs meanwhile.
uint32_t ParticlePassRun(ParticlePass *pass);          // all its modifiers
void ParticlesPlace(const ParticlePlay &play);         // their matrices in the world
void ParticlesTurn(const Particles &particles);        // by their own rotation, and matter by its scale
void ParticlesLaunchObjects(const ParticlePlay &play); // from where their particles are born
void ParticlesCarryObjects(const ParticlePlay &play);  // along, turned as they were seen last
void ParticlesMoveObjects(const ParticlePlay &play);   // to the particles that carry them
void ParticlesFollowBodies(const ParticlePlay &play);  // the particles, where their objects have one
void ParticlesShowObjects(const ParticlePlay &play, bool shown); // or hide them
void ParticlesPublish(const ParticlePlay &play); // the particles' data, in variables of the objects

// Where a particle of the source is, in the space of those that come from it.
inline mat4 ParticlePassFindSource(const ParticlePass &pass, uint32_t slot) {
    return mat4_mul(pass.from_source, ParticlesGet<kBasisMatrixData>(*pass.source)[slot]);
}

// For modifiers. Distributions follow the time that the emitter has played; interpolating ones go from end to
// end in a cycle of it.
template <int Axes> DistributionValue<Axes> ParticlePassEvaluate(const ParticlePass &pass,
                                                                 const Distribution<Axes> &distribution) {
    bool interpolates = distribution.type == DistributionType::kInterpolate;
    return DistributionEvaluate(distribution,
                                interpolates ? particlepass_cycle_time(pass) : pass.particles->playback_time);
}
// Bears particles in free slots, the lowest first, at places that the emission gives. Gives how many.
uint32_t ParticlePassEmit(ParticlePass *pass, int32_t count, const NumberDistribution &lifetime);
