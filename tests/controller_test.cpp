#include "tests/animation_fixture.h"
#include "tests/written.h"

#include "objs/animation/tuvo_actioncontroller.h"

// The box has actions, which a controller of one layer plays. Its x tells which:
//     pose('stand', 0)                     an action that holds x
//     moving('walk', 2, 8)                 one that takes 2 s to x = 8, again and again
//     a, b = state('stand'), state('walk') a clip that plays it
//     link(a, b, 0.5, go, 7, 0)            taken in 0.5 s, when the variable passes the comparison
struct ControllerTest : AnimationTest {
    ControllerTest() {
        run(R"(
            Lib:AddAsset('moves@40', Asset.AssetType.kController)
            ctl = Controller.New('moves')
            lay = ctl:AddActionLayer('base@41')
            lay.enabled, lay.weight = true, 1
            function moving(name, time, x)
                local act = action(box, name)
                channel(act, 'this.location.x', 0,0, time,x).cycle_mode = 1
                act:Stop()
            end
            function pose(name, x)
                local act = action(box, name)
                channel(act, 'this.location.x', 0,x)
                act:Stop()
            end
            function state(name, type)
                local clip = lay:AddActionClip(name, type or 0)
                clip:SetMotion(name, 1)
                if not lay.entry then lay:SetEntry(clip) end
                return clip
            end
            function variable(text, type, value)
                local var = ctl:AddVariable(text, type)
                if type == 102 then var._float = value elseif type == 105 then var._int = value
                else var._bool = value end
                return tonumber(text:match('@(%d+)'))
            end
            function link(a, b, duration, var, comparison, value)
                local tra = lay:AddTransition('')
                tra:SetLink(a, b)
                tra.enabled, tra.duration = true, duration
                if var then
                    tra:AddCondition()
                    tra:SetCondition(0, var, comparison, false, value or 0)
                else
                    tra.equality = true
                end
                return tra
            end
            function start()
                aco = box.animation:AddActionController('aco@42')
                aco:SetController(ctl)
                aco.enabled, aco.speed = true, 1
            end
            function now(i)
                local c = aco:GetActiveClip(i or 0)
                return c and c.actionclip and c.actionclip.name
            end
            function set(name, value) -- the box's own variable
                local var = box:GetVariable(name)
                if var.type == 102 then var._float = value elseif var.type == 105 then var._int = value
                else var._bool = value end
            end)");
    }
    std::string x() { return run("result=('%.4g'):format(box.basis_matrix.r3.x)"); }
    std::string now() { return run("result=tostring(now())"); }
    ActionController *aco() { return global<ActionController>("aco"); }
    void listen_to_states(std::initializer_list<int> events = {kOnEnter, kOnState, kOnLeave}) {
        listen(&aco()->handler, events);
    }
};

TEST_F(ControllerTest, FadesFromOneStateToAnother) {
    run("pose('stand',2) pose('run',10) go=variable('go@50',98,false) link(state('stand'),state('run'),0.5,go,7) "
        "start()");
    play({100, 101});
    EXPECT_EQ(x(), "2");
    run("set('go',true)");
    listen_to_states();
    play({102});
    EXPECT_EQ(take_heard(), "Leave Enter State ");
    EXPECT_EQ(x() + now(), "2run") << "the fade begins";
    play({102.25f});
    EXPECT_EQ(x(), "6");
    play({102.5f});
    EXPECT_EQ(x(), "10");
}

// Playing goes on from the first update, however late in the App's life that is.
TEST_F(ControllerTest, HasNothingToCatchUpAtItsStart) {
    run("moving('walk',8,8) moving('run',8,80) state('walk') state('run') start()");
    run("aco:SetState('base','run',1,0)");
    play({100});
    EXPECT_EQ(now() + x(), "run10");
    run("aco:Restart()");
    play({103});
    EXPECT_EQ(now() + x(), "walk0");
    run("aco.enabled=false");
    play({104});
    run("aco.enabled=true");
    play({105});
    EXPECT_EQ(x(), "2") << "one that was off catches up";
    run("aco.fps=10");
    play({105.05f});
    EXPECT_EQ(x(), "2");
    play({105.15f});
    EXPECT_EQ(x(), "2.15");
}

