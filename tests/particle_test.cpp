#include "objs/object/tuvo_presence.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "tests/particle_fixture.h"
#include "tests/written.h"

TEST_F(ParticleTest, ParticlesAreBornMoveAndDie) {
    run("pem=emitter('smoke') mod,data=modifier(pem,'kSpawn') fix(data.rate,4) fix(data.lifetime,.6)"
        "modifier(pem,'kInitialVelocity',Vec3:Set(0,0,2)) psy=system(0) ps=pem.particles");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()..' '..places(ps)"), "1 0.5 ");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()..' '..places(ps)"), "2 1 0.5 ");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()..' '..places(ps)"), "3 1.5 1 0.5 ");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()..' '..places(ps)"), "3 0.5 1.5 1 ");
    EXPECT_EQ(run("psy:Stop() psy:Update() result=psy:GetActiveParticleCount()"), "0");
}

// Whatever happened to those that were in their slots before.
TEST_F(ParticleTest, AllParticlesOfAnEffectBeginAlike) {
    run("pem=emitter('rain',1) mod,data=modifier(pem,'kSpawn') fix(data.rate,100) fix(data.lifetime,.3)"
        "mod,data=modifier(pem,'kVelocity',Vec3:Set(0,0,-1)) data.operation=1 psy=system(0)");
    EXPECT_EQ(after(0.125f, "pem.particles.velocity[1].z", 3), "-3");
    EXPECT_EQ(after(0.125f, "pem.particles.velocity[1].z", 3), "-3");
}

// A script may give each slot a way of its own.
TEST_F(ParticleTest, SlotsKeepTheVelocityThatNothingChanges) {
    run("pem=emitter('ring',1) mod,data=modifier(pem,'kSpawn') fix(data.rate,100) fix(data.lifetime,.3)"
        "modifier(pem,'kStretchByVelocity') psy=system(0)");
    pass(0.125f);
    run("pem.particles.velocity[1].z=3");
    EXPECT_EQ(after(0.125f, "pem.particles.velocity[1].z", 9), "3");
}

// A minute after the App's start, too, and after a stop.
TEST_F(ParticleTest, AnEffectBeginsWhenItIsMade) {
    app_run.stats.app_time = 60;
    run("pem=emitter('smoke') mod,data=modifier(pem,'kSpawn') fix(data.rate,10) fix(data.lifetime,9)"
        "modifier(pem,'kInitialVelocity',Vec3:Set(0,0,1)) psy=system(1)");
    EXPECT_EQ(after(0.125f, "places(psy:GetParticlesAt(0))"), "0.125 ");
    EXPECT_EQ(after(0.125f, "psy:GetParticlesAt(0).playback_time"), "0.25");
    run("psy:Stop()");
    pass(10);
    run("psy:Play()");
    EXPECT_EQ(after(0.125f, "places(psy:GetParticlesAt(0))"), "0.125 ");
    EXPECT_EQ(run("psy:GetParticlesAt(0).sync_time=0 result=1"), "1");
}

// Not while it is loaded, however long that takes.
TEST_F(ParticleTest, AnEffectBeginsInTheFirstFrameOfItsLevel) {
    run("pem=emitter('smoke') mod,data=modifier(pem,'kSpawn') fix(data.rate,4) fix(data.lifetime,99)");
    {
        SceneBuildNow build(scene);
        run("psy=system(1) psy.object:Update(false,false)");
        EXPECT_EQ(after(0.1f, "psy:GetActiveParticleCount()"), "0");
    }
    EXPECT_EQ(after(5, "psy:GetActiveParticleCount()..' '..psy:GetParticlesAt(0).playback_time"), "2 0.5");
    EXPECT_EQ(after(1, "psy:GetActiveParticleCount()"), "6");
}

