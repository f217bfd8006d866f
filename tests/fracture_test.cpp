/*
 * Checks what a fracture keeps of its settings and chunks through saving, unloading, copying and
 * freeing. The settings go into a text of Lua, while the chunks go into a file of their own that
 * is read only when something asks for them. The flag fChunksChanged ties the two together: it
 * tells a save whether the chunks must be written. The tests change things in Lua or C++, save,
 * unload, and look again; a pointer or a Lua value from before the unload isn't used for the new
 * state, so fracture() and Lib:GetFracture are called anew.
 */
#include "objs/fracture/tuvo_fracture.h"
#include "tests/mesh_fixture.h"

using testing::HasSubstr;

struct FractureTest : MeshTest {
    FractureTest() {
        // The shell is a tetrahedron. chunks(count) replaces the chunks with single, simple ones:
        // each has options 1 and lies at x = its index, so a chunk that was read back can be
        // recognised by its place.
        run(R"(
            geo = build('shell@7', {0,0,0, 2,0,0, 0,2,0, 0,0,2}, {0,2,1, 0,1,3, 1,2,3, 2,0,3})
            Lib:AddAsset('vase@8', Asset.AssetType.kFracture)
            fra = Fracture.New('vase')
            set = fra.settings
            function place(x, y, z)
                return Mat4:SetLocRotScl(Vec3:Set(x, y, z), Vec3:Set(0, 0, 0), Vec3:Set(1, 1, 1))
            end
            function chunks(count)
                Fracture.AllocChunks(fra, count)
                for i = 0, count - 1 do
                    local chunk = Fracture.GetChunk(fra, i)
                    chunk.options = 1
                    chunk.local_matrix = place(i, 0, 0)
                    chunk.geometry:AllocVertexArray(3, false, false, false, 0, false, 0)
                    chunk.geometry:UpdateVertexConfig()
                    chunk.geometry:BuildVertexData()
                end
            end)");
    }

    static Fracture *fracture(const std::string &key = "8") { return LibGetFracture(key.c_str()); }
    // Gives the text of the saved settings, so that tests can compare it; the chunks aren't in it.
    static std::string save() { return AssetSave(fracture()->asset) ? read("vase@8.fra") : "not saved"; }
    static void unload() { ASSERT_EQ(FractureFree(fracture()), nullptr); }
    static size_t count_chunks(const std::string &key = "8") {
        // Asks for the chunks, which reads them if they are still only on disk. Looking at the
        // member directly would show none then.
        return FractureNeedChunks(fracture(key)).size();
    }
};

TEST_F(FractureTest, ChoosingATypeGivesItsFirstSettings) {
    // A new fracture already has type 0 but no shape. Only choosing a type, even the same one,
    // fills in its first settings, here one shape of scale 1.
    EXPECT_EQ(run("result = fra.fracture_type .. set.manual.shape_count .. tostring(set.voronoi)"), "00nil");
    EXPECT_EQ(run("fra.fracture_type = 0 result = set.manual.shape_count .. set.manual:GetScale(0).x"), "11");
    EXPECT_EQ(run(R"(fra.fracture_type = 1 local v = set.voronoi
                     result = v.point_count .. v.point_spread .. v.shell_bounds)"),
              "800");
    EXPECT_EQ(run(R"(fra.fracture_type = 2 local p = set.planes
                     result = p.plane_count .. p.plane_spread .. p.distribution.z .. p.subdiv
                              .. tostring(p.random_rotation))"),
              "0141false");
    // There is no type 7, so the type stays 2, and its plane count stays 0.
    EXPECT_EQ(run("fra.fracture_type = 7 result = fra.fracture_type .. set.planes.plane_count"), "20");
}

TEST_F(FractureTest, EntriesBeginWithTheSettingsAndOutlastASmallerCount) {
    // New entries take the noise and subdivisions of that moment: entry 4 keeps 0.5 and 3 although
    // the noise is 1 later. With a count of 2, entry 2 can't be set and entry 4 reads as 0.
    // Raising the count to 5 brings back its z of 3.
    EXPECT_EQ(run(R"(
        fra.fracture_type = 2 p = set.planes
        p.noise, p.subdiv = 0.5, 3 p.plane_count = 5
        p:SetLocation(4, Vec3:Set(1, 2, 3))
        p.plane_count, p.noise = 2, 1
        result = tostring(p:SetLocation(2, Vec3:Set(9, 9, 9))) .. p:GetLocation(4).x
        p.plane_count = 5
        result = result .. p:GetLocation(4).z .. ' ' .. p:GetParam(4).x .. ' ' .. p:GetParam(4).y
                 .. string.format(' %.1f', p:GetScale(1).y))"),
              "false03 0.5 3 1.1");
    EXPECT_EQ(run("fra.fracture_type = 3 set.chips.chip_count = 1 result = set.chips:GetScale(0).x"), "1");
    EXPECT_EQ(run("result = select(2, pcall(set.chips.SetLocation, set.chips, -1, Vec3:Set(0, 0, 0)))"),
              "number must not be negative");
}

