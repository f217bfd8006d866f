#include "objs/texture/tuvo_video.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/object/tuvo_presence.h"
#include "objs/texture/tuvo_cubemap.h"

#include <algorithm>
#include <cmath>
#include <libyuv.h>

// The file that can be played, or null.
static const Stream *get_film(const Video *video) {
    const VideoBuffer *buffer = video->videobuffer;
    return buffer && video->stream_state.theora_decoder ? &buffer->stream : nullptr;
}

void VideoFree(Video *video) {
    HandlerClear(&video->handler);
    video->videobuffer.hold(nullptr);
    RefFree(video);
}

bool VideoIsThere(const Video &video) {
    const Asset *level = video.level;
    if (!level) return true;
    const Scene *scene = AssetGetRecord<Scene>(level);
    return scene ? SceneGetPresence(*scene) == Presence::kThere : !(level->flags & kAssetLoading);
}

static void raise(Video *video, int event) {
    EventRaise(&video->handler, event, kThisVideo, [video] { app_event.video = video; });
}

// A frame that repeats the one before takes as long as any other.
static bool decode(Video *video, const VideoPacket &packet) {
    int result = th_decode_packetin(video->stream_state.theora_decoder, &packet.packet, nullptr);
    if (result != 0 && result != TH_DUPFRAME) return false;
    video->frame = uint32_t(packet.frame);
    return true;
}

static void convert(Video *video, VideoCacheSlot *slot) {
    th_ycbcr_buffer planes;
    th_decode_ycbcr_out(video->stream_state.theora_decoder, planes);
    const th_info &film = video->stream_state.theora_info;
    auto [y, cb, cr] = planes;
    if (!y.data) return; // no frame could be decoded yet
    libyuv::ConvertFromI420(y.data, y.stride, cb.data, cb.stride, cr.data, cr.stride, slot->pixels.data(), 0,
                            int(film.frame_width), int(film.frame_height),
                            video->quality ? libyuv::FOURCC_RAW : libyuv::FOURCC_RGBP);
    slot->ready = true;
}

static void upload(const Video &video, const Sampler &sampler, std::span<const GLenum> targets) {
    if (!sampler.texture_id) return;
    const th_info &film = video.stream_state.theora_info;
    GLsizei width = GLsizei(film.frame_width), height = GLsizei(film.frame_height);
    const std::vector<uint8_t> &pixels = video.slots[0].pixels;
    GfxBindTexture(gfx->state.active.now().texture_unit, sampler.target, sampler.texture_id);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    for (GLenum target : targets) {
        ProfilerCall("GfxTexSubImage2D", glTexSubImage2D, target, 0, 0, 0, width, height, GLenum(GL_RGB),
                     GLenum(video.quality ? GL_UNSIGNED_BYTE : GL_UNSIGNED_SHORT_5_6_5), pixels.data());
        ProfilerCount(kCountTextureData, uint32_t(pixels.size()));
    }
    static constexpr int32_t kWithoutMipmaps = 1;
    if (sampler.filter_min > kWithoutMipmaps)
        ProfilerCall("GfxGenerateMipmap", glGenerateMipmap, sampler.target);
}

static void upload_faces(const Video &video, const Cubemap &cubemap) {
    std::vector<GLenum> targets;
    for (int face = kFaceCount; face-- > 0;) {
        if (cubemap.faces[face] == video.texture)
            targets.push_back(GLenum(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face));
    }
    upload(video, cubemap.sampler, targets);
}

// False when no frame waits in front.
static bool video_upload_frame(Video *video) {
    if (video->slots.empty() || !video->slots[0].ready) return false;
    video->flags |= fFrameShown;
    if (!gfx) return true;
    const Sampler &sampler = video->texture->sampler;
    upload(*video, sampler, {&sampler.target, 1});
    const std::vector<RefOf<Cubemap>> &cubemaps = video->texture->cubemaps;
    for (size_t i = cubemaps.size(); i-- > 0;) {
        bool is_done = std::find(cubemaps.begin() + i + 1, cubemaps.end(), cubemaps[i]) != cubemaps.end();
        if (!is_done && cubemaps[i]) upload_faces(*video, *cubemaps[i]);
    }
    return true;
}

// The slot of the frame that was shown goes to the end of the line.
static void recycle(Video *video) {
    if (!(video->flags & fFrameShown)) return;
    video->flags &= ~fFrameShown;
    std::rotate(video->slots.begin(), video->slots.begin() + 1, video->slots.end());
    video->slots.back().ready = false;
}

// The frame that was decoded last takes the place of all that wait.
static void show_now(Video *video) {
    for (VideoCacheSlot &slot : video->slots) slot.ready = false;
    video->flags &= ~(fFrameShown | fEndOfStream);
    if (video->slots.empty()) return;
    convert(video, &video->slots[0]);
    video_upload_frame(video);
}

