/*
 * Makes OpenAL filters and keeps their gains beside them. Setting gains stores them, raises the
 * revision and sends on those that the filter's type has.
 */
#include "objs/sound/tuvo_audiofilter.h"

#include "objs/bind/tuvo_bind.h"
#include "objs/sound/tuvo_openal.h"

// What OpenAL calls the gains of each type; 0 for what the type lacks.
struct FilterNames {
    ALenum type, gain, gain_lf, gain_hf;
};
// Indexed by FilterType, so the rows must stay in the order of its values.
static constexpr FilterNames kNames[] = {
    {AL_FILTER_LOWPASS, AL_LOWPASS_GAIN, 0, AL_LOWPASS_GAINHF},
    {AL_FILTER_HIGHPASS, AL_HIGHPASS_GAIN, AL_HIGHPASS_GAINLF, 0},
    {AL_FILTER_BANDPASS, AL_BANDPASS_GAIN, AL_BANDPASS_GAINLF, AL_BANDPASS_GAINHF},
};

AudioFilter *AudioFilterNew(const char *name, int type) {
    AudioFilter *filter = new AudioFilter;
    filter->asset = LibBindAsset(name, filter);
    // Anything unknown becomes kLowPass, which keeps every later index into kNames in range.
    filter->type = type == kHighPass || type == kBandPass ? type : kLowPass;
    filter->revision = UtilsNewUid();
    ProfilerCall("SfxGenFilters", alGenFilters, 1, &filter->filter_id);
    ProfilerCall("SfxFilteri", alFilteri, filter->filter_id, AL_FILTER_TYPE, kNames[filter->type].type);
    return filter;
}

AudioFilter *AudioFilterFree(AudioFilter *filter) {
    if (!AssetRelease(filter)) return filter;
    ProfilerCall("SfxDeleteFilters", alDeleteFilters, 1, &filter->filter_id);
    RefRetire(filter);
    return nullptr;
}

// Also stores gains that the type lacks, so they are kept though OpenAL isn't told of them. The
// revision rises even when nothing differs; callers who want to spare users a new attachment
// compare first, as audio presets do.
void AudioFilterSetGains(AudioFilter *filter, const FilterGains &gains) {
    const FilterNames &names = kNames[filter->type];
    filter->gains = gains;
    ++filter->revision;
    auto send = [filter](ALenum name, float gain) {
        if (name) ProfilerCall("SfxFilterf", alFilterf, filter->filter_id, name, gain);
    };
    send(names.gain, gains.gain);
    send(names.gain_lf, gains.gain_lf);
    send(names.gain_hf, gains.gain_hf);
}

void AudioFilterWriteLua(const AudioFilter *filter, LuaText *text) {
    LuaTextLocal(text, "afl", "AudioFilter.New(%q,%d)", filter->asset->name, filter->type);
    ScriptSave(text, "afl", filter);
}
