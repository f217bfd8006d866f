#include "objs/particle/tuvo_particlenetwork.h"
#include "wrap/tuvo_distribution.h"
#include "wrap/tuvo_listed.h"

#include "objs/base/tuvo_run.h"

static const ScriptMember kCylindrical[] = {
    number("radius", &CylindricalEmission::radius).saved(),
    number("height", &CylindricalEmission::height).saved(),
    number("centered", &CylindricalEmission::centered).saved(),
    number("step", &CylindricalEmission::step).saved(),
};

static const ScriptMember kConical[] = {
    number("radius", &ConicalEmission::radius).saved(),
    number("height", &ConicalEmission::height).saved(),
};

static const ScriptMember kSectorial[] = {
    number("angle", &SectorialEmission::angle).saved(),
    number("distance", &SectorialEmission::distance).saved(),
    number("height", &SectorialEmission::height).saved(),
};

static const ScriptMember kCubical[] = {copy("size", &CubicalEmission::size).saved()};

static const ScriptMember kSpherical[] = {
    number("hemi", &SphericalEmission::hemi).saved(),
    number("radius", &SphericalEmission::radius).saved(),
};

static Geometry *get_geometry(ShapeEmission *shape) { return shape->mesh ? &shape->mesh->geometry : nullptr; }

static const ScriptMember kShapeEmission[] = {
    property("geometry", get_geometry),
    number("restore", &ShapeEmission::restore).saved(),
};

template <int Axis> static Curve *get_curve(WireEmission *wire) {
    return const_cast<Curve *>(&wire->axes[Axis].shown());
}

template <class Field> static ScriptPath<Field> on_axis(int axis, Field WireAxis::*field) {
    return {script_offset(&WireEmission::axes) + axis * ptrdiff_t(sizeof(WireAxis)) + script_offset(field)};
}

static ScriptMember cycle_mode(const char *name, int axis) {
    return number(name, on_axis(axis, &WireAxis::cycle_mode)).expects("CycleMode");
}

static const ScriptMember kWire[] = {
    number("resolution", &WireEmission::resolution).saved(),
    number("relative", &WireEmission::relative).saved(),
    cycle_mode("cycle_mode_x", 0),
    cycle_mode("cycle_mode_y", 1),
    cycle_mode("cycle_mode_z", 2),
    copy("color_x", on_axis(0, &WireAxis::color)),
    copy("color_y", on_axis(1, &WireAxis::color)),
    copy("color_z", on_axis(2, &WireAxis::color)),
    property("curve_x", get_curve<0>),
    property("curve_y", get_curve<1>),
    property("curve_z", get_curve<2>),
};

static const ScriptMember kSourceEmission[] = {
    number("particleemitter", &SourceEmission::particleemitter, kReadOnly)};

static const ScriptMember kMotionEmission[] = {
    uid("target", &MotionEmission::target).saved(),
    number("target_bone", &MotionEmission::target_bone).saved(),
};

// The shape of the type that the emission has.
template <EmissionType Type, class Shape>
static ScriptMember shape(const char *name, Shape EmissionData::*field) {
    auto is_chosen = [](const void *emission) {
        return static_cast<const EmissionData *>(emission)->type == Type;
    };
    ScriptMember row = view(name, field, kReadOnly).when(is_chosen);
    row.save = [](const ScriptSaving &saving) {
        if (saving.row->exists(saving.record)) saving.row->save_value(saving);
    };
    return row;
}

static const ScriptMember kEmissionData[] = {
    number("type", &EmissionData::type, kReadOnly),
    number("warmstart", &EmissionData::warmstart, kReadOnly),
    number("randomize", &EmissionData::randomize, kReadOnly),
    shape<EmissionType::kCylindrical>("cylinder", &EmissionData::cylinder),
    shape<EmissionType::kConical>("cone", &EmissionData::cone),
    shape<EmissionType::kSectorial>("sector", &EmissionData::sector),
    shape<EmissionType::kCubical>("cube", &EmissionData::cube),
    shape<EmissionType::kSpherical>("sphere", &EmissionData::sphere),
    shape<EmissionType::kShape>("shape", &EmissionData::shape),
    shape<EmissionType::kWire>("wire", &EmissionData::wire),
    shape<EmissionType::kSource>("source", &EmissionData::source),
    shape<EmissionType::kMotion>("motion", &EmissionData::motion),
};

static const char *get_name(ParticleEmitter *emitter) { return emitter->name; }

static int32_t get_state(ParticleEmitter *emitter) { return emitter->state; }

static void set_state(ParticleEmitter *emitter, int32_t state) {
    if (state == kStop) ParticleEmitterStop(emitter);
    if (state == kPlay) ParticleEmitterPlay(emitter);
    if (state == kPause) ParticleEmitterPause(emitter);
}

