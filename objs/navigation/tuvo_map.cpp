#include "objs/navigation/tuvo_map.h"

#include "objs/base/tuvo_fastlz.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/navigation/tuvo_connection.h"
#include "objs/navigation/tuvo_maplinks.h"
#include "objs/navigation/tuvo_mapmesh.h"
#include "objs/navigation/tuvo_mapscan.h"
#include "objs/navigation/tuvo_zone.h"

#include <climits>
#include <cstring>

static constexpr int32_t kMostColumns = 1 << 20;

Map *MapNew(Navigation *navigation, const char *text) {
    Map *map = new Map;
    map->navigation = navigation;
    utils_parse_name_uid(map, text);
    return map;
}

void MapFree(Map *map) {
    MapClear(map); // so that what goes now changes no tiles
    MapRemoveZone(map, nullptr);
    MapRemoveConnection(map, nullptr);
    RefFree(map);
}

void MapSetName(Map *map, const char *name) { ListRenameAnew(map, name, map->navigation->maps); }

void MapClear(Map *map) { delete std::exchange(map->tiles, nullptr); }

// How many tiles the ground takes along an axis.
static int32_t count_tiles(float length, const TileParams &params) {
    float cells = MathClamp(length / params.cell_size + 0.5f, 0.0f, 1e9f);
    return (int32_t(cells) + params.width - 1) / params.width;
}

static int64_t measure_grid(Map *map, vec3 min, vec3 max) {
    int32_t columns = count_tiles(max.x - min.x, map->tiles->params);
    int32_t rows = count_tiles(max.z - min.z, map->tiles->params);
    map->grid_size_x = uint8_t(columns);
    map->grid_size_y = uint8_t(rows);
    return int64_t(columns) * rows;
}

static const char kTooManyTiles[] = "it has too many tiles: choose a larger tile_size or cell_size";

// Gives why it can't be, or null.
static const char *build(Map *map) {
    const ChunkyMesh *ground = navigation_get_ground(map->navigation);
    if (!ground) return "there is no ground: select what can be walked on and call the Navigation's Build";
    map->tiles = new MapTiles;
    TileParams *params = &map->tiles->params;
    params->origin = ground->min;
    params->cell_size = map->cell_size;
    params->cell_height = map->cell_height;
    params->width = params->height = map->tile_size;
    params->max_simplification_error = map->max_simplification_error;
    map_set_walker(params, *map);
    if (const char *fault = map_check_params(*params)) return fault;
    int64_t count = measure_grid(map, ground->min, ground->max);
    if (count > kMostColumns) return kTooManyTiles;

    map->tiles->column_count = uint32_t(count);
    int32_t columns = count_tiles(ground->max.x - ground->min.x, *params);
    for (int32_t i = 0; i < count; ++i) {
        for (auto &[tile, layer] : map_scan_column(*map, *params, i % columns, i / columns))
            map_set_layer(map->tiles, tile, std::move(layer));
    }
    if (map->tiles->layers.empty())
        return "nobody of its walkable_height and walkable_radius can stand there";
    map_take_obstacles(map);
    return map_make_mesh(map) ? nullptr : kTooManyTiles;
}

static void finish(Map *map, const char *fault) {
    if (!fault) return;
    MapClear(map);
    LogPrint("Map \"%s\" stays unbuilt: %s.\n", map->name, fault);
}

void MapBuild(Map *map) {
    ProfilerZone zone("MapBuild");
    MapClear(map);
    for (Zone *zone : map->zones) {
        for (Sector *sector : zone->sectors) sector->tiles.clear();
    }
    map->cell_size = map->navigation->cell_size;
    map->cell_height = map->navigation->cell_height;
    map->walkable_slope_angle = map->navigation->walkable_slope_angle;
    finish(map, build(map));
}

MapInfo MapGetInfo(const Map *map) {
    if (!map->tiles) return {};
    const dtNavMeshParams *mesh = map->tiles->mesh->getParams();
    MapInfo info = {map->tile_size,   map->cell_size, map->cell_height, map->grid_size_x,
                    map->grid_size_y, mesh->maxTiles, mesh->maxPolys};
    for (const auto &[tile, layer] : map->tiles->layers) {
        info.raw_usage += int32_t(layer.data.size());
        info.mem_usage += int32_t(layer.data.size() - sizeof(dtTileCacheLayerHeader));
    }
    return info;
}

static Tile describe(const dtMeshTile &tile) {
    const dtMeshHeader &header = *tile.header;
    return {.header = {header.x, header.y, header.layer},
            .min = {header.bmin[0], -header.bmax[2], header.bmin[1]},
            .max = {header.bmax[0], -header.bmin[2], header.bmax[1]}};
}

Tile MapGetTileAt(const Map *map, int x, int y, int layer) {
    ProfilerZone zone("MapGetTileAt");
    const dtMeshTile *tile = map->tiles ? map->tiles->mesh->getTileAt(x, y, layer) : nullptr;
    return tile ? describe(*tile) : Tile();
}

// The mesh lies up to a cell above the ground, on which people place things.
static bool holds(float low, float high, float height, float cell_height) {
    float margin = 2 * cell_height;
    return height > low - margin && height < high + margin;
}

