#include "objs/scene/tuvo_scene.h"

#include "objs/scene/tuvo_renderlayer.h"

#include <algorithm>

void scene_take_object(Scene *scene, Object *object) {
    object->scene = scene;
    ListAdd(&scene->objects, object);
    ++scene->revision;
}

void scene_release_object(Object *object) {
    ListRemove(&object->scene->objects, object);
    for (RenderLayer *layer : object->scene->renderlayers) {
        std::erase_if(layer->renderlist, [&](const RenderItem &item) { return item.object == object; });
    }
    object->scene = nullptr;
}

Object *SceneAddObject(Scene *scene, const char *name, ObjectType type, int subkind) {
    RefHold hold;
    Object *object = ObjectNew(scene, name, type, subkind);
    scene_take_object(scene, object);
    if (EventRaise raise{&scene->handler, kOnAdd, kThisScene}) {
        app_event.scene = scene;
        app_event.object = object;
        raise.dispatch();
        app_event.object = nullptr;
    }
    return object->freed ? nullptr : object;
}

Object *SceneGetObject(const Scene &scene, const char *key) {
    if (!key) return nullptr;
    uint32_t uid = UtilsKeyUid(key), hash = UtilsHash(key);
    for (size_t i = scene.objects.count; i-- > 0;) {
        Object *object = scene.objects[i];
        if (object->flags & (kObjectSpawned | kObjectHeld)) continue;
        if (uid ? object->uid == uid : object->name_hash == hash) return object;
    }
    return nullptr;
}
