#include "objs/navigation/tuvo_mapmesh.h"

#include "objs/navigation/tuvo_maplinks.h"
#include "objs/navigation/tuvo_zone.h"

#include <DetourNavMeshBuilder.h>
#include <Recast.h>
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

// The heights between the corners of the polygons. Null when the map does without.
static Freed<rcPolyMeshDetail, rcFreePolyMeshDetail> build_detail(const Map &map, const TileParams &params,
                                                                  const dtTileCacheLayer &cells,
                                                                  const dtTileCachePolyMesh &polygons) {
    if (!(map.detail_sample_dist >= 0.9f)) return nullptr;
    const dtTileCacheLayerHeader &header = *cells.header;
    size_t count = size_t(header.width) * header.height;
    std::vector<rcCompactCell> columns(count);
    std::vector<rcCompactSpan> spans(count);
    for (size_t i = 0; i < count; ++i) {
        columns[i] = {uint32_t(i), cells.areas[i] != 0};
        spans[i].y = cells.heights[i];
        spans[i].reg = 1;
        for (int side = 0; side < 4; ++side)
            rcSetCon(spans[i], side, cells.cons[i] & 1 << side ? 0 : RC_NOT_CONNECTED);
    }
    std::vector<uint16_t> regions(size_t(polygons.npolys), 1);

    rcCompactHeightfield field;
    rcPolyMesh mesh;
    field.width = header.width;
    field.height = header.height;
    field.cs = mesh.cs = params.cell_size;
    field.ch = mesh.ch = params.cell_height;
    field.cells = columns.data();
    field.spans = spans.data();
    mesh.verts = polygons.verts;
    mesh.polys = polygons.polys;
    mesh.regs = regions.data();
    mesh.areas = polygons.areas;
    mesh.nverts = polygons.nverts;
    mesh.npolys = polygons.npolys;
    mesh.nvp = DT_VERTS_PER_POLYGON;
    memcpy(mesh.bmin, header.bmin, sizeof mesh.bmin);
    mesh.bmin[1] -= params.cell_height; // which Recast adds
    mesh.maxEdgeError = params.max_simplification_error;
    rcContext context(false);
    Freed<rcPolyMeshDetail, rcFreePolyMeshDetail> detail(rcAllocPolyMeshDetail());
    bool is_built = rcBuildPolyMeshDetail(&context, mesh, field, map.detail_sample_dist * params.cell_size,
                                          map.detail_sample_max_error * params.cell_height, *detail);
    field.cells = nullptr; // they would free what isn't theirs
    field.spans = nullptr;
    mesh.verts = mesh.polys = mesh.regs = nullptr;
    mesh.areas = nullptr;
    return is_built ? std::move(detail) : nullptr;
}

bool map_remove_tile(MapTiles *tiles, const TileHeader &tile) {
    tiles->usable.clear();
    dtNavMesh *mesh = tiles->mesh.get();
    dtTileRef ref = mesh->getTileRefAt(tile.x, tile.y, tile.layer);
    if (!ref) return false;
    map_cut_links(tiles, mesh->decodePolyIdTile(ref));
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
    ToldConnections told = map_tell_connections(*map, *cells);
    auto detail = build_detail(*map, params, *cells, polygons);
    // Detour's trees look for what lies above or below a tile at the edge of its box: no ground may be there.
    int room = int(std::ceil(MathMin(2 * params.cell_size / params.cell_height, 30000))) + 1;
    for (int i = 0; i < polygons.nverts; ++i) polygons.verts[i * 3 + 1] += uint16_t(room);
    const dtTileCacheLayerHeader &header = *cells->header;
    dtNavMeshCreateParams creation = {};
    creation.verts = polygons.verts;
    creation.vertCount = polygons.nverts;
    creation.polys = polygons.polys;
    creation.polyAreas = polygons.areas;
    creation.polyFlags = polygons.flags;
    creation.polyCount = polygons.npolys;
    creation.nvp = DT_VERTS_PER_POLYGON;
    creation.offMeshConVerts = told.ends.data();
    creation.offMeshConRad = told.radii.data();
    creation.offMeshConFlags = told.flags.data();
    creation.offMeshConAreas = told.areas.data();
    creation.offMeshConDir = told.directions.data();
    creation.offMeshConUserID = told.numbers.data();
    creation.offMeshConCount = int(told.radii.size());
    creation.tileX = tile.x;
    creation.tileY = tile.y;
    creation.tileLayer = tile.layer;
    memcpy(creation.bmin, header.bmin, sizeof header.bmin);
    memcpy(creation.bmax, header.bmax, sizeof header.bmax);
    creation.bmin[1] -= float(room) * params.cell_height;
    creation.bmax[1] += float(room) * params.cell_height;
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

    uint8_t *data = nullptr;
    int size = 0;
    if (!dtCreateNavMeshData(&creation, &data, &size)) return kTooRugged;
    map_remove_tile(tiles, tile);
    if (dtStatusFailed(tiles->mesh->addTile(data, size, DT_TILE_FREE_DATA, 0, nullptr))) {
        dtFree(data);
        return "found no room in the mesh: build the map again";
    }
    map_link_connections(map, header);
    return nullptr;
}
