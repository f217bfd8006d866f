#include "objs/base/tuvo_log.h"
#include "objs/gfx/tuvo_gfxstate.h"
#include "objs/lib/tuvo_assetfile.h"
#include "objs/scene/tuvo_objectgrid.h"
#include "tests/app_fixture.h"
#include "tests/diagnostics.h"
#include "tests/folder.h"
#include "tests/package_writer.h"

namespace fs = std::filesystem;

// A scene with a group "rocks" in the App. Objects are made by add('a', x, y): boxes of half a unit.
struct ObjectGridTest : TestFolder, AppTest {
    ObjectGridTest() {
        write(".conf", "x=1");
        write("level@7.scn", "Scene.New('level').active = true");
        LibOpen(".", 0);
        lib->async_time = 1'000'000; // on a busy machine too
        dbg_state = &diagnostics;
        get(R"(
            App:LoadScene('level', false)
            function look()
                scn = Lib:GetScene('level')
                group = scn:GetObjectGroup('42')
                grid = group and group.grid
                eye = scn:GetObject('eye')
            end
            scn = Lib:GetScene('level')
            scn:AddObjectGroup('rocks@42'):AddGrid()
            scn:AddEmpty('eye').visible = true
            look()
            function add(name, x, y, z)
                local object = scn:AddEmpty(name)
                object.visible = true
                place(object, x, y, z)
                group:AddObject(object)
                return object
            end
            function place(object, x, y, z)
                object.scale = Vec3:Set(0.25, 0.25, 0.25)
                object.location = Vec3:Set(x, y, z or 0.5)
                object:Update(false, true)
            end
            function there()
                local names = {}
                for i = 0, scn.object_count - 1 do
                    local object = scn:GetObjectAt(i)
                    if object.name ~= 'eye' then names[#names + 1] = object.name end
                end
                table.sort(names)
                return table.concat(names)
            end
            function cell(x, y, z) return grid:GetObjectCellAt(IVec3:Set(x, y, z or 0), false) end
            function go(x, y, z) place(eye, x, y, z) end)");
    }
    ~ObjectGridTest() override { dbg_state = nullptr; }

    static std::string get(const std::string &code) { return RunForAll(lvm->state, code); }
    static std::string log() { return std::string(StreamView(log_stream)); }

    static void frames(int count = 3) {
        while (count--) {
            app_run.stats.last_sync = utils_milliseconds();
            AppTick(0);
            AppUpdate();
        }
    }
    static std::string there() {
        frames();
        return get("return there()");
    }
    static size_t files() {
        return fs::exists(".42") ? size_t(std::distance(fs::directory_iterator(".42"), {})) : 0;
    }
};

TEST_F(ObjectGridTest, BringsWhatIsInViewAndTakesItAway) {
    get("group:RemoveGrid() for i, name in ipairs{'a', 'b', 'c'} do add(name, i * 10 + 5, 5) end "
        "a = scn:GetObject('a') a.selected = true grid = group:AddGrid()");
    EXPECT_EQ(get("return grid:Build(0, 10), group.object_count, there()"), "3 0 ");
    EXPECT_EQ(files(), 3u);
    EXPECT_EQ(get("return grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 1)"), "0");
    EXPECT_EQ(there(), "");
    get("go(15, 5)");
    EXPECT_EQ(there(), "a");
    EXPECT_EQ(get("a = scn:GetObject('a') return a.group.name, a.visible, a.selected, a.location.x, "
                  "cell(1, 0).visible, cell(2, 0).visible"),
              "rocks true false 15 true false");
    get("go(20, 5)");
    EXPECT_EQ(there(), "ab") << "its nearest point counts";
    get("go(35, 5)");
    EXPECT_EQ(there(), "c");
    EXPECT_EQ(get("return group.object_count, grid.cell_count"), "1 3");
}

// The cells in view, as rows of y from 2 down to -2 for x from -2 to 2.
TEST_F(ObjectGridTest, SeesByItsMethod) {
    get(R"(
        for x = -2, 2 do for y = -2, 2 do grid:GetObjectCellAt(IVec3:Set(x, y, 0), true) end end
        function view(method, angle, height, distance)
            grid:SetViewer(eye, ObjectGrid.ViewerMethod[method], angle, height, distance)
            grid:Update()
            local text = ''
            for y = 2, -2, -1 do
                for x = -2, 2 do text = text .. (cell(x, y).visible and '#' or '.') end
                text = text .. ' '
            end
            return text
        end)");
    GfxViewport(0, 0, 64, 64);
    get("grid:AllocObjectCell(0, 0, 0) grid:Build(0, 10) go(5, 5, 100)");
    ExpectScripts({
        {"view('kCartesian', 0, 0, 0)", "..... ..... ..#.. ..... ..... "},
        {"view('kCartesian', 0, 0, 10)", "..... .###. .###. .###. ..... "},
        {"view('kGlobe', 0, 0, 5)", "..... ..#.. .###. ..#.. ..... "},
        {"view('kTube', 0, -1, 50)", "..... ..... ..... ..... ..... "},
        {"view('kTube', 0, 0, 4)", "..... ..... ..#.. ..... ..... "},
        {"view('kPyramid', 180, 0, 50)", "##### ##### ##### ..#.. ..... "},
    });
    // Downwards, through a window as wide as high.
    EXPECT_EQ(get("go(5, 5, 10) return view('kPyramid', 45, 0, 100)"), "..... .###. .###. .###. ..... ");
    EXPECT_EQ(get("go(5, 5, 10) return view('kPyramid', 100, 0, 100)"), "##### ##### ##### ##### ##### ");
    EXPECT_EQ(get("cell(0, 0).flags = 0 cell(0, 0).flags = 4 grid:Update() "
                  "return cell(0, 0).flags, cell(0, 0).visible, grid:Update()"),
              "5 true");
}

TEST_F(ObjectGridTest, ListsWhatIsFlatAndWhatLiesOnBorders) {
    get(R"(grid:Build(1, 1)
           a = add('a', 1, 1, 1) a.location = a.location)");
    EXPECT_EQ(get("return grid.cell_count"), "8");
    get(R"(flat = scn:AddEmpty('flat') flat.scale = Vec3:Set(1, 0, 0) flat.location = Vec3:Set(11, 10, 10)
           group:AddObject(flat))");
    EXPECT_EQ(get("return grid.cell_count, cell(10, 10, 10).object_count, cell(11, 10, 10).object_count, "
                  "cell(12, 10, 10), cell(10, 9, 10)"),
              "10 1 1 nil nil");
}

TEST_F(ObjectGridTest, JudgesWhatIsQueuedWhenItsTurnComes) {
    get("grid:Build(0, 10) add('a', 15, 5) add('b', 25, 5) "
        "grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 1) go(15, 5)");
    EXPECT_EQ(there(), "a");
    get("scn:GetObject('a').priority = 5");
    for (const char *place : {"go(25, 5)", "go(15, 5)"}) { // there and back before there is time
        get(place);
        app_run.stats.last_sync = utils_milliseconds();
        lib->async_time = 0;
        AppTick(0);
        lib->async_time = 1'000'000;
    }
    EXPECT_EQ(there(), "a");
    EXPECT_EQ(get("return scn:GetObject('a').priority"), "5") << "it stayed";
    // What a script removes is gone for good.
    get("scn:RemoveObject(scn:GetObject('a'), false)");
    frames();
    get("go(25, 5)");
    EXPECT_EQ(there(), "b");
    get("go(15, 5)");
    EXPECT_EQ(there(), "");
}

TEST_F(ObjectGridTest, KeepsInTheSceneWhatCouldNotComeBack) {
    get("huge = add('huge', 5, 5)");
    EXPECT_EQ(get("return there(), group.object_count"), "huge 1") << "the cells have no size yet";
    EXPECT_NE(log().find("\"huge\" stays in its scene"), std::string::npos);
    write(".42", "no folder");
    get("grid:Build(0, 10)");
    EXPECT_EQ(get("return there(), group.object_count"), "huge 1");
    EXPECT_NE(log().find("\".42/"), std::string::npos) << log();
    // Such objects are saved with the scene.
    EXPECT_TRUE(AssetSave(LibGetScene("level")->asset));
    get("App:UnloadScene('level') Lib:UnloadAll()");
    get("App:LoadScene('level', false) look()");
    EXPECT_EQ(get("return there(), group.object_count, grid.cell_count"), "huge 1 1");

    fs::remove(".42");
    get("grid:Build(0, 10) grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 1) go(5, 5)");
    EXPECT_EQ(there(), "huge");
    fs::remove_all(".42");
    get("go(95, 5)");
    EXPECT_EQ(there(), "huge") << "its file is gone";
    EXPECT_EQ(get("return grid:RemoveMissingObjects(), grid:RemoveEmptyCells()"), "1 1");
}

TEST_F(ObjectGridTest, ComesBackWithItsScene) {
    get(R"(grid:Build(0, 10) a = add('a', 15, 5) add('b', 25, 5)
           layer = scn:AddRenderLayer('main', 1)
           grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 1) go(15, 5))");
    EXPECT_EQ(there(), "a");
    EXPECT_TRUE(AssetSave(LibGetScene("level")->asset));
    get("App:UnloadScene('level')");
    size_t reports = log().size();
    get("App:LoadScene('level', false) look()");
    EXPECT_EQ(get("return there(), grid.cell_count, grid.cell_size, cell(2, 0).object_count, "
                  "grid.viewer.name, grid.viewer_distance"),
              " 2 10 1 eye 1");
    EXPECT_EQ(there(), "a");
    get("go(25, 5)");
    EXPECT_EQ(there(), "b");
    EXPECT_EQ(log().substr(reports), "");
}

