#include "objs/texture/tuvo_ktx.h"

#include "objs/gfx/tuvo_gfx.h"
#include "objs/texture/tuvo_mipmap.h"

#include <algorithm>
#include <cstring>
#include <string_view>

// What lies behind the identifier.
struct KtxHeader {
    uint32_t endianness, type, type_size, format, internal_format, base_internal_format;
    uint32_t width, height, depth, layers, faces, levels, text_size;
};

static constexpr size_t kIdentifier = 12; // bytes
static_assert(kIdentifier + sizeof(KtxHeader) == kStoredHeader);

// Takes so many bytes off the front; false when there are fewer.
static bool take(std::span<const uint8_t> *bytes, uint64_t size, std::span<const uint8_t> *taken) {
    if (size > bytes->size()) return false;
    *taken = bytes->first(size);
    *bytes = bytes->subspan(size);
    return true;
}

template <class Value> static bool read(std::span<const uint8_t> *bytes, Value *value) {
    std::span<const uint8_t> taken;
    if (!take(bytes, sizeof(Value), &taken)) return false;
    memcpy(value, taken.data(), sizeof(Value));
    return true;
}

// Some files have each row padded to four bytes, as the format demands, and some have none.
static bool find_alignment(const KtxFile &ktx, ImageLevel *level) {
    if (!ktx.type) return true; // OpenGL compares the size of compressed images itself
    uint64_t row = GfxGetTexImageSize(ktx.format, level->width, 1, 1, ktx.type);
    uint64_t rows = uint64_t(level->height) * level->depth, size = level->texels.size();
    if (size == (row + 3) / 4 * 4 * rows) level->alignment = 4;
    return row && row * rows <= size;
}

static const char *read_levels(std::span<const uint8_t> file, KtxFile *ktx) {
    std::span<const uint8_t> skipped;
    KtxHeader header;
    if (!take(&file, kIdentifier, &skipped) || !read(&file, &header) ||
        !take(&file, header.text_size, &skipped)) {
        return "its KTX file is too short";
    }
    uint32_t width = header.width, height = header.height;
    uint32_t depth = std::max({header.depth, header.layers, 1u});
    if (std::max({width, height, depth}) > UINT16_MAX || !width || !height || header.levels > 32) {
        return "its KTX file states a size that no image has";
    }

    bool is_compressed = UtilsIsCompressed(header.internal_format);
    *ktx = {is_compressed ? 0 : header.type, header.format, header.internal_format, {}};
    // A file that asks for its mipmaps to be made states no levels, and holds one.
    for (uint32_t i = 0; i < std::max(header.levels, 1u); ++i) {
        ImageLevel level = {width, height, depth, 1, {}};
        uint32_t size;
        if (!read(&file, &size) || !take(&file, size, &level.texels) || !find_alignment(*ktx, &level)) {
            if (i) break; // the smallest ones are odd in some files
            return "its KTX file lacks a part of the image";
        }
        ktx->levels.push_back(level);
        width = utils_halve(width);
        height = utils_halve(height);
        if (header.depth) depth = utils_halve(depth);
    }
    return nullptr;
}

// Whatever a file calls itself, it is read as far as it can be.
const char *KtxRead(std::span<const uint8_t> file, KtxFile *ktx) {
    static constexpr std::string_view kBeginning = "\xABKTX 11\xBB\r\n\x1A\n";
    const char *fault = read_levels(file, ktx);
    bool is_ktx = file.size() >= kIdentifier && memcmp(file.data(), kBeginning.data(), kIdentifier) == 0;
    return !fault || is_ktx ? fault : "its data is no KTX 1.1 file";
}
