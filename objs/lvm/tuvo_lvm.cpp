#include "objs/lvm/tuvo_lvm.h"

#include "objs/base/tuvo_dbg.h"
#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_ref.h"
#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/bind/tuvo_fault.h"
#include "objs/bind/tuvo_refuse.h"
#include "objs/lvm/tuvo_chunk.h"
#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_hook.h"
#include "objs/lvm/tuvo_ldb.h"
#include "objs/lvm/tuvo_lualib.h"
#include "objs/lvm/tuvo_luamemory.h"
#include "objs/lvm/tuvo_thread.h"

#include <algorithm>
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

// The event that failed doesn't reach the thread any more; outside of events, none does.
static void lvm_disable_failed_event(LvmThread *thread) {
    uint64_t failed = event_dispatches ? uint64_t(1) << (app_event.type & 63) : ~uint64_t(0);
    thread->error_mask |= thread->event_mask & failed;
    thread->event_mask &= ~failed;
}

// Whose script the function comes from: scripts hand some to each other. Its globals tell.
static const LvmThread *find_author(lua_State *L, lua_Debug *call) {
    lua_getinfo(L, "f", call);
    lua_getfenv(L, -1);
    const void *globals = lua_topointer(L, -1);
    lua_pop(L, 2);
    auto has_them = [&](const LvmThread *thread) {
        return thread && lua_topointer(thread->state, LUA_GLOBALSINDEX) == globals;
    };
    if (has_them(lvm->running_thread)) return lvm->running_thread;
    auto author = std::ranges::find_if(lvm->lvmthreads, has_them);
    return author == lvm->lvmthreads.end() ? lvm->running_thread : *author;
}

// The scripts of threads are all "main" for Lua, and files that scripts run have an '@' in front.
static std::string get_chunk_name(lua_State *L, lua_Debug *call) {
    const char *name = call->source;
    if (*name == '@') ++name;
    const LvmThread *author = strcmp(name, "main") == 0 ? find_author(L, call) : nullptr;
    std::string script = author ? lvmthread_get_name(author) : "";
    return script.empty() ? name : script; // which is no asset
}

static std::string get_place(lua_State *L) {
    lua_Debug call;
    if (!lua_getstack(L, script_caller_level(L), &call)) return " >> ";
    lua_getinfo(L, "Sl", &call);
    return " >> [string \"" + get_chunk_name(L, &call) + "\"]:" + std::to_string(call.currentline) + ' ';
}

void script_tell_slip(lua_State *L, const std::string &slip, const std::function<std::string()> &find_rest) {
    if (!lvm) return;
    std::string text = (L ? get_place(L) : "") + slip;
    if (!lvm->slips.insert(text).second) return;
    if (L) text = lvm_state_text(L) + text;
    if (find_rest) text += find_rest();
    LogPrint("%s\n", text.c_str());
}

static int report(lua_State *L, LvmThread *thread, const LvmFailure &failure, int line,
                  const std::string &message) {
    std::string text =
        lvm_state_text(L) + " >> [string \"" + failure.chunk + "\"]:" + std::to_string(line) + message + '\n';
    LogPrint("%s%s%s", failure.event.c_str(), failure.calls.c_str(), text.c_str());
    StreamAppend(&lvm->output, text);
    ++lvm->revision;
    if (thread) {
        thread->error_bits |= kThreadFailed;
        lvm_disable_failed_event(thread);
    }
    if (lvm->error_callback) lvm->error_callback();
    return line;
}

// Of an error whose calls nobody has seen.
static LvmFailure get_failure(LvmThread *thread, const char *name) {
    std::string chunk = name ? name : thread ? lvmthread_get_name(thread) : "";
    return {"", handler_describe_failure(thread), "", chunk.empty() ? "main" : chunk};
}

static bool is_known(const std::string &message) { return lvm->failure && lvm->failure->message == message; }

// Of the error value on top of the stack, which stays as it is.
static std::string get_message(lua_State *L) {
    lua_pushvalue(L, -1);
    const char *text = lua_tostring(L, -1);
    std::string message = text ? text : "(error object is not a string)";
    lua_pop(L, 1);
    return message;
}

// Reports the error value on top of the stack. Messages begin with a chunk's name and a line, with a line
// alone, or with neither.
static int lvm_report_error(lua_State *L, LvmThread *thread, const char *name) {
    std::string whole = get_message(L);
    lua_pop(L, 1);
    LvmFailure failure = is_known(whole) ? *lvm->failure : get_failure(thread, name);
    const char *message = whole.c_str();
    int line = atoi(message);
    if (const char *rest = strchr(message, ':')) {
        if (int number = atoi(++rest)) line = number;
        message = rest + strcspn(rest, "'$&-<@_ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz");
    }
    return report(L, thread, failure, std::max(line, 0), std::string(" ") + message);
}

static constexpr int kFaultLine = 1; // nobody knows the real one

