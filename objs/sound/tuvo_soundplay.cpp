// Playing, and what is played.
#include "objs/base/tuvo_event.h"
#include "objs/math/tuvo_random.h"
#include "objs/object/tuvo_presence.h"
#include "objs/sound/tuvo_soundbuffer.h"
#include "objs/sound/tuvo_soundsource.h"
#include "objs/sound/tuvo_soundstream.h"

#include <algorithm>
#include <cmath>
#include <utility>

static ALint get_integer(const SoundSource &source, ALenum what) {
    ALint value = 0;
    ProfilerCall("SfxGetSourcei", alGetSourcei, source.source_id, what, &value);
    return value;
}

RunState SoundSourceGetState(const SoundSource &source) {
    ALint state = get_integer(source, AL_SOURCE_STATE);
    return state == AL_PLAYING ? kPlay : state == AL_PAUSED ? kPause : kStop;
}

void SoundSourceRelist(SoundSource *source, List<SoundSource, uint16_t> *playlist) {
    if (source->playlist) {
        SoundSource *last = source->playlist->items[--source->playlist->count];
        source->playlist->items[last->place = source->place] = last;
    }
    bool is_listed = playlist && ListAdd(playlist, source);
    source->playlist = is_listed ? playlist : nullptr;
    source->place = is_listed ? playlist->count - 1 : 0;
    source->voice = kSoundWaits;
}

float SoundSourceGetStart(const SoundSource &source) {
    if (source.warmstart <= 0) return 0;
    float part = source.flags & kSoundRandomWarmstart ? float(RandomNext()) / kRandomMax : 1;
    return source.warmstart * part;
}

// Those that have ended since the last pass make room.
static bool has_room() {
    for (size_t i = sfx->stereo_list.count; i-- > 0;) SoundSourceCatchUp(sfx->stereo_list[i]);
    return sfx->stereo_list.count < sfx->soundconfig.stereo_sources;
}

// In which it can play now, or null.
static List<SoundSource, uint16_t> *find_playlist(const SoundSource &source) {
    if (source.playlist && source.playlist != &sfx->waiting_list) return source.playlist;
    int channels = source.soundbuffer->info.channels;
    if (channels == 1) return &sfx->mono_list;
    return channels == 2 && has_room() ? &sfx->stereo_list : nullptr;
}

static bool wait(SoundSource *source) {
    int channels = source->soundbuffer->info.channels;
    bool is_playable = channels == 1 || channels == 2;
    if (!source->playlist && is_playable) SoundSourceRelist(source, &sfx->waiting_list);
    return source->playlist;
}

bool SoundSourcePlay(SoundSource *source) {
    if (!source->soundbuffer) return false;
    ProfilerZone zone("SoundSourcePlay");
    SoundSourceCatchUp(source);
    Presence presence = ObjectGetPresence(*source->object);
    if (presence == Presence::kLoading) return wait(source);
    if (presence == Presence::kNew) return find_playlist(*source) && wait(source);
    bool resumes = SoundSourceGetState(*source) == kPause;
    if (source->warmstart > 0 && !resumes) SoundSourceSeek(source, SoundSourceGetStart(*source));
    List<SoundSource, uint16_t> *playlist = find_playlist(*source);
    if (playlist && playlist != source->playlist) SoundSourceRelist(source, playlist);
    ObjectRaise(source->object, resumes ? kOnResume : kOnPlay);
    return playlist && playlist == source->playlist;
}

static bool can_begin(const SoundSource &source) {
    return ObjectGetPresence(*source.object) == Presence::kThere && find_playlist(source);
}

void SoundSourceAutoPlay(SoundSource *source) {
    if (!(source->flags & kSoundAutoPlay) || !source->soundbuffer) return;
    if (can_begin(*source)) {
        SoundSourcePlay(source);
    } else {
        wait(source);
    }
}

void SoundSourceBegin(SoundSource *source) {
    if (source->flags & kSoundAutoPlay && source->soundbuffer) wait(source);
}

void SoundSourcesPlayWaiting() {
    RefHold hold;
    ListWalk walk(&sfx->waiting_list);
    while (SoundSource *source = walk.next()) {
        if (can_begin(*source)) SoundSourcePlay(source);
    }
}

bool SoundSourcePause(SoundSource *source) {
    if (!source->soundbuffer || SoundSourceGetState(*source) == kPause) return false;
    ProfilerZone zone("SoundSourcePause");
    SoundSourceCatchUp(source);
    source->position = SoundSourceGetPlaybackTime(*source);
    SoundSourceRelist(source, nullptr);
    ProfilerCall("SfxPause", alSourcePause, source->source_id);
    ObjectRaise(source->object, kOnPause);
    return true;
}

void SoundSourceHalt(SoundSource *source) {
    SoundSourceRelist(source, nullptr);
    ProfilerCall("SfxRewind", alSourceRewind, source->source_id);
    source->position = 0;
    source->must_seek = source->stream;
}

bool SoundSourceStop(SoundSource *source) {
    SoundSourceCatchUp(source);
    bool stands = !source->playlist && SoundSourceGetState(*source) == kStop && !source->position;
    if (!source->soundbuffer || stands) return false;
    ProfilerZone zone("SoundSourceStop");
    SoundSourceHalt(source);
    ObjectRaise(source->object, kOnStop);
    return true;
}

