// Looks at the triangles of the ground, and finds where a walker of the map's size can stand and step.
#pragma once

#include "objs/navigation/tuvo_maplayer.h"

#include <map>

// Why a map of these settings can't be built, or null.
const char *map_check_params(const TileParams &params);
void map_set_walker(TileParams *params, const Map &map); // to the one that the map asks for now

// Gives the layers of a column of tiles. Those that the map knows keep their numbers.
using ScannedLayers = std::map<TileHeader, std::vector<uint8_t>>;
ScannedLayers map_scan_column(const Map &map, const TileParams &params, int x, int y);
