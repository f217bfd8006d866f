#include "objs/lib/tuvo_lib.h"
#include "objs/sound/tuvo_effecttype.h"
#include "objs/sound/tuvo_sfx.h"
#include "tests/app_fixture.h"
#include "tests/written.h"

#include <algorithm>

struct AudioEffectTest : AppTest {};

static vec3 sent_value(const AudioEffect &effect, const EffectParameter &parameter) {
    vec3 value;
    int32_t integer = 0;
    switch (parameter.form) {
    case kVec3:
        alGetEffectfv(effect.effect_id, parameter.id, &value.x);
        return value;
    case kFloat:
        alGetEffectf(effect.effect_id, parameter.id, &value.x);
        return value;
    default:
        alGetEffecti(effect.effect_id, parameter.id, &integer);
        return {float(integer)};
    }
}

TEST_F(AudioEffectTest, TheTableAgreesWithOpenAL) {
    AudioEffect *effect = AudioEffectNew(nullptr, kEAXReverb);
    auto expect_same = [&](const EffectKind &kind) {
        for (const EffectParameter &parameter : kind.parameters) {
            EXPECT_EQ(AudioEffectGetValue(*effect, parameter), sent_value(*effect, parameter))
                << kind.name << ' ' << parameter.name;
        }
    };
    for (const EffectKind &kind : kEffectKinds) {
        AudioEffectSetType(effect, kind.value);
        expect_same(kind);
        for (const EffectParameter &parameter : kind.parameters) {
            vec3 value = AudioEffectGetValue(*effect, parameter);
            AudioEffectSetValue(effect, parameter, {value.x * 0.99f, 0, 0});
        }
        expect_same(kind);
        EXPECT_EQ(AudioEffectSetReverbPreset(effect, 23), kind.value <= kReverb);
        expect_same(kind);
    }
    EXPECT_EQ(alGetError(), AL_NO_ERROR);
    AudioEffectFree(effect);
}

TEST_F(AudioEffectTest, SavedOnesAreWhatTheyWere) {
    LibAddAsset("hall", AssetType::kAudioEffect);
    for (const EffectKind &kind : kEffectKinds) {
        AudioEffect *effect = AudioEffectNew("hall", kind.value);
        for (const EffectParameter &parameter : kind.parameters)
            AudioEffectSetValue(effect, parameter, {parameter.initial * 0.5f, 0.25f, 0.125f});
        std::string text = WrittenText(AudioEffectWriteLua, effect);
        EXPECT_EQ(LvmRun(nullptr, text, "hall"), kLvmCompleted);
        AudioEffect *loaded = LibGetAudioEffect("hall");
        EXPECT_NE(loaded, effect);
        EXPECT_EQ(WrittenText(AudioEffectWriteLua, loaded), text);
        EXPECT_EQ(loaded->data.type, kind.value);
        for (AudioEffect *each : {effect, loaded}) EXPECT_EQ(AudioEffectFree(each), nullptr);
    }
}

TEST_F(AudioEffectTest, SavedSlotsAreWhatTheyWere) {
    LibAddAsset("hall@21", AssetType::kAudioEffect);
    run("fx=AudioEffect.New('hall',0) Sfx:SetAudioEffect(1,fx) Sfx:SetAudioEffectGain(1,.5) "
        "Sfx.effectslot_mask=-2 return 0");
    SfxUpdateEffects();
    std::string text = WrittenText(SfxWriteEffects);
    run("Sfx:ClearAudioEffects() Sfx:SetAudioEffect(2,fx) Sfx.effectslot_mask=15 return 0");
    EXPECT_EQ(LvmRun(nullptr, text, "slots"), kLvmCompleted);
    SfxUpdateEffects();
    EXPECT_EQ(run("fx.slot_index..' '..Sfx:GetEffectSlotGain(1)..' '..Sfx.effectslot_mask"), "1 -0.5 13");
}

