#include "tests/animation_fixture.h"
#include "tests/written.h"

#include "objs/app/tuvo_scenelist.h"
#include "objs/object/tuvo_objecttext.h"

struct AnimationSaveTest : AnimationTest {
    // Frees the scene and loads it again.
    void reload() {
        ListRemove(&scenes, scene);
        EXPECT_TRUE(AssetSave(scene->asset)) << log();
        EXPECT_EQ(SceneFree(scene), nullptr);
        open("level");
    }
    void open(const char *name) {
        scene = LibGetScene(name);
        ASSERT_TRUE(scene) << log();
        ListAdd(&scenes, scene);
        ScriptPush(lvm->state, scene);
        lua_setglobal(lvm->state, "scn");
    }
};

TEST_F(AnimationSaveTest, WritesItsText) {
    run("Lib:AddAsset('walk@77',Asset.AssetType.kTrack) Lib:AddAsset('step@9',Asset.AssetType.kScript) "
        "act=action(box,'go@3') act.build=true act.fps=30 cha=act:AddChannel('x@4','this.location.x',118) "
        "cha.state=1 cha.mute=true cha.visible=false cha:AddActuator(0.5,true,false) "
        "cha:SetTrack(Track.New('walk')) cha.handler:AddThread('t@8')");
    play({1});
    EXPECT_EQ(WrittenText([](const Animation *animation,
                             LuaText *text) { AnimationWriteLua(*animation, "obj", text); },
                          &global<Object>("box")->animation),
              "local anm=obj.animation\n"
              "local act=anm:AddAction(\"go@3\")\n"
              "act.state=1\n"
              "act.view_state=1\n"
              "act.fps=30\n"
              "act.flags=1\n"
              "local cha=act:AddChannel(\"x@4\",\"this.location.x\",118)\n"
              "cha.flags=0\n"
              "cha.flags=1\n"
              "cha.visible=false\n"
              "cha.state=1\n"
              "cha.cycle_mode=0\n"
              "--{{\n"
              "cha.color=Vec4:Set(0.000000,0.000000,0.000000,0.000000)\n"
              "--}}\n"
              "cha:AddActuator(0.500000,true,false)\n"
              "cha:SetTrack(Lib:GetTrack(77))\n"
              "local hdl=cha.handler\n"
              "local thr=hdl:AddThread(\"t@8\")\n"
              "thr.enabled=true\n");
}

// Every way in which an action moves things.
static constexpr char kMoves[] = R"(
    other = scn:AddEmpty('other@6')
    walk = action(box, 'walk@50')
    channel(walk, 'this.location.x', 0,0, 8,8).cycle_mode = 1
    channel(walk, 'this.scene:GetObject(5).location.y', 0,0, 8,16)
    channel(walk, 'scn:GetObject(6).location.x', 0,0, 8,8)
    bound = action(box, 'bound')
    bound.build = true
    channel(bound, 'this.rotation.z', 0,0, 8,80)
    channel(action(scn, 'scene@51'), 'this:GetObject("6").location.y', 0,0, 8,8):AddActuator(1, true, true))";

TEST_F(AnimationSaveTest, AScenePlaysTheSameOnceLoaded) {
    run(kMoves);
    std::string before[2];
    for (std::string &places : before) {
        app_run.stats.app_time = 0;
        AnmRewind();
        play({1, 2, 3});
        places = run("result=at(scn:GetObject(5))..at(scn:GetObject(6))"
                     "..('%.3f'):format(scn:GetObject(5).basis_matrix.r0.y)");
        if (&places == before) reload();
    }
    EXPECT_EQ(before[0].substr(0, 10), "3 6 03 3 0");
    EXPECT_EQ(before[0], before[1]);
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

TEST_F(AnimationSaveTest, ACopyDrivesItself) {
    run(std::string(kMoves) + " copy=box:Duplicate(7806) copy.location=Vec3:Set(0,0,7)");
    play({1});
    run("walk:Stop() bound:Stop()");
    play({2, 3});
    EXPECT_EQ(run("result=at(copy)"), "3 6 7");
    EXPECT_EQ(run("result=at(box)"), "1 2 0");
    EXPECT_EQ(run("result=at(other)"), "3 3 0") << "which both move";
    EXPECT_EQ(run("result=copy.animation:GetAction('walk').uid==50"), "false");
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

TEST_F(AnimationSaveTest, WhatRestsOutOfViewPlaysInItsCopy) {
    run("act=action(box) act.view_state=0");
    play({1});
    EXPECT_EQ(run("result=act.state..box:Duplicate(32).animation:GetActionAt(0).state"), "01");
}

TEST_F(AnimationSaveTest, WhatIsAddedToAnotherSceneDrivesItselfThere) {
    run("Lib:AddAsset('more@9',Asset.AssetType.kScene) more=Scene.New('more') lift=more:AddEmpty('lift@90') "
        "channel(action(lift),'Lib:GetScene(9):GetObject(90).location.x',0,0,9,9)");
    Asset *more = LibFindAsset("more", AssetType::kScene);
    EXPECT_TRUE(AssetSave(more));
    SceneFree(global<Scene>("more"));
    EXPECT_TRUE(AppLoadSceneAdditive("more", scene, false));
    play({1});
    EXPECT_EQ(run("result=at(scn:GetObject('lift'))"), "1 0 0");
    EXPECT_EQ(more->object, nullptr);
}

// What a path through the App leads to.
TEST_F(AnimationSaveTest, PathsFollowTheirScene) {
    run("Lib:AddAsset('next@8',Asset.AssetType.kScene) Lib:AddAsset('hud@9',Asset.AssetType.kScene) "
        "next=Scene.New('next') act=action(box) function code(o) return o.animation:GetActionAt(0):GetChannelAt(0).code end "
        "cha=channel(act,'App:GetScene(7):GetObject(5).location.x',0,0)");
    uint32_t copy = global<Object>("box")->uid;
    EXPECT_EQ(copy, 5u);
    EXPECT_EQ(run("a=box:Duplicate(32) result=code(a)=='App:GetScene(7):GetObject('..a.uid..').location.x'"),
              "true");
    uint32_t duplicate = AssetDuplicate(scene->asset);
    run("dup=Lib:GetScene(" + std::to_string(duplicate) + ") result=code(dup:GetObject(5))");
    EXPECT_EQ(run("result=code(dup:GetObject(5))"),
              "App:GetScene(" + std::to_string(duplicate) + "):GetObject(5).location.x");
    EXPECT_EQ(run("box:MoveToScene(next) result=code(box)"), "App:GetScene(8):GetObject(5).location.x");
    EXPECT_EQ(run("cha:SetCode('App:GetScene(9):GetObject(55).location.x') result=code(box:Duplicate(32))"),
              "App:GetScene(9):GetObject(55).location.x");
}
