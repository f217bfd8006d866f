// What is heard of sounds: where they stand, how they begin and end, and who gets a voice.
#include "objs/app/tuvo_scenelist.h"
#include "objs/physics/tuvo_world.h"
#include "tests/sound_fixture.h"

// All tests, and the hosts that they run, hear the loopback device.
[[maybe_unused]] static const int is_silent = setenv("ALSOFT_DRIVERS", "none", 1);

static bool is_silence(Heard heard) { return heard.both() < 0.001f; }

TEST_F(SoundTest, ComesFromWhereItStands) {
    run("snd = sound('a', Positional, 2, 0) snd:Play()");
    hear();
    Heard right = hear(), left = hear_after("snd.object.location=Vec3:Set(-2,0,0)", 0.2f);
    EXPECT_GT(right.right, right.left * 1.3f);
    EXPECT_GT(left.left, left.right * 1.3f);
    hear_after("snd.object.location=Vec3:Set(0,20,0)", 0.1f);
    EXPECT_LT(hear().both(), right.both() / 4);

    // Also for who looks straight down.
    run("ears.rotation=Vec4:Set(0,0,0,0) snd.object.location=Vec3:Set(2,0,0)");
    hear(0.1f);
    Heard above = hear();
    EXPECT_GT(above.right, above.left * 1.3f);
    EXPECT_GT(above.both(), right.both() / 2);
    run("ears.rotation=Vec4:Set(90,0,0,0)");

    // What surrounds the listener is the same on both sides, wherever it stood before.
    run("snd.speaker_type = Ambient");
    hear(0.1f);
    Heard around = hear();
    EXPECT_NEAR(around.left, around.right, around.left * 0.1f);
    EXPECT_GT(around.both(), right.both());

    // It shines along its -Z axis, which is up here.
    run("snd.speaker_type, snd.cone_inner_angle, snd.cone_outer_angle = Directional, 60, 90 "
        "snd.object.location=Vec3:Set(0,2,0) snd.object.rotation=Vec4:Set(180,0,0,0)");
    hear(0.1f);
    EXPECT_TRUE(is_silence(hear()));
    run("snd.object.rotation=Vec4:Set(-90,0,0,0)");
    hear(0.1f);
    EXPECT_FALSE(is_silence(hear()));
}

TEST_F(SoundTest, ComesFromWhereItWasPutThoughHidden) {
    run("snd = sound('a', Positional, -2, 0) snd.object.visible = false snd:Play()");
    hear();
    Heard left = hear(), right = hear_after("snd.object.location=Vec3:Set(2,0,0)", 0.2f);
    EXPECT_GT(left.left, left.right * 1.3f);
    EXPECT_GT(right.right, right.left * 1.3f);
    Heard passed = hear_after("ears.visible = false ears.location = Vec3:Set(4,0,0)", 0.2f);
    EXPECT_GT(passed.left, passed.right * 1.3f) << "hidden ears move, too";
    run("car = scn:AddEmpty('car') car.visible = true ears.location = Vec3:Set(0,0,0) ears:Attach(car,nil)");
    hear();
    passed = hear_after("car.location = Vec3:Set(4,0,0)", 0.2f);
    EXPECT_GT(passed.left, passed.right * 1.3f) << "and ride";
}

TEST_F(SoundTest, IsSilentWithoutAListener) {
    run("snd = sound('a', Ambient, 0, 0) snd:Play()");
    hear();
    EXPECT_FALSE(is_silence(hear()));
    for (const char *code : {"App.listener.mute = true", "App.listener.mute = 0 App.listener.object = nil",
                             "App.listener.object = ears App.listener.gain = 0"}) {
        run(code);
        hear(0.1f);
        EXPECT_TRUE(is_silence(hear())) << code;
    }
}

// Whole, in pieces, and in pieces that are used up in every frame.
struct SoundWays : SoundTest, testing::WithParamInterface<const char *> {
    SoundWays() { run(std::string("snd=sound('a', Ambient, 0, 0) ") + GetParam()); }

    float time() { return std::stof(get("snd:GetPlaybackTime()")); }
};

TEST_P(SoundWays, EndsOnce) {
    EXPECT_EQ(get("tostring(snd:Stop())..tostring(snd:Play())..snd.state"), "falsetrue0");
    int frames = 0;
    while (!is_silence(hear(0.1f)) && frames < 20) ++frames;
    EXPECT_NEAR(frames, 10, 1);
    hear(0.1f);
    EXPECT_EQ(get("snd.state..Sfx.mono_count..snd:GetPlaybackTime()"), "000");
    run("snd:Play()");
    hear();
    EXPECT_FALSE(is_silence(hear())) << "it plays again";
}

