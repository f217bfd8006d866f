/*
 * Keeps an effect's values twice: as raw bytes in its data, which audio presets can store, and in
 * an OpenAL effect object. A table for each type says where a parameter lies in the bytes, in
 * which form, and what OpenAL calls it; all access goes through that table. Setting a value writes
 * the bytes, sends them on and raises the revision, by which the holder of a slot sees that its
 * copy is old.
 */
#include "objs/sound/tuvo_audioeffect.h"

#include "objs/math/tuvo_number.h"
#include "objs/math/tuvo_vector.h"
#include "objs/sound/tuvo_effecttype.h"
#include "objs/sound/tuvo_openal.h"

#include <cstring>

// The revision starts from a new uid instead of 0, so a number remembered from another effect is
// unlikely to match. The OpenAL effect must exist before AudioEffectSetType, which sends the type
// to it.
AudioEffect *AudioEffectNew(const char *name, int32_t type) {
    AudioEffect *effect = new AudioEffect;
    effect->asset = LibBindAsset(name, effect);
    effect->revision = UtilsNewUid();
    ProfilerCall("SfxGenEffects", alGenEffects, 1, &effect->effect_id);
    AudioEffectSetType(effect, type);
    return effect;
}

AudioEffect *AudioEffectFree(AudioEffect *effect) {
    if (!AssetRelease(effect)) return effect;
    ProfilerCall("SfxDeleteEffects", alDeleteEffects, 1, &effect->effect_id);
    RefRetire(effect);
    return nullptr;
}

// A type outside the table has no parameters, so loops over them do nothing.
static std::span<const EffectParameter> get_parameters(const EffectData &data) {
    if (data.type < 0 || size_t(data.type) >= std::size(kEffectKinds)) return {}; // in a stored preset
    return kEffectKinds[data.type].parameters;
}

// Copied, because the place in the bytes needn't be aligned for the value.
template <class Value> static Value read(const void *place) {
    Value value;
    memcpy(&value, place, sizeof value);
    return value;
}

// Every form passes through a vec3, single numbers in x. Integers become floats on the way, which
// is exact up to 16777216.
static vec3 get_value(const EffectData &data, const EffectParameter &parameter) {
    const uint8_t *place = data.values + parameter.place;
    switch (parameter.form) {
    case kVec3:
        return read<vec3>(place);
    case kFloat:
        return {read<float>(place)};
    case kInt:
        return {float(read<int32_t>(place))};
    default:
        return {float(*place)};
    }
}

static void put_value(EffectData *data, const EffectParameter &parameter, vec3 value) {
    uint8_t *place = data->values + parameter.place;
    int32_t integer = NumberToInt(value.x);
    if (parameter.form == kFlag) {
        *place = value.x != 0;
    } else {
        // For a float the copy begins at the vector's start, which is x. An integer must be
        // converted first, as its bytes differ from the float's.
        const void *bytes = parameter.form == kInt ? static_cast<void *>(&integer) : &value;
        memcpy(place, bytes, effect_form_size(parameter.form));
    }
}

// A type outside the table becomes 0. The whole data is replaced, so that no bytes of the former
// type are read as values of the new one.
void AudioEffectSetType(AudioEffect *effect, int32_t type) {
    effect->data = {.type = type > 0 && size_t(type) < std::size(kEffectKinds) ? type : 0};
    ProfilerCall("SfxEffecti", alEffecti, effect->effect_id, AL_EFFECT_TYPE,
                 kEffectKinds[effect->data.type].id);
    // OpenAL sets its own to the same.
    for (const EffectParameter &parameter : get_parameters(effect->data)) {
        float initial = parameter.initial;
        put_value(&effect->data, parameter, {initial, initial, initial});
    }
}

