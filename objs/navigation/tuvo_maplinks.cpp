#include "objs/navigation/tuvo_maplinks.h"

#include "objs/navigation/tuvo_connection.h"
#include "objs/navigation/tuvo_mapmesh.h"

#include <DetourNavMeshBuilder.h>
#include <algorithm>
#include <cstring>

static constexpr float kReach = 2; // how far above or below the ground the ends of connections may lie

static bool may_reach(const Connection &connection, vec3 end, const float *min, const float *max) {
    vec3 point = map_from_world(end);
    float radius = connection.radius;
    return point.x + radius >= min[0] && point.x - radius <= max[0] && point.z + radius >= min[2] &&
           point.z - radius <= max[2];
}

// Detour keeps a polygon for each connection that starts in the tile, and two links for each end that lies
// there. All are told alike, as the real ends are found when they are linked.
ToldConnections map_tell_connections(const Map &map, dtNavMeshCreateParams *creation) {
    const float *min = creation->bmin, *max = creation->bmax;
    vec3 here = {(min[0] + max[0]) / 2, min[1] + float(creation->verts[1]) * creation->ch,
                 (min[2] + max[2]) / 2};
    vec3 afar = here - vec3{3 * (max[0] - min[0]), 0, 0};
    ToldConnections told;
    auto tell = [&](const Connection &connection, vec3 start, vec3 end) {
        told.ends.insert(told.ends.end(), {start.x, start.y, start.z, end.x, end.y, end.z});
        told.flags.push_back(uint16_t(connection.ability_mask));
        told.numbers.push_back(connection.number);
    };
    for (size_t i = map.connections.count; i-- > 0;) {
        const Connection &connection = *map.connections[i];
        bool starts = may_reach(connection, connection.start_point, min, max);
        if (!starts && !may_reach(connection, connection.end_point, min, max)) continue;
        if (starts) tell(connection, here, afar);
        tell(connection, afar, here);
    }
    told.radii.resize(told.numbers.size());
    told.zeros.resize(told.numbers.size());
    creation->offMeshConCount = int(told.numbers.size());
    creation->offMeshConVerts = told.ends.data();
    creation->offMeshConRad = told.radii.data();
    creation->offMeshConFlags = told.flags.data();
    creation->offMeshConAreas = creation->offMeshConDir = told.zeros.data();
    creation->offMeshConUserID = told.numbers.data();
    return told;
}

static std::pair<dtMeshTile *, dtPoly *> get_polygon(const dtNavMesh &mesh, dtPolyRef ref) {
    const dtMeshTile *tile = nullptr;
    const dtPoly *polygon = nullptr;
    mesh.getTileAndPolyByRefUnsafe(ref, &tile, &polygon);
    return {const_cast<dtMeshTile *>(tile), const_cast<dtPoly *>(polygon)};
}

static void add_link(const dtNavMesh &mesh, dtPolyRef from, dtPolyRef to, uint8_t edge) {
    auto [tile, polygon] = get_polygon(mesh, from);
    uint32_t index = tile->linksFreeList;
    if (index == DT_NULL_LINK) return;
    tile->linksFreeList = tile->links[index].next;
    tile->links[index] = {
        .ref = to, .next = polygon->firstLink, .edge = edge, .side = 0xff, .bmin = 0, .bmax = 0};
    polygon->firstLink = index;
}

static void remove_links(const dtNavMesh &mesh, dtPolyRef from, dtPolyRef to) {
    auto [tile, polygon] = get_polygon(mesh, from);
    for (uint32_t *place = &polygon->firstLink; *place != DT_NULL_LINK;) {
        uint32_t index = *place;
        dtLink *link = &tile->links[index];
        if (link->ref != to) {
            place = &link->next;
            continue;
        }
        *place = link->next;
        link->next = tile->linksFreeList;
        tile->linksFreeList = index;
    }
}

// Both ways, between a connection and the ground at its ends.
static void cut(const dtNavMesh &mesh, dtPolyRef connection) {
    auto [tile, polygon] = get_polygon(mesh, connection);
    while (polygon->firstLink != DT_NULL_LINK) {
        dtPolyRef ground = tile->links[polygon->firstLink].ref;
        remove_links(mesh, ground, connection);
        remove_links(mesh, connection, ground);
    }
}