TEST_F(ControllerTest, LeavesASingleClipNearTheEndOfItsCycle) {
    run("moving('walk',2,2) pose('stand',9) t=link(state('walk'),state('stand'),0.5) t.threshold=0.25 start()");
    play({10, 10.9f});
    EXPECT_EQ(now(), "walk");
    play({11});
    EXPECT_EQ(now(), "stand");
    run("t.immediate=true aco:Restart()");
    play({12});
    EXPECT_EQ(now(), "stand");
}

TEST_F(ControllerTest, ConditionsCompareValues) {
    struct {
        int comparison;
        const char *holds;
    } cases[] = {{0, "0"}, {1, "0"},     {2, "0.5"}, {3, "0,0.5"},
                 {4, "2"}, {5, "0.5,2"}, {6, "0,2"}, {9, "0.5,2"}};
    run("pose('a',0) pose('b',0) A,B=state('a'),state('b') v=variable('v@50',102,0) t=link(A,B,0,v,0,0.5) "
        "link(B,A,0,v,0,0).enabled=false start()");
    play({1});
    float time = 1;
    for (auto [comparison, expected] : cases) {
        std::string holds;
        for (const char *value : {"0", "0.5", "2"}) {
            run("t:SetCondition(0,v," + std::to_string(comparison) + ",false,0.5) aco:Restart() set('v'," +
                value + ")");
            play({++time});
            if (now() == "b") holds += (holds.empty() ? "" : ",") + std::string(value);
        }
        EXPECT_EQ(holds, expected) << comparison;
    }
    run("t:SetCondition(0,v,2,false,0.5) aco:Restart() set('v',0.4996)");
    play({++time});
    EXPECT_EQ(now(), "b") << "to three decimals";
}

TEST_F(ControllerTest, TheWayBackComesFirst) {
    run("for _,n in ipairs{'a','b','c'} do pose(n,0) end A,B,C=state('a'),state('b'),state('c') "
        "link(A,B,0) link(B,C,0) link(B,A,0) start()");
    play({1, 2});
    EXPECT_EQ(now(), "a");
    run("any=state('any',4) go=variable('go@50',98,false) link(any,C,0,go,7)");
    play({3});
    run("set('go',true)");
    play({4});
    EXPECT_EQ(now(), "c") << "from any state";
    play({5});
    EXPECT_EQ(now(), "c");
}

TEST_F(ControllerTest, ExitsLeadWhereTheySay) {
    run("pose('a',0) pose('b',0) A,B=state('a'),state('b') E=state('exit',5) link(A,B,0) link(B,E,0) start()");
    listen_to_states();
    struct {
        const char *exit, *state, *heard;
    } cases[] = {
        {"0,0", "a", "Leave Enter State "},     {"1,0", "nil", ""},  {"2,0", "nil", ""},
        {"3,A.uid", "a", "Leave Enter State "}, {"3,12", "nil", ""},
    };
    float time = 0;
    for (auto [exit, state, expected] : cases) {
        run(std::string("E:SetExitState(") + exit + ") aco:Restart()");
        play({++time});
        EXPECT_EQ(now(), "b");
        take_heard();
        play({++time});
        EXPECT_EQ(now() + take_heard(), std::string(state) + expected) << exit;
    }
    run("E:SetExitState(2,0) aco:Restart()");
    play({20, 21, 22});
    EXPECT_EQ(run("result=tostring(aco.terminated)..tostring(now())"), "truenil");
}

TEST_F(ControllerTest, TheOwnerGetsVariablesOfItsOwn) {
    run("pose('a',0) state('a') variable('2nd@50',105,7) variable('x@51',102,1) box:AddVariable('x',98) "
        "box:AddVariable('mine',102) start()");
    play({1});
    EXPECT_EQ(run("result=box.variable_count..box:GetVariableAt(1).name..aco:GetVariable(50)._int.."
                  "aco:GetVariable(51)._float"),
              "32nd71");
    run("aco:GetVariable(50)._int=8 state('b')");
    play({2});
    EXPECT_EQ(run("result=box.variable_count..' '..aco:GetVariable(50)._int"), "3 7") << "a new revision";
    run("box:RemoveVariable(nil)");
    EXPECT_EQ(run("result=tostring(aco:GetVariable(50))"), "nil");
    run("box:AddVariable('x',102)._float=5");
    EXPECT_EQ(run("result=aco:GetVariable(51)._float"), "5") << "looked up again";
    run("ctl:RemoveVariable(ctl:GetVariable('50'))");
    EXPECT_EQ(run("result=aco:GetVariable(51).name"), "x") << "before the next update";
}

