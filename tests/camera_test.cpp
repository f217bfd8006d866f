#include "objs/camera/tuvo_camera.h"
#include "objs/camera/tuvo_lightsource.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "tests/object_fixture.h"

static void expect_near(vec4 a, vec4 b) {
    for (auto [x, y] : {std::pair(a.x, b.x), {a.y, b.y}, {a.z, b.z}, {a.w, b.w}}) {
        EXPECT_NEAR(x, y, std::fabs(y) * 1e-5f);
    }
}

TEST_F(ObjectTest, ALensProjectsByItsTypeAndPreset) {
    Camera *camera = ObjectGetData<Camera>(add("lens", nullptr, ObjectType::kCamera));
    const struct {
        int type, preset;
        float zoom, clip_start;
        mat4 expected;
    } cases[] = {
        {kPerspective, 0, 10, 0.1f, {{0.882967f}, {0, 1.56972f}, {0, 0, -1.00020f, -1}, {0, 0, -0.200020f}}},
        {kPerspective,
         0,
         10,
         0.001f,
         {{0.882967f}, {0, 1.56972f}, {0, 0, -1.00002f, -1}, {0, 0, -0.0200002f}}},
        {kOrthographic,
         kScreenRatio,
         10,
         0.1f,
         {{0.1125f}, {0, 0.2f}, {0, 0, -0.00200020f}, {0, 0, -1.00020f, 1}}},
        {kOrthographic,
         kFullscreen2d,
         0,
         0.1f,
         {{2 / 1920.f}, {0, 2 / 1080.f}, {0, 0, -0.00200020f}, {-1, -1, -1.00020f, 1}}},
    };
    for (const auto &c : cases) {
        CameraSetLensType(camera, c.type);
        CameraSetOrthoPreset(camera, c.preset);
        camera->zoom = c.zoom;
        camera->clip_start = c.clip_start;
        CameraUpdateProjection(camera, {7, 7, 1920, 1080});
        expect_near(camera->projection_matrix.r0, c.expected.r0);
        expect_near(camera->projection_matrix.r1, c.expected.r1);
        expect_near(camera->projection_matrix.r2, c.expected.r2);
        expect_near(camera->projection_matrix.r3, c.expected.r3);
    }

    CameraSetOrthoPreset(camera, kManualQuad);
    camera->ortho = {0, 4, 0, 2};
    CameraUpdateProjection(camera, {0, 0, 1920, 1080});
    EXPECT_EQ(camera->projection_matrix.r0.x, 0.5f);
    CameraSetLensType(camera, kProjection);
    CameraUpdateProjection(camera, {0, 0, 100, 100});
    EXPECT_EQ(camera->projection_matrix.r0.x, 0.5f);
}

TEST_F(ObjectTest, AFrustumLooksWhereItsObjectDoes) {
    Object *lens = add("lens", nullptr, ObjectType::kCamera);
    Camera *camera = ObjectGetData<Camera>(lens);
    lens->transform.rotation.y = 90; // -Z now looks along -X
    move(lens, {10, 0, 0});
    ObjectUpdate(lens, true);
    CameraUpdateProjection(camera, {0, 0, 100, 100});
    CameraUpdateFrustum(camera);
    EXPECT_TRUE(ClipPoint(camera->frustum, {0, 0, 0}));
    EXPECT_FALSE(ClipPoint(camera->frustum, {20, 0, 0}));
    EXPECT_FALSE(ClipPoint(camera->frustum, {10, 0, -5}));
}

