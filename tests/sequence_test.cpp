#include "tests/animation_fixture.h"
#include "tests/written.h"

#include "objs/animation/tuvo_sequence.h"
#include "objs/camera/tuvo_renderlayer.h"

// A sequence of the scene that plays at the App's rate.
//     grp = group('trigger', 2)      of a kind, with an extrapolation
//     strip(grp, 2, 5)               from when to when
//     trigger(grp, 2, 'hit("a")')    a command from 2 on; what it hits is "heard"
//     walk(1, {0.5}, {0, 2})         strips from 0 and 2 on play an action of length 1 with an actuator at
//     0.5
struct SequenceTest : AnimationTest {
    SequenceTest() {
        run(R"(
            local types = StripGroup.StripGroupType
            kinds = {director=0, audio=1, activity=2, trigger=3, conversation=4, subsequence=5, creator=6}
            function sequence(owner, text)
                local sqe = owner.animation:AddSequence(text or 'sqe')
                sqe.speed = 1
                sqe:AddStripFolder('dir')
                return sqe
            end
            function group(kind, extrapolation, owner)
                local grp = (owner or sqe):GetStripFolderAt(0):AddStripGroup(kind, kinds[kind])
                grp.extrapolation = extrapolation or 0
                return grp
            end
            function strip(grp, from, to, text)
                local str = grp:AddStrip(text or 'str')
                str.start_time, str.end_time = from, to
                return str
            end
            hits = ''
            function hit(text) hits = hits .. text end
            function take() local text = hits hits = '' return text end
            function trigger(grp, from, command, to)
                local str = strip(grp, from, to or from + 1)
                str:SetCommand(command)
                return str
            end
            function walk(length, marks, starts)
                act, g = action(box, 'walk@70'), group('activity')
                cha = channel(act, 'this.location.x', 0,0, length,length)
                for _, time in ipairs(marks) do cha:AddActuator(time, true, false) end
                act:Stop()
                g.data.activity.object = 5
                for _, start in ipairs(starts) do
                    local a = strip(g, start, start + length).data.activity
                    a.action, a.end_time, a.actuators = 70, length, true
                end
            end
            sqe = sequence(scn))");
    }
    // Starts at an App time of 10, and gives what was hit at each time after that.
    std::string hits(std::initializer_list<float> times) {
        std::string text;
        for (float time : times) {
            play({10 + time});
            text += run("result=take()") + ' ';
        }
        return text;
    }
    void start() {
        app_run.stats.app_time = 10;
        run("sqe:Play()");
    }
};

TEST_F(SequenceTest, CountsTheTimeWhileItPlays) {
    run("g=group('trigger',1) strip(g,2,5) strip(g,1,3)");
    listen(&global<Sequence>("sqe")->handler, {kOnPlay, kOnPause, kOnResume, kOnStop, kOnUpdate});
    start();
    play({11});
    EXPECT_EQ(take_heard(), "Play Update ");
    run("sqe:Pause()");
    play({20});
    run("sqe:Play()");
    play({20.5f});
    EXPECT_EQ(take_heard() + run("result=g.playback_time"), "Pause Resume Update 1.5");
    run("sqe:Seek(3)");
    play({21});
    EXPECT_EQ(run("result=('%.2f'):format(g.playback_time)"), "3.50");
    run("sqe.fps=10");
    play({21.05f});
    take_heard();
    EXPECT_EQ(run("result=tostring(sqe:Play())..sqe:GetDuration()"), "false4");
    run("sqe:Stop() sqe:Seek(-3)");
    EXPECT_EQ(take_heard() + run("result=g.playback_time"), "Stop 0");
}

TEST_F(SequenceTest, SlowMotionGoesOnAfterHours) {
    run("g=group('trigger',1) strip(g,0,1e6) cha=channel(action(box),'this.location.x',0,0,1e6,1e6)");
    app_run.stats.app_time = 21600;
    run("sqe:Play() sqe:Seek(21600) cha:Seek(21600)");
    for (int i = 0; i < 1000; ++i) {
        app_run.stats.app_time += 0.0001;
        AnmUpdate(&scenes, false);
    }
    EXPECT_EQ(run("result=('%.3f %.1f'):format(cha.playback_time,g.playback_time)"), "21600.100 21600.1");
}

TEST_F(SequenceTest, GroupsMapTheTime) {
    struct {
        int extrapolation;
        float time;
        const char *playback_time;
    } cases[] = {{0, 4, "4"}, {0, 5, "5"}, {0, 9, "5"}, {1, 8, "8"},  {2, 12, "2"},
                 {2, 5, "0"}, {3, 7, "3"}, {3, 5, "5"}, {3, 12, "2"}, {7, 3, "2"}};
    run("g=group('activity') strip(g,0,2) strip(g,3,5)");
    for (auto [extrapolation, time, expected] : cases) {
        run("g.extrapolation=" + std::to_string(extrapolation));
        SequenceUpdateAt(global<Sequence>("sqe"), time);
        EXPECT_EQ(run("result=('%.4g'):format(g.playback_time)"), expected) << extrapolation << ' ' << time;
    }
    run("g:RemoveStrip(nil) strip(g,0,0) g.extrapolation=2");
    SequenceUpdateAt(global<Sequence>("sqe"), 3);
    EXPECT_EQ(run("result=g.playback_time"), "0") << "a loop without length";
    run("g:GetStripAt(0).end_time=0.1+0.2-0.3 sqe.speed=0.7");
    start();
    for (int frame = 0; frame < 99; ++frame) {
        app_run.stats.app_time += 0.037;
        SequenceUpdate(global<Sequence>("sqe")); // which ends
    }
}

