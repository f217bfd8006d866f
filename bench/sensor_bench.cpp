// What a hundred sensors, regions or rays cost that find ten objects each among 100,000, of which 1,000 have
// moved since the frame before: beside a plain loop that looks at every object for each of them.
#include "bench/turns.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/math/tuvo_hit.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scenetree.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "objs/sensor/tuvo_ray.h"
#include "objs/sensor/tuvo_region.h"

#include <random>

// Scatters 100,000 objects in a cube and lets 100 watchers of one kind look for them, with 1,000
// moves between frames. measure holds what the benchmarks share: it fills the static scene once,
// adds the watchers behind the plain objects, times the engine's watch against a test of every
// pair, and frees the watchers again. Each benchmark supplies only its watch and its test.
static constexpr size_t kObjects = 100000, kWatchers = 100, kMoves = 1000;
// The density is 100,000 / 100^3 = 0.1, and a sphere of radius 2.9 holds about 102 units of
// volume, hence about ten objects.
static constexpr float kSide = 100, kReach = 2.9f, // of the cube that they fill, ten of them within the reach
    kSize = 0.5f;                                  // of each, in all directions

static Scene scene;
static std::vector<Object *> watchers;
static std::minstd_rand dice;

// The update follows the new basis at once, so that the model matrix and bounds read by the tests
// are current.
static void put(Object *object) {
    std::uniform_real_distribution<float> place(0, kSide);
    mat4 basis = mat4_scale(mat4_identity(), kSize, kSize, kSize);
    ObjectSetBasis(object, mat4_set_loc(basis, {place(dice), place(dice), place(dice)}));
    ObjectUpdate(object, true);
}

static Object *add(ObjectType type, int subkind) {
    Object *object = SceneAddObject(&scene, "o", type, subkind);
    object->flags |= kObjectVisible;
    object->renderlayer_mask = 1;
    put(object);
    return object;
}

// Half of them go somewhere else, the others a little way.
static void move_some() {
    for (size_t i = 0; i < kMoves; ++i) {
        // Indices below kObjects are the plain objects, as the watchers are added after them; so a
        // watcher never moves. One object may be drawn twice.
        Object *object = scene.objects[dice() % kObjects];
        if (i % 2) {
            put(object);
        } else {
            mat4 basis = object->transform.basis_matrix;
            ObjectSetBasis(object, mat4_translate(basis, 0.05f, 0, 0));
            ObjectUpdate(object, true);
        }
    }
}

// watch adds what the engine finds to a count; test decides a single pair by geometry. The plain
// side runs through about 100 * 100,100, or ten million, pairs a turn.
template <class Watch, class Test>
static void measure(benchmark::State &state, ObjectType type, Watch watch, Test test) {
    if (!scene.renderlayers.count) SceneAddRenderLayer(&scene, "all", 1);
    while (scene.objects.count < kObjects) add(ObjectType::kEmpty, 0);
    watchers.clear();
    for (size_t i = 0; i < kWatchers; ++i) watchers.push_back(add(type, type == ObjectType::kRegion));
    size_t found = 0;
    // The first watch is not timed: it also sets up what a watcher needs, such as the sensor in
    // Sensors.
    for (Object *object : watchers) watch(object, &found);
    // Gives the first timed turn moved objects as well.
    move_some();
    Turns(
        state,
        [&] {
            // Starts from zero in each turn, so the counter below tells the last turn's finds per
            // watcher and not a sum over all turns.
            found = 0;
            for (Object *object : watchers) watch(object, &found);
        },
        [&] {
            for (const Object *watcher : watchers) {
                for (const Object *object : scene.objects) {
                    bool counts = SensorMayNotice(*watcher, *object, 1) && ObjectIsIncluded(*object, 1, "");
                    benchmark::DoNotOptimize(counts && test(*watcher, *object));
                }
            }
        },
        move_some);
    state.counters["found"] = double(found) / kWatchers;
    // Brings the count back to kObjects, on which move_some and the next measure rely.
    for (Object *object : watchers) ObjectFree(object);
}

// Measures to the centre of the bounds only: an object counts up to a distance of exactly 2.9,
// whatever its size.
static bool is_near(const Object &watcher, const Object &object) {
    vec3 way = mat4_get_loc(watcher.model_matrix) - object.bounds.center;
    return VecMagnitude(way) <= kReach;
}

static void Sensors(benchmark::State &state) {
    auto watch = [](Object *object, size_t *found) {
        // Adds the sensor on the first call only; later calls reuse it.
        if (!object->sensors.count) {
            Sensor *sensor = ObjectAddSensor(object, "eye");
            sensor->flags = kSensorEnabled;
            sensor->inclusion_mask = 1;
            sensor->radius = kReach - kSize;
        }
        SensorEvaluate(object->sensors[0]);
        *found += object->sensors[0]->volumes.size();
    };
    measure(state, ObjectType::kEmpty, watch, is_near);
}
BENCHMARK(Sensors)->UseManualTime();

static void Regions(benchmark::State &state) {
    auto watch = [](Object *object, size_t *found) {
        Region *region = ObjectGetData<Region>(object);
        region->shape.sphere.radius = kReach;
        region->inclusion_mask = 1;
        *found += RegionEvaluate(region);
    };
    measure(state, ObjectType::kRegion, watch, is_near);
}
BENCHMARK(Regions)->UseManualTime();

static void Rays(benchmark::State &state) {
    auto watch = [](Object *object, size_t *found) {
        Ray *ray = ObjectGetData<Ray>(object);
        ray->fps = 0;
        ray->length = kSide;
        ray->config.scene.inclusion_mask = 1;
        *found += RayUpdate(ray);
    };
    measure(state, ObjectType::kRay, watch, [](const Object &watcher, const Object &object) {
        // The ray runs 100 down the z axis, the same way for every watcher.
        vec3 start = mat4_get_loc(watcher.model_matrix), end = start - vec3{0, 0, kSide};
        const Bounds &bounds = object.bounds;
        // The inverse is infinite in x and y, where the ray does not move, and about -0.01 in z.
        // Float division allows this, and the clip has to cope with such axes.
        return math_clip_segment(start, vec3{1, 1, 1} / (end - start), bounds.min, bounds.max).has_value();
    });
}
BENCHMARK(Rays)->UseManualTime();