// The types of system differ in whose containers they play.
TEST_F(ParticleTest, SystemsPlayInTheirOwnWay) {
    run("pem=emitter('smoke') mod,data=modifier(pem,'kSpawn') fix(data.rate,10) fix(data.lifetime,9)"
        "one=system(0,'one') two=system(0,'two') mine=system(1,'mine') copy=system(2,'copy')");
    Asset *asset = LibFindAsset("effect", AssetType::kParticleNetwork);
    EXPECT_EQ(asset->links, 4u);
    EXPECT_EQ(after(0.1f, "one:GetActiveParticleCount()..two:GetActiveParticleCount()"
                          "..mine:GetActiveParticleCount()..copy:GetActiveParticleCount()"),
              "1111");
    EXPECT_EQ(run("one:Pause() result=two.state..mine.state..copy.state"), "211");
    EXPECT_EQ(after(0.1f, "two:GetActiveParticleCount()..mine:GetActiveParticleCount()"
                          "..copy:GetActiveParticleCount()"),
              "122");
    EXPECT_EQ(run("result=tostring(copy:GetParticlesAt(0))"
                  "..tostring(copy.particlenetwork.asset)"),
              "nilnil");
    // An own copy given again stays whole.
    EXPECT_EQ(run("copy:SetParticleNetwork(copy.particlenetwork) "
                  "result=copy.particlenetwork:GetParticleEmitterAt(0).particlemodifier_count"),
              "1");
    EXPECT_EQ(run("copy.system_type=1 result=copy.particlenetwork.asset.name"), "effect");
    // Matter needs containers of its own.
    EXPECT_EQ(run("pem:SetParticleType(3,4) result=tostring(one:SetParticleNetwork(pnt))"
                  "..tostring(one.particlenetwork)..tostring(mine:SetParticleNetwork(pnt))"),
              "falseniltrue");
    run("two:SetParticleNetwork(nil) mine:SetParticleNetwork(nil) copy:SetParticleNetwork(nil)");
    EXPECT_EQ(asset->links, 0u);
}

TEST_F(ParticleTest, EmittersStopPauseAndPlayOnTheirOwn) {
    run("pem=emitter('smoke') mod,data=modifier(pem,'kSpawn') fix(data.rate,10) fix(data.lifetime,9)"
        "psy=system(0)");
    SceneListener::listen(&LibGetParticleNetwork("effect")->particleemitters[0]->handler,
                          {kOnPlay, kOnPause, kOnResume, kOnStop, kOnCreate, kOnDestroy});
    EXPECT_EQ(after(0.1f, "pem.particles.active"), "1");
    EXPECT_EQ(take_heard(), "Create ");
    EXPECT_EQ(
        run("result=tostring(pem:Play())..tostring(pem:Pause())..tostring(pem:Play())..tostring(pem:Stop())"),
        "falsetruetruetrue");
    EXPECT_EQ(take_heard(), "Pause Resume Stop ");
    // Stopped emitters bear nothing, in no frame.
    EXPECT_EQ(after(0.1f, "pem.particles.active"), "0");
    EXPECT_EQ(after(0.1f, "pem.particles.active"), "0");
    EXPECT_EQ(take_heard(), "");
    run("pem.state=1 fix(data.lifetime,.15)");
    pass(0.1f, 3);
    EXPECT_EQ(take_heard(), "Play Create Create Destroy Create ");
}

