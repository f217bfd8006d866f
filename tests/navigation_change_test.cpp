// What changes the ways of a map that is built.
#include "objs/navigation/tuvo_maptiles.h"
#include "tests/navigation_fixture.h"
#include "tests/script.h"

TEST_F(NavigationTest, ObstaclesBarTheWayWhileTheyStandThere) {
    run("ground(0,0,0,20,20) box(0,6,0,1,8,2) box(0,-6,0,1,8,2) build_map()"
        "door=nav:AddObstacle('door',Vec3:Set(0,0,0),2,3,map.cap)");
    ExpectScripts({
        {"way(-5,0,5,0)", "10.0"}, // until the updates come round to the tiles
        {"nav:Sync()", "nil"},
        {"way(-5,0,5,0)", "none"},
        {"nav:GetObstacleAtLocation(Vec3:Set(2.9,2.9,1)).name", "door"},
        {"nav:GetObstacleAtLocation(Vec3:Set(3,0,1))", "nil"},
    });
    run("before=map.obstacle_revision door.location.x=-7 after=map.obstacle_revision-before nav:Sync()");
    ExpectScripts({{"after", "2"}, {"way(-2,0,5,0)", "7.0"}});
    run("door.location=Vec3:Set(0,0,0) nav:Sync()");
    ExpectScripts({{"way(-5,0,5,0)", "none"}});
    run("map:Build()"); // knows of what stands there
    ExpectScripts({{"way(-5,0,5,0)", "none"}});
    run("door.map_mask=-map.cap nav:Sync()");
    ExpectScripts({{"way(-5,0,5,0)", "10.0"}, {"door.map_mask", "0"}});
    run("door.map_mask=map.cap nav:Sync() nav:RemoveObstacle(door) nav:Sync()");
    ExpectScripts({{"way(-5,0,5,0)", "10.0"}});
}

TEST_F(NavigationTest, AnObstacleMayBeLargerThanManyTiles) {
    run("ground(0,0,0,60,60) build_map() nav:AddObstacle('lake',Vec3:Set(0,0,0),1,25,map.cap) nav:Sync()");
    ExpectScripts({{"way(-28,-28,20,0)", "none"}, {"way(-28,-28,28,-28)", "56.0"}});
    run("for _,size in ipairs{1e30,1/0,0/0,-5} do nav:AddObstacle('x',Vec3:Set(size,0,0),size,size,-2) "
        "nav:AddObstacle('x',Vec3:Set(0,0,0),size,1,-2) nav:AddObstacle('x',Vec3:Set(0,0,size),1,1,-2) end "
        "nav:Sync()"); // for another map
    ExpectScripts({{"way(-28,-28,28,-28)", "56.0"}});
    run("sky=nav:AddObstacle('sky',Vec3:Set(0,0,0),1e30,1e30,map.cap) nav:Sync()");
    ExpectScripts({{"way(-28,-28,28,-28)", "none"}});
    run("nav:AddObstacle('odd',Vec3:Set(0/0,0,0),0/0,0/0,map.cap) nav:RemoveObstacle(sky) nav:Sync()");
    ExpectScripts({{"way(-28,-28,28,-28)", "56.0"}});
}

TEST_F(NavigationTest, WaysLeadOnToATileAddedLater) {
    run("old=ground(0,0,0,8,8) build_map() ground(6,2,0,4,4) nav:Build()");
    EXPECT_EQ(run("result=map:AddTile(Vec3:Set(6,2,0))"), "true");
    EXPECT_EQ(run("result=way(2,2,6,2)"), "4.0");
    // Who only has the new ground at hand loses none of the old.
    run("old.selected=false ground(6,-2,0,5,4) nav:Build()");
    EXPECT_EQ(run("result=map:AddTile(Vec3:Set(6,-2,0))"), "true");
    EXPECT_EQ(run("result=way(-3,-2,3,-2)"), "6.0");
}

