#include "objs/particle/tuvo_particlesystem.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_listed.h"

using Emitters = Listed<&ParticleNetwork::particleemitters>;

static const ScriptMember kParticleNetwork[] = {
    reference("asset", &ParticleNetwork::asset),
    count("particleemitter_count", &ParticleNetwork::particleemitters),
    method("AddParticleEmitter", ParticleNetworkAddParticleEmitter),
    method("GetParticleEmitter", Emitters::find),
    method("GetParticleEmitterAt", Emitters::get),
    method("GetParticleEmitterIndex", Emitters::index),
    method("SetParticleEmitterIndex", Emitters::set_index).expects(",unsigned char const"),
    method("RemoveParticleEmitter", ParticleNetworkRemoveParticleEmitter),
    method("RemoveParticleEmitterAt", Emitters::remove<ParticleNetworkRemoveParticleEmitter>),
    method("SwapParticleEmitters", Emitters::swap),
};

static const ScriptClass kNetworkClasses[] = {
    script_class<ParticleNetwork>("ParticleNetwork", kParticleNetwork)};
static const ScriptMember kFunctions[] = {method("New", ParticleNetworkNew)};

extern const ScriptModule kParticleNetworkModule = {
    .name = "ParticleNetwork", .classes = kNetworkClasses, .functions = kFunctions};

static ParticleNetwork *get_network(ParticleSystem *system) { return ParticleSystemGetNetwork(*system); }

static int32_t get_state(ParticleSystem *system) { return ParticleSystemGetState(*system); }

static void set_state(ParticleSystem *system, int32_t state) {
    if (state == kStop) ParticleSystemStop(system);
    if (state == kPlay) ParticleSystemPlay(system);
    if (state == kPause) ParticleSystemPause(system);
}

static int32_t get_type(ParticleSystem *system) { return int32_t(ParticleSystemGetType(*system)); }

static bool set_material(ParticleSystem *system, int32_t cap, uint8_t emitter, Material *material) {
    return ParticleSystemSetMaterial(system, uint32_t(cap), emitter, material);
}

static bool copy_materials(ParticleSystem *system, int32_t from, int32_t to) {
    return ParticleSystemCopyMaterials(system, uint32_t(from), uint32_t(to));
}

static Material *get_material(ParticleSystem *system, int32_t cap, uint8_t emitter) {
    const MaterialSlot *slot = MaterialSlotsFind(system->material_slots, 0, uint32_t(cap));
    return slot ? MaterialSlotGet(*slot, emitter) : nullptr;
}

static Particles *get_particles(ParticleSystem *system, uint8_t emitter) {
    return emitter < system->particles.size() ? system->particles[emitter] : nullptr;
}

static const ScriptMember kParticleSystem[] = {
    reference("object", &ParticleSystem::object),
    property("particlenetwork", get_network),
    number("auto_delete", &ParticleSystem::auto_delete),
    property("state", "State", get_state, set_state),
    property("system_type", "SystemType", get_type, ParticleSystemSetSystemType),
    method("SetParticleNetwork", ParticleSystemSetParticleNetwork),
    method("SetMaterial", set_material),
    method("CopyMaterials", copy_materials),
    method("GetMaterial", get_material),
    method("GetActiveParticleCount", ParticleSystemGetActiveParticleCount),
    method("GetParticlesAt", get_particles),
    method("Play", ParticleSystemPlay),
    method("Pause", ParticleSystemPause),
    method("Stop", ParticleSystemStop),
    method("Update", [](ParticleSystem *system) { return ParticleSystemUpdate(system) != 0; }),
};

static const ScriptClass kClasses[] = {script_class<ParticleSystem>("ParticleSystem", kParticleSystem)};
static const ScriptConstant kSystemType[] = {{"kInstance", 0}, {"kTemplate", 1}, {"kDiscrete", 2}};
static const ScriptGroup kGroups[] = {{"_kSystemType", "SystemType", kSystemType}};

extern const ScriptModule kParticleSystemModule = {
    .name = "ParticleSystem", .classes = kClasses, .groups = kGroups};
