// Particles that carry objects.
#include "objs/object/tuvo_object.h"
#include "objs/particle/tuvo_particleemitter.h"

#include <bit>

void ParticlesMoveObjects(const ParticlePlay &play) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*play.particles);
    std::span<const mat4> worlds = ParticlesGet<kWorldMatrixData>(*play.particles);
    if (objects.empty()) return;
    for (uint32_t slot : play.particles->slots) {
        Object *object = objects[slot];
        if (object) object->transform.basis_matrix = object->model_matrix = worlds[slot];
    }
}

// The last of the name, enabled or not.
static const ParticleModifier *find_modifier(const ParticleEmitter &emitter, const char *name) {
    for (size_t i = emitter.modifiers.count; i-- > 0;) {
        if (strcmp(emitter.modifiers[i]->name, name) == 0) return emitter.modifiers[i];
    }
    return nullptr;
}

static void publish(const Particles &particles, const ParticleModifier &modifier, uint32_t slot,
                    Variable *variable) {
    if (!modifier.kind->is_published) return;
    int type = std::countr_zero(ParticleModifierGetArrays(modifier));
    if (type > kLifetimeData && type < kParticleDataCount) {
        ParticleFloats data = ParticlesGetFloats(particles, type);
        if (!data.data) return;
        memcpy(&variable->_vec4.x, data.data + size_t(slot) * data.width, data.width * sizeof(float));
        if (type < kColor0Data || type >= kAlpha0Data) return;
        std::span<const float> alpha = ParticlesGetLayer<kAlpha0Data>(particles, type - kColor0Data);
        variable->_vec4.w = alpha.empty() ? 1 : alpha[slot];
    } else {
        variable->_vec2 = {ParticlesGet<kDurationData>(particles)[slot],
                           ParticlesGet<kLifetimeData>(particles)[slot]};
    }
}

void ParticlesPublish(const ParticlePlay &play) {
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*play.particles);
    for (uint32_t slot : play.particles->slots) {
        const Object *object = objects.empty() ? nullptr : objects[slot];
        for (size_t i = object ? object->variables.count : 0; i-- > 0;) {
            Variable *variable = object->variables[i];
            if (const ParticleModifier *modifier = find_modifier(*play.emitter, variable->name))
                publish(*play.particles, *modifier, slot, variable);
        }
    }
}
