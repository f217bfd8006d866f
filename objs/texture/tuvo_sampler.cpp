#include "objs/base/tuvo_log.h"
#include "objs/texture/tuvo_cubemap.h"
#include "objs/texture/tuvo_ktx.h"
#include "objs/texture/tuvo_texelformat.h"

#include <algorithm>
#include <bit>
#include <utility>

Asset *SamplerGetAsset(const Sampler *sampler) {
    return sampler->cubemap ? sampler->cubemap->asset : sampler->texture->asset;
}

static void bind(const Sampler &sampler) {
    GfxBindTexture(gfx->state.active.now().texture_unit, sampler.target, sampler.texture_id);
}

static bool has_layers(GLenum target) { return target == GL_TEXTURE_3D || target == GL_TEXTURE_2D_ARRAY; }

// Without pixels there is only room for them.
static void upload_level(const Sampler &sampler, GLenum target, int level, const ImageLevel &image) {
    GLsizei width = GLsizei(image.width), height = GLsizei(image.height), depth = GLsizei(image.depth);
    const void *pixels = image.texels.data();
    glPixelStorei(GL_UNPACK_ALIGNMENT, GLint(image.alignment));
    if (has_layers(target)) {
        ProfilerCall("GfxTexImage3D", glTexImage3D, target, level, GLint(sampler.internal_format), width,
                     height, depth, 0, sampler.format, sampler.type, pixels);
    } else {
        ProfilerCall("GfxTexImage2D", glTexImage2D, target, level, GLint(sampler.internal_format), width,
                     height, 0, sampler.format, sampler.type, pixels);
    }
    ProfilerCount(kCountTextureData, uint32_t(GfxGetTexImageSize(sampler.format, image.width, image.height,
                                                                 image.depth, sampler.type)));
}

static void upload_compressed_level(const Sampler &sampler, GLenum target, int level,
                                    const ImageLevel &image) {
    GLsizei width = GLsizei(image.width), height = GLsizei(image.height), depth = GLsizei(image.depth);
    GLsizei size = GLsizei(image.texels.size());
    if (has_layers(target)) {
        ProfilerCall("GfxCompressedTexImage3D", glCompressedTexImage3D, target, level,
                     sampler.internal_format, width, height, depth, 0, size, image.texels.data());
    } else {
        ProfilerCall("GfxCompressedTexImage2D", glCompressedTexImage2D, target, level,
                     sampler.internal_format, width, height, 0, size, image.texels.data());
    }
    ProfilerCount(kCountTextureData, uint32_t(size));
}

static bool has_level(GLenum target, int level) {
    GLint width = 0;
    glGetTexLevelParameteriv(target, level, GL_TEXTURE_WIDTH, &width);
    return width;
}

// Uploads give what is wrong with the image, or null.
static const char *upload_ktx(Sampler *sampler, Texmap *texmap, GLenum target, int first_level) {
    KtxFile ktx;
    const char *fault = KtxRead({texmap->pixels.data, texmap->pixels.size}, &ktx);
    if (fault) return fault;
    texmap->width = uint16_t(ktx.levels[0].width);
    texmap->height = uint16_t(ktx.levels[0].height);
    texmap->depth = uint16_t(has_layers(target) ? ktx.levels[0].depth : 1);
    sampler->internal_format = ktx.internal_format;
    sampler->format = ktx.format;
    sampler->type = ktx.type;
    sampler_select_format(sampler, *texmap, target);
    // Some writers go astray in the smallest levels: the others do without them.
    int32_t count = 0;
    for (const ImageLevel &level : ktx.levels) {
        (ktx.type ? upload_level : upload_compressed_level)(*sampler, target, first_level + count, level);
        if (count && !has_level(target, first_level + count)) break;
        ++count;
    }
    // Of compressed images OpenGL makes mipmaps for the S3TC formats at most.
    bool is_s3tc = ktx.internal_format >= GL_COMPRESSED_RGB_S3TC_DXT1_EXT &&
                   ktx.internal_format <= GL_COMPRESSED_RGBA_S3TC_DXT5_EXT;
    bool has_all_levels = count > 1 || (!ktx.type && !is_s3tc);
    sampler->mip_level = has_all_levels ? count : 0;
    if (has_all_levels) sampler->max_level = count - 1;
    sampler->has_stored_levels = has_all_levels;
    return nullptr;
}

