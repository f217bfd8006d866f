// Reduction trees, the levels of detail that come from them, and meshes that are refined for the view.
#include "objs/mesh/tuvo_adaptivemesh.h"
#include "tests/landscape.h"
#include "tests/scene_fixture.h"

using testing::HasSubstr;

// Without an asset, in memory alone.
struct Landscape : Geometry {
    // The size counts vertices along one side: 33 gives 33 * 33 vertices and 32 * 32 * 2 = 2048
    // triangles, the number that the tests below expect for the full mesh.
    explicit Landscape(uint32_t size = 33) { BuildLandscape(this, size); }
    ~Landscape() { GeometryCleanup(this); }
};

// Replaces the geometry by the given places, with a triangle for each three in a row, so eight
// places give six triangles that share vertices. The level of detail is filled after the
// primitives are allocated, and the vertex data is built last, when places and elements are there.
// Writing i + 2 < size keeps short input from underflowing.
static void set_places(Geometry *geometry, const std::vector<vec3> &places) {
    std::vector<uint32_t> elements;
    for (uint32_t i = 0; i + 2 < places.size(); ++i) elements.insert(elements.end(), {i, i + 1, i + 2});
    GeometryAllocVertexArray(geometry, uint32_t(places.size()), false, false, true, 0, false, 0);
    for (size_t i = 0; i < places.size(); ++i) geometry->vertices[i].position = places[i];
    GeometryAllocPrimitives(geometry, 1, uint32_t(elements.size()));
    GeometrySetPrimitive(geometry, 0, "all", 4, uint32_t(elements.size()));
    geometry_set_elements(&geometry->lods[0], elements);
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
}

TEST(Reduction, DividesClustersAtTheirMiddle) {
    Landscape cube(2);
    set_places(&cube,
               {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}});
    ASSERT_EQ(GeometryBuildReductionData(&cube), 1);
    EXPECT_EQ(GeometryBuildReductionData(&cube), -1);
    const Reduction &tree = cube.reduction;
    ASSERT_EQ(tree.nodes.size(), 10u); // with the one at the end
    EXPECT_EQ(tree.nodes[0].center, (vec3{0.5f, 0.5f, 0.5f}));
    // Half the diagonal of the cube is 0.8660, outside the tolerance: the radius comes from an
    // approximate root, and an exact one would fail here.
    EXPECT_NEAR(tree.nodes[0].radius, 0.8646f, 0.0001f);
    // Nodes lie in depth-first order and end is the index after a node's last descendant, so for a
    // leaf it is its own index plus one. Of the coordinates z changes fastest: node 2 is 0, 0, 1
    // and node 8 is 1, 1, 1.
    for (uint32_t i = 1; i < 9; ++i) {
        EXPECT_EQ(tree.nodes[i].end, i + 1);
        vec3 place = cube.vertices[tree.nodes[i].representative].position;
        EXPECT_EQ(place.x * 4 + place.y * 2 + place.z, float(i - 1)); // in the order of the eighths
    }
    // Nine nodes of 128 bytes, 8 bytes for each of the eight vertices and 4 more make 1220. The
    // node at the end is not stored.
    EXPECT_EQ(tree.stored.size, 9u * 128 + 8 * 8 + 4);
}

TEST(Reduction, EndsWhateverThePlacesAre) {
    float next = std::nextafter(1.0f, 2.0f);
    // Each case can defeat a division at the middle. Between 1 and the next float the middle
    // rounds to one of the two, NaN is on neither side of anything, sums and differences near 3e38
    // overflow, and equal places cannot be parted. The build has to stop dividing by itself and
    // still give every vertex an entry.
    const std::vector<vec3> cases[] = {
        {{1, 0, 0}, {next, 0, 0}, {1, 0, 0}, {next, 0, 0}},
        {{NAN, NAN, NAN}, {1, 2, 3}, {NAN, 0, 1}, {4, 5, 6}},
        {{3e38f, 0, 0}, {2e38f, 0, 0}, {-3e38f, INFINITY, 0}, {1e-45f, 0, 0}},
        {{1, 1, 1}, {1, 1, 1}, {1, 1, 1}},
    };
    for (const std::vector<vec3> &places : cases) {
        Landscape geometry(2);
        set_places(&geometry, places);
        EXPECT_EQ(GeometryBuildReductionData(&geometry), 1);
        EXPECT_EQ(geometry.reduction.vertices.size(), places.size());
        GeometryGenerateLODs(&geometry, 4);
    }
}

