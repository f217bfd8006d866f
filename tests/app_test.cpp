#include "tests/app_fixture.h"
#include "tests/written.h"

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(AppTest, StatesChangeAndTellIt) {
    struct {
        RunState from;
        const char *name;
        bool (*change)();
        RunState to;
        int event; // -1 when nothing changes
    } cases[] = {
        {kStop, "play", AppPlay, kPlay, kOnPlay},     {kStep, "play", AppPlay, kPlay, kOnPlay},
        {kPause, "play", AppPlay, kPlay, kOnResume},  {kPlay, "play", AppPlay, kPlay, -1},
        {kStop, "pause", AppPause, kPause, kOnPause}, {kPause, "pause", AppPause, kPause, -1},
        {kStep, "stop", AppStop, kStop, kOnStop},     {kStop, "stop", AppStop, kStop, -1},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(std::to_string(c.from) + " " + c.name);
        app_run.state = c.from;
        EXPECT_EQ(c.change(), c.event >= 0);
        EXPECT_EQ(app_run.state, c.to);
        EXPECT_EQ(raised(), c.event >= 0 ? std::vector<int>{c.event} : std::vector<int>());
    }
    AppStep();
    EXPECT_EQ(app_run.state, kStop);
}

TEST_F(AppTest, TheClockCountsWhatIsPlayed) {
    AppStats &stats = app_run.stats;
    AppTick(0);
    EXPECT_EQ(stats.delta_time, 0); // nothing to measure from yet
    EXPECT_EQ(stats.frame, 1u);

    stats.time_scale = 2;
    stats.last_sync -= 100'000;
    AppTick(0);
    EXPECT_NEAR(stats.delta_time, 200, 20);
    EXPECT_EQ(stats.app_time, 0); // stopped
    app_run.state = kPlay;
    AppTick(0);
    EXPECT_EQ(stats.app_time, stats.delta_time);

    AppStep();
    stats.app_time = 0;
    AppTick(0.5f);
    EXPECT_EQ(stats.app_time, 0.5f);
    AppUpdate();
    EXPECT_EQ(app_run.state, kPause);
}

TEST_F(AppTest, TheFrameRateFollowsTheTicks) {
    app_run.state = kStep; // in which a tick takes as long as it says
    for (float rate : {64.0f, 32.0f}) {
        for (int i = 0; i < 500; ++i) AppTick(1 / rate);
        EXPECT_NEAR(app_run.stats.fps, rate, 1);
        EXPECT_NEAR(app_run.stats.frame_time, 1 / rate, 0.1f / rate);
    }
}

TEST_F(AppTest, StoppingWaitsForTheDebugger) {
    const char *script = "Lib:AddAsset('held',Asset.AssetType.kScript) local scr=Script.New('held') "
                         "scr.source:SetData('function OnStop()\\nstopped=true\\nend',0) scr:Build() "
                         "scr:AddBreakpoint(2) App.handler:AddThread(nil):SetScript(scr) Ldb:Start()";
    auto stop = [&] {
        LvmRun(nullptr, script, "test");
        AppPlay();
        EXPECT_FALSE(AppStop());
        EXPECT_EQ(app_run.state, kPause);
    };
    stop();
    LvmRun(nullptr, "Ldb:Run()", "test");
    EXPECT_EQ(app_run.state, kStop);
    EXPECT_EQ(app->handler.lvmthreads.count, 0); // all is reset
    stop();                                      // and the App can end meanwhile
}

TEST_F(AppTest, StartAndResetBeginAnew) {
    app_run.stats.app_time = 5;
    AppTouchesBegan(0.5f, 0.5f, 1, 0);
    raised();
    AppStart(nullptr, nullptr);
    EXPECT_THAT(raised(), ElementsAre(kOnStart, kOnPlay));
    EXPECT_EQ(app_run.stats.app_time, 0);
    AppTouchesMoved(0.5f, 0.5f, 1);
    EXPECT_THAT(raised(), IsEmpty()); // no touch is left

    AppReset(false);
    EXPECT_THAT(raised(), ElementsAre(kOnStop));
    EXPECT_EQ(app->handler.callbacks.count, 0);
    app->stop_pending = true;
    app_run.state = kPause;
    AppReset(false); // only lets go of the stop
    EXPECT_EQ(app_run.state, kPause);
}

