// How connections join the ground of a map.
//
// In the mesh a connection is a polygon of the tile where it starts, with links to and from the ground at its
// ends. Detour joins only ends that lie a step above or below the ground, in neighbouring tiles, so these
// links are ours: searches follow them unchecked, so they go with every tile that they touch.
#pragma once

#include "objs/navigation/tuvo_maptiles.h"

struct dtNavMeshCreateParams;

// The connections that may begin or end in a tile, as Detour asks for them.
struct ToldConnections {
    std::vector<float> ends, radii;
    std::vector<uint16_t> flags;
    std::vector<uint32_t> numbers;
    std::vector<uint8_t> zeros; // for their areas and directions
};
ToldConnections map_tell_connections(const Map &map, dtNavMeshCreateParams *creation);

void map_cut_links(MapTiles *tiles, dtTileRef tile); // before it goes
void map_link_connections(Map *map, const std::vector<TileHeader> &changed);
