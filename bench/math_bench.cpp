// The maths as engine loops use it, beside the same written out on plain arrays.
#include "bench/turns.h"
#include "objs/math/tuvo_bounds.h"

#include <vector>

// Times mat4_mul beside a loop over sixteen floats, and ClipAABB beside ClipBBox on a box put
// through an identity transform. multiply_arrays replaces each row of b with that row times a.
static void multiply_arrays(const float a[16], float b[16]) {
    float result[16];
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) {
            result[i * 4 + j] = b[i * 4] * a[j] + b[i * 4 + 1] * a[4 + j] + b[i * 4 + 2] * a[8 + j] +
                                b[i * 4 + 3] * a[12 + j];
        }
    }
    // All four elements of a row of b are read for each result, so writing into b earlier would
    // spoil the rest of that row.
    std::memcpy(b, result, sizeof result);
}

static void MatrixProducts(benchmark::State &state) {
    mat4 turn = mat4_rotate(mat4_identity(), 1, 0, 0, 1);
    // Products of rotations stay bounded, so values neither overflow nor fade to denormals over
    // many turns.
    std::vector<mat4> ours(1000, turn), other(1000, turn);
    Turns(
        state,
        [&] {
            for (mat4 &m : ours) m = mat4_mul(turn, m);
            benchmark::ClobberMemory();
        },
        [&] {
            for (mat4 &m : other) multiply_arrays(&turn.r0.x, &m.r0.x);
            benchmark::ClobberMemory();
        });
}
BENCHMARK(MatrixProducts)->UseManualTime();

// Boxes all over the place, most of them near some plane.
static void BoxesInAFrustum(benchmark::State &state) {
    clip frustum = clip_build(mat4_perspective(60, 1.5f, 1, 100));
    std::vector<vec3> centers;
    // 41 and 37 share no factor, so x and y together repeat only after 1517 steps and the 1000
    // centers all differ. z runs from 0 down to -100.
    for (int i = 0; i < 1000; ++i)
        centers.push_back({float(i % 41 - 20), float(i % 37 - 18), float(-i % 101)});
    vec3 size = {1, 2, 3};
    int seen = 0;
    Turns(
        state,
        [&] {
            for (vec3 center : centers) seen += ClipAABB(frustum, center, size);
            benchmark::DoNotOptimize(seen);
        },
        [&] {
            for (vec3 center : centers)
                seen += ClipBBox(frustum, BBoxTransform(center, size, mat4_identity()));
            benchmark::DoNotOptimize(seen);
        });
}
BENCHMARK(BoxesInAFrustum)->UseManualTime();
