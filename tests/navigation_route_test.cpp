#include "objs/base/tuvo_run.h"
#include "objs/navigation/tuvo_route.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "tests/navigation_fixture.h"
#include "tests/script.h"
#include "tests/written.h"

struct RouteTest : NavigationTest {
    RouteTest() {
        run(R"(
            ground(0,0,0,20,20) build_map()
            route = scn:AddRoute('route')
            start = route.object
            start.location, start.visible = Vec3:Set(-8,0,0), true
            function plan()
                route.route_type = Route.RouteType.kPathfinding
                local planning = route.pathfinding
                planning.map, planning.ability_mask, planning.end_point = map.uid, 1, Vec3:Set(8,0,0)
                start:Update(false, true)
                return planning
            end)");
    }
    ~RouteTest() override { app_run.stats = {}; }
    static void update(float seconds) {
        app_run.stats.app_time += seconds;
        SceneUpdate(scene());
        NavigationUpdate(scene()->navigation);
    }
};

TEST_F(RouteTest, LeadsFromItsObjectToTheEnd) {
    ExpectScripts({
        {"route.route_type", "0"},
        {"route.pathfinding", "nil"},
        {"route:BuildPath()", "false"},
        {"route:GetPointCount()..route:GetLength(true)..route:Evaluate(1,0.5).ability_mask", "00-1"},
        {"plan().max_points", "64"},
        {"route:GetPointCount()", "2"},
        {"route:GetLength(false)", "16"},
        {"route:Evaluate(16,4).point.x", "-4"},
        {"route:Evaluate(0,0).point.x", "-8"},
        {"route:GetClosestPoint(Vec3:Set(2,5,0)).point.x", "2"},
        {"route:GetClosestPoint(Vec3:Set(9,5,0)).point.x", "8"},
        {"route:GetClosestPointIndex(Vec3:Set(-8,5,0))", "0"},
        {"route:GetPointAt(1).point.x", "8"},
        {"route:GetPointAt(2).ability_mask", "-1"},
        {"start.bounds.min.x..' '..start.bounds.max.x", "-8 8"},
    });
    // Nobody follows a way that leads nowhere, nor loses one because the map is gone.
    run("route.pathfinding.map=1");
    ExpectScripts({{"route:BuildPath()", "false"}, {"route:Evaluate(16,4).point.x", "-4"}});
    run("route.pathfinding.map=map.uid route.pathfinding.end_point=start.location");
    ExpectScripts({{"route:BuildPath()", "true"}, {"route:Evaluate(1,0.5).point.x", "-8"}});
    run("kept=route.pathfinding route.route_type=7");
    ExpectScripts({{"route.route_type", "0"}, {"route.pathfinding", "nil"}});
}

TEST_F(RouteTest, PlansAnewWhenSomethingChanges) {
    run("plan().flags=Route.PathfindingOptions.fZoneUpdate box=nav:AddObstacle('box',Vec3:Set(0,0,0),2,2,map.cap)");
    update(1);
    EXPECT_EQ(run("result=route:GetPointCount()"), "2"); // the tiles wait for the updates
    for (int i = 0; i < 9; ++i) update(1);
    EXPECT_GT(std::stod(run("result=route:GetLength(false)")),
              16.5); // and it looked again when they were done
    run("route.pathfinding.fps=4 box.location.x=50");
    for (int i = 0; i < 9; ++i) update(0.01f);
    EXPECT_GT(std::stod(run("result=route:GetLength(false)")), 16.5);
    update(1);
    EXPECT_EQ(run("result=route:GetLength(false)"), "16");

    run("goal=scn:AddEmpty('goal') goal.visible=true goal.location=Vec3:Set(-8,7,0) route.pathfinding.target=goal.uid");
    update(0);
    update(0);
    EXPECT_EQ(run("result=route:GetLength(false)"), "7");
}

// As when a squad is put elsewhere.
TEST_F(RouteTest, PlansAnewWhenBothEndsMove) {
    run("plan() start.location=Vec3:Set(-8,5,0) route.pathfinding.end_point=Vec3:Set(8,5,0) start:Update(false,true) "
        "start:UpdateBounds(false,true)");
    ExpectScripts({{"route:GetPointAt(0).point.y", "5"}, {"route:GetPointAt(1).point.y", "5"}});
}

TEST_F(RouteTest, FollowsATargetRoundItsStart) {
    run("plan() start.location=Vec3:Set(0,0,0) start:Update(false,true)");
    run("route.pathfinding.end_point=Vec3:Set(0,8,0) start:Update(false,true)");
    EXPECT_EQ(run("result=route:GetPointAt(1).point.y"), "8");
}

