// The four auxiliary effect slots of the audio layer. Sound sources send a part of their signal to them, and
// what is heard of it is up to the effect that sits there.
#pragma once

#include "objs/base/tuvo_luatext.h"
#include "objs/sound/tuvo_audioeffect.h"

inline constexpr size_t kEffectSlotCount = 4;

struct SfxEffectSlot {
    AssetUse<AudioEffect> effect;
    uint32_t effect_revision = 0; // of the effect when OpenAL took its values; 0 before
    uint32_t slot_id = 0;         // OpenAL's
    float gain = 1;               // negative while the slot is disabled and nothing is heard of it
};

// False when there is no such slot, or when the effect sits in one already. Null empties the slot. An effect
// is heard from the next frame on.
bool SfxSetAudioEffect(uint8_t slot, AudioEffect *effect);
void SfxClearAudioEffects();
bool SfxSetAudioEffectGain(uint8_t slot, float gain); // false when the slot isn't enabled

void SfxUpdateEffects(); // once a frame: OpenAL learns of effects and slots that have changed

void SfxWriteEffects(LuaText *text); // the lines that set the slots

void sfx_open_slots();  // with the device
void sfx_reset_slots(); // all empty, enabled and at full gain
void sfx_close_slots();
