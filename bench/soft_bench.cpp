#include "bench/turns.h"
#include "objs/base/tuvo_log.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/mesh/tuvo_dynamicmesh.h"
#include "objs/physics/tuvo_softbody.h"
#include "objs/physics/tuvo_softcluster.h"
#include "wrap/tuvo_modules.h"

// A square with so many points a side.
static Mesh *make_cloth(uint32_t side) {
    Mesh *mesh = MeshNew(nullptr);
    Geometry *geometry = &mesh->geometry;
    GeometryAllocVertexArray(geometry, side * side, false, false, true, 0, false, 0);
    std::vector<uint32_t> elements;
    for (uint32_t i = 0; i < side * side; ++i) {
        geometry->vertices[i].position = vec3{float(i % side), float(i / side), 0} * 0.1f;
        if (i % side == side - 1 || i / side == side - 1) continue;
        for (uint32_t corner : {i, i + 1, i + side + 1, i, i + side + 1, i + side})
            elements.push_back(corner);
    }
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    GeometryAllocPrimitives(geometry, 1, uint32_t(elements.size()));
    GeometrySetPrimitive(geometry, 0, "all", 4, uint32_t(elements.size()));
    geometry_set_elements(&geometry->lods[0], elements);
    return mesh;
}

struct Cloth {
    Cloth(uint32_t side, int32_t type, int32_t bending) {
        object.data = {ObjectType::kDynamicMesh, 0, DynamicMeshNew(&object)};
        DynamicMeshSetMesh(ObjectGetData<DynamicMesh>(&object), make_cloth(side));
        softbody = PhysicObjectAddSoftBody(ObjectAddPhysics(&object));
        softbody->rigid_collision_type = type;
        softbody->bending_constraints = bending;
        build();
    }
    void build() {
        --softbody->revision;
        PhysicObjectBuild(softbody->physicobject);
    }
    Object object;
    SoftBody *softbody;
};

static void start() {
    if (lvm) return;
    LogInit();
    LvmInit(ScriptModules());
}

// Building a soft body of 20,000 points beside one of 5,000, with the links that keep it from folding: a
// ratio of 4 would be as long for every point.
static void BM_BuildSoftBody(benchmark::State &state) {
    start();
    static constexpr uint32_t kLarge = 141, kSmall = 71;
    auto *large = new Cloth(kLarge, int32_t(state.range(0)), int32_t(state.range(1)));
    auto *small = new Cloth(kSmall, int32_t(state.range(0)), int32_t(state.range(1)));
    Turns(
        state, [&] { large->build(); }, [&] { small->build(); });
}
BENCHMARK(BM_BuildSoftBody)
    ->ArgNames({"collision", "bending"})
    ->Args({kRigidSoftSDF, kDoNotUse})
    ->Args({kRigidSoftSDF, kRegular})
    ->Args({kRigidSoftClusters, kOptimized})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// Moving one on beside Bullet's own way, which can't turn what is flat.
static void BM_PredictSoftBody(benchmark::State &state) {
    start();
    static constexpr float kStep = 1.0f / 60;
    SoftShape *shapes[2];
    for (SoftShape *&shape : shapes) {
        auto *cloth = new Cloth(71, int32_t(state.range(0)), kDoNotUse);
        cloth->softbody->pose_frame = state.range(1);
        cloth->softbody->volume_pose_matching = 1e-9f;
        cloth->build();
        shape = SoftBodyGetShape(cloth->softbody);
        SoftShapeRefresh(shape);
    }
    Turns(
        state, [&] { SoftShapePredict(shapes[0], kStep); }, [&] { shapes[1]->predictMotion(kStep); });
}
BENCHMARK(BM_PredictSoftBody)
    ->ArgNames({"collision", "pose"})
    ->Args({kRigidSoftSDF, false})
    ->Args({kRigidSoftSDF, true})
    ->Args({kRigidSoftClusters, false})
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);
