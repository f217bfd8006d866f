// Our codec beside LZ4 on the same data.
#include "bench/turns.h"
#include "objs/base/tuvo_fastlz.h"
#include "objs/base/tuvo_stream.h"

#include <cmath>
#include <lz4.h>
#include <random>
#include <string>
#include <vector>

// Compresses and decompresses one in-memory block with fastlz and with LZ4, and hands each pair to
// Turns. Three generators make the same bytes on every run: script text full of repeats, float
// vertices and random bytes. The benchmark functions cut that data to the wanted length and size
// the worst-case output buffers before any timed work. Throughput counts uncompressed bytes in
// both directions.
static constexpr uint32_t kSize = 4 << 20;

static std::string scene_text() {
    std::mt19937 random(1);
    Stream text;
    text.growth = kStreamLargeSteps;
    while (text.size < kSize) {
        unsigned uid = random();
        StreamPrintf(&text, "local obj=scn:AddObject(\"Cube.%03u@%u\",%u,%u)\n", uid % 1000, uid, uid % 8,
                     uid % 3);
        StreamPrintf(&text, "obj.position=Vec3:Set(%f,%f,%f)\nobj.visible=%s\n", uid % 977 * 0.25, 0.0,
                     uid % 641 * 0.125, uid % 5 ? "true" : "false");
    }
    // The loop stops only after a whole record, so the text usually overshoots and is cut to
    // exactly kSize. The copy is taken before StreamClean releases the stream.
    std::string result(StreamView(text).substr(0, kSize));
    StreamClean(&text, true);
    return result;
}

static std::string vertices() {
    std::vector<float> values;
    // 64 vertices at 0.098 radians make about one full turn (6.27). Each ring of 64 * 32 = 2048
    // bytes repeats the last one except for the height.
    for (int i = 0; values.size() < kSize / sizeof(float); ++i) {
        float angle = float(i % 64) * 0.098f, height = float(i / 64) * 0.01f;
        for (float value : {std::cos(angle), height, std::sin(angle), std::cos(angle), 0.0f, std::sin(angle),
                            float(i % 64) / 64, height}) {
            values.push_back(value);
        }
    }
    return std::string(reinterpret_cast<char *>(values.data()), kSize);
}

static std::string noise() {
    std::mt19937 random(1);
    std::string result(kSize, 0);
    for (char &c : result) c = char(random());
    return result;
}

static void decompress(benchmark::State &state, std::string (*make)(), uint32_t part) {
    // part must not exceed kSize, since the compressors read part bytes whatever substr returned.
    std::string data = make().substr(0, part), out(part, 0);
    std::string ours(fastlz_longest_block(part), 0), lz4s(size_t(LZ4_compressBound(int(part))), 0);
    // The buffer starts at the longest possible block and shrinks to the written length, which the
    // decompressor needs as its input size.
    ours.resize(fastlz_compress(data.data(), part, ours.data()));
    lz4s.resize(size_t(LZ4_compress_default(data.data(), lz4s.data(), int(part), int(lz4s.size()))));
    auto check = [&](size_t written) {
        // LZ4 reports an error as a negative number, which turns into a huge size_t and so fails
        // this comparison too.
        if (written != part) state.SkipWithError("the block doesn't decompress");
        benchmark::ClobberMemory();
    };
    Turns(
        state, [&] { check(fastlz_decompress(ours.data(), ours.size(), out.data(), part)); },
        [&] { check(size_t(LZ4_decompress_safe(lz4s.data(), out.data(), int(lz4s.size()), int(part)))); });
    state.SetBytesProcessed(int64_t(state.iterations() * part));
    // Compressed size over original size: 0.25 means a quarter of the input.
    state.counters["size"] = double(ours.size()) / part;
    state.counters["lz4_size"] = double(lz4s.size()) / part;
}

static void compress(benchmark::State &state, std::string (*make)(), uint32_t part) {
    std::string data = make().substr(0, part);
    std::string ours(fastlz_longest_block(part), 0), lz4s(size_t(LZ4_compressBound(int(part))), 0);
    Turns(
        state, [&] { benchmark::DoNotOptimize(fastlz_compress(data.data(), part, ours.data())); },
        [&] {
            benchmark::DoNotOptimize(
                LZ4_compress_default(data.data(), lz4s.data(), int(part), int(lz4s.size())));
        });
    state.SetBytesProcessed(int64_t(state.iterations() * part));
}

static constexpr uint32_t kLevel1 = 65535;
BENCHMARK_CAPTURE(decompress, scene_text, scene_text, kSize)->UseManualTime();
BENCHMARK_CAPTURE(decompress, scene_text_level1, scene_text, kLevel1)->UseManualTime();
BENCHMARK_CAPTURE(decompress, vertices, vertices, kSize)->UseManualTime();
BENCHMARK_CAPTURE(decompress, noise, noise, kSize)->UseManualTime();
BENCHMARK_CAPTURE(compress, scene_text, scene_text, kSize)->UseManualTime();
BENCHMARK_CAPTURE(compress, scene_text_level1, scene_text, kLevel1)->UseManualTime();
BENCHMARK_CAPTURE(compress, vertices, vertices, kSize)->UseManualTime();
BENCHMARK_CAPTURE(compress, noise, noise, kSize)->UseManualTime();
