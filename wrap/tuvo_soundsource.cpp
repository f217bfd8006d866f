#include "objs/sound/tuvo_soundsource.h"
#include "objs/bind/tuvo_bind.h"

static int get_speaker_type(SoundSource *source) { return source->object->data.subkind; }

template <size_t I> static ScriptMember parameter() {
    static constexpr const SourceParameter &kParameter = kSourceParameters[I];
    return property(
               kParameter.name, "float", at(&SoundSource::parameters, kParameter.field),
               +[](SoundSource *source, float value) { SoundSourceSetParameter(source, kParameter, value); })
        .records(ScriptMember::kNever)
        .saved();
}

template <size_t... I>
static void add_parameters(std::vector<ScriptMember> *rows, std::index_sequence<I...>) {
    (rows->push_back(parameter<I>()), ...);
}

static AudioFilter *get_direct_filter(SoundSource *source) { return source->direct_filter.filter; }

static void set_effectslot_mask(SoundSource *source, int32_t bits) {
    uint32_t mask = source->effectslot_mask;
    mask = bits > 0 ? mask | uint32_t(bits) : bits < 0 ? mask & ~-uint32_t(bits) : 0;
    SoundSourceSetEffectSlotMask(source, mask);
}

static const std::vector<ScriptMember> kSoundSource = [] {
    std::vector<ScriptMember> rows = {
        reference("object", &SoundSource::object),
        reference("group", &SoundSource::group),
        number("source_id", &SoundSource::source_id, kReadOnly),
        number("priority", &SoundSource::priority).saved(),
        number("warmstart", &SoundSource::warmstart).saved(),
        property("direct_filter", get_direct_filter),
        property("speaker_type", "SpeakerType", get_speaker_type, SoundSourceSetSpeakerType),
        property("distance_model", "DistanceModel", &SoundSource::distance_model, SoundSourceSetDistanceModel)
            .records(ScriptMember::kNever)
            .saved(),
    };
    add_parameters(&rows, std::make_index_sequence<std::size(kSourceParameters)>());
    rows.insert(
        rows.end(),
        {
            flags("flags", &SoundSource::flags).saved(),
            number("option", &SoundSource::option).expects("PresetOption").saved(),
            property("effectslot_mask", "EffectSlot", &SoundSource::effectslot_mask, set_effectslot_mask)
                .records(ScriptMember::kNever)
                .saved(),
            live("velocity", "soundsource_velocity", &SoundSource::velocity, SoundSourceSetVelocity)
                .saved(+[](const SoundSource *source) { return source->velocity != vec3(); }),
        });
    return rows;
}();

static const ScriptClass kClasses[] = {script_class<SoundSource>("SoundSource", kSoundSource, kZeroIsFalse)};

static const ScriptConstant kSpeakerType[] = {
    {"kAmbient", kAmbient},
    {"kPositional", kPositional},
    {"kDirectional", kDirectional},
};
static const ScriptGroup kGroups[] = {{"_kSpeakerType", "SpeakerType", kSpeakerType}};

extern const ScriptModule kSoundSourceModule = {
    .name = "SoundSource", .classes = kClasses, .groups = kGroups};
