// The first request is the one under way. A script that it runs may change the queue, so a request is known
// by its record, which stays in memory until the step is over.
#include "objs/app/tuvo_queue.h"

#include "objs/app/tuvo_app.h"
#include "objs/app/tuvo_scenelist.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_scope.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/scene/tuvo_objectgrid.h"

#include <algorithm>
#include <cassert>
#include <utility>

static AppRequest *find(const Asset *asset, bool unload) {
    for (AppRequest *request : app->queue) {
        if (request->asset == asset && request->unload == unload && !request->is_additive) return request;
    }
    return nullptr;
}

static bool add(const AppRequest &request) {
    return !app->is_unloading && ListAdd(&app->queue, new AppRequest(request));
}

// False when a script has done so already.
static bool take_out(AppRequest *request) {
    if (!ListRemove(&app->queue, request)) return false;
    RefRetire(request);
    return true;
}

static bool is_under_way(const AppRequest *request) { return request == app->queue[0]; }

static void cancel(AppRequest *request) {
    RefHold hold;
    bool is_loading = is_under_way(request) && !request->unload;
    take_out(request);
    if (is_loading) LibASyncCancel();
    if (is_loading) SceneWelcome(&request->build);
    if (is_loading && request->group) ObjectGridUnloadObject(request->group, request->uid);
    Scene *kept = request->unload ? AssetGetRecord<Scene>(request->asset) : nullptr;
    if (kept) kept->flags &= ~kSceneSlowPurge;
}

bool AppLoadAssetAsync(Asset *asset) {
    if (!asset || (asset->object && !(asset->flags & kAssetLoading))) return false;
    if (find(asset, false)) return true;
    AppRequest request;
    request.asset = asset;
    request.file_stamp = UtilsFileStamp(AssetFileName(*asset).c_str());
    return add(request);
}

bool AppAddToSceneAsync(Asset *asset, Scene *target) {
    AppRequest request;
    request.asset = asset;
    request.build.scene = target;
    request.is_additive = true;
    return add(request);
}

bool AppUnloadAssetAsync(Asset *asset) {
    if (!asset || !asset->object) return false;
    if (AppRequest *load = find(asset, false)) {
        bool has_begun = is_under_way(load);
        cancel(load);
        if (!has_begun) return false;
        if (!asset->object) return true; // that was all there was of it
    }
    AppRequest request;
    request.asset = asset;
    request.unload = true;
    if (find(asset, true)) return true;
    if (!add(request)) return false;
    if (Scene *scene = AssetGetRecord<Scene>(asset)) {
        RefHold hold;
        scene->flags |= kSceneSlowPurge;
        app_remove_scene(scene);
        bool is_back = ListIndex(app->scenes, scene) >= 0; // by a script that hears of it
        if (!is_back) SceneHalt(scene);                    // what is freed by and by plays no more
    }
    return true;
}

static void forget(const Asset *asset, bool unload) {
    if (AppRequest *request = find(asset, unload)) cancel(request);
}

void AppForgetLoad(const Asset *asset) { forget(asset, false); }

void AppForgetRequests(const Asset *asset) {
    for (bool unload : {false, true}) forget(asset, unload);
}

void AppClearRequests(uint32_t tag, bool unloads) {
    ListWalk walk(&app->queue);
    while (AppRequest *request = walk.next()) {
        if (request->tag == tag && request->unload == unloads) cancel(request);
    }
}

void AppClearQueue() {
    while (app->queue.count) cancel(app->queue[app->queue.count - 1]);
}

enum class Progress { kDone, kGoesOn, kRefused };

// Content that has lost the scene which it builds in would fail at its next line.
static Progress add_to_scene(AppRequest *request) {
    Scene *target = request->build.scene;
    if (!target || target->end != Scene::kNone) {
        LibASyncCancel();
        return Progress::kDone;
    }
    // Another level may need this one before it has joined its own scene.
    Holding joining(&scene_additive_target, RefOf<Scene>());
    if (!request->has_joined) {
        request->fresh = SceneFreshUids(*target, request->asset);
        scene_additive_target = target;
    }
    const Asset *asset = request->asset;
    bool is_over = request->has_joined && asset && !(asset->flags & kAssetLoading); // somebody couldn't wait
    if (is_over) return Progress::kDone;
    SceneBuildScope scope(&request->build);
    SceneAddition addition(*target, request->asset, request->fresh);
    bool goes_on = LibASync(*request, [] { add_to_scene(app->queue[0]); });
    request->has_joined = !scene_additive_target;
    scene_additive_target = nullptr;
    return goes_on ? Progress::kGoesOn : Progress::kDone;
}

