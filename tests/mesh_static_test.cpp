#include "objs/mesh/tuvo_staticmesh.h"
#include "objs/object/tuvo_objectshape.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "tests/mesh_fixture.h"
#include "tests/written.h"

using testing::HasSubstr;

// An object with a static mesh, which scripts know as "msh", two meshes with one and two primitives, and
// materials.
struct StaticMeshTest : MeshTest {
    StaticMeshTest() {
        write("one@11.mtl", "Material.New('one')");
        write("two@12.mtl", "Material.New('two')");
        for (const char *name : {"one@11", "two@12"}) LibAddAsset(name, AssetType::kMaterial);
        run(R"(
            build('small@1', {0,0,0, 2,0,0, 0,2,0}, {0,1,2})
            build('large@2', {0,0,0, 4,0,0, 0,4,0}, {0,1,2})
            small, large = Lib:GetMesh(1), Lib:GetMesh(2)
            large.geometry:Cleanup()
            large.geometry:AllocPrimitives(2, 3)
            one, two = Lib:GetMaterial(11), Lib:GetMaterial(12))");
        object.renderlayer_mask = 3;
        shown = StaticMeshNew(&object);
        ScriptPush(lvm->state, shown);
        lua_setglobal(lvm->state, "msh");
    }
    ~StaticMeshTest() override { StaticMeshFree(shown); }

    std::string text() const { return WrittenText(StaticMeshWriteLua, shown); }
    static uint32_t links(const char *uid) { return LibFindAsset(uid, AssetType())->links; }

    Object object;
    StaticMesh *shown;
};

TEST_F(StaticMeshTest, TheDistanceChoosesTheLevel) {
    EXPECT_EQ(StaticMeshGetLOD(*shown, 100), -1);
    run("for _ = 1, 4 do msh:AddLOD() end");
    const struct {
        int32_t method;
        std::vector<float> distances; // of the levels
        float clip_end;
        std::vector<std::pair<float, int>> expected; // by the object's distance
    } cases[] = {
        {kClipEndRatio, {0, 0, 0, 0}, 100, {{0, 0}, {24, 0}, {-30, 1}, {30, 1}, {100, 3}, {1e9f, 3}}},
        {kClipEndRatio, {0, 0, 0, 0}, 0, {{0, 3}}},
        {kCustomRatio, {0.1f, 0.5f, 1, 2}, 200, {{20, 0}, {50, 1}, {1000, 3}}},
        {kCustomDistance, {10, 20, 30, 40}, 1, {{10, 0}, {15, 1}, {35, 3}}},
        {kCustomDistance, {10, 5, 20, 30}, 1, {{3, 1}}}, // the first doesn't reach less far than the next
        {kCustomDistance, {0, 0, 0, 0}, 1, {{3, 3}}},
        {7, {10, 20, 30, 40}, 100, {{1, 3}}},
    };
    for (const auto &test : cases) {
        shown->lod_method = test.method;
        for (size_t i = 0; i < 4; ++i) shown->lods[i].distance = test.distances[i];
        for (auto [distance, lod] : test.expected) {
            object.bounds.distance = distance;
            EXPECT_EQ(StaticMeshGetLOD(*shown, test.clip_end), lod) << test.method << ' ' << distance;
        }
    }
}

