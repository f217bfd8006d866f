// Sounds beside plain loops over OpenAL and libvorbisfile.
#include "bench/turns.h"
#include "objs/base/tuvo_log.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/object/tuvo_scene.h"
#include "objs/sound/tuvo_audiopreset.h"
#include "objs/sound/tuvo_soundbuffer.h"
#include "objs/sound/tuvo_sounddecoder.h"
#include "objs/sound/tuvo_soundsource.h"
#include "tests/tone.h"
#include "wrap/tuvo_modules.h"

#include <algorithm>
#include <deque>

static void open_layers() {
    if (lvm) return;
    setenv("ALSOFT_DRIVERS", "none", 1); // nobody mixes meanwhile
    LogInit();
    LvmInit(ScriptModules());
    SfxInit();
}

static SoundBuffer *make_buffer(float seconds) {
    SoundBuffer *buffer = SoundBufferNew(nullptr);
    StreamSetData(&buffer->stream, EncodeTone(seconds));
    return buffer;
}

// Sources all over a plain, which play on and on.
struct Crowd {
    explicit Crowd(int count) : objects(size_t(count)) {
        SoundBuffer *buffer = make_buffer(1);
        for (size_t i = 0; i < objects.size(); ++i) {
            objects[i].scene = &level;
            objects[i].flags = kObjectVisible;
            objects[i].model_matrix.r3 = {float(i * 7919 % 1009), float(i * 104729 % 997), 0, 1};
            sources.push_back(SoundSourceNew(&objects[i], kPositional));
            SoundSourceSetLoop(sources[i], true);
            SoundSourceSetSoundBuffer(sources[i], buffer);
            SoundSourcePlay(sources[i]);
        }
        SoundSourcesUpdate({});
    }
    ~Crowd() {
        for (SoundSource *source : sources) SoundSourceFree(source);
    }

    Scene level;
    std::deque<Object> objects;
    std::vector<SoundSource *> sources;
};

static void BM_SoundPass(benchmark::State &state) {
    open_layers();
    Crowd crowd(int(state.range(0)));
    vec3 listener = {500, 500, 0};
    std::vector<std::pair<float, SoundSource *>> order;
    Turns(
        state,
        [&] {
            listener.x += 0.01f;
            SoundSourcesUpdate(listener);
        },
        [&] {
            order.clear();
            for (SoundSource *source : crowd.sources) {
                order.emplace_back(VecDistance(mat4_get_loc(source->object->model_matrix), listener), source);
            }
            size_t voices = size_t(sfx->mono_sources);
            std::nth_element(order.begin(), order.begin() + ptrdiff_t(voices), order.end());
            alcSuspendContext(sfx->context);
            for (size_t i = 0; i < voices; ++i) {
                vec3 place = mat4_get_loc(order[i].second->object->model_matrix);
                alSourcefv(order[i].second->source_id, AL_POSITION, &place.x);
            }
            alcProcessContext(sfx->context);
        });
}
BENCHMARK(BM_SoundPass)->Arg(10000)->UseManualTime();

static void decode(Stream *stream) {
    SoundDecoder decoder(stream); // only for its callbacks
    std::vector<char> samples(size_t(SoundDecoderCount(&decoder)) * 2);
    int link;
    for (size_t read = 0; read < samples.size();) {
        long count = ov_read(&decoder.file, &samples[read], int(samples.size() - read), 0, 2, 1, &link);
        if (count <= 0) break;
        read += size_t(count);
    }
    benchmark::DoNotOptimize(samples.data());
}

// Whole, or in pieces that take in all of it at once.
static void BM_SoundBind(benchmark::State &state) {
    open_layers();
    Object object;
    SoundSource *source = SoundSourceNew(&object, kAmbient);
    if (state.range(0)) SoundSourceEnableStreaming(source, 255, 65534);
    SoundBuffer *buffer = make_buffer(20);
    Turns(
        state,
        [&] {
            SoundSourceSetSoundBuffer(source, buffer);
            SoundSourceSetSoundBuffer(source, nullptr);
            if (buffer->buffer_id) SfxDeleteBuffers(1, &buffer->buffer_id);
            buffer->buffer_id = 0;
        },
        [&] { decode(&buffer->stream); });
    SoundSourceFree(source);
}
BENCHMARK(BM_SoundBind)->Arg(0)->Arg(1)->UseManualTime();

// One of many beside one of 100. What plays of the other crowd is put aside.
static void BM_SoundStopAndPlay(benchmark::State &state) {
    open_layers();
    Crowd many(int(state.range(0)));
    List<SoundSource, uint16_t> aside = std::move(sfx->mono_list);
    Crowd few(100);
    size_t next = 0;
    auto restart = [&](Crowd &crowd) {
        std::swap(sfx->mono_list, aside);
        for (int i = 0; i < 100; ++i) {
            SoundSource *source = crowd.sources[++next * 7919 % crowd.sources.size()];
            SoundSourceStop(source);
            SoundSourcePlay(source);
        }
    };
    Turns(
        state, [&] { restart(many); }, [&] { restart(few); });
    for (SoundSource *source : few.sources) SoundSourceStop(source);
    std::swap(sfx->mono_list, aside);
}
BENCHMARK(BM_SoundStopAndPlay)->Arg(10000)->UseManualTime();

static void set_all(const std::vector<SoundSource *> &sources, float value) {
    SourceParameters values;
    for (const SourceParameter &row : kSourceParameters) values.*row.field = value;
    for (SoundSource *source : sources) SoundSourceSetParameters(source, values);
}

static void BM_SoundFade(benchmark::State &state) {
    open_layers();
    Scene *scene = SceneNew(nullptr);
    std::vector<SoundSource *> sources;
    for (int i = 0; i < int(state.range(0)); ++i) {
        Object *object = SceneAddObject(scene, "", ObjectType::kSoundSource, kDirectional);
        sources.push_back(ObjectGetData<SoundSource>(object));
        sources.back()->flags = kSoundInPreset | kSoundFullPreset;
    }
    AudioPreset *preset = SceneAddAudioPreset(scene, "", kSounds);
    set_all(sources, 0.25f);
    AudioPresetSaveSnapshot(preset, false);
    set_all(sources, 0.75f);
    AudioPresetSaveSnapshot(preset, true);

    float time = 0;
    auto ours = [&] { AudioPresetSetTransition(preset, time += 1e-5f); };
    auto plain = [&] {
        for (size_t i = 0; i < sources.size(); ++i) {
            const SourceParameters &from = preset->edges[0].sounds[i].parameters;
            const SourceParameters &to = preset->edges[1].sounds[i].parameters;
            for (const SourceParameter &row : kSourceParameters)
                alSourcef(sources[i]->source_id, row.al, MathLerp(from.*row.field, to.*row.field, time));
        }
    };
    Turns(state, ours, plain);
    SceneFree(scene);
}
BENCHMARK(BM_SoundFade)->Arg(1000)->UseManualTime();
