// The script host: one Lua state for the whole run, in which every script thread lives.
#pragma once

#include "objs/base/tuvo_list.h"
#include "objs/base/tuvo_stream.h"

#include <lua.hpp>
#include <memory>
#include <set>
#include <span>
#include <string_view>

struct LvmThread;
struct ScriptModule;

// What the log tells of an error beside its message. The first run that it ends notes this, and it goes along
// with the error through all others.
struct LvmFailure {
    std::string message; // by which the error is known again
    std::string event;   // a line with the script and its event, if that is where it happened
    std::string calls;   // a line with those that led there, if there are several
    std::string chunk;   // in which the error's own line stands
};

struct _Lvm {
    lua_State *state = nullptr;
    Stream compile_stream; // receives dumped chunks
    Stream output;         // "Lvm.output": every error report
    uint32_t revision = 0; // raised by every error report
    List<LvmThread, uint32_t> lvmthreads;
    LvmThread *running_thread = nullptr; // whose chunk LvmRun executes
    const char *running_name = nullptr;  // that its errors are reported under; null for the thread's own
    void (*error_callback)() = nullptr;  // called after every report; native extensions set it
    std::unique_ptr<LvmFailure> failure; // the latest in the present run, or in one inside it
    int last_handler = LUA_NOREF;        // registry reference: of errors that nobody catches
    std::set<std::string> slips;         // that the log has told of
    // Variables that scripts have set where there are none. Some do so in every frame, on all materials.
    std::set<std::string, std::less<>> unset;
    uint32_t last_gc_time = 0; // when the latest collection began
    uint8_t gc_cycles = 0;     // that it still has to finish
};

extern _Lvm *lvm; // null before LvmInit and after LvmExit

void LvmInit(std::span<const ScriptModule *const> modules);
void LvmExit();
void LvmCollectGarbage(); // once a frame; works on a collection when one is due

// Compiles text into a binary chunk that replaces the stream's content. False after reporting an error; the
// log tells first which script has it.
bool LvmCompile(const char *text, const char *name, bool strip, Stream *stream, const char *script = nullptr);

inline constexpr int kLvmCompleted = -1;

// Runs Lua text or a binary chunk in a thread, or in the main state without one. Gives kLvmCompleted, or the
// line of the error that was reported, 0 when it isn't known. Reports use the name; without one they name the
// thread's script.
int LvmRun(LvmThread *thread, std::string_view chunk, const char *name);
// The same for a loaded function on top of the stack.
int LvmCall(LvmThread *thread, const char *name = nullptr);
// Calls a function of the engine's with the data, in the main state, for code whose errors nobody is told of.
// False after one.
bool LvmTry(lua_CFunction function, void *data);
// Goes on with a run that yielded, if there is one. Gives Lua's status, 0 when the run is over.
int LvmThreadResume(LvmThread *thread, const char *name = nullptr);

// Whether the script that runs belongs to a handler. Saved text runs in the main state or in a thread that
// hears of no events.
bool lvm_hears_events();

// What a thread runs for an event, by the event's number: loaded once for all threads.
struct EventChunk {
    const char *text;
    int function; // registry reference
};
extern EventChunk lvm_event_chunks[];
