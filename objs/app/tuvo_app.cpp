// The layers start from the ground up and stop in nearly the opposite order; AppInit and AppExit are the only
// places that know it.
#include "objs/app/tuvo_app.h"

#include "objs/animation/tuvo_anm.h"
#include "objs/app/tuvo_input.h"
#include "objs/app/tuvo_queue.h"
#include "objs/app/tuvo_scenelist.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_view.h"
#include "objs/debug/tuvo_dbgdraw.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lib/tuvo_settings.h"
#include "objs/lvm/tuvo_ldb.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/material/tuvo_shader.h"
#include "objs/math/tuvo_random.h"
#include "objs/navigation/tuvo_navigation.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_presence.h"
#include "objs/particle/tuvo_particlesystem.h"
#include "objs/physics/tuvo_world.h"
#include "objs/scene/tuvo_objectgrid.h"

#include <algorithm>
#include <filesystem>
#include <utility>

_App *app;

static std::string program_path;

const char *AppGetPath() { return program_path.c_str(); }

void AppNew() {
    AppFree();
    app = new _App;
    app->handler.type = AssetTag(".app");
    app_run = {};
    app_clear_input();
}

void AppFree() {
    if (!app) return;
    LvmInvalidate(app);
    delete app;
    app = nullptr;
}

void AppGoOn() {
    if (!app) return;
    if (app->stop_pending) {
        app->stop_pending = false;
        AppReset(true);
    } else if (app_run.state == kPause) {
        AppPlay();
    }
}

void AppInit(const char *path, std::span<const ScriptModule *const> modules) {
    if (path) program_path = utils_normalize_path(path, false);
    RandomSeed(utils_milliseconds());
    LogInit();
    LogPrint("TUVO_VENDOR: wexla.example\n");
    LogPrint("TUVO_RENDERER: TUVO\n");
    LogPrint("TUVO_RELEASE: %.1f.%d\n\n", kRelease, kBuild);
    AppNew();
    GfxInit();
    ShaderInit();
    app->profile = int32_t(gfx->es_code);
    app->extensions = int32_t(GfxGetExtensionMask());
    SfxInit();
    app->soundconfig = sfx->soundconfig;
    LibInit();
    LvmInit(modules);
}

void AppExit() {
    app->stop_pending = false;
    AppReset(false);
    DbgFree();
    ProfilerStop();
    AnmFree();
    SfxExit();
    LibExit();
    ShaderExit();
    GfxExit();
    LvmInvalidate(app); // for the scripts' finalisers: what it does needs the layers that are gone
    LvmExit();
    LogFree();
    AppFree();
}

static bool app_open(const char *package_path, const char *password, int32_t key_size) {
    utils_copy_text(lib->password, kPasswordSize - 1, password ? password : "");
    lib->password[kPasswordSize - 1] = char(key_size);
    if (LibOpen(package_path, 0) == kLibOpened) return true;
    std::error_code error;
    std::string folder = std::filesystem::current_path(error);
    LogPrint("Can't open the project \"%s\" in \"%s\": %s\n", package_path, folder.c_str(),
             lib->fault.c_str());
    return false;
}

static constexpr char kSetStartupScene[] =
    "Set App.startup_scene in the project's \".conf\" to the uid of a scene.";

static void app_load_startup_scene() {
    std::string uid = std::to_string(app->startup_scene);
    if (AppLoadScene(uid.c_str(), false) || !app->startup_scene) return;
    const Asset *asset = LibFindAsset(uid.c_str(), AssetType::kScene);
    if (!asset) {
        LogPrint("The startup scene %s isn't there. %s\n", uid.c_str(), kSetStartupScene);
    } else if (!asset->object) {
        LogPrint("The startup scene doesn't load. Mend its file \"%s\".\n", AssetFileName(*asset).c_str());
    }
}

// What plays already begins anew.
static void restart() {
    RefHold hold;
    app_run.stats.app_time = 0;
    app_run.stats.frame = 0;
    AnmRewind();
    AppRewindFilms();
    ListWalk scenes(&app->scenes);
    while (Scene *scene = scenes.next()) {
        for (const Object *object : scene->objects) {
            if (auto *system = ObjectGetData<ParticleSystem>(object)) ParticleSystemRewind(system);
        }
        SceneBegin(scene);
    }
}

