// The questions that a built map answers.
#include "objs/base/tuvo_profiler.h"
#include "objs/math/tuvo_hit.h"
#include "objs/math/tuvo_random.h"
#include "objs/navigation/tuvo_connection.h"
#include "objs/navigation/tuvo_mapmesh.h"
#include "objs/navigation/tuvo_zone.h"
#include "objs/object/tuvo_scene.h"

#include <DetourCommon.h>
#include <algorithm>

// A search with what the walker can do. Everything is null without a map or ground near the place.
struct MapSearch {
    MapSearch(const Map &map, int ability_mask) : tiles(map.tiles) {
        filter.setIncludeFlags(uint16_t(ability_mask));
        for (int i = 0; i < kAreaCount; ++i) filter.setAreaCost(i, map.area_costs[i]);
    }

    dtPolyRef find(vec3 place, vec3 *nearest = nullptr) const {
        if (!tiles) return 0;
        NearestGround ground(*tiles, place, {1, 2, 1});
        tiles->query->queryPolygons(&place.x, &ground.extent.x, &filter, &ground);
        if (nearest && ground.polygon) *nearest = ground.point;
        return ground.polygon;
    }
    bool is_connection(dtPolyRef polygon) const { return tiles->mesh->getOffMeshConnectionByRef(polygon); }
    const dtNavMeshQuery *operator->() const { return tiles->query.get(); }

    const MapTiles *tiles;
    dtQueryFilter filter;
};

static dtPolyRef find_junction(const Map &map, const MapSearch &search, vec3 end) {
    float best = INFINITY;
    vec3 center;
    for (size_t i = map.zones.count; i-- > 0;) {
        const Zone &zone = *map.zones[i];
        for (size_t j = zone.junction ? zone.sectors.count : 0; j-- > 0;) {
            vec3 middle = VecMid(zone.sectors[j]->min, zone.sectors[j]->max);
            if (!(VecDistance(middle, end) < best)) continue;
            best = VecDistance(middle, end);
            center = middle;
        }
    }
    return best < INFINITY ? search.find(center) : 0;
}

// Gives whether the way ends at a junction, as the end lies outside the map.
static bool find_way(const Map &map, vec3 start, vec3 end, int ability_mask, int room, int option,
                     bool stitch, MapPath *path) {
    MapSearch search(map, ability_mask);
    dtPolyRef first = search.find(start), last = search.find(end);
    bool is_redirected = stitch && !last;
    if (is_redirected) last = find_junction(map, search, end);
    if (!first || !last) return false;

    static dtPolyRef corridor[kSearchNodes];
    int length = 0;
    search->findPath(first, last, &start.x, &end.x, &search.filter, corridor, &length, kSearchNodes);
    // A way that doesn't get there ends on the ground, not half-way across a connection.
    while (length && search.is_connection(corridor[length - 1])) --length;
    if (!length) return false;
    vec3 goal = end;
    if (is_redirected || corridor[length - 1] != last)
        search->closestPointOnPoly(corridor[length - 1], &end.x, &goal.x, nullptr);
    vec3 points[kMostPathPoints];
    uint8_t flags[kMostPathPoints];
    dtPolyRef polygons[kMostPathPoints];
    int count = 0;
    search->findStraightPath(&start.x, &goal.x, corridor, length, &points[0].x, flags, polygons, &count, room,
                             option);
    path->point_count = uint16_t(count);
    uint16_t abilities = 0;
    for (int i = 0; i < count; ++i) {
        MapPoint *point = &path->points[i];
        *point = {map_to_world(points[i]), {flags[i]}, 0};
        const Connection *connection = MapGetConnectionAtLocation(&map, point->point);
        // The last point has no polygon: what it lies on is that of the one before.
        search.tiles->mesh->getPolyFlags(polygons[i], &abilities);
        point->ability_mask = connection ? connection->ability_mask : abilities;
    }
    return is_redirected;
}

static bool has_same_walker(const Map &a, const Map &b) {
    return a.walkable_height == b.walkable_height && a.walkable_radius == b.walkable_radius;
}

