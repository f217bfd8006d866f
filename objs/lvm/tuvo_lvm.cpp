#include "objs/lvm/tuvo_lvm.h"

#include "objs/app/tuvo_dbg.h"
#include "objs/app/tuvo_log.h"
#include "objs/app/tuvo_utils.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_chunk.h"
#include "objs/lvm/tuvo_fault.h"
#include "objs/lvm/tuvo_lualib.h"
#include "objs/lvm/tuvo_ref.h"
#include "objs/lvm/tuvo_thread.h"

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <utility>

_Lvm *lvm;

EventChunk lvm_event_chunks[kEventCount] = {
    {"OnStart()"},
    {"OnStop()"},
    {"OnLoad()"},
    {"OnUnload()"},
    {"OnCreate()"},
    {"OnDestroy()"},
    {"OnDraw()"},
    {"OnDisplay()"},
    {"OnUpdate()"},
    {"OnBegin()"},
    {"OnEnd()"},
    {"OnPlay()"},
    {"OnPause()"},
    {"OnResume()"},
    {"OnActuator()"},
    {"OnEnter()"},
    {"OnState()"},
    {"OnLeave()"},
    {"OnOverlay()"},
    {"OnOverlap()"},
    {"OnCollide()"},
    {"OnContact()"},
    {"OnHit()"},
    {"OnProximity()"},
    {"OnAdd()"},
    {"OnRemove()"},
    {"OnTrigger()"},
    {"OnTouchesBegan()"},
    {"OnTouchesMoved()"},
    {"OnTouchesEnded()"},
    {"OnAccelerometer()"},
    {"OnGyroscope()"},
    {"OnGamepad()"},
    {"OnGamepadAxis()"},
    {"OnGamepadButtons()"},
    {"OnKeyboard()"},
    {"-- IGNORE_NOT_RESPONDING"}, // no event: scripts that hold this text are exempt from the watchdog
};

EventChunk lvm_prelude_chunks[kPreludeCount] = {
    {"this=App;"},
    {"this=event.scene;"},
    {"this=event.renderlayer;"},
    {"this=event.object;"},
    {"this=event.sensor;"},
    {"this=event.material;"},
    {"this=event.video;"},
    {"this=event.particleemitter;"},
    {"this=event.action;"},
    {"this=event.channel;"},
    {"this=event.actioncontroller;"},
    {"this=event.actionclip;"},
    {"this=event.sequence;"},
    {"this=event.strip;"},
    {"this=event.accelerometer;"},
    {"this=event.gyroscope;"},
};

// ---- Reports

static lua_State *state_of(LvmThread *thread) { return thread ? thread->state : lvm->state; }

static void write_report(const std::string &line) {
    LogPrint("%s", line.c_str());
    StreamAppend(&lvm->output, line);
    ++lvm->revision;
    if (lvm->error_callback) lvm->error_callback();
}

static std::string report_start(lua_State *L, const char *name, int line) {
    return lvm_state_text(L) + " >> [string \"" + (name ? name : "main") + "\"]:" + std::to_string(line) +
           ' ';
}

// Messages begin with a chunk's name and a line, with a line alone, or with neither.
static const char *split_message(const char *message, int *line) {
    *line = atoi(message);
    const char *text = strchr(message, ':');
    if (!text) return message;
    if (int number = atoi(++text)) *line = number;
    return text + strcspn(text, "$&-@_ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz");
}

// Reports the error value on top of the stack.
static int lvm_report_error(LvmThread *thread, const char *name) {
    lua_State *L = state_of(thread);
    const char *message = lua_tostring(L, -1);
    int line;
    const char *text = split_message(message ? message : "(error object is not a string)", &line);
    write_report(report_start(L, name, line) + text + '\n');
    lua_pop(L, 1);
    return line;
}

static int lvm_report_native_fault(LvmThread *thread, const char *name) {
    const char *signal = fault_signal == SIGILL   ? "(SIGILL)"
                         : fault_signal == SIGFPE ? "(SIGFPE)"
                                                  : "(SIGSEGV)";
    fault_signal = 0;
    write_report(report_start(state_of(thread), name, 1) + "C/C++ function exception. " + signal + '\n');
    return 1;
}

