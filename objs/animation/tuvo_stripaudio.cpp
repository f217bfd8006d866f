// Plays a part of a sound, again and again, in step with the sequence. Each strip has a source of its own for
// as long as it is heard, which stands where the listener does.
#include "objs/animation/tuvo_sequence.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_scene.h"
#include "objs/sound/tuvo_soundbuffer.h"
#include "objs/sound/tuvo_soundsource.h"

#include <algorithm>
#include <cmath>

static SoundSource *get_source(const StripAudio &audio) {
    return ObjectGetData<SoundSource>(audio.virtual_soundsource);
}

// Null when a script that heard of it has freed it.
static SoundSource *make_source(Strip *strip, Scene *scene, const Object &listener) {
    RefOf<Strip> self = strip;
    Object *object = SceneAddObject(scene, nullptr, ObjectType::kSoundSource, kPositional);
    if (!object || !self) return nullptr;
    object->flags |= kObjectVisible | kObjectHeld;
    object->renderlayer_mask = listener.renderlayer_mask;
    ObjectRename(object, std::string(".").append(strip->data.group->name).c_str());
    SoundSource *source = ObjectGetData<SoundSource>(object);
    SourceParameters parameters = source->parameters;
    parameters.reference_distance = 1;
    SoundSourceSetParameters(source, parameters);
    SoundSourceEnableStreaming(source, 4, 8192);
    StripGetData<StripAudio>(strip)->virtual_soundsource = object;
    return source;
}

static void follow_group(SoundSource *source, const StripGroupAudio &group, const Scene &scene) {
    if (!group.soundgroup || (source->group && source->group->uid == group.soundgroup)) return;
    if (SoundGroup *found = ListFind(scene.soundgroups, group.soundgroup))
        SoundGroupAddSoundSource(found, source);
}

// Where the sequence says the sound should be. While it plays, it is sought only when it is far from there: a
// stream would stutter.
static void follow_time(const Strip &strip, StripAudio *audio, SoundSource *source) {
    static constexpr float kSamplesOff = 32768; // of all channels
    float length = audio->end_time - audio->start_time;
    if (!(length > 0)) return;
    float passes = (strip.data.group->playback_time - strip.start_time) / length, whole = std::trunc(passes);
    if (std::exchange(audio->repeat_count, int32_t(whole)) != int32_t(whole)) SoundSourceStop(source);
    if (!(passes - whole < 0.99f)) return;
    float wanted = audio->start_time + (passes - whole) * length;
    SoundBuffer *buffer = audio->soundbuffer;
    if (!buffer->info.rate) SoundBufferBuildInfo(buffer);
    float off = std::fabs(wanted - SoundSourceGetPlaybackTime(*source));
    if (!SoundSourceCatchUp(source) || off * float(buffer->info.rate * buffer->info.channels) > kSamplesOff) {
        SoundSourceStop(source);
        SoundSourceSeek(source, wanted);
    }
    SoundSourcePlay(source);
}

static void set_loudness(const Strip &strip, const StripAudio &audio, SoundSource *source) {
    float time = strip.data.group->playback_time;
    float gain = CurveEvaluate(&audio.curve, time - strip.start_time, CycleMode::kHold, false);
    SoundSourceSetGain(source, MathClamp(gain * StripGetBlend(strip, time).share, 0.0f, 10.0f));
}

static void set_pitch(const Strip &strip, SoundSource *source) {
    static constexpr auto kPitch =
        std::ranges::find(kSourceParameters, &SourceParameters::pitch, &SourceParameter::field);
    float rate = SequenceGetRate(*strip.data.group->folder->sequence);
    SoundSourceSetParameter(source, *kPitch, MathClamp(rate, 0.5f, 2.0f));
}

// The pan moves it aside, in the ground's plane.
static void stand_at_listener(Object *object, const Object &listener, float pan) {
    mat4 place = ObjectFindPlace(listener);
    vec3 ahead = VecNormalize(-Vec4ToVec3(place.r2));
    place.r3 = place.r3 + pan * vec4{ahead.y, -ahead.x, 0, 0};
    ObjectSetBasis(object, place);
    ObjectPlace(object);
}

static void hear(Strip *strip) {
    Object *listener = AppGetListener();
    StripGroup *group = strip->data.group;
    Scene *scene = StripGroupGetScene(group);
    if (!listener || !scene) return;
    ProfilerZone zone("strip_audio_update");
    auto *audio = StripGetData<StripAudio>(strip);
    SoundSource *source = get_source(*audio);
    if (!source) source = make_source(strip, scene, *listener);
    if (!source) return;
    const auto &shared = *StripGetData<StripGroupAudio>(group);
    follow_group(source, shared, *scene);
    if (source->soundbuffer != audio->soundbuffer) SoundSourceSetSoundBuffer(source, audio->soundbuffer);
    if (!audio->soundbuffer) return;
    stand_at_listener(source->object, *listener, shared.pan);
    set_loudness(*strip, *audio, source);
    set_pitch(*strip, source);
    follow_time(*strip, audio, source);
}

// All that the time is in: a song fades out while the next one has begun.
void strip_audio_update(Strip *strip) {
    StripGroup *group = strip->data.group;
    ListWalk walk(&group->strips);
    while (Strip *heard = walk.next()) {
        if (StripHoldsTime(*heard, group->playback_time)) hear(heard);
    }
}

void strip_audio_free_source(StripAudio *audio) {
    audio->repeat_count = 0;
    Object *object = audio->virtual_soundsource;
    if (!object) return;
    object->flags &= ~kObjectHeld;
    ObjectFree(object);
}

void strip_audio_pass(Strip *strip) {
    if (!StripHoldsTime(*strip, strip->data.group->playback_time))
        strip_audio_free_source(StripGetData<StripAudio>(strip));
}

void strip_audio_hush(Strip *strip) {
    if (SoundSource *source = get_source(*StripGetData<StripAudio>(strip))) SoundSourceStop(source);
}
