#include "objs/particle/tuvo_particlenetwork.h"

#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_thread.h"

ParticleNetwork *ParticleNetworkNew(const char *name) {
    ParticleNetwork *network = new ParticleNetwork;
    network->asset = LibBindAsset(name, network);
    return network;
}

ParticleNetwork *ParticleNetworkFree(ParticleNetwork *network) {
    if (!AssetRelease(network)) return network;
    ParticleNetworkRemoveParticleEmitter(network, nullptr);
    RefRetire(network);
    return nullptr;
}

ParticleEmitter *ParticleNetworkAddParticleEmitter(ParticleNetwork *network, const char *text) {
    ParticleEmitter *emitter = ParticleEmitterNew(network, text);
    if (!ListAdd(&network->particleemitters, emitter)) {
        ParticleEmitterFree(emitter);
        return nullptr;
    }
    ++network->revision;
    return emitter;
}

bool ParticleNetworkRemoveParticleEmitter(ParticleNetwork *network, ParticleEmitter *emitter) {
    bool is_removed = ListFree(&network->particleemitters, emitter, ParticleEmitterFree);
    if (is_removed) ++network->revision;
    return is_removed;
}

static void copy_handler(Handler *handler, const Handler &from) {
    for (const LvmThread *thread : from.lvmthreads) {
        LvmThread *copy = HandlerAddThread(handler, "");
        copy->enabled = thread->enabled;
        if (!thread->script) continue;
        LvmThreadSetScript(copy, thread->script);
        VariableFreeAll(&copy->variables);
        VariablesFollow(&copy->variables, thread->variables); // with their values
    }
}

// The copy runs at the rate of the frames.
static void copy_emitter(ParticleEmitter *emitter, const ParticleEmitter &from) {
    ParticleEmitterSetParticleType(emitter, from.particles.type, from.particles.count);
    emitter->particles.entity = from.particles.entity;
    EmissionCopy(&emitter->emission, from.emission);
    emitter->state = from.state;
    emitter->flags = from.flags;
    emitter->local_matrix = from.local_matrix;
    copy_handler(&emitter->handler, from.handler);
    for (const ParticleModifier *modifier : from.modifiers) {
        ParticleModifier *copy = ParticleEmitterAddParticleModifier(emitter, nullptr, modifier->data.type);
        utils_copy_text(copy->name, modifier->name);
        ParticleModifierCopy(copy, *modifier);
    }
}

ParticleNetwork *ParticleNetworkCopy(const ParticleNetwork &network) {
    ParticleNetwork *copy = ParticleNetworkNew(nullptr);
    for (const ParticleEmitter *emitter : network.particleemitters) {
        ParticleEmitter *added = ParticleNetworkAddParticleEmitter(copy, nullptr);
        utils_copy_text(added->name, emitter->name);
        copy_emitter(added, *emitter);
    }
    for (size_t i = 0; i < copy->particleemitters.count; ++i) {
        const ParticleEmitter *source =
            ListFind(network.particleemitters, network.particleemitters[i]->emission.source.particleemitter);
        int64_t index = source ? ListIndex(network.particleemitters, source) : -1;
        if (index >= 0)
            copy->particleemitters[i]->emission.source.particleemitter =
                copy->particleemitters[size_t(index)]->uid;
    }
    return copy;
}
