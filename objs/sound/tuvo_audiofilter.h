// A filter that a sound source's signal passes, on its direct way or on the way to an effect slot. OpenAL
// copies what a filter says when it is attached, so whoever uses one attaches it again once its revision
// differs from the one that was attached.
#pragma once

#include "objs/base/tuvo_asset.h"

enum FilterType : int32_t { kLowPass, kHighPass, kBandPass };

// In the order in which audio presets store them.
struct FilterGains {
    float gain = 1;
    float gain_lf = 1; // unheard in a low-pass filter
    float gain_hf = 1; // likewise in a high-pass filter

    bool operator==(const FilterGains &) const = default;
};

struct AudioFilter {
    Asset *asset = nullptr;
    int32_t type = kLowPass;
    uint32_t filter_id = 0; // OpenAL's
    FilterGains gains;
    uint32_t revision = 0; // changes with the gains
};

AudioFilter *AudioFilterNew(const char *name, int type); // what is no type gives kLowPass
AudioFilter *AudioFilterFree(AudioFilter *filter);       // the filter itself while it is in use or loading
void AudioFilterSetGains(AudioFilter *filter, const FilterGains &gains);
void AudioFilterWriteLua(const AudioFilter *filter, LuaText *text);
