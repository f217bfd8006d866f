#include "tests/animation_fixture.h"
#include "tests/written.h"

TEST_F(AnimationTest, AChannelHasAClockOfItsOwn) {
    struct {
        const char *set_up;
        std::vector<float> times, expected; // of the App, and the channel's playback time then
    } cases[] = {
        {"", {1, 3}, {1, 3}},
        {"cha:Seek(5)", {1, 3}, {6, 8}},
        {"cha.curve.reverse=true cha:Seek(5)", {1, 3}, {4, 2}},
        {"cha.curve.reverse=true cha.cycle_mode=1", {1, 11, 21}, {9, 9, 9}},
        {"cha.curve.reverse=true cha.cycle_mode=2", {1, 11, 21}, {19, 9, 19}},
        {"cha.curve.manual=true cha:Seek(5)", {1, 3}, {5, 5}},
        {"cha:Pause()", {1, 3}, {0, 0}},
        {"cha.cycle_mode=4", {9, 11, 12}, {9, 10, 10}},
        {"cha.cycle_mode=4 cha.curve.speed=2", {4, 6}, {4, 5}},
        {"cha.cycle_mode=4 cha.curve.speed=0", {4, 60}, {4, 60}},
        {"cha.cycle_mode=4 cha.curve:RemoveKeyframeAt(1)", {4, 60}, {4, 60}},
        {"cha.curve:RemoveKeyframe(nil)", {1, 3}, {0, 0}},
    };
    for (const auto &c : cases) {
        play({0});
        run(std::string("act=action(box) cha=channel(act,'this.location.x',0,0,10,10) ") + c.set_up);
        for (size_t i = 0; i < c.times.size(); ++i) {
            play({c.times[i]});
            EXPECT_EQ(global<Channel>("cha")->drive->playback_time, c.expected[i]) << c.set_up << i;
        }
        run("box.animation:RemoveAction(nil)");
    }
}

TEST_F(AnimationTest, AChannelBeginsAnewWhenTheClockIsPutBack) {
    play({1000});
    run("cha=channel(action(box),'this.location.x',0,0,10,10) cha:AddActuator(1,true,false)");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    const double &time = global<Channel>("cha")->drive->playback_time;
    play({1002, 998, 1003});
    EXPECT_EQ(time, 3) << "not when a tool looks at what was before";
    app_run.state = kPlay;
    app_run.stats.delta_time = -5;
    play({998});
    app_run.stats.delta_time = 5;
    play({1003});
    EXPECT_EQ(time, 3) << "nor when time runs backwards for a while";
    EXPECT_EQ(take_heard(), "Actuator ");
    play({1, 3});
    EXPECT_EQ(time, 2);
    EXPECT_EQ(take_heard(), "Actuator ");
}

// Whatever the frames' times are.
TEST_F(AnimationTest, AChannelStandsByOnceItHasArrived) {
    run("act=action(box) cha=channel(act,'this.location.x',0,0,2,8) cha.cycle_mode=4");
    play({1.9f, 2.1f});
    EXPECT_EQ(run("result=at(box)"), "8 0 0");
    run("box.location=Vec3:Set(0,0,0)");
    play({2.2f, 3});
    EXPECT_EQ(run("result=at(box)"), "0 0 0") << "and leaves the box to others";
}

TEST_F(AnimationTest, AChannelTellsOfItsStates) {
    run("act=action(box) cha=act:AddChannel('a','this.location.x',102) keys(cha.curve,0,1,9,2)");
    Channel *channel = global<Channel>("cha");
    listen(ChannelGetHandler(channel), {kOnPlay, kOnPause, kOnResume, kOnStop, kOnUpdate});
    auto state = [&](const char *method) {
        std::string done = run(std::string("result=tostring(cha:") + method + "())..cha.state");
        return done + ' ' + take_heard();
    };
    EXPECT_EQ(state("Stop"), "false0 ");
    EXPECT_EQ(state("Play"), "true1 Play ");
    EXPECT_EQ(state("Play"), "false1 ");
    play({1, 2});
    EXPECT_EQ(take_heard(), "Update Update ");
    EXPECT_EQ(state("Pause"), "true2 Pause ");
    play({5});
    EXPECT_EQ(state("Play"), "true1 Resume ");
    play({6});
    EXPECT_EQ(channel->drive->playback_time, 3); // the pause doesn't count
    EXPECT_EQ(take_heard(), "Update ");
    EXPECT_EQ(state("Stop"), "true0 Stop ");
    EXPECT_EQ(channel->drive->playback_time, 0);
    EXPECT_EQ(state("Record"), "false0 ") << "without a track";
    run("cha:SetTrack(Track.New('none'))");
    EXPECT_EQ(state("Record"), "true4 ");
    EXPECT_EQ(state("Stop"), "false4 ");
    app_run.state = kPlay;
    run("cha.state=1 cha.state=3");
    EXPECT_EQ(state("Record"), "false1 Play ");
}

