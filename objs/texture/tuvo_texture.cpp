#include "objs/texture/tuvo_cubemap.h"

#include "objs/base/tuvo_column.h"
#include "objs/base/tuvo_slots.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/texture/tuvo_colorband.h"
#include "objs/texture/tuvo_colorvector.h"
#include "objs/texture/tuvo_font.h"
#include "objs/texture/tuvo_video.h"

#include <algorithm>

static constexpr char kPart[] = "texmap"; // the side file with the pixels

// What textures of a type have beside the image, if anything.
struct TextureKind {
    bool has_side_file = false;   // of others the pixels are made or drawn as the game runs
    const char *member = nullptr; // of the texture's data in scripts,
    const char *local = nullptr;  // and what saved text calls it
    void *(*make)(Texture *texture) = nullptr;
    void (*free)(void *data) = nullptr;
    void (*write)(void *data, LuaText *text) = nullptr;
};

template <class Data> static void *makes(Texture *texture) { return new Data(texture); }

static constexpr TextureKind kKinds[] = {
    {}, // kAttachment
    {.has_side_file = true},
    {true, "font", "fnt", makes<Font>, column<RefFree<Font>>, column<FontWriteLua>},
    {false, "video", "vdo", makes<Video>, column<VideoFree>, column<VideoWriteLua>},
    {}, // kStorage
    {true, "colorband", "bnd", makes<ColorBand>, column<ColorBandFree>, column<ColorBandWriteLua>},
    {true, "colorvector", "vec", makes<ColorVector>, column<RefFree<ColorVector>>,
     column<ColorVectorWriteLua>},
};

static const TextureKind &kind_of(const Texture &texture) { return kKinds[uint32_t(texture.type)]; }

Texture *TextureNew(const char *name, TextureType type) {
    Texture *texture = new Texture;
    if (type <= TextureType::kColorVector) texture->type = type;
    texture->asset = LibBindAsset(name, texture);
    texture->sampler.texture = texture->texmap.texture = texture;
    if (auto make = kind_of(*texture).make) texture->data = make(texture);
    return texture;
}

static void delete_gl_objects(Texture *texture) {
    SamplerDeleteId(&texture->sampler);
    if (texture->buffer_id) GfxDeleteBuffers(1, &texture->buffer_id);
    texture->buffer_id = texture->buffer_size = 0;
}

Texture *TextureFree(Texture *texture) {
    if (!AssetRelease(texture)) return texture;
    texture->mipmaps.clear();
    delete_gl_objects(texture);
    if (texture->data) kind_of(*texture).free(texture->data);
    RefRetire(texture);
    return nullptr;
}

bool texture_need_pixels(Texture *texture) {
    bool is_drawn = texture->targets;
    if (kind_of(*texture).has_side_file && !is_drawn)
        SideDataNeed(&texture->texmap.pixels, texture->asset, kPart);
    return texture->texmap.pixels.data;
}

void texture_reload_pixels(Texture *texture) {
    if (kind_of(*texture).has_side_file) SideDataReload(&texture->texmap.pixels, texture->asset, kPart);
}

void texture_release_pixels(Texture *texture) {
    Texmap &texmap = texture->texmap;
    if (texture->type == TextureType::kVideo) return;
    bool to_be_saved = texture->asset && kind_of(*texture).has_side_file && !(texmap.options & fNoSave);
    if (!to_be_saved || !texmap.pixels.changed) TexmapClear(&texmap);
}

static void fill_buffer(Texture *texture) {
    std::span<const uint8_t> texels = TexmapGetTexels(texture->texmap);
    uint32_t size = uint32_t(std::min<uint64_t>(TexmapGetMemUsage(texture->texmap), UINT32_MAX));
    GfxBindBuffer(GL_TEXTURE_BUFFER, texture->buffer_id);
    if (size > texture->buffer_size) {
        GLenum usage = texture->usage == UsageType::kDynamic ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW;
        GfxBufferData(GL_TEXTURE_BUFFER, size, texels.data(), usage);
        texture->buffer_size = size;
    } else if (!texels.empty()) {
        GfxBufferSubData(GL_TEXTURE_BUFFER, 0, size, texels.data());
    }
}

void TextureUpdateBuffer(Texture *texture) {
    if (texture->usage == UsageType::kDynamic && texture->texmap.pixels.data) fill_buffer(texture);
    texture_release_pixels(texture);
}

// Their faces are uploaded first: the pixels stay in memory for the texture itself.
static void rebuild_cubemaps(Texture *texture) {
    int32_t &options = texture->texmap.options, stays = options & fNoClear;
    std::vector<RefOf<Cubemap>> cubemaps = texture->cubemaps; // side files run
    options |= fNoClear;
    for (size_t i = cubemaps.size(); i-- > 0;) {
        if (cubemaps[i]) CubemapUpdate(cubemaps[i], true);
    }
    if (!stays) options &= ~fNoClear;
}

