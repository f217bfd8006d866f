// The kinds of modifier. Where a row has nothing, the kind needs nothing.
#include "objs/particle/tuvo_modifiers.h"

#include <string_view>

static constexpr uint64_t kVelocity = ParticleDataBit(kVelocityData), kOffset = ParticleDataBit(kOffsetData),
                          kScale = ParticleDataBit(kScaleData), kAngle = ParticleDataBit(kAngleData),
                          kTexCoords = ParticleDataBit(kTexCoord0Data);

// Those that the source's particles bear, none at first.
static void bear_none(void *settings) {
    auto *burst = static_cast<ConstantBurstModifier *>(settings);
    burst->rate.lower.value = burst->lifetime.lower.value = 0;
}

// The first ten, and those behind the families.
static constexpr ParticleModifierKind kSingles[] = {
    {
        .name = "kSpan",
        .member = "span",
        .settings = &settings_class<SpanModifier>,
        .phases = kEmissionPhase,
        .sort_key = 0,
        .run = modifies<ParticleModifierSpan>,
    },
    {
        .name = "kDelay",
        .member = "delay",
        .settings = &settings_class<DelayModifier>,
        .phases = kEmissionPhase,
        .sort_key = 0,
        .run = modifies<ParticleModifierDelay>,
    },
    {
        .name = "kSpawn",
        .member = "spawn",
        .settings = &settings_class<SpawnModifier>,
        .phases = kEmissionPhase,
        .sort_key = 0,
        .is_published = true,
        .run = modifies<ParticleModifierSpawn>,
    },
    {
        .name = "kSampleSpawn",
        .member = "sample_spawn",
        .settings = &settings_class<SpawnModifier>,
        .phases = kEmissionPhase,
        .needs_source = true,
        .sort_key = 0,
        .run = modifies<ParticleModifierSampleSpawn>,
    },
    {
        .name = "kBurst",
        .member = "burst",
        .settings = &settings_class<BurstModifier>,
        .phases = kEmissionPhase,
        .sort_key = 1,
        .is_published = true,
        .run = modifies<ParticleModifierBurst>,
    },
    {
        .name = "kConstantBurst",
        .member = "constant_burst",
        .settings = &settings_class<ConstantBurstModifier>,
        .phases = kEmissionPhase,
        .sort_key = 1,
        .run = modifies<ParticleModifierConstantBurst>,
    },
    {
        .name = "kSourceCreateBurst",
        .member = "source_create_burst",
        .settings = &settings_class<ConstantBurstModifier>,
        .prepare = bear_none,
        .phases = kEmissionPhase,
        .needs_source = true,
        .sort_key = 1,
        .run = modifies<ParticleModifierSourceCreateBurst>,
    },
    {
        .name = "kSourceDestroyBurst",
        .member = "source_destroy_burst",
        .settings = &settings_class<ConstantBurstModifier>,
        .prepare = bear_none,
        .phases = kRemovalPhase,
        .needs_source = true,
        .sort_key = 1,
        .run = modifies<ParticleModifierSourceDestroyBurst>,
    },
    {
        .name = "kCombustion",
        .member = "combustion",
        .settings = &settings_class<CombustionModifier>,
        .phases = kEmissionPhase,
        .sort_key = 0,
        .is_published = true,
        .run = modifies<ParticleModifierCombustion>,
    },
    {
        .name = "kBranchSpawn",
        .member = "branch_spawn",
        .settings = &settings_class<BranchSpawnModifier>,
        .phases = kEmissionPhase,
        .needs_source = true,
        .sort_key = 0,
        .run = modifies<ParticleModifierBranchSpawn>,
    },

    {
        .name = "kTransferVelocity",
        .phases = kInitialPhase,
        .sort_key = 2,
        .arrays = kVelocity,
        .is_published = true,
        .run = modifies<ParticleModifierTransferVelocity>,
    },
    {
        .name = "kCentralVelocity",
        .member = "central_velocity",
        .settings = &settings_class<CentralVelocityModifier>,
        .phases = kInitialPhase,
        .sort_key = 2,
        .arrays = kVelocity,
        .is_published = true,
        .run = modifies<ParticleModifierCentralVelocity>,
    },
    {
        .name = "kDirectionalVelocity",
        .phases = kInitialPhase,
        .sort_key = 2,
        .arrays = kVelocity,
        .run = modifies<ParticleModifierDirectionalVelocity>,
    },
    {
        .name = "kRenderLayer",
        .member = "renderlayer",
        .settings = &settings_class<RenderLayerModifier>,
        .phases = kInitialPhase,
        .sort_key = 11,
        .run = modifies<ParticleModifierRenderLayer>,
    },
    {
        .name = "kCollisionLayer",
        .member = "collisionlayer",
        .settings = &settings_class<CollisionLayerModifier>,
        .phases = kInitialPhase | kStepPhase,
        .sort_key = 10,
        .run = modifies<ParticleModifierCollisionLayer>,
    },
    {
        .name = "kCollisionCallback",
        .phases = kStepPhase,
        .sort_key = 10,
        .run = modifies<ParticleModifierCollisionCallback>,
    },
    {
        .name = "kCollision",
        .member = "collision",
        .settings = &settings_class<CollisionModifier>,
        .phases = kStepPhase,
        .sort_key = 10,
        .arrays = kVelocity,
        .run = modifies<ParticleModifierCollision>,
    },
    {
        .name = "kGoal",
        .member = "goal",
        .settings = &settings_class<GoalModifier>,
        .phases = kRemovalPhase, // before any are born: other systems have aimed the same wire
        .sort_key = 11,
        .run = modifies<ParticleModifierGoal>,
    },
    {
        .name = "kAtlas",
        .member = "atlas",
        .settings = &settings_class<AtlasModifier>,
        .phases = kInitialPhase,
        .sort_key = 7,
        .arrays = kTexCoords,
        .layered = true,
        .run = modifies<ParticleModifierAtlas>,
    },
    {
        .name = "kSourceUV",
        .member = "source_uv",
        .settings = &settings_class<SourceUVModifier>,
        .phases = kInitialPhase,
        .needs_source = true,
        .sort_key = 7,
        .run = modifies<ParticleModifierSourceUV>,
    },
    {
        .name = "kStretchByVelocity",
        .member = "stretch_by_velocity",
        .settings = &settings_class<StretchByVelocityModifier>,
        .phases = kStepPhase,
        .sort_key = 9,
        .arrays = kScale | kVelocity,
        .run = modifies<ParticleModifierStretchByVelocity>,
    },
    {
        .name = "kDestroyOnSourceLoss",
        .phases = kRemovalPhase,
        .needs_source = true,
        .sort_key = 11,
        .run = modifies<ParticleModifierDestroyOnSourceLoss>,
    },
    {
        .name = "kAnimation",
        .member = "animation",
        .settings = &settings_class<AnimationModifier>,
        .phases = kStepPhase,
        .sort_key = 7,
        .arrays = kTexCoords,
        .layered = true,
        .run = modifies<ParticleModifierAnimation>,
    },
    {
        .name = "kArc",
        .member = "arc",
        .settings = &settings_class<ArcModifier>,
        .phases = kStepPhase,
        .sort_key = 11,
        .arrays = kAngle,
        .is_published = true,
        .run = modifies<ParticleModifierArc>,
    },
    {
        .name = "kOrbit",
        .member = "orbit",
        .settings = &settings_class<OrbitModifier>,
        .phases = kStepPhase,
        .sort_key = 11,
        .run = modifies<ParticleModifierOrbit>,
    },
    {
        .name = "kInitialNoise",
        .member = "initial_noise",
        .settings = &settings_class<InitialNoiseModifier>,
        .phases = kStepPhase,
        .sort_key = 3,
        .arrays = kOffset,
        .run = modifies<ParticleModifierInitialNoise>,
    },
    {
        .name = "kNoise",
        .member = "noise",
        .settings = &settings_class<NoiseModifier>,
        .phases = kStepPhase,
        .sort_key = 5,
        .arrays = kOffset,
        .is_published = true,
        .run = modifies<ParticleModifierNoise>,
    },
    {
        .name = "kLookAt",
        .phases = kDrawPhase,
        .sort_key = 8,
        .run = modifies<ParticleModifierLookAt>,
    },
    {
        .name = "kAlign",
        .member = "align",
        .settings = &settings_class<AlignModifier>,
        .phases = kDrawPhase,
        .sort_key = 8,
        .run = modifies<ParticleModifierAlign>,
    },
    {
        .name = "kAlignToVelocity",
        .phases = kDrawPhase,
        .sort_key = 8,
        .arrays = kVelocity,
        .run = modifies<ParticleModifierAlignToVelocity>,
    },
    {
        .name = "kBillboard",
        .member = "billboard",
        .settings = &settings_class<BillboardModifier>,
        .phases = kDrawPhase,
        .sort_key = 8,
        .run = modifies<ParticleModifierBillboard>,
    },
    {
        .name = "kSort",
        .phases = kDrawPhase,
        .sort_key = 11,
        .run = modifies<ParticleModifierSort>,
    },
    {
        .name = "kDestroy",
        .member = "destroy",
        .settings = &settings_class<DestroyModifier>,
        .phases = kRemovalPhase,
        .sort_key = 11,
        .run = modifies<ParticleModifierDestroy>,
    },
    {
        .name = "kNormalToVelocity",
        .phases = kEmissionPhase,
        .sort_key = 0,
        .arrays = kVelocity,
        .run = modifies<ParticleModifierNormalToVelocity>,
    },
    {
        .name = "kAbsorb",
        .member = "absorb",
        .settings = &settings_class<AbsorbModifier>,
        .phases = kRemovalPhase,
        .sort_key = 11,
        .run = modifies<ParticleModifierAbsorb>,
    },
};

