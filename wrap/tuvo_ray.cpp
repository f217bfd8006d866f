#include "objs/sensor/tuvo_ray.h"
#include "objs/bind/tuvo_bind.h"

static int get_type(Ray *ray) { return ray->object->data.subkind; }
static bool get_enabled(Ray *ray) { return ray->enabled; }
static bool get_single(WorldRayConfig *config) { return config->single; }

static const ScriptMember kRay[] = {
    reference("object", &Ray::object),       property("enabled", "bool", get_enabled, RaySetEnabled).saved(),
    number("length", &Ray::length).saved(),  number("fps", &Ray::fps).saved(),
    number("sync_time", &Ray::sync_time),    property("ray_type", "RayType", get_type, RaySetType),
    view("config", &Ray::config, kReadOnly), view("result", &Ray::result, kReadOnly),
};

// Of configurations and results: what belongs to the type that their ray has now.
template <class Part, RayType Type> static bool is(const void *part) {
    return get_type(static_cast<const Part *>(part)->ray) == Type;
}

static const ScriptMember kRayConfig[] = {
    view("scene", &RayConfig::scene, kReadOnly).when(is<RayConfig, kSceneRay>),
    view("world", &RayConfig::world, kReadOnly).when(is<RayConfig, kWorldRay>),
    view("map", &RayConfig::map, kReadOnly).when(is<RayConfig, kMapRay>),
};

static const ScriptMember kRayResult[] = {
    view("scene", &RayResult::scene, kReadOnly).when(is<RayResult, kSceneRay>),
    reference("world", &RayResult::world).when(is<RayResult, kWorldRay>),
    view("map", &RayResult::map, kReadOnly).when(is<RayResult, kMapRay>),
};

static const ScriptMember kSceneRayConfig[] = {
    number("precision", &SceneRayConfig::precision).expects("Precision").saved(),
    number("cull_face", &SceneRayConfig::cull_face).saved(),
    flags("inclusion_mask", &SceneRayConfig::inclusion_mask).saved_without(0, fMeshes),
    text("filter", &SceneRayConfig::filter, kReadWrite).expects("char *").saved(),
};

static const ScriptMember kWorldRayConfig[] = {
    property("single", "bool", get_single, RaySetSingle).saved(),
    number("cull_face", &WorldRayConfig::cull_face).saved(),
    flags("collisionlayer_mask", &WorldRayConfig::collisionlayer_mask).saved(),
    flags("collisionlayer_filter", &WorldRayConfig::collisionlayer_filter).saved(),
};

static const ScriptMember kMapRayConfig[] = {
    number("cull_face", &MapRayConfig::cull_face).saved(),
    uid("navigation_map", &MapRayConfig::navigation_map).saved(),
};

static const ScriptClass kClasses[] = {
    script_class<SceneRayConfig>("SceneRayConfig", kSceneRayConfig),
    script_class<WorldRayConfig>("WorldRayConfig", kWorldRayConfig),
    script_class<MapRayConfig>("MapRayConfig", kMapRayConfig),
    script_class<RayConfig>("RayConfig", kRayConfig),
    script_class<RayResult>("RayResult", kRayResult),
    script_class<Ray>("Ray", kRay),
};

static const ScriptConstant kRayType[] = {
    {"kSceneRay", kSceneRay}, {"kWorldRay", kWorldRay}, {"kMapRay", kMapRay}};
static const ScriptGroup kGroups[] = {{"_kRayType", "RayType", kRayType}};

extern const ScriptModule kRayModule = {.name = "Ray", .classes = kClasses, .groups = kGroups};
