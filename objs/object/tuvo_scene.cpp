#include "objs/object/tuvo_scene.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_objectgroup.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_presence.h"
#include "objs/object/tuvo_scenetree.h"

#include <algorithm>
#include <utility>

RefOf<Scene> scene_additive_target, scene_object_target;

void SceneRaise(Scene *scene, int event, Object *object) {
    EventRaise(&scene->handler, event, kThisScene, [&] {
        app_event.scene = scene;
        app_event.object = object;
    });
}

Scene *SceneNew(const char *name) {
    if (Scene *target = std::exchange(scene_additive_target, nullptr)) return target;
    Scene *scene = new Scene;
    scene->asset = LibBindAsset(name, scene);
    scene->handler.type = scene->animation.type = uint32_t(AssetType::kScene);
    scene->animation.scene = scene;
    AnmAddAnimation(&scene->animation);
    scene->revision = UtilsNewUid();
    if (scene->asset && scene->asset->flags & kAssetLoading) scene->is_waiting = true;
    return scene;
}

UidPairs SceneFreshUids(const Scene &target, const Asset *added) {
    ScratchStream text;
    if (!added || !lib_read_file(AssetFileName(*added).c_str(), &text)) return {};
    UidPairs fresh = UidMap(StreamView(text)).fresh;
    bool is_copy =
        std::ranges::any_of(fresh, [&](const auto &pair) { return SceneFindObject(target, pair.first); });
    if (!is_copy) return {};
    for (const ObjectGroup *group : target.objectgroups) {
        if (group->grid) fresh.erase(group->uid); // by which the files of its objects are found
    }
    return fresh;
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
    scene_tree_add(object);
    ++scene->revision;
}

void scene_release_object(Object *object) {
    Scene *scene = object->scene;
    if (!scene) return;
    scene_tree_remove(object);
    if (object->group) ObjectGroupRemoveObject(object->group, object);
    if (object->flags & kObjectGridViewer) ObjectGridForgetViewer(object);
    object->scene = nullptr;
    if (object->kind->leave_scene) object->kind->leave_scene(object->data.record);
    ListRemove(&scene->objects, object);
    ++object_moves;
    Object **place = IndexPlace(&scene->objects_by_uid, object->uid);
    if (*place == object) *place = nullptr;
    if (!scene->objects.count) IndexFree(&scene->objects_by_uid);
    scene_clean_renderlists(scene);
}

Object *SceneAddObject(Scene *scene, const char *name, ObjectType type, int subkind) {
    RefHold hold;
    Object *object = ObjectNew(scene, name, type, subkind);
    if (scene->build) {
        object->is_loading = true;
        scene->build->made.push_back(RefSelf(object));
    }
    scene_take_object(scene, object);
    // Scripts that answer the end of each object with a new one would keep the scene from ending.
    if (scene->end != Scene::kNone) ++object->handler.hold;
    SceneRaise(scene, kOnAdd, object);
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
    SceneRaise(scene, kOnRemove, object);
    object->flags |= kObjectRemoved;
    if (detach_attachments) object->flags |= kObjectDetachFirst;
    scene->flags |= kSceneNeedsPurge;
    ++scene->revision;
    return true;
}

static bool is_hidden(const Object &object) { return object.flags & (kObjectSpawned | kObjectHeld); }

// What a script has removed stays until the next update. It gives way to others of its name.
template <class Member> static Object *find_last(const Scene &scene, Member member, uint32_t wanted) {
    Object *leaving = nullptr;
    for (size_t i = scene.objects.count; i-- > 0;) {
        Object *object = scene.objects[i];
        if (object->*member != wanted || is_hidden(*object)) continue;
        if (!(object->flags & kObjectRemoved)) return object;
        if (!leaving) leaving = object;
    }
    return leaving;
}

Object *SceneFindObject(const Scene &scene, uint32_t uid) {
    Object *object = IndexFind(scene.objects_by_uid, uid);
    if (object == &several) return find_last(scene, &Object::uid, uid);
    return object && !is_hidden(*object) ? object : nullptr;
}

Object *SceneGetObject(const Scene &scene, const char *key) {
    if (!key) return nullptr;
    uint32_t uid = UtilsKeyUid(key);
    Object *object = uid ? SceneFindObject(scene, uid) : nullptr;
    return object ? object : find_last(scene, &Object::name_hash, UtilsHash(key)); // "7 of hearts"
}

int64_t SceneGetObjectIndex(const Scene *scene, const Object *object) {
    bool is_there = object && object->scene == scene && !(object->flags & kObjectRemoved);
    return is_there ? ListIndex(scene->objects, object) : -1;
}

bool SceneSetObjectIndex(Scene *scene, Object *object, uint32_t index) {
    if (!object || object->scene != scene || object->flags & kObjectRemoved) return false;
    if (index >= scene->objects.count || scene->objects[index] == object) return false; // found at once
    ListMove(&scene->objects, object, index);
    scene->has_new_order = true;
    ++object_moves;
    ++scene->revision;
    return true;
}

Variable *SceneAddVariable(Scene *scene, const char *name, VariableType type) {
    return VariableAdd(&scene->variables, name, type);
}

bool SceneRemoveVariable(Scene *scene, Variable *variable) {
    return ListFree(&scene->variables, variable, VariableFree);
}

int SubSceneAdd(List<SubScene> *slots) {
    SubScene *slot = new SubScene;
    if (ListAdd(slots, slot)) return slots->count - 1;
    delete slot;
    return -1;
}

static void unload(const SubScene &slot) {
    if (Scene *loaded = AssetGetRecord<Scene>(slot.asset)) AppUnloadSubScene(loaded);
}

SubScene *SubSceneSet(List<SubScene> *slots, uint8_t index, Asset *asset) {
    if (index >= slots->count) return nullptr;
    RefHold hold;
    SubScene *slot = slots->items[index];
    unload(*slot);
    slot->asset = asset && asset->type == AssetType::kScene ? asset : nullptr;
    slot->missing = asset ? 0 : asset_take_missing({});
    return slot;
}

bool SceneSetSubScene(Scene *scene, uint8_t index, Asset *asset, bool keep_loaded) {
    RefHold hold;
    SubScene *slot = SubSceneSet(&scene->subscenes, index, asset);
    if (!slot) return false;
    slot->keep_loaded = keep_loaded;
    if (asset)
        asset->flags = keep_loaded ? asset->flags | kAssetKeepLoaded : asset->flags & ~kAssetKeepLoaded;
    // While this scene loads, the App loads what belongs to it afterwards.
    bool is_loading = scene->asset && scene->asset->flags & kAssetLoading;
    if (slot->asset && !is_loading && !slot->asset->object) AppLoadSubScene(slot->asset);
    return true;
}

int64_t SubSceneGetIndex(const List<SubScene> &slots, const Asset *asset) {
    for (int64_t i = slots.count; i-- > 0;) {
        if (slots[size_t(i)]->asset == asset) return i;
    }
    return -1;
}

bool SubSceneRemove(List<SubScene> *slots, int index, bool force) {
    if (index < 0) {
        while (slots->count) SubSceneRemove(slots, slots->count - 1, force);
        return true;
    }
    if (index >= slots->count) return false;
    RefHold hold;
    SubScene *slot = slots->items[index];
    ListRemoveAt(slots, size_t(index));
    RefRetire(slot);
    if (slot->asset && (force || !(slot->asset->flags & kAssetKeepLoaded))) unload(*slot);
    return true;
}
