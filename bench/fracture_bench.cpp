// Cutting a shell of 131,072 triangles beside one of 16,384, with the same slices: a ratio of 8 would be as
// long for every triangle.
#include "bench/turns.h"
#include "objs/base/tuvo_log.h"
#include "objs/fracture/tuvo_fracture.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/mesh/tuvo_surface.h"
#include "wrap/tuvo_modules.h"

#include <cmath>

// A ball with so many rows of squares, each twice as many squares long.
static Mesh *make_ball(uint32_t rows) {
    Mesh *mesh = MeshNew(nullptr);
    Geometry *geometry = &mesh->geometry;
    // Two poles and rows - 1 rings between them. 64 rows make 128 columns, so last = 63 * 128 + 1
    // = 8065, which is the lower pole.
    uint32_t columns = 2 * rows, last = (rows - 1) * columns + 1;
    GeometryAllocVertexArray(geometry, last + 1, false, false, true, 1, false, 0);
    auto place = [&](uint32_t vertex, double latitude, double longitude) {
        vec3 normal = {float(std::sin(latitude) * std::cos(longitude)),
                       float(std::sin(latitude) * std::sin(longitude)), float(std::cos(latitude))};
        // The ball has radius 1 about the origin, so a position is its own normal.
        geometry->vertices[vertex].position = geometry->vertices[vertex].normal = normal;
    };
    place(0, 0, 0);
    place(last, M_PI, 0);
    std::vector<uint32_t> elements;
    for (uint32_t row = 0; row < rows; ++row) {
        for (uint32_t i = 0; i < columns; ++i) {
            // next wraps from the last column to the first, which closes the ring without a second
            // set of vertices. In the first row, above stands for the upper pole at index 0.
            uint32_t next = (i + 1) % columns, above = row ? 1 + (row - 1) * columns : 0,
                     below = 1 + row * columns;
            // A row places the ring below it; the last row has none, as its pole is placed
            // already.
            if (row + 1 < rows) place(below + i, M_PI * (row + 1) / rows, 2 * M_PI * i / columns);
            // Rows at the poles give one triangle a column and the others two, so there are 2 *
            // columns * (rows - 1) in all.
            if (row)
                elements.insert(elements.end(),
                                {above + i, row + 1 < rows ? below + next : last, above + next});
            if (row + 1 < rows)
                elements.insert(elements.end(), {row ? above + i : 0, below + i, below + next});
        }
    }
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    GeometryCalculateLocalBounds(geometry);
    GeometryAllocPrimitives(geometry, 1, uint32_t(elements.size()));
    GeometrySetPrimitive(geometry, 0, "all", 4, uint32_t(elements.size()));
    geometry_set_elements(&geometry->lods[0], elements);
    return mesh;
}

static Fracture *make_fracture(uint32_t rows, int32_t type) {
    Fracture *fracture = FractureNew(nullptr);
    FractureSetMesh(fracture, make_ball(rows));
    FractureSetType(fracture, type);
    fracture->settings.shell_scale = 1;
    fracture->settings.cutters.distribution = {2, 2, 2};
    fracture->settings.voronoi.spread = 1;
    // Done once here, so the benchmark measures FractureBuildChunks alone.
    FractureBuildSlices(fracture);
    return fracture;
}

static void BM_BuildChunks(benchmark::State &state) {
    // The function runs for several types in one process, so the script state is made by the first
    // run and kept.
    if (!lvm) {
        LogInit();
        LvmInit(ScriptModules());
    }
    // 2 * 362 * 180 = 130,320 triangles against 2 * 128 * 63 = 16,128, about 8 times as many.
    Fracture *large = make_fracture(181, int32_t(state.range(0))),
             *small = make_fracture(64, int32_t(state.range(0)));
    Turns(
        state, [&] { FractureBuildChunks(large); }, [&] { FractureBuildChunks(small); });
}
BENCHMARK(BM_BuildChunks)
    ->ArgName("type")
    ->Arg(kVoronoi)
    ->Arg(kPlanes)
    ->Arg(kChips)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
