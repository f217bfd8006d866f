// What maps cost: building one beside a plain loop of the library's calls, a path that a script asks for
// beside Detour's own calls, and changes and rays on a large map beside a small one.
#include "bench/turns.h"
#include "objs/base/tuvo_fastlz.h"
#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/mesh/tuvo_staticmesh.h"
#include "objs/navigation/tuvo_maptiles.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "wrap/tuvo_modules.h"

#include <DetourNavMeshBuilder.h>
#include <DetourTileCache.h>
#include <DetourTileCacheBuilder.h>
#include <Recast.h>

// Streets of houses on as many tiles along each side. A tile is 4 units wide, a house stands in every other.
struct Town {
    // These initialisers depend on each other from top to bottom, so the order of the members
    // matters. Town has no destructor; whoever makes one ends with SceneFree(town.scene).
    Scene *scene = SceneNew(nullptr);
    Navigation *navigation = SceneAddNavigation(scene);
    Map *map = NavigationAddMap(navigation, "map", 1);
    float size;
    // Raised before each use, so that every moved obstacle and every ray gets the next place in
    // the sequence.
    uint32_t moves = 0;

    explicit Town(int tiles, int obstacles = 0) : size(float(tiles) * 4) {
        Object *object = SceneAddObject(scene, "town", ObjectType::kStaticMesh, 0);
        object->flags |= kObjectVisible | kObjectSelected;
        StaticMesh *shown = ObjectGetData<StaticMesh>(object);
        StaticMeshAddLOD(shown);
        StaticMeshSetMesh(shown, 0, make_mesh(tiles));
        ObjectUpdate(object, false);

        navigation->cell_size = 0.2f;
        navigation->cell_height = 0.1f;
        navigation->walkable_slope_angle = 45;
        NavigationSetDefaultAbility(navigation, NavigationAddAbility(navigation, "walk", 1));
        // 20 cells of 0.2 make a tile 4 units wide, just like a tile of the mesh. build_plainly
        // repeats these settings as bare numbers, so a change here has to be made there too.
        map->tile_size = 20;
        map->tile_border = 2;
        map->walkable_height = 1.8f;
        map->walkable_radius = 0.2f;
        map->walkable_ledge_height = 0.3f;
        map->max_simplification_error = 1;
        map->flags = fFilterLowHangingWalkableObstacles | fFilterLedgeSpans | fFilterWalkableLowHeightSpans |
                     fErodeWalkableAreas;
        // The settings above have to be in place before the two builds. Obstacles follow on the
        // finished map, and NavigationSync comes after them as it does after each move.
        NavigationBuild(navigation);
        MapBuild(map);
        for (int i = 0; i < obstacles; ++i)
            NavigationAddObstacle(navigation, "x@1", place(uint32_t(i)), 1, 0.5f, 1);
        NavigationSync(navigation);
    }

    vec3 place(uint32_t i) const {
        // Scatters points over the town in a repeatable way. For i = 1 the remainders are 919 and
        // 729, which in a town 256 wide gives about (235.3, 186.6). Large products wrap, which is
        // well defined for unsigned numbers.
        return {float(i * 7919u % 1000) / 1000 * size, float(i * 104729u % 1000) / 1000 * size, 0};
    }

    // In the same part of either town.
    static vec3 near(uint32_t i) {
        // At most 999 * 0.03 = 29.97, which still lies inside the 32 units of the 8-tile town.
        return {float(i * 7919u % 1000) * 0.03f, float(i * 104729u % 1000) * 0.03f, 0};
    }

