#include "objs/app/tuvo_app.h"
#include "objs/app/tuvo_context.h"
#include "objs/base/tuvo_dbg.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_lvm.h"

struct _Ctx {};

static Context get_context() { return {app, lib, gfx, sfx, dbg_state, lvm, kRelease, kBuild}; }

// A script may keep a Context for longer than its records live.
template <auto Field, auto &Current> static ScriptMember current(const char *name) {
    return property(
        name, +[](Context *context) { return context->*Field == Current ? Current : nullptr; });
}

static const ScriptMember kContext[] = {
    current<&Context::App, app>("App"),       current<&Context::Lib, lib>("Lib"),
    current<&Context::Gfx, gfx>("Gfx"),       current<&Context::Sfx, sfx>("Sfx"),
    current<&Context::Dbg, dbg_state>("Dbg"),
};

static const ScriptMember kCtx[] = {method("Get", get_context)};

static const ScriptClass kClasses[] = {
    script_class<_Ctx>("_Ctx", kCtx, kSingleton),
    script_class<Context>("Context", kContext),
};

static const ScriptVariable kVariables[] = {companion<_Ctx>("Ctx")};

extern const ScriptModule kCtxModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
