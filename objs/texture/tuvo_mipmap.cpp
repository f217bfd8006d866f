#include "objs/texture/tuvo_mipmap.h"

#include <GL/gl.h>
#include <GL/glext.h>
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <iterator>

uint16_t UtilsGetNextPowerOf2(uint16_t value, uint32_t max_texture_size) {
    return uint16_t(std::min(1u << std::bit_width(uint16_t(value - 1)), max_texture_size));
}

uint16_t UtilsGetNearestPowerOf2(uint16_t value, uint32_t max_texture_size) {
    if (value == 0) return 0;
    int upper = UtilsGetNextPowerOf2(value, max_texture_size), lower = upper / 2;
    return uint16_t(abs(upper - value) <= abs(value - lower) ? upper : lower);
}

uint8_t UtilsGetMipmapCount(uint16_t width, uint16_t height, uint8_t kind) {
    uint8_t count = 0;
    while (width + height != 2) {
        width = uint16_t(utils_halve(width));
        height = uint16_t(utils_halve(height));
        if (kind == kStoredTexture && std::min(width, height) <= 16) break;
        ++count;
    }
    return count;
}

struct TexelBlock {
    uint32_t format = 0;
    uint32_t width = 1, height = 1; // texels
    uint32_t size = 0;              // bytes
};

static constexpr TexelBlock kCompressed[] = {
    {GL_COMPRESSED_RGB_S3TC_DXT1_EXT, 4, 4, 8},
    {GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 4, 4, 16},
    {GL_COMPRESSED_R11_EAC, 4, 4, 16},
    {GL_COMPRESSED_RG11_EAC, 4, 4, 16},
    {GL_COMPRESSED_RGB8_ETC2, 4, 4, 16},
    {GL_COMPRESSED_RGBA8_ETC2_EAC, 4, 4, 16},
    {GL_COMPRESSED_RGBA_ASTC_4x4_KHR, 4, 4, 16},
    {GL_COMPRESSED_RGBA_ASTC_5x4_KHR, 5, 4, 16},
    {GL_COMPRESSED_RGBA_ASTC_5x5_KHR, 5, 5, 16},
    {GL_COMPRESSED_RGBA_ASTC_6x5_KHR, 6, 5, 16},
    {GL_COMPRESSED_RGBA_ASTC_6x6_KHR, 6, 6, 16},
    {GL_COMPRESSED_RGBA_ASTC_8x5_KHR, 8, 5, 16},
    {GL_COMPRESSED_RGBA_ASTC_8x6_KHR, 8, 6, 16},
    {GL_COMPRESSED_RGBA_ASTC_8x8_KHR, 8, 8, 16},
    {GL_COMPRESSED_RGBA_ASTC_10x5_KHR, 10, 5, 16},
    {GL_COMPRESSED_RGBA_ASTC_10x6_KHR, 10, 6, 16},
    {GL_COMPRESSED_RGBA_ASTC_10x8_KHR, 10, 8, 16},
    {GL_COMPRESSED_RGBA_ASTC_10x10_KHR, 10, 10, 16},
    {GL_COMPRESSED_RGBA_ASTC_12x10_KHR, 12, 10, 16},
    {GL_COMPRESSED_RGBA_ASTC_12x12_KHR, 12, 12, 16},
};

static const TexelBlock *find_compressed(uint32_t format) {
    const TexelBlock *block = std::ranges::find(kCompressed, format, &TexelBlock::format);
    return block == std::end(kCompressed) ? nullptr : block;
}

bool UtilsIsCompressed(uint32_t format) { return find_compressed(format); }

static constexpr struct {
    uint32_t format;
    uint8_t size;
} kTexelSizes[] = {
    {GL_RED, 1},
    {GL_ALPHA, 1},
    {GL_LUMINANCE, 1},
    {GL_R8, 1},
    {GL_R16F, 1},
    {GL_R32F, 1},
    {GL_ALPHA16F_ARB, 1},
    {GL_ALPHA32F_ARB, 1},
    {GL_LUMINANCE16F_ARB, 1},
    {GL_LUMINANCE32F_ARB, 1},
    {GL_LUMINANCE_ALPHA, 2},
    {GL_RG, 2},
    {GL_RG8, 2},
    {GL_RG16F, 2},
    {GL_RG32F, 2},
    {GL_LUMINANCE_ALPHA16F_ARB, 2},
    {GL_LUMINANCE_ALPHA32F_ARB, 2},
    {GL_RGB, 3},
    {GL_RGB8, 3},
    {GL_SRGB8, 3},
    {GL_UNSIGNED_SHORT_5_6_5, 3},
    {GL_RGB16F, 3},
    {GL_RGB32F, 3},
    {GL_RGBA, 4},
    {GL_RGBA8, 4},
    {GL_SRGB8_ALPHA8, 4},
    {GL_UNSIGNED_SHORT_4_4_4_4, 4},
    {GL_UNSIGNED_SHORT_5_5_5_1, 4},
    {GL_RGBA16F, 4},
    {GL_RGBA32F, 4},
    {GL_DEPTH24_STENCIL8, 4},
};

static uint32_t stored_texel_size(const MipmapSource &texture) {
    if (texture.format == GL_DEPTH_COMPONENT16 || texture.format == GL_DEPTH_COMPONENT24) {
        return (texture.is_float32 ? 4 : 1) * (texture.is_16_bit ? 2 : 4);
    }
    uint32_t size = texture.texel_size;
    for (const auto &known : kTexelSizes) {
        if (known.format == texture.format) size = known.size;
    }
    if (texture.is_float32) return size * 4;
    return texture.is_16_bit ? 2 : size;
}

static uint64_t level_sum(const MipmapSource &texture, TexelBlock block) {
    uint64_t blocks = 0;
    for (uint32_t width = texture.width, height = texture.height;;
         width = utils_halve(width), height = utils_halve(height)) {
        blocks +=
            uint64_t((width + block.width - 1) / block.width) * ((height + block.height - 1) / block.height);
        if (width <= 1 && height <= 1) return blocks * block.size * texture.depth;
    }
}

uint64_t UtilsGetMipmapMemUsage(const MipmapSource &texture) {
    if (texture.kind != kStoredTexture) return level_sum(texture, {.size = texture.texel_size});
    if (const TexelBlock *block = find_compressed(texture.format)) return level_sum(texture, *block);
    if (texture.level_count > 1) return texture.file_size - kStoredHeader;
    return level_sum(texture, {.size = stored_texel_size(texture)});
}
