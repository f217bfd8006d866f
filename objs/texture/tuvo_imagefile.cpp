#include "objs/app/tuvo_utils.h"
#include "objs/lib/tuvo_assetfile.h"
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

// The channels of a layer when it has one to four and all are there. The writers count in 32 bits, and need
// up to twice as many for what they write.
static uint32_t channel_count(const Texmap &texmap, size_t channel_size) {
    uint64_t count = uint64_t(texmap.width) * texmap.height * texmap.byte;
    bool is_there = texmap.pixels.data && count * channel_size <= texmap.pixels.size;
    return is_there && texmap.byte <= 4 && texmap.depth <= 1 && count <= 1u << 29 ? uint32_t(count) : 0;
}

using WriteBytes = int(stbi_write_func *append, void *file, int width, int height, int channels,
                       const void *pixels);

static bool save_bytes(const Texmap &texmap, const char *path, WriteBytes write) {
    if (texmap.options & (f16bits | fFloat) || !channel_count(texmap, 1)) return false;
    return save(path, [&](stbi_write_func *append, Stream *file) {
        return write(append, file, texmap.width, texmap.height, texmap.byte, texmap.pixels.data);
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
    bool is_float = texmap.options & fFloat;
    uint32_t count = channel_count(texmap, is_float ? sizeof(float) : 1);
    if (!count) return false;
    std::vector<float> converted;
    for (uint32_t i = 0; !is_float && i < count; ++i) converted.push_back(float(texmap.pixels.data[i]) / 255);
    auto *channels = is_float ? reinterpret_cast<float *>(texmap.pixels.data) : converted.data();
    return save(path, [&](stbi_write_func *append, Stream *file) {
        return stbi_write_hdr_to_func(append, file, texmap.width, texmap.height, texmap.byte, channels);
    });
}

bool TexmapSaveKTX(const Texmap &texmap, const char *path) {
    const SideData &file = texmap.pixels;
    return texmap.byte == kTexmapStored && file.data && path && UtilsWriteFile(path, file.data, file.size);
}