// The times at which an actuator fires, of a curve from 0 to 2.
TEST_F(AnimationTest, ActuatorsFireOnTheirWay) {
    struct {
        const char *set_up, *fires;
    } cases[] = {
        {"cha:AddActuator(1,true,false)", "1 "},
        {"cha:AddActuator(1,false,false)", ""},
        {"cha:AddActuator(1,true,true)", "1 "},
        {"cha.cycle_mode=1 cha:AddActuator(0.5,true,false)", "0.5 "},
        {"cha.cycle_mode=1 cha:AddActuator(0.5,true,true)", "0.5 2.5 4.5 "},
        {"cha.cycle_mode=1 cha:AddActuator(2,true,true)", "2 4 6 "}, // the last key is the first one too
        {"cha.cycle_mode=1 cha:AddActuator(0,true,true)", "0.25 2 4 6 "},
        {"cha.cycle_mode=3 cha:AddActuator(0.5,true,true)", "0.5 2.5 4.5 "},
        {"cha.cycle_mode=2 cha:AddActuator(0.5,true,true)", "0.5 3.5 4.5 "},
        {"keys_from(1) cha.cycle_mode=2 cha:AddActuator(1.5,true,true)", "1.5 4.5 5.5 "},
        {"keys_from(1) cha.cycle_mode=1 cha:AddActuator(1.5,true,true)", "1.5 3.5 5.5 "},
        {"cha.cycle_mode=1 cha.curve.speed=2 cha:AddActuator(0.5,true,true)", "0.5 1.5 2.5 3.5 4.5 5.5 "},
        {"cha.cycle_mode=1 cha:AddActuator(0.5,true,true) cha:Seek(0.75)", "0.25 1.75 3.75 5.75 "},
        {"cha.cycle_mode=1 cha:AddActuator(1,true,true) cha:AddActuator(1,true,false)", "1 1 3 5 "},
    };
    run("function keys_from(x) cha.curve:RemoveKeyframe(nil) keys(cha.curve,x,0,x+2,2) end");
    for (const auto &c : cases) {
        play({0});
        run(std::string("act=action(box) cha=channel(act,'this.location.x',0,0,2,2) ") + c.set_up);
        Channel *channel = global<Channel>("cha");
        listen(ChannelGetHandler(channel), {kOnActuator});
        std::string fires;
        codes["Actuator"] = [&] {
            EXPECT_EQ(app_event.channel, channel);
            EXPECT_GE(app_event.actuator_index, 0);
            char time[16];
            snprintf(time, sizeof time, "%g ", double(app_run.stats.app_time));
            fires += time;
        };
        for (float time = 0.25f; time <= 6; time += 0.25f) play({time});
        EXPECT_EQ(fires, c.fires) << c.set_up;
        EXPECT_EQ(app_event.actuator_index, -1);
        run("box.animation:RemoveAction(nil)");
    }
}

TEST_F(AnimationTest, SeekingArmsActuatorsAgain) {
    run("act=action(box) cha=channel(act,'this.location.x',0,0,2,2) cha:AddActuator(0,true,false) "
        "cha:AddActuator(1,true,false)");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    play({1.5});
    EXPECT_EQ(take_heard(), "Actuator Actuator ");
    run("cha:Seek(1.5)");
    play({2});
    EXPECT_EQ(take_heard(), "");
    run("cha:Seek(0.5)");
    play({3});
    EXPECT_EQ(take_heard(), "Actuator ");
    run("cha:Seek(0)");
    play({4.5});
    EXPECT_EQ(take_heard(), "Actuator Actuator ");
}

