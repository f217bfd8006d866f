// Sizes of textures: powers of two, mip levels and the memory that they take.
#pragma once

#include <cstdint>

inline constexpr uint8_t kStoredTexture = 7;  // the kind whose texels are a stored KTX file
inline constexpr uint32_t kStoredHeader = 64; // bytes with which such a file begins

constexpr bool UtilsIsPowerOf2(uint16_t value) { return (value & (value - 1)) == 0; }

// Capped at the largest texture size that the graphics layer takes.
uint16_t UtilsGetNextPowerOf2(uint16_t value, uint32_t max_texture_size);
uint16_t UtilsGetNearestPowerOf2(uint16_t value, uint32_t max_texture_size); // the upper one when halfway

constexpr uint32_t utils_halve(uint32_t side) { return side > 1 ? side / 2 : 1; } // for the next level
uint8_t UtilsGetMipmapCount(uint16_t width, uint16_t height, uint8_t kind);       // levels below the base

bool UtilsIsCompressed(uint32_t format); // an internal format of GL's

struct MipmapSource {
    uint16_t width = 0, height = 0, depth = 0;
    uint32_t texel_size = 0; // bytes
    uint8_t kind = 0;

    // These count for stored textures only.
    uint32_t format = 0; // GL's internal format
    bool is_float32 = false;
    bool is_16_bit = false;
    uint32_t level_count = 0; // in the file
    uint32_t file_size = 0;
};

uint64_t UtilsGetMipmapMemUsage(const MipmapSource &texture);
