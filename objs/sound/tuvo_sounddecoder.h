// Ogg Vorbis as 16-bit samples. A decoder reads a Stream's bytes where they lie and has a place of its own in
// them; when they change or vanish it only runs out of sound.
#pragma once

#include "objs/base/tuvo_ref.h"
#include "objs/base/tuvo_stream.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

struct SoundDecoder {
    explicit SoundDecoder(Stream *stream);
    ~SoundDecoder();
    SoundDecoder(const SoundDecoder &) = delete;
    SoundDecoder &operator=(const SoundDecoder &) = delete;

    RefOf<Stream> stream;
    uint32_t cursor = 0;
    OggVorbis_File file = {};
    int channels = 0; // 0 for what is no such sound
    int rate = 0;     // samples of each channel a second
};

// As many bytes as there are, in whole samples of all channels; what is damaged is left out.
uint32_t SoundDecoderRead(SoundDecoder *decoder, void *samples, uint32_t size);

// Places are counted in samples of one channel.
uint64_t SoundDecoderCount(SoundDecoder *decoder); // what the file claims to hold
uint64_t SoundDecoderTell(SoundDecoder *decoder);
void SoundDecoderSeek(SoundDecoder *decoder, uint64_t place);