TEST_F(StaticMeshTest, MaterialsBelongToALevelAndALayer) {
    const std::pair<const char *, const char *> cases[] = {
        {"msh:SetMaterial(0, 1, 0, one)", "false"}, // no level
        {"msh:AddLOD() + msh:AddLOD()", "1"},
        {"msh:SetMaterial(0, 1, 0, one)", "false"}, // no mesh
        {"msh:SetMesh(0, small) and msh:SetMesh(1, large) and not msh:SetMesh(2, small)", "true"},
        {"msh:SetMaterial(0, 1, 1, one)", "false"}, // no such primitive
        {"msh:SetMaterial(0, 1, 0, one) and msh:SetMaterial(0, 1, 0, two)", "true"},
        {"msh:SetMaterial(1, 1, 1, one) and msh:SetMaterial(1, 4, 1, one)", "true"},
        {"msh:GetMaterial(0, 1, 0).asset.name", "two"},
        {"msh:GetMaterial(0, 2, 0)", "nil"},
        {"msh:GetMaterial(1, 1, 0)", "nil"},
        {"msh:GetMaterial(1, 1, 9)", "nil"},
        {"msh:CopyMaterials(1, 1) or msh:CopyMaterials(9, 1)", "false"},
        {"msh:CopyMaterials(1, 2) and msh:GetMaterial(1, 2, 1).asset.name", "one"}, // the last level with any
        {"msh:GetMaterial(0, 2, 0)", "nil"},
        {"msh:SetBase(1) and msh.lod_base", "1"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result = ") + code), result) << code;
    EXPECT_EQ(links("11"), 3u);
    EXPECT_EQ(links("12"), 1u);
    EXPECT_EQ(links("1"), 1u);
    EXPECT_EQ(text(),
              "msh:AddLOD()\n"
              "msh:SetDistance(0,0.000000)\n"
              "msh:SetMesh(0,Lib:GetMesh(1))\n"
              "msh:SetMaterial(0,1,0,Lib:GetMaterial(12))\n"
              "msh:AddLOD()\n"
              "msh:SetDistance(1,0.000000)\n"
              "msh:SetMesh(1,Lib:GetMesh(2))\n"
              "msh:SetMaterial(1,1,1,Lib:GetMaterial(11))\n"
              "msh:SetMaterial(1,4,1,Lib:GetMaterial(11))\n" // though layer 4 doesn't draw the object yet
              "msh:SetMaterial(1,2,1,Lib:GetMaterial(11))\n"
              "msh:SetBase(1)\n"
              "msh.lod_method=0\n");

    std::string before = text();
    run("msh:RemoveLOD(-1)");
    EXPECT_EQ(links("11") + links("12") + links("1") + links("2"), 0u);
    EXPECT_EQ(text(), "msh.lod_method=0\n");
    run(before);
    EXPECT_EQ(text(), before);
    run("msh:SwapLODs(0, 1)");
    EXPECT_THAT(text(), HasSubstr("msh:SetMaterial(1,1,0,Lib:GetMaterial(12))"));
    run("msh:RemoveLOD(0)");
    EXPECT_THAT(text(), HasSubstr("msh:SetMaterial(0,1,0,Lib:GetMaterial(12))"));
    run("msh:SetMesh(0, large)"); // its primitives are others
    EXPECT_EQ(links("12"), 0u);
}

// A slot is as long as the mesh was when it was made.
TEST_F(StaticMeshTest, ShortSlotsGrow) {
    run("msh:AddLOD() msh:SetMesh(0, small) msh:SetMaterial(0, 1, 0, one) "
        "Geometry.SetPrimitiveData(small.geometry, 3, 1)");
    EXPECT_EQ(MaterialSlotGet(*StaticMeshGetMaterial(*shown, 0, 1), 2), nullptr);
    EXPECT_EQ(run("result = msh:SetMaterial(0, 1, 2, two) and msh:GetMaterial(0, 1, 2).asset.name"), "two");
}

TEST_F(StaticMeshTest, TheBaseStaysALevel) {
    const struct {
        int base, removed, left;
    } cases[] = {{2, 2, 0}, {1, 1, 1}, {2, 0, 1}, {0, 1, 0}, {1, 0, 1}};
    for (auto [base, removed, left] : cases) {
        run("msh:RemoveLOD(-1) for _ = 1, 3 do msh:AddLOD() end msh:SetBase(" + std::to_string(base) +
            ") msh:RemoveLOD(" + std::to_string(removed) + ")");
        EXPECT_EQ(shown->lod_base, left) << base << ' ' << removed;
    }
    run("for _ = 1, 300 do last = msh:AddLOD() end");
    EXPECT_EQ(run("result = last..' '..msh.lod_count"), "-1 255");
}

TEST_F(StaticMeshTest, TheBaseLevelStandsForTheObject) {
    object.kind = &ObjectGetKind(ObjectType::kStaticMesh);
    object.data = {ObjectType::kStaticMesh, 0, shown};
    object.flags |= kObjectKeepData;
    ScriptPush(lvm->state, &object);
    lua_setglobal(lvm->state, "obj");
    EXPECT_EQ(ObjectGetGeometry(&object), nullptr);
    run("msh = obj.data.staticmesh msh:AddLOD() msh:AddLOD() msh:SetMesh(1, small) msh:SetBase(1) "
        "msh:SetMaterial(1, 2, 0, one)");
    EXPECT_EQ(ObjectGetGeometry(&object), &mesh("1")->geometry);
    EXPECT_TRUE(mesh("1")->geometry.flags & fKeepData);
    object.model_matrix = mat4_translate(mat4_identity(), 0, 0, 5);
    ObjectUpdateBounds(&object);
    EXPECT_EQ(object.bounds.center, (vec3{1, 1, 5}));

    // An object that becomes a static mesh shows what it showed before, on one level.
    StaticMesh *converted = StaticMeshNew(&object);
    object.kind->set_shape(converted, object.kind->get_shape(shown));
    StaticMeshFree(std::exchange(shown, converted));
    EXPECT_EQ(text(), "msh:AddLOD()\n"
                      "msh:SetDistance(0,0.000000)\n"
                      "msh:SetMesh(0,Lib:GetMesh(1))\n"
                      "msh:SetMaterial(0,2,0,Lib:GetMaterial(11))\n"
                      "msh:SetBase(0)\n"
                      "msh.lod_method=0\n");
}