static const char *upload_pixels(Sampler *sampler, const Texmap &texmap, GLenum target, int level) {
    sampler_select_format(sampler, texmap, target);
    ImageLevel image = {texmap.width, texmap.height, texmap.depth, 1, {}};
    uint64_t size = GfxGetTexImageSize(sampler->format, image.width, image.height,
                                       has_layers(target) ? image.depth : 1, sampler->type);
    bool is_whole = size <= texmap.pixels.size;
    if (texmap.pixels.data && is_whole) image.texels = {texmap.pixels.data, size};
    upload_level(*sampler, target, level, image);
    return !texmap.pixels.data || is_whole ? nullptr : "it has fewer pixels than its layout states";
}

static const char *upload(Sampler *sampler, Texmap *texmap, GLenum target, int level) {
    if (texmap->byte != kTexmapStored) return upload_pixels(sampler, *texmap, target, level);
    return texmap->pixels.data ? upload_ktx(sampler, texmap, target, level) : "it has no pixels";
}

static void gen_storage(Sampler *sampler, const Texmap &texmap) {
    // Shaders can't write to textures of three channels.
    Texmap written = {.byte = uint8_t(texmap.byte == 3 ? 4 : texmap.byte), .options = texmap.options};
    sampler_select_format(sampler, written, sampler->target);
    sampler->internal_format = sampler_sized_format(sampler->internal_format);
    ProfilerCall("GfxTexStorage2D", glTexStorage2D, sampler->target, 1, sampler->internal_format,
                 texmap.width, texmap.height);
    sampler->filter_min = std::clamp(sampler->filter_min, 0, 1); // there is one level
}

static void gen_multisample(Sampler *sampler, Texmap *texmap) {
    sampler_select_format(sampler, *texmap, sampler->target);
    if (!texmap->samples) texmap->samples = 4;
    ProfilerCall("GfxTexImage2DMultisample", glTexStorage2DMultisample, sampler->target, texmap->samples,
                 sampler_sized_format(sampler->internal_format), texmap->width, texmap->height,
                 GLboolean(GL_TRUE));
}

static void gen_buffer(Sampler *sampler, const Texture &texture) {
    sampler_select_format(sampler, texture.texmap, sampler->target);
    ProfilerCall("GfxTexBuffer", glTexBuffer, sampler->target, sampler_sized_format(sampler->internal_format),
                 texture.buffer_id);
}

static const char *gen_image(Sampler *sampler, Texture *texture) {
    // Another image may have taken the file's place.
    if (std::exchange(sampler->has_stored_levels, false)) sampler->max_level = sampler->mip_level = 0;
    int mipmap_count = int(texture->mipmaps.size());
    if (mipmap_count) {
        sampler->base_level = std::clamp(sampler->base_level, 0, mipmap_count);
        sampler->max_level = mipmap_count;
    }
    return upload(sampler, &texture->texmap, sampler->target, 0);
}

static const char *gen_pixels(Sampler *sampler, Texture *texture) {
    if (sampler->target == GL_TEXTURE_BUFFER) {
        gen_buffer(sampler, *texture);
    } else if (texture->type == TextureType::kStorage && sampler->target == GL_TEXTURE_2D) {
        gen_storage(sampler, texture->texmap);
    } else if (sampler->target == GL_TEXTURE_2D_MULTISAMPLE) {
        gen_multisample(sampler, &texture->texmap);
    } else {
        return gen_image(sampler, texture);
    }
    return nullptr;
}

static void report_fault(const Texture &texture, const char *fault) {
    LogPrint("The image of \"%s\" can't be drawn: %s. Make it anew.\n",
             texture.asset ? texture.asset->name : "a texture", fault);
}

