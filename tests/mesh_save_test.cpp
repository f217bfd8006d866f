/*
 * Checks that a mesh which is saved and loaded again is the same, apart from what was meant to
 * change. The settings go into the asset's text and the bulk data into side files next to it, such
 * as shapes/7.vertex, which are scripts that run when their part is needed. The usual round is to
 * save, unload and ask for the mesh again; pointers from before the unloading are stale by then.
 * The helpers places and last_elements fetch the data themselves and boil them down to a short
 * string, so that two states can be compared.
 */
#include "tests/mesh_fixture.h"
#include "tests/written.h"

#include "objs/mesh/tuvo_convexhull.h"
#include "objs/mesh/tuvo_geometrydata.h"

using testing::HasSubstr;

struct MeshSaveTest : MeshTest {
    MeshSaveTest() { run("geo = build('shapes/tri@7', {0,0,0, 2,0,0, 0,2,0}, {0,1,2})"); }

    static std::string save(const char *key) {
        return AssetSave(mesh(key)->asset) ? read(AssetFileName(*mesh(key)->asset)) : "not saved";
    }
    // The inline text of a geometry's bulk data.
    static std::string text_of(Geometry *geometry) { return WrittenText(GeometryWriteLua, geometry); }
    static std::string places(const char *key) {
        Geometry *geometry = &mesh(key)->geometry;
        std::string text;
        // The packed data may lie in the side file alone and have to be fetched first. Each place
        // then gives the whole part of its x, so three vertices moved to x = 9 read 999.
        if (!SideDataNeed(&geometry->packed, geometry->asset, "vertex")) return "none";
        for (uint32_t i = 0; i < GeometryGetVertexCount(*geometry); ++i)
            text += std::to_string(int(geometry_packed_position(*geometry, i).x));
        return text;
    }
};

TEST_F(MeshSaveTest, WritesTheSettingsAsText) {
    // 21 is 1 + 4 + 16, of which only the 1 reaches the text.
    run("geo.flags = 21 geo.lod_details = 0.5");
    EXPECT_EQ(save("7"), R"(local msh=Mesh.New("shapes/tri")
local geo=msh.geometry
local cfg=geo.vertexconfig
cfg.weights=false
cfg.point_sizes=false
cfg.normals=true
cfg.uv_layer=1
cfg.tangents=0
cfg.color_layer=0
geo:UpdateVertexConfig()
Geometry.SetPrimitiveData(geo,1,1)
geo:RenamePrimitive(0,"all")
geo.flags=1
geo.lod_details=0.500000
geo.lod_outline=0.000000
local bnd=geo.localbounds
bnd.min=Vec3:Set(0.000000,0.000000,0.000000)
bnd.max=Vec3:Set(2.000000,2.000000,0.000000)
bnd.size=Vec3:Set(1.000000,1.000000,0.000000)
bnd.center=Vec3:Set(1.000000,1.000000,0.000000)
bnd.radius=1.000000
)");
    EXPECT_EQ(mesh("7")->geometry.flags & fKeepData, 0u);
    EXPECT_TRUE(UtilsIsFile("shapes/7.vertex") && UtilsIsFile("shapes/7.element"));
    EXPECT_FALSE(UtilsIsFile("shapes/7.weight") || UtilsIsFile("shapes/7.convexhull"));
}

TEST_F(MeshSaveTest, WritesBulkDataAsEscapedBytes) {
    Geometry geometry;
    SideDataResize(&geometry.weights, 8);
    // The expected bytes are joint 1 as a little-endian integer and then the float 1, which is
    // 0x3F800000 and so ends in 128 and 63.
    SideDataItems<Weight>(geometry.weights)[0] = {.joint_index = 1, .influence = 1};
    GeometryAllocPrimitives(&geometry, 1, 1);
    EXPECT_THAT(text_of(&geometry),
                HasSubstr("Geometry.SetWeightData(geo,\"\\001\\000\\000\\000\\000\\000\\128\\063\",8)\n"
                          "Geometry.SetElementData(geo,0,\"\\000\\000"));
    EXPECT_THAT(text_of(&geometry), HasSubstr("\\000\",44)\n"));
}

