#include "objs/base/tuvo_dbg.h"

_Dbg *dbg;
