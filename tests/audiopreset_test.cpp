#include "objs/lib/tuvo_lib.h"
#include "objs/object/tuvo_presence.h"
#include "objs/sound/tuvo_audiopreset.h"
#include "tests/app_fixture.h"
#include "tests/folder.h"
#include "tests/written.h"

// A scene "level" with the sounds a, b and c, of which a and b are in the group "all", an effect and a
// filter.
struct AudioPresetTest : TestFolder, AppTest {
    AudioPresetTest() {
        write(".conf", "x=1");
        write("hall@21.afx", "AudioEffect.New('hall',6)");
        write("wall@22.afl", "AudioFilter.New('wall',0)");
        write("level@7.scn", R"(
            local scn = Scene.New('level')
            local all = scn:AddSoundGroup('all@5')
            for i, name in ipairs{'a', 'b', 'c'} do
                local source = scn:AddSoundSource(name .. '@' .. 100 + i, SoundSource.SpeakerType.kPositional)
                if i < 3 then all:AddSoundSource(source) end
            end)");
        LibOpen(".", 0);
        run("look=function() scn=Lib:GetScene('level') all,set=scn:GetSoundGroup('all'),scn:GetAudioPreset('mix') "
            "a,b,c=unpack{scn:GetObject('a').data.soundsource,scn:GetObject('b').data.soundsource,"
            "scn:GetObject('c').data.soundsource} end look() return 0");
    }
};

TEST_F(AudioPresetTest, OptionsSayWhatBecomesOfAGain) {
    run("set=scn:AddAudioPreset('mix',AudioPreset.AudioPresetType.kSounds) all.flags=32 c.flags=32 "
        "all.gain=.8 a.gain=.6 c.gain=.4 return 0");
    const struct {
        const char *option, *gains; // of the group, a and c
    } cases[] = {
        {"kNothing", "0.4 0.3 0.2"}, {"kMute", "0 0 0"},   {"kSolo", "1 1 1"},
        {"kBypass", "0.8 0.6 0.4"},  {"kMute+8", "9 9 9"},
    };
    for (auto [option, gains] : cases) {
        EXPECT_EQ(
            run("all.gain,a.gain,c.gain=.8,.6,.4 all.option=SoundGroup.PresetOption." + std::string(option) +
                " a.option,c.option=all.option,all.option set:SaveSnapshot(false) all.gain,a.gain,c.gain=9,9,9 "
                "set.gain=.5 return string.format('%g %g %g',all.gain,a.gain,c.gain)"),
            gains)
            << option;
        run("set.gain=1 return 0");
    }
}

// Marks say what a preset holds, and what the next snapshot takes in.
TEST_F(AudioPresetTest, FadesFromOneMixToAnother) {
    EXPECT_EQ(run(R"(
        set, wall, hall = scn:AddAudioPreset('mix', 2), Lib:GetAudioFilter('wall'), Lib:GetAudioEffect('hall')
        a.flags, b.flags, c.flags = 96, 64, 96 -- b is in no preset
        a:SetAudioFilter(wall)
        c:SetEffectSlotAudioFilter(1, wall)
        Sfx:SetAudioEffect(2, hall)
        function edge(second, pitch, gain, delay)
            a.pitch, c.pitch, wall.gain, hall.data.echo.delay = pitch, pitch, gain, delay
            set:SaveSnapshot(second)
        end
        function mix(transition)
            set.transition = transition
            return string.format('%g %g %g %g %g', a.pitch, b.pitch, c.pitch, wall.gain, hall.data.echo.delay)
        end
        return 'ready')"),
              "ready");
    run("edge(false,1,1,.1) b.pitch=3 edge(1,2,.5,.2) a.pitch=7 return 0");
    ExpectScripts({
        {"tostring(set.interpolate)", "true"},
        {"mix(0)", "1 3 1 1 0.1"},
        {"mix(.5)", "1.5 3 1.5 0.75 0.15"},
        {"mix(1)", "2 3 2 0.5 0.2"},
        {"mix(2)", "3 3 3 0 0.3"},
        {"a.flags..' '..b.flags..' '..c.flags", "96 0 96"},
        {"hall:SetType(AudioEffect.EffectType.kEqualizer) set.transition=0 return hall.data.equalizer.low_cutoff",
         "200"},
        {"set:ClearInterpolation() return set.transition..tostring(set.interpolate)", "1false"},
        {"a.pitch=5 set:RestoreSnapshot() return a.pitch", "1"},
    });
}