static int translate_abilities(const Navigation &from, int ability_mask, const Navigation &to) {
    int translated = 0;
    for (const Ability *ability : from.abilities) {
        if (!(ability->cap & ability_mask)) continue;
        for (const Ability *other : to.abilities) {
            if (!strcmp(other->name, ability->name)) translated |= uint16_t(other->cap);
        }
    }
    return translated;
}

MapPath MapGetPath(const Map *map, vec3 start, vec3 end, int ability_mask, uint16_t max_points,
                   MapPathOption option, bool stitch) {
    ProfilerZone zone("MapGetPath");
    int most = MathClamp<int>(max_points, 1, kMostPathPoints);
    MapPath path;
    bool goes_on =
        find_way(*map, map_from_world(start), map_from_world(end), ability_mask, most, option, stitch, &path);
    int room = most - path.point_count;
    if (!goes_on || !path.point_count || !room) return path;

    auto extend = [&](const Map &other, int mask) {
        if (&other == map || !has_same_walker(other, *map)) return false;
        vec3 junction = path.points[path.point_count - 1].point;
        MapPath rest;
        find_way(other, map_from_world(junction), map_from_world(end), mask, room, option, false, &rest);
        if (!rest.point_count || !EqualBits(rest.points[rest.point_count - 1].point, end)) return false;
        std::copy_n(rest.points, rest.point_count, path.points + path.point_count);
        path.point_count = uint16_t(path.point_count + rest.point_count);
        return true;
    };
    for (const Map *other : map->navigation->maps) {
        if (extend(*other, ability_mask)) return path;
    }
    for (const Scene *scene : AppGetScenes()) {
        const Navigation *navigation = scene->navigation;
        if (!navigation || navigation == map->navigation) continue;
        int mask = translate_abilities(*map->navigation, ability_mask, *navigation);
        for (size_t i = mask ? navigation->maps.count : 0; i-- > 0;) {
            if (extend(*navigation->maps[i], mask)) return path;
        }
    }
    return path;
}

struct MapCast {
    vec3 start, direction;
    float length;
    bool cull;
    float nearest = 1e9f;
    MapRay ray = {};
};

static void cast(const dtMeshTile &tile, MapCast *cast) {
    for (int i = 0; i < tile.header->polyCount; ++i) {
        const dtPoly &polygon = tile.polys[i];
        if (polygon.getType() == DT_POLYTYPE_OFFMESH_CONNECTION) continue;
        const dtPolyDetail &detail = tile.detailMeshes[i];
        for (uint32_t t = 0; t < detail.triCount; ++t) {
            const uint8_t *corners = &tile.detailTris[(detail.triBase + t) * 4];
            auto corner = [&](int c) {
                const float *place =
                    corners[c] < polygon.vertCount
                        ? &tile.verts[polygon.verts[corners[c]] * 3]
                        : &tile.detailVerts[(detail.vertBase + corners[c] - polygon.vertCount) * 3];
                return map_to_world({place[0], place[1], place[2]});
            };
            vec3 a = corner(0), b = corner(1), c = corner(2);
            std::optional<float> distance =
                cast->cull ? MathIntersectTriangleCull(cast->start, cast->direction, a, b, c)
                           : MathIntersectTriangle(cast->start, cast->direction, a, b, c);
            if (!distance || !(*distance > 0)) continue;
            vec3 point = cast->start + cast->direction * *distance;
            float way = VecDistance(cast->start, point);
            if (!(way < cast->length && way < cast->nearest)) continue;
            cast->nearest = way;
            cast->ray = {true,
                         point,
                         VecNormalizeFast(Vec3Cross(a - b, a - c)),
                         {tile.header->x, tile.header->y, tile.header->layer},
                         polygon.getArea(),
                         polygon.flags,
                         polygon.getType()};
        }
    }
}

MapRay MapRaycast(const Map *map, vec3 start, vec3 end, bool cull) {
    ProfilerZone zone("MapRaycast");
    if (!map->tiles) return {};
    MapCast ray = {start, VecNormalizeFast(end - start), VecDistance(start, end), cull};
    vec3 from = map_from_world(start), to = map_from_world(end);
    const TileParams &params = map->tiles->params;
    vec3 margin = {params.cell_size, 2 * params.cell_height, params.cell_size}; // corners are rounded
    vec3 inverse = VecMap([](float way) { return 1 / way; }, to - from);
    for (auto [x, y, layer] : map_tiles_under(*map->tiles, VecMin(from, to), VecMax(from, to))) {
        const dtMeshTile *tile = map->tiles->mesh->getTileAt(x, y, layer);
        if (!tile) continue;
        const float *min = tile->header->bmin, *max = tile->header->bmax;
        LineClip part = math_clip_line(from, inverse, vec3{min[0], min[1], min[2]} - margin,
                                       vec3{max[0], max[1], max[2]} + margin);
        if (part.enter <= part.leave && part.leave >= 0 && part.enter <= 1) cast(*tile, &ray);
    }
    return ray.ray;
}

