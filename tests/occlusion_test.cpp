#include "objs/lib/tuvo_assetfile.h"
#include "objs/mesh/tuvo_occluder.h"
#include "tests/scene_fixture.h"

// A small square "a" at the left and one "b" at the right, behind a wall that covers the left half.
struct OcclusionTest : SceneDrawTest {
    OcclusionTest() {
        ShaderInit();
        run(R"(a, b = shape('a', -0.75, 0, red), shape('b', 0.75, 0, green)
               wall = scn:AddOccluder('wall')
               wall:SetMesh(square)
               wall.object.visible = true
               wall.object.renderlayer_mask = 1
               wall.object.scale = Vec3:Set(4, 8, 1)
               wall.object.location = Vec3:Set(-1, 0, -0.5)
               layer.occlusion_mask = 0x20000 + 4)");
    }
    ~OcclusionTest() override { ShaderExit(); }

    // Once OpenGL has answered.
    std::string settle() {
        for (int i = 0; i < 6; ++i) {
            draw();
            glFinish();
        }
        return draw();
    }
};

TEST_F(OcclusionTest, HidesWhatLiesBehindAnOccluder) {
    EXPECT_EQ(draw(), "..../..../r..g/....") << "nobody knows yet";
    EXPECT_EQ(settle(), "..../..../...g/....");
    EXPECT_LT(SceneGetObject(*scene, "a")->bounds.distance, 0);
    run("wall.object.location = Vec3:Set(-1, 0, 0.5)");
    EXPECT_EQ(settle(), "..../..../r..g/....") << "it lies behind";
    run("wall.object.location = Vec3:Set(1, 0, -0.5)");
    EXPECT_EQ(settle(), "..../..../r.../....");
    run("layer.occlusion_mask = 0");
    EXPECT_EQ(draw(), "..../..../r..g/....");
    run("layer.occlusion_mask = 0x20000 + 4");
    EXPECT_EQ(draw(), "..../..../r..g/....") << "old answers are forgotten";
    run("layer.occlusion_mask = -4");
    EXPECT_EQ(settle(), "..../..../r..g/....") << "static meshes aren't asked for";
}

TEST_F(OcclusionTest, HidesFromBehindOnlyWhenDoubleSided) {
    run("wall.object.rotation = Vec4:Set(0, 180, 0, 0)");
    EXPECT_EQ(settle(), "..../..../r..g/....");
    run("wall.double_sided = true");
    EXPECT_EQ(settle(), "..../..../...g/....");
}

// A layer before has drawn a wall, in front of everything but the square "b".
TEST_F(OcclusionTest, LeavesThePictureOfTheLayersBefore) {
    run(R"(front = scn:AddRenderLayer('front', 2) scn.renderlayer_mask = 3
           scn:SetRenderLayerIndex(front, 0) front:SetCamera(eye)
           a:SetMaterial(0, 1, 0, green)
           screen = shape('screen', 0, 0, red)
           screen:SetMaterial(0, 2, 0, red)
           screen.object.renderlayer_mask = 2
           screen.object.scale = Vec3:Set(8, 8, 1)
           screen.object.location = Vec3:Set(0, 0, -0.2)
           b.object.location = Vec3:Set(0.75, 0, -0.5)
           wall.object.location = Vec3:Set(0, 0, 0.9))");
    GfxEnable("kDepthTest");
    settle();
    GfxClear(2);
    EXPECT_EQ(draw(), "rrrr/rrrr/rrrg/rrrr");
}

// As if somebody had made the occluder from a copy of what is seen.
TEST_F(OcclusionTest, HidesNothingOfItsOwnShape) {
    run(R"(wall.object.basis_matrix = a.object.basis_matrix)");
    EXPECT_EQ(settle(), "..../..../r..g/....");
}

// Its side is so steep that from one pixel to the next it leads further than to the wall.
TEST_F(OcclusionTest, HidesWhatIsSeenAlongItsSide) {
    run("a.object.scale, a.object.rotation = Vec3:Set(2, 2, 2), Vec4:Set(0, 84, 0, 0)");
    settle();
    EXPECT_LT(SceneGetObject(*scene, "a")->bounds.distance, 0);
    run("wall.object.visible = false");
    settle();
    EXPECT_GT(SceneGetObject(*scene, "a")->bounds.distance, 0);
}