// ---- Running

bool LvmCompile(const char *text, const char *name, bool strip, Stream *stream) {
    if (ChunkLoad(lvm->state, text, name) != 0) {
        lvm_report_error(nullptr, name);
        return false;
    }
    std::string chunk;
    ChunkDump(lvm->state, strip, &chunk);
    lua_pop(lvm->state, 1);
    StreamClear(stream);
    return StreamAppend(stream, chunk);
}

// A run inside another one gives way to it again, however it ends.
struct RunScope {
    explicit RunScope(LvmThread *thread)
        : outer(std::exchange(lvm->running_thread, thread)), outer_signal(std::exchange(fault_signal, 0)),
          state(state_of(thread)) {}
    ~RunScope() {
        lvm->running_thread = outer;
        fault_signal = outer_signal;
    }

    RefHold hold; // the script may free its own thread
    LvmThread *outer;
    int outer_signal;
    FaultScope state;
};

int LvmCall(LvmThread *thread, const char *name) {
    RunScope scope(thread);
    lua_State *L = state_of(thread);
    int top = lua_gettop(L) - 1;
    int result = kLvmCompleted;
    if (!dbg) {
        lua_call(L, 0, LUA_MULTRET);
    } else if (lua_pcall(L, 0, LUA_MULTRET, 0) != 0 && !FaultIsOnTop(L)) {
        result = lvm_report_error(thread, name);
    }
    if (fault_signal) result = lvm_report_native_fault(thread, name);
    if (lua_status(L) != LUA_YIELD) lua_settop(L, top);
    return result;
}

int LvmRun(LvmThread *thread, std::string_view chunk, const char *name) {
    if (ChunkLoad(state_of(thread), chunk, name) != 0) return lvm_report_error(thread, name);
    return LvmCall(thread, name);
}

// ---- The state

// Without the texts' debug information, no line of theirs shows in messages and traces.
static void load_event_chunk(EventChunk *chunk) {
    LvmCompile(chunk->text, "main", true, &lvm->compile_stream);
    ChunkLoad(lvm->state, StreamView(lvm->compile_stream), "main");
    chunk->function = luaL_ref(lvm->state, LUA_REGISTRYINDEX);
}

static void lvm_register_modules(lua_State *L, std::span<const ScriptModule *const> modules) {
    LuaLibOpen(L);
    ScriptOpenModules(L, modules);
    for (EventChunk &chunk : lvm_event_chunks) load_event_chunk(&chunk);
    for (EventChunk &chunk : lvm_prelude_chunks) load_event_chunk(&chunk);
}

static void list_modules(lua_State *L) {
    LogPrint("LUA_MODULES:");
    lua_pushnil(L);
    while (lua_next(L, LUA_GLOBALSINDEX)) {
        if (lua_istable(L, -1)) LogPrint(" %s", lua_tostring(L, -2));
        lua_pop(L, 1);
    }
    LogPrint("\n\n");
}

void LvmInit(std::span<const ScriptModule *const> modules) {
    LvmExit();
    lvm = new _Lvm;
    LogPrint("LUA_VENDOR: Lua.org\n");
    LogPrint("LUA_RELEASE: %s (%s)\n", "Lua 5.1.5", "TUVO");
    lvm->compile_stream.growth = kStreamSmallSteps;
    lvm->output.growth = kStreamLargeSteps;
    utils_copy_text(lvm->output.name, "Lvm.output");
    lvm->state = luaL_newstate();
    FaultInit(lvm->state);
    lvm_register_modules(lvm->state, modules);
    list_modules(lvm->state);
}

void LvmExit() {
    if (!lvm) return;
    lua_close(lvm->state);
    FaultExit();
    StreamFree(&lvm->compile_stream);
    StreamFree(&lvm->output);
    LvmInvalidate(lvm);
    delete lvm;
    lvm = nullptr;
}

void LvmCollectGarbage() {
    uint32_t now = utils_milliseconds();
    if (now - lvm->last_gc_time < 5000) return;
    lua_gc(lvm->state, LUA_GCCOLLECT, 0);
    lvm->last_gc_time = now;
}
