// The kind of object that looks ahead, along its -Z: at the scene's objects, at the World's bodies or at the
// ground of a map. Cameras have rays to notice what comes before them.
#pragma once

#include "objs/base/tuvo_run.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/navigation/tuvo_map.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/physics/tuvo_worldray.h"
#include "objs/sensor/tuvo_sceneray.h"

enum RayType : int32_t { kSceneRay, kWorldRay, kMapRay }; // the object's subkind

struct Ray;

struct SceneRayConfig {
    int32_t precision = kLow;
    bool cull_face = true;
    uint32_t inclusion_mask = fMeshes;
    char filter[32] = ""; // parts of names, separated by '|'; empty for all
};

struct WorldRayConfig {
    Ray *ray = nullptr;
    bool single = false; // stops at the first body
    bool cull_face = false;
    int32_t collisionlayer_mask = 0, collisionlayer_filter = 0; // meets nothing without both
};

struct MapRayConfig {
    bool cull_face = true;
    uint32_t navigation_map = 0; // its uid
};

// Those of the ray's type count.
struct RayConfig {
    Ray *ray = nullptr;
    SceneRayConfig scene;
    WorldRayConfig world;
    MapRayConfig map;
};

// Likewise, as of the latest cast.
struct RayResult {
    Ray *ray = nullptr;
    SceneRay scene;
    RefOf<WorldRay> world; // the World's: null until there is one
    MapRay map;
};

struct Ray {
    Object *object = nullptr; // owner
    bool enabled = true;
    float length = 1; // whatever the object's scale is
    uint8_t fps = 10;
    double sync_time = kNoTime; // of the App, when it was cast last
    RayConfig config;
    RayResult result;
};

Ray *RayNew(Object *object, int ray_type);
void RayFree(Ray *ray);
void RaySetType(Ray *ray, int type); // what is no type gives kSceneRay; a new one begins with its defaults
void RaySetSingle(WorldRayConfig *config, bool single);
void RaySetEnabled(Ray *ray, bool enabled);
bool RayUpdate(Ray *ray);  // whether it meets something
void RayTellHit(Ray *ray); // the same, for its object's scripts
void RayUpdateBounds(Ray *ray, Object *object);
void RayRewind(Ray *ray);
void RayWriteLua(const Ray *ray, LuaText *text); // as "ray"

// A camera whose own rays meet something gives way to one of the cameras that hang from it: of those with a
// clear view the one with the highest priority. The camera itself when there is none.
bool CameraHasHitRay(const Camera *camera);
Camera *CameraGetChildCamera(Camera *camera);
