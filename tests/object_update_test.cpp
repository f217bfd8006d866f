#include "objs/camera/tuvo_camera.h"
#include "objs/camera/tuvo_lightsource.h"
#include "tests/object_fixture.h"

static float difference(mat4 a, mat4 b) {
    float sum = 0;
    auto x = std::bit_cast<std::array<float, 16>>(a), y = std::bit_cast<std::array<float, 16>>(b);
    for (int i = 0; i < 16; ++i) sum += std::fabs(x[i] - y[i]);
    return sum;
}

TEST(Transform, ComposesItsMatrix) {
    const struct {
        vec4 rotation;
        bool is_quaternion;
        mat4 expected;
    } cases[] = {
        {{30, 40, 50},
         false,
         {{0.4924f, 0.5868f, -0.6428f, 0},
          {-0.9136f, 1.6057f, 0.7660f, 0},
          {2.2225f, 0.3151f, 1.9903f, 0},
          {5, 6, 7, 1}}},
        {{}, true, {{1, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 3, 0}, {5, 6, 7, 1}}},
        {{0, 0, 0.7071f, 0.7071f}, true, {{0, 1, 0, 0}, {-2, 0, 0, 0}, {0, 0, 3, 0}, {5, 6, 7, 1}}},
    };
    for (const auto &c : cases) {
        Transform transform = {{5, 6, 7}, c.rotation, {1, 2, 3}, {}};
        TransformCompose(&transform, c.is_quaternion);
        EXPECT_LT(difference(transform.basis_matrix, c.expected), 0.001f);
    }
}

TEST(Transform, MakesTheMatrixAgainThatItTookApart) {
    const vec3 scales[] = {{1, 1, 1},   {2, 0.25f, 3}, {1000, 1, 0.001f}, {-1, 1, 1}, {2, -0.5f, 3},
                           {-1, -2, 1}, {0, 1, 2},     {0, -3, 0},        {}};
    const vec4 rotations[] = {{},           {30, 40, 50},     {-170, 10, 100},
                              {45, 90, 30}, {20, -89.9f, 80}, {180, 0.5f, -180}};
    const vec4 befores[] = {{}, {0.5f, 0.5f, 0.5f, 0.5f}, {-100, 91, 300, 7}};
    for (vec3 scale : scales) {
        for (vec4 rotation : rotations) {
            Transform made = {{5, 6, 7}, rotation, scale};
            TransformCompose(&made, false);
            for (vec4 before : befores) {
                for (bool is_quaternion : {false, true}) {
                    Transform again = {{}, before, {1, 1, 1}, made.basis_matrix};
                    TransformDecompose(&again, is_quaternion);
                    TransformCompose(&again, is_quaternion);
                    EXPECT_LT(difference(again.basis_matrix, made.basis_matrix),
                              1e-5f * (1 + VecMagnitude(scale)))
                        << is_quaternion << " scale " << scale.x << ' ' << scale.y << ' ' << scale.z
                        << " rotation " << rotation.x << ' ' << rotation.y << " before " << before.x;
                }
            }
        }
    }
}

// Which numbers make a matrix is open for mirrored ones and for whole turns: those that do already stay.
TEST(Transform, KeepsItsNumbersWhenItIsOnlyMoved) {
    Transform transform = {{1, 2, 3}, {0, 0, 370}, {-1, 1, 1}};
    TransformCompose(&transform, false);
    transform.basis_matrix.r3.x = 9;
    TransformDecompose(&transform, false);
    EXPECT_EQ(transform.location, (vec3{9, 2, 3}));
    EXPECT_EQ(transform.rotation, (vec4{0, 0, 370}));
    EXPECT_EQ(transform.scale, (vec3{-1, 1, 1}));
}

TEST(Transform, StaysMirroredOnItsAxisWhenItIsTurned) {
    Transform turned = {{}, {0, 0, 20}, {-1, 1, 1}}, transform = {{}, {}, {-1, 1, 1}};
    TransformCompose(&turned, false);
    TransformFollow(&transform, turned.basis_matrix, false);
    EXPECT_LT(VecDistance(transform.scale, {-1, 1, 1}), 1e-5f);
    EXPECT_NEAR(transform.rotation.z, 20, 1e-3f);
}

// No rotation and scale make it; a slightly different rotation comes less near.
TEST(Transform, TakesTheNearestRotationOfAShearedMatrix) {
    mat3 tilted = mat3_set_rot(mat3_identity(), {30, 40, 50});
    mat4 sheared = mat3_to_mat4(mat3_mul(mat3_scale(mat3_identity(), 1, 2, 3), tilted), {});
    Transform nearest = {{}, {}, {1, 1, 1}, sheared};
    TransformDecompose(&nearest, false);
    auto distance = [&](vec4 turn) {
        Transform turned = nearest;
        turned.rotation += turn;
        TransformCompose(&turned, false);
        mat4 m = turned.basis_matrix;
        return VecSquaredLength(m.r0 - sheared.r0) + VecSquaredLength(m.r1 - sheared.r1) +
               VecSquaredLength(m.r2 - sheared.r2);
    };
    for (vec4 turn : {vec4{1}, {0, 1}, {0, 0, 1}}) {
        EXPECT_LT(distance({}), distance(turn));
        EXPECT_LT(distance({}), distance(-turn));
    }
}

