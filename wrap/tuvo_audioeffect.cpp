#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_number.h"
#include "objs/sound/tuvo_effecttype.h"

// An effect as the record of its type's values. Scripts may keep one while the effect takes another type.
template <EffectType> struct EffectRecord : AudioEffect {};

template <EffectForm> struct effect_value { using type = float; };
template <> struct effect_value<kInt> { using type = int32_t; };
template <> struct effect_value<kFlag> { using type = bool; };
template <> struct effect_value<kVec3> { using type = vec3; };

template <EffectType Type, size_t Index> struct EffectMember {
    static constexpr const EffectParameter &kParameter = kEffectKinds[Type].parameters[Index];
    using Value = typename effect_value<kParameter.form>::type;

    static Value get(EffectRecord<Type> *record) {
        vec3 value = AudioEffectGetValue(*record, kParameter);
        if constexpr (kParameter.form == kVec3) {
            return value;
        } else {
            return NumberTo<Value>(value.x);
        }
    }
    static void set(EffectRecord<Type> *record, Value value) {
        if constexpr (kParameter.form == kVec3) {
            AudioEffectSetValue(record, kParameter, value);
        } else {
            AudioEffectSetValue(record, kParameter, {float(value)});
        }
    }
};

// Both dedicated types have the same record.
template <EffectType Type, EffectType Record = Type> static ScriptMember record() {
    return property(
        kEffectKinds[Type].record, +[](EffectData *data) -> EffectRecord<Record> * {
            if (data->type != Type) return nullptr;
            char *effect = reinterpret_cast<char *>(data) - offsetof(AudioEffect, data);
            return reinterpret_cast<EffectRecord<Record> *>(effect);
        });
}

static const ScriptMember kEffectData[] = {
    number("type", &EffectData::type, kReadOnly),
    record<kEAXReverb>(),
    record<kReverb>(),
    record<kAutowah>(),
    record<kChorus>(),
    record<kCompressor>(),
    record<kDistortion>(),
    record<kEcho>(),
    record<kEqualizer>(),
    record<kFlanger>(),
    record<kModulator>(),
    record<kLowFrequency>(),
    record<kDialogue, kLowFrequency>(),
};

static const ScriptMember kAudioEffect[] = {
    reference("asset", &AudioEffect::asset),
    number("slot_index", &AudioEffect::slot_index, kReadOnly),
    view("data", &AudioEffect::data, kReadOnly),
    method("SetType", AudioEffectSetType).expects("EffectType const"),
    method("SetReverbPreset", AudioEffectSetReverbPreset).expects("ReverbPreset const"),
};

template <EffectType Type, size_t... I>
static std::vector<ScriptMember> make_members(std::index_sequence<I...>) {
    return {property(kEffectKinds[Type].parameters[I].name, nullptr, EffectMember<Type, I>::get,
                     EffectMember<Type, I>::set)...};
}

template <EffectType Type> static ScriptClass record_class(const char *name) {
    constexpr size_t kCount = kEffectKinds[Type].parameters.size();
    static const std::vector<ScriptMember> members = make_members<Type>(std::make_index_sequence<kCount>());
    return script_class<EffectRecord<Type>>(name, members, kZeroIsFalse);
}

static const ScriptClass kClasses[] = {
    script_class<AudioEffect>("AudioEffect", kAudioEffect),
    script_class<EffectData>("EffectData", kEffectData),
    record_class<kEAXReverb>("EAXReverbEffect"),
    record_class<kReverb>("ReverbEffect"),
    record_class<kAutowah>("AutowahEffect"),
    record_class<kChorus>("ChorusEffect"),
    record_class<kCompressor>("CompressorEffect"),
    record_class<kDistortion>("DistortionEffect"),
    record_class<kEcho>("EchoEffect"),
    record_class<kEqualizer>("EqualizerEffect"),
    record_class<kFlanger>("FlangerEffect"),
    record_class<kModulator>("ModulatorEffect"),
    record_class<kLowFrequency>("DedicatedEffect"),
};

static const ScriptGroup kGroups[] = {
    {"_kEffectType", "EffectType", kScriptConstants<kEffectKinds>},
    {"_kReverbPreset", "ReverbPreset", kScriptConstants<kReverbPreset>},
};
static const ScriptMember kFunctions[] = {method("New", AudioEffectNew).expects(",EffectType const")};

extern const ScriptModule kAudioEffectModule = {
    .name = "AudioEffect", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
