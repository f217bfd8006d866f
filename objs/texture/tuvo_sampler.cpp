#include "objs/app/tuvo_log.h"
#include "objs/texture/tuvo_ktx.h"
#include "objs/texture/tuvo_texture.h"

#include <algorithm>

// The texture whose asset the sampler belongs to; null for a cubemap and for a texture without an asset.
static Texture *texture_of(const Sampler &sampler) {
    Asset *asset = sampler.asset;
    return asset && asset->type == AssetType::kTexture ? static_cast<Texture *>(asset->object) : nullptr;
}

static void bind(const Sampler &sampler) {
    GfxBindTexture(gfx->state.active.now().texture_unit, sampler.target, sampler.texture_id);
}

// ---- Formats

struct TexelFormat {
    GLenum format, internal, sized, half, full, srgb;
};

static constexpr TexelFormat kRed = {GL_RED, GL_RED, GL_R8, GL_R16F, GL_R32F};
static constexpr TexelFormat kRG = {GL_RG, GL_RG, GL_RG8, GL_RG16F, GL_RG32F};
static constexpr TexelFormat kRGB = {GL_RGB, GL_RGB, GL_RGB8, GL_RGB16F, GL_RGB32F, GL_SRGB8};
static constexpr TexelFormat kRGBA = {GL_RGBA, GL_RGBA, GL_RGBA8, GL_RGBA16F, GL_RGBA32F, GL_SRGB8_ALPHA8};

// Contexts before desktop OpenGL 3.3 have no swizzles to show one channel as grey or as alpha.
static constexpr TexelFormat kAlpha = {GL_ALPHA, GL_ALPHA, GL_ALPHA, GL_ALPHA16F_ARB, GL_ALPHA32F_ARB};
static constexpr TexelFormat kLuminance = {GL_LUMINANCE, GL_LUMINANCE, GL_LUMINANCE, GL_LUMINANCE16F_ARB,
                                           GL_LUMINANCE32F_ARB};
static constexpr TexelFormat kLuminanceAlpha = {GL_LUMINANCE_ALPHA, GL_LUMINANCE_ALPHA, GL_LUMINANCE_ALPHA,
                                                GL_LUMINANCE_ALPHA16F_ARB, GL_LUMINANCE_ALPHA32F_ARB};

static const TexelFormat &find_format(const Texmap &texmap) {
    switch (texmap.byte) {
    case 1:
        return gfx->core ? kRed : texmap.options & fLuminanceToAlpha ? kAlpha : kLuminance;
    case 2:
        return gfx->core ? kRG : kLuminanceAlpha;
    case 4:
        return kRGBA;
    default:
        return kRGB;
    }
}

static GLenum packed_type(const Texmap &texmap) {
    if (!(texmap.options & f16bits) || texmap.byte < 3 || texmap.byte > 4) return GL_UNSIGNED_BYTE;
    if (texmap.byte == 3) return GL_UNSIGNED_SHORT_5_6_5;
    return texmap.options & fUse5551 ? GL_UNSIGNED_SHORT_5_5_5_1 : GL_UNSIGNED_SHORT_4_4_4_4;
}

// Shaders read storage and buffer textures as they are.
static bool is_raw(const Sampler &sampler) {
    const Texture *owner = texture_of(sampler);
    return owner && (owner->type == TextureType::kStorage || TextureIsBuffer(*owner));
}

static void select_color_format(Sampler *sampler, const Texmap &texmap) {
    const Texture *owner = texture_of(*sampler);
    bool is_narrow = texmap.byte == 1 || texmap.byte == 2;
    bool is_sized = is_raw(*sampler) && (gfx->core || !is_narrow);
    bool is_float = texmap.options & fFloat;
    bool half = is_float && texmap.options & f16bits && gfx->half_float_textures;
    if (!is_narrow && owner && TextureIsBuffer(*owner)) half = false; // these hold whole floats
    bool full = is_float && (is_sized || gfx->float_textures);

    const TexelFormat &format = find_format(texmap);
    sampler->format = format.format;
    sampler->type = half || full ? GL_FLOAT : is_sized ? GL_UNSIGNED_BYTE : packed_type(texmap);
    if (half) {
        sampler->internal_format = format.half;
    } else if (full) {
        sampler->internal_format = format.full;
    } else if (is_sized) {
        sampler->internal_format = format.sized;
    } else {
        bool is_srgb = texmap.options & kTexmapSRGB && gfx->srgb && format.srgb;
        sampler->internal_format = is_srgb ? format.srgb : format.internal;
    }
}

static void select_depth_format(Sampler *sampler, const Texmap &texmap) {
    bool is_short = texmap.options & f16bits, is_float = texmap.options & fFloat;
    sampler->format = GL_DEPTH_COMPONENT;
    sampler->internal_format = is_short   ? GL_DEPTH_COMPONENT16
                               : is_float ? GL_DEPTH_COMPONENT32F
                                          : GL_DEPTH_COMPONENT24;
    sampler->type = is_float ? GL_FLOAT : is_short ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
}