TEST_F(MeshSaveTest, ComesBackAsItWas) {
    run("geo:BuildTriangleEdges() geo.vertexconfig.weights = true");
    Geometry *saved = &mesh("7")->geometry;
    saved->asset = {}; // so that its text holds everything
    std::string text = text_of(saved);
    saved->asset = mesh("7")->asset;
    save("7");
    unload("7");
    Geometry *loaded = &mesh("7")->geometry;
    for (const char *part : {"vertex", "element", "convexhull", "trianglemesh", "triangleedges"})
        SideDataLoad(mesh("7")->asset, part);
    // The parts are found by way of the asset, so clearing it has to wait until they are loaded.
    loaded->asset = {};
    EXPECT_EQ(text_of(loaded), text);
}

TEST_F(MeshSaveTest, ADeformationIsNotSaved) {
    Mesh *deformed = mesh("7");
    MeshBuildCache(deformed);
    GeometryBuildConvexHull(&deformed->geometry);
    // MeshBuildCache has set the original places aside, so these writes and the hull that follows
    // them are a deformation. The save still writes the originals, and MeshRestore brings them
    // back into memory.
    for (uint32_t i = 0; i < 3; ++i) geometry_packed_position(deformed->geometry, i).x = 9;
    GeometryUpdateConvexHull(&deformed->geometry, true);
    EXPECT_EQ(places("7"), "999");
    save("7");
    MeshRestore(deformed);
    std::string original = places("7");
    unload("7");
    EXPECT_EQ(places("7"), original);
    EXPECT_NE(original, "999");
    for (vec3 point : SideDataItems<vec3>(GeometryBuildConvexHull(&mesh("7")->geometry)->points))
        EXPECT_LE(point.x, 2);
}

TEST_F(MeshSaveTest, AnEditIsSavedWithWhatFollowsFromIt) {
    run("geo:BuildConvexHull()");
    save("7");
    unload("7");
    MeshBuildCache(mesh("7")); // an edit counts even while something deforms the mesh
    run("Lib:GetMesh(7).geometry:TransformPivot(Mat4:Translate(Mat4:Identity(), 5, 0, 0), false)");
    std::string edited = places("7");
    EXPECT_THAT(edited, HasSubstr("7"));
    // The copy is made before the edit is saved, so it has to come from the mesh in memory, not
    // from the old files. Both must reach x = 7, the triangle's 2 plus 5, also in the hull, which
    // was stored before the edit.
    std::string copy = std::to_string(AssetDuplicate(mesh("7")->asset));
    save("7");
    unload("7");
    for (const char *key : {"7", copy.c_str()}) {
        EXPECT_EQ(places(key), edited);
        float highest = 0;
        for (vec3 point : SideDataItems<vec3>(GeometryBuildConvexHull(&mesh(key)->geometry)->points))
            highest = std::max(highest, point.x);
        EXPECT_EQ(highest, 7);
    }
}

// The vertices lie in the side file all the while.
TEST_F(MeshSaveTest, StoredVerticesFollowANewLayout) {
    save("7");
    std::string original = places("7");
    unload("7");
    run("geo = Lib:GetMesh(7).geometry geo.vertexconfig.color_layer = 1 geo:UpdateVertexConfig()");
    // Saving has to read the stored vertices by their old layout of 32 bytes and pack them again
    // with 16 more for the colour. Taking them as they are would misplace each vertex after the
    // first.
    save("7");
    unload("7");
    EXPECT_EQ(mesh("7")->geometry.vertexconfig.switches.color_layer, 1);
    EXPECT_EQ(places("7"), original);
}

TEST_F(MeshSaveTest, ADuplicateHasAllDataAndLeavesTheOriginalUnsaved) {
    write("shapes/7.weight", "Geometry.SetWeightData(Lib:GetMesh(7).geometry,'weights!',8)");
    std::string original = places("7");
    std::string copy = std::to_string(AssetDuplicate(mesh("7")->asset));
    ASSERT_NE(copy, "0");
    EXPECT_EQ(places(copy.c_str()), original);
    EXPECT_TRUE(UtilsIsFile(("shapes/" + copy + ".weight").c_str()));
    EXPECT_FALSE(UtilsIsFile("shapes/7.vertex"));
    EXPECT_TRUE(mesh("7")->geometry.packed.changed);
    save("7");
    EXPECT_TRUE(UtilsIsFile("shapes/7.vertex"));
    // The engine writes bulk data in double quotes, so the single ones show that this file was
    // left as it was.
    EXPECT_THAT(read("shapes/7.weight"), HasSubstr("'weights!'"));
}

