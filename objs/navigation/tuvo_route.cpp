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
    route->path = nullptr;
    RefFree(route);
}

void RouteSetRouteType(Route *route, int type) {
    route->object->data.subkind = type == kPathfinding ? kPathfinding : kManualPath;
    if (type != kPathfinding) {
        free_pathfinding(route);
    } else if (!route->pathfinding) {
        route->pathfinding = new Pathfinding;
        route->path = nullptr;
    }
    route->length = 0;
}

bool RouteSetPath(Route *route, Path *path) {
    if (route->pathfinding) return false;
    route->path = path;
    RouteGetLength(route, true);
    return true;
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
    pathfinding->planned_start = start;
    pathfinding->planned_end = pathfinding->end_point;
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
    if (route->pathfinding) return route->length = measure(route->pathfinding->map_path);
    return route->length = route->path ? PathGetLength(route->path, route->object->model_matrix) : 0;
}

void RouteUpdate(Route *route) {
    static constexpr int32_t kFollowsMap = fConnectionUpdate | fObstacleUpdate | fZoneUpdate;
    Pathfinding *pathfinding = route->pathfinding;
    Map *map = pathfinding && pathfinding->flags & kFollowsMap ? find_map(*route) : nullptr;
    if (!map) return;
    std::array revisions = {map->zone_revision, map->obstacle_revision, map->connection_revision};
    bool is_outdated = pathfinding->is_provisional && is_finished(*map);
    if (revisions == pathfinding->seen_revisions && !is_outdated) return;
    if (!AppIsDue(pathfinding->fps, pathfinding->build_time)) return;
    pathfinding->build_time = app_run.stats.app_time;
    pathfinding->seen_revisions = revisions;
    RouteBuildPath(route);
}

void RouteUpdateBounds(Route *route, Object *object) {
    Pathfinding *pathfinding = route->pathfinding;
    if (route->path) return ObjectSetShape(object, route->path->localbounds);
    if (!pathfinding) return ObjectSetScaleBox(object);
    ProfilerZone zone("RouteUpdateBounds");
    const Object *target =
        pathfinding->target && object->scene ? SceneFindObject(*object->scene, pathfinding->target) : nullptr;
    if (target) pathfinding->end_point = mat4_get_loc(target->model_matrix);
    vec3 start = mat4_get_loc(object->model_matrix), end = pathfinding->end_point;
    bool has_moved = start != pathfinding->planned_start || end != pathfinding->planned_end;
    if (has_moved || VecDistance(start, end) != pathfinding->distance) RouteBuildPath(route);
    if (!pathfinding->map_path.point_count) return ObjectSetScaleBox(object);
    if (std::exchange(pathfinding->has_bounds, true)) return;
    uint16_t samples = uint16_t(4 * pathfinding->map_path.point_count);
    auto measure = [&](float (*get)(const Curve *, uint16_t)) {
        const Curve(&curves)[3] = pathfinding->curves;
        return vec3{get(&curves[0], samples), get(&curves[1], samples), get(&curves[2], samples)};
    };
    ObjectSetWorldBox(object, VecMin(measure(CurveGetMin), pathfinding->end_point),
                      VecMax(measure(CurveGetMax), pathfinding->end_point));
}

uint32_t RouteGetPointCount(const Route *route) {
    if (route->pathfinding) return route->pathfinding->map_path.point_count;
    return route->path ? uint32_t(route->path->points.size()) : 0;
}

// A point of a path, in the world.
static vec3 place(const Route &route, uint32_t index) {
    return Vec3MulMat4(route.path->points[index], route.object->model_matrix);
}

MapPoint RouteGetPointAt(const Route *route, uint16_t index) {
    uint32_t count = RouteGetPointCount(route);
    if (index >= count) return {};
    if (route->pathfinding) return route->pathfinding->map_path.points[index];
    return {place(*route, index), {index == 0 ? fStart : index + 1u == count ? fFinish : 0}};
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

// The length was measured when the route was last asked for it, so it may have changed since.
static MapPoint evaluate_path(const Route &route, float total, float position) {
    if (position <= 0) return {place(route, 0), {fStart}};
    uint32_t last = RouteGetPointCount(&route) - 1;
    float rest = total > position ? route.length / total * position : INFINITY;
    for (uint32_t i = 0; i < last; ++i) {
        vec3 start = place(route, i), end = place(route, i + 1);
        float length = VecDistance(start, end);
        if (length >= rest) return {length > 0 ? VecLerp(start, end, rest / length) : start};
        rest -= length;
    }
    return {place(route, last), {fFinish}};
}

MapPoint RouteEvaluate(const Route *route, float total, float position) {
    if (!RouteGetPointCount(route)) return {};
    if (route->path) return evaluate_path(*route, total, position);
    float time = total != 0 ? position / total : 0;
    return point_on_way(*route->pathfinding, time, evaluate(*route->pathfinding, time));
}

struct ClosestPart {
    int index = -1;
    float distance = 1e9f;
    vec3 point;

    void try_part(int part, vec3 start, vec3 end, vec3 location) {
        vec3 nearest = MathGetNearestPoint(start, end, location);
        float to_part = VecDistance(nearest, location);
        if (start != end && distance >= to_part) *this = {part, to_part, nearest};
    }
};

static ClosestPart find_closest(const Route &route, vec3 location) {
    ClosestPart closest;
    int count = int(RouteGetPointCount(&route));
    if (!count) return closest;
    int parts = route.path ? count - 1 : 4 * count;
    auto get = [&](int i) {
        return route.path ? place(route, uint32_t(i)) : evaluate(*route.pathfinding, float(i) / float(parts));
    };
    vec3 start = get(0);
    for (int i = 0; i < parts; ++i) {
        vec3 end = get(i + 1);
        closest.try_part(i, start, end, location);
        start = end;
    }
    return closest;
}

MapPoint RouteGetClosestPoint(const Route *route, vec3 location) {
    ClosestPart closest = find_closest(*route, location);
    if (closest.index < 0) return {};
    int count = int(RouteGetPointCount(route));
    if (route->pathfinding)
        return point_on_way(*route->pathfinding, float(closest.index) / float(4 * count), closest.point);
    return {closest.point, {closest.index == 0 ? fStart : closest.index == count - 2 ? fFinish : 0}};
}

int RouteGetClosestPointIndex(const Route *route, vec3 location) {
    return find_closest(*route, location).index;
}

static vec3 measure(const Route &route, vec3 (*choose)(vec3, vec3)) {
    vec3 chosen;
    for (uint32_t i = 0; i < RouteGetPointCount(&route); ++i) {
        vec3 point = route.path ? place(route, i) : route.pathfinding->map_path.points[i].point;
        chosen = i ? choose(chosen, point) : point;
    }
    return chosen;
}

vec3 RouteGetMinBounds(const Route *route) { return measure(*route, VecMin); }
vec3 RouteGetMaxBounds(const Route *route) { return measure(*route, VecMax); }

void RouteWriteLua(const Route *route, LuaText *text) {
    if (uint32_t uid = route->path.uid()) LuaTextPrint(text, "rot:SetPath(Lib:GetPath(%u))\n", uid);
    if (route->pathfinding) ScriptSave(text, "rot.pathfinding", route->pathfinding);
    ScriptSave(text, "rot", route);
}