TEST_F(ObjectGridTest, StreamsFromAPackage) {
    get(R"(grid:Build(0, 10) add('a', 15, 5)
           grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 1) go(95, 5))");
    frames();
    EXPECT_TRUE(AssetSave(LibGetScene("level")->asset));
    PackageWriter writer;
    for (const char *name : {".conf", "level@7.scn"}) writer.add(name, read(name));
    std::string object = fs::directory_iterator(".42")->path();
    writer.add(object, read(object));
    get("App:UnloadScene('level')");
    fs::remove_all(".42");
    writer.store("packed.tvb");
    ASSERT_EQ(LibOpen("packed.tvb", 0), kLibOpened) << lib->fault;
    get("App:LoadScene('level', false) look() go(15, 5)");
    EXPECT_EQ(there(), "a");
    get("b = add('b', 15, 5) go(95, 5)");
    EXPECT_EQ(there(), "b") << "no file of its own is in the package";
    write(".42/1.obj", "the project's");
    EXPECT_EQ(get("local unused = grid:RemoveUnusedObjects() grid:Clear(true) return unused, there()"),
              "0 ab");
    EXPECT_EQ(files(), 1u);
}

// More than one function of saved text can number.
TEST_F(ObjectGridTest, SavesManyCells) {
    get(R"(grid:AllocObjectCell(0, 10, 100000)
           for i = 0, 99999 do ObjectGrid.SetObjectCellData(grid, i, i, -i, 0, '\1\0\0\0', 4) end)");
    EXPECT_TRUE(AssetSave(LibGetScene("level")->asset));
    get("App:UnloadScene('level') App:LoadScene('level', false) look()");
    EXPECT_EQ(get("return grid.cell_count, cell(99999, -99999):ContainObject(1)"), "100000 true");
}

