/*
 * Tests the helpers that the rest of the program leans on: names and uids, paths, files, text,
 * signals, memory figures, random numbers and texture sizes. Most pure functions are checked
 * against tables of inputs and results. Two fixtures carry state: UniqueNames gathers the records
 * that a new name must differ from, and Files gives each test a folder of its own under /tmp and
 * deletes it afterwards. Tests that change the environment or the signal handlers put them back
 * before they end.
 */
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_utils.h"
#include "objs/math/tuvo_random.h"
#include "objs/texture/tuvo_mipmap.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <memory>
#include <sys/resource.h>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

// The name ends at the first @, and the number after it is read up to the first character that
// doesn't fit: "a@ 7b@8" gives a and 7. Without digits the uid is 0, and -1 wraps around to
// 4294967295. A name keeps at most 31 characters, so the 40 digits lose nine.
TEST(Names, TextSplitsIntoNameAndUid) {
    struct {
        const char *text, *name;
        uint32_t uid;
    } cases[] = {
        {"Cube@1234", "Cube", 1234},
        {"Cube@4000000000", "Cube", 4000000000},
        {"Cube@-1", "Cube", 4294967295},
        {"Cube@", "Cube", 0},
        {"a@ 7b@8", "a", 7},
        {"@5", "", 5},
        {"0123456789012345678901234567890123456789@6", "0123456789012345678901234567890", 6},
    };
    for (const auto &expected : cases) {
        Named record;
        utils_parse_name_uid(&record, expected.text);
        EXPECT_STREQ(record.name, expected.name);
        EXPECT_EQ(record.uid, expected.uid) << expected.text;
    }
}

TEST(Names, ANameAloneGetsAFreshUid) {
    Named first, second;
    utils_parse_name_uid(&first, "Cube");
    utils_parse_name_uid(&second, nullptr);
    EXPECT_STREQ(first.name, "Cube");
    EXPECT_STREQ(second.name, "");
    EXPECT_NE(first.uid, second.uid);
    // These are 24 hexadecimal digits, with the 4 and the 8 to b in the places where a random UUID
    // without its hyphens has its version and variant.
    EXPECT_THAT(UtilsGetUID(), testing::MatchesRegex("[0-9a-f]{12}4[0-9a-f]{3}[89ab][0-9a-f]{7}"));
}

// Zero stands for text that doesn't begin with a number, so a caller can use the result as a
// condition, as UniqueNames does below.
TEST(Names, ALeadingNumberIsAUid) {
    EXPECT_EQ(UtilsKeyUid("12abc"), 12u);
    EXPECT_EQ(UtilsKeyUid("4000000000"), 4000000000u);
    EXPECT_EQ(UtilsKeyUid("abc12"), 0u);
    EXPECT_EQ(UtilsKeyUid(nullptr), 0u);
}

// Keeps each record it has named until the test ends, so the expected names depend on the order of
// the calls.
struct UniqueNames : testing::Test {
    ~UniqueNames() override {
        for (Named *record : records) delete record;
    }

    std::string name(const char *text, const char *current = "") {
        // The record joins the list before it is named, so its own current name is among those
        // that the search finds. Keeping that name must therefore not count as a clash.
        Named *record = records.emplace_back(new Named);
        utils_copy_text(record->name, current);
        auto wanted_is_taken = [&](const char *wanted) {
            // Text that starts with a number could be meant as a uid, and for it the flag decides
            // instead of the names.
            if (UtilsKeyUid(wanted)) return uid_is_taken;
            return std::any_of(records.begin(), records.end(),
                               [&](Named *other) { return strcmp(other->name, wanted) == 0; });
        };
        utils_make_unique_name(record->name, text, wanted_is_taken, records);
        return record->name;
    }

    std::vector<Named *> records;
    bool uid_is_taken = false;
};

// On a clash the number at the end is dropped, with its dot, and the first free one is added,
// counted from 0. The second "Cube.001" thus becomes Cube2, because Cube0 and Cube1 exist, and
// "Cube1" becomes Cube3. A record that already has the wanted name keeps it, and so does one that
// gets null.
TEST_F(UniqueNames, AClashGetsTheFirstFreeNumber) {
    EXPECT_EQ(name("Cube"), "Cube");
    EXPECT_EQ(name("Cube"), "Cube0");
    EXPECT_EQ(name("Cube"), "Cube1");
    EXPECT_EQ(name("Cube.001"), "Cube.001");
    EXPECT_EQ(name("Cube.001"), "Cube2");
    EXPECT_EQ(name("Cube1"), "Cube3");
    EXPECT_EQ(name("Cube", "Cube"), "Cube");
    EXPECT_EQ(name(nullptr, "Cube"), "Cube");
}

