// A cross-fade of many sounds beside a plain loop that blends and sends the same values.
#include "bench/turns.h"
#include "objs/base/tuvo_log.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/sound/tuvo_audiopreset.h"
#include "objs/sound/tuvo_sfx.h"

// Compares AudioPresetSetTransition over 1000 sound sources with a loop that blends each parameter
// between the preset's two edges and sends it by alSourcef. The edges are filled beforehand:
// set_all gives all sources one value, and a snapshot stores it, first 0.25 and then 0.75. Both
// sides use the same time, which only ours moves on.
static constexpr int kCount = 1000;

static void set_all(const std::vector<SoundSource *> &sources, float value) {
    SourceParameters values;
    for (const SourceParameter &row : kSourceParameters) values.*row.field = value;
    for (SoundSource *source : sources) SoundSourceSetParameters(source, values);
}

static void CrossFade(benchmark::State &state) {
    LogInit();
    SfxInit();
    Scene *scene = SceneNew(nullptr);
    std::vector<SoundSource *> sources;
    for (int i = 0; i < kCount; ++i) {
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
    // A small step each turn, so no two calls ask for the same blend; 1 is reached after about
    // 100,000 calls.
    auto ours = [&] { AudioPresetSetTransition(preset, time += 1e-5f); };
    auto plain = [&] {
        // Relies on the preset listing its sounds in the order in which the sources were added.
        for (size_t i = 0; i < kCount; ++i) {
            const SourceParameters &from = preset->edges[0].sounds[i].parameters;
            const SourceParameters &to = preset->edges[1].sounds[i].parameters;
            for (const SourceParameter &row : kSourceParameters)
                alSourcef(sources[i]->source_id, row.al, MathLerp(from.*row.field, to.*row.field, time));
        }
    };
    Turns(state, ours, plain);
    SceneFree(scene);
    SfxExit();
    LogFree();
}
BENCHMARK(CrossFade)->UseManualTime()->Unit(benchmark::kMicrosecond);
