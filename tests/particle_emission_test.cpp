#include "objs/math/tuvo_random.h"
#include "tests/particle_fixture.h"

// A thousand particles that an emitter bears at once.
struct EmissionTest : ParticleTest {
    EmissionTest() {
        RandomSeed(1);
        run("pem=emitter('dots',1000) mod,data=modifier(pem,'kSpawn') fix(data.rate,1e6) fix(data.lifetime,9)"
            "psy=system(1) em=pem.emission");
    }
    std::span<const mat4> bear(const std::string &settings) {
        run(settings + " psy:Stop() psy:Play()");
        pass(0.1f);
        auto *system = ObjectGetData<ParticleSystem>(SceneGetObject(*scene, "psy"));
        EXPECT_EQ(system->particles[0]->active, 1000u);
        return ParticlesGet<kBasisMatrixData>(*system->particles[0]);
    }
    // The lowest and the highest of what is asked of the places.
    template <class Measure> std::string range(const std::string &settings, Measure measure) {
        float low = 1e9f, high = -1e9f;
        for (const mat4 &place : bear(settings)) {
            low = std::min(low, measure(mat4_get_loc(place)));
            high = std::max(high, measure(mat4_get_loc(place)));
        }
        char text[64];
        snprintf(text, sizeof text, "%.1f %.1f", low, high);
        return text;
    }
};

static float around(vec3 place) { return std::hypot(place.x, place.y); }
static float along(vec3 place) { return place.z; }
static float farthest(vec3 place) {
    return std::max({std::fabs(place.x), std::fabs(place.y), std::fabs(place.z)});
}

TEST_F(EmissionTest, ShapesAreFilledOrCovered) {
    EXPECT_EQ(range("pem:SetEmissionType(1) em.cylinder.height=2", around), "1.0 1.0");
    EXPECT_EQ(range("em.cylinder.centered=false", along), "-2.0 -0.0");
    EXPECT_EQ(range("pem.volumetric=true", around), "0.0 1.0");
    EXPECT_EQ(range("pem:SetEmissionType(2) pem.volumetric=false", [](vec3 p) { return around(p) + p.z; }),
              "-0.0 0.0");
    EXPECT_EQ(range("pem:SetEmissionType(4) em.cube.size=Vec3:Set(2,2,2)", farthest), "1.0 1.0");
    EXPECT_EQ(range("pem:SetEmissionType(5) em.sphere.hemi=true", along), "-1.0 -0.0");
    EXPECT_EQ(range("em.sphere.radius=3", [](vec3 place) { return VecDistance(place, {}); }), "3.0 3.0");
    EXPECT_EQ(
        range("pem:SetEmissionType(3) em.sector.distance=2", [](vec3 p) { return std::hypot(p.x, p.z); }),
        "2.0 2.0");
}

TEST_F(EmissionTest, StepsTurnAndWiresAreWalked) {
    std::span places = bear("pem:SetEmissionType(1) em.cylinder.step=900 em.cylinder.height=0");
    // The frame's step moves the angle once, and every particle after it once more.
    EXPECT_NEAR(places[0].r3.x, 1, 0.001f);
    EXPECT_NEAR(places[1].r3.y, -1, 0.001f);
    EXPECT_NEAR(places[2].r3.x, -1, 0.001f);
    places = bear("pem:SetEmissionType(7) em.wire.resolution=4 em.wire.relative=true "
                  "pem:SetEmissionGoal(Vec3:Set(0,0,0),Vec3:Set(3,6,9))");
    EXPECT_FLOAT_EQ(places[1].r3.x, 1);
    EXPECT_FLOAT_EQ(places[3].r3.z, 9);
    EXPECT_FLOAT_EQ(places[4].r3.z, 0);
    bear("em.wire.resolution=1");
}

// Each as if it played alone.
TEST_F(EmissionTest, SystemsOfANetworkTurnAndWalkOnTheirOwn) {
    run("mod.enabled=false mod,data=modifier(pem,'kConstantBurst') fix(data.rate,1) fix(data.lifetime,9) other=system(1)"
        " pem:SetEmissionType(1) em.cylinder.height=0 em.cylinder.step=450");
    EXPECT_EQ(after(0.1f, "places(psy:GetParticlesAt(0),'y')", 3), "0.707 -0.707 -0.707 ");
    run("pem:SetEmissionType(7) em.wire.resolution=4 em.wire.relative=true psy:Stop() psy:Play()"
        " pem:SetEmissionGoal(Vec3:Set(0,0,0),Vec3:Set(3,0,0))");
    EXPECT_EQ(after(0.1f, "places(psy:GetParticlesAt(0),'x')", 4), "0 1 2 3 ");
}

