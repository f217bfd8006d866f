#include "objs/scene/tuvo_scene.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/object/tuvo_objectupdate.h"
#include "objs/scene/tuvo_rendertimes.h"

#include <algorithm>
#include <utility>

RefOf<Scene> scene_additive_target;
SceneLoader scene_loader = {[](Asset *) {}, [](Scene *) {}};

static void raise_event(Scene *scene, int event, Object *object = nullptr) {
    EventRaise raise{&scene->handler, event, kThisScene};
    if (!raise) return;
    app_event.scene = scene;
    app_event.object = object;
    raise.dispatch();
    app_event.object = nullptr;
}

Scene *SceneNew(const char *name) {
    if (Scene *target = std::exchange(scene_additive_target, nullptr)) return target;
    Scene *scene = new Scene;
    scene->asset = LibBindAsset(name, scene);
    scene->handler.type = uint32_t(AssetType::kScene);
    scene->revision = UtilsNewUid();
    return scene;
}

// Once a script has loaded the scene anew, nobody will come back to free the rest of this one.
static bool may_wait(const Scene &scene) {
    return scene.flags & kSceneSlowPurge && scene.asset && !scene.asset->object &&
           utils_milliseconds() - app_run.stats.last_sync >= lib->async_time;
}

// Whatever holds an object ends with the scene.
static bool free_objects(Scene *scene) {
    while (scene->objects.count) {
        if (may_wait(*scene)) return false;
        RefHold hold;
        Object *object = scene->objects[scene->objects.count - 1];
        object->flags &= ~kObjectHeld;
        ObjectFree(object);
        if (!object->scene) continue;
        scene_release_object(object); // it is in its last event, which ends the scene
        LvmInvalidate(object);        // and finds neither any more
    }
    return true;
}

static void free_rest(Scene *scene) {
    LvmInvalidate(scene); // what the scripts of its sub-scenes add now would never be freed
    SceneRemoveRenderLayer(scene, nullptr);
    SceneRemoveSubScene(scene, -1, false);
    SceneRemoveVariable(scene, nullptr);
    HandlerClear(&scene->handler);
    ListClear(&scene->objects);
    ListClear(&scene->renderlayers);
    ListClear(&scene->subscenes);
    ListClear(&scene->variables);
    if (scene->asset) asset_forget(scene->asset);
    RefRetire(scene);
}

Scene *SceneFree(Scene *scene) {
    if (scene->end == Scene::kFreeing) return nullptr;
    if (scene->asset && !asset_unload(scene->asset, scene)) return scene;
    if (scene->end == Scene::kNone) {
        // The first object goes first, and a list is shortened fastest at its end.
        std::reverse(scene->objects.begin(), scene->objects.end());
        for (RenderLayer *layer : scene->renderlayers) layer->renderlist.clear();
    }
    scene->end = Scene::kFreeing;
    if (free_objects(scene)) {
        free_rest(scene);
        return nullptr;
    }
    scene->end = Scene::kPartlyFreed;
    scene->asset->object = scene;
    return scene;
}

// Stands in the index for uids that several objects have.
static Object several;

static void index_object(Scene *scene, Object *object) {
    Object **place = IndexPlace(&scene->objects_by_uid, object->uid);
    *place = *place ? &several : object;
}

void scene_take_object(Scene *scene, Object *object) {
    object->scene = scene;
    ListAdd(&scene->objects, object);
    index_object(scene, object);
    ++scene->revision;
}

// What left the scene leaves the lists of its layers too: at once, or after the loops that are at work.
static void clean_renderlists(void *record) {
    Scene *scene = static_cast<Scene *>(record);
    scene->has_stale_renderlists = false;
    for (RenderLayer *layer : scene->renderlayers) {
        std::erase_if(layer->renderlist, [&](const RenderItem &item) { return item.object->scene != scene; });
    }
}

