// Films for tests: the grey in the middle of a frame tells its number. Around it lies a pattern that stays,
// so that frames build on others.
#pragma once

#include <string>
#include <theora/theoraenc.h>
#include <vector>

struct FilmSettings {
    int frames = 40;
    int fps = 25, fps_divisor = 1;
    // Theora takes only frame sides that are multiples of 16, as 64 is.
    int size = 64;           // of both sides
    int keyframe_every = 16; // frames
    th_pixel_fmt colors = TH_PF_420;
};

// The brightest grey is 16 + 69 * 3 = 223, still below 235, where the luma of video ends.
inline constexpr int kFilmGreys = 70; // then they begin anew

// The frame that a pixel in 8 bits belongs to, or its like in a later round of the greys.
inline int FilmFrame(int grey) { return (grey * 219 / 255 + 1) / 3; }

// Gathers a whole Ogg file in memory. The constructor writes the headers, then encode() takes the
// pictures in their order. The last one has to come with is_last, or the pages that the stream
// still holds never reach the file.
struct FilmEncoder {
    explicit FilmEncoder(const FilmSettings &film) {
        th_info info;
        th_info_init(&info);
        info.frame_width = info.pic_width = info.frame_height = info.pic_height = ogg_uint32_t(film.size);
        info.fps_numerator = ogg_uint32_t(film.fps);
        info.fps_denominator = ogg_uint32_t(film.fps_divisor);
        info.pixel_fmt = film.colors;
        info.quality = 63;
        encoder = th_encode_alloc(&info);
        th_info_clear(&info);
        ogg_uint32_t distance = ogg_uint32_t(film.keyframe_every);
        th_encode_ctl(encoder, TH_ENCCTL_SET_KEYFRAME_FREQUENCY_FORCE, &distance, sizeof distance);
        ogg_stream_init(&stream, 2);

        th_comment comment;
        th_comment_init(&comment);
        for (ogg_packet packet; th_encode_flushheader(encoder, &comment, &packet) > 0;) {
            ogg_stream_packetin(&stream, &packet);
            // Ogg wants the first header alone on its page, so it is flushed before the next
            // packet goes in. The flush after the loop likewise lets the pictures begin on a new
            // page.
            if (packet.b_o_s) write_pages(ogg_stream_flush);
        }
        write_pages(ogg_stream_flush);
        th_comment_clear(&comment);
    }
    ~FilmEncoder() {
        ogg_stream_clear(&stream);
        th_encode_free(encoder);
    }
    void write_pages(int (*take)(ogg_stream_state *, ogg_page *)) {
        // A page only points into memory of the stream, so it is copied before the next one is
        // taken.
        for (ogg_page page; take(&stream, &page);) {
            file.append(reinterpret_cast<char *>(page.header), size_t(page.header_len));
            file.append(reinterpret_cast<char *>(page.body), size_t(page.body_len));
        }
    }
    void encode(th_ycbcr_buffer picture, bool is_last) {
        th_encode_ycbcr_in(encoder, picture);
        for (ogg_packet packet; th_encode_packetout(encoder, is_last, &packet) > 0;)
            ogg_stream_packetin(&stream, &packet);
        // pageout waits until a page is worth writing; the flush at the end also gives the page
        // that isn't full.
        write_pages(is_last ? ogg_stream_flush : ogg_stream_pageout);
    }

    std::string file;
    th_enc_ctx *encoder;
    ogg_stream_state stream;
};

inline std::string EncodeFilm(const FilmSettings &film = {}) {
    FilmEncoder encoder(film);
    size_t pixels = size_t(film.size) * size_t(film.size);
    std::vector<unsigned char> grey(pixels), neutral(pixels, 128);
    // Stays within 16 and 215, so the pattern too is valid luma.
    for (size_t i = 0; i < pixels; ++i) grey[i] = (unsigned char)(16 + i * i * 2654435761u / 65536 % 200);
    int half = film.colors == TH_PF_420 ? film.size / 2 : film.size;
    th_ycbcr_buffer picture = {{film.size, film.size, film.size, grey.data()},
                               {half, half, half, neutral.data()},
                               {half, half, half, neutral.data()}};
    for (int frame = 0; frame < film.frames; ++frame) {
        for (int y = film.size / 4; y < film.size * 3 / 4; ++y) {
            // Steps of 3 outlast the rounding on the way to the screen. Frame 25 has luma 91,
            // which is shown as 75 * 255 / 219 = 87; FilmFrame makes 74 of it, and (74 + 1) / 3 is
            // 25 again.
            std::fill_n(&grey[size_t(y * film.size + film.size / 4)], film.size / 2,
                        (unsigned char)(16 + frame % kFilmGreys * 3));
        }
        encoder.encode(picture, frame + 1 == film.frames);
    }
    return encoder.file;
}