TEST_F(SequenceTest, TriggersRunOnce) {
    run("g=group('trigger') trigger(g,0,'hit(\"0\")') trigger(g,2,'hit(\"2\")') trigger(g,5,'hit(\"5\")',9)");
    start();
    EXPECT_EQ(hits({1, 2, 2.5f, 3, 5.5f, 9.5f}), "0  2  5  ");
    run("sqe:Seek(0)");
    EXPECT_EQ(hits({10, 12, 13}), " 2  ") << "all but the one at 0 again";
    run("sqe:Stop() sqe:Play()");
    EXPECT_EQ(hits({14, 16}), "0 2 ") << "all of them in a new showing";
}

TEST_F(SequenceTest, TheLastTriggersRunHoweverLongAFrameTakes) {
    run("g=group('trigger') trigger(g,1,'hit(\"1\")') trigger(g,2,'hit(\"2\")',2)");
    start();
    EXPECT_EQ(hits({0.5f, 9, 10}), " 12  ");
}

TEST_F(SequenceTest, NothingFollowsItsStop) {
    run("for i=1,2 do trigger(group('trigger'),1,'hit(1) sqe:Stop()',9).data.trigger.continuous=true end");
    start();
    EXPECT_EQ(hits({2, 3}), "1  ");
    for (const char *code : {"sqe:Stop()", "sqe:Pause()", "sqe:Seek(0)"}) {
        run("sqe:Stop() sqe:GetStripFolderAt(0):RemoveStripGroup(nil) g=group('trigger',2) trigger(g,0.1,'hit(2)')");
        run(std::string("trigger(g,3.8,'hit(3) ") + code + "',3.9) trigger(g,3.9,'hit(4)',4)");
        start();
        EXPECT_EQ(hits({2.5f, 4.5f}), "2 3 ") << code;
    }
}

// Also when no frame falls before them.
TEST_F(SequenceTest, TriggersRunInEachCycle) {
    for (const char *extrapolation : {"2", "3"}) {
        run(std::string("sqe:Stop() sqe:RemoveStripFolder(nil) sqe:AddStripFolder('') g=group('trigger',") +
            extrapolation + ") trigger(g,0.1,'hit(\"a\")') trigger(g,2,'hit(\"b\")',4)");
        start();
        EXPECT_EQ(hits({1, 3}), "a b ");
        EXPECT_EQ(hits({9, 11}), "a b ");
    }
    run("sqe:Stop() g.extrapolation=2 trigger(g,3.9,'hit(\"c\")',4)");
    start();
    EXPECT_EQ(hits({3, 5}), "ab ca ") << "nor behind them";
    run("sqe:Seek(11)");
    EXPECT_EQ(hits({5.5f}), "b ") << "once, however many it went past";
    run("sqe:Seek(3)");
    EXPECT_EQ(hits({6}), " ");
}

TEST_F(SequenceTest, WhatItMovesArrives) {
    run("act=action(box,'move@70') channel(act,'this.location.x',0,0,4,4) act:Stop() "
        "g=group('activity') g.data.activity.object=5 a=strip(g,1,5).data.activity a.action,a.end_time=70,4");
    start();
    play({14, 17});
    EXPECT_EQ(run("result=at(box)"), "4 0 0");
    run("box.location=Vec3:Set(9,0,0)");
    play({18});
    EXPECT_EQ(run("result=at(box)"), "9 0 0") << "then others may move it";
}

// Whoever skips the rest of a film may put things elsewhere then. What ends last stays, as if it had been
// played.
TEST_F(SequenceTest, ShowsAtOnceHowItEnds) {
    run(R"(
        for i, last in ipairs{4, 2} do
            act = action(box, 'move@' .. i + 70)
            channel(act, 'this.location.x', 0,0, 4,4)
            act:Stop()
            g = group('activity')
            g.data.activity.object = box.uid
            local a = strip(g, 0, last).data.activity
            a.action, a.end_time = i + 70, last
        end)");
    for (const char *code : {"", "sqe:Pause()", "sqe:Stop()"}) {
        start();
        play({10.5f});
        run(std::string(code) + " sqe:Seek(sqe:GetDuration())");
        EXPECT_EQ(run("result=at(box)"), *code ? "0.5 0 0" : "4 0 0") << code;
        run("sqe:Play()");
        EXPECT_EQ(run("result=at(box)"), "4 0 0") << code;
        run("box.location.x=9");
        play({11});
        EXPECT_EQ(run("result=at(box)"), "9 0 0") << code;
        run("sqe:Stop()");
    }
    start();
    play({10.5f});
    run("sqe:Seek(3)");
    play({10.51f});
    EXPECT_EQ(run("result=('%.1f'):format(box.location.x)"), "3.0") << "who skips less sees what is on then";
}

