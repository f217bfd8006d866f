#include "objs/base/tuvo_event.h"

AppEvent app_event;
AppInput app_input;
Prelude app_prelude;
uint32_t event_dispatches;
