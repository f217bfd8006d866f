// Morphing meshes in a real window, beside a still object of the same mesh.
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_morphtarget.h"
#include "objs/mesh/tuvo_staticmesh.h"
#include "objs/mesh/tuvo_surface.h"
#include "objs/sensor/tuvo_sceneray.h"
#include "tests/scene_fixture.h"
#include "tests/written.h"

using testing::HasSubstr;

// A face above, which can go a place to the right and one down, and a still one of the same mesh below.
struct MorphTest : SceneDrawTest {
    MorphTest() {
        run(R"(
            function moved(name, x, y, count)
                Lib:AddAsset(name, Asset.AssetType.kMesh)
                local geo = Mesh.New(name:match('[^@]+')).geometry
                geo:AllocVertexArray(count or 4, false, false, false, 0, false, 0)
                local places = square.geometry.vertex_array
                local vertices = geo.vertex_array
                for i, vertex in ipairs(vertices) do
                    local place = places[i % 4 + 1].position
                    vertex.position = place
                end
                for i = 1, math.min(4, #vertices) do
                    local place = places[i].position
                    vertices[i].position = Vec3:Set(place.x + x, place.y + y, place.z)
                end
                geo:UpdateVertexConfig()
                geo:BuildVertexData()
                return Lib:GetMesh(name:match('[^@]+'))
            end
            right, down = moved('right@21', .5, 0), moved('down@22', 0, -.5)
            still = shape('still', -.75, -.75, green)
            msh = scn:AddDynamicMesh('face')
            msh:SetMesh(square)
            face = show(msh, -.75, .75, red).object
            function target(name, mesh)
                local mtr = msh:AddMorphTarget(name)
                assert(mtr:SetMesh(mesh) == 0)
                return mtr
            end
            a, b = target('a', right), target('b', down))");
    }
    DynamicMesh *face() const { return ObjectGetData<DynamicMesh>(SceneGetObject(*scene, "face")); }

    std::string pick(float x, float y) {
        SceneRay ray =
            ScenePick(scene, camera, scene->renderlayers[0], {x, y, 1}, {x, y, -1}, ~0u >> 2, false);
        return ray.object ? ray.object->name : "";
    }
};

TEST_F(MorphTest, OnlyTheObjectItselfMoves) {
    const std::pair<const char *, const char *> cases[] = {
        {"", "r.../..../..../g..."},
        {"a.weight = 1", ".r../..../..../g..."},
        {"b.weight = 1", "..../.r../..../g..."}, // moves add up
        {"a.weight = 2", "..../..r./..../g..."},
        {"a.options = -MorphTarget.MorphOptions.fPosition", "..../r.../..../g..."},
        {"a.options = MorphTarget.MorphOptions.fPosition", "..../..r./..../g..."},
        {"msh:RemoveMorphTarget(a)", "..../r.../..../g..."},
        {"b.weight = 0", "r.../..../..../g..."},
        {"b.weight = 2", "..../..../r.../g..."},
        {"msh:RemoveMorphTarget(nil)", "r.../..../..../g..."},
    };
    for (auto [code, picture] : cases) EXPECT_EQ(draw_after(code), picture) << code;
    // Nor does a script that edits the mesh get to see it.
    run("msh:AddMorphTarget('c'):SetMesh(right) msh:GetMorphTargetAt(0).weight = 1");
    EXPECT_EQ(draw(), ".r../..../..../g...");
    EXPECT_EQ(draw_after("geo = square.geometry geo:RestoreVertexArray() geo:BuildVertexData()"),
              ".r../..../..../g...");
    EXPECT_EQ(log().find(">>"), std::string::npos) << log();
}

TEST_F(MorphTest, RaysHitWhatIsSeen) {
    draw_after("a.weight = 1");
    EXPECT_EQ(pick(-.25f, .75f), "face");
    EXPECT_EQ(pick(-.75f, .75f), "");
    EXPECT_EQ(pick(-.75f, -.75f), "still");
    EXPECT_EQ(pick(-.25f, -.75f), "");
    EXPECT_FLOAT_EQ(face()->object->bounds.max.x, 0);
    EXPECT_FLOAT_EQ(SceneGetObject(*scene, "still")->bounds.max.x, -.5f);
    EXPECT_EQ(run("result = square.geometry:Raycast(0, Mat4:Identity(), Vec3:Set(.5,0,1), Vec3:Set(.5,0,-1), "
                  "false).hit"),
              "false");
}

// Whoever draws first after a change must not hide it from the others.
TEST_F(MorphTest, EveryoneFollowsTheMesh) {
    run("a.weight = 1 twin = shape('twin', .75, -.75, green)");
    EXPECT_EQ(draw(), ".r../..../..../g..g");
    EXPECT_EQ(draw_after("square.geometry.element_array = {0,0,0, 0,0,0}"), "..../..../..../....");
    EXPECT_EQ(draw_after("square.geometry.element_array = {0,1,2, 0,2,3}"), ".r../..../..../g..g");
    run("places = square.geometry.vertex_array "
        "for _, vertex in ipairs(places) do local p = vertex.position"
        " vertex.position = Vec3:Set(p.x, p.y + .5, 0) end");
    EXPECT_EQ(draw_after("square.geometry:BuildVertexData()"), ".r../..../g..g/....");
    // A locked mesh is drawn from what OpenGL has.
    EXPECT_EQ(
        draw_after("square.geometry:Lock() square.geometry.element_array = {0,0,0, 0,0,0} a.weight = 2"),
        ".r../..../g..g/....");
    EXPECT_EQ(draw_after("square.geometry:Unlock()"), "..../..../..../....");
}

TEST_F(MorphTest, LevelsHaveMaterialsOfTheirOwn) {
    Geometry *geometry = &LibGetMesh("square")->geometry;
    GeometryLOD *lod = &geometry->lods.emplace_back();
    lod->primitives = {{GL_TRIANGLES, 6, 0}};
    lod->half_size = {1, 1, 1};
    geometry_set_elements(lod, std::vector<uint32_t>{0, 1, 2, 0, 2, 3});
    EXPECT_EQ(draw_after("a.weight = 1 msh:SetMaterial(1, 1, 0, green)"), ".r../..../..../g...");
    geometry->lod_details = 1;
    EXPECT_EQ(draw(), ".g../..../..../g...");
    EXPECT_EQ(pick(-.25f, .75f), "face");
    EXPECT_EQ(draw_after("square.geometry:RemoveLOD(1)"), ".r../..../..../g...");
}

TEST_F(MorphTest, LooksTheSameOnceItIsLoadedAgain) {
    const std::string picture = draw_after("a.weight, b.weight = 1, 2 "
                                           "b.options = 0 b.options = MorphTarget.MorphOptions.fColor0 "
                                           "a.name = 'smi\\\"le@9'");
    EXPECT_EQ(picture, ".r../..../..../g...");
    const std::string text = WrittenText(DynamicMeshWriteLua, face());
    EXPECT_THAT(text, HasSubstr("mtr.options=0\nmtr.options=64\nmtr.weight=2.000000\n"));
    for (auto [name, type] :
         {std::pair("level", AssetType::kScene), std::pair("square", AssetType::kMesh),
          std::pair("right", AssetType::kMesh), std::pair("down", AssetType::kMesh),
          std::pair("red", AssetType::kMaterial), std::pair("green", AssetType::kMaterial),
          std::pair("red", AssetType::kShader), std::pair("green", AssetType::kShader)}) {
        EXPECT_TRUE(AssetSave(LibFindAsset(name, type))) << name;
    }
    load();
    EXPECT_EQ(draw(), picture);
    EXPECT_EQ(WrittenText(DynamicMeshWriteLua, face()), text);

    // A copy has targets of its own.
    run("msh = scn:GetObject('face').data.dynamicmesh copy = msh.object:Duplicate(7806) "
        "copy.location = Vec3:Set(.25, .75, 0) copy.data.dynamicmesh:GetMorphTargetAt(0).weight = 0");
    EXPECT_EQ(draw(), ".rr./..../..../g...");
    EXPECT_EQ(run("result = copy.data.dynamicmesh:GetMorphTargetAt(0).name"), "smi\"le@9");

    // A mesh that was exported anew without the others.
    run("moved = nil local geo = Mesh.New('right').geometry geo:AllocVertexArray(3,false,false,false,0,false,0) "
        "geo:UpdateVertexConfig() geo:BuildVertexData()");
    EXPECT_TRUE(AssetSave(LibFindAsset("right", AssetType::kMesh)));
    load();
    EXPECT_EQ(draw(), "r.../..../..../g...");
    EXPECT_THAT(log(), HasSubstr("isn't shown: its mesh doesn't have as many vertices"));
    EXPECT_EQ(WrittenText(DynamicMeshWriteLua, face()), text);
}

TEST_F(MorphTest, ConvertedObjectsKeepMeshAndMaterials) {
    EXPECT_EQ(draw_after("a.weight = 1 face:Convert(Object.ObjectType.kStaticMesh)"), "r.../..../..../g...");
    EXPECT_EQ(run("result = tostring(a.mesh)"), "nil");
    EXPECT_EQ(draw_after("face:Convert(Object.ObjectType.kDynamicMesh) msh = face.data.dynamicmesh "
                         "target('a', right).weight = 1"),
              ".r../..../..../g...");
    EXPECT_EQ(run("result = msh.revision"), "1");
}

TEST_F(MorphTest, TargetsAreFoundByUidOrName) {
    const std::pair<const char *, const char *> cases[] = {
        {"msh:RemoveMorphTargetAt(-1) and msh:RemoveMorphTargetAt(-1)", "true"},
        {"msh:RemoveMorphTargetAt(0)", "false"},
        {"msh:GetMorphTargetAt(0)", "nil"},
        {"msh:AddMorphTarget('wave@7').name..msh:AddMorphTarget('blink').name..msh.morphtarget_count",
         "waveblink2"},
        {"msh:GetMorphTarget('7').name..msh:GetMorphTarget('blink').name", "waveblink"},
        {"msh:GetMorphTarget('8') or msh:GetMorphTarget(nil)", "nil"},
        {"msh:GetMorphTargetAt(65536).name", "wave"},
        {"msh:GetMorphTargetIndex(msh:GetMorphTarget('blink'))", "1"},
        {"msh:GetMorphTargetIndex(nil)", "-1"},
        {"msh:AddMorphTarget(nil).name", ""},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result = ") + code), result) << code;
    EXPECT_EQ(run("mtr = msh:GetMorphTargetAt(2) mtr.name = 'blink' result = mtr.name"), "blink0");
}

TEST_F(MorphTest, OnlyMeshesWithTheSameVerticesFit) {
    const std::pair<const char *, const char *> cases[] = {
        {"a:SetMesh(square)", "-3"},
        {"a:SetMesh(moved('long', 0, 0, 5))", "-4"},
        {"Lib:GetMesh('long'):HaveCache()", "false"},
        {"a.mesh.asset.name", "right"},
        {"a:SetMesh(nil)", "0"},
        {"scn:AddDynamicMesh('empty'):AddMorphTarget('x'):SetMesh(right)", "-2"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result = ") + code), result) << code;
    // Afterwards they may still change.
    EXPECT_EQ(draw_after("b.weight = 1"), "..../r.../..../g...");
    EXPECT_EQ(draw_after("down.geometry:Cleanup()"), "r.../..../..../g...");
    EXPECT_EQ(draw_after("square.geometry:Cleanup()"), "..../..../..../....");
    EXPECT_EQ(run("msh:SetMesh(nil) result = msh.revision..' '..msh.morphtarget_count"), "2 0");
    EXPECT_EQ(LibGetMesh("square")->asset->links, 1u);
}

// The sums by hand, for vertices with everything that can be mixed.
TEST_F(MorphTest, MixesWhatTheOptionsSay) {
    const struct {
        uint32_t options;
        float weight;
        vec3 normal;
        vec2 texcoord;
        vec4 tangent, color;
    } cases[] = {
        {fPosition, 0.5f, {0.7071f, 0, 0.7071f}, {0, 0}, {1, 0, 0, 1}, {0, 0, 0, 1}},
        {fPosition | fTexCoord1, 1, {1, 0, 0}, {0, 0}, {1, 0, 0, 1}, {0, 0, 0, 1}},
        {fPosition | fTexCoord0,
         0.5f,
         {0.7071f, 0, 0.7071f},
         {2, 1},
         {0.7071f, 0.7071f, 0, -1},
         {0, 0, 0, 1}},
        {fPosition | fColor0, 0.25f, {0.3162f, 0, 0.9486f}, {0, 0}, {1, 0, 0, 1}, {0.25f, 0, 0, 1}},
        {fTexCoord0 | fColor0, 1, {0, 0, 1}, {0, 0}, {1, 0, 0, 1}, {0, 0, 0, 1}},
    };
    Vertex from, to;
    from.normal = {0, 0, 1};
    from.layers[0].tangent = {1, 0, 0, 1};
    from.colors[0] = {0, 0, 0, 1};
    to.position = {8, 0, 0};
    to.normal = {1, 0, 0};
    to.layers[0] = {{4, 2}, {0, 1, 0, -1}, {}};
    to.colors[0] = {1, 0, 0, 1};
    Mesh *meshes[] = {LibGetMesh("square"), LibGetMesh("right")};
    for (Mesh *mesh : meshes) {
        Geometry *geometry = &mesh->geometry;
        // The layouts may differ.
        GeometryAllocVertexArray(geometry, 4, mesh == meshes[0], false, true, 1, true, 1);
        std::ranges::fill(geometry->vertices, mesh == meshes[0] ? from : to);
        GeometryUpdateVertexConfig(geometry);
        GeometryBuildVertexData(geometry);
    }
    auto *target = global<MorphTarget>("a");
    for (const auto &test : cases) {
        target->options = test.options;
        target->weight = test.weight;
        GeometryRestoreVertexArray(&meshes[0]->geometry, DynamicMeshDeform(face()));
        const Vertex mixed = meshes[0]->geometry.vertices[3];
        EXPECT_EQ(mixed.position.x, test.options & fPosition ? 8 * test.weight : 0);
        EXPECT_LT(VecDistance(mixed.normal, test.normal), 0.003f) << test.options;
        EXPECT_EQ(mixed.layers[0].texcoord, test.texcoord) << test.options;
        EXPECT_LT(VecDistance(mixed.layers[0].tangent, test.tangent), 0.003f) << test.options;
        EXPECT_EQ(mixed.colors[0], test.color) << test.options;
    }
}

// Whoever simulates the mesh says where its points are and knows the bounds. Normals are the world's then.
TEST_F(MorphTest, PointsMayBeDraped) {
    run(R"(
        local shader = shader('normals', 'varying vec3 n; void main() { gl_FragColor = vec4(n, 1); }',
            'uniform mat3 gfx_NormalMatrix; uniform mat4 gfx_ModelViewProjectionMatrix; varying vec3 n;' ..
            'attribute vec3 POSITION; void main() { n = gfx_NormalMatrix * vec3(0, 1, 0);' ..
            'gl_Position = gfx_ModelViewProjectionMatrix * vec4(POSITION, 1); }')
        msh:SetMaterial(0, 1, 0, material('normals', shader))
        face.rotation = Vec4:Set(0, 0, -90, 0))");
    EXPECT_EQ(draw(), "r.../..../..../g...");
    DynamicMesh *mesh = face();
    for (vec3 point : SideDataItems<vec3>(GeometryBuildConvexHull(&mesh->mesh->geometry)->points))
        mesh->draped.push_back({point + vec3{0, 0.5f, 0}, {}});
    mesh->is_draped_anew = true;
    EXPECT_EQ(draw(), ".g../..../..../g...");
    ObjectSetWorldBox(mesh->object, {-1, -1, -1}, {1, 1, 1});
    EXPECT_EQ(pick(-0.25f, 0.75f), "face");
    mesh->draped.pop_back(); // of another mesh
    mesh->is_draped_anew = true;
    EXPECT_EQ(draw(), "r.../..../..../g...");
}