// Also when another strip follows at once, and on the way back.
TEST_F(SequenceTest, EachStripArrives) {
    run(R"(
        lamp = scn:AddEmpty('lamp@6')
        g = group('activity', 3)
        for i, name in ipairs{'box', 'lamp'} do
            local act = action(scn, 'act@' .. i + 70)
            channel(act, "Lib:GetScene('level'):GetObject('" .. name .. "').location.x", 0,0, 2,2)
            act:Stop()
            local a = strip(g, i * 2 - 2, i * 2).data.activity
            a.action, a.end_time = i + 70, 2
        end)");
    start();
    const std::pair<float, const char *> cases[] = {
        {1.5f, "1.5 0 0, 0 0 0"}, {2.5f, "2 0 0, 0.5 0 0"},  {5.5f, "2 0 0, 0.5 0 0"},
        {6.5f, "1.5 0 0, 0 0 0"}, {10.5f, "2 0 0, 0.5 0 0"}, {14.5f, "1.5 0 0, 0 0 0"},
    };
    for (auto [time, places] : cases) {
        play({10 + time});
        EXPECT_EQ(run("result=at(box)..', '..at(lamp)"), places) << time;
    }
    run("g.mute=true");
    play({51.5f});
    run("g.mute=false");
    play({52.5f});
    EXPECT_EQ(run("result=at(box)..at(lamp)"), "1.5 0 00.5 0 0") << "nobody played what lies between";
}

// Another strip covers it from the start, or where it would begin its action anew.
TEST_F(SequenceTest, AStripThatIsCoveredArrivesToo) {
    run("box.location=Vec3:Set(9,0,0) act=action(box,'move@70') channel(act,'this.location.x',0,1,1,2) "
        "act:Stop() g=group('activity') g.data.activity.object=5 a=strip(g,1,9).data.activity "
        "a.action,a.end_time=70,1 cover=strip(g,1,9)");
    start();
    play({10.5f, 11.5f});
    EXPECT_EQ(run("result=at(box)"), "9 0 0");
    run("sqe:Stop() cover.start_time=2");
    start();
    play({11.7f, 12.5f});
    EXPECT_EQ(run("result=at(box)"), "2 0 0");
}

TEST_F(SequenceTest, RunsActuatorsInEachCycle) {
    run("act=action(box,'walk@70') cha=channel(act,'this.location.x',0,0,4,4) cha:AddActuator(2,true,true) "
        "g=group('activity') g.data.activity.object=5 a=strip(g,0,4).data.activity "
        "a.action,a.end_time,a.actuators=70,4,true");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    for (const char *extrapolation : {"2", "3"}) {
        run(std::string("sqe:Stop() g.extrapolation=") + extrapolation);
        start();
        for (float time : {3, 7, 11}) {
            play({10 + time - 2});
            take_heard();
            play({10 + time});
            EXPECT_EQ(take_heard(), "Actuator ") << extrapolation << ' ' << time;
        }
    }
}

// Such as steps of a walk that is repeated.
TEST_F(SequenceTest, RunsActuatorsAtTheEndsOfEachPass) {
    const std::tuple<const char *, const char *, const char *> cases[] = {
        {"2", "4", "0   40  40 "}, {"1", "40", "0   40  40 "}, {"3", "4", "0   4  0 "}};
    run("act=action(box,'walk@70') cha=channel(act,'this.location.x',0,0,4,4) "
        "cha:AddActuator(0,true,true) cha:AddActuator(4,true,true) act:Stop()");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    codes["Actuator"] = [&] { run("hit(" + std::to_string(app_event.actuator_index * 4) + ")"); };
    for (auto [extrapolation, length, steps] : cases) {
        run(std::string("sqe:Stop() sqe:GetStripFolderAt(0):RemoveStripGroup(nil) g=group('activity',") +
            extrapolation + ") g.data.activity.object=5 a=strip(g,0," + length +
            ").data.activity a.action,a.end_time,a.actuators=70,4,true");
        start();
        EXPECT_EQ(hits({0.5f, 1, 3.5f, 4.5f, 7.5f, 8.5f}), steps) << extrapolation;
    }
}

// Whether the film repeats it, the strip, or another strip: where one ends, the next begins.
TEST_F(SequenceTest, RunsActuatorsBetweenTwoFrames) {
    run("act=action(box,'walk@70') cha=channel(act,'this.location.x',0,0,1,1) cha.cycle_mode=1 "
        "for _,t in ipairs{0,.5,.95,1} do cha:AddActuator(t,true,true) end act:Stop()");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    std::string fires;
    codes["Actuator"] = [&] { fires += std::to_string(app_event.actuator_index); };
    const std::pair<const char *, const char *> cases[] = {
        {"g=group('activity') g.extrapolation=2 play(0,1)", "0 1 230 1 230 "},
        {"g=group('activity') play(0,3)", "0 1 230 1 230 "},
        {"g=group('activity') play(0,1)", "0 1 23   "},
        {"g=group('activity') play(0,0.9)", "0 1    "},              // cut off
        {"g=group('activity') play(0,1) play(2,3)", "0 1 230 1 0 "}, // it goes on between them
        {"g=group('activity') g.extrapolation=3 play(0,0.5) play(0.5,1)", "0 10 1 01 0 "},
        {"inner=sequence(box,'inner@80') g=group('activity',0,inner) play(0,1) s=group('subsequence') "
         "s.data.subsequence.object=5 for i=0,1 do strip(s,i,i+1).data.subsequence.sequence=80 end",
         "0 1 230 1 23 "},
    };
    run("function play(from,to) g.data.activity.object=5 local a=strip(g,from,to).data.activity "
        "a.action,a.end_time,a.actuators=70,1,true end");
    for (const auto &[set_up, expected] : cases) {
        run(std::string("sqe:RemoveStripFolder(nil) dir=sqe:AddStripFolder('dir') ") + set_up +
            " sqe:Stop()");
        start();
        for (float time : {10.3f, 10.8f, 11.3f, 11.8f, 12.3f}) {
            play({time});
            fires += ' ';
        }
        EXPECT_EQ(std::exchange(fires, ""), expected) << set_up;
    }
}

