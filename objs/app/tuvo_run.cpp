#include "objs/app/tuvo_run.h"

AppRun app_run;
