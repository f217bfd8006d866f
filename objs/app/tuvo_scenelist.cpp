#include "objs/app/tuvo_scenelist.h"

#include "objs/app/tuvo_app.h"
#include "objs/app/tuvo_queue.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_scope.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/lvm/tuvo_script.h"
#include "objs/lvm/tuvo_thread.h"
#include "objs/object/tuvo_presence.h"

#include <utility>

static Asset *find_asset(const char *name) { return LibFindAsset(name, AssetType::kScene); }

static Scene *find_listed(const Asset *asset) {
    for (Scene *scene : app->scenes) {
        if (asset && scene->asset == asset) return scene;
    }
    return nullptr;
}

static void raise_event(Scene *scene, int event) {
    EventRaise(&app->handler, event, kThisScene, [&] { app_event.scene = scene; });
}

static bool load(Asset *asset, bool asynchronous) {
    ProfilerZone zone("AppLoadScene");
    if (!asset || find_listed(asset) || app->is_unloading) return false;
    if (Scene *scene = AssetGetRecord<Scene>(asset); scene && scene->end != Scene::kNone) {
        AppForgetRequests(asset); // the rest of it goes at once
        SceneFree(scene);
    }
    if (asynchronous && AppLoadAssetAsync(asset)) return true;
    lib_load_asset(asset);
    lib_touch(asset);
    if (asset->flags & kAssetLoading) return false; // its own text asks for it
    AppAddScene(AssetGetRecord<Scene>(asset));
    return find_listed(asset);
}

bool AppAddScene(Scene *scene) {
    ProfilerZone zone("AppAddScene");
    if (!scene || scene->end != Scene::kNone || ListIndex(app->scenes, scene) >= 0) return false;
    if (!ListAdd(&app->scenes, scene)) {
        LogPrint("A scene isn't shown, for %d are shown already. Unload one first.\n", app->scenes.count);
        return false;
    }
    RefHold hold;
    if (scene->asset) {
        ++scene->asset->links;
        AppForgetRequests(scene->asset);
    }
    scene->arrival = app_run.latest_arrival = app_run.stats.frame;
    SceneBegin(scene);
    raise_event(scene, kOnLoad);
    ListWalk walk(&scene->subscenes); // none are left once a script has unloaded the scene
    while (SubScene *slot = walk.next()) load(slot->asset, false);
    return true;
}

bool AppLoadScene(const char *name, bool asynchronous) {
    lib_tell_missing(name, AssetType::kScene, "App:LoadScene");
    bool is_loaded = load(find_asset(name), asynchronous);
    if (!is_loaded) lib_tell_unmade(name, AssetType::kScene, "App:LoadScene");
    return is_loaded;
}

bool AppLoadSceneAdditive(const char *name, Scene *target, bool asynchronous) {
    ProfilerZone zone("AppLoadSceneAdditive");
    lib_tell_missing(name, AssetType::kScene, "App:LoadSceneAdditive");
    Asset *asset = find_asset(name);
    bool is_loaded = asset && (asset->object || asset->flags & kAssetLoading); // its text won't run again
    if (!asset || !target || is_loaded || target->asset == asset) return false;
    if (asynchronous) return AppAddToSceneAsync(asset, target);
    SceneBuildNow build(target);
    SceneAddition addition(*target, asset, SceneFreshUids(*target, asset));
    scene_additive_target = target;
    lib_load_asset(asset);
    scene_additive_target = nullptr;
    app_run.latest_arrival = app_run.stats.frame;
    return true;
}

Scene *AppGetScene(const char *name) {
    Scene *scene = find_listed(find_asset(name));
    if (scene) lib_touch(scene->asset);
    return scene;
}

Scene *AppGetSceneAt(uint8_t index) { return index < app->scenes.count ? app->scenes[index] : nullptr; }

int AppGetSceneIndex(const char *name) { return int(ListIndex(app->scenes, find_listed(find_asset(name)))); }

bool AppSetSceneIndex(const char *name, uint8_t index) {
    return ListMove(&app->scenes, AppGetScene(name), index);
}

bool app_remove_scene(Scene *scene) {
    if (!ListRemove(&app->scenes, scene)) return false;
    if (scene->asset) --scene->asset->links;
    scene->is_waiting = true;
    raise_event(scene, kOnUnload);
    return true;
}

static bool unload(Scene *scene) {
    ProfilerZone zone("AppUnloadScene");
    RefHold hold;
    if (!app_remove_scene(scene)) return false;
    SceneFree(scene);
    return true;
}

// Regions ask in every frame. What has made no scene is read again once somebody has written it anew.
static bool is_known_to_fail(const Asset &asset) {
    return asset.vain_stamp && asset.vain_stamp == UtilsFileStamp(AssetFileName(asset).c_str());
}

void AppLoadSubScene(Asset *asset, bool asynchronous) {
    if (app && !(asynchronous && is_known_to_fail(*asset))) load(asset, asynchronous);
}

void AppUnloadSubScene(Scene *scene) {
    if (app) unload(scene);
}

std::span<Scene *const> AppGetScenes() {
    return app ? std::span<Scene *const>(app->scenes) : std::span<Scene *const>();
}

bool AppUnloadScene(const char *name) {
    Asset *asset = find_asset(name);
    if (Scene *scene = find_listed(asset)) return unload(scene);
    if (asset) AppForgetLoad(asset);
    return false;
}

// A script that answers the end of a scene with a new one would keep the App from ending.
void AppUnloadAll() {
    ProfilerZone zone("AppUnloadAll");
    Holding unloading(&app->is_unloading, true);
    while (app->scenes.count) unload(app->scenes[0]);
    AppClearQueue();
    for (LvmThread *thread : app->handler.lvmthreads) {
        if (thread->enabled && thread->script) ++thread->script->revision; // it starts anew
    }
    LibUnloadAll();
}