TEST_F(ParticleTest, SpansAndDelaysBelongToTheContainer) {
    run("pem=emitter('smoke',99) mod,data=modifier(pem,'kSpawn') fix(data.rate,10) fix(data.lifetime,99)"
        "spn,span=modifier(pem,'kSpan') span.min_time=.5 span.max_time=.5 mine=system(1,'mine')");
    EXPECT_EQ(after(0.1f, "mine:GetActiveParticleCount()..' '..pem:GetDuration()", 20), "5 0.5");
    EXPECT_EQ(run("late=system(1,'late') result=tostring(mod.enabled)"), "true");
    EXPECT_EQ(after(0.1f, "late:GetActiveParticleCount()", 20), "5");
    // The emitter's own container switches the modifier itself, until it starts again. For others and in
    // saved text it stays as it was.
    run("ash=pem:AddParticleModifier('ash',T.kSpawn) own=system(0,'own')");
    const ParticleNetwork *network = LibGetParticleNetwork("effect");
    std::string text = WrittenText(ParticleNetworkWriteLua, network);
    EXPECT_EQ(after(0.1f, "own:GetActiveParticleCount()..tostring(mod.enabled)", 20), "5false");
    EXPECT_EQ(WrittenText(ParticleNetworkWriteLua, network), text);
    run("next=system(1,'next') copy=system(2,'copy')");
    EXPECT_EQ(after(0.1f, "next:GetActiveParticleCount()..copy:GetActiveParticleCount()", 20), "55");
    run("own:Stop()");
    EXPECT_EQ(after(0.1f, "own:GetActiveParticleCount()..tostring(mod.enabled)..tostring(ash.enabled)"),
              "0truefalse");
    // Scripts may switch it on again there, or off for good.
    run("own:Play()");
    pass(0.1f, 20);
    run("mod.enabled=true");
    EXPECT_EQ(after(0.1f, "own:GetActiveParticleCount()..tostring(mod.enabled)"), "6false");
    run("mod.enabled=false own:Stop()");
    EXPECT_EQ(after(0.1f, "tostring(mod.enabled)..mod.flags"), "false0");

    run("mod.enabled=true");
    run("span.loop=true dly,delay=modifier(pem,'kDelay') delay.min_time=.3 delay.max_time=.3 dly.enabled=true "
        "pem:SetParticleModifierIndex(dly,0) own:Play()");
    EXPECT_EQ(after(0.1f, "own:GetActiveParticleCount()", 2), "0");
    EXPECT_EQ(after(0.1f, "own:GetActiveParticleCount()", 3), "3");
}

// The network stays in memory between two visits of a level.
TEST_F(ParticleTest, AnEffectThatNobodyPlayedMeanwhileBeginsAnew) {
    run("pem=emitter('smoke',99) mod,data=modifier(pem,'kSpawn') fix(data.rate,10) fix(data.lifetime,99)"
        "spn,span=modifier(pem,'kSpan') span.min_time=.5 span.max_time=.5 psy=system(0)");
    EXPECT_EQ(after(0.1f, "psy:GetActiveParticleCount()", 20), "5");
    run("scn:RemoveObject(psy.object,false)");
    pass(1);
    run("psy=system(0)");
    EXPECT_EQ(after(0.1f, "psy:GetActiveParticleCount()", 2), "2");
    EXPECT_EQ(after(0.1f, "psy:GetActiveParticleCount()", 20), "5");
    run("other=system(0,'other')"); // joins what plays
    EXPECT_EQ(after(0.1f, "other:GetActiveParticleCount()"), "5");
}

// In a scene that stands still behind a menu, or while the object is hidden.
TEST_F(ParticleTest, NothingGathersWhileAnEffectRests) {
    run("pem=emitter('smoke',99) mod,data=modifier(pem,'kSpawn') fix(data.rate,10) fix(data.lifetime,99)"
        "psy=system(1)");
    EXPECT_EQ(after(0.1f, "psy:GetActiveParticleCount()"), "1");
    auto rest = [] {
        app_run.stats.app_time += 5;
        app_run.stats.frame += 50;
    };
    rest();
    EXPECT_EQ(after(0.1f, "psy:GetActiveParticleCount()"), "2");
    rest();
    run("ps=psy:GetParticlesAt(0) ps.sync_time=ps.sync_time+4.1"); // a script wants a second of it
    EXPECT_EQ(after(0.1f, "psy:GetActiveParticleCount()"), "12");
    for (int i = 0; i < 10; ++i) { // one that blinks goes on as fast as others
        app_run.stats.app_time += 0.1;
        app_run.stats.frame += 2;
        pass(0.1f);
    }
    EXPECT_EQ(run("result=psy:GetActiveParticleCount()"), "32");
}

