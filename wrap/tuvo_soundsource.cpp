#include "objs/sound/tuvo_soundsource.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/sound/tuvo_soundbuffer.h"
#include "objs/sound/tuvo_soundstream.h"

static SoundBuffer *get_soundbuffer(SoundSource *source) { return source->soundbuffer; }
static AudioFilter *get_direct_filter(SoundSource *source) { return source->direct_filter.filter; }
static int get_speaker_type(SoundSource *source) { return source->object->data.subkind; }

template <SoundSourceFlag Flag> static bool has_flag(SoundSource *source) { return source->flags & Flag; }

static void set_auto_velocity(SoundSource *source, bool automatic) {
    if (automatic && !has_flag<kSoundAutoVelocity>(source)) source->velocity = source->last_position = {};
    source->flags = automatic ? source->flags | kSoundAutoVelocity : source->flags & ~kSoundAutoVelocity;
}

static RunState get_state(SoundSource *source) {
    bool plays_unheard = sfx->is_lost && source->voice == kSoundVirtual;
    return plays_unheard ? kPlay : SoundSourceGetState(*source);
}
static void set_state(SoundSource *source, int32_t state) {
    if (state == kStop) SoundSourceStop(source);
    if (state == kPlay) SoundSourcePlay(source);
    if (state == kPause) SoundSourcePause(source);
}

static void seek(SoundSource *source, float time) {
    if (source->soundbuffer) SoundSourceSeek(source, time);
}
static float get_duration(SoundSource *source) {
    return source->soundbuffer ? source->soundbuffer->info.total_time : 0;
}
static int32_t get_buffers_queued(SoundSource *source) {
    ALint count = 0;
    ProfilerCall("SfxGetSourcei", alGetSourcei, source->source_id, AL_BUFFERS_QUEUED, &count);
    return count;
}

static void set_effectslot_mask(SoundSource *source, int32_t bits) {
    uint32_t mask = source->effectslot_mask;
    mask = bits > 0 ? mask | uint32_t(bits) : bits < 0 ? mask & ~-uint32_t(bits) : 0;
    SoundSourceSetEffectSlotMask(source, mask);
}
static AudioFilter *get_send_filter(SoundSource *source, uint8_t slot) {
    return slot < kEffectSlotCount ? source->sends[slot].filter : RefOf<AudioFilter>();
}
static void clear_send_filters(SoundSource *source) {
    for (uint8_t i = 0; i < kEffectSlotCount; ++i) SoundSourceSetEffectSlotAudioFilter(source, i, nullptr);
}

static void write_assets(const SoundSource *source, LuaText *text) {
    if (const SoundStream *stream = source->stream) {
        LuaTextPrint(text, "snd:EnableStreaming(%u,%u)\n", stream->pieces.size(), stream->buffer_size);
    }
    if (uint32_t uid = source->soundbuffer.uid()) {
        LuaTextPrint(text, "snd:SetSoundBuffer(Lib:GetSoundBuffer(%u))\n", uid);
    }
    if (uint32_t uid = source->direct_filter.filter.uid()) {
        LuaTextPrint(text, "snd:SetAudioFilter(Lib:GetAudioFilter(%u))\n", uid);
    }
    for (size_t i = 0; i < kEffectSlotCount; ++i) {
        uint32_t uid = source->sends[i].filter.uid();
        if (uid) LuaTextPrint(text, "snd:SetEffectSlotAudioFilter(%u,Lib:GetAudioFilter(%u))\n", i, uid);
    }
}

template <size_t I> static ScriptMember parameter() {
    static constexpr const SourceParameter &kParameter = kSourceParameters[I];
    return property(
               kParameter.name, "float", at(&SoundSource::parameters, kParameter.field),
               +[](SoundSource *source, float value) { SoundSourceSetParameter(source, kParameter, value); })
        .saved();
}

template <size_t... I>
static void add_parameters(std::vector<ScriptMember> *rows, std::index_sequence<I...>) {
    (rows->push_back(parameter<I>()), ...);
}

// The parameters stand between the two tables.
static const ScriptMember kBefore[] = {
    reference("object", &SoundSource::object),
    property("soundbuffer", get_soundbuffer),
    reference("group", &SoundSource::group),
    number("source_id", &SoundSource::source_id, kReadOnly),
    number("priority", &SoundSource::priority).saved(),
    number("warmstart", &SoundSource::warmstart).saved(),
    property("direct_filter", get_direct_filter),
    property("speaker_type", "SpeakerType", get_speaker_type, SoundSourceSetSpeakerType),
    property("distance_model", "DistanceModel", &SoundSource::distance_model, SoundSourceSetDistanceModel)
        .saved(),
};

static const ScriptMember kAfter[] = {
    property("state", "State", get_state, set_state),
    flags("flags", &SoundSource::flags).saved(),
    bit<kSoundAutoPlay>("auto_play", &SoundSource::flags),
    property("auto_loop", "bool", has_flag<kSoundAutoLoop>, SoundSourceSetLoop),
    property("auto_velocity", "bool", has_flag<kSoundAutoVelocity>, set_auto_velocity),
    bit<kSoundAutoDelete>("auto_delete", &SoundSource::flags),
    bit<kSoundRandomWarmstart>("randomize_warmstart", &SoundSource::flags),
    number("option", &SoundSource::option).expects("PresetOption").saved(),
    property("effectslot_mask", "EffectSlot", &SoundSource::effectslot_mask, set_effectslot_mask).saved(),
    live("velocity", "soundsource_velocity", &SoundSource::velocity, SoundSourceSetVelocity)
        .saved(+[](const SoundSource *source) { return source->velocity != vec3(); }),

    method("SetSoundBuffer", SoundSourceSetSoundBuffer).saved(write_assets),
    method("EnableStreaming", SoundSourceEnableStreaming),
    method("SetStreamingBuffers", SoundSourceSetStreamingBuffers),
    method("DisableStreaming", SoundSourceDisableStreaming),
    method("Play", SoundSourcePlay),
    method("Pause", SoundSourcePause),
    method("Stop", SoundSourceStop),
    method("Seek", seek),
    method("GetPlaybackTime", SoundSourceGetPlaybackTime),
    method("GetDuration", get_duration),
    method("GetBuffersQueued", get_buffers_queued),
    method("SetAudioFilter", SoundSourceSetAudioFilter),
    method("SetEffectSlotAudioFilter", SoundSourceSetEffectSlotAudioFilter),
    method("GetEffectSlotAudioFilter", get_send_filter),
    method("ClearEffectSlotAudioFilters", clear_send_filters),
    method("Sync", SoundSourceSync),
};

static const std::vector<ScriptMember> kSoundSource = [] {
    std::vector<ScriptMember> rows(std::begin(kBefore), std::end(kBefore));
    add_parameters(&rows, std::make_index_sequence<std::size(kSourceParameters)>());
    rows.insert(rows.end(), std::begin(kAfter), std::end(kAfter));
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
