#include "objs/navigation/tuvo_maptiles.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/navigation/tuvo_maplinks.h"
#include "objs/navigation/tuvo_mapmesh.h"

#include <algorithm>
#include <climits>
#include <cstring>

static constexpr uint32_t kNumberBits = 22; // of a polygon's reference, for its tile and its own number
static constexpr uint32_t kMostTileBits = 16;

std::vector<TileHeader> map_tiles_under(const MapTiles &tiles, vec3 min, vec3 max) {
    std::vector<TileHeader> found;
    if (tiles.layers.empty() || std::isnan(VecSum(max - min))) return found;
    float side = tiles.params.tile_size();
    auto column = [&](float distance) { return int(MathClamp(std::floor(distance / side), -1e6f, 1e6f)); };
    vec3 low = min - tiles.params.origin, high = max - tiles.params.origin;
    int first = std::max(column(low.x), tiles.layers.begin()->first.x);
    int last = std::min(column(high.x), tiles.layers.rbegin()->first.x);
    for (int x = first; x <= last; ++x) {
        auto tile = tiles.layers.lower_bound({x, column(low.z), 0});
        auto end = tiles.layers.upper_bound({x, column(high.z), INT_MAX});
        for (; tile != end; ++tile) found.push_back(tile->first);
    }
    return found;
}

static const dtTileCacheLayerHeader &header_of(const TileLayer &layer) {
    return *reinterpret_cast<const dtTileCacheLayerHeader *>(layer.data.data());
}

std::pair<float, float> map_tile_heights(const MapTiles &tiles, const TileHeader &tile) {
    const dtTileCacheLayerHeader &header = header_of(tiles.layers.at(tile));
    return {header.bmin[1], header.bmax[1]};
}

static bool reaches(const StandingObstacle &obstacle, const dtTileCacheLayerHeader &header,
                    const TileParams &params) {
    auto overlaps = [](float low, float high, float min, float max, float margin) {
        return low <= max + margin && high >= min - margin;
    };
    auto [x, y, z] = obstacle.base;
    float radius = obstacle.radius, margin = params.cell_size;
    return radius >= 0 && overlaps(x - radius, x + radius, header.bmin[0], header.bmax[0], margin) &&
           overlaps(z - radius, z + radius, header.bmin[2], header.bmax[2], margin) &&
           overlaps(y, y + obstacle.height, header.bmin[1], header.bmax[1], params.cell_height);
}

void map_set_layer(MapTiles *tiles, const TileHeader &tile, std::vector<uint8_t> data) {
    TileLayer *layer = &tiles->layers[tile];
    layer->data = std::move(data);
    layer->obstacles.clear();
    for (const auto &[key, obstacle] : tiles->obstacles) {
        if (reaches(obstacle, header_of(*layer), tiles->params)) layer->obstacles.push_back(obstacle);
    }
}

// Visits the layers that it reaches, which wait from then on.
template <class Change>
static void change_layers(MapTiles *tiles, const StandingObstacle &obstacle, Change change) {
    float reach = obstacle.radius + tiles->params.cell_size;
    vec3 side = {reach, 0, reach};
    for (const TileHeader &tile : map_tiles_under(*tiles, obstacle.base - side, obstacle.base + side)) {
        TileLayer *layer = &tiles->layers[tile];
        if (!reaches(obstacle, header_of(*layer), tiles->params)) continue;
        change(layer);
        if (!std::exchange(layer->waits, true)) tiles->waiting.push_back(tile);
    }
}

void map_add_obstacle(Map *map, const Obstacle &obstacle) {
    if (!map->tiles) return;
    StandingObstacle standing = {&obstacle, map_from_world(obstacle.location), obstacle.radius,
                                 obstacle.height};
    if (!map->tiles->obstacles.insert({&obstacle, standing}).second) return;
    change_layers(map->tiles, standing, [&](TileLayer *layer) { layer->obstacles.push_back(standing); });
    ++map->obstacle_revision;
}

