#include "objs/particle/tuvo_particleemitter.h"
#include "wrap/tuvo_distribution.h"
#include "wrap/tuvo_kinddata.h"

#include "objs/particle/tuvo_modifiersettings.h"

static const char *get_name(ParticleModifier *modifier) { return modifier->name; }

static void set_name(ParticleModifier *modifier, const char *name) {
    utils_copy_text(modifier->name, name ? name : "");
}

// What a Span or a Delay has switched off in the emitter's own container reads as disabled. Whoever sets it
// anew switches it on there, too.
static uint32_t get_flags(ParticleModifier *modifier) {
    const ModifierRun *run = ParticlesFindRun(modifier->particleemitter->particles, *modifier);
    return run && run->is_off ? modifier->flags & ~uint32_t(kModifierEnabled) : modifier->flags;
}

static bool is_enabled(ParticleModifier *modifier) { return get_flags(modifier) & kModifierEnabled; }

static void switch_on(ParticleModifier *modifier) {
    for (ModifierRun &run : modifier->particleemitter->particles.runs) {
        if (run.modifier == modifier) run.is_off = false;
    }
}

static const ScriptMember kParticleModifier[] = {
    reference("particleemitter", &ParticleModifier::particleemitter),
    view("data", &ParticleModifier::data, kReadOnly),
    script_with_getter(flags("flags", &ParticleModifier::flags).then(switch_on), get_flags),
    script_with_getter(bit<kModifierEnabled>("enabled", &ParticleModifier::flags).then(switch_on),
                       is_enabled),
    number("uid", &ParticleModifier::uid, kReadOnly),
    property("name", "char *", get_name, set_name),
};

static const std::vector<ScriptMember> kParticleModifierData =
    kind_data<ParticleModifierData, particle_modifier_kinds>();

static const ScriptMember kSpanModifier[] = {
    number("loop", &SpanModifier::loop).saved(),
    number("min_time", &SpanModifier::min_time).saved(),
    number("max_time", &SpanModifier::max_time).saved(),
};

static const ScriptMember kDelayModifier[] = {
    number("min_time", &DelayModifier::min_time).saved(),
    number("max_time", &DelayModifier::max_time).saved(),
};

static const ScriptMember kSpawnModifier[] = {
    distribution("speed", &SpawnModifier::speed),
    distribution("rate", &SpawnModifier::rate),
    distribution("lifetime", &SpawnModifier::lifetime),
};

static const ScriptMember kCombustionModifier[] = {
    distribution("rate", &CombustionModifier::rate),
    distribution("lifetime", &CombustionModifier::lifetime),
};

static const ScriptMember kConstantBurstModifier[] = {
    distribution("rate", &ConstantBurstModifier::rate),
    distribution("lifetime", &ConstantBurstModifier::lifetime),
};

static const ScriptMember kBranchSpawnModifier[] = {
    uid("target", &BranchSpawnModifier::target).saved(),
    number("target_bone", &BranchSpawnModifier::target_bone).saved(),
    number("distribution", &BranchSpawnModifier::distribution).saved(),
    distribution("resolution", &BranchSpawnModifier::resolution),
    distribution("rotation", &BranchSpawnModifier::rotation),
    distribution("distance", &BranchSpawnModifier::distance),
    distribution("lifetime", &BranchSpawnModifier::lifetime),
    distribution("displacement", &BranchSpawnModifier::displacement),
};

static const ScriptMember kRenderLayerModifier[] = {
    number("mask", &RenderLayerModifier::mask).saved(),
};

static const ScriptMember kCollisionLayerModifier[] = {
    number("mask", &CollisionLayerModifier::mask).saved(),
    number("filter", &CollisionLayerModifier::filter).saved(),
};

static const ScriptMember kCollisionModifier[] = {
    number("margin", &CollisionModifier::margin).saved(),
    number("destroy", &CollisionModifier::destroy).saved(),
    number("steps", &CollisionModifier::steps).saved(),
    number("relative", &CollisionModifier::relative).saved(),
    distribution("restitution", &CollisionModifier::restitution),
};

static const ScriptMember kGoalModifier[] = {
    uid("target", &GoalModifier::target).saved(),
    number("target_bone", &GoalModifier::target_bone).saved(),
};

static const ScriptMember kCentralVelocityModifier[] = {
    distribution("pivot", &CentralVelocityModifier::pivot),
};

static const ScriptMember kSourceUVModifier[] = {
    number("from_layer", &SourceUVModifier::from_layer).saved(),
    number("to_layer", &SourceUVModifier::to_layer).saved(),
};