// How many channels are shown as grey and, with two, alpha; 0 for colours.
static int grey_channels(const Sampler &sampler, const Texmap &texmap) {
    switch (texmap.byte) {
    case 1:
    case 2:
        return gfx->core && !is_raw(sampler) ? texmap.byte : 0;
    case kTexmapDepth:
        return 1;
    case kTexmapDepthStencil:
        return 2;
    case kTexmapStored:
        return sampler.internal_format == GL_COMPRESSED_R11_EAC    ? 1
               : sampler.internal_format == GL_COMPRESSED_RG11_EAC ? 2
                                                                   : 0;
    default:
        return 0;
    }
}

static void swizzle(const Sampler &sampler, const Texmap &texmap, GLenum target) {
    int channels = grey_channels(sampler, texmap);
    if (!channels || target == GL_TEXTURE_BUFFER || gfx->es_code == GfxCode("ES20")) return;
    bool is_alpha = channels == 1 && texmap.options & fLuminanceToAlpha && texmap.byte != kTexmapDepth;
    GLint grey = is_alpha ? GL_ZERO : GL_RED;
    GLint alpha = is_alpha ? GL_RED : channels == 2 ? GL_GREEN : GL_ONE;
    const GLint sources[] = {grey, grey, grey, alpha};
    for (GLenum i = 0; i < 4; ++i) {
        GfxCall("GfxTexParameteri", glTexParameteri, target, GL_TEXTURE_SWIZZLE_R + i, sources[i]);
    }
}

// The texture is bound to the target. A stored file has brought its format along.
static void sampler_select_format(Sampler *sampler, const Texmap &texmap, GLenum target) {
    if (texmap.byte == kTexmapDepth) {
        select_depth_format(sampler, texmap);
    } else if (texmap.byte == kTexmapDepthStencil) {
        sampler->internal_format = GL_DEPTH24_STENCIL8;
        sampler->format = GL_DEPTH_STENCIL;
        sampler->type = GL_UNSIGNED_INT_24_8;
    } else if (texmap.byte != kTexmapStored) {
        select_color_format(sampler, texmap);
    }
    swizzle(*sampler, texmap, target);
}

// Storage that never changes its format needs one with a size.
static GLenum sized_format(GLenum internal_format) {
    for (const TexelFormat &format : {kRed, kRG, kRGB, kRGBA}) {
        if (format.internal == internal_format) return format.sized;
    }
    return internal_format;
}

// ---- Images

static bool has_layers(GLenum target) { return target == GL_TEXTURE_3D || target == GL_TEXTURE_2D_ARRAY; }

// Without pixels there is only room for them.
static void upload_level(const Sampler &sampler, GLenum target, int level, const ImageLevel &image) {
    GLsizei width = GLsizei(image.width), height = GLsizei(image.height), depth = GLsizei(image.depth);
    const void *pixels = image.texels.data();
    glPixelStorei(GL_UNPACK_ALIGNMENT, GLint(image.alignment));
    if (has_layers(target)) {
        GfxCall("GfxTexImage3D", glTexImage3D, target, level, GLint(sampler.internal_format), width, height,
                depth, 0, sampler.format, sampler.type, pixels);
    } else {
        GfxCall("GfxTexImage2D", glTexImage2D, target, level, GLint(sampler.internal_format), width, height,
                0, sampler.format, sampler.type, pixels);
    }
    ProfilerCount(kCountTextureData, uint32_t(GfxGetTexImageSize(sampler.format, image.width, image.height,
                                                                 image.depth, sampler.type)));
}

static void upload_compressed_level(const Sampler &sampler, GLenum target, int level,
                                    const ImageLevel &image) {
    GLsizei width = GLsizei(image.width), height = GLsizei(image.height), depth = GLsizei(image.depth);
    GLsizei size = GLsizei(image.texels.size());
    if (has_layers(target)) {
        GfxCall("GfxCompressedTexImage3D", glCompressedTexImage3D, target, level, sampler.internal_format,
                width, height, depth, 0, size, image.texels.data());
    } else {
        GfxCall("GfxCompressedTexImage2D", glCompressedTexImage2D, target, level, sampler.internal_format,
                width, height, 0, size, image.texels.data());
    }
    ProfilerCount(kCountTextureData, uint32_t(size));
}

