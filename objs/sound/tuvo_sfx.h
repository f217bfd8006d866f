// The audio layer's settings, as a project saves them.
#pragma once

#include "objs/sound/tuvo_audioeffect.h"

// What the device is opened with.
struct SfxConfig {
    uint32_t frequency = 44100; // Hz
    uint32_t stereo_sources = 1;
    uint32_t auxiliary_sends = 4; // of each source
    bool hrtf = true;

    bool operator==(const SfxConfig &) const = default;
};

enum DistanceModel : int32_t {
    kNoDistanceAttenuation,
    kInverseDistance,
    kInverseDistanceClamped,
    kLinearDistance,
    kLinearDistanceClamped,
    kExponentDistance,
    kExponentDistanceClamped,
    kInverseExponentDistance, // this and the following are for energy fields only
    kInverseExponentDistanceClamped,
    kDefaultAttenuation,
    kCustomCurve,
};

struct SfxSettings {
    int32_t distance_model = kInverseDistanceClamped;
    bool source_model = false; // each source has a model of its own
    float speed_of_sound = 343.3f;
    float doppler_factor = 1;
    float doppler_velocity = 1;
};

struct SfxEffectSlot {
    AssetUse<AudioEffect> effect;
    float gain = 1;
};

struct _Sfx {
    uint32_t effectslot_mask = 15; // a bit for each slot that is enabled
    SfxConfig soundconfig;
    SfxSettings soundsettings;
    SfxEffectSlot effect_slots[4];
};

extern _Sfx *sfx; // null before SfxInit and after SfxExit

void SfxInit(const SfxConfig &config = {}); // again for another configuration: all else starts anew
void SfxExit();

// False when there is no such slot, or when the effect sits in one already. Null empties the slot.
bool SfxSetAudioEffect(uint8_t slot, AudioEffect *effect);
void SfxClearAudioEffects();
bool SfxSetAudioEffectGain(uint8_t slot, float gain); // false when the slot isn't enabled

void SfxWriteLua(LuaText *text);
void SfxWriteEffects(LuaText *text); // only the slots