// Flags are sent as integers, like kInt; OpenAL has no call of its own for them.
static void send_value(const AudioEffect &effect, const EffectParameter &parameter) {
    vec3 value = get_value(effect.data, parameter);
    if (parameter.form == kVec3) {
        ProfilerCall("SfxEffectfv", alEffectfv, effect.effect_id, parameter.id, &value.x);
    } else if (parameter.form == kFloat) {
        ProfilerCall("SfxEffectf", alEffectf, effect.effect_id, parameter.id, value.x);
    } else {
        ProfilerCall("SfxEffecti", alEffecti, effect.effect_id, parameter.id, NumberToInt(value.x));
    }
}

vec3 AudioEffectGetValue(const AudioEffect &effect, const EffectParameter &parameter) {
    return get_value(effect.data, parameter);
}

void AudioEffectSetValue(AudioEffect *effect, const EffectParameter &parameter, vec3 value) {
    std::span<const EffectParameter> parameters = get_parameters(effect->data);
    // The parameter is recognised by its address, so it must be the table's own entry and not a
    // copy. One of another type would write to a place that means something else here.
    if (&parameter < parameters.data() || &parameter >= parameters.data() + parameters.size()) return;
    put_value(&effect->data, parameter, value);
    send_value(*effect, parameter);
    ++effect->revision;
}

// Works when all three use the same table, told by its address. At a transition of 0.25, the
// values 1 and 3 give 1.5. A flag between 0 and 1 gets 0.25, which put_value stores as set, so it
// is on as soon as the transition leaves 0.
void AudioEffectBlend(AudioEffect *effect, const EffectData &from, const EffectData &to, float transition) {
    std::span<const EffectParameter> parameters = get_parameters(effect->data);
    if (get_parameters(from).data() != parameters.data() || get_parameters(to).data() != parameters.data())
        return;
    for (const EffectParameter &parameter : parameters) {
        vec3 a = get_value(from, parameter), b = get_value(to, parameter);
        AudioEffectSetValue(effect, parameter, VecLerp(a, b, transition));
    }
}

// Room has its own layout, reached by the offset in parameter.room. A flag is a whole int there,
// but one byte in the effect's data.
static vec3 get_room_value(const Room &room, const EffectParameter &parameter) {
    const char *place = reinterpret_cast<const char *>(&room) + parameter.room;
    if (parameter.form == kVec3) return read<vec3>(place);
    return {parameter.form == kFlag ? float(read<int>(place)) : read<float>(place)};
}

bool AudioEffectSetReverbPreset(AudioEffect *effect, int32_t preset) {
    std::span<const EffectParameter> parameters = get_parameters(effect->data);
    if (effect->data.type != kEAXReverb && effect->data.type != kReverb) return false;
    // An unknown preset falls back to the first and still counts as success.
    if (preset < 0 || size_t(preset) >= std::size(kReverbPreset)) preset = 0;
    for (const EffectParameter &parameter : parameters) {
        put_value(&effect->data, parameter, get_room_value(kReverbPreset[preset].properties, parameter));
        send_value(*effect, parameter);
    }
    // Raised once after all values, where AudioEffectSetValue would raise it for each.
    ++effect->revision;
    return true;
}

static void write_value(const EffectParameter &parameter, vec3 value, LuaText *text) {
    switch (parameter.form) {
    case kVec3:
        return LuaTextMembers(text, "dat", {{parameter.name, value}});
    case kFloat:
        return LuaTextMembers(text, "dat", {{parameter.name, value.x}});
    case kInt:
        return LuaTextMembers(text, "dat", {{parameter.name, NumberToInt(value.x)}});
    case kFlag:
        return LuaTextMembers(text, "dat", {{parameter.name, value.x != 0}});
    }
}

// The type is used as an index unchecked and relies on AudioEffectSetType to keep it in range. The
// asset must be there, as its name is written.
void AudioEffectWriteLua(const AudioEffect *effect, LuaText *text) {
    const EffectKind &kind = kEffectKinds[effect->data.type];
    LuaTextLocal(text, "afx", "AudioEffect.New(%q,%d)", effect->asset->name, kind.value);
    LuaTextLocal(text, "dat", "afx.data.%s", kind.record);
    for (const EffectParameter &parameter : kind.parameters) {
        write_value(parameter, get_value(effect->data, parameter), text);
    }
}
