#include "objs/navigation/tuvo_maptiles.h"
#include "tests/navigation_fixture.h"
#include "tests/script.h"

TEST_F(NavigationTest, FindsTheWayRoundWhatStandsInIt) {
    run("ground(0,0,0,20,20) box(0,0,0,1,10,2) build_map()");
    ExpectScripts({
        {"map:IsBuilt()", "true"},
        {"way(-8,-8,-8,8)", "16.0"},
        {"way(-5,0,5,0)", "15.7"},
        {"way(-5,0,50,0)", "none"},
        {"map:GetHit(Vec3:Set(-5,0,0),Vec3:Set(5,0,0),1,99).hit_point.x>-1", "true"},
        {"map:GetHit(Vec3:Set(-5,0,0),Vec3:Set(-5,9,0),1,99).hit", "false"},
        {"map:GetWallHit(Vec3:Set(-2,0,0),3,1).hit_distance<1.5", "true"},
        {"map:GetNearestPoint(Vec3:Set(-5,0,1)).w", "1"},
        {"map:GetNearestPoint(Vec3:Set(-5,0,9)).w", "0"},
        {"#map:FindRandomPoints(1,5)", "5"},
        {"#map:FindRandomPoints(2,5)", "0"},
        {"#map:FindRandomPointsAround(Vec3:Set(-5,0,0),1,1,5)[5]", "3"},
        {"map:GetTileAt(1,2,0).max.y-map:GetTileAt(1,2,0).min.y>3.9", "true"},
        {"map:GetTileAtLocation(Vec3:Set(-5,-3,0.1)).polygon_count>0", "true"},
        {"map:GetTileAtLocation(Vec3:Set(-5,-30,0)).header.x", "-1"},
    });
    // What doesn't exist any more leaves the ways at the next build.
    run("map:Clear()");
    ExpectScripts({{"map:IsBuilt()", "false"}, {"way(-8,-8,-8,8)", "none"}, {"map:GetInfo().tile_max", "0"}});
}

TEST_F(NavigationTest, RaysMeetTheSurface) {
    run("ground(0,0,0,20,20) ground(0,0,5,20,20) build_map()"
        "function ray(z, z2, cull) return map:Raycast(Vec3:Set(1.3,2.7,z),Vec3:Set(1.4,2.7,z2),cull) end");
    ExpectScripts({
        {"math.abs(ray(9,-9,false).hit_point.z-5)<0.2", "true"},
        {"ray(9,-9,true).hit_normal.z>0.99", "true"},
        {"math.abs(ray(4,-9,true).hit_point.z)<0.2", "true"},
        {"ray(-9,9,true).hit", "false"},
        {"math.abs(ray(-9,9,false).hit_point.z)<0.2", "true"},
        {"ray(9,6,false).hit", "false"},
        {"ray(9,9,false).tile_header.layer", "-1"},
    });
}

// Storeys lie in layers of their own; each has its ways, and a ramp joins them.
TEST_F(NavigationTest, StoreysHaveWaysOfTheirOwn) {
    run("ground(0,0,0,20,20) upper=ground(0,0,3,20,10) build_map()");
    EXPECT_EQ(run("result=way3(Vec3:Set(-8,-4,3),Vec3:Set(8,4,3))"), "18.7");
    EXPECT_EQ(run("result=way(-8,-4,8,4)"), "18.7");
    EXPECT_EQ(run("local p=map:GetPath(Vec3:Set(-8,-4,3),Vec3:Set(8,4,0),1,99,0,false) "
                  "result=p:GetPoint(p.point_count-1).z>2"),
              "true");
    EXPECT_EQ(run("local i=map:GetInfo() result=i.grid_size_x*i.grid_size_y<=i.tile_max"), "true");
}

