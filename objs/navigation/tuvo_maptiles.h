// The tiles of a map that is built: their layers (tuvo_maplayer.h), and the mesh made from them
// (tuvo_mapmesh.h). What changes a layer builds its tile anew, at once or, for obstacles, with the updates.
#pragma once

#include "objs/navigation/tuvo_maplayer.h"

#include <DetourNavMesh.h>
#include <DetourNavMeshQuery.h>
#include <deque>
#include <map>
#include <unordered_map>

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

struct LinkedConnection {
    uint32_t number;
    dtPolyRef polygon, start, end; // of the mesh: its own and the ground at its ends
};

struct GroundShare {
    double end; // of its part of the area, when all parts lie in a row
    dtPolyRef polygon;
};

struct MapTiles {
    TileParams params;
    std::map<TileHeader, TileLayer> layers; // those of a column follow each other
    std::deque<TileHeader> waiting;         // some may have been built since
    std::unordered_map<const Obstacle *, StandingObstacle> obstacles;
    std::unique_ptr<dtNavMesh> mesh;
    std::unique_ptr<dtNavMeshQuery> query;
    std::vector<LinkedConnection> linked;
    std::vector<GroundShare> usable; // by walkers of these abilities; empty until somebody asks
    uint16_t usable_by = 0;
    uint32_t column_count = 0;
};

inline constexpr int kSearchNodes = 16384;

void map_draw_zones(Map *map, const std::vector<TileHeader> &changed); // anew, and builds the tiles

void map_set_layer(MapTiles *tiles, const TileHeader &tile, std::vector<uint8_t> data);
bool map_make_mesh(Map *map); // of all tiles. False when there are too many.
void map_build_tiles(Map *map, const std::vector<TileHeader> &changed);

// The layers of all columns under a box, whatever their height.
std::vector<TileHeader> map_tiles_under(const MapTiles &tiles, vec3 min, vec3 max);
std::pair<float, float> map_tile_heights(const MapTiles &tiles, const TileHeader &tile); // from, to

// Both do nothing when the map isn't built or knows what they tell.
void map_add_obstacle(Map *map, const Obstacle &obstacle);
void map_remove_obstacle(Map *map, const Obstacle &obstacle);
void map_take_obstacles(Map *map); // all that the navigation has for it, before there is a mesh
