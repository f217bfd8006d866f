// The tiles of a map that is built.
//
// The ground of a tile is stored as layers, one above the other: cells with a height, an area and the
// neighbours that a step leads to, compressed. They hold the marks of the zones, and they are what is saved.
// The mesh in which ways are searched is built from a layer, the obstacles that stand there and the
// connections that begin or end there.
//
// Links between tiles that aren't neighbours are ours to keep: searches follow them unchecked, so they go
// with either tile and come back with it.
#pragma once

#include "objs/navigation/tuvo_map.h"

#include <DetourNavMesh.h>
#include <DetourNavMeshQuery.h>
#include <deque>
#include <map>
#include <memory>
#include <unordered_map>

// As saved blocks hold them. Heights, radii and the like are in cells.
struct TileParams {
    vec3 origin; // the lowest corner of the grid
    float cell_size = 0, cell_height = 0;
    int32_t width = 0, height = 0; // of a tile
    float walkable_height = 0, walkable_radius = 0, walkable_climb = 0;
    float max_simplification_error = 0;
    int32_t max_tiles = 0, max_obstacles = 1024; // for who reads the block; nothing here is limited by them

    float tile_size() const { return float(width) * cell_size; }
};
static_assert(sizeof(TileParams) == 52);

struct StandingObstacle {
    const Obstacle *obstacle;
    vec3 base;
    float radius, height;
};

struct TileLayer {
    std::vector<uint8_t> data;               // a header and the cells
    std::vector<StandingObstacle> obstacles; // that reach it
    bool waits = false;                      // the mesh holds an older state
    bool is_refused = false;                 // likewise, for a reason that was told
};

struct MapTiles {
    TileParams params;
    std::map<TileHeader, TileLayer> layers; // those of a column follow each other
    std::deque<TileHeader> waiting;         // some may have been built since
    std::unordered_map<const Obstacle *, StandingObstacle> obstacles;
    std::unique_ptr<dtNavMesh> mesh;
    std::unique_ptr<dtNavMeshQuery> query;
    std::vector<std::pair<uint32_t, uint32_t>> joined; // tiles of the mesh with links of ours
    std::vector<float> areas;                          // of the ground of each of the mesh's tiles, by number
    uint32_t column_count = 0;
};

inline constexpr int kSearchNodes = 16384;

// Why a map of these settings can't be built, or null.
const char *map_check_params(const TileParams &params);
void map_set_walker(TileParams *params, const Map &map); // to the one that the map asks for now

// Looks at the ground anew. Gives the layers of a column, the lowest number first.
std::vector<std::vector<uint8_t>> map_scan_column(const Map &map, const TileParams &params, int x, int y);
void map_draw_zones(Map *map, const std::vector<TileHeader> &changed); // anew, and builds the tiles

void map_set_layer(MapTiles *tiles, const TileHeader &tile, std::vector<uint8_t> data);
bool map_make_mesh(Map *map); // of all tiles. False when there are too many.
void map_build_tiles(Map *map, const std::vector<TileHeader> &changed);
bool map_remove_tile(MapTiles *tiles, const TileHeader &tile); // from the mesh
float map_get_area(const dtMeshTile &tile, const dtPoly &polygon);

// The layers of all columns under a box, whatever their height.
std::vector<TileHeader> map_tiles_under(const MapTiles &tiles, vec3 min, vec3 max);
std::pair<float, float> map_tile_heights(const MapTiles &tiles, const TileHeader &tile); // from, to

// Both do nothing when the map isn't built or knows what they tell.
void map_add_obstacle(Map *map, const Obstacle &obstacle);
void map_remove_obstacle(Map *map, const Obstacle &obstacle);
void map_take_obstacles(Map *map); // all that the navigation has for it, before there is a mesh
