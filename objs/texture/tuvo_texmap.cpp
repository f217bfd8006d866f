#include "objs/texture/tuvo_texmap.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/texture/tuvo_texture.h"

#include <cstring>
#include <stb_image_resize.h>

uint8_t TexmapGetPixelSize(const Texmap &texmap) {
    bool is_float = texmap.options & fFloat, is_short = texmap.options & f16bits;
    if (texmap.byte == kTexmapDepthStencil) return 4;
    if (texmap.byte == kTexmapDepth) return is_float ? 4 : is_short ? 2 : 3;
    return is_float ? uint8_t(texmap.byte * 4) : is_short ? 2 : texmap.byte;
}

uint64_t TexmapGetMemUsage(const Texmap &texmap) {
    if (texmap.byte >= kTexmapStored) return std::max(texmap.pixels.size, kStoredHeader) - kStoredHeader;
    return uint64_t(texmap.width) * texmap.height * texmap.depth * TexmapGetPixelSize(texmap);
}

bool TexmapNeedPixels(const Texmap &texmap) {
    return texmap.texture ? texture_need_pixels(texmap.texture) : texmap.pixels.data != nullptr;
}

std::span<const uint8_t> TexmapGetTexels(const Texmap &texmap) {
    uint64_t start = texmap.byte >= kTexmapStored ? kStoredHeader : 0, size = TexmapGetMemUsage(texmap);
    if (!texmap.pixels.data || start + size > texmap.pixels.size) return {};
    return {texmap.pixels.data + start, size};
}

static uint64_t channel_count(const Texmap &texmap) {
    return uint64_t(texmap.width) * texmap.height * texmap.depth * texmap.byte;
}

void TexmapGenerate(Texmap *texmap, bool clear) {
    ProfilerZone zone("TexmapGenerate");
    uint64_t size = channel_count(*texmap) * (texmap->options & fFloat ? sizeof(float) : 1);
    if (!size) return;
    if (!SideDataResize(&texmap->pixels, size)) {
        LogPrint("There is no memory for an image of %u x %u x %u texels: make it smaller.\n", texmap->width,
                 texmap->height, texmap->depth);
        return;
    }
    if (clear) memset(texmap->pixels.data, 0, size);
    texmap->options &= ~kTexmapLayoutChanged;
}

void TexmapSetData(Texmap *texmap, std::string_view bytes) {
    if (SideDataSet(&texmap->pixels, bytes)) texmap->options &= ~kTexmapLayoutChanged;
}

void TexmapClear(Texmap *texmap) {
    if (!texmap->pixels.data || texmap->options & fNoClear) return;
    texmap->options &= ~kTexmapLayoutChanged;
    SideDataFree(&texmap->pixels);
}

// The resizing library counts in 32 bits: the bytes of the result, and those of the rows that it keeps while
// it makes an image less high.
static bool is_resizable(const Texmap &from, uint16_t width, uint16_t height, uint64_t size) {
    uint64_t kept_rows = 4ull * (from.height / height + 2);
    return size < INT32_MAX && kept_rows * width * from.byte * sizeof(float) < INT32_MAX;
}

bool TexmapResize(Texmap *texmap, uint16_t width, uint16_t height, uint8_t filter) {
    bool is_float = texmap->options & fFloat, is_same = width == texmap->width && height == texmap->height;
    if (texmap->byte > 4 || texmap->depth > 1 || is_same || texmap->options & (f16bits | fNoOverride)) {
        return false;
    }
    uint64_t size = uint64_t(width) * height * TexmapGetPixelSize(*texmap);
    TexmapNeedPixels(*texmap);
    if (!size || TexmapGetTexels(*texmap).empty() || !is_resizable(*texmap, width, height, size))
        return false;

    ProfilerZone zone("TexmapResize");
    SideData resized;
    auto chosen = stbir_filter(std::min<int>(filter, STBIR_FILTER_MITCHELL));
    if (!SideDataResize(&resized, size) ||
        !stbir_resize(texmap->pixels.data, texmap->width, texmap->height, 0, resized.data, width, height, 0,
                      is_float ? STBIR_TYPE_FLOAT : STBIR_TYPE_UINT8, texmap->byte, STBIR_ALPHA_CHANNEL_NONE,
                      0, STBIR_EDGE_CLAMP, STBIR_EDGE_CLAMP, chosen, chosen, STBIR_COLORSPACE_LINEAR,
                      nullptr)) {
        return false;
    }
    texmap->pixels = std::move(resized);
    texmap->width = width;
    texmap->height = height;
    texmap->options &= ~kTexmapLayoutChanged;
    return true;
}