    static Mesh *make_mesh(int tiles) {
        std::vector<vec3> corners;
        auto add_quad = [&](vec3 a, vec3 b, vec3 c, vec3 d) {
            // Both triangles keep the counter-clockwise order seen from above, so they face up.
            // Recast decides by the normal whether a triangle can be walked on.
            corners.insert(corners.end(), {a, b, c, a, c, d});
        };
        auto add_tile = [&](float x, float y, float side, float z) {
            add_quad({x, y, z}, {x + side, y, z}, {x + side, y + side, z}, {x, y + side, z});
        };
        for (int i = 0; i < tiles * tiles; ++i) {
            float x = float(i % tiles) * 4, y = float(i / tiles) * 4;
            add_tile(x, y, 4, 0);
            // Houses stand where column plus row is even: on (0, 0) and (1, 1) but not on (1, 0).
            if ((i % tiles + i / tiles) % 2) continue;
            // The floors are 1 apart, less than the walkable height of 1.8, so of each house only
            // the roof at 3 has enough headroom.
            for (float height : {1.0f, 2.0f, 3.0f}) add_tile(x + 1, y + 1, 2, height);
        }
        Mesh *mesh = MeshNew(nullptr);
        Geometry *geometry = &mesh->geometry;
        uint32_t count = uint32_t(corners.size());
        GeometryAllocVertexArray(geometry, count, false, false, false, 0, false, 0);
        std::vector<uint32_t> elements;
        for (uint32_t i = 0; i < count; ++i) {
            geometry->vertices[i].position = corners[i];
            // No corner is shared between triangles, so the elements simply count up.
            elements.push_back(i);
        }
        GeometryUpdateVertexConfig(geometry);
        GeometryBuildVertexData(geometry);
        GeometryAllocPrimitives(geometry, 1, count);
        GeometrySetPrimitive(geometry, 0, "all", GL_TRIANGLES, count);
        geometry_set_elements(&geometry->lods[0], elements);
        return mesh;
    }

    void move_obstacle() {
        // Needs a town made with at least one obstacle. The first move takes it from its place()
        // position to a near() one, where it stays from then on.
        ObstacleSetLocation(navigation->obstacles[0], near(++moves));
        NavigationSync(navigation);
    }
    void cast() {
        vec3 start = near(++moves);
        // The ray goes from 2 above the ground to 1 below it, so it crosses height 0 within the
        // town.
        benchmark::DoNotOptimize(MapRaycast(map, start + vec3{0, 0, 2}, start + vec3{1, 1, -1}, true));
    }
};

static void start() {
    // A set lvm marks the engine as started, which lets every benchmark here call this first.
    if (lvm) return;
    LogInit();
    LibInit();
    LvmInit(ScriptModules());
}

struct PlainCompressor : dtTileCacheCompressor {
    // Detour sizes the output buffer by this value, which is why compress can ignore the capacity
    // it is given.
    int maxCompressedSize(int size) override { return int(fastlz_longest_block(uint32_t(size))); }
    dtStatus compress(const uint8_t *cells, int size, uint8_t *block, int, int *length) override {
        *length = int(fastlz_compress(cells, uint32_t(size), block));
        return DT_SUCCESS;
    }
    dtStatus decompress(const uint8_t *block, int length, uint8_t *cells, int size, int *written) override {
        *written = int(fastlz_decompress(block, size_t(length), cells, size_t(size)));
        return DT_SUCCESS;
    }
};

struct PlainFlags : dtTileCacheMeshProcess {
    void process(dtNavMeshCreateParams *params, uint8_t *, uint16_t *flags) override {
        // A Detour filter passes only polygons that have one of its included flags; with 0 they
        // would be left out of every search.
        for (int i = 0; i < params->polyCount; ++i) flags[i] = 1;
    }
};