// Level 1 is the triangle 0 0 1, level 2 the triangle 0 0 2.
static void add_levels(Geometry *geometry) {
    for (uint32_t last : {1u, 2u}) {
        GeometryLOD *lod = &geometry->lods.emplace_back();
        lod->primitives = {{4, 3, 0}};
        geometry_set_elements(lod, std::vector<uint32_t>{0, 0, last});
    }
}

static std::string last_elements(const char *key) {
    Geometry *geometry = &LibGetMesh(key)->geometry;
    std::string text;
    for (GeometryLOD &lod : geometry->lods) {
        SideDataNeed(&lod.elements, geometry->asset, "element");
        // Levels 1 and 2 from add_levels end in different elements, so the string has one digit
        // per level and shows which of them are there.
        text += std::to_string(SideDataItems<uint32_t>(lod.elements).back());
    }
    return text;
}

TEST_F(MeshSaveTest, ARemovedLevelStaysAway) {
    add_levels(&mesh("7")->geometry);
    std::string before = last_elements("7");
    save("7");
    unload("7");
    EXPECT_EQ(last_elements("7"), before);
    unload("7");
    // The mesh was just unloaded, so the level is removed while the side file still holds three;
    // the elements that are loaded later must go to the right levels. Level 2 takes the place of
    // level 1, and level 0 can't be removed.
    EXPECT_EQ(run("local geo = Lib:GetMesh(7).geometry result = geo:RemoveLOD(1) and not geo:RemoveLOD(0)"),
              "true");
    std::string after = {before[0], before[2]};
    EXPECT_EQ(last_elements("7"), after);
    save("7");
    unload("7");
    EXPECT_EQ(last_elements("7"), after);
    EXPECT_EQ(run("result = Lib:GetMesh(7).geometry:ClearLODs(1)"), "true");
    EXPECT_EQ(last_elements("7"), after.substr(0, 1));
}

TEST_F(MeshSaveTest, DataThatDoesNotFitIsRefused) {
    save("7");
    // A vertex is 32 bytes here, so 33 are no whole number, and 64 are two where the elements name
    // three. In an element block the primitive's count starts at byte 32 and the elements at byte
    // 40: the 4 asks for more than the one element that follows, and the 3 names a fourth vertex.
    const struct {
        const char *part, *code, *reason;
    } cases[] = {
        {"vertex", "SetVertexData(geo,'short',96)", "shorter than its text says"},
        {"vertex", "SetVertexData(geo,('x'):rep(33),33)", "whole vertices"},
        {"vertex", "SetVertexData(geo,('x'):rep(64),64)", "the elements name vertices"},
        {"element", "SetElementData(geo,0,('\\0'):rep(30),30)", "doesn't match the geometry's primitives"},
        {"element", "SetElementData(geo,0,('\\0'):rep(32)..'\\4'..('\\0'):rep(11),44)",
         "beyond the elements"},
        {"element", "SetElementData(geo,0,('\\0'):rep(40)..'\\3\\0\\0\\0',44)", "a vertex that there isn't"},
        {"weight", "SetWeightData(geo,'seven..',7)", "whole weights"},
        {"convexhull", "SetConvexHullData(geo,('x'):rep(12),12,'\\0\\0\\0\\0\\2\\0\\0\\0','\\0\\0\\0\\0',4)",
         "beyond the list"},
        {"convexhull", "SetConvexHullData(geo,('x'):rep(12),12,'\\0\\0\\0\\0\\1\\0\\0\\0','\\9\\0\\0\\0',4)",
         "a vertex that there isn't"},
        {"trianglemesh", "SetTriangleMeshData(geo,('\\0'):rep(12),12,'\\0\\0',2)",
         "a point that there isn't"},
        {"triangleedges", "SetTriangleEdgesData(geo,('\\0'):rep(9),9)", "whole edges"},
    };
    for (const auto &damage : cases) {
        unload("7");
        GeometryRestoreVertexArray(&mesh("7")->geometry, false);
        std::string file = std::string("shapes/7.") + damage.part;
        std::string before = places("7") + last_elements("7");
        run(std::string("geo = Lib:GetMesh(7).geometry Geometry.") + damage.code);
        EXPECT_THAT(log(), HasSubstr('"' + file + "\" is refused: ")) << damage.code;
        EXPECT_THAT(log(), HasSubstr(damage.reason)) << damage.code;
        EXPECT_EQ(places("7") + last_elements("7"), before);
        // Otherwise a message from one row could satisfy the next.
        StreamClear(&log_stream);
    }
    EXPECT_THAT(run("result = raises(function() Geometry.SetWeightData(nil,'',0) end)"), HasSubstr("nil"));
}