MapHit MapGetHit(const Map *map, vec3 start, vec3 end, int ability_mask, uint16_t max_polygons) {
    ProfilerZone zone("MapGetHit");
    MapSearch search(*map, ability_mask);
    vec3 from = map_from_world(start), to = map_from_world(end), normal;
    dtPolyRef first = search.find(from);
    if (!first) return {};
    dtPolyRef passed[kMostPathPoints];
    int count = 0;
    float part = 1;
    search->raycast(first, &from.x, &to.x, &search.filter, &part, &normal.x, passed, &count,
                    MathClamp<int>(max_polygons, 1, kMostPathPoints));
    if (!(part < 1)) return {};
    vec3 point = map_to_world(from + (to - from) * part);
    return {true, point, map_to_world(normal), VecDistance(start, point)};
}

MapHit MapGetWallHit(const Map *map, vec3 location, float radius, int ability_mask) {
    ProfilerZone zone("MapGetWallHit");
    MapSearch search(*map, ability_mask);
    vec3 place = map_from_world(location), point, normal;
    dtPolyRef first = search.find(place);
    if (!first) return {};
    float distance = 0;
    search->findDistanceToWall(first, &place.x, radius, &search.filter, &distance, &point.x, &normal.x);
    return {true, map_to_world(point), map_to_world(normal), distance};
}

vec4 MapGetNearestPoint(const Map *map, vec3 location) {
    vec3 point;
    bool found = MapSearch(*map, UINT16_MAX).find(map_from_world(location), &point);
    return Vec3ToVec4(map_to_world(point), found);
}

// A convex part of the ground, seen from above.
struct GroundPart {
    static constexpr int kCuts = 8; // each may add a corner

    vec3 corners[DT_VERTS_PER_POLYGON + kCuts];
    int count = 0;

    // How much there is between the first corner and an edge that doesn't touch it.
    float get_area(int edge) const {
        return std::fabs(dtTriArea2D(&corners[0].x, &corners[edge - 1].x, &corners[edge].x)) / 2;
    }
    void add(vec3 corner) {
        if (count < int(std::size(corners)))
            corners[count++] = corner; // rounding may find more than there are
    }
    // Leaves what lies on the near side of a line.
    void cut(vec3 normal, float distance) {
        GroundPart whole = *this;
        count = 0;
        for (int i = 0; i < whole.count; ++i) {
            vec3 a = whole.corners[i], b = whole.corners[(i + 1) % whole.count];
            float from = VecDot(a, normal) - distance, to = VecDot(b, normal) - distance;
            if (from <= 0) add(a);
            if ((from < 0 && to > 0) || (from > 0 && to < 0)) add(VecLerp(a, b, from / (from - to)));
        }
    }
};

static float get_distance(vec3 a, vec3 b) { return VecMagnitude(vec2{a.x - b.x, a.z - b.z}); }

// What a polygon has in an octagon round the circle.
static GroundPart get_part(const dtNavMesh &mesh, dtPolyRef ref, vec3 center, float radius) {
    const dtMeshTile *tile = nullptr;
    const dtPoly *polygon = nullptr;
    mesh.getTileAndPolyByRefUnsafe(ref, &tile, &polygon);
    GroundPart part;
    bool is_inside = true;
    for (uint16_t corner : std::span(polygon->verts, polygon->vertCount)) {
        const float *place = &tile->verts[corner * 3];
        vec3 point = {place[0], 0, place[2]};
        part.add(point);
        is_inside &= get_distance(point, center) <= radius;
    }
    for (int i = 0; i < GroundPart::kCuts && !is_inside; ++i) {
        float angle = 360 * kRadiansPerDegree * float(i) / GroundPart::kCuts;
        vec3 normal = {std::cos(angle), 0, std::sin(angle)};
        part.cut(normal, VecDot(normal, center) + radius);
    }
    return part;
}

