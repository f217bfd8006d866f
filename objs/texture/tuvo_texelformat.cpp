#include "objs/texture/tuvo_texelformat.h"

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
    const Texture *owner = sampler.texture;
    return owner && (owner->type == TextureType::kStorage || TextureIsBuffer(*owner));
}

static void select_color_format(Sampler *sampler, const Texmap &texmap) {
    bool is_narrow = texmap.byte == 1 || texmap.byte == 2;
    bool is_sized = is_raw(*sampler) && (gfx->core || !is_narrow);
    bool is_float = texmap.options & fFloat;
    bool half = is_float && texmap.options & f16bits && gfx->half_float_textures;
    if (sampler->target == GL_TEXTURE_BUFFER) half = false; // OpenGL reads the floats as they lie in memory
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
    if (SamplerIsFace(target)) target = GL_TEXTURE_CUBE_MAP; // which has one setting for all
    bool is_alpha = channels == 1 && texmap.options & fLuminanceToAlpha && texmap.byte != kTexmapDepth;
    GLint grey = is_alpha ? GL_ZERO : GL_RED;
    GLint alpha = is_alpha ? GL_RED : channels == 2 ? GL_GREEN : GL_ONE;
    const GLint sources[] = {grey, grey, grey, alpha};
    for (GLenum i = 0; i < 4; ++i) {
        ProfilerCall("GfxTexParameteri", glTexParameteri, target, GL_TEXTURE_SWIZZLE_R + i, sources[i]);
    }
}

void sampler_select_format(Sampler *sampler, const Texmap &texmap, GLenum target) {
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

GLenum sampler_sized_format(GLenum internal_format) {
    for (const TexelFormat &format : {kRed, kRG, kRGB, kRGBA}) {
        if (format.internal == internal_format) return format.sized;
    }
    return internal_format;
}
