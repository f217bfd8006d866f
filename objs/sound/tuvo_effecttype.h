// What each kind of effect can be set to, in one place: scripts' members, saved text, the bytes of audio
// presets, blends and OpenAL calls all follow these rows.
#pragma once

#include "objs/sound/tuvo_audioeffect.h"
#include "objs/sound/tuvo_openal.h"
#include "objs/sound/tuvo_reverbpreset.h"

#include <array>
#include <span>

enum EffectForm : uint8_t { kFloat, kInt, kFlag, kVec3 };

constexpr uint8_t effect_form_size(EffectForm form) { return form == kVec3 ? 12 : form == kFlag ? 1 : 4; }

struct EffectParameter {
    const char *name;
    EffectForm form;
    int32_t id;    // OpenAL's
    float initial; // of a vector for each component
    size_t room;   // a reverb's: where a preset has it
    size_t place;  // in EffectData::values
};

// Stored presets rely on the order: the parameters follow each other without gaps.
template <size_t N> consteval std::array<EffectParameter, N> effect_parameters(EffectParameter (&&rows)[N]) {
    size_t place = 0;
    for (EffectParameter &row : rows) {
        row.place = place;
        place += effect_form_size(row.form);
    }
    return std::to_array(rows);
}

using Room = EFXEAXREVERBPROPERTIES;

inline constexpr auto kEAXReverbParameters = effect_parameters({
    {"density", kFloat, AL_EAXREVERB_DENSITY, 1, offsetof(Room, flDensity)},
    {"diffusion", kFloat, AL_EAXREVERB_DIFFUSION, 1, offsetof(Room, flDiffusion)},
    {"gain", kFloat, AL_EAXREVERB_GAIN, 0.32f, offsetof(Room, flGain)},
    {"gain_hf", kFloat, AL_EAXREVERB_GAINHF, 0.89f, offsetof(Room, flGainHF)},
    {"gain_lf", kFloat, AL_EAXREVERB_GAINLF, 1, offsetof(Room, flGainLF)},
    {"decay_time", kFloat, AL_EAXREVERB_DECAY_TIME, 1.49f, offsetof(Room, flDecayTime)},
    {"decay_hf_ratio", kFloat, AL_EAXREVERB_DECAY_HFRATIO, 0.83f, offsetof(Room, flDecayHFRatio)},
    {"reflections_gain", kFloat, AL_EAXREVERB_REFLECTIONS_GAIN, 0.05f, offsetof(Room, flReflectionsGain)},
    {"reflections_delay", kFloat, AL_EAXREVERB_REFLECTIONS_DELAY, 0.007f, offsetof(Room, flReflectionsDelay)},
    {"late_reverb_gain", kFloat, AL_EAXREVERB_LATE_REVERB_GAIN, 1.26f, offsetof(Room, flLateReverbGain)},
    {"late_reverb_delay", kFloat, AL_EAXREVERB_LATE_REVERB_DELAY, 0.011f, offsetof(Room, flLateReverbDelay)},
    {"air_absorb_gain_hf", kFloat, AL_EAXREVERB_AIR_ABSORPTION_GAINHF, 0.994f,
     offsetof(Room, flAirAbsorptionGainHF)},
    {"room_rolloff_factor", kFloat, AL_EAXREVERB_ROOM_ROLLOFF_FACTOR, 0, offsetof(Room, flRoomRolloffFactor)},
    {"decay_hf_limit", kFlag, AL_EAXREVERB_DECAY_HFLIMIT, 1, offsetof(Room, iDecayHFLimit)},
    {"decay_lf_ratio", kFloat, AL_EAXREVERB_DECAY_LFRATIO, 1, offsetof(Room, flDecayLFRatio)},
    {"reflections_pan", kVec3, AL_EAXREVERB_REFLECTIONS_PAN, 0, offsetof(Room, flReflectionsPan)},
    {"late_reverb_pan", kVec3, AL_EAXREVERB_LATE_REVERB_PAN, 0, offsetof(Room, flLateReverbPan)},
    {"echo_time", kFloat, AL_EAXREVERB_ECHO_TIME, 0.25f, offsetof(Room, flEchoTime)},
    {"echo_depth", kFloat, AL_EAXREVERB_ECHO_DEPTH, 0, offsetof(Room, flEchoDepth)},
    {"modulation_time", kFloat, AL_EAXREVERB_MODULATION_TIME, 0.25f, offsetof(Room, flModulationTime)},
    {"modulation_depth", kFloat, AL_EAXREVERB_MODULATION_DEPTH, 0, offsetof(Room, flModulationDepth)},
    {"hf_reference", kFloat, AL_EAXREVERB_HFREFERENCE, 5000, offsetof(Room, flHFReference)},
    {"lf_reference", kFloat, AL_EAXREVERB_LFREFERENCE, 250, offsetof(Room, flLFReference)},
});

