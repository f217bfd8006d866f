// Meshes in a real window: a mesh covers pixels, and how many tells which of its levels was drawn.
#include "tests/gfx.h"
#include "tests/mesh_fixture.h"

#include "objs/mesh/tuvo_surface.h"

using testing::HasSubstr;

// The window is the first base, so it is constructed before the project is opened and destroyed
// after it. The constructor below needs both.
struct MeshDrawTest : GfxWindow, MeshTest {
    MeshDrawTest() {
        GfxUseProgram(MakeProgram());
        GfxClearColor({0, 0, 0, 1});
        glVertexAttrib3f(1, 1, 1, 1); // the colour, which these meshes don't have
        // A square over the whole window, whose second half is a triangle of its own.
        run("geo = build('square@7', {-1,-1,0, 1,-1,0, 1,1,0, -1,1,0}, {0,1,2, 0,2,3})");
    }

    // Quarters of the window that the level covers.
    static int draw(const char *key, uint8_t lod = 0) {
        Mesh *drawn = mesh(key);
        GfxClear(1);
        MeshSetLOD(drawn, lod, true, true, true);
        for (size_t i = 0; i < drawn->geometry.primitive_names.size(); ++i)
            GeometryDrawPrimitive(drawn->geometry.lods[lod], i);
        size_t lit = 0;
        std::vector<uint8_t> picture = ReadPicture();
        for (size_t i = 0; i < picture.size(); i += 4) lit += picture[i] != 0;
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        // The picture has four bytes per pixel while lit counts pixels, so lit / size is at most a
        // quarter, and times 16 it gives quarters of the window. With 100 pixels of which 50 are
        // lit, 16 * 50 / 400 is 2. Rounding takes up the pixels along a slanted edge.
        return int(std::lround(16.0 * double(lit) / double(picture.size())));
    }

    // The record is freed here, so pointers and references into the mesh from before this call
    // dangle after it. Ask mesh() again, which loads the mesh from its files.
    static void save_and_unload() {
        EXPECT_TRUE(AssetSave(mesh("7")->asset));
        unload("7");
    }
};

TEST_F(MeshDrawTest, LooksTheSameOnceItIsLoadedAgain) {
    EXPECT_EQ(draw("7"), 4);
    save_and_unload();
    EXPECT_EQ(draw("7"), 4);
    // What OpenGL has leaves memory, and comes back when the engine needs it.
    const Geometry &geometry = mesh("7")->geometry;
    EXPECT_FALSE(geometry.packed.data || geometry.lods[0].elements.data);
    // The ray passes through 0, 0.5, which lies in the second triangle, above the diagonal. It
    // runs towards -z against a normal of +z, so culling lets it count.
    EXPECT_EQ(run("result = Lib:GetMesh(7).geometry:Raycast(0, Mat4:Identity(), "
                  "Vec3:Set(0,0.5,1), Vec3:Set(0,0.5,-1), true).hit"),
              "true");
    EXPECT_EQ(draw("7"), 4);
}

TEST_F(MeshDrawTest, ShowsWhatScriptsChange) {
    save_and_unload();
    EXPECT_EQ(draw("7"), 4);
    // The second triangle shrinks to a point, which leaves half the window. Halving x below leaves
    // a quarter of it.
    run("geo = Lib:GetMesh(7).geometry geo.element_array = {0,1,2, 0,0,0}");
    EXPECT_EQ(draw("7"), 2);
    run("geo:ApplyTransform(Mat4:Scale(Mat4:Identity(), 0.5, 1, 1))");
    EXPECT_EQ(draw("7"), 1);
    save_and_unload();
    EXPECT_EQ(draw("7"), 1);
}

TEST_F(MeshDrawTest, ARemovedLevelDoesNotComeBack) {
    Geometry *geometry = &mesh("7")->geometry;
    // Level 1 keeps one of the square's triangles and level 2 none, so the three levels cover 4, 2
    // and 0 quarters and can't be mistaken for each other.
    const std::vector<uint32_t> levels[] = {{0, 1, 2, 0, 0, 0}, {0, 0, 0, 0, 0, 0}};
    for (const auto &elements : levels) {
        GeometryLOD *lod = &geometry->lods.emplace_back();
        lod->primitives = {{GL_TRIANGLES, 6, 0}};
        geometry_set_elements(lod, elements);
    }
    save_and_unload();
    for (auto [lod, covered] : {std::pair(0, 4), {1, 2}, {2, 0}}) EXPECT_EQ(draw("7", uint8_t(lod)), covered);
    // Level 2 moves down into the place of level 1, so that place covers 0 from now on; a 2 would
    // be the removed level. The first pass looks at the mesh as it was changed, the second at what
    // was saved.
    run("Lib:GetMesh(7).geometry:RemoveLOD(1)");
    for (int pass : {0, 1}) {
        EXPECT_EQ(draw("7", 0), 4) << pass;
        EXPECT_EQ(draw("7", 1), 0) << pass;
        save_and_unload();
    }
}

