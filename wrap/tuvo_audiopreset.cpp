#include "objs/sound/tuvo_audiopreset.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_filled.h"

static const char *get_name(AudioPreset *preset) { return preset->name; }

static const ScriptMember kAudioPreset[] = {
    reference("scene", &AudioPreset::scene),
    number("interpolate", &AudioPreset::interpolate, kReadOnly),
    number("uid", &AudioPreset::uid, kReadOnly),
    property("name", "char *", get_name, AudioPresetSetName),
    property("gain", nullptr, &AudioPreset::gain, AudioPresetSetGain).saved(),
    property("transition", nullptr, &AudioPreset::transition, AudioPresetSetTransition).saved(),
    method("ClearSnapshot", AudioPresetClearSnapshot),
    method("SaveSnapshot", AudioPresetSaveSnapshot),
    method("RestoreSnapshot", AudioPresetRestoreSnapshot),
    method("ClearInterpolation", AudioPresetClearInterpolation),
    method("Cleanup", AudioPresetCleanup),
};

static const ScriptClass kClasses[] = {script_class<AudioPreset>("AudioPreset", kAudioPreset, kZeroIsFalse)};

static const ScriptConstant kAudioPresetType[] = {
    {"kSounds", kSounds}, {"kEffects", kEffects}, {"kSoundsAndEffects", kSoundsAndEffects}};
static const ScriptGroup kGroups[] = {{"_kAudioPresetType", "AudioPresetType", kAudioPresetType}};

static const ScriptMember kFunctions[] = {
    method("SetSoundGroupSnapshots", Filled<AudioPresetSetSoundGroupSnapshots>::call),
    method("SetSoundSourceSnapshots", Filled<AudioPresetSetSoundSourceSnapshots>::call),
    method("SetEffectEdges", Filled<AudioPresetSetEffectEdges>::call),
    method("SetSoundEdges", Filled<AudioPresetSetSoundEdges>::call),
};

extern const ScriptModule kAudioPresetModule = {
    .name = "AudioPreset", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
