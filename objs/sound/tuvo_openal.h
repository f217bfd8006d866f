// OpenAL and its extensions. Every call is a profiler zone:
//     ProfilerCall("SfxSourcef", alSourcef, source->source_id, AL_GAIN, 0.5f);
#pragma once

#include "objs/base/tuvo_profiler.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>
