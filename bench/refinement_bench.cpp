// A large mesh refined for a moving camera, beside a plain loop that copies its triangles.
#include "bench/turns.h"
#include "objs/mesh/tuvo_refinement.h"
#include "tests/landscape.h"

// Circles a camera around a landscape and has GeometryAdapt choose triangles anew for each view,
// while the plain side copies the index list of level 0. The side of 317 points gives 316 * 316 *
// 2 = 199,712 triangles. The angle grows by 0.01 a call, so a full circle at radius 20 takes about
// 628 calls, and adapted is kept from one call to the next.
static void RefineForAMovingCamera(benchmark::State &state) {
    Geometry geometry;
    BuildLandscape(&geometry, 317); // 199,712 triangles
    GeometryBuildReductionData(&geometry);
    AdaptedMesh adapted;
    std::vector<uint32_t> copy(geometry.lods[0].elements.size / sizeof(uint32_t));
    std::span elements = SideDataItems<uint32_t>(geometry.lods[0].elements);
    float way = 0;
    size_t triangles = 0;
    Turns(
        state,
        [&] {
            way += 0.01f;
            vec3 eye = {std::cos(way) * 20, std::sin(way) * 20, 4};
            mat4 model = mat4_scale(mat4_identity(), 30, 30, 30);
            GeometryAdapt(&geometry,
                          {.model_view = mat4_mul(MathLookAt(eye, {0, 0, 0}, {0, 0, 1}), model),
                           .projection = mat4_perspective(65, 16 / 9.0f, 0.1f, 1000),
                           .near = 0.1f,
                           .details = 0.005f,
                           .outline = 0.005f},
                          &adapted);
            triangles += adapted.element_count / 3;
        },
        [&] {
            for (size_t i = 0; i < copy.size(); ++i) copy[i] = elements[i];
            // Without these two the compiler could drop the copy, as nothing reads it.
            benchmark::DoNotOptimize(copy.data());
            benchmark::ClobberMemory();
        });
    state.counters["triangles"] = double(triangles) / double(state.iterations());
    GeometryCleanup(&geometry);
}
BENCHMARK(RefineForAMovingCamera)->UseManualTime();
