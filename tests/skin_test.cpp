// Skinned meshes in a real window.
#include "objs/skeleton/tuvo_skin.h"
#include "tests/skeleton_fixture.h"
#include "tests/written.h"

using testing::HasSubstr;

TEST_F(SkeletonTest, BendsWithItsBones) {
    const std::pair<const char *, const char *> cases[] = {
        {"a = limb('a', -.75, .75, red) still = scn:AddStaticMesh('still') still:AddLOD() still:SetMesh(0, arm)"
         " show(still, -.25, -.75, green)",
         "rr../..../..../.gg."},
        {"bend(a, 'elbow', -1)", "r.../r.../..../.gg."},
        {"bend(a, 'shoulder', 1)", "rr../..../..../.gg."},
        {"a:GetBone('shoulder').location.x = .5", ".rr./..../..../.gg."},
        // What hangs from a bone stays where it is, and follows from then on.
        {"s = shape('s', .75, .75, green).object s:Update(false, false) s:Attach(a.object, a:GetBone('elbow'))",
         ".rrg/..../..../.gg."},
        {"bend(a, 'elbow', -2)", ".r../.r../.g../.gg."},
        {"s:Detach()", ".r../.r../.g../.gg."},
        {"bend(a, 'elbow', -1)", ".rr./..../.g../.gg."},
        {"a:SetBindPose()", "rr../..../.g../.gg."},
        // A joint without an inverse moves nothing.
        {"skl:SetJoint(1, 'elbow', 0, Mat4:Scale(at(0, 0), 0, 1, 1))", "r.../..../.g../.gg."},
        {"a:SetSkeleton(nil)", "..../..../.g../.gg."},
    };
    for (auto [code, picture] : cases) EXPECT_EQ(draw_after(code), picture) << code << log();
}

TEST_F(SkeletonTest, ShowsTheMeshThatItsSkeletonHas) {
    const std::pair<const char *, const char *> cases[] = {
        {"skl:SetMesh(nil) a = scn:AddSkeletalMesh('a') a:SetSkeleton(skl) skl:SetMesh(arm) show(a, -.75, .75, red)",
         "rr../..../..../...."},
        {"skl:SetMesh(nil)", "..../..../..../...."},
        {"skl:SetMesh(arm)", "rr../..../..../...."}, // in the same material
        {"skl:SetMesh(nil)", "..../..../..../...."},
        {"skl:SetMesh(arm) a.object:Convert(Object.ObjectType.kStaticMesh)", "rr../..../..../...."},
    };
    for (auto [code, picture] : cases) EXPECT_EQ(draw_after(code), picture) << code << log();
}

TEST_F(SkeletonTest, LooksTheSameOnceItIsLoadedAgain) {
    draw_after("a = limb('a', -.75, .75, red) bend(a, 'elbow', -1)");
    run("s = shape('s', .75, .75, green).object s:Update(false, false) s:Attach(a.object, a:GetBone('elbow'))");
    const std::string picture = draw();
    EXPECT_EQ(picture, "r..g/r.../..../....");
    save_all();
    load();
    EXPECT_EQ(draw(), picture) << log();

    // A copy bends its own way, and what hangs from its bones is its own.
    run("a = scn:GetObject('a').data.skeletalmesh b = a.object:Duplicate(7806) b.location = Vec3:Set(-.75, -.75, 0)"
        "b = b.data.skeletalmesh b:GetBone('elbow').rotation = Vec4:Set(0, 0, 0, 1)");
    EXPECT_EQ(draw(), "g..g/r.../..../rr..");
}

TEST_F(SkeletonTest, NothingIsLostWhileAssetsAreMissing) {
    run("a = limb('a', -.75, .75, red) bone = a:GetBone('elbow') bone.flags = -131072 bone.rotation = Vec4:Set(0, 0, 190, 0)"
        "bone.selected = true s = shape('s', .75, .75, green).object s:Attach(a.object, bone)");
    draw();
    save_all();
    auto resave = [&] {
        load();
        draw();
        save("level", AssetType::kScene);
        return read("level@7.scn");
    };
    const std::string whole = resave();
    EXPECT_THAT(whole, HasSubstr("bon.flags=-131072\nbon.basis_matrix="));
    for (const char *file : {"bones@32.skl", "arm@31.msh"}) {
        const std::string content = read(file);
        std::filesystem::remove(file);
        EXPECT_EQ(resave(), whole) << file << " is missing";
        write(file, "error('broken')");
        EXPECT_EQ(resave(), whole) << file << " is broken";
        write(file, content);
        EXPECT_EQ(resave(), whole) << file << " is back";
    }
    // One that was exported anew with fewer joints.
    run("skl = Lib:GetSkeleton('bones') skl:AllocJoints(1) skl:SetJoint(0, 'shoulder', -1, Mat4:Identity())");
    save("bones", AssetType::kSkeleton);
    EXPECT_EQ(resave(), whole);
}