// Builds the whole map from scratch with Recast and Detour calls, from the ground triangles and
// cell sizes of a town whose map is already built. The cache and the mesh live on the stack and
// are gone on return.
static void build_plainly(const Town &town) {
    const TileParams &params = town.map->tiles->params;
    const ChunkyMesh &ground = *town.navigation->chunky_mesh;
    // One cell for the erosion and two for tile_border make a border of 3, so the field is 20 + 2
    // * 3 = 26 cells wide. The extra cells let filters and erosion see what lies beyond the tile's
    // edge.
    int tiles = int(town.size / 4), border = 1 + 2, size = 20 + 2 * border;
    float cell = params.cell_size, height = params.cell_height;
    PlainCompressor compressor;
    PlainFlags flags;
    dtTileCacheAlloc memory;
    dtTileCache cache;
    dtTileCacheParams cache_params = {{ground.min.x, ground.min.y, ground.min.z},
                                      cell,
                                      height,
                                      20,
                                      20,
                                      1.8f,
                                      0.2f,
                                      0.3f,
                                      1,
                                      4 * tiles * tiles,
                                      16};
    cache.init(&cache_params, &memory, &compressor, &flags);
    // A 32-bit Detour reference holds tile, polygon and salt: 4096 tiles take 12 bits and 1024
    // polygons 10, which leaves 10 for the salt, the least that init accepts.
    dtNavMeshParams mesh_params = {{ground.min.x, ground.min.y, ground.min.z}, 4, 4, 4096, 1024};
    dtNavMesh mesh;
    mesh.init(&mesh_params);
    // false turns off Recast's log and timers.
    rcContext context(false);
    for (int i = 0; i < tiles * tiles; ++i) {
        int x = i % tiles, y = i / tiles;
        // Tile 1 starts at 4 - 3 * 0.2 = 3.4 from the ground's corner and ends at 3.4 + 26 * 0.2 =
        // 8.6, so neighbouring fields overlap by their borders.
        float low[] = {ground.min.x + float(x) * 4 - float(border) * cell, ground.min.y,
                       ground.min.z + float(y) * 4 - float(border) * cell};
        float high[] = {low[0] + float(size) * cell, ground.max.y, low[2] + float(size) * cell};
        rcHeightfield *field = rcAllocHeightfield();
        rcCreateHeightfield(&context, *field, size, size, low, high, cell, height);
        for (std::span triangles : chunkymesh_get_overlapping(ground, {low[0], low[2]}, {high[0], high[2]})) {
            int count = int(triangles.size() / 3);
            // Starts out zeroed, which is Recast's null area. Marking writes only the triangles
            // that are flat enough.
            std::vector<uint8_t> areas(static_cast<size_t>(count));
            rcMarkWalkableTriangles(&context, 45, &ground.vertices[0].x, int(ground.vertices.size()),
                                    triangles.data(), count, areas.data());
            rcRasterizeTriangles(&context, &ground.vertices[0].x, int(ground.vertices.size()),
                                 triangles.data(), areas.data(), count, *field, 2);
        }
        // This filter can make spans walkable and the next two only take them away, so they need
        // to run after it. All three have to come before compaction, which copies the areas.
        rcFilterLowHangingWalkableObstacles(&context, 2, *field);
        rcFilterLedgeSpans(&context, 18, 2, *field);
        rcFilterWalkableLowHeightSpans(&context, 18, *field);
        rcCompactHeightfield *compact = rcAllocCompactHeightfield();
        // 18 is the walkable height in cells, 1.8 / 0.1. The erosion radius of 1 below is 0.2 /
        // 0.2.
        rcBuildCompactHeightfield(&context, 18, 2, *field, *compact);
        rcErodeWalkableArea(&context, 1, *compact);
        rcHeightfieldLayerSet *layers = rcAllocHeightfieldLayerSet();
        // A layer has at most one floor over any cell, so surfaces above each other go into
        // different layers. The border is cut off here, which leaves 20 by 20 cells.
        rcBuildHeightfieldLayers(&context, *compact, border, 18, *layers);
        for (int l = 0; l < layers->nlayers; ++l) {
            const rcHeightfieldLayer &layer = layers->layers[l];
            dtTileCacheLayerHeader header = {DT_TILECACHE_MAGIC, DT_TILECACHE_VERSION, x, y, l};
            std::copy_n(layer.bmin, 3, header.bmin);
            std::copy_n(layer.bmax, 3, header.bmax);
            header.width = header.height = 20;
            header.maxx = header.maxy = 19;
            uint8_t *data = nullptr;
            int length = 0;
            dtBuildTileCacheLayer(&compressor, &header, layer.heights, layer.areas, layer.cons, &data,
                                  &length);
            // The flag hands data over to the cache, which frees it, so it isn't freed here.
            cache.addTile(data, length, DT_COMPRESSEDTILE_FREE_DATA, nullptr);
        }
        // Runs once all layers of this column are in the cache, since it builds from those
        // present.
        cache.buildNavMeshTilesAt(x, y, &mesh);
        rcFreeHeightfieldLayerSet(layers);
        rcFreeCompactHeightfield(compact);
        rcFreeHeightField(field);
    }
}

