// How connections lead from polygon to polygon in the mesh of a map.
//
// Links between tiles that aren't neighbours are ours to keep: searches follow them unchecked, so they go
// with either tile and come back with it.
#pragma once

#include "objs/navigation/tuvo_maptiles.h"

// How connections are told to Detour. It reserves links for those that end in the tile, so each one that
// touches it is told a second time, as one that comes from afar.
struct ToldConnections {
    std::vector<float> ends, radii;
    std::vector<uint16_t> flags;
    std::vector<uint8_t> areas, directions;
    std::vector<uint32_t> numbers;
};

ToldConnections map_tell_connections(const Map &map, const dtTileCacheLayer &cells); // those of a tile

void map_link_connections(Map *map, const dtTileCacheLayerHeader &tile); // that touch it, once it is there
void map_cut_links(MapTiles *tiles, uint32_t number);                    // of ours with other tiles