TEST_F(NavigationTest, ZonesAskForAbilitiesAndHaveAPrice) {
    run(R"(
        ground(0,0,0,20,20) build_map()
        function add_zone(name, type, mask, x, y, width, depth)
            local zone = map:AddZone(name, type, mask)
            local sector = zone:AddSector()
            for _, c in ipairs{{-1,-1}, {1,-1}, {1,1}, {-1,1}, {0,0}} do
                zone:AddPoint(sector, Vec3:Set(x + c[1] * width / 2, y + c[2] * depth / 2, 0))
            end
            zone:UpdateOutline(sector, 0.5)
            zone:BuildSector(sector)
            return zone
        end
        ground_price = add_zone('ground', 63, 1, 0, 0, 0.1, 0.1)
        ground_price.cost = 1
        mud = add_zone('mud', 5, 1, 0, 0, 4, 12)
        mud.cost = 10)");
    ExpectScripts({
        {"way(-5,0,5,0)+0>14", "true"},
        {"map:Raycast(Vec3:Set(0.1,2,1),Vec3:Set(0.1,2,-1),true).area_id", "5"},
        {"map:GetZoneAtLocation(Vec3:Set(0,2,0)).name", "mud"},
        {"mud:GetSectorAt(0).point_count", "4"},
    });
    run("mud.cost=1");
    ExpectScripts({{"way(-5,0,5,0)", "10.0"}});

    // Who can't swim goes round the water, whatever the way costs.
    run("water=add_zone('water',6,2,3,0,1,20) water.cost=1");
    ExpectScripts({{"way(-5,0,5,0)", "none"}, {"way(-5,0,5,0,3)", "10.0"}});
    run("swim=nav:AddAbility('swim',2) revision=map.zone_revision map:RemoveZone(water)");
    ExpectScripts({{"way(-5,0,5,0)", "10.0"},
                   {"map.zone_revision-revision", "1"},
                   {"map:GetZoneByType(5).name", "mud"}, // which keeps its mark
                   {"map:Raycast(Vec3:Set(0.1,2,1),Vec3:Set(0.1,2,-1),true).area_id", "5"}});

    // A sector that moves takes its mark along.
    run("local s=mud:AddSector() mud:AddPoint(s,Vec3:Set(7,7,0)) mud:AddPoint(s,Vec3:Set(9,7,0)) "
        "mud:AddPoint(s,Vec3:Set(9,9,0)) mud:UpdateOutline(s,1) mud:BuildSector(s) mud:RemoveSectorAt(0)");
    ExpectScripts({{"map:Raycast(Vec3:Set(0.1,2,1),Vec3:Set(0.1,2,-1),true).area_id", "63"},
                   {"map:Raycast(Vec3:Set(8.5,7.5,1),Vec3:Set(8.5,7.5,-1),true).area_id", "5"}});
}

// Wherever the floor lies within its cell, and in whatever order map and zone are built.
TEST_F(NavigationTest, FlatZonesMarkTheGround) {
    run(R"(
        map = add_map()
        unmarked, left = 0, 0
        for i = 0, 30 do
            local height = i * 0.03
            local floor, deep = ground(0,0,height,8,8), ground(20,0,-1.05,2,2)
            nav:Build()
            deep.selected = false
            if i % 2 == 0 then map:Build() end
            local mud = map:AddZone('mud', 5, 1)
            mud:AddSector()
            mud:CreateOutline(0)
            mud:BuildSector(0)
            if i % 2 == 1 then map:Build() end
            local function area() return map:Raycast(Vec3:Set(1,1,height+1), Vec3:Set(1,1,height-1), false).area_id end
            if area() ~= 5 then unmarked = unmarked + 1 end
            map:RemoveZone(mud)
            if area() ~= 63 then left = left + 1 end
            floor.selected = false
        end)");
    ExpectScripts({{"unmarked", "0"}, {"left", "0"}});
}

// Of a road and a bridge over it, each has its own.
TEST_F(NavigationTest, ZonesAndObstaclesKeepToTheirStorey) {
    run(R"(
        ground(0,0,0,20,6) ground(0,0,3,6,20) build_map()
        function area(z) return map:Raycast(Vec3:Set(0.1,0.1,z+1), Vec3:Set(0.1,0.1,z-1), true).area_id end
        function add_zone(type, z)
            local zone = map:AddZone('zone', type, 1)
            zone:AddSector()
            for _, c in ipairs{{-2,-2}, {2,-2}, {2,2}, {-2,2}} do zone:AddPoint(0, Vec3:Set(c[1], c[2], z)) end
            zone:UpdateOutline(0, 0)
            zone:BuildSector(0)
        end
        function over() return way3(Vec3:Set(0,-9,3), Vec3:Set(0,9,3)) end
        add_zone(5, 0))");
    ExpectScripts({{"area(0)..' '..area(3)", "5 63"}, {"add_zone(6,3) or area(0)..' '..area(3)", "5 6"}});
    run("cart=nav:AddObstacle('cart',Vec3:Set(0,0,0),1.5,4,map.cap) nav:Sync()");
    ExpectScripts({{"way(-9,0,9,0)", "none"}, {"over()", "18.0"}});
    run("cart.location=Vec3:Set(0,0,3) nav:Sync()");
    ExpectScripts({{"way(-9,0,9,0)", "18.0"}, {"over()", "none"}});
}

