#include "objs/sound/tuvo_sfx.h"
#include "objs/bind/tuvo_bind.h"

static bool is_slot(uint8_t slot) { return slot < std::size(sfx->effect_slots); }

static AudioEffect *get_effect(uint8_t slot) {
    if (!is_slot(slot)) return nullptr;
    return sfx->effect_slots[slot].effect;
}

static float get_gain(uint8_t slot) { return is_slot(slot) ? sfx->effect_slots[slot].gain : -1; }

static const ScriptMember kSfx[] = {
    view("soundconfig", &_Sfx::soundconfig, kReadOnly),
    view("soundsettings", &_Sfx::soundsettings, kReadOnly),
    flags("effectslot_mask", &_Sfx::effectslot_mask),
    method("SetAudioEffect", SfxSetAudioEffect),
    method("ClearAudioEffects", SfxClearAudioEffects),
    method("GetAudioEffect", get_effect),
    method("SetAudioEffectGain", SfxSetAudioEffectGain),
    method("GetEffectSlotGain", get_gain),
};

static const ScriptClass kMainClasses[] = {script_class<_Sfx>("_Sfx", kSfx, kSingleton)};

static const ScriptVariable kMainVariables[] = {singleton<sfx>("Sfx")};

extern const ScriptModule kSfxModule = {.name = "TUVO", .classes = kMainClasses, .variables = kMainVariables};

static const ScriptMember kSfxConfig[] = {
    number("frequency", &SfxConfig::frequency).saved(),
    number("stereo_sources", &SfxConfig::stereo_sources).saved(),
    number("auxiliary_sends", &SfxConfig::auxiliary_sends).saved(),
    number("hrtf", &SfxConfig::hrtf).saved(),
};

static const ScriptMember kSfxSettings[] = {
    number("distance_model", &SfxSettings::distance_model)
        .records(ScriptMember::kNever)
        .expects("DistanceModel")
        .saved(),
    number("source_model", &SfxSettings::source_model).records(ScriptMember::kNever).saved(),
    number("speed_of_sound", &SfxSettings::speed_of_sound).records(ScriptMember::kNever).saved(),
    number("doppler_factor", &SfxSettings::doppler_factor).records(ScriptMember::kNever).saved(),
    number("doppler_velocity", &SfxSettings::doppler_velocity).records(ScriptMember::kNever).saved(),
};

static const ScriptClass kClasses[] = {
    script_class<SfxConfig>("SfxConfig", kSfxConfig),
    script_class<SfxSettings>("SfxSettings", kSfxSettings),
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
