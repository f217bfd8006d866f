#include "objs/sound/tuvo_soundbuffer.h"

#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_sidedata.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/sound/tuvo_sfx.h"
#include "objs/sound/tuvo_sounddecoder.h"

#include <algorithm>
#include <cstring>

static constexpr char kPart[] = "sound"; // the side file with the bytes

SoundBuffer *SoundBufferNew(const char *name) {
    SoundBuffer *buffer = new SoundBuffer;
    buffer->asset = LibBindAsset(name, buffer);
    return buffer;
}

SoundBuffer *SoundBufferFree(SoundBuffer *buffer) {
    if (!AssetRelease(buffer)) return buffer;
    if (buffer->buffer_id) SfxDeleteBuffers(1, &buffer->buffer_id);
    StreamFree(&buffer->stream);
    RefRetire(buffer);
    return nullptr;
}

void SoundBufferLoad(SoundBuffer *buffer) {
    ProfilerZone zone("SoundBufferLoad");
    if (buffer->stream.data || !buffer->asset) return;
    buffer->stored = buffer->stream.changes;
    SideDataLoad(buffer->asset, kPart);
    buffer->stream.changes = buffer->stored; // the same bytes come back
}

void SoundBufferRelease(SoundBuffer *buffer) {
    bool is_stored = buffer->stored == buffer->stream.changes;
    if (is_stored && !buffer->streamed) StreamClean(&buffer->stream, true);
}

static void set_info(SoundBuffer *buffer, const SoundDecoder &decoder, uint64_t count) {
    float seconds = decoder.rate > 0 ? float(double(count) / decoder.rate) : 0;
    buffer->info = {decoder.channels, decoder.rate, seconds};
}

bool SoundBufferAccept(SoundBuffer *buffer, SoundDecoder *decoder) {
    set_info(buffer, *decoder, SoundDecoderCount(decoder));
    if (decoder->channels == 1 || decoder->channels == 2) return true;
    int64_t changes = buffer->stream.changes;
    if (std::exchange(buffer->refused, changes) == changes) return false;
    LogPrint("The sound \"%s\" stays silent: %s.\n", buffer->asset ? buffer->asset->name : "",
             !buffer->stream.size ? stream_explain_lack(buffer->stream).c_str()
             : decoder->channels  ? "it has more than two channels"
                                  : "its data is no Ogg Vorbis");
    return false;
}

// Files may claim to hold more than they do.
static std::vector<int16_t> read_all(SoundDecoder *decoder) {
    static constexpr size_t kStep = 1 << 16;
    std::vector<int16_t> samples;
    size_t count = 0;
    uint32_t read;
    do {
        samples.resize(count + kStep);
        read = SoundDecoderRead(decoder, &samples[count], kStep * sizeof(int16_t));
        count += read / sizeof(int16_t);
    } while (read);
    samples.resize(count);
    return samples;
}

bool SoundBufferUpdate(SoundBuffer *buffer) {
    ProfilerZone zone("SoundBufferUpdate");
    if (buffer->buffer_id) return true;
    SoundDecoder decoder(&buffer->stream);
    if (!SoundBufferAccept(buffer, &decoder)) return false;
    std::vector<int16_t> samples = read_all(&decoder);
    set_info(buffer, decoder, samples.size() / size_t(decoder.channels));
    SfxGenBuffers(1, &buffer->buffer_id);
    SfxBufferData(buffer->buffer_id, samples, decoder.channels, decoder.rate);
    return true;
}

SoundBufferInfo SoundBufferBuildInfo(SoundBuffer *buffer) {
    ProfilerZone zone("SoundBufferBuildInfo");
    SoundBufferLoad(buffer);
    SoundDecoder decoder(&buffer->stream);
    SoundBufferAccept(buffer, &decoder);
    SoundBufferRelease(buffer);
    return buffer->info;
}

