// What it costs to make the 4,000 shards of a wall, beside a plain loop that has Bullet make the same shapes,
// bodies, contacts and joints; and a frame with 200 intact walls of 50 shards, beside one that steps the same
// world of Bullet's.
#include "bench/plainworld.h"
#include "bench/turns.h"
#include "objs/base/tuvo_run.h"
#include "objs/fracture/tuvo_fracturedmesh.h"
#include "objs/mesh/tuvo_convexhull.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/physics/tuvo_world.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "tests/bricks.h"

#include <BulletCollision/CollisionShapes/btShapeHull.h>

static constexpr float kFrame = 1 / 60.0f;

static Fracture *make_fracture(int count) {
    Fracture *fracture = FractureNew(nullptr);
    FractureSetMesh(fracture, MeshNew(nullptr));
    MakeBricks(fracture, 10, count / 10, {0.5f, 0.5f, 0.5f}, fDestructable);
    return fracture;
}

static FracturedMesh *add_wall(Scene *scene, Fracture *fracture, vec3 place) {
    Object *object = SceneAddObject(scene, "wall", ObjectType::kFracturedMesh, 0);
    object->flags |= kObjectVisible;
    ObjectSetBasis(object, mat4_set_loc(mat4_identity(), place));
    FracturedMesh *mesh = ObjectGetData<FracturedMesh>(object);
    mesh->config.shard_collisionlayer_mask = mesh->config.shard_collisionlayer_filter = 1;
    FracturedMeshSetFracture(mesh, fracture);
    return mesh;
}

// As the engine does it, but for all that is the engine's.
static void make_plain(PlainWorld *plain, const FracturedMesh &mesh) {
    for (const ChunkUse &chunk : mesh.fracture->chunks) {
        std::span points = SideDataItems<const vec3>(GeometryBuildConvexHull(&chunk->mesh->geometry)->points);
        btConvexHullShape whole(&points[0].x, int(points.size()), sizeof(vec3));
        whole.setMargin(mesh.config.shard_margin);
        btShapeHull reduced(&whole);
        reduced.buildHull(mesh.config.shard_margin);
        auto *hull = new btConvexHullShape(&reduced.getVertexPointer()->x(), reduced.numVertices());
        hull->setMargin(mesh.config.shard_margin);
        plain->shapes.emplace_back(hull);
        btVector3 inertia;
        hull->calculateLocalInertia(1, inertia);
        plain->world.addRigidBody(plain->add(hull, BulletPlace(chunk->local_matrix), 1, inertia), 1, 1);
    }
    plain->world.performDiscreteCollisionDetection();
    struct Touch {
        const btCollisionObject *bodies[2];
        btVector3 point;
    };
    std::vector<Touch> touches;
    for (int i = 0; i < plain->dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold &manifold = *plain->dispatcher.getManifoldByIndexInternal(i);
        if (manifold.getNumContacts())
            touches.push_back({{manifold.getBody0(), manifold.getBody1()},
                               manifold.getContactPoint(0).getPositionWorldOnA()});
    }
    for (const Touch &touch : touches) {
        auto body = [&](int side) {
            return btRigidBody::upcast(const_cast<btCollisionObject *>(touch.bodies[side]));
        };
        plain->join(body(0), body(1), touch.point);
    }
}

static void Make(benchmark::State &state) {
    Scene scene;
    app_run.stats.app_time = 0;
    WorldNew();
    static FracturedMesh *mesh;
    mesh = add_wall(&scene, make_fracture(4000), {});
    ObjectUpdate(mesh->object, true); // what the chunks build once
    FracturedMeshClearShards(mesh);
    static std::unique_ptr<PlainWorld> plain;
    auto clear = [] {
        FracturedMeshClearShards(mesh);
        plain.reset();
    };
    Turns(
        state, [] { ObjectUpdate(mesh->object, true); },
        [] {
            plain = std::make_unique<PlainWorld>();
            make_plain(plain.get(), *mesh);
        },
        clear);
    ObjectFree(mesh->object);
    WorldFree();
}
BENCHMARK(Make)->UseManualTime()->Unit(benchmark::kMillisecond);

static void Rest(benchmark::State &state) {
    Scene scene;
    app_run.stats.app_time = 0;
    WorldNew()->fps = 60;
    Fracture *fracture = make_fracture(50);
    for (int i = 0; i < 200; ++i) add_wall(&scene, fracture, vec3{float(i % 20) * 12, 0, float(i / 20) * 3});
    auto update = [&] {
        app_run.stats.app_time += kFrame;
        SceneUpdate(&scene);
        WorldUpdate(app_world);
    };
    update();
    {
        PlainWorld plain(app_world->bullet->dynamics);
        Turns(state, update, [&] { plain.update(kFrame); });
    }
    while (scene.objects.count) ObjectFree(scene.objects[scene.objects.count - 1]);
    WorldFree();
}
BENCHMARK(Rest)->UseManualTime();
