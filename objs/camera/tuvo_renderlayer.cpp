#include "objs/camera/tuvo_renderlayer.h"

#include "objs/base/tuvo_rename.h"
#include "objs/object/tuvo_scene.h"

#include <algorithm>
#include <utility>

RenderLayer *RenderLayerNew(Scene *scene, const char *text) {
    RenderLayer *layer = new RenderLayer;
    layer->scene = scene;
    utils_parse_name_uid(layer, text);
    return layer;
}

void RenderLayerForgetQueries(RenderLayer *layer) {
    std::erase_if(layer->queries, [&](const auto &entry) {
        const OcclusionQuery &query = entry.second;
        if (query.list == layer->lists) return false;
        ProfilerCall("GfxDeleteQuery", glDeleteQueries, 1, &query.query);
        return true;
    });
}

void RenderLayerFree(RenderLayer *layer) {
    layer->material = nullptr;
    ++layer->lists;
    RenderLayerForgetQueries(layer);
    if (layer->times.query) ProfilerCall("GfxDeleteQuery", glDeleteQueries, 1, &layer->times.query);
    RefFree(layer);
}

void RenderLayerSetName(RenderLayer *layer, const char *name) {
    ListRename(layer, name, layer->scene->renderlayers);
}

RenderLayer *SceneAddRenderLayer(Scene *scene, const char *name, int mask) {
    RenderLayer *layer = RenderLayerNew(scene, name);
    layer->cap = mask == -1 ? ListFreeBit(scene->renderlayers) : mask;
    return ListAddOwned(&scene->renderlayers, layer, RenderLayerFree);
}

bool SceneRemoveRenderLayer(Scene *scene, RenderLayer *layer) {
    return ListFree(&scene->renderlayers, layer, RenderLayerFree);
}

void RenderLayerSetCamera(RenderLayer *layer, Camera *camera) {
    if (camera != layer->camera) layer->sensor = nullptr;
    layer->camera = camera;
    layer->place = nullptr;
}

bool RenderLayerSetSensor(RenderLayer *layer, Sensor *sensor) {
    bool fits = !sensor || !layer->camera || ListIndex(layer->camera->object->sensors, sensor) >= 0;
    layer->sensor = fits ? sensor : nullptr;
    return fits;
}

// Sensors may find objects of other scenes.
static bool is_outdated(const RenderLayer &layer, const Object &object) {
    return !object.scene || (object.scene != layer.scene && !layer.sensor);
}

// What left the scene leaves the lists of the layers too: at once, or after the loops that are at work.
static void clean_renderlists(void *record) {
    Scene *scene = static_cast<Scene *>(record);
    scene->has_stale_renderlists = false;
    auto clean = [](const Scene &shown) {
        for (RenderLayer *layer : shown.renderlayers)
            std::erase_if(layer->renderlist, [&](auto &item) { return is_outdated(*layer, *item.object); });
    };
    clean(*scene);
    for (const Scene *other : AppGetScenes()) {
        if (other != scene) clean(*other);
    }
}

void scene_clean_renderlists(Scene *scene) {
    if (!std::exchange(scene->has_stale_renderlists, true)) RefRetire(scene, clean_renderlists);
}

void RenderLayerWriteMaterial(const RenderLayer *layer, LuaText *text) {
    uint32_t uid = layer->material.uid();
    if (uid) LuaTextPrint(text, "rdl:SetMaterial(Lib:GetMaterial(%u))\n", uid);
}