TEST_F(ParticleTest, AWarmStartEndsAndItsParticlesAge) {
    run("pem=emitter('smoke',99) mod,data=modifier(pem,'kSpawn') fix(data.rate,4) fix(data.lifetime,.6)"
        "modifier(pem,'kInitialVelocity',Vec3:Set(0,0,2)) pem:SetEmissionWarmstart(1,false) psy=system(0)");
    EXPECT_EQ(after(0.25f, "pem.particles.playback_time..' '..places(pem.particles)"), "1 0.5 1.5 1 ");
    EXPECT_EQ(after(0.25f, "pem.particles.playback_time"), "1.25");
    run("pem:SetEmissionWarmstart(1,false)"); // which has passed
    EXPECT_EQ(after(0.25f, "pem.particles.playback_time"), "1.5");
    run("pem:SetEmissionWarmstart(60,false) quick=system(1,'quick')");
    EXPECT_EQ(after(0.001f, "math.floor(quick:GetParticlesAt(0).playback_time+.5)"), "60");
    run("pem:SetEmissionWarmstart(math.huge,false)");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()"), "3");
    run("spn,span=modifier(pem,'kSpan') span.loop=true pem:SetEmissionWarmstart(5,false)");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()"), "3");
}

TEST_F(ParticleTest, ObjectsOfFinishedEffectsGo) {
    run("pem=emitter('smoke') mod,data=modifier(pem,'kSpawn') fix(data.rate,10) fix(data.lifetime,.2)"
        "dly,delay=modifier(pem,'kDelay') spn,span=modifier(pem,'kSpan') pem:SetParticleModifierIndex(dly,0)"
        "delay.min_time=2 delay.max_time=2 blast=emitter('blast') blast:Stop() spn,span=modifier(blast,'kSpan')"
        "span.min_time=0 psy=system(1) psy.auto_delete=true");
    pass(0.1f, 30);
    EXPECT_EQ(names(), "psy"); // for the blast
    run("blast:Play()");
    pass(0.1f, 15);
    EXPECT_EQ(names(), "");
    run("psy=system(1) psy.auto_delete=true");
    pass(0.1f, 5);
    run("blast:Stop()");
    pass(0.1f, 30);
    EXPECT_EQ(names(), "");
    run("blast:Play() psy=system(2) psy.auto_delete=true"); // with a copy, in which it doesn't begin
    run("psy.particlenetwork:GetParticleEmitter('blast'):Stop()");
    pass(0.1f, 30);
    EXPECT_EQ(names(), "");
    run("pnt:RemoveParticleEmitter(nil) mod,data=modifier(emitter('late'),'kBurst') data:Add() data:Set(0,2,1)"
        "psy=system(1) psy.auto_delete=true");
    pass(0.1f, 15);
    EXPECT_EQ(names(), "psy");
    pass(0.1f, 10);
    EXPECT_EQ(names(), "");
}

TEST_F(ParticleTest, ScriptsMayChangeWhatPlays) {
    run("one=emitter('one') two=emitter('two') for _,pem in ipairs{one,two} do "
        "mod,data=modifier(pem,'kSpawn') fix(data.rate,10) fix(data.lifetime,9) end psy=system(1)");
    ParticleNetwork *network = LibGetParticleNetwork("effect");
    SceneListener::listen(&network->particleemitters[0]->handler, {kOnCreate});
    codes["Create"] = [] {
        run("pnt:RemoveParticleEmitter(nil) emitter('new') psy:SetParticleNetwork(nil)");
    };
    EXPECT_EQ(after(0.1f, "psy:GetActiveParticleCount()..pnt.particleemitter_count"), "01");
    codes["Create"] = [] { run("scn:RemoveObject(psy.object,true)"); };
    run("pnt:RemoveParticleEmitter(nil) pem=emitter('one') mod,data=modifier(pem,'kSpawn') psy:SetParticleNetwork(pnt)");
    SceneListener::listen(&network->particleemitters[0]->handler, {kOnCreate});
    pass(0.1f, 3);
    EXPECT_EQ(names(), "");
}