TEST_F(AppTest, TouchesKeepTheirSlots) {
    const Touche *touches = app_input.touches;
    app_run.stats.app_time = 3;
    AppTouchesMoved(0, 0, 1);
    EXPECT_THAT(raised(), IsEmpty());

    AppTouchesBegan(0.25f, 0.5f, 1, 2);
    AppTouchesBegan(0.75f, 0.5f, 2, 0);
    EXPECT_EQ(touches[0].start, (vec2{0.25f, 0.5f}));
    EXPECT_EQ(touches[0].app_time, 3);
    EXPECT_EQ(touches[0].modifier, 2);
    EXPECT_EQ(app_event.touche_count, 2);

    AppTouchesMoved(0.5f, 0.5f, 2); // as near to the first
    EXPECT_EQ(touches[1].delta, (vec2{-0.25f, 0}));
    AppTouchesEnded(0.25f, 0.25f, 2);
    EXPECT_EQ(touches[0].delta, (vec2{0, 0.25f}));
    EXPECT_EQ(touches[0].app_time, -1);
    EXPECT_EQ(app_event.touche_count, 2); // with the one that ended
    EXPECT_THAT(raised(), ElementsAre(kOnTouchesBegan, kOnTouchesBegan, kOnTouchesMoved, kOnTouchesEnded));
    AppTouchesEnded(0.5f, 0.5f, 2);
    EXPECT_EQ(app_prelude.slot, 1); // a free slot before it changes nothing

    for (int i = 0; i < 6; ++i) AppTouchesBegan(float(i), 0, 1, 0);
    EXPECT_EQ(app_event.touche_count, 1); // the sixth found no place and drops the others
    EXPECT_EQ(touches[0].start.x, 5);
}

TEST_F(AppTest, ButtonsOfAMouseMoveTogetherAndEndByThemselves) {
    const Touche *touches = app_input.touches;
    AppTouchesBegan(0.25f, 0.5f, 1, 0);
    AppTouchesBegan(0.25f, 0.5f, 1, 1);
    AppTouchesMoved(0.75f, 0.5f, 1);
    AppTouchesEnded(0.75f, 0.5f, 1, 1);
    AppTouchesMoved(0.5f, 0.5f, 1);
    EXPECT_EQ(touches[0].delta, (vec2{-0.25f, 0})); // not all that the mouse has moved meanwhile

    AppTouchesBegan(0.5f, 0.5f, 1, 1);
    for (int i = 0; i < 2; ++i) AppTouchesEnded(0.5f, 0.5f, 1, 0); // the second time it wasn't down
    EXPECT_EQ(touches[0].app_time, -1);
    EXPECT_NE(touches[1].app_time, -1);
}

TEST_F(AppTest, KeysKeepTheTimeOfTheirChange) {
    const Key &key = app_input.keys['A'];
    const std::pair<bool, float> steps[] = {{true, 1}, {true, 1}, {false, 3}};
    for (auto [pressed, changed] : steps) {
        app_run.stats.app_time += 1;
        AppKeyboard('A', pressed);
        EXPECT_EQ(key.pressed, pressed);
        EXPECT_EQ(key.app_time, changed);
    }
    for (int32_t code : {int32_t(fArrowUp), 350, -1}) {
        AppKeyboard(code, true);
        EXPECT_EQ(app_event.key_code, code);
    }
    EXPECT_THAT(raised(), testing::AllOf(testing::SizeIs(6), testing::Each(kOnKeyboard)));
}

TEST_F(AppTest, GamepadsReportWhileTheyAreThere) {
    const Gamepad &gamepad = app_input.gamepads[2];
    std::string name(40, 'n');
    auto report = [&](uint8_t id, const char *name) { AppGamepad(id, name, 1, 2, 3, 4, 5, 6, 9); };
    report(2, name.c_str());
    EXPECT_EQ(gamepad.name, name.substr(0, 31));
    EXPECT_EQ(gamepad.axis5, 6);
    EXPECT_EQ(gamepad.button_mask, 9u);
    EXPECT_THAT(raised(), ElementsAre(kOnGamepad, kOnGamepadAxis, kOnGamepadButtons));
    report(2, name.c_str());
    EXPECT_THAT(raised(), ElementsAre(kOnGamepadAxis, kOnGamepadButtons));
    EXPECT_TRUE(AppIsGamepad(2));

    AppGamepad(2, nullptr, 0, 0, 0, 0, 0, 0, 0);
    EXPECT_THAT(raised(), ElementsAre(kOnGamepad));
    EXPECT_FALSE(AppIsGamepad(2));
    EXPECT_EQ(gamepad.axis5, 6); // the last it had
    report(4, "beyond the last slot");
    EXPECT_THAT(raised(), IsEmpty());
    EXPECT_FALSE(AppIsGamepad(4));
}

TEST_F(AppTest, SettingsComeBackFromTheirText) {
    app->orientation = -90;
    app->startup_scene = 4000000000u;
    app->play_fullscreen = true;
    app->listener = {.gain = 0.5f, .meters_per_unit = 2, .auto_velocity = true};
    app->soundconfig = {.frequency = 48000, .stereo_sources = 3, .auxiliary_sends = 2, .hrtf = false};
    sfx->soundsettings = {kLinearDistance, true, 1, 2, 3};
    SfxSetAudioEffectGain(1, 0.5f);
    SfxSetAudioEffectGain(2, 0.25f);
    sfx->effectslot_mask = 13;
    std::string settings = WrittenText(AppWriteLua);
    AppExit();
    AppInit("bin\\Wexla");
    EXPECT_NE(WrittenText(AppWriteLua), settings);
    EXPECT_EQ(LvmRun(nullptr, settings, "settings"), kLvmCompleted);
    EXPECT_EQ(WrittenText(AppWriteLua), settings);
    EXPECT_EQ(sfx->soundconfig, app->soundconfig);
    EXPECT_STREQ(AppGetPath(), "bin/Wexla");
}
