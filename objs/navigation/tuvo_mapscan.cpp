#include "objs/navigation/tuvo_mapscan.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/navigation/tuvo_maptiles.h"

#include <Recast.h>
#include <algorithm>

// What ends with the border would look like a ledge, and tiles wouldn't join.
static constexpr int kLeastBorder = 2;
static constexpr int kMostRadius = 127; // in cells, that Recast can take away from the edges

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
    // Detour can't walk around a tile of a single cell.
    if (params.width < 2 || params.width > UINT8_MAX || params.height != params.width)
        return "its tile_size must be 2 to 255 cells";
    if (!is_count(params.walkable_height) || !is_count(params.walkable_radius) ||
        !is_count(params.walkable_climb))
        return "its walkable_height, walkable_radius and walkable_ledge_height must not be negative";
    if (params.walkable_radius > kMostRadius)
        return "its walkable_radius is more than 127 cells: choose a larger cell_size";
    return nullptr;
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

// Storeys keep their numbers when others come above or below them.
static std::vector<int> number_layers(const Map &map, int x, int y,
                                      std::span<const rcHeightfieldLayer> found) {
    std::vector<TileHeader> known;
    auto stored = map.tiles->layers.lower_bound({x, y, 0}),
         end = map.tiles->layers.lower_bound({x, y + 1, 0});
    for (; stored != end; ++stored) known.push_back(stored->first);
    std::vector<int> numbers(found.size(), -1);
    float margin = 2 * map.tiles->params.cell_height;
    for (size_t i = 0; i < found.size(); ++i) {
        auto same = std::ranges::find_if(known, [&](const TileHeader &tile) {
            auto [low, high] = map_tile_heights(*map.tiles, tile);
            return found[i].bmin[1] < high + margin && found[i].bmax[1] > low - margin;
        });
        if (same == known.end()) continue;
        numbers[i] = same->layer;
        known.erase(same);
    }
    int next = 0;
    for (int &number : numbers) {
        if (number >= 0) continue;
        if (!known.empty()) { // the ground of that storey has moved
            number = known[0].layer;
            known.erase(known.begin());
        } else {
            while (std::ranges::find(numbers, next) != numbers.end()) ++next;
            number = next;
        }
    }
    return numbers;
}

ScannedLayers map_scan_column(const Map &map, const TileParams &params, int x, int y) {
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
        map_refuse_tile(map, x, y, kTooRugged);
        return {};
    }
    if (found->nlayers > kMostLayers)
        map_refuse_tile(map, x, y, "has more than 16 storeys, of which the others are left out");

    ScannedLayers layers;
    size_t count = size_t(std::min(found->nlayers, kMostLayers));
    std::vector<int> numbers = number_layers(map, x, y, {found->layers, count});
    for (size_t i = 0; i < count; ++i) {
        const rcHeightfieldLayer &layer = found->layers[i];
        dtTileCacheLayerHeader header = {.magic = DT_TILECACHE_MAGIC,
                                         .version = DT_TILECACHE_VERSION,
                                         .tx = x,
                                         .ty = y,
                                         .tlayer = numbers[i],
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
        map_mark_zones(map, params, header, layer.heights, layer.areas);
        map_pack(header, layer.heights, layer.areas, layer.cons, &layers[{x, y, numbers[i]}]);
    }
    return layers;
}