// Several objects show one mesh; those that deform it draw from a buffer of their own.
TEST_F(MeshDrawTest, DeformationsStayOutOfTheMeshsOwnBuffer) {
    Mesh *deformed = mesh("7");
    MeshBuildCache(deformed);
    // Only the packed places collapse. If the mesh's own buffer were filled from them, its
    // triangles would be points and nothing would be lit.
    for (uint32_t i = 0; i < 4; ++i) geometry_packed_position(deformed->geometry, i) = {};
    EXPECT_EQ(draw("7"), 4);
}

TEST_F(MeshDrawTest, LevelsAreMadeWhenTheyAreFirstAskedFor) {
    Geometry *geometry = &mesh("7")->geometry;
    geometry->lods.resize(3);
    geometry->flags = 0;
    // With just the last switch on, the call makes the element buffer of level 2 and no vertex
    // array, hence the 0 it returns.
    EXPECT_EQ(MeshSetLOD(mesh("7"), 2, false, false, true), 0u);
    EXPECT_THAT(mesh("7")->element_buffers, testing::ElementsAre(0, 0, testing::Ne(0)));
    EXPECT_TRUE(mesh("7")->vertex_arrays.empty());
    EXPECT_NE(MeshSetLOD(mesh("7"), 0, true, false, false), 0u);
    EXPECT_EQ(gfx->state.active.now().vertex_array, mesh("7")->vertex_arrays[0]);

    run("geo:Lock() geo:ClearLODs(1)"); // a locked mesh keeps what OpenGL has
    EXPECT_EQ(draw("7"), 4);
    EXPECT_EQ(mesh("7")->element_buffers.size(), 3u);
    run("geo:Unlock()");
    EXPECT_EQ(draw("7"), 4);
    EXPECT_EQ(mesh("7")->element_buffers.size(), 1u);
}

TEST_F(MeshDrawTest, MissingOrDamagedDataDrawsNothing) {
    save_and_unload();
    std::filesystem::remove("7.vertex");
    EXPECT_EQ(draw("7"), 0);
    EXPECT_THAT(log(), HasSubstr("\"square\" can't be drawn: its \".vertex\" file is missing"));
    unload("7");
    // 32 bytes are one whole vertex: 12 for the place, 12 for the normal and 8 for a texcoord. The
    // vertices are therefore accepted, and the elements, which name vertices beyond the first, are
    // what gets refused.
    write("7.vertex", "Geometry.SetVertexData(Lib:GetMesh(7).geometry,('\\0'):rep(32),32)");
    EXPECT_EQ(draw("7"), 0);
    EXPECT_THAT(log(), HasSubstr("\"7.element\" is refused"));
    unload("7");
    std::filesystem::remove("7.element");
    EXPECT_EQ(draw("7"), 0);
    EXPECT_THAT(log(), HasSubstr("its \".element\" file is missing"));
    EXPECT_NE(MeshSetLOD(mesh("7"), 200, true, true, true), 0u);
}

// Triangles leave memory once they are drawn, and normals follow from them.
TEST_F(MeshDrawTest, ATransformFindsTheTrianglesAgain) {
    save_and_unload();
    run("geo = Lib:GetMesh(7).geometry vertices = geo.vertex_array");
    draw("7");
    EXPECT_EQ(run("geo:BuildConvexHull() result = geo:ApplyTransform(Mat4:Identity())"), "true");
    EXPECT_NEAR(mesh("7")->geometry.vertices[0].normal.z, 1, 0.01);
}

// They are scripts.
TEST_F(MeshDrawTest, SideFilesCanTakeTheirMeshApart) {
    // What is done to the mesh before it is drawn. Loading a side file runs its deed, which can
    // happen in the midst of one of these or, as with the empty one, not before draw.
    const char *uses[] = {
        "",
        "geo:Raycast(0, Mat4:Identity(), Vec3:Set(0,0.5,1), Vec3:Set(0,0.5,-1), true)",
        "geo:RestoreVertexArray()",
        "geo:BuildTriangleEdges()",
        "geo:SetPrimitive(0, 'all', 4, 3)",
        "geo:ClearLODs(1)",
        "geo.element_array = {0,1,2, 0,2,3}",
        "geo.vertex_array = geo.vertex_array",
        "vertices = geo.vertex_array Lib:GetMesh(7):Restore() geo:BuildSubVertexData(nil, 1, 2)",
    };
    mesh("7")->geometry.lods.resize(2); // one for ClearLODs
    save_and_unload();
    for (const char *part : {"7.vertex", "7.element"}) {
        const std::string stored = read(part);
        for (const char *deed : {"geo:Cleanup()", "geo:Clear()", "Geometry.SetPrimitiveData(geo,0,0)"}) {
            write(part, std::string("local geo = Lib:GetMesh(7).geometry ") + deed);
            for (const char *use : uses) {
                run(std::string("geo = Lib:GetMesh(7).geometry ") + use);
                EXPECT_EQ(draw("7"), 0) << part << deed << use;
                unload("7");
            }
        }
        write(part, stored);
    }
    EXPECT_EQ(draw("7"), 4);
}
