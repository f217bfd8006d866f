// Networks as the Lua text that makes them again.
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/particle/tuvo_particlenetwork.h"

// What finds the mesh again: the uid stays when somebody renames it.
static std::string get_key(const ShapeEmission &shape) {
    uint32_t uid = shape.mesh.uid();
    return uid ? std::to_string(uid) : shape.missing;
}

static void write_wire(const WireEmission &wire, LuaText *text) {
    static constexpr char kAxes[] = "xyz";
    LuaTextLocal(text, "dat", "pem.emission.wire");
    ScriptSave(text, "dat", &wire);
    LuaTextPrint(text, "--{{\n");
    for (int i = 0; i < 3; ++i)
        LuaTextPrint(text, "dat.color_%s=%v\n", std::string(1, kAxes[i]), wire.axes[i].color);
    LuaTextPrint(text, "--}}\n");
    for (int i = 0; i < 3; ++i) {
        const WireAxis &axis = wire.axes[i];
        std::string name(1, kAxes[i]);
        LuaTextPrint(text, "dat.cycle_mode_%s=%d\n", name, axis.cycle_mode);
        if (uint32_t track = axis.track.uid()) {
            LuaTextPrint(text, "pem:SetEmissionTrack(Lib:GetTrack(%u),%d)\n", track, i);
        } else {
            LuaTextLocal(text, "crv", "dat.curve_%s", name);
            CurveWriteLua(&axis.curve, text);
        }
    }
}

static void write_emission(const EmissionData &emission, LuaText *text) {
    LuaTextPrint(text, "pem:SetEmissionType(%d)\n", emission.type);
    LuaTextPrint(text, "pem:SetEmissionWarmstart(%f,%b)\n", emission.warmstart, emission.randomize);
    if (emission.type == EmissionType::kWire) return write_wire(emission.wire, text);
    std::string mesh = get_key(emission.shape);
    if (!mesh.empty()) LuaTextPrint(text, "pem:SetEmissionGeometry(%q)\n", mesh);
    ScriptSave(text, "pem.emission", &emission);
}

void ParticleEmitterWriteLua(const ParticleEmitter *emitter, LuaText *text) {
    const Particles &particles = emitter->particles;
    LuaTextMembers(text, "pem", {{"fps", emitter->fps}, {"flags", int32_t(emitter->flags)}});
    LuaTextPrint(text, "pem:SetParticleType(%d,%u)\n", particles.type, particles.count);
    uint32_t entity =
        particles.type == ParticleType::kMatter ? particles.entity.uid() : 0; // others refuse it
    if (entity) LuaTextPrint(text, "pem:SetEmissionEntity(Lib:GetEntity(%u))\n", entity);
    write_emission(emitter->emission, text);
    LuaTextMembers(text, "pem", {{"local_matrix", emitter->local_matrix}});
    for (const ParticleModifier *modifier : emitter->modifiers) {
        LuaTextItem(text);
        LuaTextLocal(text, "mod", "pem:AddParticleModifier(%q,%d)", modifier, modifier->data.type);
        ParticleModifierWriteLua(modifier, text);
    }
    if (emitter->state != kStop) LuaTextPrint(text, "pem:%s()\n", emitter->state == kPlay ? "Play" : "Pause");
    HandlerWriteLuaOf(emitter->handler, "pem", text);
}

void ParticleNetworkWriteLua(const ParticleNetwork *network, LuaText *text) {
    LuaTextLocal(text, "pnt", "ParticleNetwork.New(%q)", network->asset->name);
    LuaTextList list(text);
    for (const ParticleEmitter *emitter : network->particleemitters) {
        LuaTextItem(text);
        LuaTextLocal(text, "pem", "pnt:AddParticleEmitter(%q)", emitter);
        ParticleEmitterWriteLua(emitter, text);
    }
    // Sources may follow those who need them.
    for (size_t i = 0; i < network->particleemitters.count; ++i) {
        const ParticleEmitter *emitter = network->particleemitters[i];
        uint32_t source = emitter->emission.source.particleemitter;
        if (source) LuaTextPrint(text, "pnt:GetParticleEmitterAt(%d):SetEmissionSource(%u)\n", i, source);
    }
}
