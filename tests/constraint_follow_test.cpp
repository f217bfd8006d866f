// Constraints that keep their owner on the way of a route.
#include "objs/constraint/tuvo_constraint.h"
#include "objs/navigation/tuvo_route.h"
#include "objs/object/tuvo_objectupdate.h"
#include "tests/navigation_fixture.h"
#include "tests/script.h"

struct FollowTest : NavigationTest {
    FollowTest() {
        run(R"(
            ground(0,0,0,20,20) build_map()
            route = scn:AddRoute('route')
            start = route.object
            start.location, start.visible = Vec3:Set(-8,0,0), true
            function plan(x, y)
                route.route_type = Route.RouteType.kPathfinding
                local planning = route.pathfinding
                planning.map, planning.ability_mask, planning.end_point = map.uid, 1, Vec3:Set(x,y,0)
                start:Update(false, true)
            end
            scn:AddEmpty('owner')
            owner = scn:GetObject('owner')
            owner.visible = true
            function follow(kind)
                owner:RemoveConstraint(nil)
                cst = owner:AddConstraint('follow', Constraint.ConstraintType[kind])
                cst.enabled = true
                for _, member in ipairs{'follow_route', 'follow_rail', 'follow_limits'} do it = cst.data[member] or it end
                it.target = start.uid
                return it
            end
            function place(x, y, z)
                owner.location = Vec3:Set(x, y, z)
                owner:Update(false, true)
                local at, way = owner.model_matrix.r3, owner.acceleration
                return ('%.1f,%.1f,%.1f'):format(at.x, at.y, at.z)
            end)");
    }
};

TEST_F(FollowTest, StayOnTheirWay) {
    ExpectScripts({
        {"follow('kFollowRoute') and place(3,4,5)", "3.0,4.0,5.0"}, // it leads nowhere yet
        {"plan(8,0) or place(3,4,5)", "-8.0,0.0,0.0"},
        {"return (function() it.interpolation = 0.25 return place(3,4,5) end)()", "-4.0,0.0,0.0"},
        {"cst:Evaluate() and owner.acceleration.x", "-4"}, // the last step, though it stands still now
        {"return (function() it.interpolation = 2 return place(3,4,5) end)()", "8.0,0.0,0.0"},
        {"follow('kFollowRail') and place(3,4,5)", "3.0,0.0,0.0"},
        {"follow('kFollowLimits') and place(3,4,0)", "3.0,0.0,0.0"},
        {"return (function() it.weight = 0 return place(30,0,0) end)()", "8.0,0.0,0.0"},
        {"return (function() it.target = owner.uid return place(30,0,0) end)()", "30.0,0.0,0.0"},
    });
    // A way that ends where it begins is a place, too.
    run("plan(-8,0)");
    auto *route = ObjectGetData<Route>(SceneGetObject(*scene(), "route"));
    if (RouteGetPointCount(route) < 2) {
        MapPath &way = route->pathfinding->map_path;
        way.point_count = 2;
        way.points[0].point = way.points[1].point = {-8, 0, 0};
    }
    for (const char *kind : {"kFollowRoute", "kFollowRail", "kFollowLimits"}) {
        EXPECT_EQ(RunScript(lvm->state, std::string("follow('") + kind + "') and place(3,4,5)"),
                  "-8.0,0.0,0.0")
            << kind;
    }
}