TEST_F(SkeletonTest, RaysAndScriptsFindThePosedVertices) {
    run("a = limb('a', -.75, .75, red) bend(a, 'elbow', -1)"
        " function hit(x, y) local ray = scn:Pick(eye, layer, Vec3:Set(x, y, 1), Vec3:Set(x, y, -1), 32, false)"
        " return ray.hit end function x(i) return string.format('%.2f', geo.vertex_array[i].position.x) end"
        " function meets(x, y) return geo:Raycast(0, Mat4:Identity(), Vec3:Set(x, y, 1), Vec3:Set(x, y, -1), false).hit end"
        " geo = arm.geometry");
    draw();
    const std::pair<const char *, const char *> cases[] = {
        {"tostring(hit(-.75, .25))..tostring(hit(-.25, .75))", "truefalse"},
        {"x(6)", "0.75"},
        {"geo:RestoreVertexArray() and x(6)", "0.75"},
        {"a:CalculatePose() and geo:RestoreVertexArray() and x(6)", "-0.25"},
        {"tostring(meets(0, -.5))..tostring(meets(.5, 0))", "truefalse"},
        {"string.format('%.2f', a.object.bounds.max.y)", "1.00"},
        {"arm:Restore() or geo:RestoreVertexArray() and x(6)", "0.75"},
        {"tostring(meets(0, -.5))..tostring(meets(.5, 0))", "falsetrue"},
        {"a:SetSkeleton(nil) or a:CalculatePose()", "false"},
    };
    for (auto [code, result] : cases)
        EXPECT_EQ(run(std::string("result = ") + code), result) << code << log();
}

// The sums by hand.
TEST(Skin, MovesVerticesByTheirWeights) {
    Geometry geometry;
    GeometryAllocVertexArray(&geometry, 5, true, false, true, 2, true, 0);
    const Weight weights[] = {{0, 0, 1}, {1, 0, 0.5f}, {2, 0, 0.5f}, {9, 0, 0.5f}};
    SideDataSet(&geometry.weights, geometry_bytes(weights));
    const struct {
        int32_t first, count;
        vec3 position, normal;
    } cases[] = {
        {0, 1, {1, 2, 3}, {0, 1, 0}},       // one that hasn't moved
        {1, 2, {1, 2, 3}, {0, 1, 0}},       // two that have moved apart
        {1, 1, {1, 1, 1.5f}, {0, 0.5f, 0}}, // weights count as they are
        {2, 2, {0, 1, 1.5f}, {0, 0.5f, 0}}, // the bone of the second isn't there
        {3, 2, {}, {}},                     // there aren't as many weights
    };
    for (size_t i = 0; i < 5; ++i) {
        Vertex *vertex = &geometry.vertices[i];
        vertex->position = {1, 2, 3};
        vertex->normal = {0, 1, 0};
        vertex->layers[1] = {{7, 8}, {1, 0, 0, -1}, {}};
        vertex->weight_index = cases[i].first;
        vertex->weight_count = cases[i].count;
    }
    GeometryUpdateVertexConfig(&geometry);
    GeometryBuildVertexData(&geometry);
    List<Bone, uint16_t> bones;
    for (float x : {0, 1, -1}) {
        ListAdd(&bones, BoneNew(nullptr, bones.count));
        bones[bones.count - 1u]->skin_matrix = mat4_translate(mat4_identity(), x, 0, 0);
    }
    std::optional<LocalBounds> box = SkinVertices(&geometry, bones);
    ASSERT_TRUE(box);
    EXPECT_EQ(box->min, vec3());
    EXPECT_EQ(box->max, (vec3{1, 2, 3}));
    GeometryRestoreVertexArray(&geometry, true);
    for (size_t i = 0; i < 5; ++i) {
        const Vertex &vertex = geometry.vertices[i];
        EXPECT_EQ(vertex.position, cases[i].position) << i;
        EXPECT_EQ(vertex.normal, cases[i].normal) << i;
        EXPECT_EQ(vertex.layers[1].texcoord, (vec2{7, 8}));
        EXPECT_EQ(vertex.layers[1].tangent, (vec4{cases[i].normal.y, 0, 0, -1})) << i;
    }
    for (Bone *bone : bones) BoneFree(bone);
}