void scene_release_object(Object *object) {
    Scene *scene = std::exchange(object->scene, nullptr);
    if (!scene) return;
    ListRemove(&scene->objects, object);
    Object **place = IndexPlace(&scene->objects_by_uid, object->uid);
    if (*place == object) *place = nullptr;
    if (!scene->objects.count) IndexFree(&scene->objects_by_uid);
    if (!std::exchange(scene->has_stale_renderlists, true)) RefRetire(scene, clean_renderlists);
}

Object *SceneAddObject(Scene *scene, const char *name, ObjectType type, int subkind) {
    RefHold hold;
    Object *object = ObjectNew(scene, name, type, subkind);
    scene_take_object(scene, object);
    // Scripts that answer the end of each object with a new one would keep the scene from ending.
    if (scene->end != Scene::kNone) ++object->handler.hold;
    raise_event(scene, kOnAdd, object);
    return object->freed ? nullptr : object;
}

bool SceneRemoveObject(Scene *scene, Object *object, bool detach_attachments) {
    ProfilerZone zone("SceneRemoveObject");
    if (!object) {
        for (Object *each : scene->objects) each->flags |= kObjectRemoved;
        scene->flags |= kSceneNeedsPurge;
        return true;
    }
    if (object->scene != scene) return false;
    RefHold hold;
    raise_event(scene, kOnRemove, object);
    object->flags |= kObjectRemoved;
    if (detach_attachments) object->flags |= kObjectDetachFirst;
    scene->flags |= kSceneNeedsPurge;
    ++scene->revision;
    return true;
}

void SceneFlush(Scene *scene) {
    RefHold hold;
    scene->flags &= ~kSceneNeedsPurge; // scripts may mark more, which can wait for the next purge
    ListWalk walk(&scene->objects);
    for (uint32_t count = scene->objects.count; count; --count) {
        Object *object = walk.next();
        if (!object) return;
        if (!(object->flags & kObjectRemoved)) continue;
        while (object->flags & kObjectDetachFirst && object->attachments.count) {
            ObjectDetach(object->attachments[object->attachments.count - 1]);
        }
        ObjectFree(object);
    }
}

Object *SceneGetObject(const Scene &scene, const char *key) {
    if (!key) return nullptr;
    auto is_hidden = [](const Object *object) { return object->flags & (kObjectSpawned | kObjectHeld); };
    uint32_t uid = UtilsKeyUid(key), hash = UtilsHash(key);
    if (uid) {
        Object *object = IndexFind(scene.objects_by_uid, uid);
        if (object != &several) return object && !is_hidden(object) ? object : nullptr;
    }
    for (size_t i = scene.objects.count; i-- > 0;) {
        Object *object = scene.objects[i];
        if ((uid ? object->uid == uid : object->name_hash == hash) && !is_hidden(object)) return object;
    }
    return nullptr;
}

int64_t SceneGetObjectIndex(const Scene *scene, const Object *object) {
    bool is_there = object && object->scene == scene && !(object->flags & kObjectRemoved);
    return is_there ? ListIndex(scene->objects, object) : -1;
}

bool SceneSetObjectIndex(Scene *scene, Object *object, uint32_t index) {
    if (!object || object->scene != scene || object->flags & kObjectRemoved) return false;
    if (index >= scene->objects.count || scene->objects[index] == object) return false; // found at once
    ListMove(&scene->objects, object, index);
    ++scene->revision;
    return true;
}

// The lowest that no layer has for its own; none when all are taken.
static int32_t free_layer_bit(const Scene &scene) {
    uint32_t bit = 1;
    while (bit && std::ranges::count(scene.renderlayers, int32_t(bit), &RenderLayer::cap)) bit <<= 1;
    return int32_t(bit);
}

RenderLayer *SceneAddRenderLayer(Scene *scene, const char *name, int mask) {
    RenderLayer *layer = RenderLayerNew(scene, name);
    layer->cap = mask == -1 ? free_layer_bit(*scene) : mask;
    if (ListAdd(&scene->renderlayers, layer)) return layer;
    RenderLayerFree(layer);
    return nullptr;
}

