// 100 skinned characters of 5,000 vertices beside a plain loop.
#include "bench/turns.h"
#include "objs/skeleton/tuvo_skin.h"
#include "objs/gfx/tuvo_gfx.h"
#include "tests/window.h"
#include <cstring>

static void plain(Geometry *g, std::span<const mat4> skins) {
    std::span<const Weight> weights = SideDataItems<const Weight>(g->weights);
    size_t stride = g->vertexconfig.stride;
    struct V { vec3 p; uint32_t first, count; vec3 n; vec2 uv; vec4 t; };
    static_assert(sizeof(V) == 56);
    for (size_t i = 0; i < g->cache.size(); i += stride) {
        V from; memcpy(&from, &g->cache[i], stride);
        V to = from;
        to.p = to.n = {}; to.t = {0, 0, 0, from.t.w};
        for (uint32_t k = from.first; k < from.first + from.count; ++k) {
            const mat4 &m = skins[weights[k].joint_index];
            float s = weights[k].influence;
            to.p += Vec3MulMat4(from.p, m) * s;
            to.n += Vec3MulRot(from.n, m) * s;
            vec3 t = Vec3MulRot(Vec4ToVec3(from.t), m) * s;
            to.t += Vec3ToVec4(t, 0);
        }
        memcpy(g->packed.data + i, &to, stride);
    }
}

static void Skinned(benchmark::State &state) {
    OpenWindow(); GfxInit();
    Geometry g;
    GeometryAllocVertexArray(&g, 5000, true, false, true, 1, true, 0);
    SideDataResize(&g.weights, 5000 * 4 * 8);
    std::span w = SideDataItems<Weight>(g.weights);
    for (int i = 0; i < 5000; ++i) {
        g.vertices[i].position = {float(i % 7), float(i % 11), float(i % 13)};
        g.vertices[i].normal = {0, 0, 1};
        g.vertices[i].layers[0].tangent = {1, 0, 0, 1};
        g.vertices[i].weight_index = i * 4; g.vertices[i].weight_count = 4;
        for (int k = 0; k < 4; ++k) w[i * 4 + k] = {uint16_t((i / 100 + k) % 50), 0, 0.25f};
    }
    GeometryUpdateVertexConfig(&g);
    GeometryBuildVertexData(&g);
    g.cache.assign(g.packed.data, g.packed.data + g.packed.size);
    std::vector<mat4> skins(50, mat4_identity());
    std::vector<uint32_t> buffers(100);
    for (auto &b : buffers) { b = GfxGenBuffer(); GfxBindBuffer(GL_ARRAY_BUFFER, b); GfxBufferData(GL_ARRAY_BUFFER, g.packed.size, g.packed.data, GL_DYNAMIC_DRAW); }
    auto upload = [&](uint32_t b) { GfxBindBuffer(GL_ARRAY_BUFFER, b); GfxBufferSubData(GL_ARRAY_BUFFER, 0, g.packed.size, g.packed.data); };
    int what = int(state.range(0));
    Turns(state, [&] { for (auto b : buffers) { if (what & 1) SkinVertices(&g, skins); if (what & 2) upload(b); } },
          [&] { for (auto b : buffers) { if (what & 1) plain(&g, skins); if (what & 2) upload(b); } });
}
BENCHMARK(Skinned)->DenseRange(1, 3)->UseManualTime();
