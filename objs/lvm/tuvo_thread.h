// A script thread: one running instance of a script. It has globals of its own, which fall back to the shared
// ones, and its own copies of the script's variables.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/lvm/tuvo_variable.h"

#include <lua.hpp>

struct Handler;
struct Script;

enum ThreadError : uint32_t {
    kThreadFailed = 1,  // an error was reported
    kThreadStopped = 2, // by the watchdog
};

struct LvmThread : Named {
    Handler *handler = nullptr; // null for threads that the engine runs for itself
    lua_State *state = nullptr;
    int registry_ref = LUA_NOREF; // keeps the Lua thread
    bool enabled = true;
    uint32_t error_bits = 0;
    AssetUse<Script> script;
    List<Variable> variables;
    uint64_t event_mask = 0;      // the events that reach it, by number
    uint64_t error_mask = 0;      // those that failed in it and don't any more
    uint32_t watchdog_time = 0;   // when its current run began, if a hook asks for that
    uint32_t script_revision = 0; // that it runs, 0 for none yet
    uint32_t slice = 0;           // milliseconds after which a run yields; 0 for none that does
    lua_State *at_work = nullptr; // the state in which it hears of an event
};

LvmThread *LvmThreadNew(Handler *handler, const char *text); // "name" or "name@uid"
void LvmThreadFree(LvmThread *thread);                       // and leaves its Handler

void LvmThreadSetScript(LvmThread *thread, Script *script); // null for none; it runs from the next event on
void LvmThreadRestart(LvmThread *thread);                   // a fresh Lua thread without globals
void LvmThreadAbandon(LvmThread *thread);                   // what it was doing is over, globals stay
void LvmThreadSyncVariables(LvmThread *thread);             // follows a rebuilt script, values stay
void LvmThreadUpdateVariables(LvmThread *thread);           // sets the globals

void LvmThreadWriteLua(LvmThread *thread, LuaText *text); // as "thr"

void lvmthread_take_events(LvmThread *thread);           // its script's, those that failed too
std::string lvmthread_get_name(const LvmThread *thread); // the script's, with its kind; empty without one
void lvmthread_set_global(LvmThread *thread, const char *name); // to the value on top of its stack
