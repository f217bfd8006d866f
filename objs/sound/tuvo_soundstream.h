// Plays a sound piece by piece, for what is too long to lie decoded in memory: a ring of small OpenAL buffers
// that a decoder of its own fills again and again.
#pragma once

#include "objs/sound/tuvo_sounddecoder.h"

#include <optional>
#include <vector>

struct SoundPiece {
    uint32_t buffer_id = 0; // OpenAL's
    uint64_t start = 0;     // where it lies in the sound, counted in samples of one channel
    uint32_t count = 0;     // of them
};

struct SoundStream {
    uint32_t source_id;
    uint16_t buffer_size; // bytes of a piece
    std::vector<SoundPiece> pieces;
    size_t first = 0, queued = 0; // the pieces that OpenAL has, in the order in which they play
    std::vector<int16_t> samples; // of the piece that is being filled
    std::optional<SoundDecoder> decoder;
    uint64_t loop_start = 0, end = UINT64_MAX; // of the sound, once the decoder has come there
    bool has_ended = false;                    // nothing is left to be filled in
};

SoundStream *SoundStreamNew(uint32_t source_id, uint8_t count, uint16_t size);
void SoundStreamFree(SoundStream *stream);

// The source must have stopped.
void SoundStreamClear(SoundStream *stream); // takes all pieces back
void SoundStreamSeek(SoundStream *stream, float time);

// Again what has been heard. At its end the sound goes on at loops_to, in seconds, if it does.
void SoundStreamFill(SoundStream *stream, std::optional<float> loops_to);
float SoundStreamGetTime(const SoundStream &stream);