TEST_F(ObjectGridTest, StreamsMembersBelowMembersWithTheTopmost) {
    get(R"(group:RemoveGrid()
           top, low, plain = scn:AddEmpty('a'), scn:AddEmpty('b'), scn:AddEmpty('c')
           plain:Attach(top, nil) low:Attach(plain, nil)
           group:AddObject(low) group:AddObject(top)
           grid = group:AddGrid() grid:Build(0, 10)
           grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 1) go(5, 5))");
    EXPECT_EQ(files(), 1u);
    EXPECT_EQ(there(), "abc");
    EXPECT_EQ(get("b = scn:GetObject('b') return b.group.name, b.root.root.name, group.object_count"),
              "rocks a 2");
    get("go(95, 5)");
    EXPECT_EQ(there(), "");
}

TEST_F(ObjectGridTest, BringsBackWhatLeftWithAnother) {
    get(R"(grid:Build(0, 10) add('a', 15, 5) add('b', 55, 5)
           grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 30) go(35, 5))");
    EXPECT_EQ(there(), "ab");
    get("scn:GetObject('b'):Attach(scn:GetObject('a'), nil) go(65, 5)");
    EXPECT_EQ(there(), "b");
    EXPECT_EQ(get("b = scn:GetObject('b') return b.root, b.location.x, b.group.name"), "nil 55 rocks");
    get("scn:GetObject('b'):Attach(eye, nil) go(165, 5)");
    EXPECT_EQ(there(), "");
    get("go(35, 5)");
    EXPECT_EQ(there(), "ab");
}