int32_t AppStart(const char *package_path, const char *password, int32_t key_size) {
    ProfilerZone zone("AppStart");
    if (package_path) {
        if (!app_open(package_path, password, key_size)) return app->orientation;
        if (!app->startup_scene) {
            LogPrint("\"%s\" doesn't play without a startup scene. %s\n", package_path, kSetStartupScene);
            return app->orientation;
        }
    }
    lib->flags |= kLibReadOnly;
    restart();
    app->is_unwanted = false;
    app_load_startup_scene();
    app_raise(kOnStart);
    AppAutoPlay();
    bool is_unwanted = app->is_unwanted;
    AppPlay();
    if (is_unwanted) AppStop();
    app_run.stats = {};
    app_clear_input();
    if (app_world) WorldSync(app_world);
    return app->orientation;
}

Object *AppGetListener() { return app ? +app->listener.object : nullptr; }

bool AppHasProject() { return lib && !lib->root.empty(); }

void app_raise(int event, const Prelude &prelude) {
    EventRaise(&app->handler, event, prelude, [] {});
}

static void no_media() {}

static bool app_change_state(RunState state, int event, void (*change_media)() = no_media) {
    if (app_run.state == state) return false;
    app_run.state = state;
    change_media();
    app_raise(event);
    return true;
}

bool AppPlay() {
    ProfilerZone zone("AppPlay");
    app->is_unwanted = false;
    return app_change_state(kPlay, app_run.state == kPause ? kOnResume : kOnPlay, AppResumeMedia);
}

bool AppPause() {
    ProfilerZone zone("AppPause");
    return app_change_state(kPause, kOnPause, AppPauseMedia);
}

bool AppStop() {
    ProfilerZone zone("AppStop");
    app->is_unwanted = true;
    if (!app_change_state(kStop, kOnStop)) return false;
    LvmThread *held = ldb.lvmthread;
    app->stop_pending = held && held->handler == &app->handler && ldb.event == kOnStop;
    if (app->stop_pending) app_run.state = kPause;
    return !app->stop_pending;
}

void AppStep() {
    if (app_run.state == kPlay || app_run.state == kPause) app_run.state = kStep;
}

void AppReset(bool reload) {
    ProfilerZone zone("AppReset");
    if (app->stop_pending) {
        app->stop_pending = false;
        return;
    }
    AppStop();
    app->stop_pending = false; // the script that it waits for goes too
    app_run.state = kStop;
    AppUnloadAll();
    AppRemovePhysics();
    HandlerClear(&app->handler);
    LdbStop();
    app_run.stats = {};
    app_clear_input();
    LibRemoveExternalFile(reload ? -2 : -1); // a reload keeps native extensions loaded
    ProfilerClear();
    if (PackageIsOpen(lib->package)) {
        lib->flags |= kLibReadOnly;
    } else {
        lib->flags &= ~kLibReadOnly;
    }
    if (reload) LibLoad(".conf");
}

// Seconds since the latest tick. In the first frames of a level much is loaded that it shows: nobody sees
// that time, so hardly any passes.
static float get_passed(uint32_t now) {
    static constexpr uint32_t kLongestFirstFrame = 50;
    uint32_t passed = now - app_run.stats.last_sync;
    if (AppAwaitsPicture(app_run.latest_arrival)) passed = std::min(passed, kLongestFirstFrame);
    return float(passed) * 0.001f;
}

static void app_measure(AppStats *stats, float step_delta) {
    static float seconds, frames; // since fps was last refreshed
    uint32_t now = utils_milliseconds();
    if (stats->last_sync) {
        stats->delta_time = get_passed(now) * stats->time_scale;
        if (app_run.state == kStep) stats->delta_time = step_delta;
        if (AppIsRunning()) stats->app_time += stats->delta_time;
        seconds += stats->delta_time;
        if (seconds >= 1) {
            stats->fps = frames / seconds;
            stats->frame_time = seconds / stats->fps;
            seconds -= 1;
            frames = 0;
        }
    }
    ++frames;
    ++stats->frame;
    stats->last_sync = now;
}