void map_cut_links(MapTiles *tiles, dtTileRef tile) {
    const dtNavMesh &mesh = *tiles->mesh;
    uint32_t number = mesh.decodePolyIdTile(tile);
    std::erase_if(tiles->linked, [&](const LinkedConnection &linked) {
        bool is_there = false;
        for (dtPolyRef polygon : {linked.polygon, linked.start, linked.end})
            is_there |= mesh.decodePolyIdTile(polygon) == number;
        if (is_there) cut(mesh, linked.polygon);
        return is_there;
    });
}

static NearestGround find_ground(const MapTiles &tiles, vec3 end, float radius) {
    NearestGround nearest(tiles, map_from_world(end), {radius, kReach, radius}, radius);
    vec3 side = {radius, 0, radius};
    for (auto [x, y, layer] : map_tiles_under(tiles, nearest.place - side, nearest.place + side)) {
        const dtMeshTile *tile = tiles.mesh->getTileAt(x, y, layer);
        for (int i = 0; tile && i < tile->header->offMeshBase; ++i) {
            dtPolyRef polygon = tiles.mesh->getPolyRefBase(tile) | uint32_t(i);
            nearest.process(tile, nullptr, &polygon, 1);
        }
    }
    return nearest;
}

static void link(MapTiles *tiles, const Connection &connection) {
    if (connection.state == 1) return;
    const dtNavMesh &mesh = *tiles->mesh;
    NearestGround start = find_ground(*tiles, connection.start_point, connection.radius);
    NearestGround end = find_ground(*tiles, connection.end_point, connection.radius);
    if (!start.polygon || !end.polygon) return;
    dtMeshTile *tile = get_polygon(mesh, start.polygon).first;
    std::span told(tile->offMeshCons, size_t(tile->header->offMeshConCount));
    auto own = std::ranges::find(told, connection.number, &dtOffMeshConnection::userId);
    if (own == told.end()) return;
    dtPolyRef polygon = mesh.getPolyRefBase(tile) | own->poly;
    const uint16_t *corners = tile->polys[own->poly].verts;
    memcpy(&tile->verts[corners[0] * 3], &start.point, sizeof start.point);
    memcpy(&tile->verts[corners[1] * 3], &end.point, sizeof end.point);
    add_link(mesh, polygon, start.polygon, 0);
    add_link(mesh, polygon, end.polygon, 1);
    add_link(mesh, start.polygon, polygon, 0xff);
    if (connection.bidirectional) add_link(mesh, end.polygon, polygon, 0xff);
    tiles->linked.push_back({connection.number, polygon, start.polygon, end.polygon});
}

void map_link_connections(Map *map, const std::vector<TileHeader> &changed) {
    MapTiles *tiles = map->tiles;
    const dtNavMesh &mesh = *tiles->mesh;
    for (auto [x, y, layer] : changed) {
        const dtMeshTile *tile = mesh.getTileAt(x, y, layer);
        for (int i = 0; tile && i < tile->header->offMeshConCount; ++i) // what Detour has joined
            cut(mesh, mesh.getPolyRefBase(tile) | tile->offMeshCons[i].poly);
    }
    for (const Connection *connection : map->connections) {
        bool is_touched = std::ranges::any_of(changed, [&](const TileHeader &tile) {
            float side = tiles->params.tile_size();
            vec3 min = tiles->params.origin + vec3{float(tile.x), 0, float(tile.y)} * side;
            vec3 max = min + vec3{side, 0, side};
            return may_reach(*connection, connection->start_point, &min.x, &max.x) ||
                   may_reach(*connection, connection->end_point, &min.x, &max.x);
        });
        if (!is_touched) continue;
        std::erase_if(tiles->linked, [&](const LinkedConnection &linked) {
            if (linked.number != connection->number) return false;
            cut(mesh, linked.polygon);
            return true;
        });
        link(tiles, *connection);
    }
}
