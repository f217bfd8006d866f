// One drawing pass of a scene: the objects that share a bit with its cap, seen through its camera; or its
// material, drawn over the whole view. To the shader of that, POSITION goes from -1 to 1 and TEXCOORD0 from 0
// to the view's size in pixels.
#pragma once

#include "objs/camera/tuvo_camera.h"
#include "objs/camera/tuvo_sorting.h"
#include "objs/material/tuvo_material.h"

#include <unordered_map>

struct RenderLayer;

// What a layer draws of an object. It doesn't last longer than the layer's next draw: the object is asked
// again for what it shows.
struct RenderItem {
    Object *object;
    int32_t lod;
    uint64_t rank; // the lowest is drawn first
};

// A draw of an item that is under way.
struct DrawCall {
    const RenderLayer &layer;
    const RenderItem &item;
    const DrawView &view;
};

// How long a layer's draws take, in milliseconds, as a mean over a second. Measured when the profiler asks.
struct RenderTimes {
    uint32_t query = 0;  // OpenGL's
    uint32_t frames = 0; // since the start
    uint32_t start = 0;
    float cpu_sum = 0, gpu_sum = 0;
    float cpu = 0, gpu = 0;
};

// What OpenGL said last of an item that an occluder may hide.
struct OcclusionQuery {
    uint32_t query = 0;    // OpenGL's
    uint32_t list = 0;     // the latest of the layer's lists that had the item
    bool is_asked = false; // the next answer is on its way
    bool is_hidden = false;
    vec3 way; // from the eye to the item, when it was asked
};

struct RenderLayer : Named {
    Scene *scene = nullptr; // owner
    int32_t cap = 0;
    uint32_t occlusion_mask = 0;
    RefOf<Camera> camera;
    RefOf<Object> place;  // that the view is from; null for the camera's own
    RefOf<Sensor> sensor; // of the camera's object: the layer draws what it has found, in its order
    AssetUse<Material> material;
    int32_t sorting_method = kRenderList;
    std::vector<RenderItem> renderlist;                   // of the latest frame
    uint32_t lists = 0;                                   // that were made
    std::unordered_map<uint64_t, OcclusionQuery> queries; // by the Ref to the object
    RenderTimes times;
};

RenderLayer *RenderLayerNew(Scene *scene, const char *text); // "name" or "name@uid"
void RenderLayerFree(RenderLayer *layer);
// What doesn't fit into a scene's full list isn't made.
RenderLayer *SceneAddRenderLayer(Scene *scene, const char *name, int mask); // -1 for a bit of its own
bool SceneRemoveRenderLayer(Scene *scene, RenderLayer *layer);              // null removes all

void RenderLayerSetName(RenderLayer *layer, const char *name); // to the nearest that is free in its scene
void RenderLayerSetCamera(RenderLayer *layer, Camera *camera);
bool RenderLayerSetSensor(RenderLayer *layer, Sensor *sensor); // false, and it has none, for another object's
// Parts of its saved text, as "rdl".
void RenderLayerWriteCamera(const RenderLayer *layer, LuaText *text); // and the sensor
void RenderLayerWriteMaterial(const RenderLayer *layer, LuaText *text);

void RenderLayerForgetQueries(RenderLayer *layer); // of what isn't in its latest list

void RenderLayerDraw(RenderLayer *layer);
