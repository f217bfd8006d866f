// The debug-drawing state. While it exists, scripts run in diagnostics mode: their errors are reported
// instead of ending the process, and a watchdog stops runaway threads.
#pragma once

struct _Dbg;
extern _Dbg *dbg; // null unless a tool creates one; the engine never does
