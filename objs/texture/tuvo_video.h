// Plays a film into a texture: the data of a texture of the type kVideo. Frames are decoded ahead into a line
// of slots; the film's clock shows the one in front.
#pragma once

#include "objs/lvm/tuvo_handler.h"
#include "objs/texture/tuvo_videobuffer.h"

struct Texture;

enum VideoFlag : uint32_t {
    kVideoAutoPlay = 1, // as soon as it has a film, and when the App starts
    kVideoAutoLoop = 2,
    fPausedByApp = 8,  // plays again with the App
    fEndOfStream = 16, // there is nothing more to decode; what waits is still shown
    fFrameShown = 32,  // the slot in front, which is free now
};

enum VideoQuality : int32_t { kHighColor, kTrueColor }; // 16 and 24 bits

struct VideoCacheSlot {
    bool ready = false;
    std::vector<uint8_t> pixels; // of one frame, as the quality says
};

struct Video {
    Texture *texture;
    AssetUse<VideoBuffer> videobuffer;
    VideoStreamState stream_state;
    Handler handler;
    int32_t state = 0; // a RunState
    uint32_t flags = 0;
    float speed = 1;
    int32_t quality = kHighColor;
    float frame_timer = 0; // seconds of the film since a frame fell due
    double last_time = 0;  // of the App's clock
    RefOf<Asset> level;    // whose text has played it: the two begin together
    uint32_t frame = 0;    // that was decoded last
    uint8_t slot_count = 1;
    std::vector<VideoCacheSlot> slots; // none without a film

    explicit Video(Texture *owner) : texture(owner) { handler.type = 3; }
};

void VideoFree(Video *video);
bool VideoIsThere(const Video &video); // false while the level that plays it isn't shown yet
void VideoSetVideoBuffer(Video *video, VideoBuffer *buffer, int32_t quality); // shows its first frame
void VideoSetCache(Video *video, uint8_t count); // so many slots, all of them empty

bool VideoPlay(Video *video); // true when they change something
bool VideoPause(Video *video);
bool VideoStop(Video *video);

// In every frame of the App, the second one after the first.
bool VideoUpdate(Video *video); // true when a frame fell due
bool VideoDecompress(Video *video);

// To a frame, or to a time in seconds. The fast ones stop at a keyframe before it.
void VideoSeekFrame(Video *video, int32_t frame);
void VideoSeekFrameFast(Video *video, int32_t frame);
void VideoSeek(Video *video, float time);
void VideoSeekFast(Video *video, float time);

float VideoGetPlaybackTime(Video *video); // 0 at the first frame, then the end of the one decoded last
int32_t VideoGetPlaybackFrame(Video *video);
uint8_t VideoGetCachedFrameCount(Video *video);

void VideoWriteLua(const Video *video, LuaText *text); // for the variable "vdo"