// At which the film waits for the player, while a script keeps it in step with a song, and when a game puts
// its clock back for a new round.
TEST_F(SequenceTest, RunsAnActuatorOnceEachTime) {
    run("walk(1,{1},{0}) strip(g,1,2)");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    codes["Actuator"] = [&] { run("hit('!') sqe:Pause()"); };
    start();
    EXPECT_EQ(hits({0.5f, 1.5f}), " ! ");
    run("sqe:Play()");
    EXPECT_EQ(hits({1.6f, 1.7f}), "  ");
    codes["Actuator"] = [&] { run("hit('!')"); };
    run("sqe:Stop()");
    start();
    std::string heard;
    for (float time : {0.4f, 0.8f, 1.2f}) {
        SequenceSeek(global<Sequence>("sqe"), time);
        heard += hits({time});
    }
    EXPECT_EQ(heard, " !  ");
    run("sqe:Stop()");
    SequenceUpdateAt(global<Sequence>("sqe"), 2); // another film shows it
    EXPECT_EQ(run("result=take()"), "!");
    start();
    EXPECT_EQ(hits({0.4f, 1.1f}), " ! ");
    app_run.state = kPlay;
    EXPECT_EQ(hits({-9.9f, -9, -8.5f}), "  ! ");
}

// A script may hold it there for a question, or keep the film in step with a song, whose time goes on in
// steps.
TEST_F(SequenceTest, RunsNoActuatorAgainThatItIsSentBackTo) {
    run("walk(2,{1},{0})");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    codes["Actuator"] = [&] { run("hit('!') sqe:Pause() sqe:Seek(1)"); };
    start();
    app_run.stats.delta_time = 0.3f;
    EXPECT_EQ(hits({0.9f, 1.2f}), " ! ");
    run("sqe:Play()");
    EXPECT_EQ(hits({1.2f, 1.3f, 1.6f}), "   ");
    app_run.stats.delta_time = 0;
    codes["Actuator"] = [&] { run("hit('!')"); };
    run("sqe:Stop()");
    start();
    for (int frame = 1; frame < 120; ++frame) {
        play({10 + float(frame) / 60 + float(frame % 3) / 300});
        SequenceSeek(global<Sequence>("sqe"), std::floor(float(frame) * 0.7f) / 42);
    }
    EXPECT_EQ(run("result=take()"), "!");
    for (const char *code : {"sqe.speed=2 sqe:Seek(0.8)", "sqe:Seek(0.8) sqe.speed=2"}) {
        run("sqe:Stop() sqe.speed=1");
        start();
        EXPECT_EQ(hits({0.9f, 1.6f}), " ! ");
        run(code);
        EXPECT_EQ(hits({1.7f}), " ") << code;
    }
}

// Who doesn't seek in every frame skips what lies between, such as the other answers to a question.
TEST_F(SequenceTest, TellsASongFromWhoSkipsOrWindsBack) {
    run("walk(2,{0,1},{0})");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    codes["Actuator"] = [&] { run("hit('!')"); };
    start();
    for (float frame : {1, 2, 3, 4, 5, 6}) { // the song isn't heard at once
        play({10 + frame / 60});
        SequenceSeek(global<Sequence>("sqe"), std::max(frame - 4, 0.0f) / 60);
    }
    EXPECT_EQ(run("result=take()"), "!");
    for (const char *code : {"", "sqe:Pause() sqe:Seek(1.2) sqe:Play()", "sqe:Pause() sqe:Play()"}) {
        run("sqe:Stop()");
        start();
        EXPECT_EQ(hits({0.5f, 0.9f}), "!  ");
        run(std::string(code) + " sqe:Seek(1.2)");
        EXPECT_EQ(hits({0.91f}), " ") << code;
    }
    for (float frame : {1, 2, 3, 4, 5, 6}) {
        SequenceSeek(global<Sequence>("sqe"), 1.2f - frame / 60);
        play({10.91f + frame / 60});
        EXPECT_NEAR(global<StripGroup>("g")->playback_time, 1.2f - (frame - 1) / 60, 0.002f);
    }
    run("sqe:Stop()");
    start();
    app_run.stats.delta_time = 1; // in which the level was built
    play({11});
    run("sqe:Seek(0)");
    play({11.1f});
    EXPECT_NEAR(global<StripGroup>("g")->playback_time, 0.1f, 0.002f);
}

