// The handler leaves by throwing, so its signal stays unblocked, and it runs on a stack of its own, so that
// native code which used up the normal one is caught too. The error value is ready beforehand: making one may
// run the collector, and with it scripts.
#include "objs/bind/tuvo_fault.h"

#include <csignal>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <pthread.h>

lua_State *fault_state;
int fault_signal;

static constexpr char kMessage[] = "C/C++ function exception.";
static constexpr int kSignals[] = {SIGILL, SIGFPE, SIGSEGV};
static struct sigaction previous[std::size(kSignals)];
static pthread_t script_thread;
static int message; // reference to the error value

static int raising; // the signal whose error is on its way out of the handler
struct Raising {
    explicit Raising(int signal) { raising = signal; }
    ~Raising() { raising = 0; }
};

static void restore(int signal) {
    for (size_t i = 0; i < std::size(kSignals); ++i) {
        if (kSignals[i] == signal) sigaction(signal, &previous[i], nullptr);
    }
}

static void on_fault(int signal, siginfo_t *info, void *) {
    bool was_sent = info->si_code <= 0; // by another process, to end this one
    if (!fault_state || raising || was_sent || !pthread_equal(pthread_self(), script_thread)) {
        restore(signal);
        if (was_sent) raise(signal);
        return; // to the instruction that faults again
    }
    Raising guard(signal);
    fault_signal = signal;
    lua_settop(fault_state, 0);
    lua_rawgeti(fault_state, LUA_REGISTRYINDEX, message);
    lua_error(fault_state);
}

static int on_panic(lua_State *L) {
    fprintf(stderr, "PANIC: unprotected error in call to Lua API (%s)\n", lua_tostring(L, -1));
    if (raising) {
        restore(raising);
        raise(raising);
    }
    return 0;
}

// Unless something else has given the thread one.
static void use_signal_stack() {
    static char memory[65536];
    stack_t stack;
    if (sigaltstack(nullptr, &stack) != 0 || !(stack.ss_flags & SS_DISABLE)) return;
    stack = {.ss_sp = memory, .ss_flags = 0, .ss_size = sizeof memory};
    sigaltstack(&stack, nullptr);
}

void FaultInit(lua_State *L) {
    script_thread = pthread_self();
    lua_pushstring(L, kMessage);
    message = luaL_ref(L, LUA_REGISTRYINDEX);
    lua_atpanic(L, on_panic);

    use_signal_stack();
    struct sigaction action = {};
    action.sa_sigaction = on_fault;
    action.sa_flags = SA_SIGINFO | SA_NODEFER | SA_ONSTACK;
    for (size_t i = 0; i < std::size(kSignals); ++i) sigaction(kSignals[i], &action, &previous[i]);
}

void FaultExit() {
    for (int signal : kSignals) restore(signal);
    fault_state = nullptr;
    fault_signal = 0;
}

bool FaultIsOnTop(lua_State *L) {
    const char *text = lua_tostring(L, -1);
    return fault_signal && text && strstr(text, kMessage); // others may have put a position in front
}
