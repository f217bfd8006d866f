// Sounds for tests: steady tones as Ogg Vorbis files.
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>
#include <vorbis/vorbisenc.h>

// Wraps libvorbis and libogg: the constructor writes the headers, encode turns samples into
// packets and pages, and file collects the bytes. The library's structs keep pointers to one
// another, so an encoder must stay where it was made.
struct ToneEncoder {
    ToneEncoder(int channels, int rate) {
        vorbis_info_init(&info);
        vorbis_encode_init_vbr(&info, channels, rate, 0.4f);
        vorbis_comment_init(&comment);
        vorbis_analysis_init(&state, &info);
        vorbis_block_init(&state, &block);
        ogg_stream_init(&stream, 1);
        ogg_packet header[3];
        vorbis_analysis_headerout(&state, &comment, &header[0], &header[1], &header[2]);
        for (ogg_packet &packet : header) ogg_stream_packetin(&stream, &packet);
        // Flushing ends the page after the headers even if it isn't full, because Vorbis wants its
        // sound to begin on a fresh page.
        write_pages(ogg_stream_flush);
    }
    ~ToneEncoder() {
        ogg_stream_clear(&stream);
        vorbis_block_clear(&block);
        vorbis_dsp_clear(&state);
        vorbis_comment_clear(&comment);
        vorbis_info_clear(&info);
    }
    // Both functions passed as take return 0 once no page is ready. A page points into the
    // stream's own memory, so its bytes are copied before the next call.
    void write_pages(int (*take)(ogg_stream_state *, ogg_page *)) {
        for (ogg_page page; take(&stream, &page);) {
            file.append(reinterpret_cast<char *>(page.header), size_t(page.header_len));
            file.append(reinterpret_cast<char *>(page.body), size_t(page.body_len));
        }
    }
    void encode(int samples) { // 0 at the end
        vorbis_analysis_wrote(&state, samples);
        while (vorbis_analysis_blockout(&state, &block) == 1) {
            // No packet is asked for here, since the bitrate manager hands them out below.
            vorbis_analysis(&block, nullptr);
            vorbis_bitrate_addblock(&block);
            for (ogg_packet packet; vorbis_bitrate_flushpacket(&state, &packet);) {
                ogg_stream_packetin(&stream, &packet);
            }
            write_pages(ogg_stream_pageout);
        }
    }

    std::string file;
    vorbis_info info;
    vorbis_comment comment;
    vorbis_dsp_state state;
    vorbis_block block;
    ogg_stream_state stream;
};

// Rounds the length down to whole samples: 0.1 seconds at 44100 are 4410, encoded as four blocks
// of 1024 and one of 314.
inline std::string EncodeTone(float seconds, int channels = 1, float pitch = 440, int rate = 44100) {
    static constexpr int kStep = 1024;
    ToneEncoder encoder(channels, rate);
    int count = int(seconds * float(rate));
    for (int start = 0; start < count; start += kStep) {
        float **samples = vorbis_analysis_buffer(&encoder.state, kStep);
        int size = std::min(kStep, count - start);
        for (int i = 0; i < size; ++i) {
            // Counting from the start of the tone keeps the wave unbroken between blocks.
            float turns = float(start + i) * pitch / float(rate);
            float value = std::sin(turns * 2 * std::numbers::pi_v<float>) / 2;
            for (int channel = 0; channel < channels; ++channel) samples[channel][i] = value;
        }
        encoder.encode(size);
    }
    encoder.encode(0);
    return encoder.file;
}