static void sampler_upload_ktx(Sampler *sampler, Texture *texture, GLenum target, int first_level) {
    Texmap &texmap = texture->texmap;
    KtxFile ktx;
    if (const char *fault = KtxRead({texmap.pixels.data, texmap.pixels.size}, &ktx)) {
        LogPrint("The image of \"%s\" can't be drawn: %s. Make its KTX file anew.\n",
                 texture->asset ? texture->asset->name : "a texture", fault);
        return;
    }
    if (ktx.levels.empty()) return;
    texmap.width = uint16_t(ktx.levels[0].width);
    texmap.height = uint16_t(ktx.levels[0].height);
    texmap.depth = uint16_t(has_layers(target) ? ktx.levels[0].depth : 1);
    sampler->internal_format = ktx.internal_format;
    sampler->format = ktx.format;
    sampler->type = ktx.type;
    sampler_select_format(sampler, texmap, target);
    // Of compressed images OpenGL makes mipmaps for the S3TC formats at most.
    bool is_s3tc = ktx.internal_format >= GL_COMPRESSED_RGB_S3TC_DXT1_EXT &&
                   ktx.internal_format <= GL_COMPRESSED_RGBA_S3TC_DXT5_EXT;
    if (ktx.levels.size() > 1 || (!ktx.type && !is_s3tc)) {
        sampler->mip_level = int32_t(ktx.levels.size());
        sampler->max_level = sampler->mip_level - 1;
    }
    for (const ImageLevel &level : ktx.levels) {
        (ktx.type ? upload_level : upload_compressed_level)(*sampler, target, first_level++, level);
    }
}

static void upload(Sampler *sampler, Texture *texture, GLenum target, int level) {
    const Texmap &texmap = texture->texmap;
    if (texmap.byte == kTexmapStored) {
        if (texmap.pixels.data) sampler_upload_ktx(sampler, texture, target, level);
        return;
    }
    sampler_select_format(sampler, texmap, target);
    ImageLevel image = {texmap.width, texmap.height, texmap.depth, 1, {}};
    uint64_t size = GfxGetTexImageSize(sampler->format, image.width, image.height,
                                       has_layers(target) ? image.depth : 1, sampler->type);
    if (texmap.pixels.data && size <= texmap.pixels.size) image.texels = {texmap.pixels.data, size};
    upload_level(*sampler, target, level, image);
}

// ---- Making and deleting

static void gen_storage(Sampler *sampler, const Texmap &texmap) {
    sampler_select_format(sampler, texmap, sampler->target);
    GfxCall("GfxTexStorage2D", glTexStorage2D, sampler->target, 1, sized_format(sampler->internal_format),
            texmap.width, texmap.height);
    sampler->filter_min = std::clamp(sampler->filter_min, 0, 1); // there is one level
}

static void gen_multisample(Sampler *sampler, Texmap *texmap) {
    sampler_select_format(sampler, *texmap, sampler->target);
    if (!texmap->samples) texmap->samples = 4;
    GfxCall("GfxTexImage2DMultisample", glTexStorage2DMultisample, sampler->target, texmap->samples,
            sized_format(sampler->internal_format), texmap->width, texmap->height, GLboolean(GL_TRUE));
}

static void gen_buffer(Sampler *sampler, const Texture &texture) {
    sampler_select_format(sampler, texture.texmap, sampler->target);
    GfxCall("GfxTexBuffer", glTexBuffer, sampler->target, sized_format(sampler->internal_format),
            texture.buffer_id);
}

static void gen_image(Sampler *sampler, Texture *texture) {
    int mipmap_count = int(texture->mipmaps.size());
    if (texture->asset && mipmap_count) {
        sampler->base_level = std::clamp(sampler->base_level, 0, mipmap_count);
        sampler->max_level = mipmap_count;
    }
    upload(sampler, texture, sampler->target, 0);
}

static void gen_texture(Sampler *sampler, Texture *texture, GLenum target) {
    Texmap &texmap = texture->texmap;
    if (texture_need_pixels(texture) && texmap.options & kTexmapLayoutChanged) return;
    bool is_buffer = TextureIsBuffer(*texture);
    sampler->target = is_buffer ? GL_TEXTURE_BUFFER : target;
    GfxCall("GfxGenTexture", glGenTextures, 1, &sampler->texture_id);
    bind(*sampler);
    if (is_buffer) return gen_buffer(sampler, *texture);

    if (texture->type == TextureType::kStorage && target == GL_TEXTURE_2D) {
        gen_storage(sampler, texmap);
    } else if (target == GL_TEXTURE_2D_MULTISAMPLE) {
        gen_multisample(sampler, &texmap);
    } else {
        gen_image(sampler, texture);
    }
    texture_release_pixels(texture);
    SamplerUpdate(sampler);
}

void SamplerGenTexture2D(Sampler *sampler, Texture *texture) {
    ProfilerZone zone("SamplerGenTexture2D");
    bool is_multisample = texture->texmap.options & fMultiSample;
    gen_texture(sampler, texture, is_multisample ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D);
}

