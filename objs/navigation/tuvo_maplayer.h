// A layer: the ground of a tile on one storey. It consists of cells with a height, an area and the neighbours
// that a step leads to, and is stored compressed. It holds the marks of the zones, and it is what is saved.
#pragma once

#include "objs/navigation/tuvo_map.h"

#include <DetourTileCacheBuilder.h>
#include <memory>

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

inline constexpr int kMostLayers = 16; // of a column

// What the navigation library makes, until its own function frees it.
template <class T, void (*Free)(T *)> struct Freeing {
    void operator()(T *record) const { Free(record); }
};
template <class T, void (*Free)(T *)> using Freed = std::unique_ptr<T, Freeing<T, Free>>;

void map_free_cells(dtTileCacheLayer *cells);
using Cells = Freed<dtTileCacheLayer, map_free_cells>;

Cells map_unpack(const std::vector<uint8_t> &layer); // null when it is damaged
void map_pack(dtTileCacheLayerHeader header, const uint8_t *heights, const uint8_t *areas,
              const uint8_t *cons, std::vector<uint8_t> *layer);

// Gives the cells in each zone its type.
void map_mark_zones(const Map &map, const TileParams &params, const dtTileCacheLayerHeader &header,
                    const uint8_t *heights, uint8_t *areas);

inline constexpr char kTooRugged[] =
    "can't be built, for its ground is too rugged: choose a larger cell_size or a smaller tile_size";
void map_refuse_tile(const Map &map, int x, int y, const char *reason); // tells why
