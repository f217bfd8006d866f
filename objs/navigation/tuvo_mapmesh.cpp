#include "objs/navigation/tuvo_mapmesh.h"

#include "objs/navigation/tuvo_maplinks.h"
#include "objs/navigation/tuvo_zone.h"

#include <DetourCommon.h>
#include <DetourNavMeshBuilder.h>
#include <Recast.h>
#include <RecastAlloc.h>
#include <algorithm>
#include <cstring>

static dtTileCacheAlloc memory;

// Ground without a zone, and with one that is gone, has the default ability.
static uint16_t flags_of(const Map &map, uint8_t area) {
    for (size_t i = map.zones.count; area != kWalkableArea && i-- > 0;) {
        if (map.zones[i]->type == area) return uint16_t(map.zones[i]->ability_mask);
    }
    const Ability *ability = map.navigation->ability_default;
    return ability ? uint16_t(ability->cap) : 0;
}

static void draw_obstacles(const TileParams &params, const TileLayer &layer, dtTileCacheLayer *cells) {
    const dtTileCacheLayerHeader &header = *cells->header;
    for (const StandingObstacle &obstacle : layer.obstacles) {
        // Detour counts in whole cells, for which far ends would be too many.
        vec3 base = obstacle.base;
        float top = MathMin(base.y + obstacle.height, header.bmax[1] + params.cell_height);
        base.y = MathMax(base.y, header.bmin[1] - params.cell_height);
        dtMarkCylinderArea(*cells, header.bmin, params.cell_size, params.cell_height, &base.x,
                           MathMin(obstacle.radius, 1e6f * params.cell_size), top - base.y,
                           DT_TILECACHE_NULL_AREA);
    }
}

struct MeshParts {
    dtTileCacheContourSet *contours = dtAllocTileCacheContourSet(&memory);
    dtTileCachePolyMesh *polygons = dtAllocTileCachePolyMesh(&memory);

    ~MeshParts() {
        dtFreeTileCacheContourSet(&memory, contours);
        dtFreeTileCachePolyMesh(&memory, polygons);
    }
};

template <class T> static T *allocate(size_t count) {
    return static_cast<T *>(rcAlloc(count * sizeof(T), RC_ALLOC_TEMP));
}

template <class T> static T *copy(const T *items, size_t count) {
    return std::copy_n(items, count, allocate<T>(count)) - count;
}

// The cells as Recast knows them: one in each column where the ground can be walked.
static void fill_field(const dtTileCacheLayer &cells, rcCompactHeightfield *field) {
    field->width = cells.header->width;
    field->height = cells.header->height;
    uint32_t count = uint32_t(field->width * field->height);
    field->cells = allocate<rcCompactCell>(count);
    field->spans = allocate<rcCompactSpan>(count);
    for (uint32_t i = 0; i < count; ++i) {
        field->cells[i] = {i, cells.areas[i] != 0};
        field->spans[i] = {.y = cells.heights[i], .reg = 1};
        for (int side = 0; side < 4; ++side)
            rcSetCon(field->spans[i], side, cells.cons[i] & 1 << side ? 0 : RC_NOT_CONNECTED);
    }
}

// The heights between the corners of the polygons. Null when the map does without.
using Detail = Freed<rcPolyMeshDetail, rcFreePolyMeshDetail>;
static Detail build_detail(const Map &map, const TileParams &params, const dtTileCacheLayer &cells,
                           const dtTileCachePolyMesh &polygons) {
    if (!(map.detail_sample_dist >= 0.9f)) return nullptr;
    rcCompactHeightfield field;
    fill_field(cells, &field);
    rcPolyMesh mesh;
    field.cs = mesh.cs = params.cell_size;
    field.ch = mesh.ch = params.cell_height;
    mesh.nverts = polygons.nverts;
    mesh.npolys = polygons.npolys;
    mesh.nvp = DT_VERTS_PER_POLYGON;
    mesh.verts = copy(polygons.verts, size_t(mesh.nverts) * 3);
    mesh.polys = copy(polygons.polys, size_t(mesh.npolys) * 2 * DT_VERTS_PER_POLYGON);
    mesh.regs = allocate<uint16_t>(size_t(mesh.npolys));
    std::fill_n(mesh.regs, mesh.npolys, uint16_t(1));
    std::copy_n(cells.header->bmin, 3, mesh.bmin);
    mesh.bmin[1] -= params.cell_height; // which Recast adds
    mesh.maxEdgeError = MathClamp(params.max_simplification_error, 0.0f, 255.0f);
    rcContext context(false);
    Detail detail(rcAllocPolyMeshDetail());
    bool is_built = rcBuildPolyMeshDetail(&context, mesh, field, map.detail_sample_dist * params.cell_size,
                                          map.detail_sample_max_error * params.cell_height, *detail);
    return is_built ? std::move(detail) : nullptr;
}

bool map_remove_tile(MapTiles *tiles, const TileHeader &tile) {
    tiles->usable.clear();
    dtNavMesh *mesh = tiles->mesh.get();
    dtTileRef ref = mesh->getTileRefAt(tile.x, tile.y, tile.layer);
    if (!ref) return false;
    map_cut_links(tiles, ref);
    return dtStatusSucceed(mesh->removeTile(ref, nullptr, nullptr));
}

