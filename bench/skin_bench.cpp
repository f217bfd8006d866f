// Skinned characters in motion beside a plain loop that transforms each vertex once for each of its weights
// and uploads the same.
#include "bench/turns.h"
#include "objs/base/tuvo_log.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/object/tuvo_scene.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"
#include "tests/window.h"
#include "wrap/tuvo_modules.h"

#include <vector>

static constexpr uint32_t kCharacters = 100, kVertices = 5000, kWeights = 4, kJoints = 50;

struct PackedVertex {
    vec3 position;
    uint32_t first_weight, weight_count;
    vec3 normal;
    vec2 texcoord;
    vec4 tangent;
};

static Mesh *make_mesh() {
    Mesh *mesh = MeshNew(nullptr);
    Geometry *geometry = &mesh->geometry;
    GeometryAllocVertexArray(geometry, kVertices, true, false, true, 1, true, 0);
    SideDataResize(&geometry->weights, kVertices * kWeights * sizeof(Weight));
    std::span weights = SideDataItems<Weight>(geometry->weights);
    for (uint32_t i = 0; i < weights.size(); ++i)
        weights[i] = {uint16_t((i / kWeights / 100 + i % kWeights) % kJoints), 0, 1.0f / kWeights};
    for (uint32_t i = 0; i < kVertices; ++i) {
        Vertex *vertex = &geometry->vertices[i];
        vertex->position = {float(i % 71), float(i % 13), float(i / 100)};
        vertex->normal = {0, 0, 1};
        vertex->layers[0].tangent = {1, 0, 0, 1};
        vertex->weight_index = int32_t(i * kWeights);
        vertex->weight_count = kWeights;
    }
    GeometryUpdateVertexConfig(geometry);
    GeometryBuildVertexData(geometry);
    return mesh;
}

static void bend_plainly(const SkeletalMesh &character, std::vector<PackedVertex> *vertices) {
    const Geometry &geometry = character.mesh->geometry;
    auto *from = reinterpret_cast<const PackedVertex *>(geometry.cache.data());
    std::span weights = SideDataItems<const Weight>(geometry.weights);
    for (uint32_t i = 0; i < kVertices; ++i) {
        PackedVertex vertex = from[i];
        vec3 position, normal, tangent;
        for (uint32_t j = 0; j < vertex.weight_count; ++j) {
            const Weight &weight = weights[vertex.first_weight + j];
            const mat4 &matrix = character.bones[weight.joint_index]->skin_matrix;
            position += Vec3MulMat4(vertex.position, matrix) * weight.influence;
            normal += Vec3MulRot(vertex.normal, matrix) * weight.influence;
            tangent += Vec3MulRot(Vec4ToVec3(vertex.tangent), matrix) * weight.influence;
        }
        vertex.position = position;
        vertex.normal = normal;
        vertex.tangent = Vec3ToVec4(tangent, vertex.tangent.w);
        (*vertices)[i] = vertex;
    }
}

static void Skinned(benchmark::State &state) {
    OpenWindow();
    LogInit();
    GfxInit();
    LvmInit(ScriptModules());
    Skeleton *skeleton = SkeletonNew(nullptr);
    SkeletonAllocJoints(skeleton, kJoints);
    for (int i = 0; i < int(kJoints); ++i)
        SkeletonSetJoint(skeleton, uint16_t(i), "", i - 1, mat4_identity());
    SkeletonSetMesh(skeleton, make_mesh());
    Scene *scene = SceneNew(nullptr);
    std::vector<SkeletalMesh *> characters;
    for (uint32_t i = 0; i < kCharacters; ++i) {
        Object *object = SceneAddObject(scene, "", ObjectType::kSkeletalMesh, 0);
        object->flags |= kObjectVisible;
        characters.push_back(ObjectGetData<SkeletalMesh>(object));
        SkeletalMeshSetSkeleton(characters.back(), skeleton);
    }
    SceneUpdate(scene);
    std::vector<uint32_t> buffers;
    std::vector<PackedVertex> vertices(kVertices);
    for (uint32_t i = 0; i < kCharacters; ++i) {
        buffers.push_back(GfxGenBuffer());
        GfxBindBuffer(GL_ARRAY_BUFFER, buffers.back());
        GfxBufferData(GL_ARRAY_BUFFER, kVertices * sizeof(PackedVertex), vertices.data(), GL_DYNAMIC_DRAW);
    }
    Turns(
        state,
        [&] {
            for (SkeletalMesh *character : characters) {
                Bone *root = character->bones[0]; // moves all others
                root->transform.location.x += 0.01f;
                BoneUpdateBasis(root);
            }
            SceneUpdate(scene);
        },
        [&] {
            for (uint32_t i = 0; i < kCharacters; ++i) {
                bend_plainly(*characters[i], &vertices);
                GfxBindBuffer(GL_ARRAY_BUFFER, buffers[i]);
                GfxBufferSubData(GL_ARRAY_BUFFER, 0, kVertices * sizeof(PackedVertex), vertices.data());
            }
        });
}
BENCHMARK(Skinned)->UseManualTime();