bool SceneRemoveRenderLayer(Scene *scene, RenderLayer *layer) {
    return ListFree(&scene->renderlayers, layer, RenderLayerFree);
}

Variable *SceneAddVariable(Scene *scene, const char *name, VariableType type) {
    return VariableAdd(&scene->variables, name, type);
}

bool SceneRemoveVariable(Scene *scene, Variable *variable) {
    return ListFree(&scene->variables, variable, VariableFree);
}

int SceneAddSubScene(Scene *scene) {
    SubScene *slot = new SubScene;
    if (ListAdd(&scene->subscenes, slot)) return scene->subscenes.count - 1;
    delete slot;
    return -1;
}

bool SceneSetSubScene(Scene *scene, uint8_t index, Asset *asset, bool keep_loaded) {
    if (index >= scene->subscenes.count) return false;
    RefHold hold;
    SubScene *slot = scene->subscenes[index];
    if (Scene *loaded = AssetGetRecord<Scene>(slot->asset)) scene_loader.unload(loaded);
    slot->asset = asset && asset->type == AssetType::kScene ? asset : nullptr;
    if (asset)
        asset->flags = keep_loaded ? asset->flags | kAssetKeepLoaded : asset->flags & ~kAssetKeepLoaded;
    // While this scene loads, the App loads what belongs to it afterwards.
    bool is_loading = scene->asset && scene->asset->flags & kAssetLoading;
    if (slot->asset && !is_loading && !slot->asset->object) scene_loader.load(slot->asset);
    return true;
}

int64_t SceneGetSubSceneIndex(const Scene *scene, const Asset *asset) {
    for (int64_t i = scene->subscenes.count; i-- > 0;) {
        if (scene->subscenes[size_t(i)]->asset == asset) return i;
    }
    return -1;
}

bool SceneRemoveSubScene(Scene *scene, int index, bool force) {
    if (index < 0) {
        while (scene->subscenes.count) SceneRemoveSubScene(scene, scene->subscenes.count - 1, force);
        return true;
    }
    if (index >= scene->subscenes.count) return false;
    SubScene *slot = scene->subscenes[size_t(index)];
    ListRemoveAt(&scene->subscenes, size_t(index));
    Scene *loaded = AssetGetRecord<Scene>(slot->asset);
    if (loaded && (force || !(slot->asset->flags & kAssetKeepLoaded))) scene_loader.unload(loaded);
    RefRetire(slot);
    return true;
}

void SceneUpdate(Scene *scene) {
    ProfilerZone zone("SceneUpdate");
    RefHold hold;
    if (scene->flags & kSceneNeedsPurge) SceneFlush(scene);
    app_event.scene = scene;
    ListWalk walk(&scene->objects);
    while (Object *object = walk.next()) {
        if (object->flags & kObjectVisible && !object->root) ObjectUpdate(object, true);
    }
    raise_event(scene, kOnUpdate);
}

void SceneUpdateBounds(Scene *scene) {
    vec3 min = {1e9f, 1e9f, 1e9f}, max = -min;
    for (const Object *object : scene->objects) {
        if (!(object->flags & kObjectVisible)) continue;
        min = VecMin(min, object->bounds.min);
        max = VecMax(max, object->bounds.max);
    }
    BoundsSetExtent(&scene->localbounds, min, max);
}

void SceneDraw(Scene *scene) {
    ProfilerZone zone("SceneDraw");
    RefHold hold;
    app_event.scene = scene;
    app_event.renderlayer = nullptr;
    raise_event(scene, kOnDraw);
    ListWalk walk(&scene->renderlayers);
    while (RenderLayer *layer = walk.next()) {
        if (!(layer->cap & scene->renderlayer_mask)) {
            layer->times = {.query = layer->times.query};
            continue;
        }
        app_event.renderlayer = layer;
        raise_event(scene, kOnBegin);
        RenderTimesDrawLayer(layer);
        raise_event(scene, kOnEnd);
    }
    raise_event(scene, kOnDisplay);
}
