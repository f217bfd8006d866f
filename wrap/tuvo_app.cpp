#include "objs/app/tuvo_app.h"
#include "objs/app/tuvo_input.h"
#include "objs/app/tuvo_queue.h"
#include "objs/app/tuvo_scenelist.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_world.h"

static const ScriptMember kApp[] = {
    number("state", &app_run.state, kReadOnly),
    view("soundconfig", &_App::soundconfig, kReadOnly),
    view("stats", &app_run.stats, kReadOnly),
    count("scene_count", &_App::scenes),
    view("handler", &_App::handler, kReadOnly),
    view("event", &app_event, kReadOnly),
    number("platform_id", &_App::platform_id, kReadOnly),
    number("orientation", &_App::orientation).saved(),
    number("profile", &_App::profile).saved(),
    flags("extensions", &_App::extensions).saved(),
    uid("startup_scene", &_App::startup_scene).saved(),
    number("play_fullscreen", &_App::play_fullscreen).saved(),
    view("listener", &_App::listener, kReadOnly).saved(),
    text("platform", &_App::platform),
    reference("world", &app_world),

    method("Start", [] { return AppStart(nullptr, nullptr); }),
    method("Play", AppPlay),
    method("Pause", AppPause),
    method("Stop", AppStop),
    method("Step", AppStep),
    method("Reset", [] { AppReset(true); }),
    method("Update", AppUpdate),
    method("Sync", AppTick),
    method("LoadAssetAsync", [](Asset *asset) { AppLoadAssetAsync(asset); }),
    method("UnloadAssetAsync", [](Asset *asset) { AppUnloadAssetAsync(asset); }),
    method("ClearLoadAsync", [](int32_t tag) { AppClearRequests(uint32_t(tag), false); })
        .expects("MiscType const"),
    method("ClearUnloadAsync", [](int32_t tag) { AppClearRequests(uint32_t(tag), true); })
        .expects("MiscType const"),
    method("LoadScene", AppLoadScene),
    method("LoadSceneAdditive", AppLoadSceneAdditive),
    method("GetScene", AppGetScene),
    method("GetSceneAt", AppGetSceneAt),
    method("GetSceneIndex", AppGetSceneIndex),
    method("SetSceneIndex", AppSetSceneIndex),
    method("UnloadScene", AppUnloadScene),
    method("UnloadAll", AppUnloadAll),
    method("GetPath", AppGetPath),
    method("IsRunning", AppIsRunning),
    method(
        "GetTouche",
        [](uint8_t index) { return index < app_event.touche_count ? app_input.touches[index] : Touche(); }),
    method("IsGamepad", AppIsGamepad),
    method(
        "GetGamepad",
        [](uint8_t id) { return id < std::size(app_input.gamepads) ? app_input.gamepads[id] : Gamepad(); }),
    method("GetKey",
           [](int32_t code) {
               return code >= 0 && code < int32_t(std::size(app_input.keys)) ? app_input.keys[code]
                                                                             : Key{-1, false};
           }),
    method("AddPhysics", AppAddPhysics),
    method("RemovePhysics", AppRemovePhysics),
    method("UpdateSoundConfig", AppUpdateSoundConfig),
};

static const ScriptClass kClasses[] = {script_class<_App>("_App", kApp, kSingleton)};

static const ScriptVariable kVariables[] = {singleton<app>("App")};

extern const ScriptModule kAppModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
