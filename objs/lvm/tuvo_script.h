// The code asset that script threads run.
#pragma once

#include "objs/lib/tuvo_asset.h"
#include "objs/lvm/tuvo_variable.h"

struct Script {
    Asset *asset = nullptr;
    uint32_t revision = 0;   // raised by every build; threads that ran an older one start anew
    uint64_t event_mask = 0; // the events that it handles, by number
    Stream binary;           // the compiled chunk
    List<Variable> variables;
};
