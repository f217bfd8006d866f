#include "objs/texture/tuvo_texture.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/texture/tuvo_colorband.h"
#include "objs/texture/tuvo_colorvector.h"
#include "objs/texture/tuvo_font.h"
#include "objs/texture/tuvo_video.h"

// Scripts see a texture's kind, and what belongs to that kind, as a record of its own.
struct TextureData;

template <class Data> static ScriptMember data(const char *name) {
    return property(name, TextureGetData<Data>);
}

static const ScriptMember kTextureData[] = {
    number("type", &Texture::type, kReadOnly),
    data<Font>("font"),
    data<Video>("video"),
    data<ColorBand>("colorband"),
    data<ColorVector>("colorvector"),
};

static const ScriptMember kTexture[] = {
    reference("asset", &Texture::asset),
    property(
        "data", +[](Texture *texture) { return reinterpret_cast<TextureData *>(texture); }),
    view("sampler", &Texture::sampler, kReadOnly),
    view("texmap", &Texture::texmap, kReadOnly),
    count("mipmap_count", &Texture::mipmaps),
    count("cubemap_count", &Texture::cubemaps),
    number("usage", &Texture::usage, kReadOnly),
    number("buffer_id", &Texture::buffer_id, kReadOnly),
    method("Update", TextureUpdate),
    method("AddMipmap", TextureAddMipmap),
    method("SetMipmap", TextureSetMipmap),
    method("GetMipmap", TextureGetMipmap),
    method("GetMipmapIndex", TextureGetMipmapIndex),
    method("SetMipmapIndex", TextureSetMipmapIndex),
    method("RemoveMipmap", TextureRemoveMipmap),
    method("SwapMipmaps", TextureSwapMipmaps),
    method("SetUsage", TextureSetUsage).expects("UsageType const"),
};

static const ScriptClass kClasses[] = {
    script_class<Texture>("Texture", kTexture),
    script_class<TextureData>("TextureData", kTextureData),
};

static const ScriptConstant kTextureType[] = {
    {"kAttachment", 0}, {"kImage", 1},     {"kFont", 2},        {"kVideo", 3},
    {"kStorage", 4},    {"kColorBand", 5}, {"kColorVector", 6},
};

static const ScriptGroup kGroups[] = {{"_kTextureType", "TextureType", kTextureType}};

static const ScriptMember kFunctions[] = {
    method("New", TextureNew).expects(",TextureType const"),
};

extern const ScriptModule kTextureModule = {
    .name = "Texture", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
