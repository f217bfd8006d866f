// The debug-drawing state. While it exists, scripts run in diagnostics mode: their errors are reported
// instead of ending the process, and a watchdog stops runaway threads.
#pragma once

struct DbgState;
extern DbgState *dbg_state; // null unless a tool creates one; the engine never does
