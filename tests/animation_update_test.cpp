#include "tests/animation_fixture.h"

TEST_F(AnimationTest, APassMakesEachMatrixOnce) {
    run("a,b=action(box,'a'),action(box,'b') a.build=true channel(a,'this.location.x',0,0,9,9) "
        "channel(b,'this.location.y',0,0,9,9) channel(b,'this.location.x',0,5)");
    play({1});
    EXPECT_EQ(run("result=at(box)"), "5 1 0");
    run("box.location=Vec3:Set(0,0,0)");
    play({1});
    EXPECT_EQ(run("result=at(box)"), "0 0 0") << "the time hasn't changed";
    play({2});
    EXPECT_EQ(run("result=at(box)"), "2 2 0");
}

TEST_F(AnimationTest, UpdatesOutsideOfAPassWaitForTheQueue) {
    run("act=action(box) channel(act,'this.location.x',0,0,9,9)");
    app_run.stats.app_time = 1;
    EXPECT_EQ(run("box.animation:ActionsUpdate() result=box.location.x..at(box)"), "10 0 0");
    EXPECT_EQ(run("Anm:ProcessQueue() result=at(box)"), "1 0 0");
    app_run.stats.app_time = 2;
    EXPECT_EQ(run("box.animation:ActionsUpdate() Anm:ClearQueue() Anm:ProcessQueue() result=at(box)"),
              "1 0 0");
    app_run.stats.app_time = 3;
    run("box.animation:ActionsUpdate() act:Pause()");
    play({4});
    EXPECT_EQ(run("result=at(box)"), "3 0 0") << "at the latest when the next pass begins";
}

TEST_F(AnimationTest, ScriptsOfEventsSeeWhatTheyMove) {
    run("other=scn:AddEmpty('other') act=action(box) channel(act,'this.location.x',0,0,9,9)");
    listen(&global<Action>("act")->handler, {kOnUpdate});
    codes["Update"] = [&] {
        EXPECT_EQ(run("other.location=Vec3:Set(1,2,3) result=at(other)..at(box)"), "1 2 30 0 0");
    };
    play({1});
    EXPECT_EQ(take_heard(), "Update ");
    EXPECT_EQ(run("result=at(other)..at(box)"), "1 2 31 0 0");
}

TEST_F(AnimationTest, OnlyWhatIsSelectedPlaysWhenItIsAskedFor) {
    run("other=scn:AddEmpty('other') for _,owner in ipairs{scn,box,other} do action(owner,'act') end "
        "channel(scn.animation:GetActionAt(0),'this:GetObject(5).location.z',0,0,9,9) "
        "channel(box.animation:GetActionAt(0),'this.location.x',0,0,9,9) "
        "channel(other.animation:GetActionAt(0),'this.location.x',0,0,9,9)");
    auto update = [&](float time) {
        app_run.stats.app_time = time;
        AnmUpdate(&scenes, true);
        return run("result=at(box)..' '..at(other)");
    };
    EXPECT_EQ(update(1), "0 0 1 0 0 0");
    run("other.selected=true");
    EXPECT_EQ(update(2), "0 0 1 2 0 0");
}

TEST_F(AnimationTest, AnActionMayRestOutOfView) {
    struct {
        int view_state;
        const char *away, *back;
    } cases[] = {{kPlay, "1 Update ", "1 Update "},
                 {kStop, "0 Stop ", "1 Play Update "},
                 {kPause, "2 Pause ", "1 Resume Update "}};
    float time = 0;
    for (const auto &c : cases) {
        run("act=action(box) act.view_state=" + std::to_string(c.view_state));
        listen(&global<Action>("act")->handler, {kOnPlay, kOnPause, kOnResume, kOnStop, kOnUpdate});
        auto see = [&](const char *distance) {
            run(std::string("box.bounds.distance=") + distance);
            play({++time});
            return run("result=act.state") + ' ' + take_heard();
        };
        EXPECT_EQ(see("1"), "1 Update ");
        EXPECT_EQ(see("0"), c.away);
        EXPECT_EQ(see("1"), c.back);
        EXPECT_EQ(see("0/0"), "1 Update ");
        see("0");
        run("act:Stop()");
        EXPECT_EQ(see("1").substr(0, 2), "0 ") << "a script has stopped it meanwhile";
        take_heard();
        run("box.animation:RemoveAction(act)");
    }
}

