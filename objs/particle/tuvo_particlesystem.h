// What an object needs to play a particle effect: the network, the containers that its particles live in, and
// the materials that draw them.
#pragma once

#include "objs/mesh/tuvo_materialslot.h"
#include "objs/particle/tuvo_particlenetwork.h"

struct DrawCall;

enum class SystemType : int32_t {
    kInstance, // the network's own containers, which all such systems share
    kTemplate, // containers of the system
    kDiscrete, // a copy of the network
};

struct ParticleSystem {
    Object *object = nullptr;           // owner; its data say which SystemType this is
    int32_t state = 1;                  // a RunState
    uint32_t stops = 0;                 // after each of them its particles start anew
    bool auto_delete = false;           // the object goes when each emitter has played and ended
    AssetUse<ParticleNetwork> network;  // that was chosen
    ParticleNetwork *copy = nullptr;    // of it, for kDiscrete
    std::vector<Particles *> particles; // one for each emitter, for kTemplate
    std::vector<LocalBounds> boxes;     // around each emitter's particles, in the world
    uint32_t revision = 0;              // of the network that these were made for
    MaterialSlots material_slots;       // a material for each emitter
    std::vector<RefOf<Entity>> origins; // with which it came out of particles; it doesn't throw them again
};

ParticleSystem *ParticleSystemNew(Object *object, int type);
void ParticleSystemFree(ParticleSystem *system);

SystemType ParticleSystemGetType(const ParticleSystem &system);
void ParticleSystemSetSystemType(ParticleSystem *system, SystemType type);
ParticleNetwork *
ParticleSystemGetNetwork(const ParticleSystem &system); // that plays: the copy if there is one
bool ParticleSystemSetParticleNetwork(ParticleSystem *system, ParticleNetwork *network);

int32_t ParticleSystemGetState(const ParticleSystem &system);
void ParticleSystemPlay(ParticleSystem *system);
void ParticleSystemPause(ParticleSystem *system);
void ParticleSystemStop(ParticleSystem *system);

// What an emitter of the network fills here. The container is null for one that came after the latest update.
ParticlePlay ParticleSystemGetPlay(const ParticleSystem &system, size_t emitter);
uint32_t ParticleSystemUpdate(ParticleSystem *system); // gives how many particles live
uint32_t ParticleSystemGetActiveParticleCount(const ParticleSystem *system);

bool ParticleSystemSetMaterial(ParticleSystem *system, uint32_t key, uint8_t emitter, Material *material);
bool ParticleSystemCopyMaterials(ParticleSystem *system, uint32_t from, uint32_t to);
void ParticleSystemRewind(ParticleSystem *system);

// The boxes around the emitters' particles, null for one that is hidden.
size_t ParticleSystemCountBoxes(const ParticleSystem *system, int lod);
std::optional<LocalBounds> ParticleSystemGetBox(const ParticleSystem *system, size_t emitter);

// What a render layer asks of the object.
int ParticleSystemCountLODs(const ParticleSystem *system);
int ParticleSystemSelectLOD(const ParticleSystem *system, const Camera &camera);
void ParticleSystemPrepareDraw(ParticleSystem *system, const Camera &camera);
void ParticleSystemDraw(ParticleSystem *system, const DrawCall &call);

void ParticleSystemUpdateBounds(ParticleSystem *system, Object *object);
void ParticleSystemHide(ParticleSystem *system);                          // with what its particles carry
void ParticleSystemWriteLua(const ParticleSystem *system, LuaText *text); // as "psy"
