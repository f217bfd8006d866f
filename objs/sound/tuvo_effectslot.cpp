#include "objs/sound/tuvo_effectslot.h"

#include "objs/sound/tuvo_sfx.h"

#include <algorithm>

void sfx_open_slots() {
    for (SfxEffectSlot &slot : sfx->effect_slots) {
        ProfilerCall("SfxGenAuxiliaryEffectSlots", alGenAuxiliaryEffectSlots, 1, &slot.slot_id);
    }
}

void sfx_reset_slots() {
    SfxClearAudioEffects();
    for (SfxEffectSlot &slot : sfx->effect_slots) {
        slot.gain = 1;
        ProfilerCall("SfxAuxiliaryEffectSlotf", alAuxiliaryEffectSlotf, slot.slot_id, AL_EFFECTSLOT_GAIN,
                     slot.gain);
    }
    sfx->effectslot_mask = _Sfx().effectslot_mask;
}

void sfx_close_slots() {
    SfxClearAudioEffects();
    for (SfxEffectSlot &slot : sfx->effect_slots) {
        ProfilerCall("SfxDeleteAuxiliaryEffectSlots", alDeleteAuxiliaryEffectSlots, 1, &slot.slot_id);
    }
}

bool SfxSetAudioEffect(uint8_t slot, AudioEffect *effect) {
    auto holds = [&](const SfxEffectSlot &each) { return each.effect == effect; };
    if (slot >= kEffectSlotCount) return false;
    if (effect && std::ranges::any_of(sfx->effect_slots, holds)) return false;
    sfx->effect_slots[slot].effect = effect;
    return true;
}

void SfxClearAudioEffects() {
    for (SfxEffectSlot &slot : sfx->effect_slots) slot.effect = nullptr;
}

bool SfxSetAudioEffectGain(uint8_t slot, float gain) {
    if (slot >= kEffectSlotCount || !(sfx->effectslot_mask & 1u << slot)) return false;
    sfx->effect_slots[slot].gain = gain;
    return true;
}

void SfxWriteEffects(LuaText *text) {
    // Only enabled slots take a gain.
    const uint32_t all = _Sfx().effectslot_mask;
    LuaTextMembers(text, "Sfx", {{"effectslot_mask", int32_t(all)}});
    for (int i = 0; i < int(std::size(sfx->effect_slots)); ++i) {
        const SfxEffectSlot &slot = sfx->effect_slots[i];
        if (uint32_t uid = slot.effect.uid()) {
            LuaTextPrint(text, "Sfx:SetAudioEffect(%d,Lib:GetAudioEffect(%u))\n", i, uid);
        } else {
            LuaTextPrint(text, "Sfx:SetAudioEffect(%d,nil)\n", i);
        }
        LuaTextPrint(text, "Sfx:SetAudioEffectGain(%d,%f)\n", i, slot.gain);
    }
    if (sfx->effectslot_mask == all) return;
    LuaTextPrint(text, "Sfx.effectslot_mask=0\n"); // a positive number only sets its bits
    LuaTextMembers(text, "Sfx", {{"effectslot_mask", int32_t(sfx->effectslot_mask)}});
}
