#include "objs/sound/tuvo_soundstream.h"

#include "objs/sound/tuvo_sfx.h"

#include <algorithm>

SoundStream *SoundStreamNew(uint32_t source_id, uint8_t count, uint16_t size) {
    SoundStream *stream = new SoundStream{.source_id = source_id, .buffer_size = size};
    stream->pieces.resize(count);
    stream->samples.resize(size / sizeof(int16_t));
    for (SoundPiece &piece : stream->pieces) SfxGenBuffers(1, &piece.buffer_id);
    return stream;
}

void SoundStreamFree(SoundStream *stream) {
    SoundStreamClear(stream);
    for (const SoundPiece &piece : stream->pieces) SfxDeleteBuffers(1, &piece.buffer_id);
    delete stream;
}

void SoundStreamClear(SoundStream *stream) {
    ProfilerCall("SfxSourcei", alSourcei, stream->source_id, AL_BUFFER, 0);
    stream->first = stream->queued = 0;
}

static uint64_t get_place(const SoundStream &stream, float time) {
    return uint64_t(std::max(double(time) * stream.decoder->rate, 0.0));
}

void SoundStreamSeek(SoundStream *stream, float time) {
    SoundStreamClear(stream);
    stream->has_ended = false;
    SoundDecoderSeek(&*stream->decoder, get_place(*stream, time));
}

// A loop goes on within the piece, so that its seam isn't heard.
static uint32_t read_piece(SoundStream *stream, std::optional<float> loops_to) {
    char *bytes = reinterpret_cast<char *>(stream->samples.data());
    uint32_t size = uint32_t(stream->samples.size() * sizeof(int16_t)), read = 0;
    for (bool is_seam = false;;) {
        uint32_t more = SoundDecoderRead(&*stream->decoder, bytes + read, size - read);
        read += more;
        if (read + stream->decoder->channels * sizeof(int16_t) > size) return read;
        if (!loops_to || (is_seam && !more)) return read;
        is_seam = true;
        stream->end = SoundDecoderTell(&*stream->decoder);
        SoundDecoderSeek(&*stream->decoder, get_place(*stream, *loops_to));
        stream->loop_start = SoundDecoderTell(&*stream->decoder);
    }
}

static bool fill(SoundStream *stream, SoundPiece *piece, std::optional<float> loops_to) {
    const SoundDecoder &decoder = *stream->decoder;
    piece->start = SoundDecoderTell(&*stream->decoder);
    uint32_t read = read_piece(stream, loops_to);
    if (!read) return false;
    piece->count = read / uint32_t(decoder.channels) / uint32_t(sizeof(int16_t));
    SfxBufferData(piece->buffer_id, {stream->samples.data(), read / sizeof(int16_t)}, decoder.channels,
                  decoder.rate);
    ProfilerCall("SfxSourceQueueBuffers", alSourceQueueBuffers, stream->source_id, 1, &piece->buffer_id);
    return true;
}

void SoundStreamFill(SoundStream *stream, std::optional<float> loops_to) {
    ALint heard = 0;
    ProfilerCall("SfxGetSourcei", alGetSourcei, stream->source_id, AL_BUFFERS_PROCESSED, &heard);
    for (; heard > 0 && stream->queued; --heard, --stream->queued) {
        uint32_t id;
        ProfilerCall("SfxSourceUnqueueBuffers", alSourceUnqueueBuffers, stream->source_id, 1, &id);
        stream->first = (stream->first + 1) % stream->pieces.size();
    }
    if (loops_to) stream->has_ended = false;
    while (!stream->has_ended && stream->queued < stream->pieces.size()) {
        size_t next = (stream->first + stream->queued) % stream->pieces.size();
        stream->has_ended = !fill(stream, &stream->pieces[next], loops_to);
        if (!stream->has_ended) ++stream->queued;
    }
}

float SoundStreamGetTime(const SoundStream &stream) {
    ALint state = 0, heard = 0; // of all pieces that OpenAL has; it forgets it once it runs out of them
    ProfilerCall("SfxGetSourcei", alGetSourcei, stream.source_id, AL_SOURCE_STATE, &state);
    ProfilerCall("SfxGetSourcei", alGetSourcei, stream.source_id, AL_SAMPLE_OFFSET, &heard);
    uint64_t offset = state == AL_STOPPED ? UINT64_MAX : uint64_t(heard);
    for (size_t i = 0; i < stream.queued; ++i) {
        const SoundPiece &piece = stream.pieces[(stream.first + i) % stream.pieces.size()];
        if (offset >= piece.count && i + 1 < stream.queued) {
            offset -= piece.count;
            continue;
        }
        uint64_t place = piece.start + std::min<uint64_t>(offset, piece.count);
        if (place >= stream.end && stream.end > stream.loop_start) {
            place = stream.loop_start + (place - stream.end) % (stream.end - stream.loop_start);
        }
        return float(double(place) / stream.decoder->rate);
    }
    return 0;
}
