// Films beside the libraries that they are made of.
#include "bench/turns.h"
#include "objs/base/tuvo_run.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/texture/tuvo_texture.h"
#include "objs/texture/tuvo_video.h"
#include "tests/film.h"
#include "tests/gfx.h"
#include "wrap/tuvo_modules.h"

#include <libyuv.h>

static Video *open_film(const FilmSettings &settings) {
    if (!lvm) {
        OpenWindow();
        LogInit();
        GfxInit();
        LvmInit(ScriptModules());
    }
    VideoBuffer *buffer = VideoBufferNew(nullptr);
    StreamSetData(&buffer->stream, EncodeFilm(settings));
    VideoBufferBuildInfo(buffer);
    Video *video = TextureGetData<Video>(TextureNew(nullptr, TextureType::kVideo));
    video->flags |= kVideoAutoLoop;
    VideoSetVideoBuffer(video, buffer, kTrueColor);
    return video;
}

// What a program without an engine does: a loop over the packets of the file.
struct PlainPlayer {
    explicit PlainPlayer(const Stream &film) : file(film) {
        th_info_init(&info);
        th_comment_init(&comment);
        start();
        ogg_packet packet;
        while (next(&packet) && th_decode_headerin(&info, &comment, &setup, &packet) > 0) {}
        decoder = th_decode_alloc(&info, setup);
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB, int(info.frame_width), int(info.frame_height), 0, GL_RGB,
                     GL_UNSIGNED_BYTE, nullptr);
        pixels.resize(size_t(info.frame_width) * info.frame_height * 3);
    }
    void start() {
        ogg_sync_init(&sync);
        ogg_stream_init(&stream, 2);
        offset = 0;
    }
    bool next(ogg_packet *packet) {
        while (ogg_stream_packetout(&stream, packet) != 1) {
            ogg_page page;
            while (ogg_sync_pageout(&sync, &page) != 1) {
                uint32_t size = std::min(4096u, file.size - offset);
                if (!size) return false;
                memcpy(ogg_sync_buffer(&sync, size), file.data + offset, size);
                ogg_sync_wrote(&sync, size);
                offset += size;
            }
            ogg_stream_pagein(&stream, &page);
        }
        return true;
    }
    void show_next() {
        ogg_packet packet;
        do {
            if (next(&packet)) continue;
            start();
            next(&packet);
        } while (th_decode_packetin(decoder, &packet, nullptr) != 0);
        th_ycbcr_buffer planes;
        th_decode_ycbcr_out(decoder, planes);
        int width = int(info.frame_width), height = int(info.frame_height);
        libyuv::I420ToRAW(planes[0].data, planes[0].stride, planes[1].data, planes[1].stride, planes[2].data,
                          planes[2].stride, pixels.data(), width * 3, width, height);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, GL_RGB, GL_UNSIGNED_BYTE, pixels.data());
    }

    const Stream &file;
    ogg_sync_state sync;
    ogg_stream_state stream;
    uint32_t offset;
    th_info info;
    th_comment comment;
    th_setup_info *setup = nullptr;
    th_dec_ctx *decoder;
    uint32_t texture;
    std::vector<uint8_t> pixels;
};

static void BM_VideoPlay(benchmark::State &state) {
    Video *video = open_film({.frames = 100, .size = int(state.range(0))});
    VideoPlay(video);
    PlainPlayer plain(video->videobuffer->stream);
    app_run.stats.delta_time = 0.04f;
    Turns(
        state,
        [&] {
            app_run.stats.app_time += 0.04f;
            VideoUpdate(video);
            VideoDecompress(video);
        },
        [&] { plain.show_next(); });
    TextureFree(video->texture);
}
BENCHMARK(BM_VideoPlay)->Arg(256)->Arg(1024)->UseManualTime();

// In a film of an hour beside one of a minute.
static void BM_VideoSeek(benchmark::State &state) {
    static Video *hour = open_film({.frames = 90000, .keyframe_every = 64}),
                 *minute = open_film({.frames = 1500, .keyframe_every = 64});
    uint32_t place = 0;
    auto seek = [&](Video *video) {
        uint32_t length = video->videobuffer->info.total_frames;
        VideoSeekFrame(video, int32_t(uint64_t(place) * length >> 16));
    };
    Turns(
        state,
        [&] {
            place = (place + 40503) & 0xffff;
            seek(hour);
        },
        [&] { seek(minute); });
}
BENCHMARK(BM_VideoSeek)->UseManualTime();
