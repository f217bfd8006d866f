#include "objs/navigation/tuvo_maptiles.h"

#include "objs/base/tuvo_fastlz.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/navigation/tuvo_connection.h"
#include "objs/navigation/tuvo_zone.h"

#include <DetourCommon.h>
#include <DetourNavMeshBuilder.h>
#include <DetourTileCacheBuilder.h>
#include <Recast.h>
#include <algorithm>
#include <climits>
#include <cstring>

static constexpr int kMostLayers = 16;
// What ends with the border would look like a ledge, and tiles wouldn't join.
static constexpr int kLeastBorder = 2;
static constexpr int kMostRadius = 127;     // in cells, that Recast can take away from the edges
static constexpr uint32_t kNumberBits = 22; // of a polygon's reference, for its tile and its own number
static constexpr uint32_t kMostTileBits = 16;
static constexpr float kReach = 2; // how far above or below the ground the ends of connections may lie

template <class T, void (*Free)(T *)> struct Freeing {
    void operator()(T *record) const { Free(record); }
};
template <class T, void (*Free)(T *)> using Freed = std::unique_ptr<T, Freeing<T, Free>>;

struct LayerCompressor : dtTileCacheCompressor {
    int maxCompressedSize(int size) override { return int(fastlz_longest_block(uint32_t(size))); }
    dtStatus compress(const uint8_t *cells, int size, uint8_t *block, int, int *length) override {
        *length = int(fastlz_compress(cells, uint32_t(size), block));
        return DT_SUCCESS;
    }
    dtStatus decompress(const uint8_t *block, int length, uint8_t *cells, int size, int *written) override {
        *written = int(fastlz_decompress(block, size_t(length), cells, size_t(size)));
        return *written ? DT_SUCCESS : DT_FAILURE;
    }
};
static LayerCompressor compressor;
static dtTileCacheAlloc memory;

using Cells = Freed<dtTileCacheLayer, +[](dtTileCacheLayer *cells) { dtFreeTileCacheLayer(&memory, cells); }>;

static Cells unpack(const std::vector<uint8_t> &layer) {
    dtTileCacheLayer *cells = nullptr;
    auto *data = const_cast<uint8_t *>(layer.data()); // which it only reads
    dtDecompressTileCacheLayer(&memory, &compressor, data, int(layer.size()), &cells);
    return Cells(cells);
}

static void pack(dtTileCacheLayerHeader header, const uint8_t *heights, const uint8_t *areas,
                 const uint8_t *cons, std::vector<uint8_t> *layer) {
    uint8_t *data = nullptr;
    int size = 0;
    if (dtStatusFailed(dtBuildTileCacheLayer(&compressor, &header, heights, areas, cons, &data, &size)))
        return;
    layer->assign(data, data + size);
    dtFree(data);
}

static const char kTooRugged[] =
    "can't be built, for its ground is too rugged: choose a larger cell_size or a smaller tile_size";

static void refuse_tile(const Map &map, int x, int y, const char *reason) {
    LogPrint("Map \"%s\": the tile at %d, %d %s.\n", map.name, x, y, reason);
}

void map_set_walker(TileParams *params, const Map &map) {
    params->walkable_height = std::ceil(map.walkable_height / params->cell_height);
    params->walkable_radius = std::ceil(map.walkable_radius / params->cell_size);
    params->walkable_climb = std::floor(map.walkable_ledge_height / params->cell_height);
}

const char *map_check_params(const TileParams &params) {
    auto is_size = [](float size) { return size > 0 && std::isfinite(size); };
    auto is_count = [](float count) { return count >= 0 && std::isfinite(count); };
    if (!is_size(params.cell_size) || !is_size(params.cell_height))
        return "its cell_size and cell_height must be above 0; they come from the Navigation";
    if (params.width < 1 || params.width > UINT8_MAX || params.height != params.width)
        return "its tile_size must be 1 to 255 cells";
    if (!is_count(params.walkable_height) || !is_count(params.walkable_radius) ||
        !is_count(params.walkable_climb))
        return "its walkable_height, walkable_radius and walkable_ledge_height must not be negative";
    if (params.walkable_radius > kMostRadius)
        return "its walkable_radius is more than 127 cells: choose a larger cell_size";
    return nullptr;
}

