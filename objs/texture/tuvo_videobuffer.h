// The film asset: an Ogg Theora file in memory, with what players would otherwise have to read all of it for.
// Every player reads it at a place of its own.
#pragma once

#include "objs/base/tuvo_asset.h"

#include <ogg/ogg.h>
#include <theora/theoradec.h>
#include <vector>

struct VideoBufferInfo {
    uint32_t width = 0, height = 0; // of whole frames, which are multiples of 16; the picture may be smaller
    float fps = 0;
    float total_time = 0;      // in seconds
    uint32_t total_frames = 0; // the last one's number
};

// Reading from the offset on reaches the frame, which builds on no other.
struct VideoKeyframe {
    uint32_t frame_number = 0;
    uint32_t stream_offset = 0;
};

struct VideoBuffer {
    Asset *asset = nullptr;
    Stream stream; // the file
    VideoBufferInfo info;
    std::vector<VideoKeyframe> keyframes;
};

struct VideoPacket {
    ogg_packet packet; // its bytes stay until the next page is read
    int64_t frame;     // the number of the frame that it holds
    uint32_t offset;   // in the file, of the page that it begins on
};

inline bool video_is_keyframe(const VideoPacket &packet) {
    return th_packet_iskeyframe(const_cast<ogg_packet *>(&packet.packet)) == 1;
}

// A film that is being read. Ogg only tells the number of the last frame that ends on a page; the reader
// takes a page at a time and counts back.
struct VideoStreamState {
    VideoStreamState() = default;
    VideoStreamState(const VideoStreamState &) = delete;
    VideoStreamState &operator=(const VideoStreamState &) = delete;
    ~VideoStreamState();

    th_info theora_info = {};
    th_setup_info *theora_setup = nullptr;
    th_dec_ctx *theora_decoder = nullptr; // null while no film is open
    ogg_sync_state ogg_sync = {};
    ogg_stream_state ogg_stream = {};
    uint32_t read_position = 0;       // up to which the file has been handed to Ogg
    uint32_t next_page = 0;           // where the next page begins, or lies behind
    uint32_t packet_start = 0;        // the page on which an unfinished packet begins
    std::vector<VideoPacket> packets; // of the current page
    size_t next_packet = 0;
};

enum VideoLoadResult : int32_t {
    kVideoLoaded = 1,
    kVideoNoOgg = 0, // the state is as it was
    kVideoNoTheora = -1,
    kVideoNo420 = -2, // its colours aren't sampled at half the size
    kVideoGap = -3,
    kVideoBadHeader = -4,
    kVideoCutOff = -5, // within the headers
};

VideoBuffer *VideoBufferNew(const char *name);     // a name, or null
VideoBuffer *VideoBufferFree(VideoBuffer *buffer); // the buffer itself while it is in use or loading
void VideoBufferSetData(VideoBuffer *buffer, std::string_view data, uint32_t length); // as saved text has it
void VideoBufferWriteLua(const VideoBuffer *buffer, LuaText *text);

VideoBufferInfo VideoBufferBuildInfo(VideoBuffer *buffer);
void VideoBufferBuildKeyframeList(VideoBuffer *buffer);

int VideoBufferLoad(VideoBuffer *buffer, VideoStreamState *state); // a VideoLoadResult
void video_stream_close(VideoStreamState *state);
const VideoPacket *video_stream_read(VideoStreamState *state, const Stream &file); // null at the end
void video_stream_go_to(VideoStreamState *state, uint32_t offset);
// What is read next is the keyframe that the frame builds on.
void video_stream_find(VideoStreamState *state, const Stream &file, uint32_t frame);