void VideoSetCache(Video *video, uint8_t count) {
    ProfilerZone zone("VideoSetCache");
    video->slots.clear();
    video->flags &= ~fFrameShown;
    video->slot_count = count;
    if (!get_film(video)) return;
    const th_info &film = video->stream_state.theora_info;
    Texmap &texmap = video->texture->texmap;
    texmap.width = uint16_t(film.frame_width);
    texmap.height = uint16_t(film.frame_height);
    texmap.depth = 1;
    texmap.byte = 3;
    texmap.options = video->quality ? 0 : f16bits;
    size_t texel = video->quality ? 3 : 2, size = texel * film.frame_width * film.frame_height;
    video->slots.resize(count, {false, std::vector<uint8_t>(size)});
}

static const char *get_fault(int result) {
    return result == kVideoNoOgg      ? "its data is no Ogg file"
           : result == kVideoNoTheora ? "there is no Theora film in it"
           : result == kVideoNo420    ? "its colours have to be sampled as 4:2:0"
                                      : "its beginning is damaged";
}

static bool open(Video *video) {
    VideoBuffer *buffer = video->videobuffer;
    int result = VideoBufferLoad(buffer, &video->stream_state);
    if (result == kVideoLoaded) {
        if (!buffer->info.fps) VideoBufferBuildInfo(buffer); // a new file, in which seeks would find nothing
        return true;
    }
    LogPrint("The film \"%s\" can't be played: %s.\n", buffer->asset ? buffer->asset->name : "",
             buffer->stream.size ? get_fault(result) : stream_explain_lack(buffer->stream).c_str());
    return false;
}

void VideoSetVideoBuffer(Video *video, VideoBuffer *buffer, int32_t quality) {
    ProfilerZone zone("VideoSetVideoBuffer");
    bool is_same = buffer == video->videobuffer && get_film(video);
    video->videobuffer = buffer;
    video->quality = quality;
    if (!is_same) video_stream_close(&video->stream_state);
    bool is_open = is_same || (buffer && open(video));
    VideoSetCache(video, video->slot_count);
    if (is_open || !buffer) TextureUpdate(video->texture, true);
    if (!is_open) return;
    if (is_same) {
        show_now(video);
    } else {
        VideoSeek(video, 0);
    }
    if (video->flags & kVideoAutoPlay) VideoPlay(video);
}

bool VideoPlay(Video *video) {
    if (video->state == kPlay || !get_film(video)) return false;
    ProfilerZone zone("VideoPlay");
    video->last_time = app_run.stats.app_time;
    video->level = lib ? lib->level : nullptr;
    raise(video, std::exchange(video->state, kPlay) == kPause ? kOnResume : kOnPlay);
    return true;
}

bool VideoPause(Video *video) {
    if (video->state == kPause || !get_film(video)) return false;
    ProfilerZone zone("VideoPause");
    video->state = kPause;
    raise(video, kOnPause);
    return true;
}

// Without a list of keyframes the way back to the first frame leads over the file.
static void rewind(Video *video) {
    (video->videobuffer->keyframes.empty() ? VideoSeekFrame : VideoSeekFrameFast)(video, 0);
}

bool VideoStop(Video *video) {
    if (!get_film(video) || (video->state == kStop && !video->frame)) return false;
    ProfilerZone zone("VideoStop");
    rewind(video);
    video->state = kStop;
    raise(video, kOnStop);
    return true;
}

// Once nothing is left to be shown, the last frame has had its time.
static void show_next(Video *video) {
    recycle(video);
    if (video_upload_frame(video)) return;
    if (video->flags & fEndOfStream && !(video->flags & kVideoAutoLoop)) VideoStop(video);
}

bool VideoUpdate(Video *video) {
    if (!get_film(video)) return false;
    ProfilerZone zone("VideoUpdate");
    const AppStats &now = app_run.stats;
    float elapsed = float(now.app_time - std::exchange(video->last_time, now.app_time));
    float step = std::min(elapsed, now.delta_time) * video->speed;
    if (!(step > 0)) return false; // it stands still, and has nothing to make good later
    const th_info &film = video->stream_state.theora_info;
    float duration = float(film.fps_denominator) / float(film.fps_numerator);
    // A hiccup is made good, but a film that was too fast for the App doesn't race on afterwards.
    static constexpr float kFurthestBehind = 0.25f;
    video->frame_timer = std::min(video->frame_timer + step, duration + kFurthestBehind);
    if (video->frame_timer < duration) return false;
    video->frame_timer -= duration;
    if (video->state == kPlay) show_next(video);
    return true;
}

