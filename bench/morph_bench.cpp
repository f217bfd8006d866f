// Morphing meshes beside a plain loop that blends the same vertices and uploads them.
#include "bench/turns.h"
#include "objs/base/tuvo_log.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/mesh/tuvo_morphtarget.h"
#include "tests/window.h"
#include "wrap/tuvo_modules.h"

#include <array>

// Blends a mesh of 5,000 vertices towards one or eight targets, through DynamicMeshUpdate and
// through a plain loop that uploads its result. Both sides use meshes from make_mesh, and the
// plain loop reads their packed vertex cache directly. One weight drives both: the engine's turn
// advances it and the plain turn blends with the value it finds.
static constexpr uint32_t kVertices = 5000;

// Meshes differ only in move, so vertex i of a target always belongs to vertex i of the base,
// which blending by index relies on.
static Mesh *make_mesh(float move) {
    Mesh *mesh = MeshNew(nullptr);
    Geometry *geometry = &mesh->geometry;
    GeometryAllocVertexArray(geometry, kVertices, false, false, true, 1, false, 0);
    for (uint32_t i = 0; i < kVertices; ++i) {
        geometry->vertices[i].position = {float(i % 71), float(i % 13), move};
        geometry->vertices[i].normal = VecNormalize(vec3{move, 1, float(i % 7)});
    }
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    return mesh;
}

// Has to match the bytes in geometry.cache: 12 for the position, 12 for the normal and 8 for the
// one texcoord set, 32 in all.
struct PackedVertex {
    vec3 position, normal;
    vec2 texcoord;
};
static const PackedVertex *packed(const Mesh *mesh) {
    return reinterpret_cast<const PackedVertex *>(mesh->geometry.cache.data());
}

static void BM_Morph(benchmark::State &state) {
    // The function runs again for each argument, but the window and the engine may be set up only
    // once.
    static GLFWwindow *window = nullptr;
    if (!window) {
        window = OpenWindow();
        LogInit();
        GfxInit();
        LvmInit(ScriptModules());
    }
    Object object;
    DynamicMesh *face = DynamicMeshNew(&object);
    DynamicMeshSetMesh(face, make_mesh(0));
    std::vector<MorphTarget *> targets;
    for (int i = 0; i < state.range(0); ++i) {
        targets.push_back(DynamicMeshAddMorphTarget(face, "target"));
        MorphTargetSetMesh(targets.back(), make_mesh(float(i) + 1));
    }
    uint32_t buffer = GfxGenBuffer();
    std::vector<PackedVertex> vertices(kVertices);
    GfxBindBuffer(GL_ARRAY_BUFFER, buffer);
    GfxBufferData(GL_ARRAY_BUFFER, kVertices * sizeof(PackedVertex), vertices.data(), GL_DYNAMIC_DRAW);

    float weight = 0;
    auto move = [&] {
        // Climbs by 0.01 to about 0.9, then falls back to 0.1, so no two successive calls leave
        // the same weight.
        weight = weight < 0.9f ? weight + 0.01f : 0.1f;
        for (MorphTarget *target : targets) target->weight = weight;
    };
    Turns(
        state,
        [&] {
            move();
            DynamicMeshUpdate(face);
        },
        [&] {
            const PackedVertex *base = packed(face->mesh);
            std::copy_n(base, kVertices, vertices.begin());
            vec3 min = {}, max = {};
            for (const MorphTarget *target : targets) {
                const PackedVertex *goal = packed(target->mesh);
                for (uint32_t i = 0; i < kVertices; ++i) {
                    PackedVertex *vertex = &vertices[i];
                    // Offsets from the base add up: at weight 0.5, targets with z 1 and 2 give 0.5
                    // + 1 = 1.5.
                    vertex->position += (goal[i].position - base[i].position) * weight;
                    // Normals are blended one target after another, so here the order of targets
                    // matters.
                    vertex->normal =
                        VecNormalizeFast(goal[i].normal * weight + vertex->normal * (1 - weight));
                    min = VecMin(min, vertex->position);
                    max = VecMax(max, vertex->position);
                }
            }
            // Nothing else reads the bounds, and the compiler could otherwise drop the work of
            // finding them.
            benchmark::DoNotOptimize(min);
            benchmark::DoNotOptimize(max);
            GfxBindBuffer(GL_ARRAY_BUFFER, buffer);
            GfxBufferSubData(GL_ARRAY_BUFFER, 0, kVertices * sizeof(PackedVertex), vertices.data());
        });
}
BENCHMARK(BM_Morph)->Arg(1)->Arg(8)->UseManualTime();