TEST_F(ObjectGridTest, KeepsWhatCarriesItsViewer) {
    get(R"(grid:Build(0, 10) add('a', 15, 5)
           grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 1) go(15, 5))");
    EXPECT_EQ(there(), "a");
    get("a = scn:GetObject('a') eye:Attach(a, nil) place(a, 95, 5)");
    EXPECT_EQ(there(), "a");
    get("car = scn:AddEmpty('car') eye:Attach(car, nil) group:AddObject(car)");
    EXPECT_EQ(there(), "car");
    EXPECT_TRUE(AssetSave(LibGetScene("level")->asset));
    get("App:UnloadScene('level') App:LoadScene('level', false) look()");
    EXPECT_EQ(get("return there(), grid.viewer.root.name, group.object_count"), "car car 1");
}

TEST_F(ObjectGridTest, LosesNothingThatAnEditorAttached) {
    get(R"(group:RemoveGrid() a = add('a', 15, 5) scn:AddEmpty('b'):Attach(a, nil)
           grid = group:AddGrid() grid:Build(0, 10)
           grid:SetViewer(eye, ObjectGrid.ViewerMethod.kGlobe, 0, 0, 1) go(15, 5))");
    EXPECT_EQ(there(), "ab");
    get("go(95, 5)");
    EXPECT_EQ(there(), "");
    get("go(15, 5)");
    EXPECT_EQ(there(), "ab");
    get("lamp = scn:AddEmpty('lamp') lamp:Attach(scn:GetObject('b'), nil) go(95, 5)");
    EXPECT_EQ(there(), "ablamp");
    EXPECT_TRUE(AssetSave(LibGetScene("level")->asset));
    get("App:UnloadScene('level') App:LoadScene('level', false) look()");
    EXPECT_EQ(get("return there(), scn:GetObject('lamp').root.root.name"), "ablamp a");
    get("go(15, 5)");
    frames();
    lib->flags |= kLibReadOnly; // in a game it is what the file says
    get("go(95, 5)");
    EXPECT_EQ(there(), "");
}

TEST_F(ObjectGridTest, BuildsInTheGroupsSceneWhateverItsFileNames) {
    get(R"(grid:Build(0, 10) add('a', 15, 5)
           Lib:AddAsset('other@8', Asset.AssetType.kScene) other = Scene.New('other')
           copy = other:AddObjectGroup('rocks@42'):AddGrid()
           copy:Build(0, 10) eye2 = other:AddEmpty('eye')
           ObjectGrid.SetObjectCellData(copy, 0, 1, 0, 0, '', 0)
           copy:AllocObjectCell(0, 10, 1)
           uid = cell(1, 0)
           App:LoadScene('other', false) other.active = true)");
    std::string uid = fs::directory_iterator(".42")->path().stem();
    uint32_t number = uint32_t(std::stoul(uid));
    auto *scene = LibGetScene("other");
    ObjectGridSetObjectCellData(scene->objectgroups[0]->grid, 0, {1, 0, 0},
                                {reinterpret_cast<char *>(&number), 4});
    get("copy:SetViewer(eye2, 3, 0, 0, 100)");
    frames();
    EXPECT_EQ(get("return there(), other:GetObject('a').group.object_count"), " 1");
}

