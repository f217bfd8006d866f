// Stored images: KTX 1.1 files, which hold an image with its mipmaps as OpenGL takes them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct ImageLevel {
    uint32_t width, height, depth;
    uint32_t alignment; // of its rows, in bytes
    std::span<const uint8_t> texels;
};

// The numbers are OpenGL's; the type is 0 when the image is compressed.
struct KtxFile {
    uint32_t type = 0, format = 0, internal_format = 0;
    std::vector<ImageLevel> levels;
};

// Gives what is wrong with the file, or null. Every image lies within the file and is as long as its size
// asks for.
const char *KtxRead(std::span<const uint8_t> file, KtxFile *ktx);
