// A block is a row of instructions. The first byte's upper three bits tell the level, 0 or 1 for levels 1 and
// 2, and count as 0 in the instruction that the byte begins:
//
//     000LLLLL               L + 1 literal bytes follow
//     MMMDDDDD dddddddd      M = 1 to 6: repeat M + 2 bytes from D:d + 1 back
//     111DDDDD M dddddddd    repeat M + 9 bytes from D:d + 1 back
//
// Level 2 goes on counting M while its byte is 255, and a distance of all ones is followed by two more bytes,
// the high one first, that add to it.
#include "objs/base/tuvo_fastlz.h"

#include <algorithm>
#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little);

static constexpr uint32_t kLongestRun = 32;
static constexpr uint32_t kLongestMatch = 264; // of level 1
static constexpr uint32_t kNearest = 8192;     // distances from here on take level 2's two more bytes
static constexpr uint32_t kFarthest = kNearest + 65535;
static constexpr int kHashBits = 14;

static uint32_t hash_of_three(const uint8_t *bytes) {
    uint32_t word;
    memcpy(&word, bytes, sizeof word);
    return ((word << 8) * 2654435761u) >> (32 - kHashBits);
}

static uint32_t common_length(const uint8_t *a, const uint8_t *b, const uint8_t *b_end) {
    const uint8_t *start = b;
    for (; b_end - b >= 8; a += 8, b += 8) {
        uint64_t left, right;
        memcpy(&left, a, sizeof left);
        memcpy(&right, b, sizeof right);
        if (left != right) return uint32_t(b - start) + uint32_t(std::countr_zero(left ^ right)) / 8;
    }
    while (b < b_end && *a == *b) ++a, ++b;
    return uint32_t(b - start);
}

static uint8_t *write_literals(uint8_t *out, const uint8_t *from, const uint8_t *end) {
    while (from < end) {
        uint32_t run = std::min<uint32_t>(kLongestRun, uint32_t(end - from));
        *out++ = uint8_t(run - 1);
        memcpy(out, from, run);
        out += run;
        from += run;
    }
    return out;
}

static uint8_t *write_match(uint8_t *out, uint32_t distance, uint32_t length, bool level2) {
    uint32_t back = std::min(distance, kNearest) - 1;
    *out++ = uint8_t(std::min(length - 2, 7u) << 5 | back >> 8);
    if (length >= 9) {
        uint32_t more = length - 9;
        for (; level2 && more >= 255; more -= 255) *out++ = 255;
        *out++ = uint8_t(more);
    }
    *out++ = uint8_t(back);
    if (level2 && distance >= kNearest) {
        *out++ = uint8_t((distance - kNearest) >> 8);
        *out++ = uint8_t(distance - kNearest);
    }
    return out;
}

size_t fastlz_compress(const void *content, uint32_t size, void *block) {
    const uint8_t *start = static_cast<const uint8_t *>(content), *end = start + size, *pending = start;
    uint8_t *first = static_cast<uint8_t *>(block), *out = first;
    bool level2 = size >= kFastlzLevel2Size;
    uint32_t farthest = level2 ? kFarthest : kNearest;
    uint32_t seen[1 << kHashBits] = {}; // where three bytes with a hash stood last

    // The first byte and the last ones are always literals, which is what other readers may expect.
    for (const uint8_t *in = start + 1; end - in > 8;) {
        uint32_t position = uint32_t(in - start);
        uint32_t *slot = &seen[hash_of_three(in)];
        uint32_t distance = position - *slot;
        *slot = position;
        uint32_t length = distance <= farthest ? common_length(in - distance, in, end - 1) : 0;
        if (!level2) length = std::min(length, kLongestMatch);
        if (length < (level2 && distance >= kNearest ? 5 : 3)) {
            in += 1 + (in - pending) / 256; // hurries through what doesn't compress
            continue;
        }
        out = write_literals(out, pending, in);
        out = write_match(out, distance, length, level2);
        in += length;
        pending = in;
    }
    out = write_literals(out, pending, end);
    if (size && level2) *first |= 1 << 5;
    return size_t(out - first);
}

// The bytes may overlap: a short distance repeats what it has just written.
static void repeat(uint8_t *out, size_t distance, size_t length, const uint8_t *out_end) {
    const uint8_t *from = out - distance;
    if (distance >= 16 && size_t(out_end - out) >= length + 16) {
        for (const uint8_t *end = out + length; out < end; out += 16, from += 16) memcpy(out, from, 16);
        return;
    }
    for (; length > distance; distance *= 2) {
        memcpy(out, from, distance);
        out += distance;
        length -= distance;
    }
    memcpy(out, from, length);
}

static size_t finish(uint8_t *out, uint8_t *out_end, size_t result) {
    memset(out, 0, size_t(out_end - out));
    return result;
}

template <bool level2>
static size_t decompress(const uint8_t *in, const uint8_t *in_end, uint8_t *start, uint8_t *out_end) {
    uint8_t *out = start;
    uint32_t code = *in++ & 31;
    for (;;) {
        if (code < 32) {
            size_t run = code + 1;
            if (in_end - in >= 32 && out_end - out >= 32) {
                memcpy(out, in, 32);
            } else if (size_t(in_end - in) >= run && size_t(out_end - out) >= run) {
                memcpy(out, in, run);
            } else {
                return finish(out, out_end, 0);
            }
            in += run;
            out += run;
        } else {
            size_t length = (code >> 5) + 2;
            if (length == 9) {
                uint8_t more;
                do {
                    if (in == in_end) return finish(out, out_end, 0);
                    more = *in++;
                    length += more;
                } while (level2 && more == 255);
            }
            if (in == in_end) return finish(out, out_end, 0);
            size_t distance = ((code & 31) << 8) + *in++ + 1;
            if (level2 && distance == kNearest) {
                if (in_end - in < 2) return finish(out, out_end, 0);
                distance += size_t(in[0]) << 8 | in[1];
                in += 2;
            }
            if (distance > size_t(out - start) || length > size_t(out_end - out))
                return finish(out, out_end, 0);
            repeat(out, distance, length, out_end);
            out += length;
        }
        if (in == in_end) return finish(out, out_end, size_t(out - start));
        code = *in++;
    }
}

size_t fastlz_decompress(const void *block, size_t block_size, void *content, size_t size) {
    const uint8_t *in = static_cast<const uint8_t *>(block), *in_end = in + block_size;
    uint8_t *out = static_cast<uint8_t *>(content), *out_end = out + size;
    uint32_t level = block_size ? *in >> 5 : 7;
    if (level == 0) return decompress<false>(in, in_end, out, out_end);
    if (level == 1) return decompress<true>(in, in_end, out, out_end);
    return finish(out, out_end, 0);
}