void TextureUpdate(Texture *texture, bool rebuild) {
    if (!gfx) return;
    if (rebuild) {
        delete_gl_objects(texture);
        rebuild_cubemaps(texture);
    }
    if (TextureIsBuffer(*texture)) {
        texture_need_pixels(texture);
        if (!texture->buffer_id) texture->buffer_id = GfxGenBuffer();
        fill_buffer(texture);
    }
    if (texture->sampler.texture_id) return;
    (texture->texmap.depth > 1 ? SamplerGenTexture3D : SamplerGenTexture2D)(&texture->sampler, texture);
}

void TextureMakeRoom(Texture *texture, uint16_t width, uint16_t height) {
    Texmap &texmap = texture->texmap;
    SideDataFree(&texmap.pixels);
    texmap.width = width;
    texmap.height = height;
    texmap.options &= ~kTexmapLayoutChanged;
    TextureUpdate(texture, true);
}

bool TextureSetUsage(Texture *texture, UsageType usage) {
    if (!glTexBuffer) return false;
    bool may_be_buffer = texture->type == TextureType::kAttachment || texture->type == TextureType::kImage;
    texture->usage = may_be_buffer ? usage : UsageType::kExternal;
    return may_be_buffer;
}

uint8_t TextureAddMipmap(Texture *texture) {
    size_t index = texture->mipmaps.size();
    if (index < UINT8_MAX) texture->mipmaps.emplace_back();
    return uint8_t(index);
}

bool TextureSetMipmap(Texture *texture, uint8_t index, Texture *mipmap) {
    if (index >= texture->mipmaps.size()) return false;
    texture->mipmaps[index] = mipmap;
    return true;
}

Texture *TextureGetMipmap(const Texture &texture, uint8_t index) {
    return index < texture.mipmaps.size() ? texture.mipmaps[index].record : nullptr;
}

int TextureGetMipmapIndex(const Texture &texture, const Texture *mipmap) {
    return SlotsFindLast(texture.mipmaps, [&](const Texture *held) { return held == mipmap; });
}

bool TextureSetMipmapIndex(Texture *texture, Texture *mipmap, uint8_t index) {
    return SlotsMove(&texture->mipmaps, TextureGetMipmapIndex(*texture, mipmap), index);
}

bool TextureRemoveMipmap(Texture *texture, int index) { return SlotsRemove(&texture->mipmaps, index); }

bool TextureSwapMipmaps(Texture *texture, uint8_t a, uint8_t b) { return SlotsSwap(&texture->mipmaps, a, b); }

static void write_data(const Texture &texture, LuaText *text) {
    const TextureKind &kind = kind_of(texture);
    LuaTextLocal(text, kind.local, "tex.data.%s", kind.member);
    kind.write(texture.data, text);
}

static void write_mipmaps(const Texture &texture, LuaText *text) {
    for (size_t i = 0; i < texture.mipmaps.size(); ++i) {
        LuaTextPrint(text, "tex:AddMipmap()\n");
        if (uint32_t uid = texture.mipmaps[i].uid())
            LuaTextPrint(text, "tex:SetMipmap(%d,Lib:GetTexture(%u))\n", i, uid);
    }
}

static void write_pixels(std::string_view bytes, LuaText *text) {
    LuaTextPrint(text, "Texmap.SetData(txm,\"%s\",%u)\n", utils_escape_bytes(bytes), bytes.size());
}

// What is shorter than the layout states would only replace a better file. An asset without a uid can't be
// asked for by a side file: its own text holds the pixels.
static void save_pixels(Texture *texture, LuaText *text) {
    Texmap &texmap = texture->texmap;
    std::span<const uint8_t> pixels = TexmapGetTexels(texmap);
    if (texmap.byte >= kTexmapStored) pixels = {texmap.pixels.data, texmap.pixels.size};
    if (!texmap.pixels.data || pixels.empty()) return;
    std::string_view bytes(reinterpret_cast<const char *>(pixels.data()), pixels.size());
    if (!texture->asset->uid) return write_pixels(bytes, text);
    if (texmap.options & fNoSave) return;

    LuaText side = SideDataText();
    LuaTextPrint(&side, "local txm=Lib:GetTexture(%u).texmap\n", texture->asset->uid);
    write_pixels(bytes, &side);
    SideDataSave(side, texture->asset, kPart, [texture] {
        texture->texmap.pixels.changed = false;
        texture_release_pixels(texture);
    });
    texture_release_pixels(texture);
}

void TextureWriteLua(Texture *texture, LuaText *text) {
    LuaTextLocal(text, "tex", "Texture.New(%q,%d)", texture->asset->name, texture->type);
    LuaTextLocal(text, "smp", "tex.sampler");
    ScriptSave(text, "smp", &texture->sampler);
    if (texture->data) write_data(*texture, text);
    write_mipmaps(*texture, text);
    if (texture->usage != UsageType::kExternal) LuaTextPrint(text, "tex:SetUsage(%d)\n", texture->usage);
    LuaTextLocal(text, "txm", "tex.texmap");
    ScriptSave(text, "txm", &texture->texmap);
    if (kind_of(*texture).has_side_file) save_pixels(texture, text);
}