// Before a sound pass has noticed the end.
TEST_P(SoundWays, PlaysAgainAsSoonAsItIsOver) {
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(get("snd:Play()"), "true");
        EXPECT_FALSE(is_silence(hear())) << i;
        while (get("snd.state") == "1") hear(0.1f);
    }
}

TEST_P(SoundWays, KnowsWhereItIs) {
    run("snd:Play()");
    hear(0.09f);
    EXPECT_NEAR(time(), 0.09f, 0.005f);
    EXPECT_EQ(get("tostring(snd:Pause())..tostring(snd:Pause())..snd.state..Sfx.mono_count"), "truefalse20");
    hear();
    EXPECT_NEAR(time(), 0.09f, 0.005f);
    run("snd:Play()");
    hear();
    EXPECT_NEAR(time(), 0.14f, 0.005f);
    run("snd:Seek(0.504)");
    EXPECT_NEAR(time(), 0.5f, 0.001f);
    hear();
    EXPECT_NEAR(time(), 0.55f, 0.005f);
    EXPECT_EQ(get("tostring(snd:Stop())..tostring(snd:Stop())..snd:GetPlaybackTime()"), "truefalse0");
}

TEST_P(SoundWays, LoopsWithoutAGap) {
    run("snd.auto_loop = true snd:Play()");
    hear();
    for (int i = 0; i < 60; ++i) EXPECT_GT(hear().both(), 0.1f) << i;
    EXPECT_NEAR(time(), 0.05f, 0.01f);
    run("snd.auto_loop = 0");
    for (int i = 0; i < 25; ++i) hear();
    EXPECT_TRUE(is_silence(hear()));
}

TEST_P(SoundWays, StopsBeforeItIsHeard) {
    EXPECT_EQ(get("tostring(snd:Play())..tostring(snd:Stop())..Sfx.mono_count"), "truetrue0");
    EXPECT_TRUE(is_silence(hear()));
}

// One that is longer than all pieces of a stream.
TEST_P(SoundWays, GoesOnAfterALongFrame) {
    run("snd:Play()");
    hear(0.5f);
    EXPECT_FALSE(is_silence(hear()));
}

TEST_P(SoundWays, EndsWhenItIsSentToItsEnd) {
    run("snd:Seek(7) snd:Play()");
    for (int i = 0; i < 3; ++i) hear();
    EXPECT_EQ(get("Sfx.mono_count..snd:GetPlaybackTime()"), "00");
    run("snd:Play()");
    EXPECT_FALSE(is_silence(hear()));
    run("snd:Seek(7)");
    for (int i = 0; i < 3; ++i) hear();
    EXPECT_EQ(get("Sfx.mono_count..snd.state..snd:GetPlaybackTime()"), "000");
}

TEST_P(SoundWays, BeginsAtItsWarmStart) {
    run("snd.warmstart, snd.auto_play = 0.8, true snd:SetSoundBuffer(Lib:GetSoundBuffer('tone'))");
    EXPECT_NEAR(time(), 0.8f, 0.01f);
    hear(0.1f);
    EXPECT_NEAR(time(), 0.9f, 0.01f);
    run("snd:Pause() snd:Play()");
    EXPECT_NEAR(time(), 0.9f, 0.01f) << "it goes on";
    run("snd:DisableStreaming() snd:EnableStreaming(4,4096)"); // each binds it again
    EXPECT_NEAR(time(), 0.8f, 0.01f);
}

INSTANTIATE_TEST_SUITE_P(Sounds, SoundWays,
                         testing::Values("", "snd:EnableStreaming(4,8192)", "snd:EnableStreaming(3,4096)"));

TEST_F(SoundTest, GivesTheVoicesToTheNearestAndTheMostImportant) {
    sfx->mono_sources = 2;
    auto states = [] { return get("a.state..b.state..c.state..Sfx.playlist_count"); };
    run("a, b, c = sound('a',Positional,1,0), sound('b',Positional,2,0), sound('c',Positional,3,0) "
        "a:Play() b:Play() c:Play()");
    hear(0.1f);
    EXPECT_EQ(states(), "1103");
    run("c.priority = 1");
    hear(0.1f);
    EXPECT_EQ(states(), "1013");
    run("a:Stop()"); // whoever had no voice went on unheard
    for (int i = 0; i < 3; ++i) hear(0.1f);
    EXPECT_EQ(states(), "0112");
    EXPECT_NEAR(std::stof(get("b:GetPlaybackTime()")), 0.5f, 0.01f);
    EXPECT_NEAR(std::stof(get("c:GetPlaybackTime()")), 0.5f, 0.01f);

    run("a.warmstart, b.auto_loop, b.priority = 0.9, true, 1 a:Play()"); // ends without ever being heard
    hear(0.1f);
    EXPECT_EQ(states(), "0113");
    hear(0.1f);
    EXPECT_EQ(states(), "0112");
}