const char *map_build_mesh(Map *map, const TileHeader &tile, const TileLayer &layer) {
    MapTiles *tiles = map->tiles;
    const TileParams &params = tiles->params;
    Cells cells = map_unpack(layer.data);
    if (!cells) return "is damaged: build the map again";
    draw_obstacles(params, layer, cells.get());
    MeshParts parts;
    int climb = int(MathMin(params.walkable_climb, RC_SPAN_MAX_HEIGHT));
    if (dtStatusFailed(dtBuildTileCacheRegions(&memory, *cells, climb)) ||
        dtStatusFailed(dtBuildTileCacheContours(&memory, *cells, climb, params.max_simplification_error,
                                                *parts.contours)) ||
        dtStatusFailed(dtBuildTileCachePolyMesh(&memory, *parts.contours, *parts.polygons)) ||
        parts.polygons->npolys > tiles->mesh->getParams()->maxPolys)
        return kTooRugged;

    dtTileCachePolyMesh &polygons = *parts.polygons;
    if (!polygons.npolys) {
        map_remove_tile(tiles, tile);
        return nullptr;
    }
    for (int i = 0; i < polygons.npolys; ++i) {
        polygons.flags[i] = flags_of(*map, polygons.areas[i]);
        if (polygons.areas[i] >= kAreaCount) polygons.areas[i] = 0; // has no cost of its own
    }
    const dtTileCacheLayerHeader &header = *cells->header;
    dtNavMeshCreateParams creation = {};
    creation.verts = polygons.verts;
    creation.vertCount = polygons.nverts;
    creation.polys = polygons.polys;
    creation.polyAreas = polygons.areas;
    creation.polyFlags = polygons.flags;
    creation.polyCount = polygons.npolys;
    creation.nvp = DT_VERTS_PER_POLYGON;
    creation.tileX = tile.x;
    creation.tileY = tile.y;
    creation.tileLayer = tile.layer;
    memcpy(creation.bmin, header.bmin, sizeof header.bmin);
    memcpy(creation.bmax, header.bmax, sizeof header.bmax);
    Detail detail = build_detail(*map, params, *cells, polygons);
    if (detail) {
        creation.detailMeshes = detail->meshes;
        creation.detailVerts = detail->verts;
        creation.detailVertsCount = detail->nverts;
        creation.detailTris = detail->tris;
        creation.detailTriCount = detail->ntris;
    }
    creation.walkableHeight = params.walkable_height * params.cell_height;
    creation.walkableRadius = params.walkable_radius * params.cell_size;
    // Edges of neighbouring tiles meet when they are no more than this apart. They are rounded to cells.
    creation.walkableClimb = float(climb + 1) * params.cell_height;
    creation.cs = params.cell_size;
    creation.ch = params.cell_height;
    creation.buildBvTree = detail || map->flags & fBuildBVH; // only the trees know of heights in between
    ToldConnections told = map_tell_connections(*map, &creation);

    uint8_t *data = nullptr;
    int size = 0;
    if (!dtCreateNavMeshData(&creation, &data, &size)) return kTooRugged;
    map_remove_tile(tiles, tile);
    if (dtStatusSucceed(tiles->mesh->addTile(data, size, DT_TILE_FREE_DATA, 0, nullptr))) return nullptr;
    dtFree(data);
    return "found no room in the mesh: build the map again";
}

// With the heights between its corners.
static std::pair<vec3, vec3> get_bounds(const dtMeshTile &tile, uint32_t polygon) {
    vec3 min = {INFINITY, INFINITY, INFINITY}, max = -min;
    auto add = [&](const float *corner) {
        vec3 point = {corner[0], corner[1], corner[2]};
        min = VecMin(min, point);
        max = VecMax(max, point);
    };
    const dtPoly &outline = tile.polys[polygon];
    const dtPolyDetail &detail = tile.detailMeshes[polygon];
    for (uint16_t corner : std::span(outline.verts, outline.vertCount)) add(&tile.verts[corner * 3]);
    for (uint32_t i = 0; i < detail.vertCount; ++i) add(&tile.detailVerts[(detail.vertBase + i) * 3]);
    return {min, max};
}

// Detour's trees also give what lies up to two cells beyond the box, and what touches the edge of its tile.
void NearestGround::process(const dtMeshTile *tile, dtPoly **, dtPolyRef *polygons, int count) {
    vec3 low = place - extent, high = place + extent;
    for (dtPolyRef ref : std::span(polygons, size_t(count))) {
        auto [min, max] = get_bounds(*tile, query.getAttachedNavMesh()->decodePolyIdPoly(ref));
        if (!dtOverlapBounds(&low.x, &high.x, &min.x, &max.x)) continue;
        vec3 found;
        bool is_over = false;
        query.closestPointOnPoly(ref, &place.x, &found.x, &is_over);
        vec3 way = found - place;
        if (VecMagnitude(vec2{way.x, way.z}) > radius) continue;
        float height = MathMax(std::fabs(way.y) - tile->header->walkableClimb, 0);
        float to_ground = is_over ? height * height : VecSquaredLength(way);
        if (to_ground >= distance) continue;
        polygon = ref;
        point = found;
        distance = to_ground;
    }
}
