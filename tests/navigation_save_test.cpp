#include "objs/navigation/tuvo_maptiles.h"
#include "tests/navigation_fixture.h"
#include "tests/script.h"
#include "tests/written.h"

#include <random>

static const char kTown[] = R"(
    ground(0,0,0,30,30) ground(0,0,3,10,10) box(5,5,0,3,9,2) build_map()
    map.name, map.color = 'a "map" @ home', Vec4:Set(1,2,3,4)
    swim = nav:AddAbility('swim', 16)
    nav:RemoveAbility(nav:AddAbility('fly', -1))
    mud = map:AddZone('mud', 7, 16)
    mud.cost, mud.junction = 3, true
    sector = mud:AddSector()
    for _, c in ipairs{{-12,-3}, {-8,-3}, {-8,12}, {-12,12}} do mud:AddPoint(sector, Vec3:Set(c[1], c[2], 0)) end
    mud:UpdateOutline(sector, 0.5)
    mud:BuildSector(sector)
    map:AddConnection('ladder', Vec3:Set(4,-7,0), Vec3:Set(4,-4,3), 0.5, true, 1)
    for i = 1, 3 do nav:AddObstacle('o' .. i, Vec3:Set(i * 3 - 9, -9, 0), 2, 1, map.cap) end
    nav:Sync()
    function ways()
        return way(-14,-9,14,-9) .. ' ' .. way3(Vec3:Set(-14,-9,0), Vec3:Set(0,0,3)) .. ' ' .. way(-14,0,-5,0) .. ' ' ..
            way(-14,0,-5,0,17)
    end)";

TEST_F(NavigationTest, ComesBackAsItWasSaved) {
    run(kTown);
    std::string ways = run("result=ways()");
    EXPECT_EQ(ways.find("none"), ways.npos) << ways;
    std::string saved = WrittenText(NavigationWriteLua, scene()->navigation);
    run("scn:RemoveNavigation()");
    EXPECT_EQ(run("result=scn.navigation"), "nil");
    EXPECT_EQ(run("nav=scn:AddNavigation() " + saved + " _G.map=nav:GetMapAt(0) _G.mud=map:GetZone('mud')"),
              "nil");
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr("Map \"")));
    ExpectScripts({{"ways()", ways.c_str()},
                   {"map.name", "a \"map\" @ home"},
                   {"nav:GetAbility('swim').cap", "16"},
                   {"nav.ability_default.name", "walk"},
                   {"nav:GetObstacleAt(0).name", "o3"},
                   {"mud.cost..tostring(mud.junction)", "3true"}});
    // Tiles and zones go on from there, and the ground is known.
    run("mud:RemoveSectorAt(0)");
    ExpectScripts({{"way(-14,0,-5,0)", "9.0"}});
    run("map:Build()");
    ExpectScripts({{"map:IsBuilt()", "true"}, {"way(-14,0,-5,0)", "9.0"}});
    // A second time everything stands in the same text, but for the obstacles' order.
    run("nav:RemoveObstacle(nil) nav:AddObstacle('only@5',Vec3:Set(1,2,3),1,1,0)");
    saved = WrittenText(NavigationWriteLua, scene()->navigation);
    run("scn:RemoveNavigation() nav=scn:AddNavigation() " + saved);
    EXPECT_EQ(WrittenText(NavigationWriteLua, scene()->navigation), saved);
}

TEST_F(NavigationTest, RefusesDamagedTiles) {
    run(kTown);
    Map *map = scene()->navigation->maps[0];
    run("Map.SetData=function(_,bytes) block=bytes end");
    auto save = [&] {
        std::string saved = WrittenText([&](LuaText *text) { MapWriteLua(map, text); });
        run(saved.substr(saved.find("Map.SetData(map,")));
        lua_getglobal(lvm->state, "block");
        size_t size = 0;
        const char *bytes = lua_tolstring(lvm->state, -1, &size);
        return std::string(bytes, size);
    };
    std::string block = save();
    ASSERT_GT(block.size(), 1000u);
    MapSetData(map, block);
    EXPECT_TRUE(map->tiles);
    for (size_t length : {0, 3, 55, 57, 63, 100, 500}) {
        MapSetData(map, block.substr(0, length));
        EXPECT_FALSE(map->tiles) << length;
    }
    EXPECT_THAT(log(), testing::HasSubstr("stays unbuilt: its saved tiles are cut off"));
    std::mt19937 random(7);
    for (int i = 0; i < 300; ++i) {
        std::string damaged = block;
        for (int byte = 0; byte < 1 + i % 5; ++byte)
            damaged[random() % (i % 2 ? damaged.size() : 200)] = char(random());
        map->detail_sample_dist = float(i % 3);
        MapSetData(map, damaged);
        MapGetPath(map, {-14, -9, 0}, {14, -9, 0}, 1, 512, kAllCrossing, true);
        MapRaycast(map, {-14, -9, 9}, {14, 9, -9}, false);
    }
    // Steps that lead out of a tile.
    MapSetData(map, block);
    std::vector<uint8_t> *data = &map->tiles->layers.begin()->second.data;
    Cells cells = map_unpack(*data);
    std::fill_n(cells->cons, cells->header->width, uint8_t(15));
    map_pack(*cells->header, cells->heights, cells->areas, cells->cons, data);
    MapSetData(map, save());
    EXPECT_FALSE(map->tiles);
    EXPECT_THAT(log(), testing::EndsWith("stays unbuilt: its saved tiles are damaged.\n"));
    // The middle of the ground, as older blocks have it.
    std::string centered = block;
    memset(centered.data() + 4, 0, 12);
    MapSetData(map, centered);
    EXPECT_EQ(run("result=way(-14,-9,14,-9)~='none'"), "true");
}

TEST_F(NavigationTest, RefusesDamagedSectors) {
    run("ground(0,0,0,20,20) build_map() zone=map:AddZone('z',0,1) zone:AddSector()");
    ExpectScripts({
        {"Zone.SetData(zone,0,('x'):rep(24),36,('x'):rep(28),'',0)", "false"},
        {"Zone.SetData(zone,0,('x'):rep(24),24,('x'):rep(27),'',0)", "false"},
        {"Zone.SetData(zone,0,('x'):rep(24),24,('x'):rep(28),'xx',12)", "false"},
        {"Zone.SetData(zone,1,'',0,('x'):rep(28),'',0)", "false"},
        {"Zone.SetData(nil,0,'',0,('x'):rep(28),'',0)", "false"},
        {"Zone.SetData(zone,0,('\\255'):rep(24),24,('\\255'):rep(28),('\\255'):rep(24),24)", "true"},
        {"zone:BuildSector(0)", "true"},
        {"way(-8,-8,8,-8)", "16.0"},
    });
}
