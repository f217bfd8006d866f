// What a frame costs with 2,000 boxes that tumble into a heap, and with 10,000 that lie still, beside a plain
// loop that steps the same world of Bullet's and copies each transform. Then what moving things adds to it.
#include "bench/plainworld.h"
#include "bench/turns.h"
#include "objs/base/tuvo_run.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidbody.h"
#include "objs/physics/tuvo_world.h"

static constexpr float kFrame = 1 / 60.0f;

// In layers of 20 by 20, a little apart and turned so that they tumble, or side by side on the ground.
static mat4 get_place(int i, bool falls) {
    int side = falls ? 20 : 100;
    float gap = falls ? 1.3f : 1.5f;
    vec3 place = {float(i % side) * gap, float(i / side % side) * gap, 0.5f + float(i / side / side) * gap};
    mat4 matrix = mat4_set_loc(mat4_identity(), place);
    return falls ? mat4_rotate(matrix, float(i * 37 % 90), 1, 0.5f, 0) : matrix;
}

static void add_body(Scene *scene, const mat4 &place, vec3 size, float mass) {
    Object *object = SceneAddObject(scene, "box", ObjectType::kEmpty, 0);
    object->flags |= kObjectVisible;
    object->transform.basis_matrix = place;
    ObjectPlace(object);
    PhysicObject *physicobject = ObjectAddPhysics(object);
    physicobject->collisionlayer_mask = physicobject->collisionlayer_filter = 1;
    PhysicObjectAddCollider(physicobject, "box", kBox)->data.box.size = size;
    if (mass) RigidBodySetMass(PhysicObjectAddRigidBody(physicobject), mass, 0.4f);
    PhysicObjectBuild(physicobject);
    WorldAddPhysicObject(app_world, physicobject);
}

static void update(Scene *scene) {
    app_run.stats.app_time += kFrame;
    SceneUpdate(scene);
    WorldUpdate(app_world);
}

static void Boxes(benchmark::State &state) {
    bool falls = state.range(1);
    Scene scene;
    app_run.stats.app_time = 0;
    WorldNew()->fps = 60;
    add_body(&scene, mat4_set_loc(mat4_identity(), {50, 50, -1}), {100, 100, 1}, 0);
    for (int i = 0; i < state.range(0); ++i) add_body(&scene, get_place(i, falls), {0.5f, 0.5f, 0.5f}, 1);
    if (!falls) {
        for (int i = 0; i < 300; ++i) update(&scene); // until they sleep
    }
    {
        PlainWorld plain(app_world->bullet->dynamics);
        Turns(
            state, [&] { update(&scene); }, [&] { plain.update(kFrame); });
    }
    while (scene.objects.count) ObjectFree(scene.objects[scene.objects.count - 1]);
    WorldFree();
}
BENCHMARK(Boxes)->Args({2000, true})->Args({10000, false})->UseManualTime();

// Bodies that stand still or are pushed go up and down in the air, each frame, above 10,000 sleeping boxes.
static void Movers(benchmark::State &state) {
    Scene scene;
    app_run.stats.app_time = 0;
    WorldNew()->fps = 60;
    add_body(&scene, mat4_set_loc(mat4_identity(), {50, 50, -1}), {100, 100, 1}, 0);
    for (int i = 0; i < 10000; ++i) add_body(&scene, get_place(i, false), {0.5f, 0.5f, 0.5f}, 1);
    std::vector<Object *> movers;
    for (int i = 0; i < state.range(0); ++i) {
        mat4 place = get_place(i, false);
        place.r3.z += 5;
        add_body(&scene, place, {0.5f, 0.5f, 0.5f}, float(state.range(1)));
        movers.push_back(scene.objects[scene.objects.count - 1]);
        if (state.range(1)) RigidBodySetKinematic(movers.back()->physicobject->rigidbody, true);
    }
    for (int i = 0; i < 300; ++i) update(&scene); // until they sleep
    int frame = 0;
    auto move = [&] {
        ++frame;
        for (Object *mover : movers) {
            mat4 place = mover->transform.basis_matrix;
            place.r3.z = 5.5f + 0.01f * float(frame % 50);
            ObjectSetBasis(mover, place);
        }
        update(&scene);
    };
    {
        PlainWorld plain(app_world->bullet->dynamics); // in which nothing moves
        Turns(state, move, [&] { plain.update(kFrame); });
    }
    while (scene.objects.count) ObjectFree(scene.objects[scene.objects.count - 1]);
    WorldFree();
}
BENCHMARK(Movers)
    ->ArgNames({"bodies", "pushed"})
    ->Args({0, 0})
    ->Args({1, 0})
    ->Args({10, 1})
    ->Args({2000, 0})
    ->Args({2000, 1})
    ->UseManualTime();
