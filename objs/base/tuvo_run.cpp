#include "objs/base/tuvo_run.h"

AppRun app_run;
