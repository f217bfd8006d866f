#include "objs/texture/tuvo_videobuffer.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_utils.h"

#include <algorithm>
#include <cstring>
#include <utility>

static constexpr uint32_t kChunk = 4096;

VideoBuffer *VideoBufferNew(const char *name) {
    VideoBuffer *buffer = new VideoBuffer;
    buffer->asset = LibBindAsset(name, buffer);
    return buffer;
}

VideoBuffer *VideoBufferFree(VideoBuffer *buffer) {
    if (!AssetRelease(buffer)) return buffer;
    StreamFree(&buffer->stream);
    RefRetire(buffer);
    return nullptr;
}

// False at the end of the file.
static bool feed(VideoStreamState *state, const Stream &file) {
    if (state->read_position >= file.size) return false;
    uint32_t size = std::min(kChunk, file.size - state->read_position);
    char *chunk = ogg_sync_buffer(&state->ogg_sync, kChunk);
    if (!chunk) return false;
    memcpy(chunk, file.data + state->read_position, size);
    ogg_sync_wrote(&state->ogg_sync, long(size));
    state->read_position += size;
    return true;
}

// The next page of any stream in the file.
static bool read_page(VideoStreamState *state, const Stream &file, ogg_page *page) {
    for (;;) {
        long length = ogg_sync_pageseek(&state->ogg_sync, page); // below 0 what is skipped to find one
        state->next_page += uint32_t(std::abs(length));
        if (length > 0) return true;
        if (length == 0 && !feed(state, file)) return false;
    }
}

// The next one of the film.
static bool read_film_page(VideoStreamState *state, const Stream &file, ogg_page *page) {
    do {
        if (!read_page(state, file, page)) return false;
    } while (ogg_page_serialno(page) != state->ogg_stream.serialno);
    return true;
}

static uint32_t page_start(const VideoStreamState &state, const ogg_page &page) {
    return state.next_page - uint32_t(page.header_len + page.body_len);
}

static bool take_page(VideoStreamState *state, const Stream &file) {
    ogg_page page;
    if (!read_film_page(state, file, &page)) return false;
    ogg_stream_pagein(&state->ogg_stream, &page);
    uint32_t start = page_start(*state, page);
    if (!ogg_page_continued(&page)) state->packet_start = start;

    std::vector<VideoPacket> *packets = &state->packets;
    packets->clear();
    state->next_packet = 0;
    ogg_packet packet;
    while (int result = ogg_stream_packetout(&state->ogg_stream, &packet)) {
        uint32_t offset = std::exchange(state->packet_start, start);
        if (result > 0 && !th_packet_isheader(&packet)) packets->push_back({packet, 0, offset});
    }
    int64_t frame = th_granule_frame(state->theora_decoder, ogg_page_granulepos(&page));
    for (size_t i = packets->size(); i-- > 0;) (*packets)[i].frame = frame--;
    return true;
}

const VideoPacket *video_stream_read(VideoStreamState *state, const Stream &file) {
    while (state->next_packet == state->packets.size()) {
        if (!take_page(state, file)) return nullptr;
    }
    return &state->packets[state->next_packet++];
}

void video_stream_go_to(VideoStreamState *state, uint32_t offset) {
    ogg_sync_reset(&state->ogg_sync);
    ogg_stream_reset(&state->ogg_stream);
    state->read_position = state->next_page = offset;
    state->packets.clear();
    state->next_packet = 0;
}

// A page on which frames end.
struct FilmPage {
    uint32_t start = 0;
    int64_t position = -1; // of the last of them, as Ogg tells it; -1 when there is no such page
};

static FilmPage read_position(VideoStreamState *state, const Stream &file) {
    ogg_page page;
    while (read_film_page(state, file, &page)) {
        int64_t position = ogg_page_granulepos(&page);
        if (position >= 0) return {page_start(*state, page), position};
    }
    return {};
}

// The last page on which only frames before this one end. The place is halved until it is a few pages long.
static FilmPage video_bisect_seek(VideoStreamState *state, const Stream &file, int64_t frame) {
    FilmPage found;
    uint32_t low = 0, high = file.size;
    while (low < high) {
        uint32_t place = high - low > kChunk ? low + (high - low) / 2 : low;
        video_stream_go_to(state, place);
        FilmPage page = read_position(state, file);
        bool is_before = page.position >= 0 && th_granule_frame(state->theora_decoder, page.position) < frame;
        if (is_before) {
            found = page;
            low = state->next_page;
        } else if (place == low) {
            break;
        } else {
            high = place;
        }
    }
    return found;
}

void video_stream_find(VideoStreamState *state, const Stream &file, uint32_t frame) {
    FilmPage before = video_bisect_seek(state, file, frame);
    // The upper bits of a position tell the keyframe.
    int shift = state->theora_info.keyframe_granule_shift;
    int64_t keyframe =
        before.position < 0 ? 0 : th_granule_frame(state->theora_decoder, before.position >> shift << shift);
    video_stream_go_to(state, keyframe > 0 ? video_bisect_seek(state, file, keyframe).start : 0);
    while (const VideoPacket *packet = video_stream_read(state, file)) {
        if (packet->frame < keyframe) continue;
        --state->next_packet;
        return;
    }
}

VideoStreamState::~VideoStreamState() { video_stream_close(this); }

void video_stream_close(VideoStreamState *state) {
    ogg_stream_clear(&state->ogg_stream);
    ogg_sync_clear(&state->ogg_sync);
    th_setup_free(state->theora_setup);
    th_decode_free(state->theora_decoder);
    th_info_clear(&state->theora_info);
    state->theora_setup = nullptr;
    state->theora_decoder = nullptr;
    state->packets.clear();
    state->next_packet = state->read_position = state->next_page = 0;
}

