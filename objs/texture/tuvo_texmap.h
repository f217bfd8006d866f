// The image of a texture in memory: its layout, and its pixels while they are there. They lie without gaps:
// the channels of a texel, the texels of a row, the rows of a layer from the top, the layers.
//
// The layout can change without the pixels, and files may state anything, so the two need not match. Whatever
// touches pixels goes by the length that the block really has.
#pragma once

#include "objs/lib/tuvo_sidedata.h"
#include "objs/texture/tuvo_mipmap.h"

#include <span>

enum TexmapOption : int32_t {
    fLuminanceToAlpha = 1,
    f16bits = 2, // with fFloat half floats, but only for OpenGL
    fUse5551 = 4,
    fFloat = 8,
    fNoClear = 16, // the pixels stay in memory once OpenGL has them
    fNoSave = 32,
    fNoOverride = 64, // refuses to be resized
    fMultiSample = 128,
    fArray = 256, // layers make an array texture, not a 3-D one
    kTexmapSRGB = 0x40000000,
    kTexmapLayoutChanged = INT32_MIN, // since the pixels were set
};

// What a texel is. Up to four it is a number of channels.
enum TexmapKind : uint8_t { kTexmapDepth = 5, kTexmapDepthStencil = 6, kTexmapStored = kStoredTexture };

struct Texmap {
    struct Texture *texture = nullptr; // owner
    uint16_t width = 0, height = 0, depth = 1;
    uint8_t byte = 0; // a TexmapKind; the pixels of a stored image are a whole KTX file
    uint8_t samples = 0;
    int32_t options = 0;
    SideData pixels;
};

uint8_t TexmapGetPixelSize(const Texmap &texmap);               // bytes
uint64_t TexmapGetMemUsage(const Texmap &texmap);               // of the texels that the layout states
bool TexmapNeedPixels(const Texmap &texmap);                    // stored ones come back into memory
std::span<const uint8_t> TexmapGetTexels(const Texmap &texmap); // empty when not all of them are there

// The channels of the first layer, bytes or floats; empty unless there are one to four a texel, and all of
// them.
template <class Channel> std::span<Channel> TexmapGetLayer(const Texmap &texmap) {
    size_t count = size_t(texmap.width) * texmap.height * texmap.byte;
    bool is_there = texmap.pixels.data && count * sizeof(Channel) <= texmap.pixels.size;
    if (!is_there || texmap.byte > 4) return {};
    return {reinterpret_cast<Channel *>(texmap.pixels.data), count};
}

void TexmapGenerate(Texmap *texmap, bool clear); // makes the pixels that the layout states
void TexmapSetData(Texmap *texmap, std::string_view bytes);
void TexmapClear(Texmap *texmap); // lets go of the pixels, also of changed ones, unless they are to stay
// Filters are those of the resizing library, 0 for its choice. Up to four channels, in one layer.
bool TexmapResize(Texmap *texmap, uint16_t width, uint16_t height, uint8_t filter);
bool TexmapTo16Bits(Texmap *texmap); // packs three or four channels of bytes

// A channel by its place among all of the image.
uint8_t TexmapGetByte(const Texmap &texmap, uint32_t index);
bool TexmapSetByte(Texmap *texmap, uint32_t index, uint8_t value);
float TexmapGetFloat(const Texmap &texmap, uint32_t index);
bool TexmapSetFloat(Texmap *texmap, uint32_t index, float value);

// Image files of one layer. False, with an older file left as it was, when the image can't be written in that
// form.
bool TexmapSavePNG(const Texmap &texmap, const char *path);
bool TexmapSaveTGA(const Texmap &texmap, const char *path);
bool TexmapSaveBMP(const Texmap &texmap, const char *path);
bool TexmapSaveHDR(const Texmap &texmap, const char *path);
bool TexmapSaveKTX(const Texmap &texmap, const char *path); // a stored file as it is
