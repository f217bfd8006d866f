// What files keep of sounds, and what memory does.
#include "tests/sound_fixture.h"
#include "tests/written.h"

struct SoundSaveTest : SoundTest {
    static SoundBuffer *buffer(const char *name) { return AssetGetRecord<SoundBuffer>(entry(name)); }
    static Asset *entry(const char *name) { return LibFindAsset(name, AssetType::kSoundBuffer); }
    static uint32_t bytes(const char *name) { return buffer(name)->stream.size; }
};

TEST_F(SoundSaveTest, ASceneKeepsItsSounds) {
    run(R"(
        Lib:AddAsset('muffled', Asset.AssetType.kAudioFilter)
        muffled = AudioFilter.New('muffled', AudioFilter.FilterType.kHighPass)
        muffled.gain, muffled.gain_lf = 0.5, 0.25
        a, b = sound('a', Directional, 1, 2), sound('b', Ambient, 0, 0)
        a.pitch, a.cone_inner_angle, a.flags, a.effectslot_mask = 1.5, 60, 7, 5
        a.velocity = Vec3:Set(1, 2, 3)
        a:EnableStreaming(3, 4096)
        a:SetAudioFilter(muffled)
        a:SetEffectSlotAudioFilter(2, muffled)
        grp = scn:AddSoundGroup('all') grp.gain, grp.flags, grp.option = 0.5, 32, 2
        grp:AddSoundSource(a) grp:AddSoundSource(b)
        spawned = sound('spawned', Ambient, 0, 0) spawned.object.flags = 524288 grp:AddSoundSource(spawned))");
    std::string saved = WrittenText(SceneWriteLua, scene);
    EXPECT_THAT(saved, testing::HasSubstr(
                           "snd:EnableStreaming(3,4096)\nsnd:SetSoundBuffer(Lib:GetSoundBuffer(21))\n"));
    EXPECT_TRUE(AssetSave(scene->asset)) << log();
    EXPECT_EQ(SceneFree(scene), nullptr);
    scene = LibGetScene("level");
    run("scn=Lib:GetScene('level') a=scn:GetObject('a').data.soundsource grp=scn:GetSoundGroup('all')");
    EXPECT_EQ(get("grp.soundsource_count..grp.gain..grp:GetSoundSourceAt(1).object.name"), "20.5a");
    EXPECT_EQ(get("a.direct_filter.gain_lf..tostring(a:GetEffectSlotAudioFilter(1)).."
                  "a:GetEffectSlotAudioFilter(2).asset.name"),
              "0.25nilmuffled");
    run("grp:AddSoundSource(grp:GetSoundSourceAt(0)) b=grp:GetSoundSourceAt(0) grp:RemoveSoundSource(b) "
        "grp:AddSoundSource(b)"); // the text lists them from the last
    EXPECT_EQ(WrittenText(SceneWriteLua, scene), saved);
}

TEST_F(SoundSaveTest, CopiesJoinTheGroupAndKeepTheSound) {
    run("a = sound('a', Ambient, 0, 0) grp = scn:AddSoundGroup('all') grp:AddSoundSource(a) "
        "f = Object.ObjectSaveFlags copy = a.object:Duplicate(f.fRename+f.fData+f.fSoundGroup).data.soundsource");
    EXPECT_EQ(get("grp.soundsource_count..copy.soundbuffer.asset.name"), "2tone");
}

TEST_F(SoundSaveTest, BytesStayOnlyWhereSomebodyNeedsThem) {
    run("a = sound('a', Ambient, 0, 0)");
    EXPECT_EQ(bytes("tone"), 0u) << "OpenAL has all of it";
    run("a:EnableStreaming(4, 4096)");
    EXPECT_GT(bytes("tone"), 0u);
    run("a:SetSoundBuffer(nil)");
    EXPECT_EQ(bytes("tone"), 0u);

    // What no file has stays, until one has it.
    std::string high = EncodeTone(2);
    StreamSetData(&buffer("tone")->stream, high);
    run("a:SetSoundBuffer(Lib:GetSoundBuffer('tone')) a:SetSoundBuffer(nil)");
    EXPECT_EQ(bytes("tone"), high.size());
    std::filesystem::remove("21.sound");
    std::filesystem::create_directory("21.sound");
    EXPECT_FALSE(AssetSave(entry("tone")));
    EXPECT_EQ(bytes("tone"), high.size());
    std::filesystem::remove("21.sound");
    EXPECT_TRUE(AssetSave(entry("tone"))) << log();
    EXPECT_EQ(bytes("tone"), 0u);
    run("a:SetSoundBuffer(Lib:GetSoundBuffer('tone'))");
    EXPECT_EQ(get("a:GetDuration()"), "2");

    EXPECT_EQ(
        run("result=Lib:GetSoundBuffer(Asset.Duplicate(Lib:GetSoundBuffer('tone').asset)):BuildInfo().total_time"),
        "2");
}

TEST_F(SoundSaveTest, SoundsWithoutAUidCarryTheirBytes) {
    run("tone = Lib:GetSoundBuffer('tone') tone:BuildWaveform(3)");
    SoundBuffer *tone = buffer("tone");
    StreamSetData(&tone->stream, "bytes");
    entry("tone")->uid = 0;
    EXPECT_THAT(
        WrittenText(SoundBufferWriteLua, tone),
        testing::EndsWith("local str=sbu.stream\nStream.SetData(str,\"\\098\\121\\116\\101\\115\",5)\n"));
    entry("tone")->uid = 21;
}

TEST_F(SoundSaveTest, WaveformsShowTheSound) {
    run("s = Lib:GetSoundBuffer('stereo') s:BuildWaveform(100)");
    EXPECT_EQ(get("s.sample_count..s.info.channels..s.info.rate..s.info.total_time"), "1002441001");
    int highest = 0;
    for (const Sample &sample : buffer("stereo")->waveform) {
        EXPECT_NEAR(sample.left, sample.right, 500);
        highest = std::max<int>(highest, sample.left);
    }
    EXPECT_NEAR(highest, 16384, 2000);
    SoundBuffer other;
    SoundBufferSetData(&other, std::string("\1\0\0\0\2\0\0\0\0\0\0\x40\0\0\0\0\x64\0\x9c\xff+", 21));
    EXPECT_EQ(other.waveform.size(), 2u); // and a byte that makes no sample
    EXPECT_EQ(SoundBufferGetSample(other, 0.5f).left, 50);
    EXPECT_EQ(SoundBufferGetSample(other, 9).right, -100);
    SoundBufferSetData(&other, "short");
    EXPECT_EQ(other.waveform.size(), 2u);
}