TEST_F(UniqueNames, TextThatReadsAsATakenUidEndsToo) {
    uid_is_taken = true;
    // The digits stay here, as nothing would be left without them. The flag would call "1230"
    // taken as well, so the search for a free number has to go by the names alone.
    EXPECT_EQ(name("123"), "1230");
    EXPECT_EQ(name("123"), "1231");
    EXPECT_EQ(name("01_Menu"), "01_Menu0");
}

TEST_F(UniqueNames, LongNamesStayWithinTheirFieldAndApart) {
    std::string letters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJ";
    EXPECT_EQ(name(letters.c_str()), letters.substr(0, 31));
    std::string base = letters.substr(0, 27);
    // The 27 letters leave room for four digits within the 31 characters of a name.
    EXPECT_EQ(name(letters.c_str()), base + "0");
    std::vector<std::string> names;
    for (int i = 0; i < 10000; ++i) names.push_back(base + std::to_string(i));
    // With 0 to 9999 used up, a fifth digit is needed and one more letter has to go: 26 + 5 = 31.
    EXPECT_EQ(utils_free_name(letters, {names.begin(), names.end()}), letters.substr(0, 26) + "10000");
}

TEST(Paths, ComeApart) {
    EXPECT_EQ(utils_normalize_path("a\\b", true), "a/b/");
    EXPECT_EQ(utils_normalize_path("a/b/", true), "a/b/");
    // A slash added to an empty path would turn it into the root folder.
    EXPECT_EQ(utils_normalize_path("", true), "");
    EXPECT_EQ(utils_get_filename("a/b.c"), "b.c");
    EXPECT_EQ(utils_get_filename("b.c"), "b.c");
    EXPECT_EQ(utils_get_directory("a/b.c"), "a/");
    EXPECT_EQ(utils_get_directory("b.c"), "");
    EXPECT_EQ(utils_get_extension("a/b.tar.gz", false), "gz");
    EXPECT_EQ(utils_get_extension("a/b.png", true), "PNG");
    // The dot belongs to the folder, so the file has no extension.
    EXPECT_EQ(utils_get_extension("a.b/c", false), "");
    EXPECT_EQ(utils_get_extension("c.", false), "");
}

// A slash at the end of the path is carried over to the result, while one at the end of the base
// changes nothing. Whole folder names are compared: /a/bc and /a/bd share only /a, though their
// letters agree for longer. A path on another drive or one that is already relative comes back as
// it is, and "a:" after a slash is a plain folder, not a drive.
TEST(Paths, BecomeRelative) {
    struct {
        const char *path, *base, *result;
    } cases[] = {
        {"/a/b", "/a/b", "."},
        {"/a/b/", "/a/b", "./"},
        {"/a/b", "/a/b/", "."},
        {"/a/b/c", "/a/b", "c"},
        {"/a/b/c", "/a/b/", "c"},
        {"/a/b", "/a/b/c/d", "../.."},
        {"/a/b/", "/a/b/c/d", "../../"},
        {"/a/bc/d", "/a/bd/e", "../../bc/d"},
        {"/a", "/", "a"},
        {"/", "/a", "../"},
        {"a/b", "/c", "a/b"},
        {"C:/a/b", "C:/a", "b"},
        {"C:/a/b", "D:/a", "C:/a/b"},
        {"/a:/b", "/a:/c", "../b"},
    };
    for (const auto &expected : cases) {
        std::string result;
        EXPECT_TRUE(utils_relative_path(&result, expected.path, expected.base));
        EXPECT_EQ(result, expected.result) << expected.path << " from " << expected.base;
    }
    std::string result;
    // Cleared first, so that an EINVAL left over from an earlier call can't pass for this one.
    errno = 0;
    EXPECT_FALSE(utils_relative_path(&result, "/a", "b"));
    EXPECT_EQ(errno, EINVAL);
}