TEST_F(NavigationTest, AnOutlineGoesRoundWhatIsSelected) {
    run("ground(0,0,0,20,20).selected=false house=box(3,3,0,4,2,3) build_map() zone=map:AddZone('house',0,1) "
        "zone:AddSector()");
    ExpectScripts({
        {"zone:CreateOutline(0)", "true"},
        {"zone:GetSectorAt(0).point_count", "4"},
        {"zone:GetSectorAt(0).min.y..' '..zone:GetSectorAt(0).max.y", "0 3"},
        {"zone:UpdateOutline(0,-0.5)", "true"},
        {"zone:UpdateOutline(0,-0.5)", "true"},
        {"zone:GetSectorAt(0).min.y..' '..zone:GetSectorAt(0).max.y", "-0.5 3.5"},
        {"zone:CreateOutline(1)", "false"},
    });
}

// Ladders lead to other storeys, ferries across as many tiles as they like.
TEST_F(NavigationTest, ConnectionsJoinWhatLiesApart) {
    run("ground(-30,0,0,10,10) ground(30,0,0,10,10) ground(30,0,3,10,10) build_map()"
        "ferry=map:AddConnection('ferry',Vec3:Set(-26,0,0),Vec3:Set(26,0,0),0.5,false,1)");
    ExpectScripts({{"way(-33,0,33,0)", "66.0"}, {"way(33,0,-33,0)", "none"}});
    run("ferry.bidirectional=true");
    ExpectScripts({{"way(33,0,-33,0)", "66.0"}, {"way3(Vec3:Set(-33,0,0),Vec3:Set(33,0,3))", "none"}});
    EXPECT_EQ(run("local p=map:GetPath(Vec3:Set(-33,0,0),Vec3:Set(33,0,0),1,99,0,false) "
                  "result=p:GetPoint(1).x..' '..p:GetPoint(2).x"),
              "-26 26");

    run("ladder=map:AddConnection('ladder',Vec3:Set(28,2,0),Vec3:Set(28,2,3),0.5,true,2)");
    ExpectScripts({{"way3(Vec3:Set(-33,0,0),Vec3:Set(33,0,3))", "none"},
                   {"way3(Vec3:Set(-33,0,0),Vec3:Set(33,0,3),3)~='none'", "true"},
                   {"map:GetConnectionAtLocation(Vec3:Set(28,2,3.2)).name", "ladder"}});

    // Either end may be built anew, and searches only follow what is there.
    run("crate=nav:AddObstacle('crate',Vec3:Set(33,3,0),1,0.5,map.cap) nav:Sync()");
    ExpectScripts({{"way(-33,0,33,0)", "66.0"}, {"way(33,0,-33,0)", "66.0"}});
    run("crate.location=Vec3:Set(26,0,0) crate.radius=1 nav:Sync()");
    ExpectScripts({{"way(-33,0,33,0)", "none"}, {"way(33,0,-33,0)", "none"}});
    run("nav:RemoveObstacle(crate) nav:Sync() ferry.end_point.x=200");
    ExpectScripts({{"way(-33,0,33,0)", "none"}, {"way(33,0,-33,0)", "none"}});
    run("ferry.end_point=Vec3:Set(27,3,0)");
    ExpectScripts({{"way(-33,0,33,0)~='none'", "true"}});
    run("revision=map.connection_revision map:RemoveConnection(ferry)");
    ExpectScripts({{"way(-33,0,33,0)", "none"}, {"map.connection_revision-revision", "1"}});
}

// Either end finds the ground that is nearest within the radius, on whichever tile.
TEST_F(NavigationTest, ConnectionsFindTheirGround) {
    run(R"(
        ground(0,0,0,20,20) ground(0,0,4,20,20) build_map()
        function climb(from, to, radius)
            local ladder = map:AddConnection('ladder', from, to, radius, true, 1)
            local length = way3(Vec3:Set(-8,0,0), Vec3:Set(8,0,4))
            map:RemoveConnection(ladder)
            return tostring(length ~= 'none') .. way3(Vec3:Set(-8,0,0), Vec3:Set(8,0,4))
        end)");
    ExpectScripts({
        {"climb(Vec3:Set(0,0,0),Vec3:Set(0,0,4),0)", "truenone"},
        {"climb(Vec3:Set(-10.3,0,0),Vec3:Set(0,10.3,4),1)", "truenone"}, // beyond the edge
        {"climb(Vec3:Set(-10.3,0,0),Vec3:Set(0,10.3,4),0.1)", "falsenone"},
        {"climb(Vec3:Set(-90,0,0),Vec3:Set(0,90,4),3e4)", "truenone"},
        {"climb(Vec3:Set(-90,0,0),Vec3:Set(0,90,4),1/0)", "truenone"},
        {"climb(Vec3:Set(0,0,0),Vec3:Set(0/0,0,4),1)", "falsenone"},
        {"climb(Vec3:Set(0,0,0),Vec3:Set(0,0,4),0/0)", "falsenone"},
        {"climb(Vec3:Set(0,0,0),Vec3:Set(0,0,9),1)", "falsenone"},
    });
}