static bool is_inside(std::span<const vec3> outline, float x, float z) {
    bool inside = false;
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
        vec3 a = outline[i], b = outline[j];
        if ((a.z > z) != (b.z > z) && x < (b.x - a.x) * (z - a.z) / (b.z - a.z) + a.x) inside = !inside;
    }
    return inside;
}

// The first zone of the list counts where several overlap. The mesh lies up to a cell above the ground.
static void draw_zones(const Map &map, const TileParams &params, const dtTileCacheLayerHeader &header,
                       const uint8_t *heights, uint8_t *areas) {
    const float *corner = header.bmin;
    float bottom = corner[1] - header.hmin * params.cell_height;
    auto cell = [](float distance, float size) {
        return int(std::fmin(std::fmax(distance / size, -1e6f), 1e6f)); // toward zero, and no NaN
    };
    auto draw = [&](const Sector &sector, uint8_t type) {
        int low = cell(sector.min.y - bottom, params.cell_height) - header.hmin;
        int high = cell(sector.max.y - bottom, params.cell_height) - header.hmin;
        int left = std::max(cell(sector.min.x - corner[0], params.cell_size), 0);
        int right = std::min(cell(sector.max.x - corner[0], params.cell_size), header.width - 1);
        int back = std::max(cell(sector.min.z - corner[2], params.cell_size), 0);
        int front = std::min(cell(sector.max.z - corner[2], params.cell_size), header.height - 1);
        for (int z = back; z <= front; ++z) {
            for (int x = left; x <= right; ++x) {
                int i = x + z * header.width;
                if (!areas[i] || heights[i] < low || heights[i] > high + 1) continue;
                if (is_inside(sector.points, corner[0] + (float(x) + 0.5f) * params.cell_size,
                              corner[2] + (float(z) + 0.5f) * params.cell_size))
                    areas[i] = type;
            }
        }
    };
    for (size_t i = map.zones.count; i-- > 0;) {
        const Zone &zone = *map.zones[i];
        for (size_t j = zone.sectors.count; j-- > 0;) {
            if (!zone.sectors[j]->points.empty()) draw(*zone.sectors[j], zone.type);
        }
    }
}

void map_draw_zones(Map *map, const std::vector<TileHeader> &changed) {
    MapTiles *tiles = map->tiles;
    if (!tiles) return;
    for (const TileHeader &tile : changed) {
        auto layer = tiles->layers.find(tile);
        Cells cells = layer == tiles->layers.end() ? Cells() : unpack(layer->second.data);
        if (!cells) continue;
        size_t count = size_t(cells->header->width) * cells->header->height;
        for (uint8_t &area : std::span(cells->areas, count)) area = area ? kWalkableArea : 0;
        draw_zones(*map, tiles->params, *cells->header, cells->heights, cells->areas);
        pack(*cells->header, cells->heights, cells->areas, cells->cons, &layer->second.data);
    }
    map_build_tiles(map, changed);
}

// Walls that lean, and the ground under low ceilings, leave many scraps of ground. Recast gives a tile up
// that has more than 255 of them, so those too low to stand in go even if the map keeps them elsewhere.
static Freed<rcHeightfieldLayerSet, rcFreeHeightfieldLayerSet> find_layers(const Map &map, rcContext *context,
                                                                           rcHeightfield *field, int border,
                                                                           int height, int climb,
                                                                           int radius) {
    auto find = [&]() -> rcHeightfieldLayerSet * {
        Freed<rcCompactHeightfield, rcFreeCompactHeightfield> compact(rcAllocCompactHeightfield());
        if (!rcBuildCompactHeightfield(context, height, climb, *field, *compact)) return nullptr;
        if (map.flags & fErodeWalkableAreas) rcErodeWalkableArea(context, radius, *compact);
        rcHeightfieldLayerSet *layers = rcAllocHeightfieldLayerSet();
        if (rcBuildHeightfieldLayers(context, *compact, border, height, *layers)) return layers;
        rcFreeHeightfieldLayerSet(layers);
        return nullptr;
    };
    rcHeightfieldLayerSet *layers = find();
    if (!layers && !(map.flags & fFilterWalkableLowHeightSpans)) {
        rcFilterWalkableLowHeightSpans(context, height, *field);
        layers = find();
    }
    return Freed<rcHeightfieldLayerSet, rcFreeHeightfieldLayerSet>(layers);
}