struct TheoraComment : th_comment {
    TheoraComment() { th_comment_init(this); }
    ~TheoraComment() { th_comment_clear(this); }
};

static bool take_header(VideoStreamState *state, TheoraComment *comment, ogg_packet *packet) {
    return th_decode_headerin(&state->theora_info, comment, &state->theora_setup, packet) > 0;
}

// Every stream of a file begins with a page of its own, and all of these come first.
static bool find_film(VideoStreamState *state, const Stream &file, TheoraComment *comment) {
    bool is_found = false;
    ogg_page page;
    while (read_page(state, file, &page)) {
        if (!ogg_page_bos(&page)) {
            if (is_found) ogg_stream_pagein(&state->ogg_stream, &page);
            break;
        }
        if (is_found) continue;
        ogg_packet packet;
        ogg_stream_init(&state->ogg_stream, ogg_page_serialno(&page));
        ogg_stream_pagein(&state->ogg_stream, &page);
        is_found =
            ogg_stream_packetout(&state->ogg_stream, &packet) > 0 && take_header(state, comment, &packet);
        if (!is_found) ogg_stream_clear(&state->ogg_stream);
    }
    return is_found;
}

static int open(VideoStreamState *state, const Stream &file) {
    TheoraComment comment;
    th_info_init(&state->theora_info);
    ogg_sync_init(&state->ogg_sync);
    if (!find_film(state, file, &comment)) return kVideoNoTheora;
    if (state->theora_info.pixel_fmt != TH_PF_420) return kVideoNo420;
    for (int headers = 1; headers < 3;) {
        ogg_packet packet;
        int result = ogg_stream_packetout(&state->ogg_stream, &packet);
        if (result < 0) return kVideoGap;
        if (result > 0) {
            if (!take_header(state, &comment, &packet)) return kVideoBadHeader;
            ++headers;
        } else {
            ogg_page page;
            if (!read_page(state, file, &page)) return kVideoCutOff;
            ogg_stream_pagein(&state->ogg_stream, &page);
        }
    }
    // No texture holds more, but a header may ask for more memory than there is.
    static constexpr uint32_t kMostPixels = 16384;
    const th_info &film = state->theora_info;
    if (std::max(film.frame_width, film.frame_height) > kMostPixels) return kVideoBadHeader;
    state->theora_decoder = th_decode_alloc(&film, state->theora_setup);
    if (!state->theora_decoder) return kVideoBadHeader;
    video_stream_go_to(state, 0); // the headers are passed over
    return kVideoLoaded;
}

int VideoBufferLoad(VideoBuffer *buffer, VideoStreamState *state) {
    if (!StreamView(buffer->stream).starts_with("OggS")) return kVideoNoOgg;
    ProfilerZone zone("VideoBufferLoad");
    video_stream_close(state);
    int result = open(state, buffer->stream);
    if (result != kVideoLoaded) video_stream_close(state);
    return result;
}

VideoBufferInfo VideoBufferBuildInfo(VideoBuffer *buffer) {
    ProfilerZone zone("VideoBufferBuildInfo");
    buffer->info = {};
    VideoStreamState state;
    if (VideoBufferLoad(buffer, &state) != kVideoLoaded) return {};
    const th_info &film = state.theora_info;
    int64_t count = 0;
    while (const VideoPacket *packet = video_stream_read(&state, buffer->stream)) count = packet->frame + 1;
    double fps = double(film.fps_numerator) / film.fps_denominator;
    buffer->info = {film.frame_width, film.frame_height, float(fps), float(double(count) / fps),
                    uint32_t(std::max<int64_t>(count - 1, 0))};
    return buffer->info;
}

void VideoBufferBuildKeyframeList(VideoBuffer *buffer) {
    ProfilerZone zone("VideoBufferBuildKeyframeList");
    buffer->keyframes = {{0, 0}};
    VideoStreamState state;
    if (VideoBufferLoad(buffer, &state) != kVideoLoaded) return;
    while (const VideoPacket *packet = video_stream_read(&state, buffer->stream)) {
        if (video_is_keyframe(*packet) && packet->frame > 0)
            buffer->keyframes.push_back({uint32_t(packet->frame), packet->offset});
    }
}

void VideoBufferSetData(VideoBuffer *buffer, std::string_view data, uint32_t length) {
    data = data.substr(0, length);
    if (data.size() < sizeof(VideoBufferInfo)) return;
    memcpy(&buffer->info, data.data(), sizeof(VideoBufferInfo));
    data.remove_prefix(sizeof(VideoBufferInfo));
    if (data.empty()) return;
    buffer->keyframes.clear();
    for (; data.size() >= sizeof(VideoKeyframe); data.remove_prefix(sizeof(VideoKeyframe)))
        memcpy(&buffer->keyframes.emplace_back(), data.data(), sizeof(VideoKeyframe));
}

void VideoBufferWriteLua(const VideoBuffer *buffer, LuaText *text) {
    std::string data(reinterpret_cast<const char *>(&buffer->info), sizeof buffer->info);
    data.append(reinterpret_cast<const char *>(buffer->keyframes.data()),
                buffer->keyframes.size() * sizeof(VideoKeyframe));
    LuaTextLocal(text, "vbu", "VideoBuffer.New(%q)", buffer->asset->name);
    LuaTextPrint(text, "VideoBuffer.SetData(vbu,\"%s\",%u)\n", utils_escape_bytes(data), data.size());
    LuaTextLocal(text, "str", "vbu.stream");
    StreamWriteLuaData(buffer->stream, "str", text->out);
}
