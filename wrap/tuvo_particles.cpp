#include "objs/particle/tuvo_particles.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"

// A table of all elements: numbers, or views of what is larger.
template <int Type> static auto get_array(Particles *particles) {
    using Datum = typename ParticleDatum<Type>::type;
    if (!particles->arrays[Type]) ScriptRaise("Invalid source array.");
    std::span<Datum> data = ParticlesGet<Type>(*particles);
    if constexpr (std::is_same_v<Datum, float>) {
        return std::vector<float>(data.begin(), data.end());
    } else {
        std::vector<Datum *> places;
        for (Datum &datum : data) places.push_back(&datum);
        return places;
    }
}

template <int Type> static ScriptMember array(const char *name) { return property(name, get_array<Type>); }

static int get_data_type(Particles *particles, uint8_t index) {
    return index < particles->kinds.size() ? particles->kinds[index] : 0;
}

// The next step catches up from the time that a script has set, however long the particles had rested.
static void count_from_here(Particles *particles) { particles->sync_frame = app_run.stats.frame; }

static const ScriptMember kParticles[] = {
    number("type", &Particles::type, kReadOnly),
    reference("entity", &Particles::entity),
    number("playback_time", &Particles::playback_time, kReadOnly),
    number("count", &Particles::count, kReadOnly),
    number("active", &Particles::active, kReadOnly),
    count("data_count", &Particles::kinds),
    number("sync_time", &Particles::sync_time).then(count_from_here),
    array<kDurationData>("duration"),
    array<kLifetimeData>("lifetime"),
    array<kSizeData>("size"),
    array<kRotationData>("rotation"),
    array<kScaleData>("scale"),
    array<kColor0Data>("color0"),
    array<kColor0Data + 1>("color1"),
    array<kColor0Data + 2>("color2"),
    array<kColor0Data + 3>("color3"),
    array<kAlpha0Data>("alpha0"),
    array<kAlpha0Data + 1>("alpha1"),
    array<kAlpha0Data + 2>("alpha2"),
    array<kAlpha0Data + 3>("alpha3"),
    array<kUser0Data>("userdata0"),
    array<kUser0Data + 1>("userdata1"),
    array<kUser0Data + 2>("userdata2"),
    array<kUser0Data + 3>("userdata3"),
    array<kVelocityData>("velocity"),
    array<kForceData>("force"),
    array<kAngleData>("angle"),
    array<kOffsetData>("offset"),
    array<kTexCoord0Data>("texcoord0"),
    array<kTexCoord0Data + 1>("texcoord1"),
    array<kTexCoord0Data + 2>("texcoord2"),
    array<kTexCoord0Data + 3>("texcoord3"),
    array<kBasisMatrixData>("basis_matrix"),
    array<kWorldMatrixData>("world_matrix"),
    method("GetParticleDataType", get_data_type),
};

static const ScriptClass kClasses[] = {script_class<Particles>("Particles", kParticles)};
static const ScriptConstant kParticleType[] = {
    {"kSprite", 0}, {"kPointSprite", 1}, {"kTrail", 2}, {"kMatter", 3}};
static const ScriptGroup kGroups[] = {{"_kParticleType", "ParticleType", kParticleType}};

extern const ScriptModule kParticlesModule = {.name = "Particles", .classes = kClasses, .groups = kGroups};

static const ScriptConstant kParticleDataType[] = {
    {"kSelfData", kSelfData},
    {"kDurationData", kDurationData},
    {"kLifetimeData", kLifetimeData},
    {"kSizeData", kSizeData},
    {"kRotationData", kRotationData},
    {"kScaleData", kScaleData},
    {"kColor0Data", kColor0Data},
    {"kColor1Data", kColor0Data + 1},
    {"kColor2Data", kColor0Data + 2},
    {"kColor3Data", kColor0Data + 3},
    {"kAlpha0Data", kAlpha0Data},
    {"kAlpha1Data", kAlpha0Data + 1},
    {"kAlpha2Data", kAlpha0Data + 2},
    {"kAlpha3Data", kAlpha0Data + 3},
    {"kUser0Data", kUser0Data},
    {"kUser1Data", kUser0Data + 1},
    {"kUser2Data", kUser0Data + 2},
    {"kUser3Data", kUser0Data + 3},
    {"kVelocityData", kVelocityData},
    {"kForceData", kForceData},
    {"kAngleData", kAngleData},
    {"kOffsetData", kOffsetData},
    {"kTexCoord0Data", kTexCoord0Data},
    {"kTexCoord1Data", kTexCoord0Data + 1},
    {"kTexCoord2Data", kTexCoord0Data + 2},
    {"kTexCoord3Data", kTexCoord0Data + 3},
    {"kBasisMatrixData", kBasisMatrixData},
    {"kWorldMatrixData", kWorldMatrixData},
};
static const ScriptGroup kDataGroups[] = {{"_kParticleDataType", "ParticleDataType", kParticleDataType}};

extern const ScriptModule kParticleDataModule = {.name = "ParticleData", .groups = kDataGroups};
