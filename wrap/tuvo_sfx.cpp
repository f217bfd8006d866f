#include "objs/sound/tuvo_sfx.h"
#include "objs/bind/tuvo_bind.h"

static bool is_slot(uint8_t slot) { return slot < std::size(sfx->effect_slots); }

static AudioEffect *get_effect(uint8_t slot) {
    if (!is_slot(slot)) return nullptr;
    return sfx->effect_slots[slot].effect;
}

static float get_gain(uint8_t slot) { return is_slot(slot) ? sfx->effect_slots[slot].gain : -1; }

static const ScriptMember kSfx[] = {
    number("buffer_count", &_Sfx::buffer_count, kReadOnly),
    number("source_count", &_Sfx::source_count, kReadOnly),
    count("mono_count", &_Sfx::mono_list),
    count("stereo_count", &_Sfx::stereo_list),
    count("playlist_count", &_Sfx::mono_list), // all of them take part in the hand-out of voices
    text("device_specifier", &_Sfx::device_specifier),
    text("capture_device_specifier", &_Sfx::capture_device_specifier),
    view("soundconfig", &_Sfx::soundconfig, kReadOnly),
    view("soundsettings", &_Sfx::soundsettings, kReadOnly),
    flags("effectslot_mask", &_Sfx::effectslot_mask),
    method("SetAudioEffect", SfxSetAudioEffect),
    method("ClearAudioEffects", SfxClearAudioEffects),
    method("GetAudioEffect", get_effect),
    method("SetAudioEffectGain", SfxSetAudioEffectGain),
    method("GetEffectSlotGain", get_gain),
};

static const ScriptClass kMainClasses[] = {script_class<_Sfx>("_Sfx", kSfx, kSingleton | kZeroIsFalse)};

static const ScriptVariable kMainVariables[] = {singleton<sfx>("Sfx")};

extern const ScriptModule kSfxModule = {.name = "TUVO", .classes = kMainClasses, .variables = kMainVariables};

static const ScriptMember kSfxConfig[] = {
    number("frequency", &SfxConfig::frequency).saved(),
    number("stereo_sources", &SfxConfig::stereo_sources).saved(),
    number("auxiliary_sends", &SfxConfig::auxiliary_sends).saved(),
    number("hrtf", &SfxConfig::hrtf).saved(),
};

template <auto Field> static ScriptMember setting(const char *name, const char *expected) {
    using Value = std::remove_reference_t<decltype(std::declval<SfxSettings>().*Field)>;
    return property(
               name, expected, Field,
               +[](SfxSettings *settings, Value value) {
                   settings->*Field = value;
                   SfxSendSettings();
               })
        .saved();
}

static const ScriptMember kSfxSettings[] = {
    setting<&SfxSettings::distance_model>("distance_model", "DistanceModel"),
    setting<&SfxSettings::source_model>("source_model", "bool"),
    setting<&SfxSettings::speed_of_sound>("speed_of_sound", "float"),
    setting<&SfxSettings::doppler_factor>("doppler_factor", "float"),
    setting<&SfxSettings::doppler_velocity>("doppler_velocity", "float"),
};

static const ScriptClass kClasses[] = {
    script_class<SfxConfig>("SfxConfig", kSfxConfig, kZeroIsFalse),
    script_class<SfxSettings>("SfxSettings", kSfxSettings, kZeroIsFalse),
};

static const ScriptConstant kDistanceModel[] = {
    {"kNoDistanceAttenuation", kNoDistanceAttenuation},
    {"kInverseDistance", kInverseDistance},
    {"kInverseDistanceClamped", kInverseDistanceClamped},
    {"kLinearDistance", kLinearDistance},
    {"kLinearDistanceClamped", kLinearDistanceClamped},
    {"kExponentDistance", kExponentDistance},
    {"kExponentDistanceClamped", kExponentDistanceClamped},
    {"kInverseExponentDistance", kInverseExponentDistance},
    {"kInverseExponentDistanceClamped", kInverseExponentDistanceClamped},
    {"kDefaultAttenuation", kDefaultAttenuation},
    {"kCustomCurve", kCustomCurve},
};
static const ScriptConstant kEffectSlot[] = {
    {"fEffectSlot0", 1}, {"fEffectSlot1", 2}, {"fEffectSlot2", 4}, {"fEffectSlot3", 8}};

static const ScriptGroup kGroups[] = {
    {"_kDistanceModel", "DistanceModel", kDistanceModel},
    {"_fEffectSlot", "EffectSlot", kEffectSlot},
};

extern const ScriptModule kSoundModule = {.name = "Sound", .classes = kClasses, .groups = kGroups};
