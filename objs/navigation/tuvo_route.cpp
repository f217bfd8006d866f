#include "objs/navigation/tuvo_route.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_hit.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"

Route *RouteNew(Object *object, int route_type) {
    Route *route = new Route{.object = object};
    RouteSetRouteType(route, route_type);
    return route;
}

static void free_pathfinding(Route *route) {
    if (route->pathfinding) RefFree(std::exchange(route->pathfinding, nullptr));
}

void RouteFree(Route *route) {
    free_pathfinding(route);
    RefFree(route);
}

void RouteSetRouteType(Route *route, int type) {
    route->object->data.subkind = type == kPathfinding ? kPathfinding : kManualPath;
    if (type != kPathfinding) {
        free_pathfinding(route);
    } else if (!route->pathfinding) {
        route->pathfinding = new Pathfinding;
    }
    route->length = 0;
}

static Map *find_map(const Route &route) {
    return NavigationFindMap(route.object->scene, route.pathfinding->map);
}

static bool is_finished(const Map &map) { return MapIsBuilt(map) && !MapIsWaiting(map); }

static float measure(const MapPath &path) {
    float length = 0;
    for (int i = 1; i < path.point_count; ++i)
        length += VecDistance(path.points[i - 1].point, path.points[i].point);
    return length;
}

static void draw_curves(Pathfinding *pathfinding, float length) {
    static constexpr uint32_t kNoUid = ~0u; // 0 would be a fresh one for every key
    const MapPath &path = pathfinding->map_path;
    InterpolationType interpolation =
        pathfinding->flags & fSmoothPath ? InterpolationType::kBezier : InterpolationType::kLerp;
    for (Curve &curve : pathfinding->curves) CurveRemoveKeyframe(&curve, nullptr);
    float way = 0;
    for (int i = 0; i < path.point_count; ++i) {
        vec3 point = path.points[i].point;
        if (i) way += VecDistance(path.points[i - 1].point, point);
        float time = length > 0 ? way / length : 0, values[] = {point.x, point.y, point.z};
        for (int axis = 0; axis < 3; ++axis) {
            vec2 key = {time, values[axis]};
            CurveAddKeyframe(&pathfinding->curves[axis], kNoUid, interpolation, HandleType::kAuto,
                             {key, key, key}, 0, 0, fNoSelection);
        }
    }
    for (Curve &curve : pathfinding->curves) CurveSortKeyframes(&curve);
}

bool RouteBuildPath(Route *route) {
    Pathfinding *pathfinding = route->pathfinding;
    Map *map = pathfinding ? find_map(*route) : nullptr;
    if (!map) return false;
    ProfilerZone zone("RouteBuildPath");
    vec3 start = mat4_get_loc(route->object->model_matrix);
    pathfinding->distance = VecDistance(start, pathfinding->end_point);
    pathfinding->map_path =
        MapGetPath(map, start, pathfinding->end_point, pathfinding->ability_mask, pathfinding->max_points,
                   MapPathOption(pathfinding->option), pathfinding->flags & fStitchPath);
    pathfinding->is_provisional = !is_finished(*map);
    pathfinding->has_bounds = false;
    draw_curves(pathfinding, RouteGetLength(route, true));
    return true;
}

float RouteGetLength(Route *route, bool force) {
    if (!force && route->length != 0) return route->length;
    ProfilerZone zone("RouteGetLength");
    return route->length = route->pathfinding ? measure(route->pathfinding->map_path) : 0;
}

void RouteUpdate(Route *route) {
    static constexpr int32_t kFollowsMap = fConnectionUpdate | fObstacleUpdate | fZoneUpdate;
    Pathfinding *pathfinding = route->pathfinding;
    Map *map = pathfinding && pathfinding->flags & kFollowsMap ? find_map(*route) : nullptr;
    if (!map) return;
    std::array revisions = {map->zone_revision, map->obstacle_revision, map->connection_revision};
    bool is_outdated = pathfinding->is_provisional && is_finished(*map);
    if (revisions == pathfinding->seen_revisions && !is_outdated) return;
    float interval = pathfinding->fps ? 1 / float(pathfinding->fps) : 0;
    if (interval > std::fabs(app_run.stats.app_time - pathfinding->build_time)) return;
    pathfinding->build_time = app_run.stats.app_time;
    pathfinding->seen_revisions = revisions;
    RouteBuildPath(route);
}