Tile MapGetTileAtLocation(const Map *map, vec3 location) {
    ProfilerZone zone("MapGetTileAtLocation");
    if (!map->tiles) return {};
    const TileParams &params = map->tiles->params;
    vec3 point = map_from_world(location);
    for (auto [x, y, layer] : map_tiles_under(*map->tiles, point, point)) {
        const dtMeshTile *tile = map->tiles->mesh->getTileAt(x, y, layer);
        if (!tile) continue;
        Tile found = describe(*tile);
        if (!holds(found.min.z, found.max.z, location.z, params.cell_height)) continue;
        found.vertex_count = tile->header->vertCount;
        found.polygon_count = tile->header->polyCount;
        found.walkable_height = params.walkable_height;
        found.walkable_radius = params.walkable_radius;
        found.walkable_ledge_height = params.walkable_climb;
        found.mem_usage = uint32_t(tile->dataSize);
        return found;
    }
    return {};
}

static ScannedLayers scan(const Map &map, int x, int y) {
    TileParams params = map.tiles->params;
    map_set_walker(&params, map);
    if (!map_check_params(params)) return map_scan_column(map, params, x, y);
    return {};
}

static void set_layer(Map *map, const TileHeader &tile, std::vector<uint8_t> layer) {
    MapTiles *tiles = map->tiles;
    map_set_layer(tiles, tile, std::move(layer));
    if (tiles->layers.size() > size_t(tiles->mesh->getMaxTiles())) {
        if (!map_make_mesh(map)) finish(map, kTooManyTiles);
    } else {
        map_build_tiles(map, {tile});
    }
}

static const dtTileCacheLayerHeader &get_header(const std::vector<uint8_t> &layer) {
    return *reinterpret_cast<const dtTileCacheLayerHeader *>(layer.data());
}

// Whether it has ground as far to each side as the former one.
static bool reaches_as_far(const std::vector<uint8_t> &layer, const std::vector<uint8_t> &former) {
    const dtTileCacheLayerHeader &now = get_header(layer), &before = get_header(former);
    return now.minx <= before.minx && now.miny <= before.miny && now.maxx >= before.maxx &&
           now.maxy >= before.maxy;
}

// Tiles that ended at the edge of the ground lead on to the new one. Those whose own ground has gone from the
// navigation since stay as they are.
static void join_neighbours(Map *map, int x, int y) {
    static constexpr int kSides[][2] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};
    for (auto [right, up] : kSides) {
        if (!map->tiles) return;
        for (auto &[tile, layer] : scan(*map, x + right, y + up)) {
            auto former = map->tiles->layers.find(tile);
            if (former != map->tiles->layers.end() && reaches_as_far(layer, former->second.data))
                set_layer(map, tile, std::move(layer));
        }
    }
}

bool MapAddTile(Map *map, vec3 location) {
    ProfilerZone zone("MapAddTile");
    if (!map->tiles) return false;
    const TileParams &params = map->tiles->params;
    vec3 point = map_from_world(location), way = (point - params.origin) / params.tile_size();
    if (!(MathMax(std::fabs(way.x), std::fabs(way.z)) < float(kMostColumns))) return false;
    int x = int(std::floor(way.x)), y = int(std::floor(way.z));
    ScannedLayers layers = scan(*map, x, y);
    for (auto highest = layers.rbegin(); highest != layers.rend(); ++highest) {
        auto &[tile, layer] = *highest;
        const dtTileCacheLayerHeader &header = get_header(layer);
        if (!holds(header.bmin[1], header.bmax[1], point.y, params.cell_height)) continue;
        set_layer(map, tile, std::move(layer));
        join_neighbours(map, x, y);
        break;
    }
    return !layers.empty();
}

bool MapRemoveTile(Map *map, int x, int y, int layer) {
    ProfilerZone zone("MapRemoveTile");
    if (!map->tiles || !map->tiles->layers.erase({x, y, layer})) return false;
    map_remove_tile(map->tiles, {x, y, layer});
    map_link_connections(map, {{x, y, layer}});
    return true;
}

bool MapUpdateTile(Map *map, int x, int y, int layer) {
    ProfilerZone zone("MapUpdateTile");
    if (!map->tiles || !map->tiles->layers.contains({x, y, layer})) return false;
    if (!navigation_get_ground(map->navigation)) return false;
    ScannedLayers layers = scan(*map, x, y);
    auto found = layers.find({x, y, layer});
    if (found == layers.end()) {
        MapRemoveTile(map, x, y, layer);
        return false;
    }
    set_layer(map, found->first, std::move(found->second));
    return true;
}

// A saved block: the number of records, the parameters, and for each record a reference that nobody needs,
// the length of the layer and the layer.
struct RecordHead {
    uint32_t reference = 0;
    int32_t length = 0;
};
static constexpr size_t kBlockHead = sizeof(int32_t) + sizeof(TileParams);

template <class T> static T read(std::string_view *data) {
    T value;
    memcpy(&value, data->data(), sizeof value);
    data->remove_prefix(sizeof value);
    return value;
}

