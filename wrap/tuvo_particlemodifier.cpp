#include "objs/particle/tuvo_particleemitter.h"
#include "wrap/tuvo_distribution.h"

#include "objs/particle/tuvo_modifiersettings.h"

static const char *get_name(ParticleModifier *modifier) { return modifier->name; }

static void set_name(ParticleModifier *modifier, const char *name) {
    utils_copy_text(modifier->name, name ? name : "");
}

static const ScriptMember kParticleModifier[] = {
    reference("particleemitter", &ParticleModifier::particleemitter),
    view("data", &ParticleModifier::data, kReadOnly),
    flags("flags", &ParticleModifier::flags),
    bit<kModifierEnabled>("enabled", &ParticleModifier::flags),
    number("uid", &ParticleModifier::uid, kReadOnly).records(ScriptMember::kNever),
    property("name", "char *", get_name, set_name),
};

// Each kind's settings have a member of their own, which is nil for other kinds.
static ScriptMember settings(const ParticleModifierKind &kind) {
    ScriptMember row = {.name = kind.member, .access = kReadOnly, .type = kind.settings->type};
    row.read = [](const ScriptAccessCall &call) {
        auto *data = static_cast<const ParticleModifierData *>(call.record);
        size_t type = size_t(data->type);
        bool is_kind =
            type < particle_modifier_kinds.size() && particle_modifier_kinds[type].member == call.row->name;
        script_push_record(call.L, call.row->type, is_kind ? data->settings : nullptr);
    };
    return row;
}

static const std::vector<ScriptMember> kParticleModifierData = [] {
    std::vector<ScriptMember> rows = {number("type", &ParticleModifierData::type, kReadOnly)};
    for (const ParticleModifierKind &kind : particle_modifier_kinds) {
        if (kind.settings) rows.push_back(settings(kind));
    }
    return rows;
}();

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

static const std::vector<ScriptConstant> kParticleModifierType = [] {
    std::vector<ScriptConstant> constants;
    for (const ParticleModifierKind &kind : particle_modifier_kinds)
        constants.push_back({kind.name, int32_t(constants.size())});
    return constants;
}();

static const ScriptGroup kGroups[] = {
    {"_kParticleModifierType", "ParticleModifierType", kParticleModifierType}};

extern const ScriptModule kParticleModifierModule = {
    .name = "ParticleModifier", .classes = kClasses, .groups = kGroups};