static bool decode_next(Video *video, const Stream &film) {
    while (const VideoPacket *packet = video_stream_read(&video->stream_state, film)) {
        if (decode(video, *packet)) return true;
    }
    return false;
}

bool VideoDecompress(Video *video) {
    const Stream *film = get_film(video);
    if (!film || video->state == kStop) return false;
    bool is_loop = video->flags & kVideoAutoLoop;
    if (video->flags & fEndOfStream && !is_loop) return false;
    ProfilerZone zone("VideoDecompress");
    recycle(video);
    auto slot = std::ranges::find(video->slots, false, &VideoCacheSlot::ready);
    if (slot == video->slots.end()) return true;
    bool has_frame = decode_next(video, *film);
    if (!has_frame && is_loop) {
        video_stream_go_to(&video->stream_state, 0);
        has_frame = decode_next(video, *film);
    }
    if (has_frame) {
        video->flags &= ~fEndOfStream; // that was reached before the film became a loop
        convert(video, &*slot);
    } else {
        video->flags |= fEndOfStream;
    }
    return true;
}

// From the next keyframe on.
static bool decode_up_to(Video *video, const Stream &film, uint32_t frame) {
    VideoStreamState *state = &video->stream_state;
    const VideoPacket *packet;
    do {
        packet = video_stream_read(state, film);
    } while (packet && !video_is_keyframe(*packet));
    if (!packet) return false;
    --state->next_packet;
    while (decode_next(video, film)) {
        if (video->frame >= frame) return true;
    }
    return false;
}

static bool find(Video *video, const Stream &film, uint32_t frame) {
    video_stream_find(&video->stream_state, film, frame);
    return decode_up_to(video, film, frame);
}

static uint32_t get_target(const Video &video, int32_t frame) {
    return std::min(uint32_t(std::max(frame, 0)), video.videobuffer->info.total_frames);
}

void VideoSeekFrameFast(Video *video, int32_t frame) {
    const Stream *film = get_film(video);
    if (!film || video->videobuffer->keyframes.empty()) return;
    ProfilerZone zone("VideoSeekFrameFast");
    uint32_t target = get_target(*video, frame);
    VideoKeyframe found;
    for (const VideoKeyframe &keyframe : video->videobuffer->keyframes) {
        if (keyframe.frame_number <= target) found = keyframe;
    }
    video_stream_go_to(&video->stream_state, found.stream_offset);
    if (decode_up_to(video, *film, found.frame_number)) show_now(video);
}

void VideoSeekFrame(Video *video, int32_t frame) {
    const Stream *film = get_film(video);
    if (!film) return;
    ProfilerZone zone("VideoSeekFrame");
    uint32_t before = video->frame;
    if (find(video, *film, get_target(*video, frame))) return show_now(video);
    find(video, *film, before); // the file ends before the frame: it plays on from where it was
}

static int32_t get_frame_at(const Video &video, float time) {
    const VideoBuffer *buffer = video.videobuffer;
    return buffer ? NumberTo<int32_t>(std::round(time * buffer->info.fps)) : 0;
}

void VideoSeek(Video *video, float time) { VideoSeekFrame(video, get_frame_at(*video, time)); }

void VideoSeekFast(Video *video, float time) { VideoSeekFrameFast(video, get_frame_at(*video, time)); }

float VideoGetPlaybackTime(Video *video) {
    ProfilerZone zone("VideoGetPlaybackTime");
    if (!get_film(video) || !video->frame) return 0;
    const th_info &film = video->stream_state.theora_info;
    double fps = double(film.fps_numerator) / film.fps_denominator;
    float time = float((double(video->frame) + 1) / fps), total = video->videobuffer->info.total_time;
    return total > 0 ? std::fmod(time, total) : time;
}

uint8_t VideoGetCachedFrameCount(Video *video) {
    return uint8_t(std::ranges::count(video->slots, true, &VideoCacheSlot::ready));
}

// Decoding runs ahead, maybe into the next round.
int32_t VideoGetPlaybackFrame(Video *video) {
    ProfilerZone zone("VideoGetPlaybackFrame");
    if (!get_film(video) || !video->frame) return 0;
    int64_t count = int64_t(video->videobuffer->info.total_frames) + 1;
    int64_t frame = (int64_t(video->frame) - VideoGetCachedFrameCount(video)) % count;
    return int32_t(frame < 0 ? frame + count : frame);
}

void VideoWriteLua(const Video *video, LuaText *text) {
    ScriptSave(text, "vdo", video);
    LuaTextPrint(text, "vdo:SetCache(%d)\n", video->slot_count);
    if (uint32_t uid = video->videobuffer.uid())
        LuaTextPrint(text, "vdo:SetVideoBuffer(Lib:GetVideoBuffer(%u),%d)\n", uid, video->quality);
    HandlerWriteLuaOf(video->handler, "vdo", text);
}
