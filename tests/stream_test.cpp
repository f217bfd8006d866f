#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_ref.h"
#include "tests/folder.h"

#include <cstring>
#include <gtest/gtest.h>

struct StreamTest : testing::Test {
    ~StreamTest() override { StreamFree(&stream); }
    std::string text() const { return std::string(StreamView(stream)); }
    Stream stream;
};

TEST_F(StreamTest, GrowsBySteps) {
    EXPECT_EQ(StreamPrintf(&stream, "abc"), 3u);
    EXPECT_EQ(stream.capacity, 16u);

    struct {
        uint32_t growth, capacity, needed, grown;
    } cases[] = {
        {0, 4096, 4097, 4112},
        {kStreamSmallSteps, 4096, 4097, 8192},
        {kStreamSmallSteps, 5000, 6000, 9096},
        {kStreamSmallSteps, 9096, 10000, 13192},
        {kStreamLargeSteps, 0, 1, 1048576},
    };
    for (auto &[growth, capacity, needed, grown] : cases) {
        StreamClean(&stream, true);
        if (capacity) StreamAlloc(&stream, capacity - 1);
        stream.capacity = capacity;
        stream.growth = growth;
        EXPECT_TRUE(StreamAlloc(&stream, needed - 1));
        EXPECT_EQ(stream.capacity, grown);
    }
}

TEST_F(StreamTest, ReadsAndWritesAtTheCursor) {
    char read[16] = {};
    StreamSetData(&stream, "abcde");
    EXPECT_EQ(StreamRead(&stream, read, 10), 5u);
    EXPECT_STREQ(read, "abcde");
    EXPECT_EQ(StreamRead(&stream, read, 10), 0u);
    stream.cursor = 2;
    EXPECT_EQ(StreamWrite(&stream, "0123456789"), 3u);
    EXPECT_EQ(text(), "ab012");
    stream.cursor = 1;
    EXPECT_TRUE(StreamAppend(&stream, "!"));
    EXPECT_EQ(text(), "ab012!");
    EXPECT_EQ(stream.cursor, 6u);
    EXPECT_TRUE(StreamInsert(&stream, "XY", 1));
    EXPECT_EQ(text(), "aXYb012!");
    EXPECT_FALSE(StreamInsert(&stream, "XY", 9));
    stream.cursor = 3;
    EXPECT_EQ(StreamPrintf(&stream, "%s", std::string(40, '-').c_str()), 43u);
    EXPECT_EQ(text(), "aXY" + std::string(40, '-'));
    EXPECT_EQ(StreamPrintfReplace(&stream, "%d\n%d\n3", 1, 2), 5u);
    EXPECT_EQ(text(), "1\n2\n3");
    EXPECT_EQ(StreamGetLineCount(stream), 2u);
}

TEST_F(StreamTest, AnEmptyOneHasNothingToGive) {
    char byte;
    EXPECT_EQ(StreamRead(&stream, &byte, 1) + StreamWrite(&stream, "a") + StreamGetLineCount(stream), 0u);
    EXPECT_EQ(StreamReplace(&stream, "", "a", true, false), 0u);
    EXPECT_EQ(StreamFind(stream, 0, "", false), -1);
    StreamSetData(&stream, {});
    EXPECT_EQ(stream.data, nullptr);
    EXPECT_TRUE(StreamInsert(&stream, "ab", 0));
    EXPECT_EQ(text(), "ab");
}

TEST_F(StreamTest, LengthsPast32BitsAreRefused) {
    char buffer[] = "abc";
    stream.data = buffer; // as if it were nearly full
    stream.cursor = stream.size = stream.capacity = 0xFFFFFFF0;
    EXPECT_FALSE(StreamAppend(&stream, "0123456789abcdef"));
    EXPECT_FALSE(StreamInsert(&stream, "0123456789abcdef", 0));
    EXPECT_EQ(StreamPrintf(&stream, "0123456789abcdef"), 0xFFFFFFF0);
    EXPECT_FALSE(StreamAlloc(&stream, 0xFFFFFFFF));
    EXPECT_STREQ(buffer, "abc");
    stream = {};
}

