// The texture asset: an image and the OpenGL texture that is made from it when something first draws with it.
#pragma once

#include "objs/texture/tuvo_sampler.h"
#include "objs/texture/tuvo_texmap.h"

#include <vector>

enum class TextureType : uint32_t { kAttachment, kImage, kFont, kVideo, kStorage, kColorBand, kColorVector };
enum class UsageType : int32_t { kStatic, kDynamic, kExternal }; // the first two are buffer textures

struct Texture {
    Asset *asset = nullptr;
    TextureType type = TextureType::kAttachment;
    Sampler sampler;
    Texmap texmap;
    UsageType usage = UsageType::kExternal;
    uint32_t buffer_id = 0; // of a buffer texture
    uint32_t buffer_size = 0;
    std::vector<AssetUse<Texture>> mipmaps; // slot i supplies level i + 1; 255 at most, some may be empty
    void *data = nullptr;                   // what its type has beside the image
    std::vector<RefOf<struct Cubemap>> cubemaps; // a place for each face that it is; 255 at most
    uint32_t targets = 0; // that draw into it: then its pixels are never loaded from a file
};

template <class Data> inline constexpr TextureType texture_type = {};
template <> inline constexpr TextureType texture_type<struct Font> = TextureType::kFont;
template <> inline constexpr TextureType texture_type<struct Video> = TextureType::kVideo;
template <> inline constexpr TextureType texture_type<struct ColorBand> = TextureType::kColorBand;
template <> inline constexpr TextureType texture_type<struct ColorVector> = TextureType::kColorVector;

// The font of a font texture: TextureGetData<Font>(texture). Null for textures of another type, and for null.
template <class Data> Data *TextureGetData(const Texture *texture) {
    return texture && texture->type == texture_type<Data> ? static_cast<Data *>(texture->data) : nullptr;
}

Texture *TextureNew(const char *name, TextureType type); // a name, or null
Texture *TextureFree(Texture *texture);                  // null when it was freed
void TextureUpdate(Texture *texture, bool rebuild);      // makes what OpenGL needs, or all of it anew
void TextureWriteLua(Texture *texture, LuaText *text);

// An image of the size for something to draw into, in the place of what it holds.
void TextureMakeRoom(Texture *texture, uint16_t width, uint16_t height);

inline bool TextureIsBuffer(const Texture &texture) {
    return texture.usage == UsageType::kStatic || texture.usage == UsageType::kDynamic;
}
bool TextureSetUsage(Texture *texture, UsageType usage); // counts from the next TextureUpdate on
// Before every draw with a buffer texture: a dynamic one gets the pixels that are in memory. The buffer is
// attached already.
void TextureUpdateBuffer(Texture *texture);

// Pixels that OpenGL has got leave memory, unless they are to stay there or are changes to be saved.
void texture_release_pixels(Texture *texture);
bool texture_need_pixels(Texture *texture);
void texture_reload_pixels(Texture *texture);

// Fills the image with what read(format, type, pixels) has OpenGL write. False for one that can't hold it.
template <class Read> bool TextureReadPixels(Texture *texture, Read read) {
    static constexpr GLenum kFormats[] = {GL_RED, GL_RG, GL_RGB, GL_RGBA};
    Texmap &texmap = texture->texmap;
    if (texmap.byte == 0 || texmap.byte > 4 || texmap.options & fMultiSample) return false;
    if (TexmapGetLayer<uint8_t>(texmap).empty()) TexmapGenerate(&texmap, false);
    bool is_there = texmap.options & fFloat ? !TexmapGetLayer<float>(texmap).empty()
                                            : !TexmapGetLayer<uint8_t>(texmap).empty();
    if (!is_there) return false;
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    read(kFormats[texmap.byte - 1], texmap.options & fFloat ? GL_FLOAT : GL_UNSIGNED_BYTE,
         texmap.pixels.data);
    return texmap.pixels.changed = true;
}

uint8_t TextureAddMipmap(Texture *texture); // an empty slot; gives its index, 255 when there is no more room
bool TextureSetMipmap(Texture *texture, uint8_t index, Texture *mipmap);
Texture *TextureGetMipmap(const Texture &texture, uint8_t index);
int TextureGetMipmapIndex(const Texture &texture, const Texture *mipmap); // the last; null for an empty slot
bool TextureSetMipmapIndex(Texture *texture, Texture *mipmap, uint8_t index);
bool TextureRemoveMipmap(Texture *texture, int index); // below 0 all of them
bool TextureSwapMipmaps(Texture *texture, uint8_t a, uint8_t b);
