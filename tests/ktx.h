// Writes KTX files for tests, sound ones and broken ones.
#pragma once

#include <GL/glew.h>
#include <array>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

struct KtxWriter {
    uint32_t type, format, internal_format, width, height;
    std::vector<std::string> levels;
    uint32_t depth = 0, layers = 0;
    std::string text = "";

    std::string file() const {
        std::array<uint32_t, 13> header = {0x04030201,
                                           type,
                                           1,
                                           format,
                                           internal_format,
                                           0,
                                           width,
                                           height,
                                           depth,
                                           layers,
                                           1,
                                           uint32_t(levels.size()),
                                           uint32_t(text.size())};
        std::string bytes("\xABKTX 11\xBB\r\n\x1A\n", 12);
        bytes.append(reinterpret_cast<const char *>(header.data()), sizeof header);
        bytes += text;
        for (const std::string &level : levels) {
            uint32_t size = uint32_t(level.size());
            bytes.append(reinterpret_cast<const char *>(&size), sizeof size);
            bytes += level;
        }
        return bytes;
    }
};
