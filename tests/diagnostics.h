// An empty state for debug drawing. While it is in force, errors of scripts are reported and don't end the
// process:
//     dbg_state = &diagnostics;
#pragma once

#include "objs/debug/tuvo_dbgdraw.h"

inline DbgState diagnostics;