TEST_F(ControllerTest, PlaysEvenlyAfterDays) {
    run("moving('walk',8,8) state('walk') start()");
    for (int frame = 0; frame < 3; ++frame) {
        app_run.stats.app_time = 1e6 + frame * 0.02;
        AnmUpdate(&scenes, false);
    }
    EXPECT_EQ(x(), "0.04");
}

TEST_F(ControllerTest, GoesOnWhenTheClockIsPutBack) {
    run("moving('walk',8,8) state('walk') start()");
    play({3600, 3601, 1, 2});
    EXPECT_EQ(x(), "2");
}

TEST_F(ControllerTest, BlendsByNumbersOfAnyType) {
    run("pose('a',10) pose('b',20) v=variable('v@50',105,0) w=variable('w@51',98,true) C=state('mix',1) "
        "C:SetVariableMotion1d(v) for i,n in ipairs{'a','b'} do C:AddMotion() C:SetMotion1d(i-1,i*2-2,n,1) end "
        "start()");
    play({1});
    EXPECT_EQ(x(), "10");
    run("set('v',1)");
    play({2}); // each motion by its weight, into what is there
    EXPECT_EQ(x(), "15");
    run("F=state('free',3) F:AddMotion() F:SetMotionFree(0,w,'a',1) lay:SetEntry(F)");
    play({3});
    EXPECT_EQ(x(), "10");
}

TEST_F(ControllerTest, EveryCycleAndEveryBeginningRunsItsActuators) {
    run("moving('walk',1,8) moving('wave',9,8) v=variable('v@50',102,0) go=variable('go@51',98,false)"
        "for _,name in ipairs{'walk','wave'} do cha=box.animation:GetAction(name):GetChannelAt(0) _G[name]=cha "
        "for _,time in ipairs{0,.5,.96} do cha:AddActuator(time,true,true) end end "
        "W=state('walk',1) W:SetVariableMotion1d(v) W:AddMotion() W:SetMotion1d(0,0,'walk',1) G=state('wave') "
        "W.actuators,G.actuators=true,true link(W,G,0,go,7) link(G,W,0,go,0).immediate=true start()");
    for (const char *name : {"walk", "wave"}) listen(ChannelGetHandler(global<Channel>(name)), {kOnActuator});
    std::string fires;
    codes["Actuator"] = [&] { fires += std::to_string(app_event.actuator_index); };
    auto play_on = [&](std::initializer_list<float> times) {
        for (float time : times) {
            play({time});
            fires += ' ';
        }
        return std::exchange(fires, "");
    };
    EXPECT_EQ(play_on({10, 10.4f, 10.8f, 11.2f, 11.2f, 11.6f, 12.1f, 13.3f}), " 0 1 20  1 20 120 ");
    run("set('go',true)");
    EXPECT_EQ(play_on({13.4f, 13.5f}), " 0 ");
    run("set('go',false)");
    EXPECT_EQ(play_on({13.6f, 13.7f}), " 0 ");
    run("set('go',true)");
    EXPECT_EQ(play_on({13.8f, 13.9f}), " 0 ") << "a gesture that was made before";
    run("aco:Restart() set('go',false)");
    EXPECT_EQ(play_on({14, 14.7f}), " 01 ");
    run("aco.speed=-1");
    EXPECT_EQ(play_on({14.8f, 15, 15.3f}), " 1  ") << "backwards";
}

TEST_F(ControllerTest, AStateThatFadesOutAtOnceHasBegun) {
    run("moving('walk',1,8) moving('wave',9,8) W,G=state('walk'),state('wave') W.actuators=true start() "
        "cha=box.animation:GetAction('walk'):GetChannelAt(0) cha:AddActuator(0,true,true)");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    play({10});
    run("aco:SetState('base','wave',0,1)");
    play({10.1f, 10.2f});
    EXPECT_EQ(take_heard(), "Actuator ");
}