// Either file may be the one that is damaged, and the one that comes second is the one that is refused.
TEST_F(MeshSaveTest, DamagedFilesLeaveNothingToRead) {
    save("7");
    // After 28 bytes comes the primitive with type 4, count 3 and offset 0, then three elements of
    // 9: 28 + 12 + 12 = 52. The sizes are right, but the mesh has three vertices, so the 9 gets
    // the block refused.
    write("shapes/7.element",
          "Geometry.SetElementData(Lib:GetMesh(7).geometry,0,('\\0'):rep(28)..'\\4\\0\\0\\0"
          "\\3\\0\\0\\0\\0\\0\\0\\0'..('\\9\\0\\0\\0'):rep(3),52)");
    unload("7");
    EXPECT_EQ(run(R"(
        geo = Lib:GetMesh(7).geometry
        local ray = geo:Raycast(0, Mat4:Identity(), Vec3:Set(0.5,0.5,1), Vec3:Set(0.5,0.5,-1), false)
        geo:BuildTriangleEdges()
        result = tostring(ray.hit)..tostring(geo:CalculateNormals(false))..geo:GetElementAt(0))"),
              "falsefalse-1");
    EXPECT_THAT(log(),
                HasSubstr("\"shapes/7.element\" is refused: an element names a vertex that there isn't. "
                          "Export the mesh again."));
    run("geo:ApplyTransform(Mat4:Identity())");
}

TEST_F(MeshSaveTest, TheBlocksOfAHullComeTogether) {
    save("7");
    // The first call passes a lone index without points or ranges. The sum expected below is
    // exactly the 12, 8 and 8 bytes of the second, so nothing of the first remains beside them.
    write("shapes/7.convexhull",
          "local geo=Lib:GetMesh(7).geometry "
          "Geometry.SetConvexHullData(geo,'',0,'','\\0\\0\\0\\0',4) "
          "Geometry.SetConvexHullData(geo,('\\0'):rep(12),12,'\\0\\0\\0\\0\\2\\0\\0\\0',"
          "'\\1\\0\\0\\0\\0\\0\\0\\0',8)");
    unload("7");
    run("geo=Lib:GetMesh(7).geometry geo:BuildConvexHull() geo:UpdateConvexHull()");
    const ConvexHullData &hull = mesh("7")->geometry.convex_hull;
    EXPECT_EQ(hull.points.size + hull.ranges.size + hull.indices.size, 12 + 8 + 8u) << log();
}

TEST_F(MeshSaveTest, AMeshThatIsMadeAnewTakesNothingFromItsOldFiles) {
    save("7");
    write("shapes/7.weight", "Geometry.SetWeightData(Lib:GetMesh(7).geometry,('\\0'):rep(8),8)");
    unload("7");
    // The files of the saved mesh still lie under this name and number. The four new vertices
    // differ in y or z, so they don't merge, and all have x = 5: any other digit in places would
    // come from the old file.
    run("build('shapes/tri@7', {5,0,0, 5,1,0, 5,0,1, 5,1,1}, {0,1,2,3,2,1})");
    EXPECT_THAT(log(), testing::Not(HasSubstr("refused")));
    EXPECT_FALSE(mesh("7")->geometry.weights.data);
    save("7");
    unload("7");
    EXPECT_EQ(places("7"), "5555");
}
