#include "objs/lvm/tuvo_chunk.h"

#include <cstring>
#include <gtest/gtest.h>
#include <random>

struct ChunkTest : testing::Test {
    ChunkTest() : L(luaL_newstate()) { luaL_openlibs(L); }
    ~ChunkTest() override { lua_close(L); }

    std::string dump(const char *text, bool strip) {
        std::string chunk;
        EXPECT_EQ(ChunkLoad(L, text, "=test"), 0);
        EXPECT_TRUE(ChunkDump(L, strip, &chunk));
        lua_pop(L, 1);
        return chunk;
    }
    // The result of running it, or the message why it can't be loaded.
    std::string run(std::string_view chunk, const char *name = "=test") {
        if (ChunkLoad(L, chunk, name) == 0) lua_call(L, 0, 1);
        std::string result = lua_tostring(L, -1) ? lua_tostring(L, -1) : "nil";
        lua_settop(L, 0);
        return result;
    }
    lua_State *L;
};

static const char kProgram[] = "local a, t = 'x\\0y', {1.5, true, nil, ''}\n"
                               "local function f(n) if n == 0 then return a end return f(n - 1) end\n"
                               "return #f(3) .. #t[4] .. tostring(t[2]) .. t[1]";

TEST_F(ChunkTest, TheFormHasFourByteSizesAndRunsTheSame) {
    std::string chunk = dump(kProgram, false), stripped = dump(kProgram, true);
    EXPECT_EQ(chunk.substr(0, 12), std::string("\x1bLua\x51\0\1\4\4\4\x8\0", 12));
    EXPECT_EQ(chunk.substr(12, 10), std::string("\6\0\0\0=test\0", 10)); // the source, counted with its zero
    EXPECT_EQ(stripped.substr(12, 4), std::string(4, '\0'));
    EXPECT_LT(stripped.size(), chunk.size());
    EXPECT_EQ(run(chunk), "30true1.5");
    EXPECT_EQ(run(stripped), "30true1.5");

    // Compiled elsewhere: a stock Lua 5.1 on 32-bit x86.
    static const char kForeign[] = "\x1bLua\x51\0\1\4\4\4\x8\0"
                                   "\0\0\0\0"
                                   "\0\0\0\0"
                                   "\0\0\0\0"
                                   "\0\0\2\2"
                                   "\3\0\0\0"
                                   "\1\0\0\0"
                                   "\x1e\0\0\1"
                                   "\x1e\0\x80\0"
                                   "\1\0\0\0"
                                   "\4\3\0\0\0ok\0"
                                   "\0\0\0\0"
                                   "\0\0\0\0"
                                   "\0\0\0\0"
                                   "\0\0\0\0";
    EXPECT_EQ(run(std::string_view(kForeign, sizeof kForeign - 1)), "ok");
}

struct Pieces {
    std::string_view rest;
    size_t size;
};

static const char *read_piece(lua_State *, void *data, size_t *size) {
    Pieces *pieces = static_cast<Pieces *>(data);
    const char *piece = pieces->rest.data();
    *size = std::min(pieces->size, pieces->rest.size());
    pieces->rest.remove_prefix(*size);
    return piece;
}

TEST_F(ChunkTest, BrokenChunksFailWithTheirReason) {
    std::string good = dump("return 'ok'", true);
    auto with = [&](size_t at, std::string_view bytes) {
        return std::string(good).replace(at, bytes.size(), bytes);
    };
    size_t code = 12 + 4 + 8 + 4, constant = code + 4 + 3 * 4 + 4;
    std::string deep = "return 1";
    for (int i = 0; i < 150; ++i) deep = "return function() " + deep + " end";

    const struct {
        std::string chunk;
        const char *reason;
    } cases[] = {
        {good.substr(0, 5), "unexpected end"},
        {good.substr(0, good.size() - 1), "unexpected end"},
        {with(4, "\x52"), "bad header"},
        {with(6, std::string_view("\0", 1)), "bad header"},
        {with(8, "\x08"), "bad header"},
        {with(code, "\xff\xff\xff\xff"), "bad integer"},
        {with(code, "\xff\xff\xff\x7f"), "unexpected end"},
        {with(constant, "\x02"), "bad constant"},
        {with(constant + 1, std::string_view("\0\0\0\0", 4)), "bad constant"}, // a string that isn't there
        {with(code + 4, "\xff\xff\xff\xff"), "bad code"},
    };
    for (const auto &broken : cases) {
        std::string expected = std::string("test: ") + broken.reason + " in precompiled chunk";
        EXPECT_EQ(run(broken.chunk, "@test"), expected);
        for (size_t size : {1, 7}) {
            Pieces pieces = {broken.chunk, size};
            EXPECT_EQ(ChunkLoad(L, read_piece, &pieces, "=test"), LUA_ERRSYNTAX);
            EXPECT_EQ(lua_tostring(L, -1), expected);
            lua_settop(L, 0);
        }
    }
    EXPECT_EQ(run(good.substr(0, 20), good.c_str()), "binary string: unexpected end in precompiled chunk");
}

TEST_F(ChunkTest, TooDeepCodeIsRefused) {
    // A function in a function in a function: each record holds the next.
    std::string start = dump("return 1", true), chunk = start.substr(0, 12);
    std::string head = std::string(12, '\0') + std::string("\0\0\0\2", 4) +
                       std::string("\1\0\0\0\x1e\0\x80\0", 8) + std::string(4, '\0');
    for (int i = 0; i < 300; ++i) chunk += head + std::string("\1\0\0\0", 4);
    EXPECT_EQ(run(chunk), "test: code too deep in precompiled chunk");
}

// Whatever a chunk holds, loading it, collecting it and dumping it again does no harm.
TEST_F(ChunkTest, MutatedChunksLoadOrFailCleanly) {
    std::mt19937 random(5);
    for (const std::string &good : {dump(kProgram, false), dump(kProgram, true)}) {
        for (int round = 0; round < 20000; ++round) {
            std::string chunk = good;
            for (unsigned changes = 1 + random() % 3; changes; --changes) {
                size_t at = 12 + random() % (chunk.size() - 12);
                chunk[at] = random() % 2 ? char(random()) : char(chunk[at] ^ 1 << random() % 8);
            }
            if (ChunkLoad(L, chunk, "=test") == 0) {
                std::string again;
                EXPECT_TRUE(ChunkDump(L, false, &again));
            }
            lua_settop(L, 0);
        }
        lua_gc(L, LUA_GCCOLLECT, 0);
    }
}