TEST_F(AudioPresetTest, ComesBackWithItsScene) {
    run("set=scn:AddAudioPreset('mix',2) all.flags,a.flags,b.flags,c.flags=32,64,0,96 "
        "Sfx:SetAudioEffect(1,Lib:GetAudioEffect('hall')) set:SaveSnapshot(false) set:SaveSnapshot(true) "
        "set.gain=.5 set.transition=.25 return 0");
    run("scn:AddAudioPreset('later',0):SaveSnapshot(true) c.flags=0 return 0"); // nothing of this is in a
                                                                                // preset
    Scene *scene = LibGetScene("level");
    std::string text = WrittenText(SceneWriteLua, scene);
    write("level@7.scn", text);
    run("Sfx:ClearAudioEffects() Lib:Clean() look() return 0");
    std::string again = WrittenText(SceneWriteLua, LibGetScene("level"));
    EXPECT_EQ(again.substr(again.find("local set=")), text.substr(text.find("local set=")));
    EXPECT_EQ(run("a.flags..' '..c.flags..' '..all.flags"), "96 0 32");
    EXPECT_EQ(run("tostring(set.interpolate)..tostring(scn:GetAudioPreset('later').interpolate)"),
              "truetrue");
    EXPECT_EQ(run("c.gain=1 set.transition=0 return c.gain..tostring(Sfx:GetAudioEffect(1)~=nil)"),
              "0.5true");
}

TEST_F(AudioPresetTest, TakesTheWholeRecordsThatAreThere) {
    AudioPreset *preset = SceneAddAudioPreset(LibGetScene("level"), "mix", kSounds);
    std::string bytes(12 * 2 + 5, '\1');
    AudioPresetSetSoundSourceSnapshots(preset, 4'000'000'000, bytes);
    EXPECT_EQ(preset->soundsources.size(), 2u);
    AudioPresetSetSoundEdges(preset, 1, 1, std::string(144 * 2, '\1'));
    EXPECT_EQ(preset->edges[1].sounds.size(), 1u);
    AudioPresetSetEffectEdges(preset, 0, std::string(130, '\1'));
    EXPECT_EQ(preset->edges[0].slots[0].uid, 0x01010101u);
    EXPECT_EQ(preset->edges[0].slots[1].uid, 0u);
    AudioPresetSetEffectEdges(preset, 2, bytes);
    AudioPresetRestoreSnapshot(preset);
    AudioPresetCleanup(preset);
    EXPECT_TRUE(preset->soundsources.empty());
    EXPECT_EQ(preset->edges[0].slots[0].uid, 0u);
}

TEST_F(AudioPresetTest, ScriptsFadeWhileAnotherTextBuilds) {
    run("set=scn:AddAudioPreset('mix',0) a.flags=32 set:SaveSnapshot(false) a.gain=.5 return 0");
    Scene *scene = LibGetScene("level");
    LvmThread *thread = HandlerAddThread(&scene->handler, "main");
    SceneBuildNow build(scene);
    const char *code = "Lib:GetScene('level'):GetAudioPreset('mix').gain=2";
    EXPECT_EQ(LvmRun(nullptr, code, "saved"), kLvmCompleted);
    EXPECT_EQ(run("a.gain"), "0.5");
    EXPECT_EQ(LvmRun(thread, code, "event"), kLvmCompleted);
    EXPECT_EQ(run("a.gain"), "2");
}
