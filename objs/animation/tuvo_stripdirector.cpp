// Cuts between cameras, and glides from one to the next. A render layer looks through the lens of the strip's
// camera, from the place of an object that the group keeps for it.
#include "objs/animation/tuvo_sequence.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_scene.h"
#include "objs/sensor/tuvo_ray.h"

// A lens, and where it stands.
struct Shot {
    Camera *camera;
    mat4 place;
};

static Camera *find_camera(const Scene &scene, uint32_t uid) {
    return uid ? ObjectGetData<Camera>(SceneFindObject(scene, uid)) : nullptr;
}

// Null when a script that heard of it has freed it.
static Object *get_virtual_camera(StripGroup *group, Scene *scene, const RenderLayer &layer) {
    auto *director = StripGetData<StripGroupDirector>(group);
    if (Object *object = director->virtual_camera) return object;
    RefOf<StripGroup> self = group;
    Object *object = SceneAddObject(scene, nullptr, ObjectType::kEmpty, 0);
    if (!object || !self) return nullptr;
    object->flags |= kObjectVisible | kObjectHeld;
    object->renderlayer_mask = uint32_t(layer.cap);
    director->virtual_camera = object;
    return object;
}

// From the neighbour that it overlaps, or from the main camera.
static Camera *find_other_camera(const Scene &scene, Strip *strip, StripBlend::Side side, Camera *main) {
    int index = side == StripBlend::kIn ? StripOverlapLeft(strip) : StripOverlapRight(strip);
    if (index < 0) return main;
    Strip *neighbour = strip->data.group->strips[size_t(index)];
    return find_camera(scene, StripGetData<StripDirector>(neighbour)->camera);
}

// The strip's own camera gives way when something comes before it.
static Camera *find_own_camera(const Scene &scene, Strip *strip) {
    Camera *camera = find_camera(scene, StripGetData<StripDirector>(strip)->camera);
    return camera && CameraHasHitRay(camera) ? CameraGetChildCamera(camera) : camera;
}

static Shot get_shot(const Scene &scene, Strip *strip) {
    StripGroup *group = strip->data.group;
    float time = group->playback_time;
    Camera *camera = find_own_camera(scene, strip);
    Camera *main = find_camera(scene, StripGetData<StripGroupDirector>(group)->main_camera);
    StripBlend blend = StripGetBlend(*strip, time);
    Camera *other = blend.side ? find_other_camera(scene, strip, blend.side, main) : nullptr;
    if (camera && other)
        return {camera,
                TransformBlend(other->object->model_matrix, camera->object->model_matrix, blend.share)};
    if (main && !StripHoldsTime(*strip, time)) camera = main;
    return {camera, camera ? camera->object->model_matrix : mat4()};
}

void strip_director_update(Strip *strip) {
    StripGroup *group = strip->data.group;
    Scene *scene = StripGroupGetScene(group);
    uint32_t uid = StripGetData<StripGroupDirector>(group)->renderlayer;
    RenderLayer *layer = scene && uid ? ListFind(scene->renderlayers, uid) : nullptr;
    if (!layer) return;
    ProfilerZone zone("strip_director_update");
    RefOf<Strip> self = strip;
    Object *place = get_virtual_camera(group, scene, *layer);
    if (!place || !self) return;
    Shot shot = get_shot(*scene, strip);
    if (!shot.camera) return;
    std::string name = std::string(".").append(group->name).substr(0, kNameLength);
    if (name != place->name) ObjectRename(place, name.c_str());
    ObjectSetBasis(place, shot.place);
    ObjectPlace(place);
    layer->camera = shot.camera;
    layer->place = place;
    if (StripGetData<StripDirector>(strip)->listener && AppGetListener() != place) AppSetListener(place);
}