void map_remove_obstacle(Map *map, const Obstacle &obstacle) {
    auto found =
        map->tiles ? map->tiles->obstacles.extract(&obstacle) : decltype(MapTiles::obstacles)::node_type();
    if (!found) return;
    change_layers(map->tiles, found.mapped(), [&](TileLayer *layer) {
        std::erase_if(layer->obstacles,
                      [&](const StandingObstacle &other) { return other.obstacle == &obstacle; });
    });
    ++map->obstacle_revision;
}

void map_take_obstacles(Map *map) {
    const List<Obstacle, uint32_t> &obstacles = map->navigation->obstacles;
    for (size_t i = obstacles.count; i-- > 0;) {
        if (obstacles[i]->map_mask & map->cap) map_add_obstacle(map, *obstacles[i]);
    }
}

void map_draw_zones(Map *map, const std::vector<TileHeader> &changed) {
    MapTiles *tiles = map->tiles;
    if (!tiles) return;
    for (const TileHeader &tile : changed) {
        auto layer = tiles->layers.find(tile);
        Cells cells = layer == tiles->layers.end() ? Cells() : map_unpack(layer->second.data);
        if (!cells) continue;
        size_t count = size_t(cells->header->width) * cells->header->height;
        for (uint8_t &area : std::span(cells->areas, count)) area = area ? kWalkableArea : 0;
        map_mark_zones(*map, tiles->params, *cells->header, cells->heights, cells->areas);
        map_pack(*cells->header, cells->heights, cells->areas, cells->cons, &layer->second.data);
    }
    map_build_tiles(map, changed);
}

void map_build_tiles(Map *map, const std::vector<TileHeader> &changed) {
    for (const TileHeader &tile : changed) {
        auto found = map->tiles->layers.find(tile);
        if (found == map->tiles->layers.end()) continue;
        TileLayer *layer = &found->second;
        layer->waits = false;
        const char *fault = map_build_mesh(map, tile, *layer);
        if (fault && !layer->is_refused) map_refuse_tile(*map, tile.x, tile.y, fault);
        layer->is_refused = fault;
    }
    map_link_connections(map, changed);
}

bool map_make_mesh(Map *map) {
    MapTiles *tiles = map->tiles;
    auto bits_for = [](size_t count) { return uint32_t(std::bit_width(count ? count - 1 : 0)); };
    uint32_t bits = std::max(std::min(bits_for(tiles->column_count), 14u), bits_for(tiles->layers.size()));
    if (bits > kMostTileBits) return false;
    dtNavMeshParams params = {};
    memcpy(params.orig, &tiles->params.origin, sizeof params.orig);
    params.tileWidth = params.tileHeight = tiles->params.tile_size();
    params.maxTiles = 1 << bits;
    params.maxPolys = 1 << (kNumberBits - bits);
    tiles->query = nullptr;
    tiles->mesh = std::make_unique<dtNavMesh>();
    tiles->linked.clear();
    tiles->waiting.clear();
    tiles->mesh->init(&params);
    tiles->query = std::make_unique<dtNavMeshQuery>();
    tiles->query->init(tiles->mesh.get(), kSearchNodes);
    std::vector<TileHeader> all;
    for (const auto &[tile, layer] : tiles->layers) all.push_back(tile);
    map_build_tiles(map, all);
    return true;
}

bool MapIsWaiting(const Map &map) { return map.tiles && !map.tiles->waiting.empty(); }

void MapUpdate(Map *map) {
    ProfilerZone zone("MapUpdate");
    bool has_built = false;
    while (!has_built && MapIsWaiting(*map)) {
        TileHeader tile = map->tiles->waiting.front();
        map->tiles->waiting.pop_front();
        auto layer = map->tiles->layers.find(tile);
        has_built = layer != map->tiles->layers.end() && layer->second.waits;
        if (has_built) map_build_tiles(map, {tile});
    }
}

void MapSync(Map *map) {
    while (MapIsWaiting(*map)) MapUpdate(map);
}
