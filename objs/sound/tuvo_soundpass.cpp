// The sound pass: in every frame it hands out the voices, to the nearest of those that matter most, and tells
// OpenAL where they are. What gets none goes on unheard, so that it is where it should be once it gets one.
#include "objs/math/tuvo_number.h"
#include "objs/object/tuvo_scene.h"
#include "objs/sound/tuvo_soundbuffer.h"
#include "objs/sound/tuvo_soundsource.h"
#include "objs/sound/tuvo_soundstream.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

struct Turn {
    uint64_t rank; // the lowest comes first; below the priority it has the square of the distance
    SoundSource *source;
};
static std::vector<Turn> turns;

static std::vector<RefOf<SoundSource>> unwanted; // whose objects go with the end of their sounds

static vec3 get_place(const SoundSource &source) { return mat4_get_loc(source.object->model_matrix); }

static uint64_t get_rank(const SoundSource &source, vec3 listener) {
    bool is_placed = source.object->data.subkind != kAmbient;
    float distance = is_placed ? VecSquaredLength(get_place(source) - listener) : 0;
    return uint64_t(255 - source.priority) << 32 | std::bit_cast<uint32_t>(distance);
}

static void end(SoundSource *source) {
    if (source->flags & kSoundAutoDelete) unwanted.push_back(source);
    SoundSourceHalt(source);
}

static void go_on_unheard(SoundSource *source) {
    float length = source->soundbuffer->info.total_time;
    source->position += app_run.stats.delta_time * std::max(source->parameters.pitch, 0.0f);
    if (source->position < length) return;
    if (!(source->flags & kSoundAutoLoop) || !length) return end(source);
    float start = source->stream ? std::min(SoundSourceGetStart(*source), length / 2) : 0;
    source->position = start + std::fmod(source->position - length, length - start);
}

// OpenAL also stops when a long frame has emptied a stream's pieces.
bool SoundSourceCatchUp(SoundSource *source) {
    if (source->voice != kSoundHeard || SoundSourceGetState(*source) != kStop) return source->playlist;
    bool is_over = !sfx->is_lost && (!source->stream || (source->stream->has_ended && !source->must_seek));
    if (is_over && !(source->flags & kSoundAutoLoop)) {
        end(source);
        return false;
    }
    source->position = is_over ? SoundSourceGetStart(*source) : SoundSourceGetPlaybackTime(*source);
    source->must_seek |= is_over && source->stream;
    source->voice = kSoundWaits;
    return true;
}

static void take_turns(List<SoundSource, uint16_t> *playlist, size_t voices, vec3 listener) {
    turns.clear();
    for (size_t i = playlist->count; i-- > 0;) {
        SoundSource *source = playlist->items[i];
        SoundPlaceHidden(source->object);
        if (!source->soundbuffer) {
            end(source);
        } else if (source->voice == kSoundVirtual) {
            go_on_unheard(source);
        }
        if (SoundSourceCatchUp(source)) turns.push_back({get_rank(*source, listener), source});
    }
    if (turns.size() > voices) {
        std::nth_element(turns.begin(), turns.begin() + ptrdiff_t(voices), turns.end(),
                         [](const Turn &a, const Turn &b) { return a.rank < b.rank; });
    }
}

static void silence(SoundSource *source) {
    if (source->voice == kSoundVirtual) return;
    source->position = SoundSourceGetPlaybackTime(*source);
    source->must_seek = source->stream;
    source->voice = kSoundVirtual;
    ProfilerCall("SfxStop", alSourceStop, source->source_id);
}

static void start(SoundSource *source) {
    bool is_paused = SoundSourceGetState(*source) == kPause;
    if (source->must_seek) {
        ProfilerCall("SfxRewind", alSourceRewind, source->source_id);
        SoundStreamSeek(source->stream, source->position);
        source->must_seek = false;
    } else if (!source->stream && !is_paused && source->position) {
        SoundSourceSendPosition(source);
    }
    if (source->stream) SoundSourceUpdate(source);
    ProfilerCall("SfxPlay", alSourcePlay, source->source_id);
    source->voice = kSoundHeard;
}

static void hear(SoundSource *source) {
    if (source->voice != kSoundHeard) source->last_position = {}; // its way until now is no velocity
    SoundSourceSendPlace(source);
    SoundSourceSync(source);
    if (source->voice != kSoundHeard || source->must_seek) {
        start(source);
    } else if (source->stream) {
        SoundSourceUpdate(source);
    }
}

static void record(bool is_stereo) {
    for (const Turn &turn : turns) {
        const SoundSource &source = *turn.source;
        const SoundBuffer &buffer = *source.soundbuffer;
        const Object &object = *source.object;
        const SoundStream *stream = source.stream;
        float samples = buffer.info.total_time * float(buffer.info.rate) * float(buffer.info.channels);
        std::string scene = object.scene && object.scene->asset ? object.scene->asset->name : "";
        pro->sounds.push_back({
            .name = scene + '@' + object.name + '.' + (buffer.asset ? buffer.asset->name : ""),
            .speaker_type = uint8_t(object.data.subkind),
            .priority = source.priority,
            .is_virtual = source.voice == kSoundVirtual,
            .is_stereo = is_stereo,
            .distance = std::sqrt(std::bit_cast<float>(uint32_t(turn.rank))),
            .gain = source.parameters.gain,
            .time = SoundSourceGetPlaybackTime(source),
            .size =
                stream ? uint32_t(stream->pieces.size() * stream->buffer_size) : NumberToUnsigned(samples),
        });
    }
}

static void update(List<SoundSource, uint16_t> *playlist, size_t voices, vec3 listener) {
    take_turns(playlist, voices, listener);
    for (size_t i = voices; i < turns.size(); ++i) silence(turns[i].source);
    for (size_t i = 0; i < std::min(voices, turns.size()); ++i) hear(turns[i].source);
    if (pro) record(playlist == &sfx->stereo_list);
}

void SoundSourcesUpdate(vec3 listener) {
    ProfilerZone zone("SoundSourcesUpdate");
    if (pro) pro->sounds.clear();
    bool is_heard = SfxIsConnected(); // OpenAL would end all sounds at once
    SoundSourcesPlayWaiting();
    alcSuspendContext(sfx->context); // OpenAL takes all changes at once
    update(&sfx->stereo_list, is_heard ? sfx->stereo_list.count : 0, listener);
    update(&sfx->mono_list, is_heard ? size_t(sfx->mono_sources) : 0, listener);
    alcProcessContext(sfx->context);
    SfxRender(app_run.stats.delta_time);
    sfx->last_delta = app_run.stats.delta_time;

    RefHold hold;
    for (SoundSource *source : std::exchange(unwanted, {})) { // unless a script has played it again
        if (source && !source->playlist) SceneRemoveObject(source->object->scene, source->object, true);
    }
}