// OpenAL refuses the very end of a sound.
void SoundSourceSendPosition(SoundSource *source) {
    float last = source->soundbuffer ? source->soundbuffer->info.total_time - 0.005f : 0;
    float position = std::max(std::min(source->position, last), 0.0f);
    ProfilerCall("SfxSourcef", alSourcef, source->source_id, AL_SEC_OFFSET, position);
}

void SoundSourceSeek(SoundSource *source, float time) {
    ProfilerZone zone("SoundSourceSeek");
    SoundSourceCatchUp(source);
    const SoundBuffer *buffer = source->soundbuffer;
    float rounded = std::floor(time * 100 + 0.5f) / 100;
    source->position = std::clamp(rounded, 0.0f, buffer ? buffer->info.total_time : 0);
    source->must_seek = source->stream;
    if (!source->stream) SoundSourceSendPosition(source);
}

float SoundSourceGetPlaybackTime(const SoundSource &source) {
    bool is_streaming = source.stream && source.voice == kSoundHeard;
    bool stands = !is_streaming && SoundSourceGetState(source) == kStop;
    if (source.must_seek || stands) return source.position;
    if (source.stream) return SoundStreamGetTime(*source.stream);
    float time = 0;
    ProfilerCall("SfxGetSourcef", alGetSourcef, source.source_id, AL_SEC_OFFSET, &time);
    return time;
}

void SoundSourceSetLoop(SoundSource *source, bool loops) {
    source->flags = loops ? source->flags | kSoundAutoLoop : source->flags & ~kSoundAutoLoop;
    ProfilerCall("SfxSourcei", alSourcei, source->source_id, AL_LOOPING, loops && !source->stream);
}

// Whether the sound's bytes may leave memory is up to the caller.
static void detach(SoundSource *source) {
    SoundSourceHalt(source);
    if (SoundStream *stream = source->stream) {
        SoundStreamClear(stream);
        if (stream->decoder && source->soundbuffer) --source->soundbuffer->streamed;
        stream->decoder.reset();
    } else {
        ProfilerCall("SfxSourcei", alSourcei, source->source_id, AL_BUFFER, 0);
    }
}

void SoundSourceUpdate(SoundSource *source) {
    ProfilerZone zone("SoundSourceUpdate");
    bool loops = source->flags & kSoundAutoLoop;
    SoundStreamFill(source->stream, loops ? std::optional(SoundSourceGetStart(*source)) : std::nullopt);
}

static void bind_stream(SoundSource *source, SoundBuffer *buffer) {
    source->stream->decoder.emplace(&buffer->stream);
    source->must_seek = false;
    ++buffer->streamed;
    if (!SoundBufferAccept(buffer, &*source->stream->decoder)) return;
    SoundStreamSeek(source->stream, 0);
    SoundSourceUpdate(source);
}

void SoundSourceSetSoundBuffer(SoundSource *source, SoundBuffer *buffer) {
    ProfilerZone zone("SoundSourceSetSoundBuffer");
    RefHold hold;
    RefOf<SoundSource> itself = source; // while a side file runs, anything may end
    AssetUse<SoundBuffer> next, before = source->soundbuffer;
    next = buffer;
    bool is_uploaded = buffer && buffer->buffer_id && !source->stream;
    if (buffer && !is_uploaded) SoundBufferLoad(buffer);
    if (!itself) return;
    detach(source);
    source->soundbuffer = next;
    if (before && before != buffer) SoundBufferRelease(before);
    if (!buffer) return;
    if (source->stream) {
        bind_stream(source, buffer);
    } else if (SoundBufferUpdate(buffer)) {
        ProfilerCall("SfxSourcei", alSourcei, source->source_id, AL_BUFFER, ALint(buffer->buffer_id));
    }
    SoundBufferRelease(buffer);
    SoundSourceSetLoop(source, source->flags & kSoundAutoLoop);
    SoundSourceAutoPlay(source);
}

static void set_stream(SoundSource *source, SoundStream *stream) {
    detach(source);
    if (source->stream) SoundStreamFree(source->stream);
    source->stream = stream;
    source->must_seek = false;
    if (source->soundbuffer) SoundSourceSetSoundBuffer(source, source->soundbuffer);
}

bool SoundSourceEnableStreaming(SoundSource *source, uint8_t count, uint16_t size) {
    if (source->stream) return false;
    ProfilerZone zone("SoundSourceEnableStreaming");
    set_stream(source, SoundStreamNew(source->source_id, count, size));
    return true;
}

bool SoundSourceSetStreamingBuffers(SoundSource *source, uint8_t count, uint16_t size) {
    if (!source->stream) return false;
    ProfilerZone zone("SoundSourceSetStreamingBuffers");
    set_stream(source, SoundStreamNew(source->source_id, count, size));
    return true;
}

bool SoundSourceDisableStreaming(SoundSource *source) {
    if (!source->stream) return false;
    ProfilerZone zone("SoundSourceDisableStreaming");
    set_stream(source, nullptr);
    return true;
}