inline constexpr auto kReverbParameters = effect_parameters({
    {"density", kFloat, AL_REVERB_DENSITY, 1, offsetof(Room, flDensity)},
    {"diffusion", kFloat, AL_REVERB_DIFFUSION, 1, offsetof(Room, flDiffusion)},
    {"gain", kFloat, AL_REVERB_GAIN, 0.32f, offsetof(Room, flGain)},
    {"gain_hf", kFloat, AL_REVERB_GAINHF, 0.89f, offsetof(Room, flGainHF)},
    {"decay_time", kFloat, AL_REVERB_DECAY_TIME, 1.49f, offsetof(Room, flDecayTime)},
    {"decay_hf_ratio", kFloat, AL_REVERB_DECAY_HFRATIO, 0.83f, offsetof(Room, flDecayHFRatio)},
    {"reflections_gain", kFloat, AL_REVERB_REFLECTIONS_GAIN, 0.05f, offsetof(Room, flReflectionsGain)},
    {"reflections_delay", kFloat, AL_REVERB_REFLECTIONS_DELAY, 0.007f, offsetof(Room, flReflectionsDelay)},
    {"late_reverb_gain", kFloat, AL_REVERB_LATE_REVERB_GAIN, 1.26f, offsetof(Room, flLateReverbGain)},
    {"late_reverb_delay", kFloat, AL_REVERB_LATE_REVERB_DELAY, 0.011f, offsetof(Room, flLateReverbDelay)},
    {"air_absorb_gain_hf", kFloat, AL_REVERB_AIR_ABSORPTION_GAINHF, 0.994f,
     offsetof(Room, flAirAbsorptionGainHF)},
    {"room_rolloff_factor", kFloat, AL_REVERB_ROOM_ROLLOFF_FACTOR, 0, offsetof(Room, flRoomRolloffFactor)},
    {"decay_hf_limit", kFlag, AL_REVERB_DECAY_HFLIMIT, 1, offsetof(Room, iDecayHFLimit)},
});

inline constexpr auto kAutowahParameters = effect_parameters({
    {"attack_time", kFloat, AL_AUTOWAH_ATTACK_TIME, 0.06f},
    {"release_time", kFloat, AL_AUTOWAH_RELEASE_TIME, 0.06f},
    {"peak_gain", kFloat, AL_AUTOWAH_PEAK_GAIN, 11.22f},
    {"resonance", kFloat, AL_AUTOWAH_RESONANCE, 1000},
});

inline constexpr auto kChorusParameters = effect_parameters({
    {"waveform", kInt, AL_CHORUS_WAVEFORM, 1},
    {"phase", kInt, AL_CHORUS_PHASE, 90},
    {"rate", kFloat, AL_CHORUS_RATE, 1.1f},
    {"depth", kFloat, AL_CHORUS_DEPTH, 0.1f},
    {"feedback", kFloat, AL_CHORUS_FEEDBACK, 0.25f},
    {"delay", kFloat, AL_CHORUS_DELAY, 0.016f},
});

inline constexpr auto kCompressorParameters = effect_parameters({
    {"enable", kFlag, AL_COMPRESSOR_ONOFF, 1},
});

inline constexpr auto kDistortionParameters = effect_parameters({
    {"edge", kFloat, AL_DISTORTION_EDGE, 0.2f},
    {"gain", kFloat, AL_DISTORTION_GAIN, 0.05f},
    {"lowpass_cutoff", kFloat, AL_DISTORTION_LOWPASS_CUTOFF, 8000},
    {"eq_center", kFloat, AL_DISTORTION_EQCENTER, 3600},
    {"eq_bandwidth", kFloat, AL_DISTORTION_EQBANDWIDTH, 3600},
});

