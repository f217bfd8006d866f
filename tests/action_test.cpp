#include "tests/animation_fixture.h"

#include "objs/object/tuvo_bone.h"

static const char *const kModes[] = {"", "act.build=true "};

TEST_F(AnimationTest, ChannelsSetWhatTheirPathsName) {
    run("other=scn:AddEmpty('other@6') spare=action(other,'spare') thr=box.handler:AddThread(nil) "
        "lamp=scn:AddLightSource('lamp',0) group=scn:AddSoundGroup('group') lens=scn:AddCamera('lens',1) "
        "box.mirror=true");
    struct {
        const char *path, *type;
        float value;
        const char *expected;
    } cases[] = {
        {"this.location.x", "'number'", 2.75f, "2.75"},
        {"this.location.y", "'vec3 *'", 2.75f, "2.75"},
        {"this.rotation.w", "'vec4 *'", 2.75f, "2.75"},
        {"this.scene:GetObject(6).location.z", "'number'", 2.75f, "2.75"},
        {"this.priority", "'number'", 300.9f, "300"},
        {"spare.fps", "'number'", 300.9f, "44"},
        {"spare.view_state", "'number'", -3.9f, "-3"},
        {"thr.enabled", "'boolean'", 0, "false"},
        {"thr.enabled", "'boolean'", 0.1f, "true"},
        // A function writes these, or they are single bits.
        {"this.visible", "'boolean'", 1, "true"},
        {"this.mirror", "'boolean'", 0, "false"},
        {"lamp.falloff", "'int'", 2, "2"},
        {"group.gain", "'number'", 0.25f, "0.25"},
        {"lens.ortho_preset", "'int'", 77, "0"}, // there are three
    };
    for (const char *mode : kModes) {
        for (const auto &c : cases) {
            std::string make = "this=nil act=action(box) cha=act:AddChannel('cha','" + std::string(c.path) +
                               "'," + c.type + ") keys(cha.curve,0," + std::to_string(c.value) +
                               ") cha:Play() ";
            EXPECT_EQ(run(make + mode + "result=act:Build()"), "true") << c.path;
            play({0, 1});
            EXPECT_EQ(run("this=box result=" + std::string(c.path)), c.expected) << mode << c.path;
            run("box.animation:RemoveAction(nil)");
        }
    }
    run("act=action(box) channel(act,'speed',0,1)"); // of scripts' own, in text mode only
    play({2});
    EXPECT_EQ(run("result=speed"), "1");
}

// It isn't called when the path is followed, nor for what it has set already.
TEST_F(AnimationTest, ASetterHearsOfChangesOnly) {
    run("spare=action(box,'spare') spare:Stop() act=action(box) act.build=true "
        "cha=channel(act,'spare.state',0,0, 2,1) cha.continuous=true");
    listen(&global<Action>("spare")->handler, {kOnPlay, kOnPause, kOnStop});
    for (auto [time, heard] : {std::pair(0.5f, ""), {1, ""}, {2, "Play "}, {3, ""}}) {
        play({time});
        EXPECT_EQ(take_heard(), heard) << time;
    }
}

TEST_F(AnimationTest, VectorsMayBelongToWhatHasNoPlace) {
    AppNew();
    run("act=action(box) act.build=true channel(act,'TUVO.App.listener.velocity.y',0,7)");
    play({1});
    EXPECT_EQ(app->listener.velocity, (vec3{0, 7, 0}));
    AppFree();
    play({2});
}

TEST_F(AnimationTest, OnlyTheLastStepOfAPathIsDriven) {
    run("lines={} box.priority=0 act=action(box) act.build=true "
        "for _,path in ipairs{'scn:GetObjectAt(box.priority).visible','lines[box.priority]',"
        "'scn:GetObjectAt(box.priority).acceleration.x'} do channel(act,path,0,7) end");
    play({1});
    EXPECT_EQ(run("result=box.priority"), "0");
}

