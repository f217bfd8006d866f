// The mesh in which ways are searched. Each of its tiles is built from a layer, the obstacles that stand
// there and the connections that begin or end there.
#pragma once

#include "objs/navigation/tuvo_maptiles.h"

// Gives why the tile stays as it was, or null.
const char *map_build_mesh(Map *map, const TileHeader &tile, const TileLayer &layer);
bool map_remove_tile(MapTiles *tiles, const TileHeader &tile); // from the mesh