TEST_F(ObjectTest, WaitsForTheEndOfATransformPass) {
    Object *a = add("a"), *b = add("b"), *gone = add("gone");
    {
        TransformPass pass;
        for (Object *object : {a, b, gone, a}) move(object, {7, 0, 0});
    }
    a->transform.location.y = 8;
    EXPECT_EQ(a->transform.basis_matrix, mat4_identity());
    ObjectFree(gone);
    AnmProcessQueue();
    EXPECT_EQ(mat4_get_loc(a->transform.basis_matrix), (vec3{7, 8, 0}));
    EXPECT_EQ(mat4_get_loc(b->transform.basis_matrix), (vec3{7, 0, 0}));
}

TEST_F(ObjectTest, UpdatesFromTheTopDown) {
    Object *a = add("a"), *b = add("b", a);
    listen(a);
    listen(b);
    move(a, {1, 0, 0});
    move(b, {0, 2, 0});
    ObjectUpdate(a, true);
    EXPECT_EQ(take_heard(), "Create a Create b ");
    EXPECT_EQ(mat4_get_loc(b->model_matrix), (vec3{1, 2, 0}));
    EXPECT_EQ(b->acceleration, vec3{});

    move(a, {4, 0, 0});
    ObjectUpdate(a, true);
    EXPECT_EQ(take_heard(), "Update a Update b ");
    EXPECT_EQ(b->acceleration, (vec3{3, 0, 0}));
    ObjectUpdate(a, true);
    EXPECT_EQ(b->acceleration, vec3{});

    a->flags |= kObjectSticky;
    move(a, {9, 0, 0});
    ObjectUpdate(a, true);
    EXPECT_EQ(mat4_get_loc(b->model_matrix), (vec3{4, 2, 0}));
    a->flags &= ~kObjectSticky;
    b->flags &= ~kObjectVisible;
    ObjectUpdate(a, true);
    EXPECT_EQ(mat4_get_loc(a->model_matrix), (vec3{9, 0, 0}));
    EXPECT_EQ(mat4_get_loc(b->model_matrix), (vec3{4, 2, 0}));
}

// Nothing tells the engine of these changes.
TEST_F(ObjectTest, SeesChangesThatArriveThroughViews) {
    Object *a = add("a"), *b = add("b", a);
    move(a, {0, 0, 0});
    move(b, {0, 0, 0});
    ObjectUpdate(a, true);
    run("return (function() local r=scn:GetObject('a').basis_matrix.r3 r.x=5 end)()");
    ObjectUpdate(a, true);
    EXPECT_EQ(a->bounds.center.x, 5);
    EXPECT_EQ(b->bounds.center.x, 5);
    run("return (function() local r=scn:GetObject('b').basis_matrix.r3 r.x=1 end)()");
    ObjectUpdate(a, true);
    EXPECT_EQ(b->bounds.center.x, 6);
    run("return (function() scn:GetObject('b').model_matrix=Mat4:Zero() end)()");
    ObjectUpdate(a, true);
    EXPECT_EQ(b->bounds.center.x, 6);
    EXPECT_EQ(b->model_matrix.r3.x, 6);

    // Both at once, so that the update finds nothing to do.
    Object *lens = add("lens", nullptr, ObjectType::kCamera);
    ObjectUpdate(lens, true);
    run("return (function() local o,m=scn:GetObject('lens'),Mat4:SetLoc(Mat4:Identity(),Vec3:Set(7,0,0)) "
        "o.basis_matrix=m o.model_matrix=m end)()");
    ObjectUpdate(lens, true);
    EXPECT_EQ(lens->bounds.center.x, 7);
    EXPECT_EQ(ObjectGetData<Camera>(lens)->view_matrix.r3.x, -7);
}

TEST_F(ObjectTest, MeasuresEachKind) {
    Object *empty = add("empty");
    empty->transform.scale = {2, -1, 1};
    empty->transform.rotation.z = 90;
    move(empty, {10, 0, 0});
    ObjectUpdate(empty, true);
    EXPECT_LT(VecDistance(empty->bounds.min, {9, -2, -1}), 1e-4f);
    EXPECT_LT(VecDistance(empty->bounds.max, {11, 2, 1}), 1e-4f);
    EXPECT_NEAR(empty->bounds.radius, 2, 1e-4f);

    Object *light = add("light", nullptr, ObjectType::kLightSource);
    move(light, {});
    LightSource *source = ObjectGetData<LightSource>(light);
    for (auto [type, min, max] :
         std::vector<std::tuple<int, vec3, vec3>>{{kSun, {-1, -1, -1}, {1, 1, 1}},
                                                  {kLamp, {-10, -10, -10}, {10, 10, 10}},
                                                  {kSpot, {-5, -5, -10}, {5, 5, 0}}}) {
        LightSourceSetLightType(source, type);
        ObjectUpdate(light, true);
        EXPECT_EQ(light->bounds.min, min);
        EXPECT_EQ(light->bounds.max, max);
        EXPECT_EQ(source->color.w, type);
    }
    source->distance = 20;
    ObjectUpdate(light, true);
    EXPECT_EQ(light->bounds.radius, 10);

    Object *lens = add("lens", nullptr, ObjectType::kCamera);
    Camera *camera = ObjectGetData<Camera>(lens);
    move(lens, {3, 0, 0});
    for (auto [type, zoom, radius] : std::vector<std::tuple<int, float, float>>{
             {kPerspective, 2, 1000}, {kOrthographic, 0, 1000}, {kOrthographic, 2, 2000}}) {
        CameraSetLensType(camera, type);
        camera->zoom = zoom;
        ObjectUpdate(lens, true);
        EXPECT_EQ(lens->bounds.radius, radius);
    }
    EXPECT_EQ(camera->view_matrix.r3.x, -3);
}
