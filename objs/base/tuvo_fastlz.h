// FastLZ blocks: what packages and compressed streams hold.
#pragma once

#include <cstddef>
#include <cstdint>

inline constexpr size_t kFastlzLevel2Size = 65536; // content from this size on is written as level 2

// The longest block that content of a size can give: nothing repeats, and every run of 32 bytes costs one.
constexpr size_t fastlz_longest_block(uint32_t size) { return size_t(size) + (size + 31) / 32; }

// The most content that a block of a size can hold: one endless match.
constexpr size_t fastlz_most_content(size_t block_size) { return block_size * 255; }

// Gives the length of the block; it must have room for the longest one.
size_t fastlz_compress(const void *content, uint32_t size, void *block);

// Gives the length of the content, 0 when the block is damaged or holds more than size bytes. What the block
// leaves unwritten of them becomes 0.
size_t fastlz_decompress(const void *block, size_t block_size, void *content, size_t size);
