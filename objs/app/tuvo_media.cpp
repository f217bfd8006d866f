#include "objs/app/tuvo_media.h"

#include "objs/app/tuvo_app.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/object/tuvo_scene.h"
#include "objs/sound/tuvo_soundsource.h"
#include "objs/texture/tuvo_texture.h"
#include "objs/texture/tuvo_video.h"

#include <cmath>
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
    Object *object = listener->object;
    float gain = object && !listener->mute ? listener->gain : 0;
    ProfilerCall("SfxListenerf", alListenerf, AL_GAIN, gain);
    if (!object) return;
    SoundPlaceHidden(object);
    vec3 position = mat4_get_loc(object->model_matrix);
    vec3 ahead = SoundGetDirection(*object), up = {0, 0, 1};
    if (std::hypot(ahead.x, ahead.y) < 0.01f) up = Vec4ToVec3(object->model_matrix.r1); // straight up or down
    vec3 orientation[] = {ahead, up};
    send(AL_POSITION, &position.x);
    send(AL_ORIENTATION, &orientation->x);
    ProfilerCall("SfxListenerf", alListenerf, AL_METERS_PER_UNIT, SfxLimitUnit(listener->meters_per_unit));
    if (!listener->auto_velocity) return;
    float seconds = app_run.stats.delta_time + 0.001f; // as scripts know it; that of sounds is exact
    AppSetListenerVelocity(listener, SoundGetVelocity(*object, listener->last_position, seconds));
    listener->last_position = position;
}

// The films in textures, the last first. Scripts that hear of one may end others.
template <class Visit> static void each_film(Visit visit) {
    RefHold hold;
    const List<Asset, uint32_t> &textures = lib->kinds[AssetKindIndex(AssetType::kTexture)].entries;
    for (size_t i = textures.count; i-- > 0;) {
        if (i >= textures.count) continue;
        if (Video *video = TextureGetData<Video>(AssetGetRecord<Texture>(textures[i]))) visit(video);
    }
}

// Nobody sees the others.
static bool is_in_use(const Video &video) { return video.texture->asset->links && VideoIsThere(video); }

void AppUpdateFilms() {
    each_film([](Video *video) {
        if (is_in_use(*video)) VideoUpdate(video);
    });
}

static void decode_films() {
    ProfilerZone zone("app_update_videos");
    each_film([](Video *video) {
        if (is_in_use(*video)) VideoDecompress(video);
    });
}

void AppMediaUpdate() {
    ProfilerZone zone("AppMediaUpdate");
    update_listener(&app->listener);
    const Object *object = app->listener.object;
    SoundSourcesUpdate(object ? mat4_get_loc(object->model_matrix) : vec3());
    decode_films();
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

void AppRewindFilms() {
    each_film([](Video *video) {
        if (!(video->flags & kVideoAutoPlay)) return;
        VideoSeekFast(video, 0);
        VideoPlay(video);
    });
}

void AppAutoPlay() {
    each_film([](Video *video) {
        if (video->flags & kVideoAutoPlay) VideoPlay(video);
    });
    each_sound([](SoundSource *source) {
        if (!source->playlist) SoundSourceAutoPlay(source);
    });
}

void AppPauseMedia() {
    each_film([](Video *video) {
        if (video->state != kPlay) return;
        video->flags |= fPausedByApp;
        VideoPause(video);
    });
    each_sound([](SoundSource *source) {
        if (SoundSourceGetState(*source) != kPlay) return;
        source->is_held_by_app = true;
        SoundSourcePause(source);
    });
}

void AppResumeMedia() {
    each_film([](Video *video) {
        if (!(video->flags & fPausedByApp)) return;
        video->flags &= ~fPausedByApp;
        VideoPlay(video);
    });
    each_sound([](SoundSource *source) {
        if (std::exchange(source->is_held_by_app, false)) SoundSourcePlay(source);
    });
}
