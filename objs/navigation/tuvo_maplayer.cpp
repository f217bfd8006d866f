#include "objs/navigation/tuvo_maplayer.h"

#include "objs/base/tuvo_fastlz.h"
#include "objs/base/tuvo_log.h"
#include "objs/navigation/tuvo_zone.h"

#include <algorithm>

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

void map_free_cells(dtTileCacheLayer *cells) { dtFreeTileCacheLayer(&memory, cells); }

Cells map_unpack(const std::vector<uint8_t> &layer) {
    dtTileCacheLayer *cells = nullptr;
    auto *data = const_cast<uint8_t *>(layer.data()); // which it only reads
    dtDecompressTileCacheLayer(&memory, &compressor, data, int(layer.size()), &cells);
    return Cells(cells);
}

void map_pack(dtTileCacheLayerHeader header, const uint8_t *heights, const uint8_t *areas,
              const uint8_t *cons, std::vector<uint8_t> *layer) {
    uint8_t *data = nullptr;
    int size = 0;
    if (dtStatusFailed(dtBuildTileCacheLayer(&compressor, &header, heights, areas, cons, &data, &size)))
        return;
    layer->assign(data, data + size);
    dtFree(data);
}

void map_refuse_tile(const Map &map, int x, int y, const char *reason) {
    LogPrint("Map \"%s\": the tile at %d, %d %s.\n", map.name, x, y, reason);
}

static bool is_inside(std::span<const vec3> outline, float x, float z) {
    bool inside = false;
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
        vec3 a = outline[i], b = outline[j];
        if ((a.z > z) != (b.z > z) && x < (b.x - a.x) * (z - a.z) / (b.z - a.z) + a.x) inside = !inside;
    }
    return inside;
}

// Whether there is ground of the layer in the sector, which then has the type. The mesh lies up to a cell
// above the ground.
static bool mark(const Sector &sector, uint8_t type, const TileParams &params,
                 const dtTileCacheLayerHeader &header, const uint8_t *heights, uint8_t *areas) {
    const float *corner = header.bmin;
    float low = (sector.min.y - corner[1]) / params.cell_height - 0.99f;
    float high = (sector.max.y - corner[1]) / params.cell_height + 1.01f;
    auto cell = [&](float distance, int count) { // fmax and fmin give a number for NaN, too
        return int(std::fmin(std::fmax(distance / params.cell_size, -1), float(count)));
    };
    int left = std::max(cell(sector.min.x - corner[0], header.width), 0);
    int right = std::min(cell(sector.max.x - corner[0], header.width), header.width - 1);
    int back = std::max(cell(sector.min.z - corner[2], header.height), 0);
    int front = std::min(cell(sector.max.z - corner[2], header.height), header.height - 1);
    bool is_marked = false;
    for (int z = back; z <= front; ++z) {
        for (int x = left; x <= right; ++x) {
            int i = x + z * header.width;
            if (!areas[i] || heights[i] < low || heights[i] > high) continue;
            if (!is_inside(sector.points, corner[0] + (float(x) + 0.5f) * params.cell_size,
                           corner[2] + (float(z) + 0.5f) * params.cell_size))
                continue;
            areas[i] = type;
            is_marked = true;
        }
    }
    return is_marked;
}

// The first zone of the list counts where several overlap.
void map_mark_zones(const Map &map, const TileParams &params, const dtTileCacheLayerHeader &header,
                    const uint8_t *heights, uint8_t *areas) {
    TileHeader tile = {header.tx, header.ty, header.tlayer};
    for (size_t i = map.zones.count; i-- > 0;) {
        const Zone &zone = *map.zones[i];
        for (size_t j = zone.sectors.count; j-- > 0;) {
            Sector *sector = zone.sectors[j];
            if (sector->points.empty() || !mark(*sector, zone.type, params, header, heights, areas)) continue;
            if (std::ranges::find(sector->tiles, tile) == sector->tiles.end()) sector->tiles.push_back(tile);
        }
    }
}
