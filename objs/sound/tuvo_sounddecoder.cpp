#include "objs/sound/tuvo_sounddecoder.h"

#include <algorithm>
#include <cstdio>

static size_t read_bytes(void *out, size_t size, size_t count, void *source) {
    SoundDecoder *decoder = static_cast<SoundDecoder *>(source);
    const Stream *stream = decoder->stream;
    std::string_view bytes = stream ? StreamView(*stream) : std::string_view();
    if (decoder->cursor >= bytes.size() || !size) return 0;
    size_t read = bytes.copy(static_cast<char *>(out), size * count, decoder->cursor);
    decoder->cursor += uint32_t(read);
    return read / size;
}

static int seek(void *source, ogg_int64_t offset, int whence) {
    SoundDecoder *decoder = static_cast<SoundDecoder *>(source);
    const Stream *stream = decoder->stream;
    int64_t size = stream ? stream->size : 0;
    int64_t start = whence == SEEK_END ? size : whence == SEEK_CUR ? decoder->cursor : 0;
    decoder->cursor = uint32_t(std::clamp<int64_t>(start + offset, 0, size));
    return 0;
}

static long tell(void *source) { return static_cast<SoundDecoder *>(source)->cursor; }

SoundDecoder::SoundDecoder(Stream *stream) : stream(stream) {
    if (ov_open_callbacks(this, &file, nullptr, 0, {read_bytes, seek, nullptr, tell}) != 0) return;
    const vorbis_info *info = ov_info(&file, -1);
    channels = info->channels;
    rate = int(info->rate);
}

SoundDecoder::~SoundDecoder() { ov_clear(&file); }

// Once libvorbis has refused to decode a damaged sound, it divides by zero when it is asked again.
static void close_refused(SoundDecoder *decoder, long result) {
    if (result == OV_EBADLINK) ov_clear(&decoder->file);
}

uint32_t SoundDecoderRead(SoundDecoder *decoder, void *samples, uint32_t size) {
    uint32_t step = uint32_t(decoder->channels) * sizeof(int16_t), read = 0;
    while (step && size - read >= step) {
        int link;
        long count = ov_read(&decoder->file, static_cast<char *>(samples) + read, int(size - read), 0,
                             sizeof(int16_t), 1, &link);
        if (count == OV_HOLE) continue;
        close_refused(decoder, count);
        // Sounds that were joined may differ; the first one decides.
        if (count <= 0 || ov_info(&decoder->file, -1)->channels != decoder->channels) break;
        read += uint32_t(count);
    }
    return read;
}

uint64_t SoundDecoderCount(SoundDecoder *decoder) {
    return uint64_t(std::max<ogg_int64_t>(ov_pcm_total(&decoder->file, -1), 0));
}

uint64_t SoundDecoderTell(SoundDecoder *decoder) {
    return uint64_t(std::max<ogg_int64_t>(ov_pcm_tell(&decoder->file), 0));
}

void SoundDecoderSeek(SoundDecoder *decoder, uint64_t place) {
    ogg_int64_t sample = ogg_int64_t(std::min(place, SoundDecoderCount(decoder)));
    close_refused(decoder, ov_pcm_seek(&decoder->file, sample));
}