static const ScriptMember kStretchByVelocityModifier[] = {
    number("relative", &StretchByVelocityModifier::relative).saved(),
    distribution("factor", &StretchByVelocityModifier::factor),
    copy("min_clamp", &StretchByVelocityModifier::min_clamp).saved(),
    copy("max_clamp", &StretchByVelocityModifier::max_clamp).saved(),
};

static const ScriptMember kArcModifier[] = {
    number("trigo_func", &ArcModifier::trigo_func).saved(),
    number("axis", &ArcModifier::axis).saved(),
    number("radius_relative", &ArcModifier::radius_relative).saved(),
    distribution("radius", &ArcModifier::radius),
    number("angle_relative", &ArcModifier::angle_relative).saved(),
    distribution("angle", &ArcModifier::angle),
};

static const ScriptMember kOrbitModifier[] = {
    number("radius_relative", &OrbitModifier::radius_relative).saved(),
    distribution("radius", &OrbitModifier::radius),
    number("angle_relative", &OrbitModifier::angle_relative).saved(),
    distribution("angle", &OrbitModifier::angle),
    number("velocity_align", &OrbitModifier::velocity_align).saved(),
};

static const ScriptMember kAlignModifier[] = {
    number("relative", &AlignModifier::relative).saved(),
    distribution("direction", &AlignModifier::direction),
};

static const ScriptMember kBillboardModifier[] = {
    number("axis", &BillboardModifier::axis).saved(),
};

static const ScriptMember kDestroyModifier[] = {
    number("source", &DestroyModifier::source).expects("ParticleDataType").saved(),
    number("axis_type", &DestroyModifier::axis_type).saved(),
    number("func", &DestroyModifier::func).expects("StencilFunction").saved(),
    distribution("value", &DestroyModifier::value),
};

static const ScriptMember kAbsorbModifier[] = {
    uid("target", &AbsorbModifier::target).saved(),
    number("target_bone", &AbsorbModifier::target_bone).saved(),
    number("relative", &AbsorbModifier::relative).saved(),
    distribution("threshold", &AbsorbModifier::threshold),
};

static constexpr size_t kMostBursts = 255;

static size_t add_burst(BurstModifier *burst) {
    if (burst->bursts.size() == kMostBursts) ScriptRaise("A modifier has 255 bursts at most.");
    burst->bursts.push_back({++burst->latest_serial});
    return burst->bursts.size() - 1;
}

static bool set_burst(BurstModifier *burst, uint8_t index, float time, uint32_t count) {
    if (index >= burst->bursts.size()) return false;
    burst->bursts[index].time = time;
    burst->bursts[index].count = count;
    return true;
}

static bool remove_burst(BurstModifier *burst, uint8_t index) {
    if (index >= burst->bursts.size()) return false;
    burst->bursts.erase(burst->bursts.begin() + index);
    return true;
}

static void write_bursts(const BurstModifier *burst, LuaText *text) {
    for (size_t i = 0; i < burst->bursts.size(); ++i)
        LuaTextPrint(text, "dat:Add()\ndat:Set(%d,%f,%u)\n", i, burst->bursts[i].time,
                     burst->bursts[i].count);
}

static const ScriptMember kBurstModifier[] = {
    distribution("lifetime", &BurstModifier::lifetime),
    count("count", &BurstModifier::bursts).saved(write_bursts),
    method("Clear", [](BurstModifier *burst) { burst->bursts.clear(); }),
    method("Add", add_burst),
    method("Set", set_burst),
    method("Remove", remove_burst),
};

template <class Settings> static std::vector<ScriptMember> add_sheet(std::vector<ScriptMember> rows) {
    rows.push_back(number("width", at(&Settings::sheet, &SheetSettings::width)).saved());
    rows.push_back(number("height", at(&Settings::sheet, &SheetSettings::height)).saved());
    rows.push_back(number("cell_width", at(&Settings::sheet, &SheetSettings::cell_width)).saved());
    rows.push_back(number("cell_height", at(&Settings::sheet, &SheetSettings::cell_height)).saved());
    return rows;
}

static const std::vector<ScriptMember> kAtlasModifier = add_sheet<AtlasModifier>({
    number("layer_index", &AtlasModifier::layer_index).saved(),
    number("randomize", &AtlasModifier::randomize).saved(),
    distribution("cell_index", &AtlasModifier::cell_index),
});

static const std::vector<ScriptMember> kAnimationModifier = add_sheet<AnimationModifier>({
    number("layer_index", &AnimationModifier::layer_index).saved(),
    number("relative", &AnimationModifier::relative).saved(),
});

template <class Settings> static std::vector<ScriptMember> choose(std::vector<ScriptMember> rows) {
    rows.insert(rows.begin(), {
                                  number("start", at(&Settings::choice, &NoiseChoice::start)).saved(),
                                  number("stride", at(&Settings::choice, &NoiseChoice::stride)).saved(),
                                  number("count", at(&Settings::choice, &NoiseChoice::count)).saved(),
                              });
    return rows;
}