TEST_F(StreamTest, FindsAndReplaces) {
    using namespace std::literals;
    struct {
        std::string_view content, search, replacement;
        bool all, ignore_case;
        uint32_t count;
        std::string_view result;
    } cases[] = {
        {"1,2,3", ",", "--", true, false, 2, "1--2--3"},
        {"1,2,3", ",", "--", false, false, 1, "1--2,3"},
        {"abc", "B", "", true, true, 1, "ac"},
        {"abc", "B", "", true, false, 0, "abc"},
        {"aaaaa", "aa", "b", true, false, 2, "bba"},
        {"ab\0ab"sv, "ab", "xyz", true, false, 1, "xyz\0ab"sv},
        {"ab", "", "x", true, false, 1, "xab"},
        {"ab", "", "x", true, true, 0, "ab"},
    };
    for (auto &[content, search, replacement, all, ignore_case, count, result] : cases) {
        StreamSetData(&stream, content);
        EXPECT_EQ(StreamReplace(&stream, search, replacement, all, ignore_case), count);
        EXPECT_EQ(text(), result);
        EXPECT_EQ(stream.cursor, count ? stream.size : 0);
        EXPECT_EQ(stream.data[stream.size], 0);
    }
    StreamSetData(&stream, "abcabc\0abc"sv);
    EXPECT_EQ(StreamFind(stream, 2, "bc", false), 4);
    EXPECT_EQ(StreamFind(stream, 5, "bc", false), -1);
    EXPECT_EQ(StreamFind(stream, 0, "BC", true), 1);
    EXPECT_EQ(StreamFind(stream, 0, "BC", false), -1);
    EXPECT_EQ(StreamFind(stream, 7, "bc", false), 8);
}

TEST_F(StreamTest, LoadsAndStoresFiles) {
    TestFolder folder;
    StreamSetData(&stream, std::string_view("ab\0c", 4));
    EXPECT_TRUE(StreamStore(stream, "some.txt"));
    StreamClear(&stream);
    EXPECT_TRUE(StreamLoad(&stream, "some.txt"));
    EXPECT_EQ(text(), std::string("ab\0c", 4));
    EXPECT_TRUE(StreamStoreText(stream, "some.txt"));
    EXPECT_TRUE(StreamLoad(&stream, "some.txt"));
    EXPECT_EQ(text(), "ab");

    EXPECT_FALSE(StreamStore(stream, "missing/file"));
    EXPECT_FALSE(StreamStore(stream, nullptr));
    std::filesystem::create_directories("some/folder");
    EXPECT_FALSE(StreamLoad(&stream, "some/folder"));
    EXPECT_STREQ(stream.name, "folder");
    EXPECT_EQ(stream.size, 0u);
    EXPECT_FALSE(StreamLoad(&stream, ("some/" + std::string(200, 'n')).c_str()));
    EXPECT_EQ(stream.name, std::string(127, 'n'));
}

TEST_F(StreamTest, CompressesAndGivesBack) {
    for (size_t size : {0, 1, 2, 7, 20, 33, 100000}) {
        std::string content;
        for (size_t i = 0; i < size; ++i) content += char(i * i >> 3);
        StreamSetData(&stream, content);
        float saved = StreamCompressLZ(&stream);
        EXPECT_FLOAT_EQ(saved, size ? 1 - float(stream.size) / float(size) : 0);
        EXPECT_TRUE(StreamDecompressLZ(&stream));
        EXPECT_EQ(text(), content);
    }
}

TEST_F(StreamTest, CompressedFormsThatLieAreRefused) {
    StreamSetData(&stream, std::string(1000, 'a'));
    StreamCompressLZ(&stream);
    std::string good = text();
    auto with_header = [&](uint32_t stored, uint32_t size) {
        std::string form = good;
        memcpy(form.data(), &stored, 4);
        memcpy(form.data() + 4, &size, 4);
        return form;
    };
    uint32_t stored = uint32_t(good.size());
    for (std::string form : {with_header(stored + 1, 1000), with_header(7, 1000), with_header(8, 1000),
                             with_header(stored, 0xFFFFFFFF), with_header(stored, 5000), good.substr(0, 7)}) {
        StreamSetData(&stream, form);
        EXPECT_FALSE(StreamDecompressLZ(&stream));
        EXPECT_EQ(text(), form);
    }
    StreamSetData(&stream, with_header(stored, 1001)); // the block gives less than that
    EXPECT_FALSE(StreamDecompressLZ(&stream));
    EXPECT_EQ(text(), std::string(1000, 'a') + '\0');
}

TEST_F(StreamTest, FreeingItClearsReferences) {
    RefOf<Stream> script = &stream;
    StreamFree(&stream);
    EXPECT_EQ(script, nullptr);
}

TEST(Log, TellsEachLineAndStartsAgainOnceTrimmed) {
    LogInit();
    testing::internal::CaptureStderr();
    LogPrint("line %d\n", 1);
    LogPrint("%s\n", std::string(kStreamLargeSteps, 'x').c_str());
    std::string told = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(told == StreamView(log_stream));
    EXPECT_TRUE(told.starts_with("line 1\nxxx"));
    StreamClean(&log_stream, false);
    EXPECT_EQ(log_stream.capacity, kStreamLargeSteps);

    testing::internal::CaptureStderr();
    LogPrint("line %d\n", 2);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "line 2\n");
    EXPECT_EQ(StreamView(log_stream), "line 2\n");
    EXPECT_EQ(log_stream.capacity, kStreamLargeSteps);
    LogFree();
}