TEST_F(NavigationTest, WaysGoOnInOtherMapsFromAJunction) {
    run(R"(
        west = ground(-10,0,0,20,10) nav:Build() map = add_map('west') map:Build()
        west.selected = false ground(10,0,0,20,10) nav:Build() east = add_map('east') east:Build()
        gate = map:AddZone('gate', 0, 1)
        local sector = gate:AddSector()
        for _, c in ipairs{{-2,-1}, {-0.5,-1}, {-0.5,1}, {-2,1}} do gate:AddPoint(sector, Vec3:Set(c[1], c[2], 0)) end
        gate:UpdateOutline(sector, 0.5)
        gate:BuildSector(sector)
        function last(stitch)
            local p = map:GetPath(Vec3:Set(-15,0,0), Vec3:Set(15,2,0), 1, 99, 0, stitch)
            return p.point_count > 0 and p:GetPoint(p.point_count - 1).x or 'none'
        end)");
    EXPECT_EQ(run("result=last(true)"), "none"); // the gate is no junction yet
    run("gate.junction=true");
    EXPECT_EQ(run("result=last(false)"), "none");
    EXPECT_EQ(run("result=last(true)"), "15");
    run("east.walkable_radius=2"); // another kind of walker
    EXPECT_EQ(run("result=last(true)<0"), "true");
}

// Changes in any order leave what a fresh build gives.
TEST_F(NavigationTest, ManyChangesLeaveWhatAFreshBuildGives) {
    run(R"(
        ground(0,0,0,40,40) ground(0,0,3,20,20) build_map()
        local seed = 1
        local function random(n) seed = seed * 16807 % 2147483647 return seed % n end
        local function place() return Vec3:Set(random(40) - 20, random(40) - 20, random(2) * 3) end
        for i = 1, 12 do map:AddConnection('c' .. i, place(), place(), 0.5 + random(2), random(2) == 1, 1) end
        for i = 1, 30 do nav:AddObstacle('o' .. i, place(), 1 + random(3), random(30) / 10, map.cap) end
        nav:AddAbility('swim', 2)
        for i = 1, 20 do
            local zone, at = map:AddZone('z' .. i, 56 + i, 1), place() -- also 63 and above
            zone:AddSector()
            for k = 0, 3 do zone:AddPoint(0, Vec3:Set(at.x + k % 2 * 5, at.y + math.floor(k / 2) * 5, at.z)) end
            zone:UpdateOutline(0, 0.5)
            zone:BuildSector(0)
        end
        for i = 1, 400 do
            local what = random(6)
            if what == 0 then map:GetConnectionAt(random(12)).start_point = place()
            elseif what == 1 then map:GetConnectionAt(random(12)).end_point = place()
            elseif what == 2 then nav:GetObstacleAt(random(30)).location = place()
            elseif what == 3 then map:UpdateTile(random(10), random(10), random(2))
            elseif what == 4 then
                local zone = map:GetZoneAt(random(20))
                zone.ability_mask = 0
                zone.ability_mask = 1 + random(3)
            else map:Update() end
            map:GetPath(place(), place(), 1, 512, 0, false)
        end
        nav:Sync()
        function all_ways()
            local text = ''
            for i = 1, 60 do
                seed = i * 7919
                local at = place()
                local ray = map:Raycast(Vec3:Set(at.x, at.y, at.z + 1), Vec3:Set(at.x, at.y, at.z - 1), false)
                text = text .. way3(place(), place(), 1 + i % 3) .. ' ' .. ('abcd'):sub(ray.poly_flags + 1)
            end
            return text:gsub('[%d.]+', 'way')
        end
        before = all_ways()
        map:Build())");
    EXPECT_EQ(run("result=before==all_ways() and before:find('way')~=nil"), "true")
        << run("result=before..'\\n'..all_ways()");
}