TEST_F(FractureTest, ItsTextBuildsItAgain) {
    // Options 20 are 16 + 4, and only the 4 gets into the text. 16 tells of the state in memory
    // and would be wrong after loading.
    run(R"(
        fra:SetMesh(Lib:GetMesh(7))
        fra.fracture_type, fra.options, fra.revision = 2, 20, 12
        set.shell_scale, set.core_mesh, set.planes.plane_count = 1.5, 7, 2
        set.planes:SetRotation(1, Vec3:Set(0, 0, 90))
        Fracture.AllocSlices(fra, 2)
        slc = Fracture.GetSlice(fra, 1)
        slc.local_matrix = place(4, 5, 6)
        Geometry.SetConvexHullData(slc.geometry, ('\0'):rep(36), 36, nil, nil, 0))");
    std::string text = save();
    EXPECT_THAT(text, HasSubstr(R"(local fra=Fracture.New("vase")
fra:SetMesh(Lib:GetMesh(7))
fra.revision=12
--{{
fra.fracture_type=2
fra.options=4
local set=fra.settings
set.shell_scale=1.500000
set.core_mesh=7
)"));
    EXPECT_THAT(text, HasSubstr("set:SetRotation(1,Vec3:Set(0.000000,0.000000,90.000000))\n"
                                "set:SetScale(1,Vec2:Set(1.100000,1.100000))\n"
                                "set:SetParam(1,Vec2:Set(0.000000,1.000000))\n"));
    unload();
    // Running the text must leave no trace of itself: had a setter raised the revision, it would
    // no longer be 12 here.
    EXPECT_EQ(save(), text);
    // The fracture that was freed gave its link to the mesh back, so only the new one counts.
    EXPECT_EQ(fracture()->mesh->asset->links, 1u);
}

TEST_F(FractureTest, LoadsMorePointsThanAFunctionHolds) {
    // The three numbers of a point differ from those of the other points, so the text needs 65535
    // * 3 constants, more than one Lua function can have. The last point has x = 65534 / 4 =
    // 16383.5.
    run(R"(
        fra.fracture_type = 1 set.voronoi.point_count = 65535
        for i = 0, 65534 do set.voronoi:SetPoint(i, Vec3:Set(i / 4, i / 4 + 0.05, i / 4 + 0.1)) end)");
    save();
    unload();
    EXPECT_EQ(run("result = Lib:GetFracture(8).settings.voronoi:GetPoint(65534).x"), "16383.5");
}

TEST_F(FractureTest, ChunksAreSavedOnceTheyChange) {
    run("fra:SetMesh(Lib:GetMesh(7)) chunks(3)");
    save();
    EXPECT_FALSE(fracture()->options & fChunksChanged);
    unload();
    // Reading the chunks is no change, so the revision is noted here and compared after they were
    // read.
    uint32_t revision = fracture()->revision;
    EXPECT_TRUE(fracture()->chunks.empty()); // until something asks for them
    // "32" is the count of 3, followed by the x of chunk 2.
    EXPECT_EQ(
        run("fra = Lib:GetFracture(8) result = fra.chunk_count .. Fracture.GetChunk(fra, 2).local_matrix.r3.x"),
        "32");
    EXPECT_EQ(fracture()->revision, revision);
    EXPECT_TRUE(fracture()->chunks[0]->mesh->geometry.packed.data);

    run("result = fra:SetChunkOptions(1, 6)");
    save();
    unload();
    EXPECT_EQ(FractureGetChunkOptions(fracture(), 1), 6);
    EXPECT_EQ(FractureGetChunkOptions(fracture(), 3), -1);

    // Those that nobody has read yet go too.
    unload();
    // Clearing must also count as a change when the chunks are still on disk, or the next load
    // would bring the old ones back.
    FractureClearChunks(fracture());
    EXPECT_EQ(count_chunks(), 0u);
    save();
    unload();
    EXPECT_EQ(count_chunks(), 0u);
}

TEST_F(FractureTest, TheLibrarySavesWhatScriptsHaveHeldSinceTheLastSave) {
    // The script keeps fra across the first save and changes it without fetching it again, so the
    // second save has to look at it once more.
    run("chunks(2) Lib:Save() result = fra:SetChunkOptions(1, 6) Lib:Save()");
    unload();
    EXPECT_EQ(FractureGetChunkOptions(fracture(), 1), 6);
    unload();
    // 16 marks the chunks as changed while none are in memory. The save must not put an empty list
    // over the two in the file.
    run("fra = Lib:GetFracture(8) fra.options = 16 Lib:Save()"); // before anything has read them
    unload();
    EXPECT_EQ(count_chunks(), 2u);
    run("fra = Lib:GetFracture(8) Lib:Save() fra.fracture_type = 3 Lib:Save()");
    unload();
    EXPECT_EQ(fracture()->settings.type, kChips);
}

TEST_F(FractureTest, AFileThatCannotBeWrittenKeepsTheChange) {
    run("chunks(1)");
    // A folder with the name of the chunks' file keeps that file from being opened. The flag has
    // to stay, so that a later save tries again.
    std::filesystem::create_directory("8.fracture");
    EXPECT_EQ(save(), "not saved");
    EXPECT_TRUE(fracture()->options & fChunksChanged);
}

TEST_F(FractureTest, ADuplicateGetsWhatIsInMemory) {
    run("chunks(1)");
    save();
    // Now the file holds one chunk and memory two. The copy must get the two, while the original
    // still has its change to save.
    run("chunks(2)");
    std::string copy = std::to_string(AssetDuplicate(fracture()->asset));
    EXPECT_EQ(count_chunks(copy), 2u);
    EXPECT_EQ(count_chunks(), 2u);
    EXPECT_TRUE(fracture()->options & fChunksChanged);
    EXPECT_FALSE(fracture(copy)->options & fChunksChanged);
}

TEST_F(FractureTest, WhoeverHoldsAChunkKeepsIt) {
    run("chunks(1) geo = Fracture.GetChunk(fra, 0).geometry");
    // A second owner beside the fracture. The geometry in Lua owns nothing: it works while this
    // one holds the chunk, and turns invalid, not dangling, once it lets go.
    ChunkUse held = fracture()->chunks[0];
    unload();
    EXPECT_EQ(run("result = geo.vertexconfig.color_layer"), "0");
    held.reset();
    EXPECT_EQ(run("result = userdata_type(geo)"), "nil");
}