// Such as walking slowly and walking fast, while one fades into the other.
TEST_F(ControllerTest, ClipsThatShareAnActionPlayItByThemselves) {
    run("moving('walk',1,8) cha=box.animation:GetAction('walk'):GetChannelAt(0) cha:AddActuator(.5,true,true)"
        "W=state('walk') F=lay:AddActionClip('fast',0) F:SetMotion('walk',1) W.actuators,F.actuators=true,true "
        "start()");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    play({10, 10.8f});
    EXPECT_EQ(take_heard(), "Actuator ");
    run("aco:SetState('base','fast',0,1)");
    play({10.9f, 11, 11.1f, 11.2f});
    EXPECT_EQ(take_heard(), "");
    play({11.4f, 11.5f, 11.6f});
    EXPECT_EQ(take_heard(), "Actuator Actuator ");
}

TEST_F(ControllerTest, WeightsFollowTheParameter) {
    run(R"(
        function blend(type, mode, ...)
            C = lay:AddActionClip('', type)
            for i, at in ipairs{...} do
                C:AddMotion()
                if type == 1 then C:SetMotion1d(i - 1, at, '', 1) else C:SetMotion2d(i - 1, at[1], at[2], '', 1) end
            end
            if type == 2 then C:SetVariableMotion2d(0, 0, mode) end
        end
        function weights(x, y)
            C:EvaluateMotion2dWeights(Vec2:Set(x, y))
            local text = ''
            for i = 0, 8 do
                local w = C:GetMotion2dWeightAt(i)
                if w >= 0 then text = text .. ('%.2f '):format(w) end
            end
            return text
        end)");
    ExpectScripts({
        {"blend(2,0,{0,0},{1,0}) return weights(0.5,0)", "0.50 0.50 "},
        {"weights(2,0)", "0.00 1.00 "},
        {"blend(2,0,{0,0},{1,0},{0,1}) return weights(0.5,0.5)", "0.33 0.33 0.33 "},
        {"blend(2,1,{1,0},{0,1}) return weights(0.7071,0.7071)", "0.50 0.50 "},
        {"weights(1,0)", "1.00 0.00 "},
        {"blend(2,1,{1,0},{2,0}) return weights(1.5,0)", "0.50 0.50 "},
        {"blend(2,1,{-1,0},{-0.5,0}) return weights(0,0)", "0.00 1.00 "},
        {"blend(2,1,{5,5}) return weights(0,0)", "1.00 "},
        {"C:EvaluateMotion1dWeights(1)", "false"},
    });
    run("blend(1,0,0,1,1,2)");
    ActionClip *clip = global<ActionClip>("C");
    auto weights = [&](float value) {
        ActionClipEvaluateMotion1dWeights(clip, value);
        std::vector<float> result;
        for (const Motion &motion : clip->motions) result.push_back(motion.weight);
        return result;
    };
    using testing::ElementsAre;
    EXPECT_THAT(weights(0.25f), ElementsAre(0.75f, 0.25f, 0, 0));
    EXPECT_THAT(weights(1), ElementsAre(0, 0, 1, 0));
    EXPECT_THAT(weights(5), ElementsAre(0, 0, 0, 1));
    EXPECT_THAT(weights(-1), ElementsAre(1, 0, 0, 0));
}