TEST_F(SoundTest, StereoSoundsPlayAgainAndOnlyAsManyAsThereIsRoomFor) {
    run("a, b = sound('a', Ambient, 0, 0, 'stereo'), sound('b', Ambient, 0, 0, 'stereo')");
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(get("tostring(a:Play())..tostring(b:Play())..Sfx.stereo_count"), "truefalse1");
        EXPECT_FALSE(is_silence(hear()));
        hear(1);
        hear();
        EXPECT_EQ(get("Sfx.stereo_count"), "0");
    }
}

TEST_F(SoundTest, MusicThatPlaysByItselfWaitsForAPlace) {
    run("a, b = sound('a', Ambient, 0, 0, 'stereo'), sound('b', Ambient, 0, 0) a:Play() "
        "b.auto_play = true b:SetSoundBuffer(Lib:GetSoundBuffer('stereo'))");
    hear();
    EXPECT_EQ(get("a.state..b.state..tostring(b:Play())"), "10false");
    run("a:Stop()");
    hear();
    EXPECT_EQ(get("a.state..b.state"), "01");
}

TEST_F(SoundTest, NewSoundsFollowTheDistanceModelOfAll) {
    run("Sfx.soundsettings.source_model = true "
        "Sfx.soundsettings.distance_model = Sound.DistanceModel.kLinearDistanceClamped "
        "snd = sound('a', Positional, 0, 100) snd:Play()");
    hear(0.1f);
    EXPECT_TRUE(is_silence(hear())) << "at its greatest distance";
}

TEST_F(SoundTest, ScriptsMayEndWhatTheyHearOf) {
    run("grp = scn:AddSoundGroup('all') for i = 1, 4 do grp:AddSoundSource(sound('s'..i, Ambient, 0, 0)) end");
    for (Object *object : scene->objects) listen(&object->handler, {kOnPlay, kOnPause, kOnStop});
    codes["Play:s3"] = [&] {
        for (const char *name : {"s2", "s3"}) ObjectFree(SceneGetObject(*scene, name));
    };
    codes["Pause:s4"] = [&] { SceneRemoveSoundGroup(scene, nullptr); };
    run("grp:Play()");
    EXPECT_EQ(take_heard(), "Play:s4 Play:s3 Play:s1 ");
    hear();
    run("grp:Pause()");
    EXPECT_EQ(take_heard(), "Pause:s4 ");

    run("scn:GetObject('s4').data.soundsource.auto_delete = true scn:GetObject('s4').data.soundsource:Play()");
    listen(&scene->handler, {kOnRemove});
    take_heard();
    codes["Remove"] = [&] { ObjectFree(SceneGetObject(*scene, "s1")); };
    hear(1.1f);
    hear();
    EXPECT_EQ(take_heard(), "Remove ");
    hear();
    EXPECT_EQ(names(), "ears");
    EXPECT_EQ(get("Sfx.mono_count..Sfx.source_count"), "00");
}

TEST_F(SoundTest, GroupsScaleTheirMembers) {
    run("a, b = sound('a', Ambient, 0, 0), sound('b', Ambient, 0, 0) one, two = scn:AddSoundGroup('one'), "
        "scn:AddSoundGroup('two') one.gain = 0.5 a.gain = 0.5 a:Play()");
    hear(0.1f);
    float plain = hear().both();
    hear_after("one:AddSoundSource(a)");
    EXPECT_NEAR(hear().both(), plain / 2, plain / 20);
    hear_after("one.gain = 0.25");
    EXPECT_NEAR(hear().both(), plain / 4, plain / 20);
    EXPECT_EQ(get("tostring(one:AddSoundSource(a))..tostring(two:AddSoundSource(a))..one.soundsource_count.."
                  "two.soundsource_count..a.group.name..a.gain"),
              "falsetrue01two0.5");
    hear();
    EXPECT_NEAR(hear().both(), plain, plain / 20);

    Scene *other = SceneNew(nullptr);
    ObjectMoveToScene(SceneGetObject(*scene, "a"), other);
    EXPECT_EQ(get("tostring(a.group)..two.soundsource_count"), "nil0");
    SceneFree(other);
}

