#include "objs/sensor/tuvo_ray.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/physics/tuvo_world.h"

static int get_type(const Ray &ray) { return ray.object->data.subkind; }

Ray *RayNew(Object *object, int ray_type) {
    Ray *ray = new Ray{.object = object};
    object->data.subkind = kSceneRay;
    ray->config.ray = ray->config.world.ray = ray->result.ray = ray;
    RaySetType(ray, ray_type);
    return ray;
}

// A World takes its rays with it when it goes.
static WorldRay *need_worldray(Ray *ray) {
    RefOf<WorldRay> *query = &ray->result.world;
    if (app_world && !*query)
        *query = ray->config.world.single ? WorldAddSingleRaycast(app_world) : WorldAddRaycast(app_world);
    return *query;
}

static void release_worldray(Ray *ray) {
    if (app_world && ray->result.world) WorldRemoveRaycast(app_world, ray->result.world);
}

void RayFree(Ray *ray) {
    release_worldray(ray);
    RefFree(ray);
}

void RaySetType(Ray *ray, int type) {
    if (type != kWorldRay && type != kMapRay) type = kSceneRay;
    release_worldray(ray);
    RayConfig *config = &ray->config;
    if (type != get_type(*ray)) {
        *config = {.ray = ray, .world = {.ray = ray}};
    } else if (type == kSceneRay) {
        SceneRayConfig standard;
        utils_copy_text(standard.filter, config->scene.filter);
        config->scene = standard;
    } else if (type == kMapRay) {
        config->map.cull_face = true;
    }
    ray->object->data.subkind = type;
    if (type == kWorldRay) need_worldray(ray);
}

void RaySetSingle(WorldRayConfig *config, bool single) {
    if (config->single == single) return;
    config->single = single;
    if (get_type(*config->ray) == kWorldRay) RaySetType(config->ray, kWorldRay);
}

void RaySetEnabled(Ray *ray, bool enabled) {
    ray->enabled = enabled;
    if (enabled) ray->sync_time = app_run.stats.app_time;
}

void RayRewind(Ray *ray) { ray->sync_time = kNoTime; }

// The World answers in its next step.
static bool ask_world(Ray *ray, vec3 start, vec3 end) {
    WorldRay *worldray = need_worldray(ray);
    if (!worldray) return false;
    if (worldray->query_available) {
        const WorldRayConfig &config = ray->config.world;
        worldray->ray_from = start;
        worldray->ray_to = end;
        worldray->collisionlayer_mask = config.collisionlayer_mask;
        worldray->collisionlayer_filter = config.collisionlayer_filter;
        worldray->cull_face = config.cull_face;
        worldray->query_available = false;
    }
    return WorldRayCountHits(worldray);
}

static bool ask_map(Ray *ray, vec3 start, vec3 end) {
    const MapRayConfig &config = ray->config.map;
    const Map *map = NavigationFindMap(ray->object->scene, config.navigation_map);
    ray->result.map = map ? MapRaycast(map, start, end, config.cull_face) : MapRay();
    return ray->result.map.hit;
}

static bool ask_scene(Ray *ray, vec3 start, vec3 end) {
    const SceneRayConfig &config = ray->config.scene;
    const Object &object = *ray->object;
    ray->result.scene =
        SceneRaycast3(object.scene, int(object.renderlayer_mask), start, end, int(config.inclusion_mask),
                      config.precision, config.cull_face, config.filter);
    return ray->result.scene.hit;
}

static bool cast(Ray *ray) {
    const mat4 &model = ray->object->model_matrix;
    vec3 start = mat4_get_loc(model), end = start - VecNormalize(Vec4ToVec3(model.r2)) * ray->length;
    ray->sync_time = app_run.stats.app_time;
    if (get_type(*ray) == kWorldRay) return ask_world(ray, start, end);
    return get_type(*ray) == kMapRay ? ask_map(ray, start, end) : ask_scene(ray, start, end);
}

static bool has_hit(const Ray &ray) {
    WorldRay *worldray = ray.result.world;
    if (get_type(ray) == kWorldRay) return worldray && WorldRayCountHits(worldray);
    return get_type(ray) == kMapRay ? ray.result.map.hit : ray.result.scene.hit && ray.result.scene.object;
}

static void forget_hit(Ray *ray) {
    if (WorldRay *worldray = ray->result.world) worldray->hit_count = 0;
    ray->result.scene.hit = ray->result.map.hit = false;
}

bool RayUpdate(Ray *ray) {
    if (!ray->enabled) forget_hit(ray);
    return ray->enabled && AppIsDue(ray->fps, ray->sync_time) ? cast(ray) : has_hit(*ray);
}

void RayTellHit(Ray *ray) {
    if (RayUpdate(ray)) ObjectRaise(ray->object, kOnHit);
}

// A thin box around the way, which reaches a little behind the start.
void RayUpdateBounds(Ray *ray, Object *object) {
    ProfilerZone zone("RayUpdateBounds");
    vec3 width = mat4_get_scl(object->model_matrix) * 0.3f;
    ObjectSetRange(object, {width.x, width.y, (width.z + ray->length) * 0.5f},
                   {0, 0, (width.z - ray->length) * 0.5f});
}

void RayWriteLua(const Ray *ray, LuaText *text) {
    const RayConfig &config = ray->config;
    ScriptSave(text, "ray", ray);
    if (get_type(*ray) == kSceneRay) {
        LuaTextLocal(text, "cfg", "ray.config.scene");
        ScriptSave(text, "cfg", &config.scene);
    } else if (get_type(*ray) == kWorldRay) {
        LuaTextLocal(text, "cfg", "ray.config.world");
        ScriptSave(text, "cfg", &config.world);
    } else {
        LuaTextLocal(text, "cfg", "ray.config.map");
        ScriptSave(text, "cfg", &config.map);
    }
}

static bool is_blocked(const Object &camera) {
    for (const Object *child : camera.attachments) {
        Ray *ray = ObjectGetData<Ray>(child);
        if (ray && RayUpdate(ray)) return true;
    }
    return false;
}

bool CameraHasHitRay(const Camera *camera) { return is_blocked(*camera->object); }

Camera *CameraGetChildCamera(Camera *camera) {
    const Object *best = nullptr;
    for (const Object *child : camera->object->attachments) {
        bool is_better = !best || child->priority > best->priority;
        if (ObjectGetData<Camera>(child) && is_better && !is_blocked(*child)) best = child;
    }
    return best ? ObjectGetData<Camera>(best) : camera;
}
