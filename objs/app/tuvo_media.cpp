#include "objs/app/tuvo_media.h"

#include "objs/app/tuvo_app.h"
#include "objs/object/tuvo_scene.h"
#include "objs/sound/tuvo_soundsource.h"

#include <utility>

static void send(ALenum name, const float *values) {
    ProfilerCall("SfxListenerfv", alListenerfv, name, values);
}

void AppSetListenerVelocity(AppListener *listener, vec3 velocity) {
    listener->velocity = velocity;
    send(AL_VELOCITY, &velocity.x);
}

void AppSetListener(Object *object) {
    ProfilerZone zone("AppSetListener");
    AppListener *listener = &app->listener;
    listener->object = object;
    listener->last_position = object ? mat4_get_loc(object->model_matrix) : vec3();
    send(AL_POSITION, &listener->last_position.x);
    AppSetListenerVelocity(listener, {});
}

static void update_listener(AppListener *listener) {
    ProfilerZone zone("app_update_listener");
    const Object *object = listener->object;
    float gain = object && !listener->mute ? listener->gain : 0;
    ProfilerCall("SfxListenerf", alListenerf, AL_GAIN, gain);
    if (!object) return;
    vec3 position = mat4_get_loc(object->model_matrix);
    vec3 orientation[] = {SoundGetDirection(*object), {0, 0, 1}};
    send(AL_POSITION, &position.x);
    send(AL_ORIENTATION, &orientation->x);
    ProfilerCall("SfxListenerf", alListenerf, AL_METERS_PER_UNIT, listener->meters_per_unit);
    if (!listener->auto_velocity) return;
    AppSetListenerVelocity(listener, SoundGetVelocity(*object, listener->last_position));
    listener->last_position = position;
}

void AppMediaUpdate() {
    ProfilerZone zone("AppMediaUpdate");
    update_listener(&app->listener);
    const Object *object = app->listener.object;
    SoundSourcesUpdate(object ? mat4_get_loc(object->model_matrix) : vec3());
}

// Scripts that hear of one may end others.
template <class Visit> static void each_sound(Visit visit) {
    std::vector<RefOf<SoundSource>> sources;
    for (size_t i = app->scenes.count; i-- > 0;) {
        const List<Object, uint32_t> &objects = app->scenes[i]->objects;
        for (size_t j = objects.count; j-- > 0;) {
            if (SoundSource *source = ObjectGetData<SoundSource>(objects[j])) sources.push_back(source);
        }
    }
    RefHold hold;
    for (SoundSource *source : sources) {
        if (source) visit(source);
    }
}

void AppStartSounds() {
    each_sound([](SoundSource *source) {
        if (source->flags & kSoundAutoPlay) SoundSourcePlay(source);
    });
}

void AppPauseSounds() {
    each_sound([](SoundSource *source) {
        if (SoundSourceGetState(*source) != kPlay) return;
        source->is_held_by_app = true;
        SoundSourcePause(source);
    });
}

void AppResumeSounds() {
    each_sound([](SoundSource *source) {
        if (std::exchange(source->is_held_by_app, false)) SoundSourcePlay(source);
    });
}
