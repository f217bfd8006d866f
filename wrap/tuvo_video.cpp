#include "objs/texture/tuvo_video.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/texture/tuvo_texture.h"

static void set_state(Video *video, int32_t state) {
    if (state == kStop) VideoStop(video);
    if (state == kPlay) VideoPlay(video);
    if (state == kPause) VideoPause(video);
}

// Frames that are given as unsigned numbers.
template <void (*Seek)(Video *, int32_t)> static void seek(Video *video, uint32_t frame) {
    Seek(video, int32_t(std::min(frame, uint32_t(INT32_MAX))));
}

static const ScriptMember kVideo[] = {
    reference("texture", &Video::texture),
    reference("videobuffer", &Video::videobuffer),
    number("quality", &Video::quality, kReadOnly),
    view("handler", &Video::handler, kReadOnly),
    number("speed", &Video::speed).saved(),
    property("state", "State", &Video::state, set_state),
    bit<kVideoAutoLoop>("auto_loop", &Video::flags).saved(),
    bit<kVideoAutoPlay>("auto_play", &Video::flags).saved(),
    method("SetVideoBuffer", VideoSetVideoBuffer),
    method("SetCache", VideoSetCache),
    method("Play", VideoPlay),
    method("Pause", VideoPause),
    method("Stop", VideoStop),
    method("SeekFast", VideoSeekFast),
    method("SeekFrameFast", seek<VideoSeekFrameFast>),
    method("Seek", VideoSeek),
    method("SeekFrame", seek<VideoSeekFrame>),
    method("GetPlaybackTime", VideoGetPlaybackTime),
    method("GetPlaybackFrame", VideoGetPlaybackFrame),
    method("GetCachedFrameCount", VideoGetCachedFrameCount),
};

static const ScriptConstant kQuality[] = {{"kHighColor", kHighColor}, {"kTrueColor", kTrueColor}};
static const ScriptGroup kGroups[] = {{"_kQuality", "Quality", kQuality}};
static const ScriptClass kClasses[] = {script_class<Video>("Video", kVideo)};

extern const ScriptModule kVideoModule = {.name = "Video", .classes = kClasses, .groups = kGroups};