TEST_F(EmissionTest, ParticlesComeFromOthers) {
    run("two=emitter('two',3) two:SetEmissionType(8) mod,data=modifier(two,'kSpawn') fix(data.rate,1000)");
    EXPECT_EQ(run("result=tostring(two:SetEmissionSource('two'))..two.emission.source.particleemitter"),
              "false0");
    pass(0.1f);
    EXPECT_EQ(run("result=psy:GetParticlesAt(1).active"), "0"); // from nowhere
    run("two:SetEmissionSource('dots') pem.local_matrix=Mat4:Set(1,0,0,0, 0,1,0,0, 0,0,1,0, 5,0,0,1) psy:Stop() psy:Play()");
    pass(0.1f);
    EXPECT_EQ(run("result=places(psy:GetParticlesAt(1),'x')"), "5 5 5 ");
    EXPECT_EQ(run("copy=system(2,'copy') result=copy.particlenetwork:GetParticleEmitterAt(1).emission.source"
                  ".particleemitter==copy.particlenetwork:GetParticleEmitterAt(0).uid"),
              "true");
}

// A carried torch takes its flames along, and leaves the smoke behind.
TEST_F(EmissionTest, SmokeBeginsWhereTheFlamesAre) {
    run("smoke=emitter('smoke',1) smoke:SetEmissionType(8) smoke:SetEmissionSource('dots')"
        "mod,data=modifier(smoke,'kConstantBurst') fix(data.lifetime,9)"
        "pem.localize=true psy.object.location=Vec3:Set(5,0,0)");
    EXPECT_EQ(after(0.1f, "places(psy:GetParticlesAt(1),'x')"), "5 ");
    run("pem.localize=false smoke.localize=true psy:Stop() psy:Play()");
    EXPECT_EQ(after(0.1f, "places(psy:GetParticlesAt(1),'x')"), "0 ");
}

TEST_F(EmissionTest, ParticlesAreBornHalfwayToATarget) {
    run("goal=scn:AddEmpty('goal@77') goal.visible=true goal.location=Vec3:Set(0,0,8) psy.object.rotation=Vec4:Set(90,0,0,0)"
        "pem:SetEmissionType(9) em.motion.target=77");
    pass(0.1f);
    EXPECT_EQ(range("", along), "4.0 4.0");
    EXPECT_EQ(range("em.motion.target=78", along), "0.0 0.0");
    // In the object's space it is the same place.
    run("em.motion.target=77 pem.localize=true");
    EXPECT_EQ(range("", [](vec3 place) { return place.y; }), "4.0 4.0");
}

// A beam is seen as long as one of its ends is.
TEST_F(EmissionTest, BeamsReachFromEndToEnd) {
    run("goal=scn:AddEmpty('goal@77') goal.visible=true goal.location=Vec3:Set(8,0,0) pem:SetParticleType(2,9)"
        "pem:SetEmissionType(9) em.motion.target=77");
    pass(0.1f);
    run("psy:Stop() psy:Play()");
    pass(0.1f);
    EXPECT_EQ(run("result=('%.3g %.3g %.3g'):format(pem.min.x+.5,pem.max.x-.5,pem.max.y)"), "0 8 0.5");
}

