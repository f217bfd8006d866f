// An OpenGL texture and how it is sampled. It is a part of a texture or of a cubemap; materials hold it in
// their slots. What is set here takes effect with the next SamplerUpdate.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/gfx/tuvo_gfx.h"

inline constexpr GfxMember kFilter[] = {
    {"kNearest", 0, GL_NEAREST},
    {"kLinear", 1, GL_LINEAR},
    {"kNearestMipmapNearest", 2, GL_NEAREST_MIPMAP_NEAREST},
    {"kLinearMipmapNearest", 3, GL_LINEAR_MIPMAP_NEAREST},
    {"kNearestMipmapLinear", 4, GL_NEAREST_MIPMAP_LINEAR},
    {"kLinearMipmapLinear", 5, GL_LINEAR_MIPMAP_LINEAR},
};

inline constexpr GfxMember kWrapMode[] = {
    {"kRepeat", 0, GL_REPEAT},
    {"kClampToEdge", 1, GL_CLAMP_TO_EDGE},
    {"kMirroredRepeat", 2, GL_MIRRORED_REPEAT},
};

struct Texture;
struct Cubemap;

struct Sampler {
    Texture *texture = nullptr; // whose sampler it is,
    Cubemap *cubemap = nullptr; // or the cubemap's
    uint32_t target = GL_TEXTURE_2D;
    uint32_t texture_id = 0; // 0 until something draws with it
    uint32_t internal_format = 0, format = 0, type = 0;

    int32_t wrap_r = 0, wrap_s = 0, wrap_t = 0;
    int32_t filter_min = 0; // the first two values use no mipmaps
    int32_t filter_mag = 0;
    int32_t base_level = 0;
    int32_t max_level = 0; // 0 for all there are
    int32_t mip_level = 0; // how many levels came with the pixels; 0 when they are to be made
    int32_t anisotropy = 0;
    bool has_stored_levels = false; // max_level and mip_level are those of a stored file
};

Asset *SamplerGetAsset(const Sampler *sampler); // of its texture or cubemap

// Make the OpenGL texture from the texture's image, whose pixels leave memory afterwards unless they are to
// stay. None is made from pixels that no longer fit the layout.
void SamplerGenTexture2D(Sampler *sampler, Texture *texture);
void SamplerGenTexture3D(Sampler *sampler, Texture *texture); // also an array texture
void SamplerGenTextureCubemap(Sampler *sampler,
                              std::span<const AssetUse<Texture>> faces); // none may be missing
void SamplerDeleteId(Sampler *sampler);

// Whether it is a face of a cubemap that OpenGL is to write to.
inline bool SamplerIsFace(GLenum target) {
    return target >= GL_TEXTURE_CUBE_MAP_POSITIVE_X && target <= GL_TEXTURE_CUBE_MAP_NEGATIVE_Z;
}

void SamplerUpdate(Sampler *sampler);
bool SamplerReload(Sampler *sampler); // the stored pixels, in the place of changes; false without an asset