void RouteUpdateBounds(Route *route, Object *object) {
    Pathfinding *pathfinding = route->pathfinding;
    if (!pathfinding) return ObjectSetScaleBox(object);
    ProfilerZone zone("RouteUpdateBounds");
    const Object *target =
        pathfinding->target && object->scene ? SceneFindObject(*object->scene, pathfinding->target) : nullptr;
    if (target) pathfinding->end_point = mat4_get_loc(target->model_matrix);
    float distance = VecDistance(mat4_get_loc(object->model_matrix), pathfinding->end_point);
    if (distance != pathfinding->distance) RouteBuildPath(route);
    uint16_t samples = uint16_t(4 * pathfinding->map_path.point_count);
    if (!samples) return ObjectSetScaleBox(object);
    if (std::exchange(pathfinding->has_bounds, true)) return;
    auto measure = [&](float (*get)(const Curve *, uint16_t)) {
        const Curve(&curves)[3] = pathfinding->curves;
        return vec3{get(&curves[0], samples), get(&curves[1], samples), get(&curves[2], samples)};
    };
    ObjectSetWorldBox(object, VecMin(measure(CurveGetMin), pathfinding->end_point),
                      VecMax(measure(CurveGetMax), pathfinding->end_point));
}

uint16_t RouteGetPointCount(const Route *route) {
    return route->pathfinding ? route->pathfinding->map_path.point_count : 0;
}

MapPoint RouteGetPointAt(const Route *route, uint16_t index) {
    return index < RouteGetPointCount(route) ? route->pathfinding->map_path.points[index] : MapPoint();
}

static vec3 evaluate(const Pathfinding &pathfinding, float time) {
    auto at = [&](int axis) {
        return CurveEvaluate(&pathfinding.curves[axis], time, CycleMode::kHold, false);
    };
    return {at(0), at(1), at(2)};
}

// On the smooth way, with what holds for the point of the map's way before it.
static MapPoint point_on_way(const Pathfinding &pathfinding, float time, vec3 place) {
    int32_t key = CurveEvaluateKeyframe(&pathfinding.curves[0], time, CycleMode::kHold);
    MapPoint point = pathfinding.map_path.points[MathClamp(key, 0, pathfinding.map_path.point_count - 1)];
    point.point = place;
    return point;
}

MapPoint RouteEvaluate(const Route *route, float total, float position) {
    if (!RouteGetPointCount(route)) return {};
    float time = total != 0 ? position / total : 0;
    return point_on_way(*route->pathfinding, time, evaluate(*route->pathfinding, time));
}

struct ClosestPart {
    int index = -1;
    float time = 0;
    vec3 point;
};

static ClosestPart find_closest(const Route &route, vec3 location) {
    ClosestPart closest;
    int count = 4 * RouteGetPointCount(&route);
    if (!count) return closest;
    float nearest = 1e9f, time = 0;
    vec3 start = evaluate(*route.pathfinding, 0);
    for (int i = 0; i < count - 1; ++i) {
        float next = time + 1 / float(count);
        vec3 end = evaluate(*route.pathfinding, next);
        vec3 point = MathGetNearestPoint(start, end, location);
        float distance = VecDistance(point, location);
        if (start != end && nearest >= distance) {
            nearest = distance;
            closest = {i, time, point};
        }
        start = end;
        time = next;
    }
    return closest;
}

MapPoint RouteGetClosestPoint(const Route *route, vec3 location) {
    ClosestPart closest = find_closest(*route, location);
    return closest.index < 0 ? MapPoint() : point_on_way(*route->pathfinding, closest.time, closest.point);
}

int RouteGetClosestPointIndex(const Route *route, vec3 location) {
    return find_closest(*route, location).index;
}

void RouteWriteLua(const Route *route, LuaText *text) {
    if (route->pathfinding) ScriptSave(text, "rot.pathfinding", route->pathfinding);
    ScriptSave(text, "rot", route);
}
