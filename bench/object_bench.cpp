// What a frame costs for objects that stand still: 100,000 of them, on their own and ten below each parent,
// beside reading one flag and the bounds of each.
#include "bench/turns.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_objectupdate.h"

// Times an update of a scene where nothing changes beside a loop that reads the flags and bounds
// of the same objects. update_all starts only from visible objects without a root. Both timed
// sides use one static scene, which is emptied at the end so that the next argument can fill it
// anew.
static void update_all(Scene *scene) {
    for (Object *object : scene->objects) {
        if (object->flags & kObjectVisible && !object->root) ObjectUpdate(object, true);
    }
}

static void StillObjects(benchmark::State &state) {
    int children = int(state.range(0));
    static Scene scene;
    // The count is tested between whole families, so it can end slightly above 100,000.
    while (scene.objects.count < 100000) {
        Object *parent = SceneAddObject(&scene, "parent", ObjectType::kEmpty, 0);
        for (int i = 0; i < children; ++i) ObjectAddAttachment(parent, "child", ObjectType::kEmpty, 0);
    }
    for (Object *object : scene.objects) {
        object->flags |= kObjectVisible;
        object->transform.location = {float(object->uid % 100), 5, 0};
        object->transform.scale = {1, 2, 1};
        ObjectUpdateBasis(object);
    }
    // Brings every object up to date before timing, so the measured updates find nothing new to
    // do.
    update_all(&scene);

    Turns(
        state, [] { update_all(&scene); },
        [] {
            LocalBounds sum;
            for (Object *object : scene.objects) {
                if (!(object->flags & kObjectVisible)) continue;
                sum.min = VecMin(sum.min, object->bounds.min);
                sum.max = VecMax(sum.max, object->bounds.max);
            }
            benchmark::DoNotOptimize(sum);
        });
    while (scene.objects.count) ObjectFree(scene.objects[scene.objects.count - 1]);
}
BENCHMARK(StillObjects)->Arg(0)->Arg(10)->UseManualTime();