static float get_duration(ParticleEmitter *emitter) {
    const Particles *latest = emitter->latest;
    return ParticleEmitterGetDuration(*emitter, latest ? *latest : emitter->particles);
}

using Modifiers = Listed<&ParticleEmitter::modifiers>;

static const ScriptMember kParticleEmitter[] = {
    reference("particlenetwork", &ParticleEmitter::particlenetwork),
    view("handler", &ParticleEmitter::handler, kReadOnly),
    view("emission", &ParticleEmitter::emission, kReadOnly),
    copy("min", &ParticleEmitter::min, kReadOnly),
    copy("max", &ParticleEmitter::max, kReadOnly),
    count("particlemodifier_count", &ParticleEmitter::modifiers),
    number("fps", &ParticleEmitter::fps),
    number("sync_time", at(&ParticleEmitter::particles, &Particles::update_time)),
    property("name", "char *", get_name, ParticleEmitterSetName),
    view("local_matrix", &ParticleEmitter::local_matrix),
    property("state", "State", get_state, set_state),
    flags("flags", &ParticleEmitter::flags),
    bit<kEmitterVisible>("visible", &ParticleEmitter::flags),
    bit<kEmitterLocalize>("localize", &ParticleEmitter::flags),
    bit<kEmitterVolumetric>("volumetric", &ParticleEmitter::flags),
    number("uid", &ParticleEmitter::uid, kReadOnly),
    view("particles", &ParticleEmitter::particles, kReadOnly),

    method("SetEmissionType", ParticleEmitterSetEmissionType).expects("EmissionType const"),
    method("SetEmissionWarmstart", ParticleEmitterSetEmissionWarmstart),
    method("SetEmissionGeometry", ParticleEmitterSetEmissionGeometry),
    method("SetEmissionSource", ParticleEmitterSetEmissionSource),
    method("SetEmissionGoal", ParticleEmitterSetEmissionGoal).expects("vec3 const,vec3 const"),
    method("SetEmissionTrack", ParticleEmitterSetEmissionTrack).expects(",unsigned char const"),
    method("SetParticleType", ParticleEmitterSetParticleType).expects("ParticleType const,"),
    method("SetEmissionEntity", ParticleEmitterSetEmissionEntity),
    method("AddParticleModifier", ParticleEmitterAddParticleModifier).expects(",ParticleModifierType const"),
    method("GetParticleModifier", Modifiers::find),
    method("GetParticleModifierAt", Modifiers::get),
    method("GetParticleModifierIndex", Modifiers::index),
    method("SetParticleModifierIndex", Modifiers::set_index).expects(",unsigned char const"),
    method("RemoveParticleModifier", ParticleEmitterRemoveParticleModifier),
    method("RemoveParticleModifierAt", Modifiers::remove<ParticleEmitterRemoveParticleModifier>),
    method("SwapParticleModifiers", Modifiers::swap),
    method("Play", ParticleEmitterPlay),
    method("Pause", ParticleEmitterPause),
    method("Stop", ParticleEmitterStop),
    method("GetDuration", get_duration),
    method("Sort", ParticleEmitterSort),
};

static const ScriptClass kClasses[] = {
    script_class<ParticleEmitter>("ParticleEmitter", kParticleEmitter),
    script_class<EmissionData>("EmissionData", kEmissionData),
    script_class<CylindricalEmission>("CylindricalEmission", kCylindrical),
    script_class<ConicalEmission>("ConicalEmission", kConical),
    script_class<SectorialEmission>("SectorialEmission", kSectorial),
    script_class<CubicalEmission>("CubicalEmission", kCubical),
    script_class<SphericalEmission>("SphericalEmission", kSpherical),
    script_class<ShapeEmission>("ShapeEmission", kShapeEmission),
    script_class<WireEmission>("WireEmission", kWire),
    script_class<SourceEmission>("SourceEmission", kSourceEmission),
    script_class<MotionEmission>("MotionEmission", kMotionEmission),
};

static const ScriptConstant kEmissionType[] = {
    {"kCentral", 0},   {"kCylindrical", 1}, {"kConical", 2}, {"kSectorial", 3}, {"kCubical", 4},
    {"kSpherical", 5}, {"kShape", 6},       {"kWire", 7},    {"kSource", 8},    {"kMotion", 9},
};
static const ScriptGroup kGroups[] = {{"_kEmissionType", "EmissionType", kEmissionType}};

extern const ScriptModule kParticleEmitterModule = {
    .name = "ParticleEmitter", .classes = kClasses, .groups = kGroups};