// What the polygons have in the circle.
static std::vector<GroundShare> measure(const dtNavMesh &mesh, std::span<const dtPolyRef> polygons,
                                        vec3 center, float radius) {
    std::vector<GroundShare> ground;
    double area = 0;
    for (dtPolyRef polygon : polygons) {
        GroundPart part = get_part(mesh, polygon, center, radius);
        for (int edge = 2; edge < part.count; ++edge) area += part.get_area(edge);
        if (area > (ground.empty() ? 0 : ground.back().end)) ground.push_back({area, polygon});
    }
    return ground;
}

// Detour chooses a tile first, so it would favour small ones, and it takes the whole of each polygon that the
// circle touches.
static std::vector<vec3> draw_points(const MapSearch &search, const std::vector<GroundShare> &ground,
                                     vec3 center, float radius, uint16_t count) {
    static constexpr int kMostMisses = 1000;
    static constexpr double kDraws = kRandomMax + 1; // one draw has too few results
    std::vector<vec3> points;
    for (int misses = 0; !ground.empty() && points.size() < count && misses < kMostMisses; ++misses) {
        double chosen = (RandomNext() + RandomNext() / kDraws) / kDraws * ground.back().end;
        auto [end, polygon] = *std::ranges::upper_bound(ground, chosen, {}, &GroundShare::end);
        GroundPart part = get_part(*search.tiles->mesh, polygon, center, radius);
        int edge = part.count - 1;
        while (edge > 2 && end - part.get_area(edge) > chosen) end -= part.get_area(edge--);
        float along = MathRandomf(), across = MathRandomf();
        if (along + across > 1) along = 1 - along, across = 1 - across;
        vec3 corner = part.corners[0];
        vec3 point =
            corner + (part.corners[edge - 1] - corner) * along + (part.corners[edge] - corner) * across;
        if (get_distance(point, center) > radius) continue;
        search->getPolyHeight(polygon, &point.x, &point.y);
        points.push_back(map_to_world(point));
        misses = -1;
    }
    return points;
}

static std::vector<dtPolyRef> get_usable(const dtNavMesh &mesh, uint16_t abilities) {
    std::vector<dtPolyRef> polygons;
    for (int i = 0; i < mesh.getMaxTiles(); ++i) {
        const dtMeshTile *tile = mesh.getTile(i);
        for (int j = 0; tile->header && j < tile->header->offMeshBase; ++j) {
            if (tile->polys[j].flags & abilities) polygons.push_back(mesh.getPolyRefBase(tile) | uint32_t(j));
        }
    }
    return polygons;
}

std::vector<vec3> MapFindRandomPoints(const Map *map, int ability_mask, uint16_t count) {
    ProfilerZone zone("MapFindRandomPoints");
    MapSearch search(*map, ability_mask);
    MapTiles *tiles = map->tiles;
    if (!tiles) return {};
    uint16_t abilities = search.filter.getIncludeFlags();
    if (std::exchange(tiles->usable_by, abilities) != abilities || tiles->usable.empty())
        tiles->usable = measure(*tiles->mesh, get_usable(*tiles->mesh, abilities), {}, INFINITY);
    return draw_points(search, tiles->usable, {}, INFINITY, count);
}

std::vector<vec3> MapFindRandomPointsAround(const Map *map, vec3 center, float radius, int ability_mask,
                                            uint16_t count) {
    ProfilerZone zone("MapFindRandomPointsAround");
    MapSearch search(*map, ability_mask);
    vec3 place = map_from_world(center);
    dtPolyRef first = search.find(place);
    if (!first || !(radius > 0)) return {};
    radius = MathMin(radius, 1e9f); // Detour refuses what has no end
    static dtPolyRef near[kSearchNodes];
    int near_count = 0;
    search->findPolysAroundCircle(first, &place.x, radius, &search.filter, near, nullptr, nullptr,
                                  &near_count, kSearchNodes);
    std::span polygons(near, size_t(near_count));
    return draw_points(search, measure(*search.tiles->mesh, polygons, place, radius), place, radius, count);
}