// A floor under a box, and more ground than one chunk of triangles under each tile.
TEST_F(NavigationTest, NoGroundIsLeftOut) {
    run(R"(
        ground(0,0,0,20,20) box(3,3,0.3,6,6,1)
        nav:Build() map = add_map() map.flags = 0 map.tile_size = 200 map:Build())");
    EXPECT_EQ(run("result=way(-8,-8,8,-8)"), "16.0");
    run(R"(
        scn:RemoveObject(nil, false)
        local places, elements = {}, {}
        for y = 0, 200 do for x = 0, 200 do
            places[#places+1], places[#places+2], places[#places+3] = x/10-10, y/10-10, 0
            if x < 200 and y < 200 then
                local i = y * 201 + x
                for _, corner in ipairs{i, i+1, i+202, i, i+202, i+201} do elements[#elements+1] = corner end
            end
        end end
        local field = build('field', places, elements)
        field:BuildVertexData()
        stand('field', Vec3:Set(0,0,0), Vec3:Set(1,1,1))
        build_map()
        map.tile_size = 250
        map:Build())");
    EXPECT_EQ(run("result=way(-8,-8,8,-8)"), "16.0");
}

TEST_F(NavigationTest, SaysWhyAMapStaysUnbuilt) {
    run("nav:Build() map=add_map('Walk') map:Build()");
    EXPECT_THAT(log(), testing::HasSubstr("Map \"Walk\" stays unbuilt: there is no ground"));
    for (const char *setting : {"nav.cell_size=0", "nav.cell_size=0.2 nav.cell_height=-1",
                                "nav.cell_height=0/0", "nav.cell_height=0.1 map.tile_size=0",
                                "map.tile_size=1", "map.tile_size=20 map.walkable_radius=1/0",
                                "map.walkable_radius=-9", "map.walkable_radius=0.2 nav.cell_size=1e-9"}) {
        run(std::string("ground(0,0,0,20,20) nav:Build() ") + setting + " map:Build()");
        EXPECT_EQ(run("result=map:IsBuilt()"), "false") << setting;
    }
    run("nav.cell_size=0.2 map:Build()");
    EXPECT_EQ(run("result=map:IsBuilt()"), "true");
}

TEST_F(NavigationTest, TilesComeAndGo) {
    run("ground(0,0,0,20,20) build_map() here=Vec3:Set(0.5,0.5,0)");
    ExpectScripts({
        {"map:RemoveTile(2,2,0)", "true"},
        {"map:RemoveTile(2,2,0)", "false"},
        {"map:UpdateTile(2,2,0)", "false"},
        {"way(0,0,-8,0)", "none"},
        {"map:AddTile(here)", "true"},
        {"way(0,0,-8,0)", "8.0"},
    });
    // The ground may have changed meanwhile.
    run("box(0,0,0,6,6,1) nav:Build() map:UpdateTile(2,2,0)");
    ExpectScripts({{"way(0,0,-8,0)", "none"}, {"way(-8,-8,8,-8)", "16.0"}});
}

TEST_F(NavigationTest, LongWaysGetThere) {
    run(R"(
        ground(0,0,0,100,100)
        for i = -45, 45, 5 do box(i, i % 10 == 0 and 3 or -3, 0, 1, 94, 2) end
        for x = -47, 47, 5 do for y = -40, 40, 4 do box(x + y % 3, y, 0, 0.5, 0.5, 2) end end
        build_map())");
    EXPECT_GT(std::stod(run("result=way(-48,0,48,0)")), 1500);
    // Few points are enough for a way over many polygons.
    EXPECT_EQ(run("result=map:GetPath(Vec3:Set(-48,-48,0),Vec3:Set(-48,48,0),1,2,0,false):GetPoint(1).y"),
              "48");
}

// Mirrored objects, and meshes in the shape that their objects give them at the moment.
TEST_F(NavigationTest, TakesTheGroundAsItStands) {
    run("ground(0,0,0,-20,20).mirror=true build_map()");
    EXPECT_EQ(run("result=way(-8,-8,8,-8)"), "16.0");
    run(R"(
        scn:RemoveObject(nil, false) scn:GetObjectAt(0).selected = false
        build('risen', {-0.5,-0.5,2, 0.5,-0.5,2, 0.5,0.5,2, -0.5,0.5,2}, {0,1,2, 0,2,3}):BuildVertexData()
        for _, height in ipairs{0, 1} do
            local shown = scn:AddDynamicMesh('lift')
            shown:SetMesh(Lib:GetMesh('floor'))
            local target = shown:AddMorphTarget('up')
            assert(target:SetMesh(Lib:GetMesh('risen')) == 0)
            target.weight = height
            shown.object.visible, shown.object.selected = true, true
            shown.object.location, shown.object.scale = Vec3:Set(height * 20, 0, 0), Vec3:Set(10, 10, 1)
            shown.object:Update(false, true)
        end
        build_map())");
    EXPECT_EQ(run("result=('%.0f %.0f'):format(map:GetNearestPoint(Vec3:Set(0,0,1)).z, "
                  "map:GetNearestPoint(Vec3:Set(20,0,1)).z)"),
              "0 2");
}

// Searches may use trees. They give what they would give without.
TEST_F(NavigationTest, TreesChangeNoAnswer) {
    run(R"(
        ground(0,0,0,20,20) ground(3,3,5,8,8) ground(-13,-3,1,6,8)
        nav:Build()
        plain, treed = add_map('plain'), add_map('treed')
        treed.flags = 2 -- as well
        for _, map in ipairs{plain, treed} do
            map:Build()
            map:AddConnection('ladder', Vec3:Set(0,0,0), Vec3:Set(0,1,5), 0.5, true, 1)
        end
        seed, text = 1, ''
        local function random(low, high) seed = seed * 16807 % 2147483647 return low + seed % 1000 / 1000 * (high - low) end
        local function show(at) return ('%.2f,%.2f,%.2f '):format(at.x, at.y, at.z) end
        different, found = 0, 0
        for i = 1, 2000 do
            local place = Vec3:Set(random(-18, 12), random(-12, 12), random(-4, 10))
            local a, b = plain:GetNearestPoint(place), treed:GetNearestPoint(place)
            if show(a) ~= show(b) then different = different + 1 end
            found = found + a.w
        end
        function way_up(map)
            local text, path = '', map:GetPath(Vec3:Set(-8,-8,0), Vec3:Set(5,5,5), 1, 512, 0, false)
            for i = 0, path.point_count - 1 do text = text .. show(path:GetPoint(i)) end
            return text
        end)");
    ExpectScripts(
        {{"different", "0"}, {"found>300 and found<1000", "true"}, {"way_up(treed)==way_up(plain)", "true"}});
    EXPECT_THAT(run("result=way_up(treed)"), testing::HasSubstr("0.00,0.00,0.10 0.00,1.00,5.10 "));
}

TEST_F(NavigationTest, TheMeshFollowsHillsAsCloselyAsItIsTold) {
    run(R"(
        local ridge = build('ridge', {-9,-9,0, 0,-9,4, 9,-9,0, -9,9,0, 0,9,4, 9,9,0}, {0,1,4, 0,4,3, 1,2,5, 1,5,4})
        ridge:BuildVertexData()
        stand('ridge', Vec3:Set(0,0,0), Vec3:Set(1,1,1))
        nav:Build()
        map = add_map()
        map.tile_size, map.flags = 100, 0
        function height(distance, x)
            map.detail_sample_dist, map.detail_sample_max_error = distance, 1
            map:Build()
            return map:Raycast(Vec3:Set(x,1,9), Vec3:Set(x,1,-9), false).hit_point.z
        end)");
    ExpectScripts({{"height(0.89,0)<1", "true"},
                   {"math.abs(height(6,0)-4)<0.3", "true"},
                   {"math.abs(height(6,-4)-4*5/9)<0.3", "true"},
                   {"map:GetNearestPoint(Vec3:Set(0,1,4)).w", "1"}});
}

// The tiles beside a new one end where the ground ended, until they are updated.
TEST_F(NavigationTest, GrowsToAllSides) {
    run(R"(
        ground(0,0,0,20,20) build_map()
        sides, added, ways = {{12,0}, {-12,0}, {0,12}, {0,-12}}, 0, ''
        for _, at in ipairs(sides) do ground(at[1], at[2], 0, 4, 4) end
        nav:Build()
        for _, at in ipairs(sides) do if map:AddTile(Vec3:Set(at[1], at[2], 0)) then added = added + 1 end end
        for x = 0, 4 do for y = 0, 4 do map:UpdateTile(x, y, 0) end end
        for _, at in ipairs(sides) do ways = ways .. way(0, 0, at[1], at[2]) .. ' ' end)");
    ExpectScripts({{"added", "4"}, {"ways", "12.0 12.0 12.0 12.0 "}});
}

// Above them or below, on the same tile.
TEST_F(NavigationTest, NewStoreysLeaveTheOthersAsTheyAre) {
    run(R"(
        ground(0,0,0,20,20) build_map()
        function add(height)
            ground(0,0,height,20,20)
            nav:Build()
            map:AddTile(Vec3:Set(0.5,0.5,height))
            local found = ''
            for _, z in ipairs{-4, 0, 4} do found = found .. map:GetNearestPoint(Vec3:Set(0.5,0.5,z)).w end
            return found
        end)");
    ExpectScripts({{"add(4)", "011"}, {"add(-4)", "111"}, {"map:UpdateTile(2,2,0) and add(-4)", "111"}});
    // Ground that has moved keeps its tile, too.
    run("scn:RemoveObject(nil,false) ground(0,0,1,20,20) nav:Build() map:UpdateTile(2,2,0)");
    EXPECT_EQ(run("result=map:Raycast(Vec3:Set(0.5,0.6,2),Vec3:Set(0.5,0.6,0),true).tile_header.layer"), "0");
}

TEST_F(NavigationTest, RandomPointsLieEvenlyOnWhatTheWalkerCanUse) {
    run(R"(
        ground(-1.75,0,0,16.5,8) build_map()
        map.flags = 0
        map:Build()
        function count(points, left, right)
            local inside = 0
            for _, point in ipairs(points) do if point[1] > left and point[1] < right then inside = inside + 1 end end
            return inside
        end
        function share(points, left, right) return ('%.1f'):format(10 * count(points, left, right) / #points) end
        function around(x, y, radius)
            local points, outside = map:FindRandomPointsAround(Vec3:Set(x,y,0), radius, 1, 1000), 0
            for _, at in ipairs(points) do if (at[1]-x)^2 + (at[2]-y)^2 > (radius*1.01)^2 then outside = outside + 1 end end
            return #points .. ' ' .. outside
        end)");
    ExpectScripts({
        {"math.abs(share(map:FindRandomPoints(1,20000),-2,-0.4)-1)<0.11", "true"},
        {"math.abs(share(map:FindRandomPoints(1,20000),6,7)-0.3)<0.11", "true"}, // the last tile is narrow
        {"around(1,1,1)", "1000 0"},
        {"around(1,1,0.001)", "1000 0"},
        {"around(6,3,1/0)", "1000 0"},
        {"math.abs(share(map:FindRandomPointsAround(Vec3:Set(-2,0,0),3,1,20000),-2,9)-5)<0.11", "true"},
    });
    // A cell is enough, and a mask that was asked for before doesn't count.
    run(R"(
        vault = map:AddZone('vault', 5, 2)
        vault:AddSector()
        for _, at in ipairs{{0,0}, {1,0}, {1,1}, {0,1}} do vault:AddPoint(0, Vec3:Set(at[1],at[2],0)) end
        vault:UpdateOutline(0, 0.5)
        vault:BuildSector(0))");
    ExpectScripts({{"count(map:FindRandomPoints(2,500),-0.2,1.2)", "500"},
                   {"count(map:FindRandomPoints(1,500),-0.2,1.2)<80", "true"},
                   {"map:RemoveZone(vault) and #map:FindRandomPoints(2,500)", "0"}});
}