std::vector<std::vector<uint8_t>> map_scan_column(const Map &map, const TileParams &params, int x, int y) {
    ProfilerZone zone("map_rasterize_tile_layers");
    const ChunkyMesh *ground = navigation_get_ground(map.navigation);
    if (!ground) return {};
    float cell = params.cell_size, side = params.tile_size();
    int height = int(MathMin(params.walkable_height, RC_SPAN_MAX_HEIGHT));
    int climb = int(MathMin(params.walkable_climb, RC_SPAN_MAX_HEIGHT));
    int radius = int(params.walkable_radius), border = radius + std::max<int>(map.tile_border, kLeastBorder);
    float margin = float(border) * cell;
    // Ground that has sunk since the map was built keeps to its grid.
    float sunk = std::ceil(MathMax(params.origin.y - ground->min.y, 0) / params.cell_height);
    vec3 corner = {params.origin.x + float(x) * side, params.origin.y - sunk * params.cell_height,
                   params.origin.z + float(y) * side};
    vec3 far_corner = {params.origin.x + float(x + 1) * side, ground->max.y,
                       params.origin.z + float(y + 1) * side};
    vec3 border_size = {margin, 0, margin}, min = corner - border_size, max = far_corner + border_size;
    auto chunks = chunkymesh_get_overlapping(*ground, {min.x, min.z}, {max.x, max.z});
    if (chunks.empty()) return {};

    rcContext context(false);
    Freed<rcHeightfield, rcFreeHeightField> field(rcAllocHeightfield());
    int size = params.width + 2 * border;
    rcCreateHeightfield(&context, *field, size, size, &min.x, &max.x, cell, params.cell_height);
    const float *vertices = &ground->vertices[0].x;
    int vertex_count = int(ground->vertices.size());
    std::vector<uint8_t> areas;
    for (std::span<const int32_t> triangles : chunks) {
        int count = int(triangles.size() / 3);
        areas.assign(size_t(count), 0);
        rcMarkWalkableTriangles(&context, map.walkable_slope_angle, vertices, vertex_count, triangles.data(),
                                count, areas.data());
        rcRasterizeTriangles(&context, vertices, vertex_count, triangles.data(), areas.data(), count, *field,
                             climb);
    }
    if (map.flags & fFilterLowHangingWalkableObstacles)
        rcFilterLowHangingWalkableObstacles(&context, climb, *field);
    if (map.flags & fFilterLedgeSpans) rcFilterLedgeSpans(&context, height, climb, *field);
    if (map.flags & fFilterWalkableLowHeightSpans) rcFilterWalkableLowHeightSpans(&context, height, *field);
    if (!rcGetHeightFieldSpanCount(&context, *field)) return {};
    auto found = find_layers(map, &context, field.get(), border, height, climb, radius);
    if (!found) {
        refuse_tile(map, x, y, kTooRugged);
        return {};
    }
    if (found->nlayers > kMostLayers)
        refuse_tile(map, x, y, "has more than 16 storeys, of which the others are left out");

    std::vector<std::vector<uint8_t>> layers(size_t(std::min(found->nlayers, kMostLayers)));
    for (int i = 0; i < int(layers.size()); ++i) {
        const rcHeightfieldLayer &layer = found->layers[i];
        dtTileCacheLayerHeader header = {.magic = DT_TILECACHE_MAGIC,
                                         .version = DT_TILECACHE_VERSION,
                                         .tx = x,
                                         .ty = y,
                                         .tlayer = i,
                                         .bmin = {corner.x, layer.bmin[1], corner.z},
                                         .bmax = {far_corner.x, layer.bmax[1], far_corner.z},
                                         .hmin = uint16_t(layer.hmin),
                                         .hmax = uint16_t(layer.hmax),
                                         .width = uint8_t(layer.width),
                                         .height = uint8_t(layer.height),
                                         .minx = uint8_t(layer.minx),
                                         .maxx = uint8_t(layer.maxx),
                                         .miny = uint8_t(layer.miny),
                                         .maxy = uint8_t(layer.maxy)};
        draw_zones(map, params, header, layer.heights, layer.areas);
        pack(header, layer.heights, layer.areas, layer.cons, &layers[size_t(i)]);
    }
    return layers;
}

