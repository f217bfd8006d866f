// The application: the project's settings, the order in which the engine's layers start and stop, the run
// states and the frame.
#pragma once

#include "objs/app/tuvo_media.h"
#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_luatext.h"
#include "objs/base/tuvo_run.h"
#include "objs/lvm/tuvo_handler.h"
#include "objs/platform/tuvo_platform.h"
#include "objs/sound/tuvo_sfx.h"

#include <span>

struct AppRequest;
struct Object;
struct Scene;
struct ScriptModule;
struct World;

struct _App {
    int32_t profile = 0;    // the graphics level that scripts and shaders are told
    int32_t extensions = 0; // a bit for each graphics extension that the project asks for
    char platform[32] = "linux";
    int32_t platform_id = kPlatformId;
    Handler handler;              // of the App's own events and all input
    uint32_t startup_scene = 0;   // its uid; without one a project runs its ".conf" and ends
    int32_t orientation = 0;      // in degrees, for the project's settings only
    bool play_fullscreen = false; // for the project's settings only
    SfxConfig soundconfig;        // the audio layer takes it over in AppUpdateSoundConfig
    AppListener listener;
    List<Scene> scenes;               // see tuvo_scenelist.h
    bool is_unloading = false;        // all of them: nothing is loaded meanwhile
    List<AppRequest, uint32_t> queue; // see tuvo_queue.h
    bool is_unwanted = false;         // a script has stopped it before it played
    bool stop_pending = false;        // the debugger holds the App: it stops at the next reset
};

extern _App *app; // null before AppInit and after AppExit

void AppNew();
void AppFree();

// Needs a current OpenGL context. The modules are what scripts see.
void AppInit(const char *program_path, std::span<const ScriptModule *const> modules);
void AppExit();

// Opens a project and plays it; without a path it starts what is loaded again. A project that can't be opened
// is told on standard error and leaves the App stopped. The password and the key size are those that a
// package was made with. Gives the project's orientation.
int32_t AppStart(const char *package_path, const char *password, int32_t key_size = 0);

bool AppHasProject(); // whether one is open

const char *AppGetPath(); // the program's own, with '/'

// False when they had nothing to change.
bool AppPlay();
bool AppPause(); // ends the host's game, too; a time_scale of 0 holds it
bool AppStop();
void AppStep(); // one frame, then a pause

// Unloads everything and, with reload, runs the project's ".conf" again.
void AppReset(bool reload);

void AppTick(float step_delta);         // seconds that pass in kStep; otherwise the clock decides
void AppUpdate(Scene *scene = nullptr); // null for all
void AppDraw();

World *AppAddPhysics(); // with all that the scenes hold; the World that there is, if there is one
void AppRemovePhysics();

bool AppUpdateSoundConfig(); // false when the audio layer has this configuration already

void app_raise(int event, const Prelude &prelude = kThisApp); // on the App's Handler