// When a game turns back the time, and when a film begins anew that had only begun.
TEST_F(SequenceTest, RunsActuatorsWheneverItGetsThere) {
    run("walk(1,{0},{0,1})");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    codes["Actuator"] = [&] { run("hit('!')"); };
    start();
    EXPECT_EQ(hits({0.5f, 1.5f, 0.5f, 1.5f}), "! ! ! ! ");
    for (const char *code : {"sqe:Stop()", "", "sqe:Stop()"}) {
        run(code);
        start();
        SequenceUpdate(global<Sequence>("sqe"));
        EXPECT_EQ(run("result=take()"), *code ? "!" : "") << code;
    }
    EXPECT_EQ(hits({0.5f}), " ");
    run("sqe:Seek(0)");
    EXPECT_EQ(hits({0.6f}), "! ");
    run("sqe:Stop()");
    start();
    run("sqe:Seek(0.3)");
    EXPECT_EQ(hits({0.1f}), " ") << "not what lies before the place where it begins";
}

// What a strip plays goes on until the next strip, and so may ask for a pause after its end.
TEST_F(SequenceTest, GoesOnFromAPauseBetweenTwoStrips) {
    run("walk(1,{0},{0}) strip(g,2,3)");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    codes["Actuator"] = [&] { run("hit('!') sqe:Pause()"); };
    start();
    std::string heard = hits({0.5f});
    for (float time : {0.6f, 1.2f, 1.2001f, 1.2002f, 1.2003f}) {
        run("sqe:Play()");
        heard += hits({time});
    }
    EXPECT_EQ(heard, "!  !    ");
}

// What belongs to an object has the last word, also when the scene's film came later.
TEST_F(SequenceTest, ASceneDirectsBeforeItsObjects) {
    run(R"(
        function film(owner, object, x)
            local act = action(owner, 'act')
            channel(act, "Lib:GetScene('level'):GetObject('box').location.x", 0,x)
            act:Stop()
            sqe = sequence(owner)
            local g = group('activity', 1) g.data.activity.object = object
            strip(g, 0, 9).data.activity.action = act.uid
            sqe:Play()
        end
        film(box, 5, 1) film(scn, 0, 2))");
    play({11, 12});
    EXPECT_EQ(run("result=at(box)"), "1 0 0");

    run("box.animation:RemoveSequence(nil) scn.animation:RemoveSequence(nil) guest=scn:AddEmpty('guest@9') "
        "Lib:AddAsset('next@8',Asset.AssetType.kScene) next=Scene.New('next') guest:MoveToScene(next) "
        "film(guest,9,4) film(next,0,3)");
    ListAdd(&scenes, global<Scene>("next"));
    play({13, 14});
    EXPECT_EQ(run("result=at(box)"), "4 0 0") << "it was there before its scene";
}

TEST_F(SequenceTest, AFailedCommandRests) {
    run("g=group('trigger') t=trigger(g,0,'hit(\"x\") nothing()',9) t.data.trigger.continuous=true");
    start();
    EXPECT_EQ(hits({1, 2}), "x  ");
    EXPECT_NE(log().find("level@sqe.dir.trigger.str"), std::string::npos) << log();
    EXPECT_EQ(run("result=t.data.trigger.error"), "true");
    run("t.data.trigger.command='hit(\"y\")'");
    EXPECT_EQ(hits({3, 4}), "y y ");
}