static const std::vector<ScriptMember> kInitialNoiseModifier =
    choose<InitialNoiseModifier>({distribution("value", &InitialNoiseModifier::value)});

static const std::vector<ScriptMember> kNoiseModifier = choose<NoiseModifier>({
    number("relative", &NoiseModifier::relative).saved(),
    distribution("value", &NoiseModifier::value),
    distribution("frequency", &NoiseModifier::frequency),
});

// The families that change one array of data: the class of each shape of settings.
template <int Axes, bool IsLayered, bool IsInitial> static ScriptClass data_class(const char *name) {
    using Settings = DataModifierOf<Axes, IsLayered, IsInitial>;
    static std::vector<ScriptMember> rows;
    if (IsLayered) rows.push_back(number("layer_index", &Settings::layer_index).saved());
    rows.push_back(number("source", &Settings::source).expects("ParticleDataType").saved());
    rows.push_back(number("operation", &Settings::operation).saved());
    if (!IsInitial) rows.push_back(number("relative", &Settings::relative).saved());
    rows.push_back(distribution("value", &Settings::value));
    return script_class<Settings>(name, rows, kZeroIsFalse);
}

static const ScriptClass kClasses[] = {
    script_class<ParticleModifier>("ParticleModifier", kParticleModifier, kZeroIsFalse),
    script_class<ParticleModifierData>("ParticleModifierData", kParticleModifierData),
    script_class<SpanModifier>("SpanModifier", kSpanModifier, kZeroIsFalse),
    script_class<DelayModifier>("DelayModifier", kDelayModifier, kZeroIsFalse),
    script_class<SpawnModifier>("SpawnModifier", kSpawnModifier, kZeroIsFalse),
    script_class<CombustionModifier>("CombustionModifier", kCombustionModifier, kZeroIsFalse),
    script_class<ConstantBurstModifier>("ConstantBurstModifier", kConstantBurstModifier, kZeroIsFalse),
    script_class<BranchSpawnModifier>("BranchSpawnModifier", kBranchSpawnModifier, kZeroIsFalse),
    script_class<RenderLayerModifier>("RenderLayerModifier", kRenderLayerModifier),
    script_class<CollisionLayerModifier>("CollisionLayerModifier", kCollisionLayerModifier),
    script_class<CollisionModifier>("CollisionModifier", kCollisionModifier),
    script_class<GoalModifier>("GoalModifier", kGoalModifier),
    script_class<CentralVelocityModifier>("CentralVelocityModifier", kCentralVelocityModifier),
    script_class<SourceUVModifier>("SourceUVModifier", kSourceUVModifier),
    script_class<StretchByVelocityModifier>("StretchByVelocityModifier", kStretchByVelocityModifier),
    script_class<ArcModifier>("ArcModifier", kArcModifier),
    script_class<OrbitModifier>("OrbitModifier", kOrbitModifier),
    script_class<AlignModifier>("AlignModifier", kAlignModifier),
    script_class<BillboardModifier>("BillboardModifier", kBillboardModifier),
    script_class<DestroyModifier>("DestroyModifier", kDestroyModifier),
    script_class<AbsorbModifier>("AbsorbModifier", kAbsorbModifier),
    script_class<BurstModifier>("BurstModifier", kBurstModifier, kZeroIsFalse),
    script_class<AtlasModifier>("AtlasModifier", kAtlasModifier),
    script_class<AnimationModifier>("AnimationModifier", kAnimationModifier),
    script_class<InitialNoiseModifier>("InitialNoiseModifier", kInitialNoiseModifier),
    script_class<NoiseModifier>("NoiseModifier", kNoiseModifier),
    data_class<1, false, true>("InitialData1fModifier"),
    data_class<1, true, true>("InitialData1f1iModifier"),
    data_class<1, false, false>("Data1fModifier"),
    data_class<1, true, false>("Data1f1iModifier"),
    data_class<2, false, true>("InitialData2fModifier"),
    data_class<2, false, false>("Data2fModifier"),
    data_class<3, false, true>("InitialData3fModifier"),
    data_class<3, true, true>("InitialData3f1iModifier"),
    data_class<3, false, false>("Data3fModifier"),
    data_class<3, true, false>("Data3f1iModifier"),
};

static const std::vector<ScriptConstant> kParticleModifierType = kind_constants<particle_modifier_kinds>();

static const ScriptGroup kGroups[] = {
    {"_kParticleModifierType", "ParticleModifierType", kParticleModifierType}};

extern const ScriptModule kParticleModifierModule = {
    .name = "ParticleModifier", .classes = kClasses, .groups = kGroups};