TEST_F(AnimationTest, GoingRoundBackwardsDoesntArmThem) {
    run("cha=channel(action(box),'this.location.x',0,0,2,2) cha.cycle_mode=1 cha:AddActuator(2,true,false)");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    play({2.5});
    EXPECT_EQ(take_heard(), "Actuator ");
    run("cha.curve.reverse=true");
    play({3.5, 5.5});
    run("cha.curve.reverse=false");
    play({7});
    EXPECT_EQ(take_heard(), "");
}

TEST_F(AnimationTest, ScriptsSeeChannels) {
    run("act=action(box) a=act:AddChannel('a','this.location.x',102)");
    ExpectScripts({
        {"act:AddChannel('b','x','vec3 *').type", "118"},
        {"act:AddChannel('5','x',99).type", "99"},
        {"act:AddChannel('b','x',nil).type", "102"},
        {"act:AddChannel('b','x')",
         "[string \"test\"]:1: Wrong arguments for overloaded function 'Action_AddChannel'\n"
         "  Possible C/C++ prototypes are:\n"
         "    Action::AddChannel(char const *,char const *,char const *)\n"
         "    Action::AddChannel(char const *,char const *,VariableType const)\n"},
        {"a.name='b' return a.name", "b0"},
        {"act:GetChannel('b0').code..act:GetChannelIndex(a)", "this.location.x0"},
        {"a.flags", "32"},
        {"a.mute=2 a.locked=true return a.flags", "97"},
        {"a.flags=-65 return tostring(a.locked)..a.flags", "false32"},
        {"a.mute=0 return a.mute", "false"},
        {"a.value", "1000000000"},
        {"a.value=1 return 0", "1: This variable is immutable"},
        {"a.playback_time=3 a.cycle_mode=CycleMode and 0 or Channel.CycleMode.kMirror "
         "return a.playback_time..a.cycle_mode..a:GetPlaybackTime()",
         "323"},
        {"a.color.y=3 return a.color.y", "3"},
        {"a:SetCode(('x'):rep(200)) return #a.code", "127"},
        {"#act:AddChannel('c',('x'):rep(300),102).code", "255"},
        {"a:AddActuator(1,true,false) a:AddActuator(2,true,false) a:AddActuator(1.05,false,true) "
         "return a.actuator_count..a:HaveActuator(1,-0.1)..a:HaveActuator(3,0)",
         "32-1"},
        {"a:GetActuatorPlaybackTime(256)..a:GetActuatorPlaybackTime(3)", "1-1"},
        {"a:GetActuatorPlaybackTime(-1)", "[string \"test\"]:1: number must not be negative"},
        {"tostring(a:RemoveActuator(1,-0.1))..tostring(a:RemoveActuator(1,0.01))"
         "..tostring(a:IsActuatorRecursive(0))..tostring(a:IsActuatorEnabled(0))",
         "falsetruetruefalse"},
        {"a:SortActuators() return a:GetActuatorPlaybackTime(1)", "2"},
        {"tostring(a:RemoveActuator(-1,0))..a.actuator_count", "false0"},
        {"for i=1,256 do a:AddActuator(i,true,true) end return a.actuator_count", "255"},
        {"keys(a.curve,-1,0,3,0) a.curve.speed=2 return a:GetDuration()", "1.5"},
        {"trk=Track.New('none') keys(trk.curve,0,0) trk.curve:GetKeyframeAt(0).state=1 a:SetTrack(trk) "
         "a.locked=true return trk.curve:GetKeyframeAt(0).state..a:GetCurve().keyframe_count..a.curve.speed",
         "012"},
        {"act:RemoveChannelAt(0) return userdata_type(a)", "nil"},
        {"tostring(act:RemoveChannelAt(99))..tostring(act:RemoveChannelAt(-1))..act.channel_count",
         "falsetrue0"},
    });
}