static void lvm_report_native_fault(lua_State *L, LvmThread *thread, const char *name) {
    const char *signal = fault_signal == SIGILL   ? "(SIGILL)"
                         : fault_signal == SIGFPE ? "(SIGFPE)"
                                                  : "(SIGSEGV)";
    report(L, thread, get_failure(thread, name), kFaultLine,
           std::string(": C/C++ function exception. ") + signal);
}

static lua_State *state_of(LvmThread *thread) { return thread ? thread->state : lvm->state; }

bool LvmCompile(const char *text, const char *name, bool strip, Stream *stream, const char *script) {
    if (ChunkLoad(lvm->state, text, name) != 0) {
        if (script) LogPrint("The script \"%s.scr\" doesn't compile:\n", script);
        lvm_report_error(lvm->state, nullptr, name);
        return false;
    }
    std::string chunk;
    ChunkDump(lvm->state, strip, &chunk);
    lua_pop(lvm->state, 1);
    StreamClear(stream);
    return StreamAppend(stream, chunk);
}

// Everything that a run sets. A run inside another one gives way to it again, however it ends.
struct RunScope {
    RunScope(LvmThread *thread, const char *name)
        : L(state_of(thread)), state(L), outer(std::exchange(lvm->running_thread, thread)),
          outer_name(std::exchange(lvm->running_name, name)), outer_signal(std::exchange(fault_signal, 0)),
          outer_error(std::exchange(script_error, LUA_NOREF)), outer_failure(std::move(lvm->failure)) {
        if (thread && (dbg_state || thread->slice)) thread->watchdog_time = utils_milliseconds();
    }
    ~RunScope() {
        lvm->running_thread = outer;
        lvm->running_name = outer_name;
        fault_signal = outer_signal;
        script_error = outer_error;
        lvm->failure = std::move(outer_failure);
    }
    bool is_inner() const { return state.outer; }

    // The script may free its own thread or start it anew: what runs stays until the run is over.
    RefHold hold;
    lua_State *L;
    FaultScope state;
    LvmThread *outer;
    const char *outer_name;
    int outer_signal;
    int outer_error;
    std::unique_ptr<LvmFailure> outer_failure;
};

// Notes the lines that have called each other up to the error, and the chunk of the one that its message
// gives. That may be a caller's; a line without a chunk is the last one's.
static void note_calls(lua_State *L, LvmFailure *failure) {
    static constexpr int kMost = 10;
    std::string calls;
    bool is_found = false;
    int count = 0;
    lua_Debug call;
    for (int level = 0; count < kMost && lua_getstack(L, level, &call); ++level) {
        lua_getinfo(L, "Sl", &call);
        if (call.currentline <= 0) continue; // the engine's, or an event's
        std::string chunk = get_chunk_name(L, &call), line = ':' + std::to_string(call.currentline);
        bool is_given = !is_found && failure->message.starts_with(call.short_src + line + ':');
        if (is_given || !count) failure->chunk = chunk;
        is_found |= is_given;
        calls = chunk + line + (count++ ? " > " : "") + calls;
    }
    if (count > 1 && !fault_signal) failure->calls = "Calls: " + calls + '\n';
}

// Best while the calls that led to the error still stand. An error that a run inside this one has passed on
// was that one's.
static void note_failure(lua_State *L) {
    std::string message = get_message(L);
    if (is_known(message)) return;
    LvmFailure failure = get_failure(lvm->running_thread, lvm->running_name);
    failure.message = message;
    note_calls(L, &failure);
    lvm->failure = std::make_unique<LvmFailure>(failure);
}

static int on_error(lua_State *L) {
    if (hook_tries_to_yield) return 1;
    note_failure(L);
    LvmThread *thread = lvm->running_thread;
    if (dbg_state && thread && !fault_signal) ldb_break_on_error(thread, 1);
    return 1;
}

// Calls the function on top of the stack. Gives 0 unless it failed.
static int call_protected(lua_State *L) {
    int handler = lua_gettop(L);
    lua_pushcfunction(L, on_error);
    lua_insert(L, handler);
    return lua_pcall(L, 0, LUA_MULTRET, handler);
}

// An error goes to the script that made the engine run this one. When there is none it ends the process.
static int call_plain(RunScope *run) {
    bool is_event = !lvm->running_name; // a frame has thousands, so their handler of errors is there already
    if (is_event && !run->is_inner()) {
        int handler = lua_gettop(run->L);
        lua_rawgeti(run->L, LUA_REGISTRYINDEX, lvm->last_handler);
        lua_insert(run->L, handler);
        if (lua_pcall(run->L, 0, LUA_MULTRET, handler) != 0) lua_error(run->L);
        return kLvmCompleted;
    }
    if (call_protected(run->L) == 0) return kLvmCompleted;
    if (!run->is_inner()) lua_error(run->L);
    if (run->outer_error != LUA_NOREF) return 0; // an earlier one is on its way there
    run->outer_error = luaL_ref(run->L, LUA_REGISTRYINDEX);
    run->outer_failure = std::move(lvm->failure);
    return 0;
}

// What runs in slices goes on in LvmThreadResume, which tells of errors, so its first slice does so, too.
static bool tells_errors(const LvmThread *thread) { return dbg_state || (thread && thread->slice); }

