#include "tests/particle_fixture.h"

// Three particles whose data modifiers change: by the distribution, by other data or by the source's.
struct ParticleDataTest : ParticleTest {
    ParticleDataTest() {
        run(R"(
            pem = emitter('dots', 3)
            _, spawn = modifier(pem, 'kSpawn') fix(spawn.rate, 1000) fix(spawn.lifetime, 9)
            psy = system(1)
            function add(owner, kind, operation, value, source)
                local mod = owner:AddParticleModifier('', T['k' .. kind])
                mod.enabled = true
                local member = kind:gsub('%u', function(c) return '_' .. c:lower() end):sub(2)
                local data = mod.data[member]
                data.operation, data.source = operation, source or 0
                if value then data.value.immutable.constant = value end
                return data
            end
            function show(name, index) -- what the last slot has
                local value = psy:GetParticlesAt(index or 0)[name][3]
                if type(value) == 'number' then return ('%.4g'):format(value) end
                return ('%.4g %.4g'):format(value.x, value.y) .. (name == 'size' and '' or (' %.4g'):format(value.z))
            end)");
    }
    // After one step, started anew.
    std::string step(const std::string &data, const std::string &code = "") {
        run("psy:Stop() psy:Play() " + code);
        return after(0.5f, "show(" + data + ")");
    }
};

TEST_F(ParticleDataTest, OperationsOnTheOldValue) {
    run("add(pem,'InitialVelocity',0,Vec3:Set(6,-2.5,1)) now=add(pem,'Velocity',0)");
    const std::pair<const char *, const char *> kCases[] = {
        {"1,Vec3:Set(1,2,3)", "7 -0.5 4"},   {"2,Vec3:Set(1,2,3)", "5 -4.5 -2"},
        {"3,Vec3:Set(2,2,2)", "12 -5 2"},    {"4,Vec3:Set(0,2,4)", "0 -1.25 0.25"},
        {"11,Vec3:Set(2,2,2)", "36 6.25 1"}, {"13,Vec3:Set(2.5,-2.5,.2)", "3 -3 0"},
        {"14,Vec3:Set(-1,1,0)", "1 1 0"},    {"15,Vec3:Set(1,2,3)", "1 -2.5 1"},
        {"16,Vec3:Set(1,2,3)", "6 2 3"},     {"17,Vec3:Set(1,2,3)", "-1 -2 -3"},
        {"18,Vec3:Set(0,0,1)", "-2.5 -6 0"}, {"19,Vec3:Set(0,3,4)", "0 0.5991 0.7988"},
        {"20,Vec3:Set(1,2,3)", "6 -2.5 1"},  {"-1,Vec3:Set(1,2,3)", "6 -2.5 1"},
    };
    run("function set(operation,value) now.operation=operation now.value.immutable.constant=value end");
    for (auto [change, expected] : kCases)
        EXPECT_EQ(step("'velocity'", std::string("set(") + change + ")"), expected) << change;
}

// Data of other widths change as many numbers as they have.
TEST_F(ParticleDataTest, OperandsMayBeOtherData) {
    run("add(pem,'InitialSize',0,Vec2:Set(2,3)) add(pem,'InitialAlpha',0,5)"
        "add(pem,'InitialVelocity',0,Vec3:Set(1,1,1)) now=add(pem,'Velocity',0,Vec3:Set(7,8,9),3)");
    EXPECT_EQ(step("'velocity'"), "2 3 1");
    EXPECT_EQ(step("'velocity'", "now.source=10"), "5 1 1");
    EXPECT_EQ(step("'velocity'", "now.source=26"), "1 1 1"); // matrices are no operand
    EXPECT_EQ(step("'velocity'", "now.source=4"), "7 8 9");  // there is no such data
    EXPECT_EQ(step("'velocity'", "now.source=3 now.operation=11 fix(now.value,Vec3:Set(2,2,2))"), "4 9 1");
    // New particles get the sum of the two.
    EXPECT_EQ(
        step("'velocity'", "now.source=0 now.operation=1 add(pem,'InitialVelocity',1,Vec3:Set(10,20,30),3)"),
        "14 25 3");
}

TEST_F(ParticleDataTest, OperandsMayComeFromTheSourceParticle) {
    run("add(pem,'InitialSize',0,Vec2:Set(2,3)) two=emitter('two',3) two:SetEmissionType(8)"
        "two:SetEmissionSource('dots') _,spawn=modifier(two,'kSpawn') fix(spawn.rate,1000) fix(spawn.lifetime,9)"
        "add(two,'InitialSize',0,Vec2:Set(9,9)) add(two,'SourceSize',1,nil,3)");
    EXPECT_EQ(step("'size',1"), "11 12");
    // What comes from nowhere stays as it is.
    EXPECT_EQ(step("'size',1", "two:SetEmissionType(0)"), "9 9");
}

TEST_F(ParticleDataTest, DistributionsFollowTheAgeOrTheCycle) {
    run("now=add(pem,'Alpha',0) now.value.type=3 now.value.interpolate.to=90 now.relative=true"
        " fix(spawn.lifetime,10)");
    EXPECT_EQ(step("'alpha0'"), "0");
    EXPECT_EQ(after(1, "show('alpha0')"), "9");
    EXPECT_EQ(step("'alpha0'", "now.relative=false"), "45");
    EXPECT_EQ(step("'alpha0'", "_,span=modifier(pem,'kSpan') span.min_time=2 span.max_time=2"), "22.5");
    // Particles with a lifetime of 0 end at once.
    run("add(pem,'Lifetime',0,0) psy:Stop() psy:Play()");
    EXPECT_EQ(after(0.5f, "psy:GetActiveParticleCount()"), "0");
}