TEST(Reduction, RefusesTreesThatAreNone) {
    Landscape geometry(5);
    GeometryBuildReductionData(&geometry);
    std::string good(geometry_bytes(SideDataItems<char>(geometry.reduction.stored)));
    Reduction read;
    ASSERT_EQ(reduction_read(good, 25, &read), nullptr);
    EXPECT_EQ(read.vertices, geometry.reduction.vertices);
    // Overwrites four bytes in a copy, so that each case differs from the good tree in one number.
    // Reading returns null on success and otherwise a text that names the fault.
    auto with = [&](size_t place, uint32_t number) {
        std::string bytes = good;
        memcpy(&bytes[place], &number, sizeof number);
        return bytes;
    };
    // The 25 vertices are numbered from 0 to 24, so 25 is the first number outside. A node takes
    // 128 bytes, so 128 + 64 is the same field in node 1 that 64 is in the root.
    const std::pair<std::string, const char *> cases[] = {
        {good.substr(4), "another number"},
        {"tree", "another number"},
        {with(8, 25), "names a vertex"},               // the root's representative
        {with(64, 0), "no tree"},                      // its first child is itself
        {with(64, 1u << 31), "no tree"},               //
        {with(128 + 64, 3), "no tree"},                // a child of two nodes
        {with(good.size() - 12, 999), "names a node"}, // the last vertex' leaf
    };
    for (const auto &[bytes, fault] : cases) EXPECT_THAT(reduction_read(bytes, 25, &read), HasSubstr(fault));
}

TEST(Reduction, GivesLevelsOfDetail) {
    Landscape geometry;
    EXPECT_EQ(GeometryGenerateLODs(&geometry, 4), -1);
    GeometryBuildReductionData(&geometry);
    EXPECT_EQ(GeometryGenerateLODs(&geometry, 1), -1);
    // The two calls above fail first for want of a tree and then because one level leaves nothing
    // to generate. With this outline four levels come out, counting the full mesh, and each has
    // fewer triangles and a greater error than the one before.
    geometry.lod_outline = 0.001f;
    ASSERT_EQ(GeometryGenerateLODs(&geometry, 4), 4);
    for (size_t i = 1; i < 4; ++i) {
        const GeometryLOD &lod = geometry.lods[i], &finer = geometry.lods[i - 1];
        EXPECT_LT(GeometryCountTriangles(lod), GeometryCountTriangles(finer));
        EXPECT_GT(lod.error, finer.error);
        EXPECT_NEAR(lod.half_size.x, 1, 0.3f);
    }
    uint32_t coarsest = GeometryCountTriangles(geometry.lods[3]);
    EXPECT_GT(coarsest, 0u);
    // Made anew they are the same, whatever was cut meanwhile.
    ASSERT_EQ(GeometryGenerateLODs(&geometry, 4), 4);
    EXPECT_EQ(GeometryCountTriangles(geometry.lods[3]), coarsest);
    geometry.lod_outline = 0; // nothing is small enough
    EXPECT_EQ(GeometryGenerateLODs(&geometry, 4), 1);
    geometry.lod_outline = 1000; // everything is
    EXPECT_EQ(GeometryGenerateLODs(&geometry, 4), 1);
    SideDataFree(&geometry.packed); // its file is gone, too
    EXPECT_EQ(GeometryGenerateLODs(&geometry, 4), -1);
}

// Of a plate, 2 x 2 and thin.
TEST(Reduction, LevelsFollowTheDistanceAlone) {
    Mesh mesh;
    for (int i = 0; i < 9; ++i) mesh.geometry.lods.push_back({.error = float(i)});
    Object plate;
    Camera camera;
    camera.projection_matrix = mat4_perspective(60, 1.5f, 0.1f, 1000);
    LocalBounds shape;
    BoundsSetExtent(&shape, {-1, -1, -0.1f}, {1, 1, 0.1f});
    // Scaling x by a negative factor mirrors the plate, so sizes must not depend on the sign of
    // the matrix. The bounds have to be transformed anew for each matrix, before a level is
    // selected.
    auto select = [&](vec3 eye, float scale = 1) {
        plate.model_matrix = mat4_scale(mat4_identity(), -scale, scale, scale);
        BoundsTransform(&plate.bounds, shape, plate.model_matrix);
        camera.position = eye;
        return MeshSelectLOD(&mesh, plate, camera, 0.2f);
    };
    int level = select({11, 0, 0});
    EXPECT_GT(level, 0);
    EXPECT_LT(level, 8);
    // Each of these eyes is 10 away from the nearest point of the plate, like the one at 11, 0, 0:
    // for -7, -9 the gaps are 6 and 8, for 0, 0, 10.1 it is 10.1 - 0.1. Measured from the centre,
    // they would differ.
    for (vec3 eye : {vec3{-11, 0, 0}, {0, 11, 0}, {0, -11, 0.1f}, {0, 0, 10.1f}, {-7, -9, 0}}) {
        EXPECT_EQ(select(eye), level);
        EXPECT_EQ(select(eye * 5, 5), level) << "as large in the picture";
        EXPECT_GT(select(eye * 2), level);
    }
    EXPECT_EQ(select({0.9f, -0.9f, 0}), 0) << "who stands on it";

    // Without perspective the distance no longer matters, but the scale does: four times as large
    // needs a finer level, which is a lower number.
    camera.projection_matrix = mat4_ortho(-9, 9, -6, 6, 0.1f, 1000);
    level = select({0, 0, 5});
    EXPECT_EQ(select({0, 0, 500}), level);
    EXPECT_LT(select({0, 0, 5}, 4), level);
    camera.projection_matrix = {};
    EXPECT_EQ(select({0, 0, 5}), 0) << "who picks through a camera that draws nothing";
}