static void queue_object(ObjectGroup *group, uint32_t uid, bool unload) {
    if (!app) return;
    AppRequest request;
    request.tag = AsyncRequest::kObject;
    request.unload = unload;
    request.group = group;
    request.build.scene = group->scene;
    request.group_uid = group->uid;
    request.uid = uid;
    add(request);
}

void app_queue_object_load(ObjectGroup *group, uint32_t uid) { queue_object(group, uid, false); }
void app_queue_object_unload(ObjectGroup *group, uint32_t uid) { queue_object(group, uid, true); }

static bool has_file(const AppRequest &request, const ObjectGroup &group) {
    std::string file = ObjectFileName(request.group_uid, request.uid);
    if (lib_file_exists(file.c_str())) return true;
    LogPrint(
        "An object of the group \"%s\" is missing: bring \"%s\" back, or call RemoveMissingObjects of the "
        "group's grid.\n",
        group.name, file.c_str());
    return false;
}

// The group may end between two slices, with its scene.
static Progress load_object(AppRequest *request) {
    ObjectGroup *group = request->group;
    if (!group) {
        if (request->has_joined) LibASyncCancel();
        return Progress::kDone;
    }
    if (!request->has_joined) {
        ObjectNeed need = ObjectGridGetNeed(*group, request->uid);
        if (need == ObjectNeed::kWait) return Progress::kRefused;
        if (need != ObjectNeed::kLoad || !has_file(*request, *group)) return Progress::kDone;
    }
    SceneBuildScope scope(&request->build);
    Holding target(&scene_object_target, request->has_joined ? RefOf<Scene>() : RefOf<Scene>(group->scene));
    request->has_joined = true;
    if (LibASync(*request)) return Progress::kGoesOn;
    if (request->group) ObjectGridWelcome(group, request->uid);
    return Progress::kDone;
}

static Progress unload_object(const AppRequest &request) {
    ObjectGroup *group = request.group;
    ObjectNeed need = group ? ObjectGridGetNeed(*group, request.uid) : ObjectNeed::kNothing;
    if (need == ObjectNeed::kUnload) ObjectGridUnloadObject(group, request.uid);
    return need == ObjectNeed::kWait ? Progress::kRefused : Progress::kDone;
}

static Progress load(AppRequest *request) {
    if (request->tag == AsyncRequest::kObject) return load_object(request);
    if (request->is_additive) return add_to_scene(request);
    return LibASync(*request) ? Progress::kGoesOn : Progress::kDone;
}

static Progress unload(const AppRequest &request) {
    if (request.tag == AsyncRequest::kObject) return unload_object(request);
    Asset *asset = request.asset;
    if (!asset || !asset->object) return Progress::kDone;
    Scene *scene = AssetGetRecord<Scene>(asset);
    if (scene && (asset->links || asset->flags & kAssetLoading)) return Progress::kRefused;
    lib_free_asset_object(asset);
    return scene && scene == asset->object ? Progress::kGoesOn : Progress::kDone;
}

static void finish(const AppRequest &request) {
    if (request.unload || request.is_additive) return;
    if (Asset *asset = request.asset) {
        lib_tell_unmade(*asset, "The App"); // for which somebody may wait for ever
        if (!asset->object) asset->vain_stamp = request.file_stamp;
    }
    AppAddScene(AssetGetRecord<Scene>(request.asset));
}

static bool has_time() { return utils_milliseconds() - app_run.stats.last_sync < lib->async_time; }

static void work_on(AppRequest *request) {
    RefHold hold;
    switch (request->unload ? unload(*request) : load(request)) {
    case Progress::kGoesOn:
        break;
    case Progress::kRefused:
        request->refused = app_run.stats.frame;
        ListMove(&app->queue, request, app->queue.count - 1);
        break;
    case Progress::kDone:
        bool is_wanted = take_out(request);
        SceneWelcome(&request->build); // also when its own text has called it off
        if (is_wanted) finish(*request);
        break;
    }
}

// Whoever frees an asset calls off what is asked of it.
[[maybe_unused]] static bool is_whole(const List<AppRequest, uint32_t> &queue) {
    return std::ranges::all_of(queue, [](const AppRequest *request) {
        const Asset *asset = request->asset;
        return request->tag == AsyncRequest::kObject || (asset && !asset->freed);
    });
}

void AppWorkOnQueue() {
    assert(is_whole(app->queue));
    static bool is_at_work; // a script that it runs may ask for a tick
    Holding at_work(&is_at_work, true);
    if (at_work.outer) return;
    while (app->queue.count && app->queue[0]->refused != app_run.stats.frame && has_time()) {
        work_on(app->queue[0]);
    }
}
