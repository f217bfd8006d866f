#include "tests/particle_fixture.h"
#include "tests/written.h"

#include <regex>

// Effects in which steps take half a second.
struct ModifierTest : ParticleTest {
    ModifierTest() {
        run(R"(
            pem = emitter('dots', 6)
            psy = system(1)
            function spawning(pem, rate, lifetime)
                local mod, spawn = modifier(pem, 'kSpawn')
                fix(spawn.rate, rate) fix(spawn.lifetime, lifetime or 99)
                return mod
            end
            function from(source) -- an emitter whose particles come from another's
                local pem = emitter('from ' .. source, 20)
                pem:SetEmissionType(8) pem:SetEmissionSource(source)
                return pem
            end)");
    }
    // How many live in each of the first emitters then.
    std::string alive_after(int frames, int emitters = 1) {
        pass(0.5f, frames);
        std::string counts;
        for (int i = 0; i < emitters; ++i)
            counts += run("result=psy:GetParticlesAt(" + std::to_string(i) + ").active");
        return counts;
    }
};

TEST_F(ModifierTest, BurstsFireOnceEach) {
    run("mod,burst=modifier(pem,'kBurst') fix(burst.lifetime,99)");
    EXPECT_EQ(run("result=tostring(burst:Set(0,1,2))..burst:Add()..tostring(burst:Set(256,1,2))..burst:Add()"
                  "..tostring(burst:Set(1,1,3))..burst.count"),
              "false0true1true2");
    EXPECT_EQ(alive_after(2), "0");
    EXPECT_EQ(alive_after(1), "2");
    EXPECT_EQ(alive_after(1), "5");
    EXPECT_EQ(alive_after(9), "5");
    EXPECT_EQ(run("result=tostring(burst:Remove(0))..tostring(burst:Remove(1))..burst.count"), "truefalse1");
    // A cycle fires them again.
    run("_,span=modifier(pem,'kSpan') span.loop=true span.min_time=2 span.max_time=2 pem:SetParticleType(0,99)"
        "psy:Stop() psy:Play()");
    EXPECT_EQ(alive_after(11), "9");
}

TEST_F(ModifierTest, ParticlesAreBornByStepsAndMovement) {
    run("_,burst=modifier(pem,'kConstantBurst') fix(burst.rate,2) fix(burst.lifetime,99)");
    EXPECT_EQ(alive_after(2), "4");
    run("pem:RemoveParticleModifier(nil) _,fire=modifier(pem,'kCombustion') fix(fire.rate,2) fix(fire.lifetime,99) psy:Stop() psy:Play()");
    EXPECT_EQ(alive_after(2), "0");
    run("psy.object.location=Vec3:Set(1.5,0,0)");
    pass(0.5f); // what moves is known from the next update on
    EXPECT_EQ(alive_after(1), "3");
    // Short ways add up.
    for (int i = 0; i < 5; ++i) {
        run("psy.object.location=Vec3:Set(psy.object.location.x+.25,0,0)");
        pass(0.5f);
    }
    EXPECT_EQ(alive_after(0), "5");
}

TEST_F(ModifierTest, ParticlesBearOthers) {
    run("spawning(pem,2,.9) born=from('dots') _,burst=modifier(born,'kSourceCreateBurst') fix(burst.rate,2) "
        "fix(burst.lifetime,99) ended=from('dots') _,burst=modifier(ended,'kSourceDestroyBurst') fix(burst.rate,3) "
        "fix(burst.lifetime,99) sample=from('dots') mod,spawn=modifier(sample,'kSampleSpawn') fix(spawn.rate,2)"
        "fix(spawn.lifetime,99)");
    EXPECT_EQ(alive_after(1, 4), "1201");
    EXPECT_EQ(alive_after(1, 4), "2403");
    // Where one has ended, others are born until its slot is used again.
    run("pem:GetParticleModifierAt(0).enabled=false");
    EXPECT_EQ(alive_after(1, 3), "143");
    EXPECT_EQ(alive_after(1, 3), "049");
    run("lost=modifier(born,'kDestroyOnSourceLoss')");
    EXPECT_EQ(alive_after(5, 2), "00");
}

