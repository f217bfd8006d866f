#include "objs/base/tuvo_fastlz.h"

#include <gtest/gtest.h>
#include <memory>
#include <random>
#include <string>

// Buffers of the exact size, so that the sanitizers see any byte read or written outside.
struct Bytes {
    explicit Bytes(size_t length) : size(length), data(new char[length]) {}
    explicit Bytes(std::string_view content) : Bytes(content.size()) { content.copy(data.get(), size); }
    std::string_view view() const { return {data.get(), size}; }
    size_t size;
    std::unique_ptr<char[]> data;
};

static std::string pack(std::string_view content) {
    Bytes exact(content), block(fastlz_longest_block(uint32_t(content.size())));
    size_t size = fastlz_compress(exact.data.get(), uint32_t(content.size()), block.data.get());
    EXPECT_LE(size, block.size);
    return std::string(block.view().substr(0, size));
}

static size_t unpack(std::string_view block, Bytes *out) {
    Bytes exact(block);
    return fastlz_decompress(exact.data.get(), exact.size, out->data.get(), out->size);
}

static std::string noise(size_t size, int letters = 256) {
    std::mt19937 random(uint32_t(size) + uint32_t(letters));
    std::string text(size, 0);
    for (char &c : text) c = char(random() % uint32_t(letters));
    return text;
}

TEST(Fastlz, ReadsBlocksWrittenByHand) {
    std::string far = noise(8195), literals;
    for (size_t i = 0; i < far.size(); i += 32) {
        std::string_view run = std::string_view(far).substr(i, 32);
        literals += char(run.size() - 1);
        literals += run;
    }
    literals[0] |= 0x20;
    auto bytes = [](std::initializer_list<int> values) { return std::string(values.begin(), values.end()); };
    struct {
        std::string block, content;
    } cases[] = {
        {bytes({2, 'a', 'b', 'c'}), "abc"},
        {bytes({2, 'a', 'b', 'c', 0x20, 2, 0, 'd'}), "abcabcd"},
        {bytes({1, 'a', 'b', 0xC0, 1}), "ababababab"},
        {bytes({0, 'a', 0xE0, 3, 0}), std::string(1 + 12, 'a')},
        {bytes({0x20, 'a', 0xE0, 255, 1, 0}), std::string(1 + 9 + 255 + 1, 'a')},
        {literals + bytes({0x7F, 0xFF, 0, 2}), far + far.substr(1, 5)},
    };
    for (auto &[block, content] : cases) {
        Bytes out(content.size());
        EXPECT_EQ(unpack(block, &out), content.size());
        EXPECT_EQ(out.view(), content);
    }
}

static std::string repeated_after(size_t distance) {
    return noise(1000) + std::string(distance - 1000, 'x') + noise(1000);
}

TEST(Fastlz, GivesBackWhatItPacked) {
    std::string contents[] = {
        "",
        "a",
        noise(12),
        noise(32),
        noise(33),
        noise(65535),
        noise(65536),
        noise(65535, 2),
        noise(200000, 3),
        std::string(65535, 'x'),
        std::string(1000000, 'x'),
        repeated_after(8192),
        repeated_after(8193),
        repeated_after(73727),
        repeated_after(73728),
        noise(66000) + noise(66000).substr(0, 4) + noise(9000, 200),
    };
    for (const std::string &content : contents) {
        SCOPED_TRACE(content.size());
        std::string block = pack(content);
        Bytes out(content.size());
        EXPECT_EQ(unpack(block, &out), content.size());
        EXPECT_TRUE(out.view() == content);
        EXPECT_EQ(block.empty() ? 0 : block[0] >> 5, content.size() < 65536 ? 0 : 1);
        EXPECT_LE(content.size(), fastlz_most_content(block.size()));
    }
    EXPECT_EQ(pack(noise(33)).size(), fastlz_longest_block(33));
    for (size_t reach : {8192, 73727}) { // of level 1 and level 2
        EXPECT_LT(pack(repeated_after(reach)).size() + 900, pack(repeated_after(reach + 1)).size());
    }
}

TEST(Fastlz, DamagedBlocksStayInTheirBuffers) {
    std::mt19937 random(1);
    for (std::string content : {noise(3000, 3), noise(70000, 2)}) {
        std::string block = pack(content);
        for (int round = 0; round < 2000; ++round) {
            std::string damaged = block.substr(0, random() % 4 ? block.size() : random() % block.size());
            for (int hits = int(random() % 4); hits-- && !damaged.empty();) {
                damaged[random() % damaged.size()] = char(random());
            }
            Bytes out(random() % 4 ? content.size() : random() % content.size());
            EXPECT_LE(unpack(damaged, &out), out.size);
        }
    }

    // What came out before the damage stays, and nothing else of the buffer shows.
    std::string content = noise(300, 4), block = pack(content);
    for (size_t length = 0; length < block.size(); ++length) {
        Bytes out(std::string(400, '?'));
        unpack(block.substr(0, length), &out);
        size_t same =
            size_t(std::mismatch(content.begin(), content.end(), out.view().begin()).first - content.begin());
        EXPECT_EQ(out.view().substr(same), std::string(400 - same, 0));
    }
}