TEST_F(SoundTest, BrokenSoundsAreNamedAndSilent) {
    add("noise@31", "OggSnothing");
    add("empty@32", "");
    add("surround@33", EncodeTone(0.1f, 3));
    add("lost@35", "");
    run("Lib:GetSoundBuffer('lost').stream:Load('bell.ogg')");
    std::string damaged = EncodeTone(9);
    std::fill_n(damaged.begin() + damaged.size() / 2, 200, '?');
    add("damaged@34", damaged);
    testing::internal::CaptureStderr();
    for (std::string name : {"noise", "empty", "surround", "lost"}) {
        for (std::string way : {"", "a:EnableStreaming(4,8192)"}) {
            run("a = sound('a', Ambient, 0, 0, '" + name + "') " + way);
            EXPECT_EQ(get("a:Play()"), "false") << name;
            EXPECT_TRUE(is_silence(hear())) << name;
        }
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "The sound \"noise\" stays silent: its data is no Ogg Vorbis.\n"
              "The sound \"empty\" stays silent: there is no data.\n"
              "The sound \"surround\" stays silent: it has more than two channels.\n"
              "The sound \"lost\" stays silent: there is no file \"bell.ogg\", or nothing in it.\n");

    run("a = sound('a', Ambient, 0, 0, 'damaged') a:Play()");
    int frames = 0;
    while (!is_silence(hear())) ++frames;
    EXPECT_GT(frames, 100) << "it goes on after the damage";
    EXPECT_LT(frames, 180);
}

TEST_F(SoundTest, AnotherDeviceGoesOnWithWhatPlays) {
    run("a = sound('a', Ambient, 0, 0) a:Play() Sfx.soundsettings.speed_of_sound = 100");
    hear();
    testing::internal::CaptureStderr();
    EXPECT_EQ(get("App:UpdateSoundConfig()"), "false");
    run("App.soundconfig.frequency, App.soundconfig.hrtf = 48000, 0");
    EXPECT_EQ(get("App:UpdateSoundConfig()"), "true");
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("ALC_FREQUENCY: 48000hz\n"));
    EXPECT_FALSE(is_silence(hear()));
    EXPECT_EQ(get("Sfx.mono_count..math.floor(Sfx.soundsettings.speed_of_sound)"), "1343");
    EXPECT_NEAR(std::stof(get("a:GetPlaybackTime()")), 0.1f, 0.01f);
}

TEST_F(SoundTest, ADeviceMixesAtAnyFrequency) {
    run("a = sound('a', Ambient, 0, 0) a.auto_loop = true a:Play()");
    for (const char *frequency : {"0", "2^31 - 1", "2^31", "2^32 - 1"}) {
        testing::internal::CaptureStderr();
        run(std::string("App.soundconfig.frequency = ") + frequency + " App:UpdateSoundConfig()");
        EXPECT_THAT(
            testing::internal::GetCapturedStderr(),
            testing::HasSubstr("Sounds are mixed at 8000 to 192000 Hz: App.soundconfig.frequency is "));
        EXPECT_FALSE(is_silence(hear())) << frequency;
        EXPECT_EQ(get("App:UpdateSoundConfig()"), "false") << "it is told once";
    }
}

TEST_F(SoundTest, ReverbTakesAnySpeedOfSound) {
    run(R"(
        hall = AudioEffect.New(nil, AudioEffect.EffectType.kReverb)
        hall.data.reverb.density, hall.data.reverb.decay_time = 1, 20
        Sfx:SetAudioEffect(0, hall)
        a = sound('a', Positional, 0, 2)
        a.effectslot_mask = 1
        a:Play())");
    SfxUpdateEffects();
    for (const char *setting :
         {"App.listener.meters_per_unit = 1000", "Sfx.soundsettings.speed_of_sound = 34330",
          "Sfx.soundsettings.doppler_velocity = 256", "Sfx.soundsettings.doppler_velocity = 1e38",
          "Sfx.soundsettings.speed_of_sound = 1e38", "Sfx.soundsettings.speed_of_sound = 0"}) {
        run(setting);
        EXPECT_FALSE(is_silence(hear())) << setting;
    }
}