// The model stands at the origin. Up is the z axis, so eye and target must not lie on one vertical
// line, and near has to match the 0.1 of the projection.
static AdaptView view_from(vec3 eye, vec3 target, float scale = 1, float aspect = 1) {
    mat4 model = mat4_scale(mat4_identity(), scale, scale, scale);
    return {.model_view = mat4_mul(MathLookAt(eye, target, {0, 0, 1}), model),
            .projection = mat4_perspective(60, aspect, 0.1f, 100),
            .near = 0.1f,
            .details = 0.005f,
            .outline = 0.005f};
}

TEST(Adapt, RefinesWhatIsSeen) {
    Landscape geometry;
    GeometryBuildReductionData(&geometry);
    AdaptedMesh adapted;
    auto count = [&](const AdaptView &view) {
        EXPECT_TRUE(GeometryAdapt(&geometry, view, &adapted));
        return GeometryCountTriangles(adapted.lod);
    };
    uint32_t all = GeometryCountTriangles(geometry.lods[0]);
    EXPECT_EQ(count(view_from({0, -3, 2}, {0, 0, 0})), all);
    EXPECT_EQ(count(view_from({0, -3, 2}, {0, -6, 2})), 0u); // looks away
    // This eye lies in the same direction as the first but 200 times as far, so distance alone
    // makes the triangles fewer.
    uint32_t far = count(view_from({0, -600, 400}, {0, 0, 0}));
    EXPECT_LT(far, all / 2);
    EXPECT_GT(far, 0u);
    EXPECT_EQ(count(view_from({0, -3, -3}, {0, 0, 0})), 0u) << "its back";
    // Who stands in the middle of a large one sees it, wherever he looks, and in wide pictures.
    for (vec3 target : {vec3{1, 0, 1}, vec3{-1, 0, 1}, vec3{0, 1, 1}, vec3{1, 1, 1}})
        EXPECT_GT(count(view_from({0, 0, 2}, target, 1000)), all / 8);
    EXPECT_EQ(count(view_from({0, -3, 2}, {0, 0, 0}, 1, 3)), all);
    // This comes last because a locked geometry refuses to be adapted, and the flag stays set.
    geometry.flags |= fLocked;
    EXPECT_FALSE(GeometryAdapt(&geometry, view_from({0, -3, 2}, {0, 0, 0}), &adapted));
}

