#include "objs/base/tuvo_dbg.h"

DbgState *dbg_state;