// A fire sets the next one alight, frame by frame.
TEST_F(ParticleTest, EffectsThatCopyThemselvesLeaveTimeForThePicture) {
    run("fires=1 pem=emitter('fire') mod,data=modifier(pem,'kSpawn') fix(data.rate,10) psy=system(1)");
    SceneListener::listen(&LibGetParticleNetwork("effect")->particleemitters[0]->handler, {kOnCreate});
    codes["Create"] = [] { run("if fires<50 then fires=fires+1 psy.object:Duplicate(7806) end"); };
    EXPECT_EQ(after(0.1f, "fires"), "2");
    ScenePlaceShown(scene);
    EXPECT_EQ(run("result=fires"), "3");
}

TEST_F(ParticleTest, SlotsGrowAndScriptsKeepWhatTheyHold) {
    run("pem=emitter('smoke',2) mod,data=modifier(pem,'kSpawn') fix(data.rate,100) fix(data.lifetime,9)"
        "modifier(pem,'kInitialVelocity',Vec3:Set(0,0,1)) psy=system(0)");
    EXPECT_EQ(after(0.1f, "pem.particles.active"), "2");
    run("speed=pem.particles.velocity[2] speed.x=7 pem:SetParticleType(0,5000)");
    EXPECT_EQ(run("speed.y=8 local v=pem.particles.velocity result=#v..' '..v[2].x..v[2].y"), "5000 78");
    EXPECT_EQ(run("pem:SetParticleType(0,4000000000) result=pem.particles.count"), "5000");
    EXPECT_THAT(log(), testing::HasSubstr("There is no memory for 4000000000 particles"));
    EXPECT_EQ(run("result=select(2,pcall(function() return pem.particles.color0 end))"),
              "[string \"test\"]:1: Invalid source array.");
}

TEST_F(ParticleTest, NetworksAreWhatTheyWereOnceLoadedAgain) {
    run(R"(
        function key(x, y) return Bez3:Set(x, y, x, y, x, y) end
        one, two = emitter('7up'), emitter('two', 30)
        one:SetEmissionType(8) one:SetEmissionSource('two') one.fps = 20
        mod, data = modifier(one, 'kSpawn')
        data.rate.type = 2
        data.rate.uniform.curve_min:AddKeyframe(0, 1, 0, key(0, 3), 0, 0, 0)
        data.rate.uniform.cycle_mode_max = 2
        data.rate.uniform.color_max = Vec4:Set(1, 0, 1, 0)
        _, speed = modifier(one, 'kInitialVelocity')
        speed.value.type = 1 speed.value.proportional = true speed.value.random.max = Vec3:Set(1, 2, 3)
        two:SetEmissionType(7)
        two.emission.wire.resolution = 4
        two.emission.wire.cycle_mode_y = 1
        two:SetEmissionGoal(Vec3:Set(0, 0, 0), Vec3:Set(1, 2, 3))
        two:Pause()
        for type = 1, 9 do
            pem = emitter('shape' .. type)
            pem:SetEmissionType(type)
        end
        Lib:AddAsset('ring', Asset.AssetType.kMesh) Mesh.New('ring')
        pnt:GetParticleEmitter('shape6'):SetEmissionGeometry('ring')
        pnt:GetParticleEmitter('shape4').emission.cube.size = Vec3:Set(1, 2, 3)
        pnt:GetParticleEmitter('shape9').emission.motion.target = 77)");
    std::string text = WrittenText(ParticleNetworkWriteLua, LibGetParticleNetwork("effect"));
    EXPECT_THAT(text, testing::HasSubstr("dat=mod.data.spawn\nlocal dis=dat.speed\ndis.type=0\n"
                                         "dis.immutable.constant=1.000000\n"));
    run("Lib:AddAsset('copy', Asset.AssetType.kParticleNetwork)");
    std::string again = text;
    again.replace(again.find("effect"), 6, "copy");
    std::string mesh = std::to_string(LibFindAsset("ring", AssetType::kMesh)->uid);
    again.replace(again.find('"' + mesh + '"') + 1, mesh.size(), "ring"); // as older files have it
    run(again);
    again = WrittenText(ParticleNetworkWriteLua, LibGetParticleNetwork("copy"));
    again.replace(again.find("copy"), 4, "effect");
    EXPECT_EQ(again, text);
}
