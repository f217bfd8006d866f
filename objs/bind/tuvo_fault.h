// Faults in native code called from scripts become script errors. A fault while no script runs, on another
// thread, or under no protected call ends the process as usual, with a core.
//
// The error unwinds the native code that faulted, so objects on its way are destroyed. It can't pass a
// function that promised not to throw: the process ends there.
#pragma once

#include <lua.hpp>

extern lua_State *fault_state; // the innermost running Lua state, null while no script runs
extern int fault_signal;       // of the latest fault that became an error; whoever reports it sets 0

void FaultInit(lua_State *L);
void FaultExit();

// Marks the state that runs, for the rest of the block.
struct FaultScope {
    explicit FaultScope(lua_State *L) : outer(fault_state) { fault_state = L; }
    ~FaultScope() { fault_state = outer; }
    FaultScope(const FaultScope &) = delete;
    FaultScope &operator=(const FaultScope &) = delete;

    lua_State *outer;
};

bool FaultIsOnTop(lua_State *L); // whether the error value on top of the stack stands for a fault
