#include "objs/sensor/tuvo_sensor.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/base/tuvo_run.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/fracture/tuvo_fracturedmesh.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/mesh/tuvo_staticmesh.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_scenetree.h"

#include <algorithm>

Sensor *ObjectAddSensor(Object *object, const char *text) {
    return ListAddNamed(&object->sensors, text, &Sensor::object, object, RefFree<Sensor>);
}

bool ObjectRemoveSensor(Object *object, Sensor *sensor) {
    return ListFree(&object->sensors, sensor, RefFree<Sensor>);
}

void SensorSetName(Sensor *sensor, const char *name) { ListRename(sensor, name, sensor->object->sensors); }

static uint32_t get_uid(const Scene &scene) { return scene.asset ? scene.asset->uid : 0; }

static bool is_playing(const Scene *scene) {
    std::span<Scene *const> scenes = AppGetScenes();
    return std::ranges::find(scenes, scene) != scenes.end();
}

// Scenes on their way out leave the App's list first.
bool SensorKeepsSight(const Object &owner, const Object *object, uint32_t scene) {
    if (!object || !object->scene || object->flags & kObjectRemoved) return false;
    return get_uid(*object->scene) == scene && (object->scene == owner.scene || is_playing(object->scene));
}

bool SensorMayNotice(const Object &owner, const Object &object, uint32_t renderlayer_mask) {
    // Before its first update an object is nowhere.
    static constexpr uint32_t kTested = kObjectVisible | kObjectCreated | kObjectRemoved;
    return &object != &owner && (object.flags & kTested) == (kObjectVisible | kObjectCreated) &&
           object.renderlayer_mask & renderlayer_mask;
}

// A mesh with levels of its own shows the second within the first part of the radius already.
static int32_t choose_lod(const Object &object, float distance, float radius) {
    if (!(object.kind->mask & fMeshes)) return -1;
    if (const StaticMesh *mesh = ObjectGetData<StaticMesh>(&object)) return StaticMeshGetLOD(*mesh, radius);
    const FracturedMesh *fractured = ObjectGetData<FracturedMesh>(&object);
    if (fractured && fractured->shards.count) return 0;
    int32_t count = ObjectCountLODs(object), lod = 0;
    while (lod < count - 1 && !(distance < float(lod) * (radius / float(count)))) ++lod;
    return count ? lod : -1;
}

static void gather(Sensor *sensor, Scene *scene) {
    const Object &owner = *sensor->object;
    uint32_t renderlayer_mask = 0;
    for (const RenderLayer *layer : scene->renderlayers) {
        if (uint32_t(layer->cap) & owner.renderlayer_mask) renderlayer_mask |= uint32_t(layer->cap);
    }
    vec3 place = mat4_get_loc(owner.model_matrix), reach = vec3{1, 1, 1} * std::max(sensor->radius, 0.0f);
    for (Object *object : SceneFindInBox(scene, place - reach, place + reach)) {
        if (!SensorMayNotice(owner, *object, renderlayer_mask)) continue;
        if (!ObjectIsIncluded(*object, sensor->inclusion_mask, sensor->filter)) continue;
        float distance = VecDistance(place, object->bounds.center);
        if (!(distance <= object->bounds.radius + sensor->radius)) continue;
        int32_t lod = choose_lod(*object, distance, sensor->radius);
        Geometry *geometry = lod < 0 ? nullptr : ObjectGetPart(*object, lod, 0).geometry;
        sensor->volumes.push_back({get_uid(*scene), RefSelf(object), distance, lod, geometry});
    }
}

static void sort(Sensor *sensor) {
    if (sensor->sorting_method <= kRenderList || sensor->sorting_method >= kBlit) return;
    ProfilerZone zone("sensor_sort_volumes");
    std::ranges::stable_sort(sensor->volumes, {}, [&](const Volume &volume) {
        return SortingGetRank(sensor->sorting_method, *volume.object, volume.lod_index, volume.distance);
    });
}

static uint32_t get_hash(const std::vector<Volume> &volumes) {
    static_assert(sizeof(Volume) == 28, "nothing lies between the fields");
    return UtilsHash({reinterpret_cast<const char *>(volumes.data()), volumes.size() * sizeof(Volume)});
}

bool SensorEvaluate(Sensor *sensor) {
    std::erase_if(sensor->volumes, [&](const Volume &volume) {
        return !SensorKeepsSight(*sensor->object, volume.object, volume.scene);
    });
    if (!(sensor->flags & kSensorEnabled) || !AppIsDue(sensor->fps, sensor->sync_time)) return false;
    ProfilerZone zone("SensorEvaluate");
    sensor->sync_time = app_run.stats.app_time;
    sensor->volumes.clear();
    if (sensor->flags & kSensorGlobal) {
        for (Scene *scene : AppGetScenes()) gather(sensor, scene);
    } else {
        gather(sensor, sensor->object->scene);
    }
    if (sensor->volumes.empty()) return false;
    sort(sensor);
    uint32_t hash = get_hash(sensor->volumes);
    return std::exchange(sensor->list_hash, hash) != hash;
}

Volume SensorGetVolume(const Sensor *sensor, const char *key) {
    uint32_t uid = key ? UtilsKeyUid(key) : 0;
    for (size_t i = key ? sensor->volumes.size() : 0; i-- > 0;) {
        const Object *object = sensor->volumes[i].object;
        if (object && (uid ? object->uid == uid : strcmp(object->name, key) == 0)) return sensor->volumes[i];
    }
    return {};
}

void ObjectUpdateSensors(Object *object, uint64_t pass) {
    ListWalk walk(&object->sensors);
    while (Sensor *sensor = walk.next()) {
        if (std::exchange(sensor->pass, pass) == pass || !SensorEvaluate(sensor)) continue;
        EventRaise(&object->handler, kOnProximity, kThisSensor, [&] {
            app_event.object = RefSelf(object);
            app_event.sensor = sensor;
        });
    }
}