static void gen_texture(Sampler *sampler, Texture *texture, GLenum target) {
    const Texmap &texmap = texture->texmap;
    bool has_pixels = texture_need_pixels(texture);
    if (has_pixels && texmap.options & kTexmapLayoutChanged) {
        return report_fault(*texture, "its layout was changed after its pixels were set");
    }
    sampler->target = TextureIsBuffer(*texture) ? GL_TEXTURE_BUFFER : target;
    ProfilerCall("GfxGenTexture", glGenTextures, 1, &sampler->texture_id);
    bind(*sampler);
    const char *fault = gen_pixels(sampler, texture);
    if (texmap.width && texmap.height && texmap.depth) {
        bool is_stored = texture->asset && texture->type == TextureType::kImage && !texture->targets;
        if (!has_pixels && is_stored) {
            fault = "its \".texmap\" file is missing";
        } else if (!fault && !has_level(sampler->target, 0)) {
            fault = "OpenGL doesn't take its size or its format";
        }
    }
    if (fault) report_fault(*texture, fault);
    if (sampler->target == GL_TEXTURE_BUFFER) return;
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

// The cubemap's formats are those of its first face.
void SamplerGenTextureCubemap(Sampler *sampler, std::span<const AssetUse<Texture>> faces) {
    ProfilerZone zone("SamplerGenTextureCubemap");
    std::vector<AssetUse<Texture>> kept(faces.begin(), faces.end()); // side files run here
    for (Texture *face : kept) {
        if (!face) return;
        texture_need_pixels(face);
    }
    if (std::exchange(sampler->has_stored_levels, false)) sampler->max_level = sampler->mip_level = 0;
    ProfilerCall("GfxGenTexture", glGenTextures, 1, &sampler->texture_id);
    bind(*sampler);
    for (size_t i = kept.size(); i-- > 0;) {
        const char *fault = upload(sampler, &kept[i]->texmap, GLenum(GL_TEXTURE_CUBE_MAP_POSITIVE_X + i), 0);
        const Texmap &texmap = kept[i]->texmap, &last = kept.back()->texmap;
        bool fits = texmap.width == texmap.height && texmap.width == last.width && texmap.byte == last.byte;
        if (!fault && !fits) fault = "a cubemap's faces are square, of one size and of as many channels";
        if (fault) report_fault(*kept[i], fault);
    }
    for (Texture *face : kept) texture_release_pixels(face); // one may be there for several
    SamplerUpdate(sampler);
}

void SamplerDeleteId(Sampler *sampler) {
    if (!sampler->texture_id) return;
    ProfilerZone zone("SamplerDeleteId");
    GfxDeleteTexture(sampler->texture_id);
    sampler->texture_id = 0;
}

template <const auto &Members> static GLint choose(int32_t value) {
    GLenum chosen = GfxNumber<Members>(value).gl();
    return GLint(chosen ? chosen : Members[0].gl);
}

static void set_parameter(const Sampler &sampler, GLenum parameter, GLint value) {
    ProfilerCall("GfxTexParameteri", glTexParameteri, sampler.target, parameter, value);
}

static void set_anisotropy(const Sampler &sampler, int32_t anisotropy) {
    if (!gfx->max_anisotropy) return;
    ProfilerCall("GfxTexParameterf", glTexParameterf, sampler.target, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                 float(std::clamp(anisotropy, 1, gfx->max_anisotropy)));
}

// Uploads the levels that are textures of their own, and gives how many there are.
static int32_t supply_mipmaps(const Sampler &sampler, Texture *owner, GLenum target) {
    int32_t supplied = 0;
    AssetUse<Texture> texture, mipmap; // side files run here
    texture = owner;
    for (size_t i = 0; texture && i < texture->mipmaps.size(); ++i) {
        int level = int(i) + 1;
        mipmap = texture->mipmaps[i];
        if (!mipmap) continue;
        bool is_there = texture_need_pixels(mipmap);
        bind(sampler);
        if (is_there || !has_level(target, level)) {
            const char *fault = upload(&mipmap->sampler, &mipmap->texmap, target, level);
            if (fault) report_fault(*mipmap, fault);
            texture_release_pixels(mipmap);
        }
        ++supplied;
    }
    return texture && texture->texmap.byte == kTexmapStored ? 0 : supplied;
}

// Whether some levels below the first came with the image, or are textures of their own.
static bool has_mipmaps(const Sampler &sampler) {
    int32_t supplied = 0;
    AssetUse<Cubemap> cubemap;
    cubemap.hold(sampler.cubemap);
    if (cubemap) {
        for (int i = 0; i < kFaceCount; ++i)
            supplied +=
                supply_mipmaps(sampler, cubemap->faces[i], GLenum(GL_TEXTURE_CUBE_MAP_POSITIVE_X + i));
    } else {
        supplied = supply_mipmaps(sampler, sampler.texture, sampler.target);
    }
    return supplied || sampler.mip_level;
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

    if (!has_mipmaps(*sampler)) ProfilerCall("GfxGenerateMipmap", glGenerateMipmap, sampler->target);
    // Drivers may look a level up that no texture can have.
    int last_level = std::bit_width(uint32_t(gfx->config.max_texture_size)) - 1;
    set_parameter(*sampler, GL_TEXTURE_BASE_LEVEL, std::clamp(sampler->base_level, 0, last_level));
    bool is_limited = sampler->max_level || sampler->mip_level == 1;
    set_parameter(*sampler, GL_TEXTURE_MAX_LEVEL, is_limited ? sampler->max_level : 1000);
    set_anisotropy(*sampler, sampler->anisotropy);
}

bool SamplerReload(Sampler *sampler) {
    if (sampler->texture) texture_reload_pixels(sampler->texture);
    const Asset *asset = SamplerGetAsset(sampler);
    return asset && asset->object;
}