TEST_F(ModifierTest, BranchesGrowTowardsAnObject) {
    run("goal=scn:AddEmpty('goal@77') goal.visible=true goal.location=Vec3:Set(0,0,8) spawning(pem,2) branch=from('dots')"
        "mod,data=modifier(branch,'kBranchSpawn') data.target=77 data.displacement.type=0 data.rotation.type=0"
        " fix(data.lifetime,99) fix(data.distance,5)");
    pass(0.5f, 2);
    EXPECT_EQ(run("psy:Stop() psy:Play()"), "nil");
    EXPECT_EQ(after(0.5f, "places(psy:GetParticlesAt(1))"), "0 0.998 2 2.99 3.99 ");
    // The other way round, too.
    run("psy.object.basis_matrix=Mat4:Set(1,0,0,0, 0,-1,0,0, 0,0,-1,0, 0,0,0,1) psy:Stop() psy:Play()");
    EXPECT_EQ(after(0.5f, "places(psy:GetParticlesAt(1))"), "0 0.998 2 2.99 3.99 ");
    run("psy.object.basis_matrix=Mat4:Set(1,0,0,0, 0,1,0,0, 0,0,1,0, 0,0,0,1) psy.object.scale=Vec3:Set(0,0,0) psy:Stop() psy:Play()");
    EXPECT_EQ(alive_after(1, 2), "10");
    run("wire=emitter('wire') wire:SetEmissionType(7) psy.object.scale=Vec3:Set(1,1,1) mod,data=modifier(wire,'kGoal')"
        "data.target=77");
    pass(0.5f, 2);
    EXPECT_EQ(run("result=wire.emission.wire.curve_z:GetKeyframeAt(1).key.v.y"), "8");
}

// Wherever the modifier stands, and whoever else plays the effect.
TEST_F(ModifierTest, BeamsOfAllTowersMeetTheirTarget) {
    run("goal=scn:AddEmpty('goal@77') goal.visible=true goal.location=Vec3:Set(0,0,8)"
        "wire=emitter('wire') wire:SetEmissionType(7) wire.emission.wire.relative=true wire.emission.wire.resolution=2"
        " mod,data=modifier(wire,'kConstantBurst') fix(data.rate,2) mod,data=modifier(wire,'kGoal') data.target=77"
        " other=system(1) other.object.location=Vec3:Set(4,0,0)");
    pass(0.5f);
    EXPECT_EQ(run("result=places(other:GetParticlesAt(1),'x')"), "4 0 ");
}

TEST_F(ModifierTest, ParticlesEndWhereTheyAreToldTo) {
    run("spawning(pem,2) modifier(pem,'kInitialVelocity',Vec3:Set(0,3,4)) mod,data=modifier(pem,'kDestroy')"
        "data.source=14 data.axis_type=3 data.func=4 fix(data.value,5.5)");
    EXPECT_EQ(alive_after(3), "3");
    run("fix(data.value,4.5)");
    EXPECT_EQ(alive_after(2), "2"); // one has just been found, the other is new
    // In the present place, also when nothing has drawn it.
    run("mod.enabled=false hole=scn:AddEmpty('hole@78') hole.visible=true hole.location=Vec3:Set(0,3,4)"
        "mod,data=modifier(pem,'kAbsorb') data.target=78 fix(data.threshold,.5) psy:Stop() psy:Play()");
    EXPECT_EQ(alive_after(2), "2");
    EXPECT_EQ(alive_after(2), "3");
}

TEST_F(ModifierTest, VelocitiesComeFromPlacesAndDirections) {
    auto velocity = [&] {
        run("psy:Stop() psy:Play()");
        return after(0.5f, "(function(v) return ('%.3g %.3g %.3g'):format(v.x,v.y,v.z) end)"
                           "(psy:GetParticlesAt(0).velocity[1])");
    };
    run("spawning(pem,2) mod=modifier(pem,'kDirectionalVelocity')");
    EXPECT_EQ(velocity(), "-0 -0 -0.998");
    run("mod.enabled=false mod,data=modifier(pem,'kCentralVelocity') fix(data.pivot,Vec3:Set(0,-4,0))");
    EXPECT_EQ(velocity(), "0 0.998 0");
    run("mod.enabled=false modifier(pem,'kInitialVelocity',Vec3:Set(0,2,0)) mod,data=modifier(pem,'kStretchByVelocity')"
        "fix(data.factor,Vec3:Set(1,1,1)) data.max_clamp=Vec3:Set(9,3,0)");
    velocity();
    EXPECT_EQ(run("s=psy:GetParticlesAt(0).scale[1] result=s.x..s.y..s.z"), "430");
    run("mod.enabled=false pem:GetParticleModifier('kInitialVelocity').enabled=false"
        " _,arc=modifier(pem,'kArc') arc.axis=2 fix(arc.radius,2) fix(arc.angle,90)");
    run("psy:Stop() psy:Play()");
    EXPECT_EQ(after(0.5f, "places(psy:GetParticlesAt(0))"), "1 ");
    run("_,orbit=modifier(pem,'kOrbit') fix(orbit.radius,4) psy:Stop() psy:Play()");
    EXPECT_EQ(after(0.5f, "places(psy:GetParticlesAt(0),'y')"), "2 ");
}