static uint16_t pack(const uint8_t *texel, bool has_alpha, bool use_5551) {
    uint8_t r = texel[0], g = texel[1], b = texel[2];
    if (!has_alpha) return uint16_t(r >> 3 << 11 | g >> 2 << 5 | b >> 3);
    uint8_t a = texel[3];
    return use_5551 ? uint16_t(r >> 3 << 11 | g >> 3 << 6 | b >> 3 << 1 | a >> 7)
                    : uint16_t(r >> 4 << 12 | g >> 4 << 8 | b >> 4 << 4 | a >> 4);
}

// Packed pixels take less than their channels say, which is how they are told from those that aren't.
bool TexmapTo16Bits(Texmap *texmap) {
    SideData &pixels = texmap->pixels;
    if (!TexmapNeedPixels(*texmap) || texmap->depth > 1 || !(texmap->options & f16bits) ||
        texmap->options & fFloat) {
        return false;
    }
    ProfilerZone zone("TexmapTo16Bits");
    if (texmap->byte != 3 && texmap->byte != 4) {
        texmap->options &= ~f16bits;
        return false;
    }
    uint64_t bytes = channel_count(*texmap), count = bytes / texmap->byte;
    if (!bytes || pixels.size < bytes) return false;
    for (uint64_t i = 0; i < count; ++i) {
        uint16_t texel = pack(pixels.data + i * texmap->byte, texmap->byte == 4, texmap->options & fUse5551);
        memcpy(pixels.data + i * sizeof texel, &texel, sizeof texel);
    }
    return SideDataResize(&pixels, count * sizeof(uint16_t));
}

// Where a channel lies; null unless channels are of the type and the pixels reach that far.
template <class Channel> static Channel *channel_at(const Texmap &texmap, uint32_t index) {
    TexmapNeedPixels(texmap);
    bool fits =
        sizeof(Channel) == sizeof(float) ? texmap.options & fFloat : !(texmap.options & (fFloat | f16bits));
    bool is_there = texmap.pixels.data && index < texmap.pixels.size / sizeof(Channel);
    if (!fits || !is_there || texmap.byte > 4 || index >= channel_count(texmap)) return nullptr;
    return reinterpret_cast<Channel *>(texmap.pixels.data) + index;
}

template <class Channel> static bool set_channel(Texmap *texmap, uint32_t index, Channel value) {
    Channel *channel = channel_at<Channel>(*texmap, index);
    if (!channel) return false;
    *channel = value;
    return texmap->pixels.changed = true;
}

uint8_t TexmapGetByte(const Texmap &texmap, uint32_t index) {
    const uint8_t *channel = channel_at<uint8_t>(texmap, index);
    return channel ? *channel : 0;
}

float TexmapGetFloat(const Texmap &texmap, uint32_t index) {
    const float *channel = channel_at<float>(texmap, index);
    return channel ? *channel : 0;
}

bool TexmapSetByte(Texmap *texmap, uint32_t index, uint8_t value) {
    return set_channel(texmap, index, value);
}

bool TexmapSetFloat(Texmap *texmap, uint32_t index, float value) { return set_channel(texmap, index, value); }
