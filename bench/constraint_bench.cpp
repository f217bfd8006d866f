// What a frame costs for 10,000 objects with three constraints each: they go half the way to a target, look
// at it and turn further. Beside it a plain loop makes the same matrices from the same numbers.
#include "bench/turns.h"
#include "objs/constraint/tuvo_constraint.h"
#include "objs/constraint/tuvo_constraintsettings.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_objectupdate.h"

// Sets up one scene in which 10,000 objects follow a target by three constraints. A turn of ours
// moves the target and runs an UpdatePass over the scene. The plain side starts from the saved
// bases and takes the same steps through mat4_lerp, look_at and turn. It reads the target from
// scene.objects[0], so the target has to be added first.
static constexpr int kObjects = 10000;

// The cast is unchecked: the caller must name the Settings that belong to the type's number.
template <class Settings> static Settings *constrain(Object *object, int type, float influence) {
    Constraint *constraint = ObjectAddConstraint(object, "rule", ConstraintType(type));
    constraint->flags = kConstraintEnabled;
    constraint->influence = influence;
    return static_cast<Settings *>(constraint->data.settings);
}

static mat4 look_at(const mat4 &matrix, const mat4 &target) {
    vec3 y = VecNormalizeFast(mat4_get_loc(target) - mat4_get_loc(matrix));
    // Takes the share along y out of the up axis, so z is square to y. With y = (0, 1, 0), z stays
    // (0, 0, 1) and x = y cross z is (1, 0, 0).
    vec3 z = VecNormalizeFast(vec3{0, 0, 1} - y * y.z), scl = mat4_get_scl(matrix);
    return mat4_set_mat3(matrix, mat3_scale({Vec3Cross(y, z), y, z}, scl.x, scl.y, scl.z));
}

static mat4 turn(const mat4 &matrix, vec3 angles) {
    // Scale is taken out before the turn and put back after it, so it doesn't mix into the angles.
    mat3 axes = mat3_set_rot(mat3_normalize(mat4_get_mat3(matrix)), angles);
    return mat4_set_scl(mat4_set_mat3(matrix, axes), mat4_get_scl(matrix));
}

static void ConstrainedObjects(benchmark::State &state) {
    static Scene scene;
    Object *target = SceneAddObject(&scene, "target@1", ObjectType::kEmpty, 0);
    target->flags |= kObjectVisible;
    static std::vector<mat4> bases, results;
    for (int i = 0; i < kObjects; ++i) {
        Object *object = SceneAddObject(&scene, "satellite", ObjectType::kEmpty, 0);
        object->flags |= kObjectVisible;
        // A grid of 100 a row: object 250 stands at (50, 2, 7).
        object->transform.location = {float(i % 100), float(i / 100), 7};
        ObjectUpdateBasis(object);
        constrain<CopyConstraint>(object, 16, 0.5f)->target = 1;
        constrain<TrackToConstraint>(object, 0, 1)->target = 1;
        constrain<OffsetConstraint>(object, 22, 1)->offset = {10, 20, 30};
        // Saved after ObjectUpdateBasis, so that it holds the new location.
        bases.push_back(object->transform.basis_matrix);
    }
    results.resize(kObjects);

    Turns(
        state,
        [&] {
            target->transform.location += {0.01f, 0.02f, 0.03f};
            ObjectUpdateBasis(target);
            UpdatePass().update(scene.objects);
        },
        [] {
            mat4 target = scene.objects[0]->model_matrix;
            for (int i = 0; i < kObjects; ++i) {
                mat4 matrix = bases[i];
                matrix = mat4_lerp(matrix, mat4_set_loc(matrix, mat4_get_loc(target)), 0.5f);
                // A weight of 1 changes nothing in the result, but the blend is part of the work
                // to be compared.
                matrix = mat4_lerp(matrix, look_at(matrix, target), 1);
                results[i] = mat4_lerp(matrix, turn(matrix, {10, 20, 30}), 1);
            }
            benchmark::DoNotOptimize(results.data());
        });
    while (scene.objects.count) ObjectFree(scene.objects[scene.objects.count - 1]);
}
BENCHMARK(ConstrainedObjects)->UseManualTime();