// Whether every step from a cell leads to another one of the layer. Detour doesn't ask.
static bool has_sound_steps(const dtTileCacheLayerHeader &header, const uint8_t *steps) {
    static constexpr int kLeft = 1, kFront = 2, kRight = 4, kBack = 8;
    for (int z = 0; z < header.height; ++z) {
        for (int x = 0; x < header.width; ++x) {
            int outside = (x == 0 ? kLeft : 0) | (x + 1 == header.width ? kRight : 0) | (z == 0 ? kBack : 0) |
                          (z + 1 == header.height ? kFront : 0);
            if (steps[x + z * header.width] & outside) return false;
        }
    }
    return true;
}

static bool fits(const dtTileCacheLayerHeader &header, const TileParams &params,
                 const std::vector<uint8_t> &layer) {
    if (header.magic != DT_TILECACHE_MAGIC || header.version != DT_TILECACHE_VERSION) return false;
    if (header.width != params.width || header.height != params.height) return false;
    if (std::max(std::abs(int64_t(header.tx)), std::abs(int64_t(header.ty))) > kMostColumns) return false;
    if (header.tlayer < 0 || header.tlayer > UINT8_MAX) return false;
    for (float place :
         {header.bmin[0], header.bmin[1], header.bmin[2], header.bmax[0], header.bmax[1], header.bmax[2]}) {
        if (!std::isfinite(place)) return false;
    }
    size_t cells = size_t(3 * header.width) * header.height;
    std::vector<uint8_t> unpacked(cells);
    return fastlz_decompress(layer.data() + sizeof header, layer.size() - sizeof header, unpacked.data(),
                             cells) == cells &&
           has_sound_steps(header, &unpacked[cells / 3 * 2]);
}

static const char *read_tiles(MapTiles *tiles, std::string_view data) {
    static const char kShort[] = "its saved tiles are cut off", kDamaged[] = "its saved tiles are damaged";
    if (data.size() < kBlockHead) return kShort;
    int32_t count = read<int32_t>(&data);
    TileParams *params = &tiles->params;
    *params = read<TileParams>(&data);
    if (map_check_params(*params)) return kDamaged;
    float side = params->tile_size();
    for (int32_t i = 0; i < count; ++i) {
        if (data.size() < sizeof(RecordHead)) return kShort;
        RecordHead record = read<RecordHead>(&data);
        if (record.length < 0 || size_t(record.length) > data.size()) return kShort;
        std::vector<uint8_t> layer(data.begin(), data.begin() + record.length);
        data.remove_prefix(size_t(record.length));
        dtTileCacheLayerHeader header;
        if (layer.size() <= sizeof header) return kDamaged;
        memcpy(&header, layer.data(), sizeof header);
        if (!fits(header, *params, layer)) return kDamaged;
        // The saved origin may be another point of the ground than the corner from which the tiles count.
        vec3 origin = {header.bmin[0] - float(header.tx) * side,
                       header.bmin[1] - float(header.hmin) * params->cell_height,
                       header.bmin[2] - float(header.ty) * side};
        if (i == 0) params->origin = origin;
        vec3 drift = origin - params->origin;
        if (!(MathMax(std::fabs(drift.x), std::fabs(drift.z)) < params->cell_size)) return kDamaged;
        map_set_layer(tiles, {header.tx, header.ty, header.tlayer}, std::move(layer));
    }
    return nullptr;
}

void MapSetData(Map *map, std::string_view data) {
    MapClear(map);
    map->tiles = new MapTiles;
    const char *fault = read_tiles(map->tiles, data);
    if (!fault) {
        const LocalBounds &ground = map->navigation->geometry.localbounds;
        map->tiles->column_count =
            uint32_t(std::min<int64_t>(measure_grid(map, ground.min, ground.max), kMostColumns));
        map_take_obstacles(map);
        if (!map_make_mesh(map)) fault = kTooManyTiles;
    }
    finish(map, fault);
}

template <class T> static void append(std::string *block, const T &value) {
    block->append(reinterpret_cast<const char *>(&value), sizeof value);
}

static void write_tiles(const MapTiles &tiles, LuaText *text) {
    std::string block;
    TileParams params = tiles.params;
    params.max_tiles = int32_t(std::max<size_t>(tiles.column_count, tiles.layers.size()));
    append(&block, int32_t(tiles.layers.size()));
    append(&block, params);
    for (const auto &[tile, layer] : tiles.layers) {
        append(&block, RecordHead{0, int32_t(layer.data.size())});
        block.append(layer.data.begin(), layer.data.end());
    }
    LuaTextPrint(text, "Map.SetData(map,\"%s\",%d)\n", utils_escape_bytes(block), block.size());
}

void MapWriteLua(const Map *map, LuaText *text) {
    ScriptSave(text, "map", map);
    for (const Zone *zone : map->zones) {
        LuaTextItem(text);
        ZoneWriteLua(zone, text);
    }
    for (const Connection *connection : map->connections) {
        LuaTextItem(text);
        ConnectionWriteLua(connection, text);
    }
    if (map->tiles) write_tiles(*map->tiles, text);
}