int LvmCall(LvmThread *thread, const char *name) {
    RunScope run(thread, name);
    int top = lua_gettop(run.L) - 1;
    int result = kLvmCompleted;
    if (!tells_errors(thread)) {
        result = call_plain(&run);
    } else if (call_protected(run.L) != 0) {
        result = FaultIsOnTop(run.L) ? kFaultLine : lvm_report_error(run.L, thread, name);
    }
    if (fault_signal) lvm_report_native_fault(run.L, thread, name); // one that the script caught too
    if (lua_status(run.L) != LUA_YIELD) lua_settop(run.L, top);
    return result;
}

bool LvmTry(lua_CFunction function, void *data) {
    RunScope run(nullptr, nullptr);
    if (lua_cpcall(run.L, function, data) == 0) return true;
    lua_pop(run.L, 1);
    return false;
}

int LvmRun(LvmThread *thread, std::string_view chunk, const char *name) {
    lua_State *L = state_of(thread);
    if (ChunkLoad(L, chunk, name) != 0) return lvm_report_error(L, thread, name);
    return LvmCall(thread, name);
}

bool lvm_hears_events() { return lvm && lvm->running_thread && lvm->running_thread->handler; }

int LvmThreadResume(LvmThread *thread, const char *name) {
    if (lua_status(thread->state) != LUA_YIELD) return 0;
    RunScope run(thread, name);
    RefOf<LvmThread> after = thread; // it may free itself
    int status = lua_resume(run.L, 0);
    bool has_failed = status > LUA_YIELD;
    if (has_failed && !FaultIsOnTop(run.L)) {
        note_failure(run.L);
        ldb_break_on_error(thread, 0);
        lvm_report_error(run.L, thread, name);
    }
    if (fault_signal) lvm_report_native_fault(run.L, thread, name);
    if (status == 0) lua_settop(run.L, 0);
    if (has_failed && after && thread->state == run.L) LvmThreadAbandon(thread);
    return status;
}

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
}

static lua_CFunction end_process;

// An error that no script catches.
static int on_panic(lua_State *L) {
    note_failure(L); // unless that was done
    const auto &[message, event, calls, chunk] = *lvm->failure;
    if (lvm->revision) LogPrint("Mend the errors above first. This one may follow from them:\n");
    bool tells_place = !event.empty() || chunk == "main" || message.find(chunk) != message.npos;
    if (!tells_place) LogPrint("The file \"%s\" fails:\n", chunk.c_str());
    LogPrint("%s%s", event.c_str(), calls.c_str());
    return end_process(L);
}

// Lua itself catches some, such as those of text that doesn't load. A fault ends the process where it stands,
// so that the core shows it.
static int on_last_error(lua_State *L) {
    if (!FaultIsOnTop(L)) return on_error(L);
    on_panic(L);
    exit(EXIT_FAILURE);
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
    LogPrint("LUA_RELEASE: %s (TUVO)\n", LUA_RELEASE);
    lvm->compile_stream.growth = kStreamSmallSteps;
    lvm->output.growth = kStreamLargeSteps;
    utils_copy_text(lvm->output.name, "Lvm.output");
    lvm->state = lua_newstate(LuaMemoryResize, nullptr);
    FaultInit(lvm->state);
    end_process = lua_atpanic(lvm->state, on_panic);
    lua_pushcfunction(lvm->state, on_last_error);
    lvm->last_handler = luaL_ref(lvm->state, LUA_REGISTRYINDEX);
    lvm_register_modules(lvm->state, modules);
    list_modules(lvm->state);
}

void LvmExit() {
    if (!lvm) return;
    while (uint32_t count = lvm->lvmthreads.count) {
        LvmThreadFree(lvm->lvmthreads[count - 1]);
    }
    LdbStop();
    {
        FaultScope state(lvm->state); // finalisers may call native code that is no longer ready for it
        lua_close(lvm->state);
    }
    FaultExit();
    StreamFree(&lvm->compile_stream);
    StreamFree(&lvm->output);
    LvmInvalidate(lvm);
    delete lvm;
    lvm = nullptr;
}

static constexpr uint32_t kCollectionPause = 5000;  // milliseconds from the start of one to the next
static constexpr uint32_t kCollectionBudget = 1000; // microseconds of a frame
static constexpr int kCollectionStep = 16;          // some microseconds

// Lua collects while scripts allocate. This sees to it that what they dropped goes soon when they don't.
void LvmCollectGarbage() {
    if (ldb.lvmthread) return;
    if (!lvm->gc_cycles) {
        uint32_t now = utils_milliseconds();
        if (now - lvm->last_gc_time < kCollectionPause) return;
        lvm->last_gc_time = now;
        lvm->gc_cycles = 2; // Lua may be in the middle of one, past what was dropped since
    }
    uint32_t start = utils_microseconds();
    while (lvm->gc_cycles && utils_microseconds() - start < kCollectionBudget) {
        if (lua_gc(lvm->state, LUA_GCSTEP, kCollectionStep)) --lvm->gc_cycles;
    }
}