// Each array of data can be changed by four kinds: once for new particles or in every step, and with operands
// of the particle itself or of the one that it comes from.
static constexpr struct Family {
    std::string_view name, member;           // of the first two
    std::string_view step_name, step_member; // of the others
    int target;
    int axes;
    bool layered = false;
} kFamilies[] = {
    {"Lifetime", "lifetime", "Lifetime", "lifetime", kLifetimeData, 1},
    {"Duration", "duration", "Duration", "duration", kDurationData, 1},
    {"Size", "size", "Size", "size", kSizeData, 2},
    {"Rotation", "rotation", "Rotate", "rotate", kRotationData, 3},
    {"Scale", "scale", "Scale", "scale", kScaleData, 3},
    {"RGB", "rgb", "RGB", "rgb", kColor0Data, 3, true},
    {"UserData", "userdata", "UserData", "userdata", kUser0Data, 3, true},
    {"Alpha", "alpha", "Alpha", "alpha", kAlpha0Data, 1, true},
    {"Velocity", "velocity", "Velocity", "velocity", kVelocityData, 3},
    {"Force", "force", "Force", "force", kForceData, 3},
    {"Offset", "offset", "Offset", "offset", kOffsetData, 3},
};

template <int Axes, bool IsLayered> static constexpr const SettingsClass *data_settings(bool is_initial) {
    return is_initial ? &settings_class<DataModifierOf<Axes, IsLayered, true>>
                      : &settings_class<DataModifierOf<Axes, IsLayered, false>>;
}