TEST_F(AnimationTest, TheManagerKnowsAllAnimations) {
    run("function count() return Anm.animation_count end");
    ExpectScripts({
        {"count()..Anm:GetAnimationIndex(scn.animation)..Anm:GetAnimationIndex(box.animation)", "201"},
        {"tostring(scn.animation.object)..scn.animation.type..box.animation.type", "nil18520113107368037"},
        {"box.animation.object.name..tostring(box.animation.scene)", "boxnil"},
        {"userdata_equals(Anm:GetAnimationAt(1),Anm:GetObjectAnimation(box))", "true"},
        {"Anm:GetAnimationAt(2)", "nil"},
        {"Anm:GetAnimationAt(-1)", "[string \"test\"]:1: number must not be negative"},
        {"Anm:GetAnimationIndex(nil)", "-1"},
        {"Anm.revision=3 a=box.animation:AddAction('12@42') return Anm.revision..a.uid..a.name", "44212"},
        {"box.animation:GetAction('12')", "nil"},
        {"box.animation:GetAction('42').name", "12"},
        {"b=box.animation:AddAction('walk') b.name='12' return b.name", "12"},
        {"tostring(box.animation:SwapActions(1,1))..tostring(box.animation:SwapActions(0,2))..Anm.revision",
         "truefalse6"},
        {"box.animation:GetActionIndex(b)..tostring(box.animation:GetActionAt(2))", "1nil"},
        {"tostring(box.animation:RemoveActionAt(2))..tostring(box.animation:RemoveActionAt(-1))"
         "..tostring(box.animation:RemoveActionAt(0))..box.animation.action_count..Anm.revision",
         "falsetruefalse08"},
        {"Anm.revision=4294967299 return Anm.revision", "3"},
        {"box.animation=nil return 0", "1: This variable is immutable"},
        {"Anm=1 return Anm", "1"},
    });
    scene->asset->flags = 0;
    EXPECT_EQ(run("TUVO.Anm:GetAnimationIndex(box.animation)"), "nil");
    EXPECT_FALSE(scene->asset->flags & kAssetTouched);
    run("kept=TUVO.Anm:GetObjectAnimation(box)");
    EXPECT_TRUE(scene->asset->flags & kAssetTouched);
    for (int i = 0; i < 4; ++i) SceneAddObject(scene, "more", ObjectType::kEmpty, 0);
    ObjectFree(scene->objects[0]);
    for (uint32_t i = 0; i < anm.animations.count; ++i) EXPECT_EQ(anm.animations[i]->index, int32_t(i));
    EXPECT_EQ(anm.animations.count, 5u);
    EXPECT_EQ(run("result=userdata_type(kept)"), "nil");
}

// An event ends the scene in which it is raised.
TEST_F(AnimationTest, ASceneMayEndWhileItPlays) {
    for (const char *event : {"Actuator", "Update", "Play"}) {
        run("Lib:AddAsset('end',Asset.AssetType.kScene) ending=Scene.New('end') body=ending:AddEmpty('body') "
            "for i=1,3 do act=action(i<3 and body or ending) cha=channel(act,'this.location.x',0,0,9,9) end "
            "act=body.animation:GetActionAt(0) cha=act:GetChannelAt(0) cha:AddActuator(0,true,true)");
        Scene *ending = global<Scene>("ending");
        ListAdd(&scenes, ending);
        listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator, kOnUpdate, kOnPlay});
        codes.clear();
        codes[event] = [&] {
            ListRemove(&scenes, ending);
            EXPECT_EQ(SceneFree(ending), nullptr);
        };
        play({1, 2});
        run("pcall(cha.Stop,cha) pcall(cha.Play,cha)");
        play({3, 4});
        EXPECT_EQ(run("result=userdata_type(act)"), "nil") << event;
    }
}

// A second layer looks away from what the first one shows.
TEST_F(SceneDrawTest, AnActionPlaysWhileAnyLayerShowsItsObject) {
    run("red=shape('a',0,0,red).object away=scn:AddCamera('away',Camera.LensType.kProjection) "
        "away.object.visible=true aside=scn:AddRenderLayer('aside',1) aside:SetCamera(away)");
    Camera *away = ObjectGetData<Camera>(SceneGetObject(*scene, "away"));
    away->projection_matrix = mat4_identity();
    for (bool is_seen : {true, false, true}) {
        for (bool is_first : {true, false}) {
            Camera *looking = is_first ? camera : away, *other = is_first ? away : camera;
            ObjectSetBasis(other->object, mat4_translate(mat4_identity(), 9, 0, 0));
            ObjectSetBasis(looking->object, mat4_translate(mat4_identity(), is_seen ? 0 : 9, 0, 0));
            draw();
            draw();
            EXPECT_EQ(run("result=red.bounds.distance>0"), is_seen ? "true" : "false") << is_first;
        }
    }
}

// A follower goes on its way, and a look turns from one thing to another.
TEST_F(AnimationTest, DrivesConstraints) {
    run(R"(
        cst = box:AddConstraint('shift', Constraint.ConstraintType.kOffsetLocation)
        act = action(box)
        channel(act, "this:GetConstraint('shift').data.offset_location.offset.y", 0,0, 1,10)
        channel(act, "this:GetConstraint('shift').influence", 0,0, 1,1))");
    play({0, 0.5f});
    EXPECT_EQ(run("result=cst.data.offset_location.offset.y..' '..cst.influence"), "5 0.5");
    run("box:RemoveConstraint(cst)");
    play({0.7f});
    EXPECT_EQ(run("result=box:AddConstraint('shift', 21).influence"), "1");
}
