#include "objs/base/tuvo_stream.h"
#include "objs/base/tuvo_utils.h"
#include "objs/texture/tuvo_texmap.h"

#include <stb_image_write.h>

// The image is written whole before the file is touched.
template <class Write> static bool save(const char *path, Write write) {
    ScratchStream file;
    file.growth = kStreamLargeSteps;
    auto append = [](void *stream, void *data, int size) {
        StreamAppend(static_cast<Stream *>(stream), {static_cast<char *>(data), size_t(size)});
    };
    return path && write(+append, &file) && StreamStore(file, path);
}

// The writers count in 32 bits, and need up to twice as many for what they write.
template <class Channel> static std::span<Channel> get_picture(const Texmap &texmap) {
    TexmapNeedPixels(texmap);
    std::span<Channel> channels = TexmapGetLayer<Channel>(texmap);
    return texmap.depth <= 1 && channels.size() <= 1u << 29 ? channels : std::span<Channel>();
}

using WriteBytes = int(stbi_write_func *append, void *file, int width, int height, int channels,
                       const void *pixels);

static bool save_bytes(const Texmap &texmap, const char *path, WriteBytes write) {
    std::span<uint8_t> picture = get_picture<uint8_t>(texmap);
    if (texmap.options & (f16bits | fFloat) || picture.empty()) return false;
    return save(path, [&](stbi_write_func *append, Stream *file) {
        return write(append, file, texmap.width, texmap.height, texmap.byte, picture.data());
    });
}

bool TexmapSavePNG(const Texmap &texmap, const char *path) {
    return save_bytes(
        texmap, path,
        [](stbi_write_func *append, void *file, int width, int height, int channels, const void *pixels) {
            return stbi_write_png_to_func(append, file, width, height, channels, pixels, 0);
        });
}

bool TexmapSaveTGA(const Texmap &texmap, const char *path) {
    return save_bytes(texmap, path, stbi_write_tga_to_func);
}

bool TexmapSaveBMP(const Texmap &texmap, const char *path) {
    return save_bytes(texmap, path, stbi_write_bmp_to_func);
}

bool TexmapSaveHDR(const Texmap &texmap, const char *path) {
    std::span<float> picture;
    std::vector<float> fractions;
    if (texmap.options & fFloat) {
        picture = get_picture<float>(texmap);
    } else {
        for (uint8_t byte : get_picture<uint8_t>(texmap)) fractions.push_back(float(byte) / 255);
        picture = fractions;
    }
    return !picture.empty() && save(path, [&](stbi_write_func *append, Stream *file) {
        return stbi_write_hdr_to_func(append, file, texmap.width, texmap.height, texmap.byte, picture.data());
    });
}

bool TexmapSaveKTX(const Texmap &texmap, const char *path) {
    const SideData &file = texmap.pixels;
    bool is_there = texmap.byte == kTexmapStored && TexmapNeedPixels(texmap);
    return is_there && path && UtilsWriteFile(path, file.data, file.size);
}