static constexpr void join(char (&text)[24], std::string_view start, std::string_view middle,
                           std::string_view end) {
    char *to = text;
    for (std::string_view part : {start, middle, end}) {
        for (char c : part) *to++ = c;
    }
}

static constexpr ParticleModifierKind make_data_kind(const Family &family, int role) {
    bool is_initial = role < 2, needs_source = role & 1;
    ParticleModifierKind kind = {
        .phases = is_initial ? kInitialPhase : kStepPhase,
        .needs_source = needs_source,
        .sort_key = uint8_t(3 + role),
        .arrays = ParticleDataBit(family.target),
        .layered = family.layered,
        .is_published = true,
    };
    join(kind.name, is_initial ? "kInitial" : "k", needs_source ? "Source" : "",
         is_initial ? family.name : family.step_name);
    join(kind.member, is_initial ? "initial_" : "", needs_source ? "source_" : "",
         is_initial ? family.member : family.step_member);
    if (family.axes == 1) {
        kind.settings =
            family.layered ? data_settings<1, true>(is_initial) : data_settings<1, false>(is_initial);
        kind.run = modifies<ParticleModifierChangeData<1>>;
    } else if (family.axes == 2) {
        kind.settings = data_settings<2, false>(is_initial);
        kind.run = modifies<ParticleModifierChangeData<2>>;
    } else {
        kind.settings =
            family.layered ? data_settings<3, true>(is_initial) : data_settings<3, false>(is_initial);
        kind.run = modifies<ParticleModifierChangeData<3>>;
    }
    return kind;
}

static_assert(std::size(kSingles) + 4 * std::size(kFamilies) == kParticleModifierKinds);

constinit const std::array<ParticleModifierKind, kParticleModifierKinds> particle_modifier_kinds = [] {
    constexpr size_t kFirst = size_t(ParticleModifierType::kInitialLifetime);
    std::array<ParticleModifierKind, kParticleModifierKinds> kinds;
    size_t next = 0, single = 0;
    while (next < kFirst) kinds[next++] = kSingles[single++];
    for (const Family &family : kFamilies) {
        for (int role = 0; role < 4; ++role) kinds[next++] = make_data_kind(family, role);
    }
    while (next < kinds.size()) kinds[next++] = kSingles[single++];
    return kinds;
}();
