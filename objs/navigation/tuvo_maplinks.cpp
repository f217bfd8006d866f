#include "objs/navigation/tuvo_maplinks.h"

#include "objs/navigation/tuvo_connection.h"

#include <algorithm>
#include <cstring>

static constexpr float kReach = 2; // how far above or below the ground the ends of connections may lie

static void tell(const Connection &connection, vec3 start, vec3 end, ToldConnections *told) {
    told->ends.insert(told->ends.end(), {start.x, start.y, start.z, end.x, end.y, end.z});
    told->radii.push_back(connection.radius);
    told->flags.push_back(uint16_t(connection.ability_mask));
    told->areas.push_back(0);
    told->directions.push_back(connection.bidirectional);
    told->numbers.push_back(connection.number);
}

// How far the point is above or below the layer's nearest cell that can be walked.
static float distance_to_ground(const TileParams &params, const dtTileCacheLayer &cells, vec3 point,
                                float radius) {
    const dtTileCacheLayerHeader &header = *cells.header;
    auto range = [&](float center, int count) {
        auto cell = [&](float place) {
            return int(MathClamp(place / params.cell_size, 0.0f, float(count - 1)));
        };
        return std::pair(cell(center - radius), cell(center + radius));
    };
    auto [left, right] = range(point.x - header.bmin[0], header.width);
    auto [back, front] = range(point.z - header.bmin[2], header.height);
    float nearest = INFINITY;
    for (int z = back; z <= front; ++z) {
        for (int x = left; x <= right; ++x) {
            int i = x + z * header.width;
            float height = header.bmin[1] + float(cells.heights[i]) * params.cell_height;
            if (cells.areas[i]) nearest = MathMin(nearest, std::fabs(height - point.y));
        }
    }
    return nearest;
}

static bool touches(const dtTileCacheLayerHeader &header, vec3 point, float radius) {
    return point.x + radius >= header.bmin[0] && point.x - radius <= header.bmax[0] &&
           point.z + radius >= header.bmin[2] && point.z - radius <= header.bmax[2];
}

// A connection belongs to the storey that is nearest to its start.
static bool starts_here(const MapTiles &tiles, const dtTileCacheLayer &cells, vec3 start, float radius) {
    const dtTileCacheLayerHeader &header = *cells.header;
    vec3 way = (start - tiles.params.origin) / tiles.params.tile_size();
    bool is_inside = std::floor(way.x) == float(header.tx) && std::floor(way.z) == float(header.ty);
    float distance = is_inside ? distance_to_ground(tiles.params, cells, start, radius) : INFINITY;
    if (distance > kReach) return false;
    TileHeader column = {header.tx, header.ty, 0};
    for (auto other = tiles.layers.lower_bound(column);
         other != tiles.layers.end() && other->first.x == column.x && other->first.y == column.y; ++other) {
        if (other->first.layer == header.tlayer) continue;
        Cells others = map_unpack(other->second.data);
        if (others && distance_to_ground(tiles.params, *others, start, radius) < distance) return false;
    }
    return true;
}

ToldConnections map_tell_connections(const Map &map, const dtTileCacheLayer &cells) {
    ToldConnections told;
    const dtTileCacheLayerHeader &header = *cells.header;
    vec3 middle = {(header.bmin[0] + header.bmax[0]) / 2, header.bmin[1],
                   (header.bmin[2] + header.bmax[2]) / 2};
    vec3 afar = {header.bmin[0] - map.tiles->params.tile_size(), middle.y, middle.z};
    for (size_t i = map.connections.count; i-- > 0;) {
        const Connection &connection = *map.connections[i];
        vec3 start = map_from_world(connection.start_point), end = map_from_world(connection.end_point);
        if (connection.state == 1 || !std::isfinite(VecSum(start) + VecSum(end))) continue;
        bool starts = touches(header, start, connection.radius);
        if (!starts && !touches(header, end, connection.radius)) continue;
        tell(connection, afar, middle, &told);
        if (!starts || !starts_here(*map.tiles, cells, start, connection.radius)) continue;
        float inset = 0.01f * map.tiles->params.cell_size; // Detour passes over those outside
        start = {MathClamp(start.x, header.bmin[0] + inset, header.bmax[0] - inset),
                 MathClamp(start.y, header.bmin[1], header.bmax[1]),
                 MathClamp(start.z, header.bmin[2] + inset, header.bmax[2] - inset)};
        tell(connection, start, end, &told);
    }
    return told;
}

static dtMeshTile *mesh_tile(const dtNavMesh &mesh, uint32_t number) {
    return const_cast<dtMeshTile *>(mesh.getTile(int(number)));
}