struct Files : testing::Test {
    Files() {
        // mkdtemp writes the final name over the six X, so this has to be an array that can be
        // changed.
        char pattern[] = "/tmp/tuvo_test_XXXXXX";
        // The slash at the end lets names be appended directly and lets listing cut the root off
        // by its length.
        root = std::string(mkdtemp(pattern)) + '/';
    }
    ~Files() override { fs::remove_all(root); }

    // The pointer stays valid until the test ends: each string has its own place on the heap, so
    // growth of the vector moves only the pointers to them. Several results can therefore be used
    // in one call.
    const char *at(const std::string &name) {
        return paths.emplace_back(new std::string(root + name))->c_str();
    }
    void write(const std::string &name, std::string_view text) {
        EXPECT_TRUE(UtilsWriteFile(at(name), text.data(), text.size()));
    }
    std::string read(const std::string &name) {
        std::string content;
        EXPECT_TRUE(UtilsReadFile(at(name), &content));
        return content;
    }
    // Links to folders are listed but not entered, which is the iterator's default. The order is
    // unspecified, so tests compare without regard to it.
    std::vector<std::string> listing() {
        std::vector<std::string> names;
        for (const auto &entry : fs::recursive_directory_iterator(root)) {
            names.push_back(entry.path().string().substr(root.size()));
        }
        return names;
    }

    std::string root;
    std::vector<std::unique_ptr<std::string>> paths;
};

// What follows the last slash is taken for a file name, so a and a/b arise but c.txt doesn't. The
// call reports false when there is nothing left to make, as in the second one, or when the path
// has no folder in it.
TEST_F(Files, FoldersAreMadeAlongAPath) {
    EXPECT_TRUE(UtilsMakeDir(root + "a/b/c.txt", true));
    EXPECT_FALSE(UtilsMakeDir(root + "a/b/c.txt", true));
    EXPECT_FALSE(UtilsMakeDir("c.txt", false));
    EXPECT_THAT(listing(), testing::UnorderedElementsAre("a", "a/b"));
    EXPECT_TRUE(UtilsIsDir(at("a/")));
    EXPECT_TRUE(UtilsIsDir(at("a")));
    EXPECT_FALSE(UtilsIsDir(at("b")));
    EXPECT_FALSE(UtilsIsDir(nullptr));
}

TEST_F(Files, OnlyRegularFilesAreRead) {
    write("empty", "");
    write("full", std::string_view("a\0b", 3));
    // An empty file doesn't count as a file here, although it can be read.
    EXPECT_FALSE(UtilsIsFile(at("empty")));
    EXPECT_TRUE(UtilsIsFile(at("full")));
    EXPECT_EQ(read("empty"), "");
    EXPECT_EQ(read("full").size(), 3u);
    std::string content;
    EXPECT_FALSE(UtilsReadFile(root.c_str(), &content));
    EXPECT_FALSE(UtilsReadFile(at("missing"), &content));
    // This device never ends, so reading it to the end would never return.
    EXPECT_FALSE(UtilsReadFile("/dev/zero", &content));
}

