#include "objs/app/tuvo_dbg.h"

_Dbg *dbg;