TEST_F(AnimationTest, AFailingPathLeavesTheOthersAlone) {
    run("act=action(box) broken=channel(act,'this..x',0,1) lost=channel(act,'later.location.x',0,5) "
        "fine=channel(act,'this.location.x',0,1,9,10)");
    int top = lua_gettop(lvm->state);
    play({1});
    EXPECT_EQ(run("result=at(box)..broken.flags"), "2 0 048");
    // What can't be had yet is set as soon as it can.
    run("later=scn:AddEmpty('later')");
    play({2});
    EXPECT_EQ(run("result=at(box)..at(later)"), "3 0 05 0 0");
    EXPECT_EQ(run("later=nil act.build=true result=tostring(act:Build())..lost.flags"), "false56");
    play({3});
    EXPECT_EQ(run("result=at(box)"), "4 0 0");
    EXPECT_EQ(run("result=act:Cleanup()..act.channel_count"), "21");
    EXPECT_EQ(lua_gettop(lvm->state), top);
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

TEST_F(AnimationTest, AChannelOutlivesWhatItDrives) {
    run("other=scn:AddEmpty('other@6') act=action(box) act.build=true "
        "cha=channel(act,'scn:GetObject(6).location.x',0,0,9,9) channel(act,'this.location.x',0,0,9,9)");
    play({1});
    run("scn:RemoveObject(other,false)");
    SceneFlush(scene);
    play({2});
    EXPECT_EQ(run("result=at(box)..cha.flags"), "2 0 056");
    EXPECT_EQ(run("other=scn:AddEmpty('other@6') result=act:Rebuild()"), "true");
    play({3});
    EXPECT_EQ(run("result=at(other)"), "3 0 0");
}

TEST_F(AnimationTest, ActionsTellOfTheirStates) {
    run("act=action(box) cha=channel(act,'this.location.x',0,0,9,9) act:Stop()");
    listen(&global<Action>("act")->handler, {kOnPlay, kOnPause, kOnResume, kOnStop, kOnUpdate});
    struct {
        const char *method, *expected;
    } cases[] = {
        {"Stop", "false0 "},  {"Play", "true1 Play "},   {"Play", "false1 "},     {"Pause", "true2 Pause "},
        {"Pause", "false2 "}, {"Play", "true1 Resume "}, {"Stop", "true0 Stop "}, {"Pause", "true2 Pause "},
    };
    for (const auto &c : cases) {
        std::string done = run(std::string("result=tostring(act:") + c.method + "())..act.state");
        EXPECT_EQ(done + ' ' + take_heard(), c.expected);
    }
    run("act.state=1");
    play({1, 2});
    EXPECT_EQ(take_heard(), "Resume Update Update ");
    EXPECT_EQ(run("act.fps=10 act:Seek(4) result=cha.playback_time"), "4");
    play({2.05f, 2.1f, 2.15f});
    EXPECT_EQ(take_heard(), "Update ");
    EXPECT_EQ(run("act:Stop() result=cha.playback_time"), "0");
    EXPECT_EQ(run("cha:Seek(3) act:SetSpeed(2) act:SetReverse(true) "
                  "result=cha.playback_time..cha.curve.speed..tostring(cha.curve.reverse)"),
              "62true");
}

// Every event runs every one of these, in both modes. Some end what others go on with.
TEST_F(AnimationTest, ScriptsMayChangeAnythingMeanwhile) {
    const char *codes_run[] = {
        "act:RemoveChannel(first)",
        "act:RemoveChannel(nil)",
        "box.animation:RemoveAction(act)",
        "box.animation:RemoveAction(nil)",
        "scn:RemoveObject(box,false)",
        "for i=1,50 do channel(act,'this.location.z',0,i) end",
        "act:SwapChannels(0,1) act:SwapChannels(1,2)",
        "act.build=true act:Rebuild() act:Cleanup()",
        "act.build=not act.build",
        "first:SetCode('this.scale.x') first:SetTrack(Track.New('none'))",
        "first:ClearActuators()",
        "act:Stop() act:Play() box.animation:ActionsUpdate()",
        "scn.animation:RemoveAction(nil)",
        "Anm:Update(false,false,false) Anm:ClearQueue()",
        "handler=first.handler first:Stop() first:Play()",
    };
    for (const char *code : codes_run) {
        for (const char *mode : kModes) {
            for (const char *event : {"Actuator", "Update", "Stop", "Play", "action"}) {
                run(R"(
                    box=scn:AddEmpty('box')
                    if scn.animation.action_count==0 then action(scn) end
                    second,act=action(box,'second'),action(box,'act')
                    first=channel(act,'this.location.x',0,0,9,9)
                    channel(act,'this.location.y',0,0,9,9)
                    channel(second,'this.location.z',0,0,9,9)
                    first:AddActuator(0,true,true) )" +
                    std::string(mode));
                bool by_action = std::string_view(event) == "action";
                if (by_action) {
                    listen(&global<Action>("act")->handler, {kOnUpdate, kOnStop, kOnPlay});
                } else {
                    listen(ChannelGetHandler(global<Channel>("first")),
                           {kOnActuator, kOnUpdate, kOnStop, kOnPlay});
                }
                bool is_over = false;
                codes.clear();
                codes[by_action ? "Update" : event] = [&] {
                    if (!std::exchange(is_over, true)) run(std::string("pcall(function() ") + code + " end)");
                };
                play({1, 2});
                run("pcall(act.Stop,act) pcall(act.Play,act) pcall(first.Stop,first) pcall(first.Play,first)");
                play({3, 4});
                run("pcall(first.Stop,first)");
                codes.clear();
                ObjectFree(global<Object>("box"));
            }
        }
    }
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

TEST_F(AnimationTest, WeightsMixNumbers) {
    run("spare=action(box,'spare') thr=box.handler:AddThread(nil) group=scn:AddSoundGroup('group')");
    struct {
        const char *path, *before;
        float value;
        BlendMode mode;
        float weight;
        const char *expected;
    } cases[] = {
        {"box.bounds.distance", "4", 8, kMix, 0.25f, "5"},
        {"box.bounds.distance", "4", 8, kOverwrite, 0.5f, "4"},
        {"spare.fps", "100", 200, kMix, 0.5f, "150"},
        {"spare.fps", "100", 201.9f, kOverwrite, 0.5f, "100"},
        {"box.priority", "1000", 5.9f, kMix, 0.5f, "502"},
        {"spare.view_state", "-10", 5.9f, kMix, 0.5f, "-2"},
        {"spare.view_state", "2147483647", 5, kMix, 0, "2147483647"},
        {"thr.enabled", "true", 0, kMix, 0.5f, "true"},
        {"thr.enabled", "true", 0, kMix, 1, "false"},
        {"thr.enabled", "true", 3, kOverwrite, 0, "false"},
        {"group.gain", "0.5", 1, kMix, 0.5f, "0.75"},
        {"group.gain", "0.5", 1, kOverwrite, 0.25f, "0.25"},
        {"box.visible", "true", 0, kMix, 0.5f, "true"},
        {"box.visible", "true", 0, kMix, 1, "false"},
    };
    for (const auto &c : cases) {
        run(c.path + std::string("=") + c.before + " act=action(box) channel(act,'" + c.path + "',0," +
            std::to_string(c.value) + ")");
        ActionUpdateC(global<Action>("act"), 0, nullptr, c.mode, c.weight, nullptr);
        EXPECT_EQ(run(std::string("result=") + c.path), c.expected) << c.path << c.weight;
        EXPECT_EQ(run("result=act.state"), "0");
        run("box.animation:RemoveAction(act)");
    }
}

TEST_F(AnimationTest, WeightsBlendTransforms) {
    struct {
        Transform before;
        const char *path; // that changes
        float value;
        BlendMode mode;
        float weight;
        Transform after;
    } cases[] = {
        {{}, "this.location.x", 2, kMix, 0.5f, {{1, 0, 0}}},
        {{}, "this.rotation.z", 90, kMix, 0.5f, {{}, {0, 0, 45}}},
        {{{}, {0, 0, 350}}, "this.rotation.z", 10, kMix, 0.5f, {}},
        {{{}, {0, 0, 90}, {2, 3, 4}}, "this.location.x", 2, kMix, 0.5f, {{1, 0, 0}, {0, 0, 90}, {2, 3, 4}}},
        {{{}, {10, 20, 90}, {-2, 3, 4}},
         "this.location.x",
         2,
         kMix,
         0.5f,
         {{1, 0, 0}, {10, 20, 90}, {-2, 3, 4}}},
        {{{}, {}, {2, 2, 2}}, "this.location.x", 4, kOverwrite, 0.5f, {{2, 0, 0}}},
        {{{}, {0, 0, 90}},
         "this.location.x",
         4,
         kOverwrite,
         0.5f,
         {{2, 0, 0}, {0, 0, 45}, {0.5f, 0.5f, 0.5f}}},
    };
    for (auto &c : cases) {
        Object *box = SceneGetObject(*scene, "box");
        box->transform = c.before;
        ObjectUpdateBasis(box);
        TransformCompose(&c.after, false);
        run("act=action(box) channel(act,'" + std::string(c.path) + "',0," + std::to_string(c.value) + ")");
        ActionUpdateC(global<Action>("act"), 0, nullptr, c.mode, c.weight, nullptr);
        AnmProcessQueue(); // nothing waits that would undo it
        mat4 difference = mat4_mul(mat4_inverse(c.after.basis_matrix), box->transform.basis_matrix);
        for (int i = 0; i < 16; ++i) {
            EXPECT_NEAR((&difference.r0.x)[i], i % 5 ? 0 : 1, 1e-5f) << c.path << c.value << ' ' << i;
        }
        run("box.animation:RemoveAction(nil)");
    }
}

TEST_F(AnimationTest, WeightedUpdatesRunActuatorsOfWhatWasPlayed) {
    run("act=action(box) cha=channel(act,'this.location.x',0,0,4,4) cha:AddActuator(1,true,false) "
        "cha:AddActuator(3,true,false)");
    listen(ChannelGetHandler(global<Channel>("cha")), {kOnActuator});
    std::string fires;
    codes["Actuator"] = [&] { fires += std::to_string(app_event.actuator_index); };
    const std::pair<Played, const char *> cases[] = {
        {{{0, 0}, {0, 1}}, "0"},
        {{{0, 1}, {0, 2}}, ""},
        {{{0, 1}, {0, 1}}, ""}, // it stands still
        {{{0, 1}, {0, 2}, true}, "0"},
        {{{0, 0}, {0, 9}}, "01"},
        {{{0, 9}, {0, 1}}, "10"}, // backwards
        {{{0, 1}, {0, 0}}, ""},
        {{{0, 2}, {1, 0.5}, false, 0, 3}, "1"},
        {{{0, 0.5}, {1, 0.5}, false, 0, 3}, "01"},
        {{{0, 2}, {1, 1.5}, false, 0, 3}, "10"},
        {{{0, 0.5}, {9, 2}, false, 0, 3}, "10"}, // a long frame
        {{{1, 0.5}, {0, 2}, false, 0, 3}, "1"},
    };
    for (const auto &[played, expected] : cases) {
        ActionUpdateC(global<Action>("act"), 0, &played, kMix, 1, nullptr);
        EXPECT_EQ(std::exchange(fires, ""), expected) << played.before.time << ' ' << played.now.time;
    }
}

// A leg of three bones, a unit apart, and an armature of its middle one.
struct BoneActionTest : AnimationTest {
    BoneActionTest() {
        run(R"(
            function leg(name, joints)
                Lib:AddAsset(name, Asset.AssetType.kSkeleton)
                local skl = Skeleton.New(name)
                skl:AllocJoints(#joints)
                for i, joint in ipairs(joints) do
                    skl:SetJoint(i - 1, joint, i - 2, Mat4:Translate(Mat4:Identity(), i, 0, 0))
                end
                local mesh = scn:AddSkeletalMesh(name)
                mesh:SetSkeleton(skl)
                return mesh
            end
            left = leg('left@20', {'hip', 'knee', 'foot'})
            middle = Armature.New('middle')
            middle:SetSkeleton(left.skeleton)
            middle:SetMask(1, true)
            function bones(mesh)
                local text = ''
                for i = 0, mesh.bone_count - 1 do text = text .. at(mesh:GetBoneAt(i)) .. '/' end
                return text .. at(mesh.object)
            end
            act = action(left.object)
            for i = 0, 2 do channel(act, 'this.data.skeletalmesh:GetBoneAt(' .. i .. ').location.y', 0,0, 9,9) end
            channel(act, 'this.location.y', 0,0, 9,9))");
    }
};

TEST_F(BoneActionTest, AnArmatureLeavesBonesOut) {
    EXPECT_EQ(run("result=bones(left)"), "1 0 0/1 0 0/1 0 0/0 0 0");
    for (const char *mode : kModes) {
        run(std::string("act:SetArmature(nil) ") + mode);
        play({1});
        EXPECT_EQ(run("result=bones(left)"), "1 1 0/1 1 0/1 1 0/0 1 0") << mode;
        EXPECT_EQ(run("result=act:SetArmature(middle)"), "true");
        play({2});
        EXPECT_EQ(run("result=bones(left)"), "1 1 0/1 2 0/1 1 0/0 2 0") << mode;
    }
    EXPECT_EQ(run("spare=action(box) result=tostring(spare:SetArmature(middle))..tostring(spare.armature)"),
              "falsenil");
    // A path that leads nowhere yet is tried again in text mode.
    run("act.build=false channel(act,'later.location.y',0,5)");
    play({2.5f});
    run("later=scn:AddEmpty('later')");
    play({2.75f});
    EXPECT_EQ(run("result=at(later)"), "0 5 0");
    run("left:SetSkeleton(nil)");
    play({3});
    EXPECT_EQ(run("result=at(left.object)"), "0 3 0");
}

TEST_F(BoneActionTest, ANewSkeletonGoesOnMoving) {
    run("act.build=true");
    play({1});
    run("left:SetSkeleton(left.skeleton)");
    play({2});
    EXPECT_EQ(run("result=bones(left)"), "1 2 0/1 2 0/1 2 0/0 2 0");
}

TEST_F(BoneActionTest, BonesAreBlendedFromWhereTheyRest) {
    auto blended = [&](BlendMode mode, float weight, const Armature *armature) {
        ActionUpdateC(global<Action>("act"), 8, nullptr, mode, weight, armature);
        return run("result=bones(left)");
    };
    EXPECT_EQ(blended(kMix, 0.5f, nullptr), "1 4 0/1 4 0/1 4 0/0 4 0");
    EXPECT_EQ(blended(kMix, 0.5f, nullptr), "1 6 0/1 6 0/1 6 0/0 6 0") << "one call on top of the other";
    EXPECT_EQ(blended(kOverwrite, 0.25f, global<Armature>("middle")), "1 6 0/1 2 0/1 6 0/0 2 0");
    EXPECT_EQ(blended(kOverwrite, 0, nullptr), "1 0 0/1 0 0/1 0 0/0 0 0");
}

TEST_F(BoneActionTest, AnotherSkeletonPlaysTheAction) {
    play({5});
    run("right=leg('right@21',{'root','foot','hip'}) act.build=true act:SetSpeed(2) "
        "channel(act,'App:GetScene(7):GetObject('..left.object.uid..').data.skeletalmesh:GetBoneAt(0).scale.x',0,3)"
        "for _,name in ipairs{'hip','knee'} do "
        "channel(act,'this.data.skeletalmesh:GetBone(\"'..name..'\").location.z',0,0) end");
    EXPECT_EQ(run("result=right:RetargetAction(left,'act')"), "3")
        << "the knee, twice, and the object itself";
    EXPECT_EQ(
        run("copy=right.object.animation:GetActionAt(0) result=copy.name..copy.channel_count..copy.state"),
        "act41");
    EXPECT_EQ(run("result=copy:GetChannelAt(2).code=='App:GetScene(7):GetObject('..right.object.uid..')"
                  ".data.skeletalmesh:GetBoneAt(2).scale.x'"),
              "true");
    play({6});
    EXPECT_EQ(run("result=bones(right)"), "1 0 0/1 2 0/1 2 0/0 0 0");
    EXPECT_EQ(run("result=left:RetargetAction(left,'act')..left.object.animation:GetActionAt(1).name"),
              "1act0");
    EXPECT_EQ(run("result=right:RetargetAction(left,'none')..right:RetargetAction(nil,'act')"), "-2-1");
}
