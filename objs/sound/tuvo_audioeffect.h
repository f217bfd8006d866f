// The audio effect asset: what sounds are sent through while it sits in a slot of the audio layer.
//
// OpenAL copies an effect's values when it is put into a slot. Whoever did that compares the effect's
// revision with the one that it saw then.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/math/tuvo_types.h"

struct EffectParameter;

enum EffectType : int32_t {
    kEAXReverb,
    kReverb,
    kAutowah,
    kChorus,
    kCompressor,
    kDistortion,
    kEcho,
    kEqualizer,
    kFlanger,
    kModulator,
    kLowFrequency,
    kDialogue,
};

// Audio presets store these bytes. What the values mean depends on the type: see tuvo_effecttype.h.
struct EffectData {
    int32_t type = kEAXReverb;
    uint8_t values[116] = {};
};

struct AudioEffect {
    Asset *asset = nullptr;
    uint32_t effect_id = 0;
    int32_t slot_index = -1; // of the slot that holds it
    uint32_t revision = 0;   // rises with every change
    EffectData data;
};

AudioEffect *AudioEffectNew(const char *name, int32_t type); // a name, or null
AudioEffect *AudioEffectFree(AudioEffect *effect);           // null when it was freed
void AudioEffectSetType(AudioEffect *effect, int32_t type);  // with the type's initial values

// A vector, or one number in its x.
vec3 AudioEffectGetValue(const AudioEffect &effect, const EffectParameter &parameter);
// Does nothing to effects of other types than the parameter's.
void AudioEffectSetValue(AudioEffect *effect, const EffectParameter &parameter, vec3 value);
// Between the values of two others, as far as all three have the same parameters.
void AudioEffectBlend(AudioEffect *effect, const EffectData &from, const EffectData &to, float transition);
bool AudioEffectSetReverbPreset(AudioEffect *effect, int32_t preset); // false when the effect is no reverb

void AudioEffectWriteLua(const AudioEffect *effect, LuaText *text);