inline constexpr auto kEchoParameters = effect_parameters({
    {"delay", kFloat, AL_ECHO_DELAY, 0.1f},
    {"lr_delay", kFloat, AL_ECHO_LRDELAY, 0.1f},
    {"damping", kFloat, AL_ECHO_DAMPING, 0.5f},
    {"feedback", kFloat, AL_ECHO_FEEDBACK, 0.5f},
    {"spread", kFloat, AL_ECHO_SPREAD, -1},
});

inline constexpr auto kEqualizerParameters = effect_parameters({
    {"low_cutoff", kFloat, AL_EQUALIZER_LOW_CUTOFF, 200},
    {"low_gain", kFloat, AL_EQUALIZER_LOW_GAIN, 1},
    {"mid1_center", kFloat, AL_EQUALIZER_MID1_CENTER, 500},
    {"mid1_gain", kFloat, AL_EQUALIZER_MID1_GAIN, 1},
    {"mid1_width", kFloat, AL_EQUALIZER_MID1_WIDTH, 1},
    {"mid2_center", kFloat, AL_EQUALIZER_MID2_CENTER, 3000},
    {"mid2_gain", kFloat, AL_EQUALIZER_MID2_GAIN, 1},
    {"mid2_width", kFloat, AL_EQUALIZER_MID2_WIDTH, 1},
    {"high_cutoff", kFloat, AL_EQUALIZER_HIGH_CUTOFF, 6000},
    {"high_gain", kFloat, AL_EQUALIZER_HIGH_GAIN, 1},
});

inline constexpr auto kFlangerParameters = effect_parameters({
    {"waveform", kInt, AL_FLANGER_WAVEFORM, 1},
    {"phase", kInt, AL_FLANGER_PHASE, 0},
    {"rate", kFloat, AL_FLANGER_RATE, 0.27f},
    {"depth", kFloat, AL_FLANGER_DEPTH, 1},
    {"feedback", kFloat, AL_FLANGER_FEEDBACK, -0.5f},
    {"delay", kFloat, AL_FLANGER_DELAY, 0.002f},
});

inline constexpr auto kModulatorParameters = effect_parameters({
    {"frequency", kFloat, AL_RING_MODULATOR_FREQUENCY, 440},
    {"high_pass_cutoff", kFloat, AL_RING_MODULATOR_HIGHPASS_CUTOFF, 800},
    {"waveform", kInt, AL_RING_MODULATOR_WAVEFORM, 0},
});

inline constexpr auto kDedicatedParameters = effect_parameters({
    {"gain", kFloat, AL_DEDICATED_GAIN, 1},
});

struct EffectKind {
    const char *name;
    int32_t value;
    const char *record; // the member of scripts' EffectData
    int32_t id;         // OpenAL's
    std::span<const EffectParameter> parameters;
};

inline constexpr EffectKind kEffectKinds[] = {
    {"kEAXReverb", kEAXReverb, "eaxreverb", AL_EFFECT_EAXREVERB, kEAXReverbParameters},
    {"kReverb", kReverb, "reverb", AL_EFFECT_REVERB, kReverbParameters},
    {"kAutowah", kAutowah, "autowah", AL_EFFECT_AUTOWAH, kAutowahParameters},
    {"kChorus", kChorus, "chorus", AL_EFFECT_CHORUS, kChorusParameters},
    {"kCompressor", kCompressor, "compressor", AL_EFFECT_COMPRESSOR, kCompressorParameters},
    {"kDistortion", kDistortion, "distortion", AL_EFFECT_DISTORTION, kDistortionParameters},
    {"kEcho", kEcho, "echo", AL_EFFECT_ECHO, kEchoParameters},
    {"kEqualizer", kEqualizer, "equalizer", AL_EFFECT_EQUALIZER, kEqualizerParameters},
    {"kFlanger", kFlanger, "flanger", AL_EFFECT_FLANGER, kFlangerParameters},
    {"kModulator", kModulator, "modulator", AL_EFFECT_RING_MODULATOR, kModulatorParameters},
    {"kLowFrequency", kLowFrequency, "low_frequency", AL_EFFECT_DEDICATED_LOW_FREQUENCY_EFFECT,
     kDedicatedParameters},
    {"kDialogue", kDialogue, "dialogue", AL_EFFECT_DEDICATED_DIALOGUE, kDedicatedParameters},
};
