#include "objs/navigation/tuvo_route.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kRoute[] = {
    number("length", &Route::length).saved(),
    reference("object", &Route::object),
    reference("path", &Route::path),
    reference("pathfinding", &Route::pathfinding),
    property(
        "route_type", "RouteType", +[](Route *route) { return route->object->data.subkind; },
        RouteSetRouteType),

    method("SetPath", [](Route *route, Path *path) { RouteSetPath(route, path); }),
    method("BuildPath", RouteBuildPath),
    method("GetClosestPoint", RouteGetClosestPoint),
    method("GetClosestPointIndex", RouteGetClosestPointIndex),
    method("Evaluate", RouteEvaluate).expects("float const,float const"),
    method("GetPointAt", RouteGetPointAt),
    method("GetPointCount", RouteGetPointCount),
    method("GetLength", RouteGetLength),
};

static const ScriptMember kPathfindingMembers[] = {
    uid("map", &Pathfinding::map).saved(),
    uid("target", &Pathfinding::target).saved(),
    copy("end_point", &Pathfinding::end_point).saved(),
    number("distance", &Pathfinding::distance),
    number("ability_mask", &Pathfinding::ability_mask).saved(),
    number("max_points", &Pathfinding::max_points).saved(),
    number("option", &Pathfinding::option).expects("MapPathOption").saved(),
    flags("flags", &Pathfinding::flags).saved(),
    number("fps", &Pathfinding::fps).saved(),
};

static const ScriptClass kClasses[] = {
    script_class<Route>("Route", kRoute),
    script_class<Pathfinding>("Pathfinding", kPathfindingMembers),
};

static const ScriptConstant kRouteType[] = {{"kManualPath", kManualPath}, {"kPathfinding", kPathfinding}};
static const ScriptConstant kPathfindingOptions[] = {
    {"fConnectionUpdate", fConnectionUpdate},
    {"fObstacleUpdate", fObstacleUpdate},
    {"fZoneUpdate", fZoneUpdate},
    {"fStitchPath", fStitchPath},
    {"fSmoothPath", fSmoothPath},
};

static const ScriptGroup kGroups[] = {
    {"_kRouteType", "RouteType", kRouteType},
    {"_fPathfindingOptions", "PathfindingOptions", kPathfindingOptions},
};

extern const ScriptModule kRouteModule = {.name = "Route", .classes = kClasses, .groups = kGroups};
