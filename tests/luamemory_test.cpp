#include "objs/lvm/tuvo_luamemory.h"

#include <cstdint>
#include <cstring>
#include <gtest/gtest.h>
#include <malloc.h>
#include <random>
#include <vector>

struct LuaBlock {
    uint8_t *bytes = nullptr;
    size_t size = 0;
};

static void resize(LuaBlock *block, size_t size) {
    block->bytes = static_cast<uint8_t *>(LuaMemoryResize(nullptr, block->bytes, block->size, size));
    block->size = size;
}

static bool holds(const LuaBlock &block, size_t size, uint8_t value) {
    for (size_t i = 0; i < size; ++i) {
        if (block.bytes[i] != value) return false;
    }
    return true;
}

// Small and large ones, which grow, shrink, come and go in any order.
TEST(LuaMemory, BlocksKeepTheirBytes) {
    std::mt19937 random(1);
    std::vector<LuaBlock> blocks(3000);
    for (int i = 0; i < 200000; ++i) {
        size_t index = random() % blocks.size();
        LuaBlock *block = &blocks[index];
        uint8_t value = uint8_t(index * 7 + 1);
        ASSERT_TRUE(holds(*block, block->size, value));
        size_t old_size = block->size;
        size_t size = random() % 4 == 0 ? 0 : 1 + random() % (random() % 8 == 0 ? 3000 : 200);
        resize(block, size);
        ASSERT_TRUE(holds(*block, std::min(old_size, size), value));
        ASSERT_EQ(uintptr_t(block->bytes) % 16, 0u);
        if (size) memset(block->bytes, value, size);
    }
    for (LuaBlock &block : blocks) resize(&block, 0);
}

// But for some pages of each size. The sanitised build doesn't count, so nothing is found to stay there.
TEST(LuaMemory, WhatIsFreedGoesBack) {
    size_t before = mallinfo2().uordblks;
    std::vector<LuaBlock> blocks(200000);
    for (size_t i = 0; i < blocks.size(); ++i) resize(&blocks[i], 16 + i % 8 * 16);
    for (LuaBlock &block : blocks) resize(&block, 0);
    blocks = {};
    EXPECT_LT(mallinfo2().uordblks, before + 3000000);
}