TEST_F(AudioEffectTest, Scripts) {
    ExpectScripts({
        {"fx=AudioEffect.New(nil,AudioEffect.EffectType.kEcho) data=fx.data return data.type", "6"},
        {"tostring(fx.asset)..fx.slot_index..data.echo.spread", "nil-1-1"},
        {"data.chorus", "nil"},
        {"data.echo.delay=2.5 return data.echo.delay", "2.5"}, // OpenAL refuses it
        {"echo=data.echo fx:SetType(AudioEffect.EffectType.kChorus) echo.delay=0 return data.chorus.delay>0",
         "true"},
        {"data.chorus.phase=-45.7 return data.chorus.phase", "-45"},
        {"data.chorus.waveform=1.9 return data.chorus.waveform", "1"},
        {"fx:SetType(4) data.compressor.enable=0 return data.compressor.enable", "false"},
        {"data.compressor.enable=2 return data.compressor.enable", "true"},
        {"fx:SetReverbPreset(0)", "false"},
        {"fx:SetType(10) low=data.low_frequency fx:SetType(11) low.gain=.5 return data.dialogue.gain", "0.5"},
        {"fx:SetType(12) return data.type", "0"},
        {"local room=data.eaxreverb room.reflections_pan.x=1 room.late_reverb_pan=Vec3:Set(0,1,0) "
         "return room.reflections_pan.x..room.late_reverb_pan.y",
         "01"},
        {"fx:SetReverbPreset(AudioEffect.ReverbPreset.kDrugged) "
         "return data.eaxreverb.modulation_depth..tostring(data.eaxreverb.decay_hf_limit)",
         "1false"},
        {"fx:SetType(1) fx:SetReverbPreset(22.9) return data.reverb.late_reverb_gain>7", "true"},
        {"fx:SetReverbPreset(-0.5) and data.reverb.density", "1"},
        {"AudioEffect.ReverbPreset.kSmallWaterRoom", "112"},
        {"AudioEffect.ReverbPreset.kRoom=1 return", "1: This variable is immutable"},
        {"AudioFilter.New(nil,7).gain", "1"},
    });
}

// A sound of OpenAL's own that is heard through slot 1 only.
struct EffectSlotTest : AppTest {
    EffectSlotTest() {
        std::vector<int16_t> samples(4410, 10000);
        ALuint filter, buffer;
        alGenFilters(1, &filter);
        alFilteri(filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
        alFilterf(filter, AL_LOWPASS_GAIN, 0);
        alGenBuffers(1, &buffer);
        alBufferData(buffer, AL_FORMAT_MONO16, samples.data(), ALsizei(samples.size() * 2), 44100);
        alGenSources(1, &source);
        alSourcei(source, AL_BUFFER, ALint(buffer));
        alSourcei(source, AL_DIRECT_FILTER, ALint(filter));
        alSource3i(source, AL_AUXILIARY_SEND_FILTER, ALint(sfx->effect_slots[1].slot_id), 0, AL_FILTER_NULL);
    }
    // How loud it is once OpenAL has left the gains of the frame before.
    int hear() {
        SfxUpdateEffects();
        alSourcePlay(source);
        SfxRender(0.05f);
        SfxRender(0.02f);
        return *std::ranges::max_element(sfx->heard);
    }
    ALuint source;
};

TEST_F(EffectSlotTest, IsHeardAsItsEffectGainAndMaskSay) {
    EXPECT_NEAR(hear(), 0, 1);
    run("fx=AudioEffect.New(nil,AudioEffect.EffectType.kEqualizer) return Sfx:SetAudioEffect(1,fx)");
    const int full = hear();
    EXPECT_GT(full, 1000);
    const struct {
        const char *code;
        int loudness;      // in percent
        const char *state; // the gain, what setting it gives, and where the effect sits
    } cases[] = {
        {"Sfx:SetAudioEffectGain(1,.5)", 50, "0.5 true 1"},
        {"Sfx.effectslot_mask=-2", 0, "-0.5 false 1"},
        {"Sfx.effectslot_mask=2", 50, "0.5 true 1"},
        {"local eq=fx.data.equalizer eq.low_gain=.5 eq.low_cutoff=800", 25, "0.5 true 1"},
        {"Sfx:SetAudioEffect(2,fx)", 25, "0.5 true 1"}, // it has to leave its slot first
        {"Sfx:SetAudioEffect(1,nil)", 0, "0.5 true -1"},
        {"Sfx:SetAudioEffect(1,fx) App.soundconfig.hrtf=false App:UpdateSoundConfig()", 0, "1 true -1"},
    };
    for (auto [code, loudness, state] : cases) {
        run(std::string(code) + " return 0");
        EXPECT_NEAR(hear() * 100 / full, loudness, 2) << code;
        EXPECT_EQ(run("local gain=Sfx:GetEffectSlotGain(1) "
                      "return gain..' '..tostring(Sfx:SetAudioEffectGain(1,gain))..' '..fx.slot_index"),
                  state)
            << code;
    }
}