std::vector<TileHeader> map_tiles_under(const MapTiles &tiles, vec3 min, vec3 max) {
    std::vector<TileHeader> found;
    if (tiles.layers.empty() || !std::isfinite(VecSum(min) + VecSum(max))) return found;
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

static void draw_obstacles(const TileParams &params, const TileLayer &layer, dtTileCacheLayer *cells) {
    const dtTileCacheLayerHeader &header = *cells->header;
    for (const StandingObstacle &obstacle : layer.obstacles) {
        // Detour counts in whole cells, for which far ends would be too many.
        vec3 base = obstacle.base;
        float top = MathMin(base.y + obstacle.height, header.bmax[1] + params.cell_height);
        base.y = MathMax(base.y, header.bmin[1] - params.cell_height);
        dtMarkCylinderArea(*cells, header.bmin, params.cell_size, params.cell_height, &base.x,
                           MathMin(obstacle.radius, 1e6f * params.cell_size), top - base.y,
                           DT_TILECACHE_NULL_AREA);
    }
}

// How connections are told to Detour. It reserves links for those that end in the tile, so each one that
// touches it is told a second time, as one that comes from afar.
struct ToldConnections {
    std::vector<float> ends, radii;
    std::vector<uint16_t> flags;
    std::vector<uint8_t> areas, directions;
    std::vector<uint32_t> numbers;

    void add(const Connection &connection, vec3 start, vec3 end) {
        ends.insert(ends.end(), {start.x, start.y, start.z, end.x, end.y, end.z});
        radii.push_back(connection.radius);
        flags.push_back(uint16_t(connection.ability_mask));
        areas.push_back(0);
        directions.push_back(connection.bidirectional);
        numbers.push_back(connection.number);
    }
};

// How far the point is above or below the layer's nearest cell that can be walked.
static float distance_to_ground(const TileParams &params, const dtTileCacheLayer &cells, vec3 point,
                                float radius) {
    const dtTileCacheLayerHeader &header = *cells.header;
    auto range = [&](float center, int count) {
        auto cell = [&](float place) {
            return int(MathClamp(place / params.cell_size, 0.0f, float(count - 1)));
        };
        return std::pair(cell(center - radius), cell(center + radius));
    };
    auto [left, right] = range(point.x - header.bmin[0], header.width);
    auto [back, front] = range(point.z - header.bmin[2], header.height);
    float nearest = INFINITY;
    for (int z = back; z <= front; ++z) {
        for (int x = left; x <= right; ++x) {
            int i = x + z * header.width;
            float height = header.bmin[1] + float(cells.heights[i]) * params.cell_height;
            if (cells.areas[i]) nearest = MathMin(nearest, std::fabs(height - point.y));
        }
    }
    return nearest;
}

static bool touches(const dtTileCacheLayerHeader &header, vec3 point, float radius) {
    return point.x + radius >= header.bmin[0] && point.x - radius <= header.bmax[0] &&
           point.z + radius >= header.bmin[2] && point.z - radius <= header.bmax[2];
}

// A connection belongs to the storey that is nearest to its start.
static bool starts_here(const MapTiles &tiles, const dtTileCacheLayer &cells, vec3 start, float radius) {
    const dtTileCacheLayerHeader &header = *cells.header;
    vec3 way = (start - tiles.params.origin) / tiles.params.tile_size();
    bool is_inside = std::floor(way.x) == float(header.tx) && std::floor(way.z) == float(header.ty);
    float distance = is_inside ? distance_to_ground(tiles.params, cells, start, radius) : INFINITY;
    if (distance > kReach) return false;
    TileHeader column = {header.tx, header.ty, 0};
    for (auto other = tiles.layers.lower_bound(column);
         other != tiles.layers.end() && other->first.x == column.x && other->first.y == column.y; ++other) {
        if (other->first.layer == header.tlayer) continue;
        Cells others = unpack(other->second.data);
        if (others && distance_to_ground(tiles.params, *others, start, radius) < distance) return false;
    }
    return true;
}

static ToldConnections tell_connections(const Map &map, const dtTileCacheLayer &cells) {
    ToldConnections told;
    const dtTileCacheLayerHeader &header = *cells.header;
    vec3 middle = {(header.bmin[0] + header.bmax[0]) / 2, header.bmin[1],
                   (header.bmin[2] + header.bmax[2]) / 2};
    vec3 afar = {header.bmin[0] - map.tiles->params.tile_size(), middle.y, middle.z};
    for (size_t i = map.connections.count; i-- > 0;) {
        const Connection &connection = *map.connections[i];
        vec3 start = map_from_world(connection.start_point), end = map_from_world(connection.end_point);
        if (connection.state == 1 || !std::isfinite(VecSum(start) + VecSum(end))) continue;
        bool starts = touches(header, start, connection.radius);
        if (!starts && !touches(header, end, connection.radius)) continue;
        told.add(connection, afar, middle);
        if (!starts || !starts_here(*map.tiles, cells, start, connection.radius)) continue;
        float inset = 0.01f * map.tiles->params.cell_size; // Detour passes over those outside
        start = {MathClamp(start.x, header.bmin[0] + inset, header.bmax[0] - inset),
                 MathClamp(start.y, header.bmin[1], header.bmax[1]),
                 MathClamp(start.z, header.bmin[2] + inset, header.bmax[2] - inset)};
        told.add(connection, start, end);
    }
    return told;
}

// Ground without a zone, and with one that is gone, has the default ability.
static uint16_t flags_of(const Map &map, uint8_t area) {
    for (size_t i = map.zones.count; area != kWalkableArea && i-- > 0;) {
        if (map.zones[i]->type == area) return uint16_t(map.zones[i]->ability_mask);
    }
    const Ability *ability = map.navigation->ability_default;
    return ability ? uint16_t(ability->cap) : 0;
}

static dtMeshTile *mesh_tile(const dtNavMesh &mesh, uint32_t number) {
    return const_cast<dtMeshTile *>(mesh.getTile(int(number)));
}

// Detour does the same for neighbours.
static void cut_links(const dtNavMesh &mesh, dtMeshTile *tile, uint32_t other) {
    if (!tile->header) return;
    for (dtPoly &polygon : std::span(tile->polys, size_t(tile->header->polyCount))) {
        for (uint32_t *place = &polygon.firstLink; *place != DT_NULL_LINK;) {
            uint32_t index = *place;
            dtLink *link = &tile->links[index];
            if (mesh.decodePolyIdTile(link->ref) != other) {
                place = &link->next;
                continue;
            }
            *place = link->next;
            link->next = tile->linksFreeList;
            tile->linksFreeList = index;
        }
    }
}

bool map_remove_tile(MapTiles *tiles, const TileHeader &tile) {
    dtNavMesh *mesh = tiles->mesh.get();
    dtTileRef ref = mesh->getTileRefAt(tile.x, tile.y, tile.layer);
    if (!ref) return false;
    uint32_t number = mesh->decodePolyIdTile(ref);
    std::erase_if(tiles->joined, [&](std::pair<uint32_t, uint32_t> pair) {
        if (pair.first != number && pair.second != number) return false;
        cut_links(*mesh, mesh_tile(*mesh, pair.first == number ? pair.second : pair.first), number);
        return true;
    });
    return dtStatusSucceed(mesh->removeTile(ref, nullptr, nullptr));
}

static bool add_link(dtMeshTile *tile, dtPoly *polygon, dtPolyRef to, uint8_t edge) {
    uint32_t index = tile->linksFreeList;
    if (index == DT_NULL_LINK) return false;
    tile->linksFreeList = tile->links[index].next;
    tile->links[index] = {
        .ref = to, .next = polygon->firstLink, .edge = edge, .side = 0xff, .bmin = 0, .bmax = 0};
    polygon->firstLink = index;
    return true;
}

static bool has_link(const dtMeshTile &tile, const dtPoly &polygon, int edge) {
    uint32_t link = polygon.firstLink;
    while (link != DT_NULL_LINK && tile.links[link].edge != edge) link = tile.links[link].next;
    return link != DT_NULL_LINK;
}

// Where ends look for ground, as far as there are tiles: Detour visits every place for one in that box.
static vec3 get_extent(const MapTiles &tiles, vec3 point, float radius) {
    vec3 side = {radius, 0, radius}, extent = {0, kReach, 0};
    float size = tiles.params.tile_size();
    for (const TileHeader &tile : map_tiles_under(tiles, point - side, point + side)) {
        vec3 corner = tiles.params.origin + vec3{float(tile.x), 0, float(tile.y)} * size - point;
        extent = VecMax(extent, VecMax(vec3{size, 0, size} + corner, -corner));
    }
    return VecMin(extent, {radius, kReach, radius});
}

// Detour joins an end only to ground a step above or below it, in a neighbouring tile.
static void link_end(MapTiles *tiles, const Connection &connection, dtMeshTile *tile, dtPoly *polygon,
                     dtPolyRef ref, uint8_t end) {
    if (has_link(*tile, *polygon, end)) return;
    vec3 point = map_from_world(end ? connection.end_point : connection.start_point), ground;
    vec3 extent = get_extent(*tiles, point, connection.radius);
    dtQueryFilter all;
    dtPolyRef found = 0;
    tiles->query->findNearestPoly(&point.x, &extent.x, &all, &found, &ground.x);
    float x = ground.x - point.x, z = ground.z - point.z;
    if (!found || x * x + z * z > connection.radius * connection.radius + 1e-6f) return;

    const dtNavMesh &mesh = *tiles->mesh;
    uint32_t number = mesh.decodePolyIdTile(found);
    dtMeshTile *other = mesh_tile(mesh, number);
    if (!add_link(tile, polygon, found, end)) return;
    memcpy(&tile->verts[polygon->verts[end] * 3], &ground, sizeof ground);
    if (!end || connection.bidirectional)
        add_link(other, &other->polys[mesh.decodePolyIdPoly(found)], ref, 0xff);
    if (other != tile) tiles->joined.push_back({mesh.decodePolyIdTile(ref), number});
}

static void link_connection(MapTiles *tiles, const Connection &connection) {
    const dtNavMesh &mesh = *tiles->mesh;
    vec3 start = map_from_world(connection.start_point);
    int x = 0, y = 0;
    mesh.calcTileLoc(&start.x, &x, &y);
    const dtMeshTile *column[kMostLayers];
    int count = mesh.getTilesAt(x, y, column, kMostLayers);
    for (const dtMeshTile *each : std::span(column, size_t(count))) {
        dtMeshTile *tile = const_cast<dtMeshTile *>(each);
        for (const dtOffMeshConnection &told :
             std::span(tile->offMeshCons, size_t(tile->header->offMeshConCount))) {
            if (told.userId != connection.number) continue;
            dtPolyRef ref = mesh.getPolyRefBase(tile) | told.poly;
            for (uint8_t end : {0, 1}) link_end(tiles, connection, tile, &tile->polys[told.poly], ref, end);
        }
    }
}

float map_get_area(const dtMeshTile &tile, const dtPoly &polygon) {
    auto corner = [&](int i) { return &tile.verts[polygon.verts[i] * 3]; };
    float area = 0;
    for (int i = 2; i < polygon.vertCount; ++i)
        area += dtTriArea2D(corner(0), corner(i - 1), corner(i)) * 0.5f;
    return area;
}

struct MeshParts {
    dtTileCacheContourSet *contours = dtAllocTileCacheContourSet(&memory);
    dtTileCachePolyMesh *polygons = dtAllocTileCachePolyMesh(&memory);

    ~MeshParts() {
        dtFreeTileCacheContourSet(&memory, contours);
        dtFreeTileCachePolyMesh(&memory, polygons);
    }
};

// The heights between the corners of the polygons. Null when the map does without.
static Freed<rcPolyMeshDetail, rcFreePolyMeshDetail> build_detail(const Map &map, const TileParams &params,
                                                                  const dtTileCacheLayer &cells,
                                                                  const dtTileCachePolyMesh &polygons) {
    if (!(map.detail_sample_dist >= 0.9f)) return nullptr;
    const dtTileCacheLayerHeader &header = *cells.header;
    size_t count = size_t(header.width) * header.height;
    std::vector<rcCompactCell> columns(count);
    std::vector<rcCompactSpan> spans(count);
    for (size_t i = 0; i < count; ++i) {
        columns[i] = {uint32_t(i), cells.areas[i] != 0};
        spans[i].y = cells.heights[i];
        spans[i].reg = 1;
        for (int side = 0; side < 4; ++side)
            rcSetCon(spans[i], side, cells.cons[i] & 1 << side ? 0 : RC_NOT_CONNECTED);
    }
    std::vector<uint16_t> regions(size_t(polygons.npolys), 1);

    rcCompactHeightfield field;
    rcPolyMesh mesh;
    field.width = header.width;
    field.height = header.height;
    field.cs = mesh.cs = params.cell_size;
    field.ch = mesh.ch = params.cell_height;
    field.cells = columns.data();
    field.spans = spans.data();
    mesh.verts = polygons.verts;
    mesh.polys = polygons.polys;
    mesh.regs = regions.data();
    mesh.areas = polygons.areas;
    mesh.nverts = polygons.nverts;
    mesh.npolys = polygons.npolys;
    mesh.nvp = DT_VERTS_PER_POLYGON;
    memcpy(mesh.bmin, header.bmin, sizeof mesh.bmin);
    mesh.bmin[1] -= params.cell_height; // which Recast adds
    mesh.maxEdgeError = params.max_simplification_error;
    rcContext context(false);
    Freed<rcPolyMeshDetail, rcFreePolyMeshDetail> detail(rcAllocPolyMeshDetail());
    bool is_built = rcBuildPolyMeshDetail(&context, mesh, field, map.detail_sample_dist * params.cell_size,
                                          map.detail_sample_max_error * params.cell_height, *detail);
    field.cells = nullptr; // they would free what isn't theirs
    field.spans = nullptr;
    mesh.verts = mesh.polys = mesh.regs = nullptr;
    mesh.areas = nullptr;
    return is_built ? std::move(detail) : nullptr;
}

// Gives why the tile stays as it was, or null.
static const char *build_mesh(Map *map, const TileHeader &tile, const TileLayer &layer) {
    MapTiles *tiles = map->tiles;
    const TileParams &params = tiles->params;
    Cells cells = unpack(layer.data);
    if (!cells) return "is damaged: build the map again";
    draw_obstacles(params, layer, cells.get());
    MeshParts parts;
    int climb = int(MathMin(params.walkable_climb, RC_SPAN_MAX_HEIGHT));
    if (dtStatusFailed(dtBuildTileCacheRegions(&memory, *cells, climb)) ||
        dtStatusFailed(dtBuildTileCacheContours(&memory, *cells, climb, params.max_simplification_error,
                                                *parts.contours)) ||
        dtStatusFailed(dtBuildTileCachePolyMesh(&memory, *parts.contours, *parts.polygons)) ||
        parts.polygons->npolys > tiles->mesh->getParams()->maxPolys)
        return kTooRugged;

    dtTileCachePolyMesh &polygons = *parts.polygons;
    if (!polygons.npolys) {
        map_remove_tile(tiles, tile);
        return nullptr;
    }
    for (int i = 0; i < polygons.npolys; ++i) {
        polygons.flags[i] = flags_of(*map, polygons.areas[i]);
        if (polygons.areas[i] >= kAreaCount) polygons.areas[i] = 0; // has no cost of its own
    }
    ToldConnections told = tell_connections(*map, *cells);
    auto detail = build_detail(*map, params, *cells, polygons);
    // Detour's trees look for what lies above or below a tile at the edge of its box: no ground may be there.
    int room = int(std::ceil(MathMin(2 * params.cell_size / params.cell_height, 30000))) + 1;
    for (int i = 0; i < polygons.nverts; ++i) polygons.verts[i * 3 + 1] += uint16_t(room);
    const dtTileCacheLayerHeader &header = *cells->header;
    dtNavMeshCreateParams creation = {};
    creation.verts = polygons.verts;
    creation.vertCount = polygons.nverts;
    creation.polys = polygons.polys;
    creation.polyAreas = polygons.areas;
    creation.polyFlags = polygons.flags;
    creation.polyCount = polygons.npolys;
    creation.nvp = DT_VERTS_PER_POLYGON;
    creation.offMeshConVerts = told.ends.data();
    creation.offMeshConRad = told.radii.data();
    creation.offMeshConFlags = told.flags.data();
    creation.offMeshConAreas = told.areas.data();
    creation.offMeshConDir = told.directions.data();
    creation.offMeshConUserID = told.numbers.data();
    creation.offMeshConCount = int(told.radii.size());
    creation.tileX = tile.x;
    creation.tileY = tile.y;
    creation.tileLayer = tile.layer;
    memcpy(creation.bmin, header.bmin, sizeof header.bmin);
    memcpy(creation.bmax, header.bmax, sizeof header.bmax);
    creation.bmin[1] -= float(room) * params.cell_height;
    creation.bmax[1] += float(room) * params.cell_height;
    if (detail) {
        creation.detailMeshes = detail->meshes;
        creation.detailVerts = detail->verts;
        creation.detailVertsCount = detail->nverts;
        creation.detailTris = detail->tris;
        creation.detailTriCount = detail->ntris;
    }
    creation.walkableHeight = params.walkable_height * params.cell_height;
    creation.walkableRadius = params.walkable_radius * params.cell_size;
    // Edges of neighbouring tiles meet when they are no more than this apart. They are rounded to cells.
    creation.walkableClimb = float(climb + 1) * params.cell_height;
    creation.cs = params.cell_size;
    creation.ch = params.cell_height;
    creation.buildBvTree = detail || map->flags & fBuildBVH; // only the trees know of heights in between

    uint8_t *data = nullptr;
    int size = 0;
    if (!dtCreateNavMeshData(&creation, &data, &size)) return kTooRugged;
    map_remove_tile(tiles, tile);
    dtTileRef ref = 0;
    if (dtStatusFailed(tiles->mesh->addTile(data, size, DT_TILE_FREE_DATA, 0, &ref))) {
        dtFree(data);
        return "found no room in the mesh: build the map again";
    }
    uint32_t number = tiles->mesh->decodePolyIdTile(ref);
    const dtMeshTile &built = *mesh_tile(*tiles->mesh, number);
    tiles->areas[number] = 0;
    for (const dtPoly &polygon : std::span(built.polys, size_t(polygons.npolys)))
        tiles->areas[number] += map_get_area(built, polygon);
    for (const Connection *connection : map->connections) {
        if (touches(header, map_from_world(connection->start_point), connection->radius) ||
            touches(header, map_from_world(connection->end_point), connection->radius))
            link_connection(tiles, *connection);
    }
    return nullptr;
}

static void build_tile(Map *map, const TileHeader &tile, TileLayer *layer) {
    layer->waits = false;
    const char *fault = build_mesh(map, tile, *layer);
    if (fault && !layer->is_refused) refuse_tile(*map, tile.x, tile.y, fault);
    layer->is_refused = fault;
}

void map_build_tiles(Map *map, const std::vector<TileHeader> &changed) {
    for (const TileHeader &tile : changed) {
        auto layer = map->tiles->layers.find(tile);
        if (layer != map->tiles->layers.end()) build_tile(map, tile, &layer->second);
    }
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
    tiles->joined.clear();
    tiles->waiting.clear();
    tiles->mesh->init(&params);
    tiles->areas.assign(size_t(params.maxTiles), 0);
    tiles->query = std::make_unique<dtNavMeshQuery>();
    tiles->query->init(tiles->mesh.get(), kSearchNodes);
    for (auto &[tile, layer] : tiles->layers) build_tile(map, tile, &layer);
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
        if (has_built) build_tile(map, tile, &layer->second);
    }
}

void MapSync(Map *map) {
    while (MapIsWaiting(*map)) MapUpdate(map);
}
