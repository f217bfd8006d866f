// A line through the world that other objects follow: a path asset that stands where the route's object does,
// or the way from there to an end point, planned on a map. That is planned anew when either end comes nearer
// or goes farther, when both move, and, if its flags say so, when obstacles, zones or connections change.
#pragma once

#include "objs/curve/tuvo_curve.h"
#include "objs/curve/tuvo_path.h"
#include "objs/navigation/tuvo_map.h"
#include "objs/object/tuvo_object.h"

#include <array>

enum RouteType : int32_t { kManualPath, kPathfinding }; // the object's subkind

enum PathfindingOption : int32_t {
    fConnectionUpdate = 1, // this and the next two: plan anew when any of the map's changes
    fObstacleUpdate = 2,
    fZoneUpdate = 4,
    fStitchPath = 8,
    fSmoothPath = 16,
};

struct Pathfinding {
    uint32_t map = 0;    // its uid
    uint32_t target = 0; // the uid of an object that the end point follows
    vec3 end_point;
    int32_t ability_mask = 0; // of the walker
    uint16_t max_points = 64;
    int32_t option = kStandard;
    int32_t flags = 0;
    float distance = 0; // from the object to the end point, as the crow flies, when the way was planned
    vec3 planned_start, planned_end; // where these were then
    MapPath map_path;
    Curve curves[3];       // of the way's x, y and z, over the fraction of its length
    uint8_t fps = 0;       // how often a second changes of the map count at most; 0 for always
    double build_time = 0; // of the App, when they counted last
    std::array<uint32_t, 3> seen_revisions = {}; // of the map then
    bool is_provisional = false;                 // the map wasn't finished when the way was planned
    bool has_bounds = false;                     // the object's are those of this way
};

struct Route {
    Object *object = nullptr; // owner
    AssetUse<Path> path;      // of a manual route
    Pathfinding *pathfinding = nullptr;
    float length = 0; // 0 while it isn't known
};

Route *RouteNew(Object *object, int route_type);
void RouteFree(Route *route);
void RouteSetRouteType(Route *route, int type);
bool RouteSetPath(Route *route, Path *path); // false, and it has none, while it plans its way
void RouteUpdateBounds(Route *route, Object *object);
void RouteUpdate(Route *route);
void RouteWriteLua(const Route *route, LuaText *text); // as "rot"

bool RouteBuildPath(Route *route); // also for ground that was built anew; false without a map
float RouteGetLength(Route *route, bool force);
uint32_t RouteGetPointCount(const Route *route);

// Points have an ability mask of -1 where there is none.
MapPoint RouteGetPointAt(const Route *route, uint16_t index);
MapPoint RouteEvaluate(const Route *route, float total, float position); // at that part of the total
MapPoint RouteGetClosestPoint(const Route *route, vec3 location);
int RouteGetClosestPointIndex(const Route *route, vec3 location); // -1 for none; planned: of four a point
vec3 RouteGetMinBounds(const Route *route);                       // of its points, in the world
vec3 RouteGetMaxBounds(const Route *route);
