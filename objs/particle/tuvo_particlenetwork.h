// The particle effect asset: emitters that play together, in order. Any number of systems may play it.
#pragma once

#include "objs/particle/tuvo_particleemitter.h"

struct ParticleNetwork {
    Asset *asset = nullptr;
    List<ParticleEmitter> particleemitters;
    int32_t state = 0;     // a RunState, of all systems that play the network's own containers
    uint32_t stops = 0;    // of them all
    uint32_t revision = 0; // counts the emitters that came and went
};

ParticleNetwork *ParticleNetworkNew(const char *name);          // a name, or null
ParticleNetwork *ParticleNetworkFree(ParticleNetwork *network); // null when it was freed
void ParticleNetworkWriteLua(const ParticleNetwork *network, LuaText *text);

ParticleEmitter *ParticleNetworkAddParticleEmitter(ParticleNetwork *network,
                                                   const char *text); // null when full
bool ParticleNetworkRemoveParticleEmitter(ParticleNetwork *network,
                                          ParticleEmitter *emitter);  // null removes all
ParticleNetwork *ParticleNetworkCopy(const ParticleNetwork &network); // without an entry in the library
