#include "objs/base/tuvo_run.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/navigation/tuvo_navigation.h"
#include "objs/object/tuvo_objectgroup.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_scenetree.h"
#include "objs/sound/tuvo_audiopreset.h"
#include "objs/sound/tuvo_soundgroup.h"

#include <algorithm>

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
    scene_tree_free(scene);
    LvmInvalidate(scene); // what the scripts of its sub-scenes add now would never be freed
    SceneRemoveNavigation(scene);
    SceneRemoveRenderLayer(scene, nullptr);
    SubSceneRemove(&scene->subscenes, -1, false);
    SceneRemoveObjectGroup(scene, nullptr);
    SceneRemoveAudioPreset(scene, nullptr);
    SceneRemoveSoundGroup(scene, nullptr);
    SceneRemoveVariable(scene, nullptr);
    HandlerClear(&scene->handler);
    AnimationFree(&scene->animation);
    if (scene->asset) asset_forget(scene->asset);
    RefRetire(scene);
}

Scene *SceneFree(Scene *scene) {
    if (scene->end == Scene::kFreeing) return nullptr;
    scene->is_unwanted = scene->build;
    if (scene->build) return scene;
    if (scene->asset && !asset_unload(scene->asset, scene)) return scene;
    if (scene->end == Scene::kNone) {
        // The first object goes first, and a list is shortened fastest at its end.
        std::reverse(scene->objects.begin(), scene->objects.end());
        scene->has_new_order = true;
        for (RenderLayer *layer : scene->renderlayers) layer->renderlist.clear();
        for (ObjectGroup *group : scene->objectgroups) ObjectGroupRemoveGrid(group);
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

// Those that are marked, and what goes with them, unless a sequence holds it.
static bool leaves(const Object *object) {
    if (object->flags & kObjectHeld) return false;
    while (object && !(object->flags & kObjectRemoved)) object = ObjectGetSavedRoot(*object);
    return object;
}

void SceneFlush(Scene *scene) {
    RefHold hold;
    scene->flags &= ~kSceneNeedsPurge; // scripts may mark more, which can wait for the next purge
    // A list is shortened fastest at its end, so they go there; the first of them leaves first.
    List<Object, uint32_t> &objects = scene->objects;
    Object **first =
        std::stable_partition(objects.begin(), objects.end(), [](Object *o) { return !leaves(o); });
    std::reverse(first, objects.end());
    ++object_moves;
    size_t stay = size_t(first - objects.begin());
    for (size_t i = objects.count; i-- > stay;) {
        if (i >= objects.count || !(objects[i]->flags & kObjectRemoved)) continue;
        Object *object = objects[i];
        while (object->flags & kObjectDetachFirst && object->attachments.count) {
            ObjectDetach(object->attachments[object->attachments.count - 1]);
        }
        ObjectFree(object);
    }
    if (objects.count > stay) scene->has_new_order = true;
}
