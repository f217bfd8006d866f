// The texture asset: an image and the OpenGL texture that is made from it when something first draws with it.
#pragma once

#include "objs/app/tuvo_list.h"
#include "objs/texture/tuvo_sampler.h"
#include "objs/texture/tuvo_texmap.h"

enum TextureType : int32_t { kAttachment, kImage, kFont, kVideo, kStorage, kColorBand, kColorVector };
enum UsageType : int32_t { kStatic, kDynamic, kExternal }; // the first two are buffer textures

struct Texture {
    Asset *asset = nullptr;
    int32_t type = kAttachment;
    Sampler sampler;
    Texmap texmap;
    int32_t usage = kExternal;
    uint32_t buffer_id = 0; // of a buffer texture
    uint32_t buffer_size = 0;
    List<AssetUse<Texture>> mipmaps; // slot i supplies level i + 1; a slot may be empty
};

Texture *TextureNew(const char *name, uint32_t type); // a name, or null
Texture *TextureFree(Texture *texture);               // null when it was freed
void TextureUpdate(Texture *texture, bool rebuild);   // makes what OpenGL needs