// Detour does the same for neighbours.
static void cut_links(const dtNavMesh &mesh, dtMeshTile *tile, uint32_t other) {
    if (!tile->header) return;
    for (dtPoly &polygon : std::span(tile->polys, size_t(tile->header->polyCount))) {
        for (uint32_t *place = &polygon.firstLink; *place != DT_NULL_LINK;) {
            uint32_t index = *place;
            dtLink *link = &tile->links[index];
            if (mesh.decodePolyIdTile(link->ref) != other) {
                place = &link->next;
                continue;
            }
            *place = link->next;
            link->next = tile->linksFreeList;
            tile->linksFreeList = index;
        }
    }
}

void map_cut_links(MapTiles *tiles, uint32_t number) {
    const dtNavMesh &mesh = *tiles->mesh;
    std::erase_if(tiles->joined, [&](std::pair<uint32_t, uint32_t> pair) {
        if (pair.first != number && pair.second != number) return false;
        cut_links(mesh, mesh_tile(mesh, pair.first == number ? pair.second : pair.first), number);
        return true;
    });
}

static bool add_link(dtMeshTile *tile, dtPoly *polygon, dtPolyRef to, uint8_t edge) {
    uint32_t index = tile->linksFreeList;
    if (index == DT_NULL_LINK) return false;
    tile->linksFreeList = tile->links[index].next;
    tile->links[index] = {
        .ref = to, .next = polygon->firstLink, .edge = edge, .side = 0xff, .bmin = 0, .bmax = 0};
    polygon->firstLink = index;
    return true;
}

static bool has_link(const dtMeshTile &tile, const dtPoly &polygon, int edge) {
    uint32_t link = polygon.firstLink;
    while (link != DT_NULL_LINK && tile.links[link].edge != edge) link = tile.links[link].next;
    return link != DT_NULL_LINK;
}

// Where ends look for ground, as far as there are tiles: Detour visits every place for one in that box.
static vec3 get_extent(const MapTiles &tiles, vec3 point, float radius) {
    vec3 side = {radius, 0, radius}, extent = {0, kReach, 0};
    float size = tiles.params.tile_size();
    for (const TileHeader &tile : map_tiles_under(tiles, point - side, point + side)) {
        vec3 corner = tiles.params.origin + vec3{float(tile.x), 0, float(tile.y)} * size - point;
        extent = VecMax(extent, VecMax(vec3{size, 0, size} + corner, -corner));
    }
    return VecMin(extent, {radius, kReach, radius});
}

// Detour joins an end only to ground a step above or below it, in a neighbouring tile.
static void link_end(MapTiles *tiles, const Connection &connection, dtMeshTile *tile, dtPoly *polygon,
                     dtPolyRef ref, uint8_t end) {
    if (has_link(*tile, *polygon, end)) return;
    vec3 point = map_from_world(end ? connection.end_point : connection.start_point), ground;
    vec3 extent = get_extent(*tiles, point, connection.radius);
    dtQueryFilter all;
    dtPolyRef found = 0;
    tiles->query->findNearestPoly(&point.x, &extent.x, &all, &found, &ground.x);
    float x = ground.x - point.x, z = ground.z - point.z;
    if (!found || x * x + z * z > connection.radius * connection.radius + 1e-6f) return;

    const dtNavMesh &mesh = *tiles->mesh;
    uint32_t number = mesh.decodePolyIdTile(found);
    dtMeshTile *other = mesh_tile(mesh, number);
    if (!add_link(tile, polygon, found, end)) return;
    memcpy(&tile->verts[polygon->verts[end] * 3], &ground, sizeof ground);
    if (!end || connection.bidirectional)
        add_link(other, &other->polys[mesh.decodePolyIdPoly(found)], ref, 0xff);
    if (other != tile) tiles->joined.push_back({mesh.decodePolyIdTile(ref), number});
}

static void link_connection(MapTiles *tiles, const Connection &connection) {
    const dtNavMesh &mesh = *tiles->mesh;
    vec3 start = map_from_world(connection.start_point);
    int x = 0, y = 0;
    mesh.calcTileLoc(&start.x, &x, &y);
    const dtMeshTile *column[kMostLayers];
    int count = mesh.getTilesAt(x, y, column, kMostLayers);
    for (const dtMeshTile *each : std::span(column, size_t(count))) {
        dtMeshTile *tile = const_cast<dtMeshTile *>(each);
        for (const dtOffMeshConnection &told :
             std::span(tile->offMeshCons, size_t(tile->header->offMeshConCount))) {
            if (told.userId != connection.number) continue;
            dtPolyRef ref = mesh.getPolyRefBase(tile) | told.poly;
            for (uint8_t end : {0, 1}) link_end(tiles, connection, tile, &tile->polys[told.poly], ref, end);
        }
    }
}

void map_link_connections(Map *map, const dtTileCacheLayerHeader &tile) {
    for (const Connection *connection : map->connections) {
        if (touches(tile, map_from_world(connection->start_point), connection->radius) ||
            touches(tile, map_from_world(connection->end_point), connection->radius))
            link_connection(map->tiles, *connection);
    }
}
