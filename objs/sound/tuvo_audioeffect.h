// An effect that sound can be sent through while it sits in a slot of the audio layer.
#pragma once

#include "objs/base/tuvo_asset.h"

struct AudioEffect {
    Asset *asset = nullptr;
};