TEST_F(ObjectTest, ScriptsSetLenses) {
    add("lens", nullptr, ObjectType::kCamera);
    auto set = [](const char *code) {
        return run(std::string("return (function() local c=scn:GetObject('lens').data.camera ") + code +
                   " end)()");
    };
    EXPECT_EQ(set("c.lens_type=1.9 return c.lens_type"), "1");
    EXPECT_EQ(set("c.lens_type=5 return c.lens_type"), "0");
    EXPECT_EQ(set("c.ortho_preset=-1 return c.ortho_preset"), "0");
    EXPECT_EQ(set("c.ortho.left=3 local v=c.view_matrix v.r0.x=9 return c.ortho.left+c.view_matrix.r0.x"),
              "3");
    EXPECT_EQ(set("c.projection_matrix.r0.x=4 return c.projection_matrix.r0.x"), "4");
    EXPECT_EQ(set("c:UpdateProjection(Quad:Set(0,0,100,50)) c:UpdateFrustum() "
                  "return c.projection_matrix.r1.y/c.projection_matrix.r0.x"),
              "2");
    EXPECT_EQ(set("c:UpdateProjection(nil)"),
              "1: Error in Camera::UpdateProjection (arg 2), expected 'quad const' got 'nil'");
    EXPECT_EQ(set("kept=c"), "nil");
    ObjectFree(SceneGetObject(scene, "lens"));
    EXPECT_EQ(run("kept.object"), "nil");
    EXPECT_EQ(run("kept.ortho"), "nil");
    EXPECT_EQ(run("Camera.LensType.kProjection"), "2");
}

TEST_F(ObjectTest, AFreedCameraLeavesTheLayersOfEveryScene) {
    Object *holder = add("holder"), *lens = add("lens", holder, ObjectType::kCamera);
    RenderLayer layer;
    layer.camera = ObjectGetData<Camera>(lens);
    ListAdd(&other.renderlayers, &layer);
    ObjectFree(holder);
    EXPECT_EQ(layer.camera, nullptr);
}

TEST_F(ObjectTest, ScriptsSetLights) {
    add("light", nullptr, ObjectType::kLightSource);
    auto set = [](const char *code) {
        return run(std::string("return (function() local l=scn:GetObject('light').data.lightsource ") + code +
                   " end)()");
    };
    EXPECT_EQ(set("l.light_type=2.9 return l.light_type..l.object.data.light_type"), "22");
    EXPECT_EQ(set("l.light_type=4 return l.light_type"), "0");
    EXPECT_EQ(set("l.falloff=3.7 local a=l.falloff l.falloff=5 return a..l.falloff"), "30");
    EXPECT_EQ(set("l.square=0 return l.square"), "true");
    EXPECT_EQ(set("l.square_size=Vec2:Set(-2,2e9) l.square_size.x=5 return l.square_size.x+l.square_size.y"),
              "1000000000");
    EXPECT_EQ(set("l.color.x=0.5 return l.color.x"), "0.5");
    EXPECT_EQ(set("l.color=nil"), "1: Error in LightSource::color (arg 2), expected 'vec4 *' got 'nil'");
    EXPECT_EQ(set("return l:SetSphericalHarmonics(8,Vec3:Set(1,2,3)) and l:GetSphericalHarmonics(8).z"), "3");
    EXPECT_EQ(set("return l:SetSphericalHarmonics(9,Vec3:Set(1,2,3))"), "false");
    EXPECT_EQ(set("return l:GetSphericalHarmonics(9).z"), "0");
    EXPECT_EQ(run("LightSource.LightType.kSpot+LightSource.FalloffType.kQuadratic"), "7");
}

TEST_F(ObjectTest, CamerasSeeLightsFromWhereTheyStand) {
    Object *object = add("light", nullptr, ObjectType::kLightSource);
    LightSource *light = ObjectGetData<LightSource>(object);
    LightSourceSetLightType(light, kSpot);
    move(object, {1, 2, 3});
    ObjectUpdate(object, true);
    light->color.w = 1;
    mat4 view = mat4_inverse(mat4_rotate(mat4_translate(mat4_identity(), 1, 2, 0), 90, 0, 1, 0));
    LightSourceUpdateView(light, view);
    EXPECT_LT(VecDistance(light->position, {-3, 0, 0}), 1e-4f);
    EXPECT_LT(VecDistance(light->direction, {-1, 0, 0}), 0.002f);
    EXPECT_EQ(light->color.w, kSpot);
}
