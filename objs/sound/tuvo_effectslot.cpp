#include "objs/sound/tuvo_effectslot.h"

#include "objs/sound/tuvo_sfx.h"

#include <algorithm>
#include <cmath>

static void send_effect(const SfxEffectSlot &slot, uint32_t effect_id) {
    ProfilerCall("SfxAuxiliaryEffectSloti", alAuxiliaryEffectSloti, slot.slot_id, AL_EFFECTSLOT_EFFECT,
                 ALint(effect_id));
}

static void send_gain(const SfxEffectSlot &slot, float gain) {
    ProfilerCall("SfxAuxiliaryEffectSlotf", alAuxiliaryEffectSlotf, slot.slot_id, AL_EFFECTSLOT_GAIN, gain);
}

void sfx_open_slots() {
    for (SfxEffectSlot &slot : sfx->effect_slots) {
        ProfilerCall("SfxGenAuxiliaryEffectSlots", alGenAuxiliaryEffectSlots, 1, &slot.slot_id);
    }
}

void sfx_reset_slots() {
    SfxClearAudioEffects();
    for (SfxEffectSlot &slot : sfx->effect_slots) {
        slot.gain = 1;
        send_gain(slot, slot.gain);
    }
    sfx->effectslot_mask = _Sfx().effectslot_mask;
}

void sfx_close_slots() {
    SfxClearAudioEffects();
    for (SfxEffectSlot &slot : sfx->effect_slots) {
        ProfilerCall("SfxDeleteAuxiliaryEffectSlots", alDeleteAuxiliaryEffectSlots, 1, &slot.slot_id);
    }
}

static void empty_slot(SfxEffectSlot *slot) {
    if (slot->effect) slot->effect->slot_index = -1;
    slot->effect = AssetUse<AudioEffect>();
    slot->effect_revision = 0;
}

bool SfxSetAudioEffect(uint8_t index, AudioEffect *effect) {
    if (index >= kEffectSlotCount || (effect && effect->slot_index != -1)) return false;
    SfxEffectSlot *slot = &sfx->effect_slots[index];
    empty_slot(slot);
    slot->effect = effect;
    if (effect) {
        effect->slot_index = index;
    } else {
        send_effect(*slot, AL_EFFECT_NULL);
    }
    return true;
}

void SfxClearAudioEffects() {
    for (SfxEffectSlot &slot : sfx->effect_slots) {
        empty_slot(&slot);
        send_effect(slot, AL_EFFECT_NULL);
    }
}

bool SfxSetAudioEffectGain(uint8_t index, float gain) {
    if (index >= kEffectSlotCount || !(sfx->effectslot_mask & 1u << index)) return false;
    sfx->effect_slots[index].gain = gain;
    send_gain(sfx->effect_slots[index], gain);
    return true;
}

void SfxUpdateEffects() {
    for (size_t i = 0; i < kEffectSlotCount; ++i) {
        SfxEffectSlot &slot = sfx->effect_slots[i];
        if (slot.effect && slot.effect->revision != slot.effect_revision) {
            slot.effect_revision = slot.effect->revision;
            send_effect(slot, slot.effect->effect_id);
        }
        bool is_enabled = sfx->effectslot_mask & 1u << i;
        if (is_enabled ? slot.gain < 0 : slot.gain > 0) {
            slot.gain = -slot.gain;
            send_gain(slot, std::max(slot.gain, 0.0f));
        }
    }
}

void SfxWriteEffects(LuaText *text) {
    // Only enabled slots take a gain, and an effect has to leave its slot before it goes into another.
    const uint32_t all = _Sfx().effectslot_mask;
    LuaTextMembers(text, "Sfx", {{"effectslot_mask", int32_t(all)}});
    LuaTextPrint(text, "Sfx:ClearAudioEffects()\n");
    for (int i = 0; i < int(kEffectSlotCount); ++i) {
        const SfxEffectSlot &slot = sfx->effect_slots[i];
        if (uint32_t uid = slot.effect.uid())
            LuaTextPrint(text, "Sfx:SetAudioEffect(%d,Lib:GetAudioEffect(%u))\n", i, uid);
        LuaTextPrint(text, "Sfx:SetAudioEffectGain(%d,%f)\n", i, std::abs(slot.gain));
    }
    if (sfx->effectslot_mask == all) return;
    LuaTextPrint(text, "Sfx.effectslot_mask=0\n"); // a positive number only sets its bits
    LuaTextMembers(text, "Sfx", {{"effectslot_mask", int32_t(sfx->effectslot_mask)}});
}