TEST_F(SoundTest, SoundsWaitWithTheApp) {
    run("a, b, c = sound('a', Ambient, 0, 0), sound('b', Ambient, 0, 0), sound('c', Ambient, 0, 0) "
        "a.auto_play = true b:Play()");
    AppAddScene(scene);
    AppPlay();
    hear();
    EXPECT_EQ(get("a.state..b.state..c.state"), "010") << "the first picture comes first";
    for (int i = 0; i < 2; ++i) AppTick(0);
    hear();
    EXPECT_EQ(get("a.state..b.state..c.state"), "110");
    run("b:Pause()");
    AppPause();
    EXPECT_EQ(get("a.state..b.state..c.state"), "220");
    AppPlay();
    hear();
    EXPECT_EQ(get("a.state..b.state..c.state"), "120");
    EXPECT_NEAR(std::stof(get("a:GetPlaybackTime()")), 0.1f, 0.01f);
    ListRemove(&app->scenes, scene);
    --scene->asset->links;
}

TEST_F(SoundTest, VelocitiesFollowFromMovement) {
    Object *object = SceneGetObject(*scene, "ears");
    object->model_matrix.r3 = {0, 0, 2, 1};
    EXPECT_NEAR(SoundGetVelocity(*object, {0, 0, 1}, 0.05f).z, 20, 0.001);
    EXPECT_EQ(SoundGetVelocity(*object, {}, 0.05f), vec3()) << "nobody knows where it was";
    EXPECT_EQ(SoundGetVelocity(*object, {0, 0, 100}, 0.05f), vec3()) << "it was put elsewhere";

    // What comes nearer sounds higher: more samples change their sign.
    auto count_waves = [this](const std::string &code) {
        run(code);
        for (int i = 0; i < 3; ++i) hear();
        int waves = 0;
        for (size_t i = 2; i < sfx->heard.size(); i += 2)
            waves += (sfx->heard[i - 2] < 0) != (sfx->heard[i] < 0);
        return waves;
    };
    int still = count_waves("a = sound('a', Positional, 0, 9) a.auto_loop = true a:Play()");
    EXPECT_NEAR(still, 44, 2);
    EXPECT_GT(count_waves("a.velocity.y = -170"), still * 1.6);
    EXPECT_LT(count_waves("a.velocity = Vec3:Set(0, 340, 0)"), still * 0.7);
    EXPECT_NEAR(count_waves("a.auto_velocity = true"), still, 2);
}

TEST_F(SoundTest, UnevenFramesDontSpeedUpACar) {
    World *world = WorldNew();
    run(R"(
        App.world.gravity = Vec3:Zero()
        car = scn:AddEmpty('car')
        car.visible = true
        car:Update(false, true)
        body = car:AddPhysics()
        body:AddCollider('shape', 0).data.box.size = Vec3:One()
        body:AddRigidBody().linear_damping = 0
        body.rigidbody.mass = 1
        body:Build()
        App.world:AddPhysicObject(body)
        body.rigidbody.linear_velocity = Vec3:Set(30, 0, 0)
        engine = sound('engine', Positional, 0, 1)
        engine.object:Attach(car, nil)
        engine.auto_velocity, engine.auto_loop = true, true
        engine:Play())");
    for (float seconds : {0.02f, 0.02f, 0.02f, 0.04f, 0.01f, 0.02f}) {
        app_run.stats.app_time += seconds;
        hear(seconds);
        WorldUpdate(world);
    }
    EXPECT_NEAR(std::stof(get("engine.velocity.x")), 30, 0.1f);
    WorldFree();
}

TEST_F(SoundTest, TheProfilerListsWhatPlays) {
    run("a, b = sound('a', Positional, 3, 0), sound('b', Ambient, 0, 0, 'stereo') a:Play() b:Play() a.gain = 0.5");
    ProfilerStart(4);
    hear();
    ASSERT_EQ(pro->sounds.size(), 2u);
    const ProfilerSound &b = pro->sounds[0], &a = pro->sounds[1];
    EXPECT_EQ(a.name + ' ' + b.name, "level@a.tone level@b.stereo");
    EXPECT_EQ(a.gain, 0.5f);
    EXPECT_EQ(a.distance, 3);
    EXPECT_TRUE(b.is_stereo && !a.is_stereo && !a.is_virtual);
    EXPECT_EQ(b.size, 88200u);
    run("SoundBuffer.SetData(a.soundbuffer, ('x'):rep(12), 12)"); // as a damaged file does
    hear();
    EXPECT_EQ(pro->sounds.size(), 2u);
    ProfilerStop();
}
