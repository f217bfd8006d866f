// Maps: the ground as one kind of walker knows it, and the ways over it. Each has its own size of walker.
//
// A map that is built consists of tiles (tuvo_maptiles.h). Zones and connections change them at once;
// obstacles let them wait for MapUpdate.
#pragma once

#include "objs/navigation/tuvo_navigation.h"

#include <compare>

struct Connection;
struct MapTiles;
struct Zone;

enum MapFlag : int32_t {
    fNavMapVisible = 1,
    fBuildBVH = 2,
    fFilterLowHangingWalkableObstacles = 4,
    fFilterLedgeSpans = 8,
    fFilterWalkableLowHeightSpans = 16,
    fErodeWalkableAreas = 32,
};

inline constexpr int kAreaCount = 64;
inline constexpr uint8_t kWalkableArea = 63; // of ground without a zone

// Lengths are in the world's units where nothing else is said. Those up to walkable_slope_angle come from the
// navigation with every build.
struct Map : Named {
    Navigation *navigation = nullptr;
    int32_t cap = 0;
    float cell_size = 0, cell_height = 0, walkable_slope_angle = 0;
    uint8_t tile_size = 0;   // in cells
    uint8_t tile_border = 0; // in cells, beyond the walker's radius
    float walkable_height = 0, walkable_radius = 0, walkable_ledge_height = 0; // of the walker
    int32_t min_region_area = 0, merge_region_area = 0, max_edge_length = 0;
    float max_simplification_error = 0; // in cells
    int32_t max_verts_per_poly = 0;
    // How closely the mesh follows the ground between its corners, in cells and their heights: not at all
    // with less than 0.9 cells.
    float detail_sample_dist = 0, detail_sample_max_error = 0;
    uint8_t grid_size_x = 0, grid_size_y = 0; // in tiles, of the latest build, as far as 8 bits show it
    vec4 color;
    int32_t flags = 0; // 60 to keep the walker's size away from walls, edges and low ceilings
    List<Zone> zones;
    List<Connection, uint32_t> connections;
    uint32_t zone_revision = 0, obstacle_revision = 0, connection_revision = 0;
    float area_costs[kAreaCount] = {}; // a unit of way over each type of zone
    MapTiles *tiles = nullptr;         // null until it is built
};

Map *MapNew(Navigation *navigation, const char *text);
void MapFree(Map *map);
void MapSetName(Map *map, const char *name);

void MapBuild(Map *map); // from the navigation's ground; logs why it stays unbuilt
void MapClear(Map *map);
inline bool MapIsBuilt(const Map &map) { return map.tiles; }
void MapUpdate(Map *map);          // one tile of those that wait
bool MapIsWaiting(const Map &map); // some tile does
void MapSync(Map *map);            // until none does

struct MapInfo {
    int32_t tile_size = 0;
    float cell_size = 0, cell_height = 0;
    int32_t grid_size_x = 0, grid_size_y = 0;
    int32_t tile_max = 0, polygon_max = 0; // that the mesh has room for, the second in each tile
    int32_t raw_usage = 0, mem_usage = 0;  // bytes of the stored layers, with and without their headers
};
MapInfo MapGetInfo(const Map *map);

struct TileHeader {
    int32_t x = -1, y = -1, layer = -1;
    auto operator<=>(const TileHeader &) const = default;
};

struct Tile {
    TileHeader header; // -1 when there is no such tile
    vec3 min, max;
    int32_t vertex_count = 0, polygon_count = 0;
    float walkable_height = 0, walkable_radius = 0, walkable_ledge_height = 0; // in cells
    uint32_t mem_usage = 0;
};
Tile MapGetTileAt(const Map *map, int x, int y, int layer); // only its place
Tile MapGetTileAtLocation(const Map *map, vec3 location);
// These look at the ground again.
bool MapAddTile(Map *map, vec3 location);
bool MapUpdateTile(Map *map, int x, int y, int layer);
bool MapRemoveTile(Map *map, int x, int y, int layer);

enum MapPathOption : int32_t { kStandard, kAreaCrossing, kAllCrossing };
enum MapPointFlag : int32_t { fStart = 1, fFinish = 2, fConnection = 4 };

struct MapPointFlags {
    int32_t bits = 0;
};
struct MapPoint {
    vec3 point;
    MapPointFlags flags;
    int32_t ability_mask = -1;
};

inline constexpr uint16_t kMostPathPoints = 512;
struct MapPath {
    uint16_t point_count = 0;
    MapPoint points[kMostPathPoints];
};
// A way that ends outside the map goes on in others when it may be stitched, from the nearest junction.
MapPath MapGetPath(const Map *map, vec3 start, vec3 end, int ability_mask, uint16_t max_points,
                   MapPathOption option, bool stitch);

struct MapRay {
    bool hit = false;
    vec3 hit_point, hit_normal;
    TileHeader tile_header;
    uint8_t area_id = 0;
    uint16_t poly_flags = 0;
    uint8_t poly_type = 0;
};
MapRay MapRaycast(const Map *map, vec3 start, vec3 end, bool cull); // against the ground's surface

struct MapHit {
    bool hit = false;
    vec3 hit_point, hit_normal;
    float hit_distance = 0;
};
// Walking straight ahead, as far as that many polygons.
MapHit MapGetHit(const Map *map, vec3 start, vec3 end, int ability_mask, uint16_t max_polygons);
MapHit MapGetWallHit(const Map *map, vec3 location, float radius, int ability_mask);
vec4 MapGetNearestPoint(const Map *map, vec3 location); // w is 0 when there is none nearby
std::vector<vec3> MapFindRandomPoints(const Map *map, int ability_mask, uint16_t count);
std::vector<vec3> MapFindRandomPointsAround(const Map *map, vec3 center, float radius, int ability_mask,
                                            uint16_t count);

// A block of saved tiles. One that doesn't fit leaves the map unbuilt, with a message.
void MapSetData(Map *map, std::string_view data);
void MapWriteLua(const Map *map, LuaText *text); // as "map"
