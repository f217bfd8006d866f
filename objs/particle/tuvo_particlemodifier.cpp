#include "objs/particle/tuvo_particlemodifier.h"

#include "objs/bind/tuvo_bind.h"

static const ParticleModifierKind &get_kind(ParticleModifierType type) {
    static constexpr ParticleModifierKind kUnknown;
    size_t index = size_t(type);
    return index < particle_modifier_kinds.size() ? particle_modifier_kinds[index] : kUnknown;
}

ParticleModifier *ParticleModifierNew(ParticleEmitter *emitter, const char *text, ParticleModifierType type) {
    ParticleModifier *modifier = new ParticleModifier;
    utils_parse_name_uid(modifier, text);
    modifier->particleemitter = emitter;
    modifier->kind = &get_kind(type);
    modifier->data.type = type;
    if (!modifier->kind->settings) return modifier;
    modifier->data.settings = modifier->kind->settings->make();
    if (modifier->kind->prepare) modifier->kind->prepare(modifier->data.settings);
    return modifier;
}

ParticleModifier::~ParticleModifier() {
    if (data.settings) kind->settings->free(data.settings);
}

void ParticleModifierFree(ParticleModifier *modifier) {
    if (modifier->data.settings)
        LvmInvalidatePointer(modifier->data.settings, modifier->kind->settings->size);
    RefFree(modifier);
}

void ParticleModifierCopy(ParticleModifier *modifier, const ParticleModifier &from) {
    modifier->flags = from.flags;
    if (from.data.settings) modifier->kind->settings->copy(modifier->data.settings, from.data.settings);
}

int ParticleModifierGetLayer(const ParticleModifier &modifier) {
    if (!modifier.kind->layered || !modifier.data.settings) return 0;
    return MathClamp(*static_cast<const int32_t *>(modifier.data.settings), 0, kParticleLayers - 1);
}

uint64_t ParticleModifierGetArrays(const ParticleModifier &modifier) {
    return modifier.kind->arrays << ParticleModifierGetLayer(modifier);
}

void ParticleModifierWriteLua(const ParticleModifier *modifier, LuaText *text) {
    LuaTextPrint(text, "mod.flags=%d\n", int32_t(modifier->flags));
    if (!modifier->data.settings) return;
    LuaTextLocal(text, "dat", "mod.data.%s", modifier->kind->member);
    script_save_record(text, "dat", *modifier->kind->settings->type, modifier->data.settings);
}