// Hairs stand on their animal, whichever way it is turned, and however it is stretched.
TEST_F(EmissionTest, NormalsTurnWithTheirObject) {
    run(R"(
        Lib:AddAsset('animal', Asset.AssetType.kMesh)
        local geo = Mesh.New('animal').geometry
        geo:AllocVertexArray(4, false, false, true, 0, false, 0) geo:AllocPrimitives(1, 12)
        geo:SetPrimitive(0, 'all', 4, 12)
        geo.element_array = {0, 1, 2, 0, 2, 3, 0, 3, 1, 1, 3, 2}
        local corners = geo.vertex_array
        for i, place in ipairs{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}} do
            corners[i].position, corners[i].normal = Vec3:Set(unpack(place)), Vec3:Set(.6, 0, .8)
        end
        geo.vertex_array = corners
        geo:BuildVertexData()
        hair = modifier(pem, 'kNormalToVelocity') pem:SetParticleModifierIndex(hair, 0)
        pem:SetEmissionType(6) pem:SetEmissionGeometry('animal')
        function grow(turn, scale)
            psy.object.rotation, psy.object.scale = turn, scale
            psy:Stop() psy:Play()
        end
        function way() local v = psy:GetParticlesAt(0).velocity[1] return ('%.2f %.2f %.2f'):format(v.x, v.y, v.z) end)");
    run("grow(Vec4:Set(0,0,90,0),Vec3:Set(1,1,1))");
    EXPECT_EQ(after(0.1f, "way()"), "0.00 0.60 0.80");
    run("grow(Vec4:Set(0,0,0,0),Vec3:Set(.75,1,1))");
    EXPECT_EQ(after(0.1f, "way()"), "0.71 0.00 0.71");
}

TEST_F(EmissionTest, TypesKeepTheirSettingsApart) {
    EXPECT_EQ(run("result=tostring(em.cylinder)..em.type"), "nil0");
    EXPECT_EQ(run("pem:SetEmissionType(1) old=em.cylinder old.radius=3 pem:SetEmissionType(5) old.radius=4 "
                  "result=em.sphere.radius..tostring(em.cylinder)"),
              "1nil");
    EXPECT_EQ(run("pem:SetEmissionType(1) result=em.cylinder.radius"), "1");
    EXPECT_EQ(run("pem:SetEmissionType(12) result=em.type"), "0");
    EXPECT_EQ(
        run("pem:SetEmissionType(7) crv=em.wire.curve_y pem:SetEmissionType(0) result=tostring(pcall(function() "
            "return crv.speed end))"),
        "false");
}

struct DistributionTest : SceneTest {};

TEST_F(DistributionTest, EachTypeHasItsPart) {
    run("Lib:AddAsset('effect',Asset.AssetType.kParticleNetwork) pnt=ParticleNetwork.New('effect')"
        "pem=pnt:AddParticleEmitter('a') data=pem:AddParticleModifier('m',2).data.spawn rate=data.rate");
    EXPECT_EQ(run("result=rate.type..rate.immutable.constant..tostring(rate.random)"), "020nil");
    EXPECT_EQ(
        run("rate.type=1 rate.random.min=3 rate.type=1 result=rate.random.min..tostring(rate.immutable)"),
        "0nil");
    EXPECT_EQ(run("rate.type=7.9 result=rate.type..tostring(rate.driver)..tostring(rate.random)"), "7nilnil");
    EXPECT_EQ(
        run("rate.type=4 rate.driver.cycle_mode=9 result=rate.driver.curve.speed..rate.driver.cycle_mode"),
        "19");
}

TEST_F(DistributionTest, ValuesFollowTheType) {
    VectorDistribution distribution({1, 2, 3});
    EXPECT_EQ(DistributionEvaluate(distribution, 7), (vec3{1, 2, 3}));
    distribution.proportional = true;
    EXPECT_EQ(DistributionEvaluate(distribution, 7), (vec3{1, 1, 1}));
    distribution.type = DistributionType::kInterpolate;
    distribution.upper.value = {3, 4, 5};
    EXPECT_EQ(DistributionEvaluate(distribution, 1.5f), (vec3{4, 4, 4}));
    // The axes draw in their order, whether they count or not.
    distribution.type = DistributionType::kRandom;
    distribution.lower.value = {};
    distribution.upper.value = {1, 1, 1};
    RandomSeed(1);
    float draws[] = {MathRandomf(), MathRandomf(), MathRandomf()};
    RandomSeed(1);
    EXPECT_EQ(DistributionEvaluate(distribution, 0), (vec3{draws[2], draws[2], draws[2]}));
    distribution.proportional = false;
    RandomSeed(1);
    EXPECT_EQ(DistributionEvaluate(distribution, 0), (vec3{draws[2], draws[1], draws[0]}));
    distribution.type = DistributionType(9);
    EXPECT_EQ(DistributionEvaluate(distribution, 0), vec3());
}