// Scripts do anything in the events of an update.
TEST_F(ControllerTest, EventsMayChangeEverything) {
    run("for _,n in ipairs{'a','b','c'} do pose(n,0) end A,B,C=state('a'),state('b'),state('c') "
        "go=variable('go@50',98,false) link(A,B,0,go,7) start()");
    play({1});
    listen_to_states();
    codes["Leave"] = [&] { run("aco:SetState('base','c',0,0)"); };
    run("set('go',true)");
    take_heard();
    play({2});
    EXPECT_EQ(now() + take_heard(), "cLeave Enter State ") << "the state forced meanwhile stands";

    codes = {{"State", [&] { run("aco:SetState('base','b',0,0) aco:Update(false)"); }}};
    play({2.5f});
    EXPECT_EQ(now() + take_heard(), "bState Leave Enter ") << "it isn't told of its own update";

    codes.clear();
    codes["State"] = [&] { run("lay:RemoveActionClip(nil)"); };
    play({3, 4});
    EXPECT_EQ(now(), "nil");
    codes.clear();
    run("state('a')");
    codes["Enter"] = [&] { run("aco:SetController(nil)"); };
    play({5});
    codes.clear();
    run("aco:SetController(ctl)");
    codes["State"] = [&] { run("box.animation:RemoveActionController(aco)"); };
    play({6, 7});
    EXPECT_EQ(run("result=box.animation.actioncontroller_count"), "0");
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

TEST_F(ControllerTest, EditsItsGraph) {
    run("A,B,C=lay:AddActionClip('a@5',0),lay:AddActionClip('b@6',1),lay:AddActionClip('x',5) "
        "g,h=lay:AddClipGroup('g'),lay:AddClipGroup('h') t=lay:AddTransition('')");
    ExpectScripts({
        {"lay:SetEntry(C)", "-3"},
        {"lay:SetEntry(A)", "0"},
        {"ctl:AddVariable('v',118)", "nil"},
        {"t:SetLink(A,A)", "false"},
        {"t:SetLink(A,B)", "true"},
        {"lay:AddTransition(''):SetLink(A,B)", "false"},
        {"A:AddMotion()", "-1"},
        {"B:AddMotion()+B:AddMotion()", "1"},
        {"B:RemoveMotion(2)", "false"},
        {"B:RemoveMotion(-1)", "true"},
        {"t:AddCondition()+t:AddCondition()", "1"},
        {"t:SetCondition(2,1,1,false,1)", "false"},
        {"t:RemoveCondition(-1)", "true"},
        {"g:AddActionClip(A)", "true"},
        {"g:AddActionClip(B)", "true"},
        {"h:AddActionClip(A)", "true"},
        {"g:AddActionClip(B)", "false"},
        {"g.actionclip_count..A.group.name..g:GetActionClipAt(0).name", "1hb"},
        {"g:SelectAll() return B.flags", "1"},
        {"g:IsSelected()", "true"},
        {"h:IsSelected()", "false"},
        {"lay:AddComment('hi',Vec4:Set(1,2,3,4)).color.x", "1"},
        {"lay:RemoveActionClip(A) return lay.transition_count..h.actionclip_count..tostring(lay.entry)",
         "10nil"},
        {"lay:RemoveClipGroup(g) return B.group", "nil"},
        {"lay:GetCommentAt(0).string", "hi"},
    });
}

TEST_F(ControllerTest, PlaysTheSameOnceSavedAndLoaded) {
    run("moving('walk',2,2) pose('stand',9) go=variable('go \"now\"@50',98,false) A,B=state('walk'),state('stand') "
        "link(A,B,0.5,go,7) link(A,B,1) link(B,A,0,go,0) g=lay:AddClipGroup('g') g:AddActionClip(A) "
        "lay:AddComment(']=] \\\\',Vec4:Set(1,2,3,4)) mix=state('mix',2) mix:AddMotion() "
        "mix:SetMotion2d(0,1,2,'walk',3) mix:SetVariableMotion2d(go,0,1) state('out',5):SetExitState(3,A.uid) start()");
    Controller *controller = global<Controller>("ctl");
    std::string text = WrittenText(ControllerWriteLua, controller);
    EXPECT_TRUE(AssetSave(controller->asset)) << log();
    EXPECT_TRUE(AssetSave(scene->asset)) << log();
    ListRemove(&scenes, scene);
    EXPECT_EQ(SceneFree(scene), nullptr);
    EXPECT_EQ(ControllerFree(controller), nullptr);
    scene = LibGetScene("level");
    ASSERT_TRUE(scene) << log();
    ListAdd(&scenes, scene);
    ScriptPush(lvm->state, scene);
    lua_setglobal(lvm->state, "scn");
    run("box=scn:GetObject(5) aco=box.animation:GetActionController('aco') ctl=aco.controller");
    EXPECT_EQ(WrittenText(ControllerWriteLua, global<Controller>("ctl")), text);
    play({1, 1.5f});
    EXPECT_EQ(now() + x(), "walk0.5");
    run("set('go \"now\"',true)");
    play({2.5f});
    EXPECT_EQ(now(), "stand");
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}