TEST_F(ObjectGridTest, ClearingBringsAllBackAndKeepsWhatIsBroken) {
    get("grid:Build(0, 10) add('a', 15, 5) add('b', 25, 5)");
    frames();
    EXPECT_EQ(get("grid:Clear(false) return there(), grid.cell_count"), " 0");
    EXPECT_EQ(files(), 2u);
    EXPECT_EQ(get("return grid:RemoveUnusedObjects()"), "2");
    EXPECT_EQ(files(), 0u);

    get("grid:Build(0, 10) add('a', 15, 5) add('b', 25, 5)");
    frames();
    write(".42/99.obj", "error('broken')");
    EXPECT_EQ(get("grid:Clear(1) return there(), scn:GetObject('a').visible, group.object_count"),
              "ab true 0");
    EXPECT_EQ(files(), 1u);
    EXPECT_NE(log().find("\".42/99.obj\" stays"), std::string::npos);
    fs::remove(".42/99.obj");
    get("grid:Build(0, 10) group:AddObject(scn:GetObject('a'))");
    write("copy@9.scn", "Scene.New('copy'):AddObjectGroup('rocks@42'):AddGrid()"); // of the whole scene
    get("Lib:AddAsset('copy@9', Asset.AssetType.kScene) grid:Clear(1)");
    EXPECT_EQ(files(), 1u) << "another scene needs them";
    fs::remove("copy@9.scn");
    get("twin = scn:AddObjectGroup('twin@42') grid:Build(0, 10) group:AddObject(scn:GetObject('a')) grid:Clear(1)");
    EXPECT_EQ(files(), 1u) << "as another group does";
    get("scn:RemoveObjectGroup(twin)");
    get("grid:Build(0, 10) group:AddObject(scn:GetObject('a')) grid:Clear(1)");
    EXPECT_FALSE(fs::exists(".42"));
}

TEST_F(ObjectGridTest, ItsViewerIsInNoGroup) {
    EXPECT_EQ(get("a = add('a', 5, 5) return grid:SetViewer(a, 0, 0, 0, 0), grid.viewer"), "-1 nil");
    EXPECT_EQ(get("Lib:AddAsset('other', Asset.AssetType.kScene) e = Scene.New('other'):AddEmpty('e') "
                  "return grid:SetViewer(e, 0, 0, 0, 0)"),
              "-2");
    EXPECT_EQ(get("grid:SetViewer(eye, 3, 0, 0, 7) return group:AddObject(eye), eye.group"), "false nil");
    EXPECT_EQ(get("return eye:MoveToScene(e.scene), grid.viewer, grid.viewer_distance, "
                  "e.scene:AddObjectGroup('g'):AddObject(eye)"),
              "true nil 7 true");
}

TEST_F(ObjectGridTest, RefusesWhatNoGridHolds) {
    get("c = grid:GetObjectCellAt(IVec3:Set(1, 2, 3), true)");
    ExpectScripts({
        {"grid:AllocObjectCell(0, 10, 0)", "false"},
        {"grid:AllocObjectCell(0, 10, 4000000000)", "false"},
        {"c.coord.z", "3"},
        {"grid:AllocObjectCell(1, 10, 2)", "true"},
        {"c.coord", "1: Error in ObjectCell::coord (arg 1), expected 'ObjectCell *' got 'nil'"},
        {"select(2, pcall(function() grid:Build(0, -1) end)):match('number must not be negative')",
         "number must not be negative"},
        {"ObjectCell.kVoxels + ObjectCell.kCellType.kVoxels", "2"},
    });
    get("for i = 0, 2 do ObjectGrid.SetObjectCellData(grid, i, i, 0, 0, '\\1\\0\\0\\0\\2\\1\\0\\0\\9', 99) end");
    EXPECT_EQ(get("return cell(1, 0).object_count, cell(1, 0):ContainObject(258), cell(2, 0), "
                  "grid:RemoveObject(258), grid:RemoveObject(258)"),
              "2 true nil true false");
}