TEST_F(RouteTest, ComesBackAsItWasSaved) {
    run("plan().flags=18");
    std::string saved = WrittenText(SceneWriteLua, scene());
    EXPECT_THAT(saved, testing::HasSubstr("local rot=obj.data.route\nrot.pathfinding.map="));
    run("scn:RemoveObject(nil,false) " + saved + " _G.copy=scn:GetObjectAt(scn.object_count-1).data.route");
    ExpectScripts({{"copy.pathfinding.flags", "18"}, {"copy.length", "16"}, {"copy:BuildPath()", "true"}});
}

TEST_F(RouteTest, LeadsWhoFollowsIt) {
    run(R"(
        start.location = Vec3:Set(0, 0, 0)
        start:Update(false, true)
        Lib:AddAsset('way', Asset.AssetType.kPath)
        way = Path.New('way')
        function lead(...)
            Path.SetData(way, ('\0'):rep(6 * select('#', ...)), 6 * select('#', ...))
            for i = 1, select('#', ...), 2 do
                way:SetPointAt((i - 1) / 2, Vec3:Set(select(i, ...), select(i + 1, ...), 0))
            end
            route:SetPath(way)
        end
        owner = scn:AddEmpty('owner') and scn:GetObject('owner')
        owner.visible = true
        function follow(kind, member)
            owner:RemoveConstraint(nil)
            cst = owner:AddConstraint('follow', Constraint.ConstraintType[kind])
            cst.enabled, it = true, cst.data[member]
            it.target = start.uid
        end
        function place(x, y, z)
            owner.location = Vec3:Set(x, y, z)
            owner:Update(false, true)
            local at = owner.model_matrix.r3
            return ('%.3f,%.3f,%.3f'):format(at.x, at.y, at.z)
        end
        follow('kFollowRoute', 'follow_route'))");
    ExpectScripts({
        {"place(3,4,5)", "3.000,4.000,5.000"}, // it leads nowhere yet
        {"lead(0,0, 10,0, 10,10) or place(3,4,5)", "0.000,0.000,0.000"},
        {"return (function() it.interpolation = 0.25 return place(3,4,5) end)()", "5.000,0.000,0.000"},
        {"cst:Evaluate() and owner.acceleration.x", "-5"}, // the last step, though it stands still now
        // Around the corner, slowly.
        {"return (function() for i = 1, 20 do it.interpolation = 0.5 + 0.0005 * i place(3,4,5) end"
         " cst:Evaluate() return owner.acceleration.x == 0 and owner.acceleration.y < 0 end)()",
         "true"},
        {"return (function() it.interpolation = 1.5 return place(3,4,5) end)()", "10.000,10.000,0.000"},
        // Along the road as it is now.
        {"return (function() it.interpolation = 0.75 way:SetPointAt(2, Vec3:Set(30,0,0)) return place(3,4,5) end)()",
         "22.500,0.000,0.000"},
        {"return (function() start.scale = Vec3:Set(2,2,2) start:Update(false,true) return place(3,4,5) end)()",
         "45.000,0.000,0.000"},
        {"return (function() start.scale = Vec3:Zero() start.location = Vec3:Set(7,7,0) start:Update(false,true)"
         " follow('kFollowRail', 'follow_rail') return place(3,4,5) end)()",
         "7.000,7.000,0.000"},
        {"return (function() start.scale, start.location = Vec3:One(), Vec3:Zero() start:Update(false,true) end)()",
         "nil"},
        {"lead(0,0, 10,0, 10,10)", "nil"},
        {"follow('kFollowRail', 'follow_rail') or place(3,4,5)", "3.000,0.000,0.000"},
        {"lead(-5,-5, 5,-5, 5,5, -5,5, -5,-5)", "nil"},
        {"follow('kFollowLimits', 'follow_limits') or place(3,4,0)", "2.559,4.265,0.000"},
        {"place(8,1,0)", "5.000,1.000,0.000"},
        {"return (function() it.weight = 0 return place(-20,0,0) end)()", "-5.000,0.000,0.000"},
        {"return (function() it.target = owner.uid return place(-20,0,0) end)()", "-20.000,0.000,0.000"},
        // All in one place, which then is the way.
        {"lead(7,7, 7,7, 7,7)", "nil"},
        {"follow('kFollowRoute', 'follow_route') or place(3,4,5)", "7.000,7.000,0.000"},
        {"follow('kFollowRail', 'follow_rail') or place(3,4,5)", "7.000,7.000,0.000"},
        {"follow('kFollowLimits', 'follow_limits') or place(3,4,5)", "7.000,7.000,0.000"},
        // One that plans its way keeps them within it, too, though it has no target.
        {"return (function() plan() it.weight = 0 return place(30,0,0) end)()", "8.000,0.000,0.000"},
    });
}