TEST_F(ModifierTest, NoiseMovesEverySoManieth) {
    run("spawning(pem,1000) _,noise=modifier(pem,'kNoise',Vec3:Set(5,0,0)) noise.stride=2 noise.count=3");
    pass(0.5f, 2);
    EXPECT_EQ(run("result='' for _,o in ipairs(psy:GetParticlesAt(0).offset) do result=result..o.x end"),
              "000000");
    pass(0.5f);
    EXPECT_EQ(run("result='' for _,o in ipairs(psy:GetParticlesAt(0).offset) do result=result..o.x end"),
              "000505");
}

TEST_F(ModifierTest, CellsOfASheet) {
    run("spawning(pem,1000) _,atlas=modifier(pem,'kAtlas') atlas.width=4 atlas.height=2 atlas.cell_width=1 "
        "atlas.cell_height=1 fix(atlas.cell_index,5)");
    auto corner = [&](const std::string &code) {
        run(code + " psy:Stop() psy:Play()");
        return after(0.5f,
                     "(function(c) return c.uv1.x..' '..c.uv1.y end)(psy:GetParticlesAt(0).texcoord0[1])");
    };
    EXPECT_EQ(corner(""), "0.25 0.5");
    EXPECT_EQ(corner("fix(atlas.cell_index,99)"), "0.75 0.5");
    EXPECT_EQ(corner("atlas.cell_width=9"), "0 0");
    run("atlas.cell_width=0 two=from('dots') spawning(two,1000) _,uv=modifier(two,'kSourceUV') modifier(two,'kAtlas')");
    EXPECT_EQ(corner("atlas.cell_width=1"), "0.75 0.5");
}

// One of each kind, with settings other than those that it begins with.
TEST_F(ModifierTest, AllSettingsAreSavedAndCopied) {
    run("pnt:RemoveParticleEmitter(nil) pem=emitter('all') for kind=0,78 do pem:AddParticleModifier('m'..kind,kind) end "
        "pem:GetParticleModifier('m4').data.burst:Add()");
    const ParticleNetwork *network = LibGetParticleNetwork("effect");
    std::string text = WrittenText(ParticleNetworkWriteLua, network);
    const std::pair<const char *, const char *> kOthers[] = {
        {"(dat\\.\\w+=)-?\\d+\n", "$013\n"},
        {"(dat\\.\\w+=)false\n", "$1true\n"},
        {"((dat|dis)\\.[\\w.]+=)\\d+\\.\\d+\n", "$012.500000\n"},
        {"((dat|dis)\\.[\\w.]+=Vec)(\\d):Set\\([^,]*", "$1$3:Set(7.000000"},
        {"dat:Set\\(0,0.000000,0\\)", "dat:Set(0,1.500000,9)"},
        {"\"effect\"", "\"copy\""},
    };
    for (auto [from, to] : kOthers) text = std::regex_replace(text, std::regex(from), to);
    run("Lib:AddAsset('copy',Asset.AssetType.kParticleNetwork) " + text);
    network = LibGetParticleNetwork("copy");
    EXPECT_EQ(WrittenText(ParticleNetworkWriteLua, network), text);

    ParticleNetwork *copy = ParticleNetworkCopy(*network);
    const List<ParticleModifier> &from = network->particleemitters[0]->modifiers,
                                 &to = copy->particleemitters[0]->modifiers;
    ASSERT_EQ(to.count, size_t(kParticleModifierKinds));
    for (size_t i = 0; i < to.count; ++i) {
        EXPECT_EQ(WrittenText(ParticleModifierWriteLua, static_cast<const ParticleModifier *>(to[i])),
                  WrittenText(ParticleModifierWriteLua, static_cast<const ParticleModifier *>(from[i])));
    }
    ParticleNetworkFree(copy);
}

// A burst that takes the place of one that was removed hasn't fired.
TEST_F(ModifierTest, BurstsMayBeReplaced) {
    run("mod,burst=modifier(pem,'kBurst') fix(burst.lifetime,99) burst:Add() burst:Set(0,0,1) burst:Add() burst:Set(1,2,2)");
    EXPECT_EQ(alive_after(2), "1");
    run("burst:Remove(0)");
    EXPECT_EQ(alive_after(4), "3");
    run("burst:Clear() burst:Add() burst:Set(0,0,1)");
    EXPECT_EQ(alive_after(3), "4");
}