// The floor of a room reaches from behind the eye to a wall that is right before it.
TEST_F(OcclusionTest, NeverHidesWhatTheViewBeginsIn) {
    run(R"(floor = build('floor', {{-2, -2, -3}, {2, -2, -3}, {2, 2, 0.5}, {-2, 2, 0.5}}, 4, {0, 1, 2, 0, 2, 3})
           room = scn:AddStaticMesh('room') room:AddLOD() room:SetMesh(0, floor) show(room, 0, 0, red)
           wall.object.location = Vec3:Set(0, 0, -0.9) wall.object.scale = Vec3:Set(9, 9, 1)
           a.object.visible, b.object.visible = false, false)");
    std::string before = draw();
    EXPECT_NE(before.find('r'), std::string::npos) << before;
    EXPECT_EQ(settle(), before);
}

// Answers from before a cut, or before a leap, are about another sight.
TEST_F(OcclusionTest, ShowsAtOnceWhatACutReveals) {
    run("second = scn:AddCamera('second', 2) second.object.visible = true "
        "second.projection_matrix = Mat4:Identity() second.object.basis_matrix = Mat4:Identity() "
        "second.object.location = Vec3:Set(0, 0, 0.6)"); // past the wall
    EXPECT_EQ(settle(), "..../..../...g/....");
    EXPECT_EQ(draw_after("layer:SetCamera(second)"), "..../..../r..g/....");
    run("layer:SetCamera(eye)");
    EXPECT_EQ(settle(), "..../..../...g/....");
    EXPECT_EQ(draw_after("a.object.location = Vec3:Set(-0.75, 0, -0.9)"), "..../..../r..g/....");
}

// The box around it covers no pixel.
TEST_F(OcclusionTest, ShowsALineBesideAnOccluder) {
    run(R"(beam = build('beam', {{-1, 0, 0}, {1, 0, 0}}, 1, {0, 1})
           laser = scn:AddStaticMesh('laser') laser:AddLOD() laser:SetMesh(0, beam)
           show(laser, 0, 8.5 / 32 - 1, red))");
    EXPECT_EQ(settle(), "..../..../...g/rrrr");
}

TEST_F(OcclusionTest, LeavesTheStateAsItWas) {
    GfxDepthFunc("kAlways");
    GfxColorMask(true, false, true, false);
    GfxDisable("kDepthMask");
    draw();
    const GfxState &state = gfx->state;
    EXPECT_EQ(const_cast<GfxState &>(state).depth.now().function, StencilFunction("kAlways"));
    GLboolean mask[4], writes;
    glGetBooleanv(GL_COLOR_WRITEMASK, mask);
    glGetBooleanv(GL_DEPTH_WRITEMASK, &writes);
    EXPECT_TRUE(mask[0] && !mask[1] && mask[2] && !mask[3] && !writes);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

// The mesh is in use as long as an occluder has it.
TEST_F(OcclusionTest, KeepsItsMeshAndComesBackWithIt) {
    uint32_t links = LibFindAsset("square", AssetType::kMesh)->links;
    run("wall:SetMesh(square) wall.double_sided = true");
    EXPECT_EQ(LibFindAsset("square", AssetType::kMesh)->links, links);
    run("wall:SetMesh(nil)");
    EXPECT_EQ(LibFindAsset("square", AssetType::kMesh)->links, links - 1);
    EXPECT_EQ(settle(), "..../..../r..g/....");
    run("wall:SetMesh(square)");
    lib_each_asset([](Asset *asset) { EXPECT_TRUE(AssetSave(asset)) << asset->name; });
    load();
    EXPECT_EQ(settle(), "..../..../...g/....");
    EXPECT_EQ(run("wall = scn:GetObject('wall') result = wall.data.occluder.double_sided"), "true");
    run("wall:Convert(Object.ObjectType.kDynamicMesh)");
    EXPECT_EQ(run("result = wall.data.dynamicmesh.mesh.asset.name"), "square");
    EXPECT_EQ(run("wall:Convert(Object.ObjectType.kOccluder) "
                  "result = wall.data.occluder.mesh.asset.name"),
              "square");
}