void SamplerGenTexture3D(Sampler *sampler, Texture *texture) {
    ProfilerZone zone("SamplerGenTexture3D");
    gen_texture(sampler, texture, texture->texmap.options & fArray ? GL_TEXTURE_2D_ARRAY : GL_TEXTURE_3D);
}

void SamplerDeleteId(Sampler *sampler) {
    if (!sampler->texture_id) return;
    ProfilerZone zone("SamplerDeleteId");
    GfxDeleteTexture(sampler->texture_id);
    sampler->texture_id = 0;
}

// ---- Sampling

template <const auto &Members> static GLint choose(int32_t value) {
    GLenum chosen = GfxNumber<Members>(value).gl();
    return GLint(chosen ? chosen : Members[0].gl);
}

static void set_parameter(const Sampler &sampler, GLenum parameter, GLint value) {
    GfxCall("GfxTexParameteri", glTexParameteri, sampler.target, parameter, value);
}

static void set_anisotropy(const Sampler &sampler, int32_t anisotropy) {
    if (!gfx->max_anisotropy) return;
    GfxCall("GfxTexParameterf", glTexParameterf, sampler.target, GL_TEXTURE_MAX_ANISOTROPY_EXT,
            float(std::clamp(anisotropy, 1, gfx->max_anisotropy)));
}

// Uploads the levels that are textures of their own, and gives how many levels there are below the first.
static int32_t supply_mipmaps(const Sampler &sampler) {
    int32_t supplied = sampler.mip_level;
    Texture *texture = texture_of(sampler);
    if (!texture) return supplied;
    for (size_t i = 0; i < texture->mipmaps.size(); ++i) {
        AssetUse<Texture> mipmap = texture->mipmaps[i]; // a side file runs here
        if (!mipmap) continue;
        texture_need_pixels(mipmap);
        bind(sampler);
        upload(&mipmap->sampler, mipmap, sampler.target, int(i) + 1);
        texture_release_pixels(mipmap);
        ++supplied;
    }
    return texture->texmap.byte == kTexmapStored ? sampler.mip_level : supplied;
}

void SamplerUpdate(Sampler *sampler) {
    if (!gfx || !sampler->texture_id) return;
    ProfilerZone zone("SamplerUpdate");
    bind(*sampler);
    bool has_depth = sampler->target == GL_TEXTURE_3D || sampler->target == GL_TEXTURE_CUBE_MAP;
    if (!has_depth && sampler->target != GL_TEXTURE_2D && sampler->target != GL_TEXTURE_2D_ARRAY) return;
    if (has_depth) set_parameter(*sampler, GL_TEXTURE_WRAP_R, choose<kWrapMode>(sampler->wrap_r));
    set_parameter(*sampler, GL_TEXTURE_WRAP_S, choose<kWrapMode>(sampler->wrap_s));
    set_parameter(*sampler, GL_TEXTURE_WRAP_T, choose<kWrapMode>(sampler->wrap_t));
    set_parameter(*sampler, GL_TEXTURE_MIN_FILTER, choose<kFilter>(sampler->filter_min));
    set_parameter(*sampler, GL_TEXTURE_MAG_FILTER, sampler->filter_mag ? GL_LINEAR : GL_NEAREST);
    if (sampler->filter_min <= 1) return set_anisotropy(*sampler, 1);

    if (!supply_mipmaps(*sampler)) GfxCall("GfxGenerateMipmap", glGenerateMipmap, sampler->target);
    set_parameter(*sampler, GL_TEXTURE_BASE_LEVEL, sampler->base_level);
    bool is_limited = sampler->max_level || sampler->mip_level == 1;
    set_parameter(*sampler, GL_TEXTURE_MAX_LEVEL, is_limited ? sampler->max_level : 1000);
    set_anisotropy(*sampler, sampler->anisotropy);
}

bool SamplerReload(Sampler *sampler) {
    if (Texture *texture = texture_of(*sampler)) texture_reload_pixels(texture);
    return sampler->asset && sampler->asset->object;
}

void SamplerWriteLua(const Sampler &sampler, LuaText *text) {
    LuaTextPrint(text, "smp.wrap_r=%d\n", sampler.wrap_r);
    LuaTextPrint(text, "smp.wrap_s=%d\n", sampler.wrap_s);
    LuaTextPrint(text, "smp.wrap_t=%d\n", sampler.wrap_t);
    LuaTextPrint(text, "smp.filter_min=%d\n", sampler.filter_min);
    LuaTextPrint(text, "smp.filter_mag=%d\n", sampler.filter_mag);
    LuaTextPrint(text, "smp.base_level=%d\n", sampler.base_level);
    LuaTextPrint(text, "smp.max_level=%d\n", sampler.max_level);
    LuaTextPrint(text, "smp.anisotropy=%d\n", sampler.anisotropy);
}
