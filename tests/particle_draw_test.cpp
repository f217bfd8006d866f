#include "tests/particle_fixture.h"

TEST_F(ParticleDrawTest, SpritesHaveTheirSizeColourAndPlace) {
    run(R"(
        pem = emitter('dots') mod, data = modifier(pem, 'kSpawn') fix(data.rate, 10) fix(data.lifetime, 9)
        psy = system(1) psy.object.renderlayer_mask = 1
        mtl = paint('dots', 'color', [[uniform mat4 gfx_ModelViewProjectionMatrix;
            attribute vec3 POSITION; attribute vec4 COLOR0; varying vec4 color;
            void main() { color = COLOR0; gl_Position = gfx_ModelViewProjectionMatrix * vec4(POSITION, 1.0); }]],
            'varying vec4 color;')
        psy:SetMaterial(1, 0, mtl)
        _, size = modifier(pem, 'kInitialSize', Vec2:Set(1, 1))
        _, rgb = modifier(pem, 'kRGB', Vec3:Set(0, 1, 0)))");
    pass(0.1f);
    EXPECT_EQ(draw(), "..../.gg./.gg./....");
}