// Where its sides meet, each has vertices of its own.
TEST(Adapt, KeepsTheEdgesOfARoof) {
    Landscape roof(2);
    // Vertices 2 and 3 share a place, as do 0 and 5. The six give four triangles, of which the
    // middle two have no area. With both limits at zero nothing may be merged, so the elements
    // must come back with the same numbers in the same order.
    set_places(&roof, {{0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {0, -1, 0}, {1, 0, 0}, {0, 1, 0}});
    GeometryBuildReductionData(&roof);
    AdaptedMesh adapted;
    AdaptView view = view_from({0, -1, 4}, {0, 0, 0});
    view.details = view.outline = 0;
    ASSERT_TRUE(GeometryAdapt(&roof, view, &adapted));
    EXPECT_TRUE(std::ranges::equal(adapted.elements, SideDataItems<uint32_t>(roof.lods[0].elements)));
}

// Two cameras look at the halves of a ground that only they see.
struct AdaptiveMeshTest : SceneDrawTest {
    AdaptiveMeshTest() {
        run(R"(
            Lib:AddAsset('ground@31', Asset.AssetType.kMesh)
            ground = Mesh.New('ground')
            adm = eye.object:AddAdaptiveMesh('ground')
            settings = adm.rendering_settings
            settings.adaptation_method = AdaptiveMesh.AdaptationMethod.kMicroDisplacements)");
        // The script creates the mesh, C++ fills its geometry, and the script then sets and shows
        // it, using the globals of the first run.
        BuildLandscape(&LibGetMesh("ground")->geometry, 33);
        run("adm:SetMesh(ground) show(adm, 0, 0, green)");
    }
};

TEST_F(AdaptiveMeshTest, FollowsTheView) {
    EXPECT_EQ(draw(), "gggg/gggg/gggg/gggg") << log();
    EXPECT_THAT(log(), HasSubstr("\"ground\" is drawn in full"));
    run("assert(ground.geometry:BuildReductionData() == 1 and ground.geometry.reduction)");
    app_run.stats.app_time = 1;
    auto triangles = [&] { return std::stoi(run("result = adm:GetTriCount()")); };
    EXPECT_EQ(draw(), "gggg/gggg/gggg/gggg");
    EXPECT_EQ(triangles(), 2048);
    // What has changed has to wait for its second.
    app_run.stats.app_time = 10;
    // Limits of 1e9 let everything vanish, but at one update a second, the last at 9.5, the next
    // is due at 10.5. The draw at 10 therefore keeps the 2048 triangles, and the draw at 11 drops
    // them all.
    run("settings.lod_details = 1e9 settings.lod_outline = 1e9 settings.fps = 1 settings.sync_time = 9.5");
    draw();
    EXPECT_EQ(triangles(), 2048);
    app_run.stats.app_time = 11;
    EXPECT_EQ(draw(), "..../..../..../....");
    EXPECT_EQ(triangles(), 0);
    app_run.stats.app_time = 12;
    run("ground.geometry:DestroyReductionData(false)");
    EXPECT_EQ(draw(), "gggg/gggg/gggg/gggg") << "without a tree";
    app_run.stats.app_time = 13;
    run("ground.geometry:BuildReductionData()");
    EXPECT_EQ(draw(), "..../..../..../....");
    // The time is still 13, so this change shows without waiting for the next update.
    run("settings.lod_proximity = 1e9"); // near, for what the settings say
    EXPECT_EQ(draw(), "gggg/gggg/gggg/gggg");
    run("settings.adaptation_method = 1");
    EXPECT_EQ(draw(), "gggg/gggg/gggg/gggg");
}

TEST_F(AdaptiveMeshTest, ShowsEachCameraAWholeMesh) {
    run("ground.geometry:BuildReductionData() "
        "second = scn:AddCamera('second', Camera.LensType.kProjection) second.object.visible = true "
        "layer = scn:AddRenderLayer('second', 1) layer:SetCamera(second)");
    // Both cameras get the same scale but a different shift, so they need different parts of the
    // ground, and the triangles chosen for one do not serve the other.
    auto look_at = [&](const char *name, float x) {
        mat4 half = mat4_scale(mat4_identity(), 0.1f, 0.1f, 1);
        half.r3.x = x;
        ObjectGetData<Camera>(SceneGetObject(*scene, name))->projection_matrix = half;
    };
    look_at("eye", -5);
    look_at("second", 0);
    run("adm.object.scale = Vec3:Set(10, 10, 1)");
    EXPECT_EQ(draw(), "gggg/gggg/gggg/gggg");
}

TEST_F(AdaptiveMeshTest, IsSavedWithItsMeshAndItsTree) {
    run("ground.geometry:BuildReductionData() settings.fps = 7 settings.lod_outline = .25 Lib:Save()");
    load();
    // Loading builds the scene anew, so adm is fetched again instead of using the old global. A
    // locked geometry cannot be adapted, as tested above, yet the mesh must still appear; after
    // unlocking it is adapted again, from the tree that was saved.
    run("adm = scn:GetObject('eye'):GetAttachmentAt(0).data.adaptivemesh adm.mesh.geometry:Lock()");
    EXPECT_EQ(draw(), "gggg/gggg/gggg/gggg") << log();
    run("adm.mesh.geometry:Unlock()");
    EXPECT_EQ(draw(), "gggg/gggg/gggg/gggg") << log();
    EXPECT_EQ(run("result = adm:GetTriCount() .. ' ' .. adm.rendering_settings.fps .. ' ' .. "
                  "adm.rendering_settings.lod_outline"),
              "2048 7 0.25");
}

TEST_F(AdaptiveMeshTest, ItsTreeFollowsTheVerticesWhenTheyAreSaved) {
    run("geo = ground.geometry geo:BuildReductionData() Lib:Save()");
    // Shrinks the mesh from 1089 vertices to 289 while the tree from the first save still
    // describes the old ones. The second save has to bring the tree into line, even though a
    // script variable refers to it, and the loaded tree must have 289 entries.
    BuildLandscape(&LibGetMesh("ground")->geometry, 17);
    run("reduction = geo.reduction Lib:Save()");
    load();
    LibGetMesh("ground")->geometry.flags |= fKeepData;
    EXPECT_TRUE(geometry_need_reduction(&LibGetMesh("ground")->geometry)) << log();
    EXPECT_EQ(LibGetMesh("ground")->geometry.reduction.vertices.size(), 17u * 17);
}
