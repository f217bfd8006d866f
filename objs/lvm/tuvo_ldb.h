// The script debugger. It holds one script thread at a line: at a breakpoint, on request, after a step or
// after an error. The thread waits as a suspended coroutine, so frames go on, but no event is raised
// meanwhile and the collector rests. Threads that the engine runs for itself are never held.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/lvm/tuvo_thread.h"

enum class LdbStep { kNone, kOver, kInto };

// A thread that was held and runs again.
struct LdbResumed {
    RefOf<LvmThread> thread;
    int line = -1; // where it was held: it isn't again until another line has run
    LdbStep step = LdbStep::kNone;
    int depth = 0; // of calls there
};

struct _Ldb {
    bool started = false;
    bool run = false;           // false while a thread is held or asked to stop
    RefOf<LvmThread> lvmthread; // the one held
    int32_t currentline = -1;   // where
    int32_t event = -1;         // in which event
    Stream callstack, userdata; // what it sees there, as text
    uint32_t revision = 0;      // raised by every such text and whenever scripts run on

    bool break_request = false; // hold whatever runs its next line
    LdbResumed resumed;

    void (*on_break)(lua_State *L, _Ldb *debugger) = nullptr; // native extensions set these two
    void (*on_snapshot)() = nullptr;
};

extern _Ldb ldb;

void LdbStart();
void LdbStop(); // everything runs on
void LdbRun();
void LdbBreak();
void LdbStepOver();
void LdbStepInto();

// The code of the asset is about to change: a thread held in it gives up what it was doing.
void ldb_release_script(const Asset *asset);

void AppGoOn(); // no script is held any more

void ldb_line(LvmThread *thread, int line); // the hook, before the line runs
// After an error, as long as the calls that led to it stand, from a level of the thread's stack on.
void ldb_break_on_error(LvmThread *thread, int level);
