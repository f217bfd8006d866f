#include "tests/particle_fixture.h"

TEST_F(ParticleTest, ParticlesAreBornMoveAndDie) {
    run("pem=emitter('smoke') mod,data=modifier(pem,'kSpawn') fix(data.rate,4) fix(data.lifetime,.6)"
        "modifier(pem,'kInitialVelocity',Vec3:Set(0,0,2)) psy=system(0) ps=pem.particles");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()..' '..places(ps)"), "1 0.5 ");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()..' '..places(ps)"), "2 1 0.5 ");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()..' '..places(ps)"), "3 1.5 1 0.5 ");
    EXPECT_EQ(after(0.25f, "psy:GetActiveParticleCount()..' '..places(ps)"), "3 0.5 1.5 1 ");
    EXPECT_EQ(run("psy:Stop() psy:Update() result=psy:GetActiveParticleCount()"), "0");
}