static void update_grids() {
    for (const Scene *scene : app->scenes) {
        if (!(scene->flags & kSceneActive)) continue;
        for (const ObjectGroup *group : scene->objectgroups) {
            if (group->grid) ObjectGridUpdate(group->grid);
        }
    }
}

void AppTick(float step_delta) {
    ProfilerZone zone("AppTick");
    app_measure(&app_run.stats, step_delta);
    update_grids();
    AppWorkOnQueue();
    LibTrimBuffers();
    LvmCollectGarbage();
    StreamClean(&log_stream, false);
}

static void update_scene(Scene *scene) {
    if (!(scene->flags & kSceneActive)) return;
    SceneUpdate(scene);
    SceneUpdateBounds(scene);
    if (scene->navigation) NavigationUpdate(scene->navigation);
}

// Regions say in each update which scenes they want gone, and which of them an actor needs.
static void update_scenes() {
    for (Scene *scene : app->scenes) {
        scene->flags &= ~kSceneKeep;
        if (scene->asset) scene->asset->flags &= ~kAssetUnloadCandidate;
    }
    ListWalk updates(&app->scenes);
    while (Scene *scene = updates.next()) update_scene(scene);
    ListWalk unloads(&app->scenes);
    while (Scene *scene = unloads.next()) {
        bool is_unwanted = scene->asset && scene->asset->flags & kAssetUnloadCandidate;
        if (is_unwanted && !(scene->flags & kSceneKeep)) AppUnloadAssetAsync(scene->asset);
    }
}

void AppUpdate(Scene *scene) {
    ProfilerZone zone("AppUpdate");
    RefHold hold;
    SfxUpdateEffects();
    if (scene) {
        update_scene(scene);
    } else {
        update_scenes();
    }
    bool is_running = AppIsRunning();
    if (app_run.state == kStep) app_run.state = kPause;
    if (is_running) {
        AppUpdateFilms();
        AnmUpdate(&app->scenes, false);
    }
    if (app_run.state == kPlay) {
        ProfilerFrameBegin();
        if (app_world) WorldUpdate(app_world);
        AppMediaUpdate();
        ProfilerFrameEnd();
    }
    app_raise(kOnUpdate);
}

void AppDraw() {
    ProfilerZone zone("AppDraw");
    RefHold hold;
    app_raise(kOnDraw);
    if (gfx) GfxBindFramebuffers({}); // scripts that have copied pictures leave their target bound
    ListWalk walk(&app->scenes);
    while (Scene *scene = walk.next()) {
        if (scene->flags & kSceneVisible) SceneDraw(scene);
    }
    ViewEnd();
    app_event.scene = nullptr;
    app_event.renderlayer = nullptr;
    app_raise(kOnDisplay);
}

World *AppAddPhysics() {
    if (app_world) return app_world;
    ProfilerZone zone("AppAddPhysics");
    World *world = WorldNew();
    for (const Scene *scene : app->scenes) {
        for (const Object *object : scene->objects) ObjectJoinWorld(*object);
    }
    WorldOptimize(world);
    return world;
}

void AppRemovePhysics() {
    ProfilerZone zone("AppRemovePhysics");
    WorldFree();
}

bool AppUpdateSoundConfig() {
    if (app->soundconfig == sfx->soundconfig) return false;
    ProfilerZone zone("AppUpdateSoundConfig");
    SfxInit(app->soundconfig);
    return true;
}

void AppWriteLua(LuaText *text) {
    if (!app) return;
    ScriptSave(text, "App", app);
    LuaTextLocal(text, "cfg", "App.soundconfig");
    ScriptSave(text, "cfg", &app->soundconfig);
    LuaTextPrint(text, "App:UpdateSoundConfig()\n");
    HandlerWriteLuaOf(app->handler, "App", text);
    SfxWriteLua(text);
    if (!app_world) return;
    LuaTextLocal(text, "wrl", "App:AddPhysics()");
    ScriptSave(text, "wrl", app_world);
}
