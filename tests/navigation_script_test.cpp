#include "tests/navigation_fixture.h"
#include "tests/script.h"

TEST_F(NavigationTest, WhatScriptsSee) {
    run("map=add_map('Walk') other=add_map('Run') box=nav:AddObstacle('Box',Vec3:Set(1,2,3),4,5,1)");
    ExpectScripts({
        {"scn.navigation.scene.asset.name", "level"},
        {"userdata_equals(scn:AddNavigation(),nav)", "true"},
        {"map.cap..other.cap..nav:AddMap('x',-1).cap..nav:AddMap('x',1).cap", "1241"},
        {"nav:RemoveMapAt(9)", "false"},
        {"nav:SwapMap(0,1) and nav:GetMapAt(0).name", "Run"},
        {"nav:GetMap('Walk').name", "Walk"},
        {"nav:AddAbility('a',-1).cap", "2"},
        {"nav:AddAbility('b',5).cap", "5"},
        {"nav:GetAbilityAt(256).name", "walk"},
        {"box.height..box.radius", "45"},
        {"box.location.z", "3"},
        {"map.tile_size", "20"},
        {"map:GetPath(Vec3:Set(0,0,0),Vec3:Set(0,0,0),1,0,0,false):GetMapPoint(3).ability_mask", "-1"},
        {"Map.MapPathOption.kAllCrossing+Map.MapPointFlags.fConnection", "6"},
        {"Navigation.DrawMode.fDrawEnabled", "512"},
        {"#map:FindRandomPoints(1,5)", "0"},
        {"map:AddZone('a',5,1).type..map:AddZone('b',5,1).type..map:AddZone('c',0,1).type", "512"},
        {"map:RemoveZoneAt(-1) and map.zone_count", "0"},
        // The type of ground without a zone is the last that one gets.
        {"return (function() for i=1,62 do map:AddZone('a',0,1) end return map:AddZone('b',0,1).type end)()",
         "64"},
        {"return (function() while map.zone_count<254 do map:AddZone('a',0,1) end return map:AddZone('b',0,1).type end)()",
         "63"},
        {"raises(function() nav:GetMapAt(-1) end)", "[string \"test\"]:1: number must not be negative"},
        {"raises(function() map.cap=1 end)", "1: This variable is immutable"},
        {"raises(function() map:AddTile(1) end)",
         "1: Error in Map::AddTile (arg 2), expected 'vec3 const' got 'number'"},
        {"raises(function() Map.SetData(nil,'',0) end)",
         "[string \"test\"]:1: There is no Map to fill: the first argument is nil."},
    });
    // The names of maps, zones, connections and obstacles are taken by their own records too.
    run("map.name='Walk' box.name='Box' walker.name='walk' box.map_mask=6 box.map_mask=-2");
    ExpectScripts({{"map.name..box.name..walker.name", "Walk0Box0walk"}, {"box.map_mask", "5"}});
    run("nav.draw_mode=5 nav.draw_mode=2 nav.draw_mode=-4");
    ExpectScripts({{"nav.draw_mode", "3"}});
}

TEST_F(NavigationTest, SaysWhenThereAreMoreAbilitiesThanGroundKnows) {
    run("for i=2,16 do nav:AddAbility('a'..i,-1) end");
    EXPECT_EQ(log().find("is of no use"), std::string::npos);
    run("nav:AddAbility('one too many',-1)");
    EXPECT_THAT(log(), testing::HasSubstr("Ability \"one too many\" is of no use: ground and ways know 16"));
}

TEST_F(NavigationTest, AnAbilityLeavesNothingBehind) {
    run("map=add_map() swim=nav:AddAbility('swim',4) fly=nav:AddAbility('fly',8) nav:SetDefaultAbility(swim) "
        "zone=map:AddZone('a',0,13) link=map:AddConnection('b',Vec3:Set(0,0,0),Vec3:Set(1,0,0),1,true,6) "
        "nav:RemoveAbility(swim)");
    ExpectScripts({{"zone.ability_mask", "9"},
                   {"link.ability_mask", "2"},
                   {"nav.ability_default.name", "fly"},
                   {"nav:RemoveAbility(fly) and nav.ability_default.name", "walk"},
                   {"nav:RemoveAbilityAt(-1) and nav.ability_default", "nil"}});
}