TEST_F(SequenceTest, TriggersRunScripts) {
    run(R"(
        Lib:AddAsset('mark@61', Asset.AssetType.kScript)
        scr = Script.New('mark')
        local text = [[function OnTrigger()
            this.state = this.state + 1
            if this.state == 7 then this.data.group.folder:RemoveStripGroup(this.data.group) end
        end]]
        Stream.SetData(scr.source, text, #text)
        scr:Build()
        g = group('trigger')
        for i = 1, 2 do trigger(g, i, 'hit("never")', 9):SetScript(scr) end)");
    start();
    EXPECT_EQ(hits({1.5f, 3, 4}), "   ");
    EXPECT_EQ(run("result=g:GetStripAt(0).state..g:GetStripAt(1).state"), "11") << log();
    run("g:GetStripAt(0).state=6 sqe:Seek(0)");
    hits({5, 6.5f});
    EXPECT_EQ(run("result=sqe:GetStripFolderAt(0).stripgroup_count"), "0") << log();
    EXPECT_EQ(run("result=Lib:GetAsset('mark',Asset.AssetType.kScript).links"), "0");
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

TEST_F(SequenceTest, ScriptsMayRemoveWhatRunsThem) {
    for (const char *code : {"g:RemoveStrip(nil)", "sqe:GetStripFolderAt(0):RemoveStripGroup(g)",
                             "scn.animation:RemoveSequence(sqe)"}) {
        run("sqe=sequence(scn) g=group('trigger') for i=0,3 do trigger(g,i,'hit('..i..')') end");
        run(std::string("g:GetStripAt(1).data.trigger.command=[[hit('!') ") + code + "]]");
        start();
        EXPECT_EQ(hits({2.5f, 3.5f}), "0!  ") << code;
        run("scn.animation:RemoveSequence(nil)");
    }
    // At the end of a pass, and of all.
    for (const char *code : {"g:RemoveStrip(nil)", "sqe:GetStripFolderAt(0):RemoveStripGroup(g)",
                             "scn.animation:RemoveSequence(sqe)", "box.animation:RemoveAction(act)"}) {
        for (const char *length : {"4", "40"}) {
            run("box.animation:RemoveAction(nil) act=action(box,'walk@70') act:Stop() "
                "cha=channel(act,'this.location.x',0,0,4,4) cha:AddActuator(4,true,true) sqe=sequence(scn) "
                "g=group('activity',2) g.data.activity.object=5");
            run(std::string("a=strip(g,0,") + length +
                ").data.activity a.action,a.end_time,a.actuators=70,4,true");
            listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
            codes["Actuator"] = [&] { run(std::string("hit('!') ") + code); };
            start();
            EXPECT_EQ(hits({2.5f, 4.5f, 9}), " !  ") << code;
            run("scn.animation:RemoveSequence(nil)");
        }
    }
}

TEST_F(SequenceTest, PlaysActions) {
    run(R"(
        act = action(box, 'move@70') channel(act, 'this.location.x', 0,0, 10,10) act:Stop()
        g = group('activity', 1) g.data.activity.object = 5
        s = strip(g, 10, 14)
        a = s.data.activity
        a.action, a.start_time, a.end_time = 70, 1, 3)");
    struct {
        const char *change;
        float time;
        const char *x;
    } cases[] = {
        {"", 11, "2"},
        {"", 12.5f, "1.5"},
        {"", 15, "10"},
        {"a.scale=2", 11, "1.5"},
        {"a.scale=0", 12, "2"},
        {"a.end_time=1", 12, "1"},
        {"s.end_time=10", 10, "1"},
    };
    for (auto [change, time, x] : cases) {
        run(change);
        SequenceUpdateAt(global<Sequence>("sqe"), time);
        EXPECT_EQ(run("result=('%.4g'):format(box.basis_matrix.r3.x)"), x) << change << ' ' << time;
    }
}

TEST_F(SequenceTest, BlendsOneActionIntoTheNext) {
    run(R"(
        for i = 1, 2 do
            local act = action(box, 'act@' .. i + 70) channel(act, 'this.location.x', 0,i * 10 - 10) act:Stop()
        end
        g = group('activity') g.data.activity.object = 5
        a, b = strip(g, 0, 4), strip(g, 2, 6)
        a.data.activity.action, b.data.activity.action = 71, 72
        keys(b.curve_in, 0,0, 1,1)
        b.state = 6
        g:AutoBlendSelection())");
    EXPECT_EQ(run("result=b.blend_in..a.blend_out"), "22");
    SequenceUpdateAt(global<Sequence>("sqe"), 3);
    EXPECT_EQ(run("result=('%.4g'):format(box.basis_matrix.r3.x)"), "5");
}

// Each sees the other's groups at its own time.
TEST_F(SequenceTest, PlaysOtherSequences) {
    run(R"(
        inner = sequence(box, 'inner@80')
        g = group('trigger', 0, inner) trigger(g, 5, 'hit("a")')
        s = group('subsequence', 1) s.data.subsequence.object = 5
        t = strip(s, 4, 9) t.data.subsequence.sequence, t.data.subsequence.speed = 80, 2)");
    start();
    EXPECT_EQ(hits({6, 6.75f}), " a ");
    EXPECT_EQ(run("result=g.playback_time..' '..t:GetSequence().name"), "5.5 inner");
    run("sqe:Seek(0)");
    EXPECT_EQ(hits({12.7f, 13.6f}), " a ") << "anew";
    run("inner.speed=1 inner:Play() inner:Seek(6)");
    EXPECT_EQ(hits({13.8f}), "a ") << "it plays by itself";
    run("sqe:Stop()");
    EXPECT_EQ(hits({14}), " ");
}

TEST_F(SequenceTest, ASequenceThatPlaysItselfEnds) {
    run("sqe=sequence(scn,'loop@81') for i=1,4 do t=strip(group('subsequence',1),0,9) t.data.subsequence.sequence=81 end "
        "trigger(group('trigger',1),1,'hit(\"a\")')");
    start();
    EXPECT_EQ(hits({2, 3}), "a  ");
    run("t.start_time=1"); // then each plays it a second earlier
    hits({4});
    run("t.start_time=0 t.data.group.extrapolation=2");
    hits({30});
}

TEST_F(SequenceTest, TypesTexts) {
    run("font=Texture.New(nil,2) txt=scn:AddText('words@40') txt:SetTexture(font) txt.string='before' "
        "g=group('conversation') g.data.conversation.text=40 s=strip(g,1,5) s:SetString('abcd') "
        "last=strip(g,6,8) last:SetString('bye') last.data.conversation.interpolate=true");
    start();
    const std::tuple<const char *, float, const char *> cases[] = {
        {"s.data.conversation.interpolate=true", .5f, "before"},
        {"", 1.01f, ""},
        {"", 3.1f, "ab"},
        {"", 4.98f, "abcd"},
        {"s.data.conversation.interpolate=false s:SetString('xy')", 4.99f, "xy"},
        {"", 5.2f, "xy"},
        {"s:SetString('z')", 5.5f, "xy"},
        {"", 7.9f, "by"},
        {"", 9, "bye"}, // no frame fell on its end
        {"txt.string='mine'", 10, "mine"},
    };
    for (auto [code, time, text] : cases) {
        run(code);
        play({10 + time});
        EXPECT_EQ(run("result=txt.string"), text) << time;
    }
}

TEST_F(SequenceTest, CreatesAnInstanceAtEachEntry) {
    run(R"(
        Lib:AddAsset('pair@60', Asset.AssetType.kEntity)
        ent = Entity.New('pair')
        local text = [[local scn=Lib:GetScene(7) local one=scn:AddEmpty("one@91") local two=scn:AddEmpty("two@92")
                       one:AddEmpty("leaf@93")]]
        Stream.SetData(ent.object, text, #text)
        box.location, box.visible = Vec3:Set(1, 2, 3), true
        g = group('creator', 1)
        s = strip(g, 2, 4) s:SetEntity(ent)
        c = s.data.creator c.target = 5)");
    auto update = [&](float time) {
        SceneUpdate(scene);
        SequenceUpdateAt(global<Sequence>("sqe"), time);
        return names();
    };
    update(1);
    EXPECT_EQ(update(1), "box");
    EXPECT_EQ(update(2), "boxonetwoleaf") << log();
    EXPECT_EQ(run("result=at(c.object)..tostring(scn:GetObject('two'))"), "1 2 3nil");
    EXPECT_EQ(update(3), "boxonetwoleaf");
    run("scn:RemoveObject(c.object,false)");
    update(3);
    EXPECT_EQ(update(3), "boxtwo") << "not another one";
    EXPECT_EQ(update(5), "box");
    run("g.extrapolation=0 last=strip(g,8,9)");
    EXPECT_EQ(update(3), "boxonetwoleaf");
    EXPECT_EQ(update(12), "box") << "though no frame fell between its end and the last one";
    run("g.extrapolation=1 g:RemoveStrip(last)");
    run("c.placement=2");
    EXPECT_EQ(update(3), "boxonetwoleaf");
    EXPECT_EQ(run("result=c.object.root.name..at(c.object)"), "box0 0 0");
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

TEST_F(SequenceTest, DirectsALayersView) {
    run(R"(
        function camera(name, x)
            local cam = scn:AddCamera(name, Camera.LensType.kPerspective)
            cam.object.location, cam.object.visible = Vec3:Set(x, 0, 0), true
            return cam
        end
        layer = scn:AddRenderLayer('main@30', 1)
        main, a, b = camera('main@31', 1), camera('a@32', 10), camera('b@33', 20)
        g = group('director', 1)
        d = g.data.director d.renderlayer = 30
        s, t = strip(g, 0, 4), strip(g, 2, 6)
        s.data.director.camera, t.data.director.camera = 32, 33
        t.blend_in = 2 keys(t.curve_in, 0,0, 1,1))");
    SceneUpdate(scene);
    struct {
        float time;
        const char *view; // through which camera, from where
    } cases[] = {{1, "a10 0 0"}, {2, "b10 0 0"}, {3, "b15 0 0"}, {5, "b20 0 0"}, {7, "b20 0 0"}};
    for (auto [time, view] : cases) {
        SequenceUpdateAt(global<Sequence>("sqe"), time);
        EXPECT_EQ(run("result=layer.camera.object.name..at(d.virtual_camera)"), view) << time;
    }
    // A glide begins exactly as its cameras look, though one hangs from something squashed.
    run("local board=scn:AddEmpty('board') board.scale=Vec3:Set(1,3,1) board.visible=true board:Update(false,true) "
        "a.object.rotation=Vec4:Set(60,0,90,0) a.object:Attach(board,nil)");
    SceneUpdate(scene);
    SequenceUpdateAt(global<Sequence>("sqe"), 2.00001f);
    const mat4 &view = global<StripGroupDirector>("d")->virtual_camera->model_matrix;
    const mat4 &place = global<Camera>("a")->object->model_matrix;
    for (auto [row, wanted] : {std::pair(view.r0, place.r0), {view.r1, place.r1}, {view.r2, place.r2}})
        EXPECT_LT(VecDistance(row, wanted), 1e-4f);
    run("a.object:Detach() scn:RemoveObject(scn:GetObject('board'),false)");
    SceneFlush(scene);
    run("d.main_camera=31 s.data.director.camera=5");
    SequenceUpdateAt(global<Sequence>("sqe"), 7);
    EXPECT_EQ(run("result=layer.camera.object.name..at(d.virtual_camera)"), "main1 0 0");
    run("sqe:Seek(0)");
    SequenceUpdateAt(global<Sequence>("sqe"), 1);
    EXPECT_EQ(run("result=layer.camera.object.name"), "main") << "the box is no camera";
    run("t.blend_out=2 keys(t.curve_out,0,1,1,0) g.extrapolation=0");
    SequenceUpdateAt(global<Sequence>("sqe"), 5);
    EXPECT_EQ(run("result=at(d.virtual_camera)"), "10.5 0 0");
    SequenceUpdateAt(global<Sequence>("sqe"), 9);
    EXPECT_EQ(run("result=at(d.virtual_camera)"), "1 0 0") << "it glides to the end";
    EXPECT_EQ(run("result=tostring(scn:GetObject('.director'))"), "nil");
    run("sqe:GetStripFolderAt(0):RemoveStripGroup(g)");
    EXPECT_EQ(names(), "boxmainab");
}

TEST_F(SequenceTest, WhatItHoldsGoesWithTheScene) {
    run("layer=scn:AddRenderLayer('main@30',1) scn:AddCamera('a@32',0) g=group('director') "
        "g.data.director.renderlayer=30 strip(g,0,4).data.director.camera=32");
    SequenceUpdateAt(global<Sequence>("sqe"), 1);
    EXPECT_EQ(names(), "boxa.director");
    ListRemove(&scenes, scene);
    EXPECT_EQ(SceneFree(scene), nullptr);
    EXPECT_EQ(anm.directed.count, 0u);
}

TEST_F(SequenceTest, PlaysTheSameOnceSavedAndLoaded) {
    run(R"(
        g = group('trigger', 2) trigger(g, 3, 'hit(scn:GetObject(5).name .. "]=]")', 4) trigger(g, 1, 'hit("a")')
        s = strip(group('activity'), 0, 4) s.data.activity.action = 70
        strip(group('conversation'), 0, 1):SetString('He said "no"\n')
        strip(group('creator'), 0, 1) strip(group('director'), 0, 1) strip(group('audio'), 0, 1)
        strip(group('subsequence'), 0, 1).data.subsequence.sequence = 71
        other = sqe:AddStripFolder('other') foreign = strip(other:AddStripGroup('x', 3), 0, 1)
        c = other:AddStripSection('c') c:AddStrip(foreign) c:AddStrip(s)
        sqe.handler:AddThread('t@8'))");
    std::string text = WrittenText([](const Animation *a, LuaText *t) { AnimationWriteLua(*a, "scn", t); },
                                   &scene->animation);
    EXPECT_TRUE(AssetSave(scene->asset)) << log();
    ListRemove(&scenes, scene);
    EXPECT_EQ(SceneFree(scene), nullptr);
    scene = LibGetScene("level");
    ASSERT_TRUE(scene) << log();
    ListAdd(&scenes, scene);
    ScriptPush(lvm->state, scene);
    lua_setglobal(lvm->state, "scn");
    EXPECT_EQ(WrittenText([](const Animation *a, LuaText *t) { AnimationWriteLua(*a, "scn", t); },
                          &scene->animation),
              text);
    run("sqe=scn.animation:GetSequence('sqe')");
    EXPECT_EQ(run("result=sqe:GetStripFolderAt(1):GetStripSectionAt(0).strip_count"), "1");
    start();
    EXPECT_EQ(hits({2, 3.5f, 6}), "a box]=] a ");
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

// An object's sequences name its own records.
TEST_F(SequenceTest, ACopyPlaysItsOwnSequences) {
    run(R"(
        for i = 1, 2 do
            local act = action(box, 'act@' .. i + 70) channel(act, 'this.location.x', 0,i) act:Stop()
        end
        sqe = sequence(box, 'sqe@72')
        g = group('activity', 1) g.data.activity.object = 5
        strip(g, 0, 1).data.activity.action = 72
        trigger(group('trigger', 1), 1, 'hit(scn:GetObject(5).name)', 9).data.trigger.continuous = true
        copy = box:Duplicate(7806) copy.name = 'copy'
        sqe = copy.animation:GetSequence('sqe'))");
    start();
    EXPECT_EQ(hits({2}), "copy ");
    EXPECT_EQ(run("result=at(copy)..at(box)"), "2 0 00 0 0");
}

TEST_F(SequenceTest, MovesSelectedStrips) {
    run(R"(
        function strips(...)
            g:RemoveStrip(nil)
            for i = 1, select('#', ...), 3 do
                local s = strip(g, (select(i, ...)), (select(i + 1, ...)))
                s.state = select(i + 2, ...)
                keep = s
            end
        end
        function times()
            local text = ''
            for i = 0, g.strip_count - 1 do
                local s = g:GetStripAt(i)
                text = text .. ('%.4g-%.4g '):format(s.start_time, s.end_time)
            end
            return text
        end
        function move(a, b, clamp, snap, drag) g:TransformSelection(a, b, clamp, snap, drag) return times() end
        g = group('activity'))");
    ExpectScripts({
        {"strips(0,1,2) return move(2,0.1,false,false,false)", "0.9-1 "},
        {"strips(0,2,4,3,5,0) return move(2,0.1,true,false,false)", "0-3 3-5 "},
        {"strips(0,2,4,3,5,0) return move(-1,0.1,true,false,false)", "0-1 3-5 "},
        {"strips(0,2,4,2,4,0) return move(0.5,0.1,false,false,true)", "0-2.5 2.5-4 "},
        {"strips(0,2,4,2,4,0) return move(2,0.1,false,false,true)", "0-3.9 3.9-4 "},
        {"strips(0,2,4,2.05,4,0) return move(0.5,0.1,false,true,false)", "0-2.5 2.5-4 "},
        {"strips(0,2,4,2.5,4,0) return move(0.5,0.1,false,true,false)", "0-2.5 2.5-4 "},
        {"strips(0,1,0,1,2,6,2,3,0) g:ShiftSelection(1) return times()", "0-1 2-3 3-4 "},
        {"g:IsRangeSelected()", "1"},
        {"strips(0,4,6,3,6,6) g:AutoBlendSelection() return g:GetStripAt(0).blend_out..keep.blend_in", "11"},
        {"strips(0,2,6,0.5,6,6) g:AutoBlendSelection() return g:GetStripAt(0).blend_out..keep.blend_in",
         "11.5"},
        {"g:RemoveStrip(nil) return g:CanTransform(1,0,true,true,true)", "true"},
    });
}
