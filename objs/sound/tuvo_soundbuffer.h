// The sound asset: the bytes of an Ogg Vorbis file. They lie in a side file and come into memory when a
// source plays them. Sources that don't stream share one OpenAL buffer with all of the sound.
#pragma once

#include "objs/base/tuvo_asset.h"

#include <vector>

struct SoundDecoder;

struct SoundBufferInfo {
    int32_t channels = 0;
    int32_t rate = 0;     // samples of each channel a second
    float total_time = 0; // in seconds
};

struct Sample {
    int16_t left = 0, right = 0;
};

struct SoundBuffer {
    Asset *asset = nullptr;
    Stream stream = {.growth = kStreamSmallSteps}; // the file
    uint32_t stored = 0;   // the stream's count of changes, when a side file had the same bytes
    int64_t refused = -1;  // likewise when they were last found to be no sound
    uint32_t streamed = 0; // by so many sources, for which the bytes stay in memory
    SoundBufferInfo info;
    std::vector<Sample> waveform; // a coarse picture of the sound, for editors
    uint32_t buffer_id = 0;       // OpenAL's
};

SoundBuffer *SoundBufferNew(const char *name);     // a name, or null
SoundBuffer *SoundBufferFree(SoundBuffer *buffer); // the buffer itself while it is in use or loading
void SoundBufferWriteLua(SoundBuffer *buffer, LuaText *text);

void SoundBufferLoad(SoundBuffer *buffer);    // its bytes, when they aren't in memory
void SoundBufferRelease(SoundBuffer *buffer); // unless somebody needs them
// Takes the info from what reads its bytes. False, with a word in the log, for what can't be played.
bool SoundBufferAccept(SoundBuffer *buffer, SoundDecoder *decoder);
bool SoundBufferUpdate(SoundBuffer *buffer); // all of the sound in OpenAL; likewise

SoundBufferInfo SoundBufferBuildInfo(SoundBuffer *buffer);
void SoundBufferBuildWaveform(SoundBuffer *buffer, uint32_t count);
Sample SoundBufferGetSample(const SoundBuffer &buffer, float time);

// The info and the waveform as saved text has them.
void SoundBufferSetData(SoundBuffer *buffer, std::string_view bytes);