TEST_F(Files, ReplacingAFileKeepsItsLinkAndItsPermissions) {
    write("file", "old");
    // Narrow permissions, which a newly made file would usually not have, show whether they
    // outlast the replacement.
    fs::permissions(at("file"), fs::perms::owner_read | fs::perms::owner_write);
    fs::create_directory(at("links"));
    fs::create_symlink("../file", at("links/link"));
    // The chain leads from link to links/link and from there to file, each target being resolved
    // from the folder that its link lies in.
    fs::create_symlink("links/link", at("link"));
    write("link", "new");
    EXPECT_EQ(read("file"), "new");
    EXPECT_TRUE(fs::is_symlink(at("links/link")));
    EXPECT_EQ(fs::status(at("file")).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_FALSE(UtilsWriteFile(at("links"), "x", 1));
    EXPECT_FALSE(UtilsWriteFile(at("missing/file"), "x", 1));
    // The exact listing also shows that neither the successful write nor the failed ones left a
    // temporary file behind.
    EXPECT_THAT(listing(), testing::UnorderedElementsAre("file", "link", "links", "links/link"));
}

TEST_F(Files, AFullDiskLeavesTheOldFile) {
    write("source", std::string(100000, 'x'));
    write("file", "old");
    // EXPECT_EXIT runs this in a child process, so the limit and the ignored signal don't reach
    // the other tests. The child exits with 0 if the write reported its failure.
    auto limited = [&](auto write) {
        // Going beyond the limit would otherwise kill the process; with the signal ignored, the
        // write fails with an error, much as on a full disk.
        signal(SIGXFSZ, SIG_IGN);
        // Half of the 100000 bytes fit, so the failure comes after part of the data has been
        // written.
        rlimit limit = {50000, 50000};
        setrlimit(RLIMIT_FSIZE, &limit);
        // Leaves at once, without exit handlers and without flushing output buffers inherited from
        // the parent.
        _exit(write() ? 1 : 0);
    };
    std::string big(100000, 'x');
    EXPECT_EXIT(limited([&] { return UtilsFileCopy(at("source"), at("file")); }), testing::ExitedWithCode(0),
                "");
    EXPECT_EXIT(limited([&] { return UtilsWriteFile(at("file"), big.data(), big.size()); }),
                testing::ExitedWithCode(0), "");
    EXPECT_EQ(read("file"), "old");
    EXPECT_EQ(listing().size(), 2u);
}

TEST_F(Files, AFileIsNotCopiedOntoItself) {
    write("a", "content");
    fs::create_symlink("a", at("b"));
    EXPECT_FALSE(UtilsFileCopy(at("a"), at("a")));
    // Here b leads to a, so comparing the two paths as text wouldn't be enough. Emptying the
    // target before the copy would destroy the source.
    EXPECT_FALSE(UtilsFileCopy(at("a"), at("b")));
    EXPECT_EQ(read("a"), "content");
    EXPECT_TRUE(UtilsFileCopy(at("b"), at("c")));
    EXPECT_EQ(read("c"), "content");
    EXPECT_FALSE(UtilsFileCopy(at("missing"), at("c")));
    EXPECT_FALSE(UtilsFileCopy(nullptr, at("c")));
    EXPECT_FALSE(UtilsFileCopy(at("a"), nullptr));
}

// At the top of the tree, file, .123, sub and both kinds of link go, while ab and .git stay, and
// with them the tree itself. Links are removed without being followed, so outside/file survives.
TEST_F(Files, ATreeIsRemovedButWhatIsHiddenOrOutsideStays) {
    fs::create_directories(at("tree/sub/deep"));
    fs::create_directories(at("tree/.git"));
    fs::create_directories(at("tree/.123"));
    fs::create_directory(at("outside"));
    for (const char *name :
         {"tree/file", "tree/ab", "tree/sub/deep/file", "tree/.git/file", "tree/.123/file", "outside/file"}) {
        write(name, "x");
    }
    fs::create_directory_symlink("../outside", at("tree/link"));
    fs::create_directory_symlink("../../outside", at("tree/sub/link"));
    utils_remove_tree(root + "tree/", true);
    EXPECT_THAT(listing(), testing::UnorderedElementsAre("tree", "tree/ab", "tree/.git", "tree/.git/file",
                                                         "outside", "outside/file"));
    fs::remove(at("tree/ab"));
    fs::remove_all(at("tree/.git"));
    // Once the two that stayed are gone, a second call removes the folder too.
    utils_remove_tree(root + "tree/", true);
    EXPECT_FALSE(UtilsIsDir(at("tree")));
}

TEST_F(Files, ABinaryFileBecomesAHeader) {
    std::string bytes;
    // Seventeen bytes are one more than a line of the header holds, so the last value, 16 * 15 =
    // 240, stands on a line of its own.
    for (int i = 0; i < 17; ++i) bytes += char(i * 15);
    fs::create_directory(at("v1.2"));
    write("v1.2/logo.png", bytes);
    write("v1.2/logo", bytes.substr(0, 16));
    EXPECT_EQ(UtilsBinaryToHeader(at("v1.2/logo.png")), 0);
    EXPECT_EQ(read("v1.2/logo.h"),
              "static const unsigned char logo[ 17 ] = {\n"
              "  0,  15,  30,  45,  60,  75,  90, 105, 120, 135, 150, 165, 180, 195, 210, 225, \n"
              "240};");
    // Without an extension, the dot in the folder's name must not be taken for one. The result
    // replaces the header made from logo.png, and its 16 values fill exactly one line.
    EXPECT_EQ(UtilsBinaryToHeader(at("v1.2/logo")), 0);
    EXPECT_THAT(read("v1.2/logo.h"), testing::EndsWith(" 225\n};"));
    // The output would have the same path as the input and overwrite it.
    EXPECT_EQ(UtilsBinaryToHeader(at("v1.2/logo.h")), -2);
    EXPECT_EQ(UtilsBinaryToHeader(at("missing")), -1);
    EXPECT_EQ(UtilsBinaryToHeader(nullptr), -1);
}

TEST_F(Files, TheUsersFolderHoldsOneForTheProgram) {
    // Copied into a string, since the pointer from getenv may not outlive the setenv below.
    std::string home = getenv("HOME") ? getenv("HOME") : "";
    setenv("HOME", root.substr(0, root.size() - 1).c_str(), 1);
    EXPECT_EQ(UtilsGetUser(), root);
    // The folder's name comes from the program's, without its path and extension. The call also
    // makes the folder, as the next line shows.
    EXPECT_EQ(UtilsGetHome("build/Wexla.exe"), root + ".Wexla/");
    EXPECT_TRUE(UtilsIsDir(at(".Wexla")));
    unsetenv("HOME");
    EXPECT_THAT(UtilsGetUser(), testing::EndsWith("/"));
    setenv("HOME", home.c_str(), 1);
    EXPECT_EQ(UtilsGetExtern(""), "extern/");
    EXPECT_EQ(UtilsGetExtern("games/one.tvb"), "games/extern/");
}

TEST(Texts, AreEscapedMatchedAndHashed) {
    // The literal is split because \xFF would otherwise take the A as a further hexadecimal digit,
    // and the length keeps the zero at the front. Every byte becomes three decimal digits, so a
    // digit that follows can't be read as part of it.
    EXPECT_EQ(utils_escape_bytes(std::string_view("\0\n\xFF"
                                                  "A",
                                                  4)),
              "\\000\\010\\255\\065");
    EXPECT_EQ(utils_escape_bytes(""), "");
    // Any part between the bars may occur anywhere in the text. Empty parts match nothing, but a
    // wholly empty pattern matches everything.
    EXPECT_TRUE(utils_match_any("wall|floor", "stone_floor_02"));
    EXPECT_TRUE(utils_match_any("a||b", "b"));
    EXPECT_FALSE(utils_match_any("a||b", "c"));
    EXPECT_FALSE(utils_match_any("|", "c"));
    EXPECT_TRUE(utils_match_any("", "c"));
    EXPECT_FALSE(utils_match_any("wall", "floor"));
    EXPECT_EQ(UtilsHash("AppStart"), 0xd4a2e649);
    EXPECT_EQ(UtilsHash(""), 0u);
    // The byte enters as 0xFFFFFFFF, not as 0xFF: characters are taken as signed and widened, so
    // text beyond ASCII depends on this for its hash.
    EXPECT_EQ(UtilsHash("\xFF"), 0xFFFFFFFFu * 16777619u);
    // The usual check value of CRC-32 for these nine digits.
    EXPECT_EQ(UtilsCrc32("123456789"), 0xCBF43926);
    EXPECT_EQ(UtilsCrc32(""), 0u);
}

// Three rounds are needed because a signal is normally blocked while its handler runs. If leaving
// the handler by a throw kept it blocked, the second fault would end the process.
TEST(Faults, AreThrownAgainAndAgain) {
    // Volatile keeps the compiler from dropping a store whose result nobody reads.
    auto *nowhere = reinterpret_cast<volatile int *>(4096);
    utils_catch_signals();
    int caught = 0;
    for (int i = 0; i < 3; ++i) {
        try {
            *nowhere = i;
        } catch (UtilsFault fault) {
            caught += fault.signal == SIGSEGV;
        }
    }
    utils_restore_signals();
    EXPECT_EQ(caught, 3);
}

TEST(Process, TellsItsMemory) {
    // A figure in kibibytes would be far below this bound of 1048576 for a process of ordinary
    // size.
    EXPECT_GT(UtilsGetCurrentMemory(), 1u << 20);
    EXPECT_GE(UtilsGetMemoryPeak(), UtilsGetCurrentMemory());
}

TEST(Process, PrintsTheLegalNoticeAndLogsIt) {
    testing::internal::CaptureStderr();
    LogInit();
    UtilsPrintLegal();
    std::string printed = testing::internal::GetCapturedStderr();
    // The log has to be compared before LogFree. Capture starts ahead of LogInit, so the two texts
    // cover the same span.
    EXPECT_EQ(printed, std::string(StreamView(log_stream)));
    LogFree();
    for (const char *library : {"GLFW", "GLEW", "Lua", "Lua BitOp", "stb", "OpenSSL"}) {
        EXPECT_THAT(printed, testing::HasSubstr(std::string("\n") + library));
    }
}

// The exact numbers are part of the contract. The C library's rand can't be put in its place, as
// its sequence differs between platforms.
TEST(Random, PlaysTheSameEverywhere) {
    RandomSeed(1);
    EXPECT_EQ(RandomNext(), 41);
    EXPECT_EQ(RandomNext(), 18467);
    EXPECT_EQ(RandomNext(), 6334);
}

// Zero passes as a power of two, yet its next one is the limit and its nearest is 0. For 5000 the
// nearest is 4096, 904 away, rather than 8192, 3192 away, and 20000 is held at the limit of 16384.
// The mipmap count follows the longer side and leaves out the first level, so 1 x 1 has 0.
TEST(TextureSizes, FollowPowersOfTwo) {
    EXPECT_TRUE(UtilsIsPowerOf2(0));
    EXPECT_TRUE(UtilsIsPowerOf2(1));
    EXPECT_FALSE(UtilsIsPowerOf2(96));
    struct {
        uint16_t value, next, nearest;
    } cases[] = {{0, 16384, 0},   {1, 1, 1},       {3, 4, 4},          {70, 128, 64},
                 {100, 128, 128}, {128, 128, 128}, {5000, 8192, 4096}, {20000, 16384, 16384}};
    for (const auto &expected : cases) {
        EXPECT_EQ(UtilsGetNextPowerOf2(expected.value, 16384), expected.next) << expected.value;
        EXPECT_EQ(UtilsGetNearestPowerOf2(expected.value, 16384), expected.nearest) << expected.value;
    }
    EXPECT_EQ(UtilsGetMipmapCount(256, 64, 0), 8);
    EXPECT_EQ(UtilsGetMipmapCount(1024, 1, 0), 10);
    EXPECT_EQ(UtilsGetMipmapCount(1, 1, 0), 0);
    EXPECT_EQ(UtilsGetMipmapCount(256, 256, kStoredTexture), 3);
}

TEST(TextureSizes, AddUpOverTheLevels) {
    constexpr uint32_t kDxt1 = 0x83F0, kAstc10x5 = 0x93B8, kRgb8 = 0x8051, kDepth24 = 0x81A6;
    MipmapSource plain = {.width = 8, .height = 4, .depth = 2, .texel_size = 3};
    // The levels are 8 x 4, 4 x 2, 2 x 1 and 1 x 1 texels; the depth of 2 isn't halved along with
    // them.
    EXPECT_EQ(UtilsGetMipmapMemUsage(plain), (32 + 8 + 2 + 1) * 3 * 2u);
    MipmapSource stored = {.width = 20, .height = 10, .depth = 1, .texel_size = 9, .kind = kStoredTexture};
    // Compressed formats count whole blocks. At 20 x 10, blocks of 4 x 4 make 5 * 3 = 15 and the
    // next level, 10 x 5, makes 3 * 2 = 6, while blocks of 10 x 5 make 4 and 1. The others count
    // texels, 200 + 50 + 10 + 2 + 1, and format 0 falls back on texel_size.
    struct {
        uint32_t format, expected;
    } cases[] = {{kDxt1, (15 + 6 + 2 + 1 + 1) * 8},
                 {kAstc10x5, (4 + 1 + 1 + 1 + 1) * 16},
                 {kRgb8, (200 + 50 + 10 + 2 + 1) * 3},
                 {kDepth24, (200 + 50 + 10 + 2 + 1) * 4},
                 {0, (200 + 50 + 10 + 2 + 1) * 9}};
    for (const auto &[format, expected] : cases) {
        stored.format = format;
        EXPECT_EQ(UtilsGetMipmapMemUsage(stored), expected) << std::hex << format;
    }
    stored.level_count = 5;
    stored.file_size = 1064;
    // With the level count known, the size comes from the file, less 64 bytes. The format left
    // over from the loop would have given 263 * 9 = 2367.
    EXPECT_EQ(UtilsGetMipmapMemUsage(stored), 1000u);
}