void SoundBufferBuildWaveform(SoundBuffer *buffer, uint32_t count) {
    SoundBufferLoad(buffer);
    SoundDecoder decoder(&buffer->stream);
    if (!SoundBufferAccept(buffer, &decoder)) return;
    std::vector<int16_t> samples = read_all(&decoder);
    SoundBufferRelease(buffer);

    size_t channels = size_t(decoder.channels), places = samples.size() / channels;
    size_t size = std::min<size_t>(count, places);
    buffer->waveform.resize(size);
    for (size_t i = 0; i < size; ++i) {
        const int16_t *place = &samples[channels * (i + 1 == size ? places - 1 : i * places / size)];
        buffer->waveform[i] = {place[0], place[channels - 1]};
    }
}

Sample SoundBufferGetSample(const SoundBuffer &buffer, float time) {
    if (buffer.waveform.empty()) return {};
    size_t last = buffer.waveform.size() - 1;
    float part = buffer.info.total_time > 0 ? MathClamp(time / buffer.info.total_time, 0.0f, 1.0f) : 0;
    float place = part * float(buffer.waveform.size());
    size_t index = size_t(place);
    float after = place - float(index);
    Sample a = buffer.waveform[std::min(index, last)], b = buffer.waveform[std::min(index + 1, last)];
    auto blend = [after](int16_t from, int16_t to) { return int16_t(from * (1 - after) + to * after); };
    return {blend(a.left, b.left), blend(a.right, b.right)};
}

void SoundBufferSetData(SoundBuffer *buffer, std::string_view bytes) {
    static constexpr size_t kInfoSize = sizeof(SoundBufferInfo);
    if (bytes.size() < kInfoSize) return;
    memcpy(&buffer->info, bytes.data(), kInfoSize);
    if (bytes.size() < kInfoSize + sizeof(Sample)) return;
    buffer->waveform.resize((bytes.size() - kInfoSize) / sizeof(Sample));
    memcpy(buffer->waveform.data(), &bytes[kInfoSize], buffer->waveform.size() * sizeof(Sample));
}

static std::string get_data(const SoundBuffer &buffer) {
    std::string bytes(reinterpret_cast<const char *>(&buffer.info), sizeof buffer.info);
    return bytes.append(reinterpret_cast<const char *>(buffer.waveform.data()),
                        buffer.waveform.size() * sizeof(Sample));
}

static void write_bytes(const SoundBuffer &buffer, LuaText *text) {
    std::string_view bytes = StreamView(buffer.stream);
    LuaTextPrint(text, "Stream.SetData(str,\"%s\",%u)\n", utils_escape_bytes(bytes), bytes.size());
}

// An asset without a uid can't be asked for by a side file: its own text holds the bytes.
static void save_bytes(SoundBuffer *buffer, LuaText *text) {
    const Asset &asset = *buffer->asset;
    if (!asset.uid) {
        LuaTextLocal(text, "str", "sbu.stream");
        return write_bytes(*buffer, text);
    }
    bool is_stored = buffer->stored == buffer->stream.changes;
    if (is_stored && UtilsIsFile(AssetPartFileName(asset, kPart).c_str())) return;
    LuaText side = SideDataText();
    LuaTextPrint(&side, "local str=Lib:GetSoundBuffer(%u).stream\n", asset.uid);
    write_bytes(*buffer, &side);
    SideDataSave(side, &asset, kPart, [buffer, changes = buffer->stream.changes] {
        buffer->stored = changes;
        SoundBufferRelease(buffer);
    });
}

void SoundBufferWriteLua(SoundBuffer *buffer, LuaText *text) {
    std::string data = get_data(*buffer);
    LuaTextLocal(text, "sbu", "SoundBuffer.New(%q)", buffer->asset->name);
    LuaTextPrint(text, "--{{\nSoundBuffer.SetData(sbu,\"%s\",%u)\n--}}\n", utils_escape_bytes(data),
                 data.size());
    if (buffer->stream.data) save_bytes(buffer, text);
}