static void build_map(benchmark::State &state) {
    start();
    Town town(24);
    Turns(
        state, [&] { MapBuild(town.map); }, [&] { build_plainly(town); });
    SceneFree(town.scene);
}
BENCHMARK(build_map)->UseManualTime()->Unit(benchmark::kMillisecond);

static void ask_for_path(benchmark::State &state) {
    start();
    Town town(32);
    ScriptPush(lvm->state, town.map);
    lua_setglobal(lvm->state, "map");
    // from and to are locals that ask captures, so making the vectors isn't part of a timed call.
    // map is a global and has to be set before ask runs.
    luaL_dostring(lvm->state, "local from, to = Vec3:Set(0.5, 0.5, 0), Vec3:Set(122, 118, 0) "
                              "function ask() return map:GetPath(from, to, 1, 512, 0, false) end");
    auto ask = [&] {
        lua_getglobal(lvm->state, "ask");
        lua_call(lvm->state, 0, 1);
        // Takes the result off again, or the Lua stack would grow with each turn.
        lua_pop(lvm->state, 1);
    };
    const dtNavMeshQuery &query = *town.map->tiles->query;
    dtQueryFilter filter;
    // Detour multiplies distance by the area's cost, so with 0 the way already covered costs
    // nothing and only the estimate to the goal guides the search.
    for (int i = 0; i < DT_MAX_AREAS; ++i) filter.setAreaCost(i, 0);
    static dtPolyRef corridor[kSearchNodes];
    auto ask_plainly = [&] {
        // Detour has y pointing up: a script's (x, y, z) becomes (x, z, -y), so (122, 118, 0) is
        // (122, 0, -118) here.
        const float from[] = {0.5f, 0, -0.5f}, to[] = {122, 0, -118}, extent[] = {1, 2, 1};
        dtPolyRef first = 0, last = 0;
        query.findNearestPoly(from, extent, &filter, &first, nullptr);
        query.findNearestPoly(to, extent, &filter, &last, nullptr);
        int length = 0, count = 0;
        // Finds a corridor of polygons, which findStraightPath then turns into at most 512 corner
        // points.
        query.findPath(first, last, from, to, &filter, corridor, &length, kSearchNodes);
        float points[512 * 3];
        uint8_t flags[512];
        dtPolyRef polygons[512];
        query.findStraightPath(from, to, corridor, length, points, flags, polygons, &count, 512);
        benchmark::DoNotOptimize(count);
    };
    Turns(state, ask, ask_plainly);
    SceneFree(town.scene);
}
BENCHMARK(ask_for_path)->UseManualTime()->Unit(benchmark::kMicrosecond);

template <void (Town::*Do)()> static void on_large_map(benchmark::State &state) {
    start();
    // 4096 tiles against 64. Work that depends only on the surroundings of a place would take
    // about as long on both.
    Town large(64, 2000), small(8, 10);
    Turns(
        state, [&] { (large.*Do)(); }, [&] { (small.*Do)(); });
    SceneFree(large.scene);
    SceneFree(small.scene);
}
BENCHMARK(on_large_map<&Town::move_obstacle>)->UseManualTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(on_large_map<&Town::cast>)->UseManualTime()->Unit(benchmark::kMicrosecond);
