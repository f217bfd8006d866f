#include "tests/physics_fixture.h"

TEST_F(PhysicsTest, BodiesFallOntoWhatStandsStill) {
    Object *floor = add_box("floor", {0, 0, -1}, {10, 10, 1}, 0);
    Object *box = add_box("box", {0, 0, 3}, {1, 1, 1}, 1);
    step(3);
    EXPECT_NEAR(box->model_matrix.r3.z, 1, 0.05f);
    EXPECT_EQ(floor->model_matrix.r3.z, -1);
    EXPECT_EQ(box->transform.location.z, box->model_matrix.r3.z);
}

TEST_F(PhysicsTest, ScriptsHearWhatMeets) {
    add_box("floor", {0, 0, -1}, {10, 10, 1}, 0);
    Object *box = add_box("box", {0, 0, 1.2f}, {1, 1, 1}, 1);
    PhysicObjectSetMaterialCallback(box->physicobject, true);
    listen_to(box, {kOnOverlap, kOnContact, kOnCollide});
    step(0.5f);
    std::string heard = take_heard();
    EXPECT_TRUE(heard.starts_with("Overlap box Collide box ")) << heard; // near, but apart
    EXPECT_NE(heard.find("Overlap box Contact box Contact box"), heard.npos) << heard;
}

TEST_F(PhysicsTest, BoxesOfAnySizeCanBeOptimised) {
    for (float size : {1.0f, 1e15f, 1e25f, 1e30f}) {
        for (float x : {0.0f, 3.0f, 6.0f}) add_box("box", {x * size, 0, 0}, {size, size, size}, 1);
    }
    WorldOptimize(app_world);
    step(0.1f);
}
