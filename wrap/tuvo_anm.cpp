#include "objs/animation/tuvo_anm.h"
#include "objs/app/tuvo_app.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_world.h"

static const ScriptMember kAnm[] = {
    number("revision", &_Anm::revision),
    count("animation_count", &_Anm::animations),
    method("GetObjectAnimation", AnmGetObjectAnimation),
    method("GetSceneAnimation", AnmGetSceneAnimation),
    method("GetAnimationIndex", AnmGetAnimationIndex),
    method("GetAnimationAt", AnmGetAnimationAt),
    method("ClearQueue", AnmClearQueue),
    method("ProcessQueue", AnmProcessQueue),
    method("Update",
           [](bool selected_only, bool with_physics, bool with_media) {
               if (app) AnmUpdate(&app->scenes, selected_only);
               if (with_physics && app_world && !AppIsRunning()) WorldUpdate(app_world);
               if (with_media && app && !AppIsRunning()) AppMediaUpdate();
           }),
};

static const ScriptClass kClasses[] = {script_class<_Anm>("_Anm", kAnm, kSingleton)};

static const ScriptVariable kVariables[] = {
    {"Anm", &script_type<_Anm>, []() -> const void * { return &anm; }}};

extern const ScriptModule kAnmModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
