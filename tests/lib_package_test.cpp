#include "objs/math/tuvo_random.h"
#include "tests/lib_fixture.h"
#include "tests/package_writer.h"

static std::string long_text() {
    std::string text = "--";
    for (uint32_t i = 0; i < 90000; ++i) text += char(97 + i * i % 23);
    return text;
}

static std::string entry(const char *name) {
    ScratchStream stream;
    return lib_read_file(name, &stream) ? std::string(StreamView(stream)) : "(none)";
}

TEST_F(LibTest, ReadsPackagesWithAndWithoutPassword) {
    const struct {
        const char *password;
        int selector;
        const EVP_CIPHER *cipher;
    } cases[] = {
        {"", 0, nullptr},
        {"abc", 0, EVP_aes_128_ofb()},
        {"a password that is longer than any key", 192, EVP_aes_192_ofb()},
        {"a password that is longer than any key", 255, EVP_aes_256_ofb()},
    };
    for (auto [password, selector, cipher] : cases) {
        PackageWriter package = {password, cipher};
        package.add(".conf", "result=Lib.read_only");
        package.add("props/crate@77.msh", long_text());
        package.add("a@1.scn", "x=1");
        package.add("1.vertex", "");
        package.add("a@1.scn", "x=2");
        package.add("extern/readme.txt", "read me");
        write("wrapped", std::string(4096, 'x') + package.bytes());

        utils_copy_text(lib->password, password);
        lib->password[kPasswordSize - 1] = char(selector);
        ASSERT_EQ(LibOpen("wrapped", 4096), kLibOpened) << lib->fault;
        EXPECT_EQ(std::string(lib->password, kPasswordSize), std::string(kPasswordSize, 0));
        EXPECT_EQ(lib->flags, uint32_t(kLibReadOnly));
        EXPECT_EQ(lib->root, "wrapped");
        EXPECT_EQ(run("result=Lib:GetAssetCount(Asset.AssetType.kScene)"), "2");
        EXPECT_EQ(entry("props/crate@77.msh"), long_text());
        EXPECT_EQ(entry("a@1.scn"), "x=1"); // the first of two
        EXPECT_EQ(entry("1.vertex"), "");
        EXPECT_EQ(entry("2.vertex"), "(none)");
        EXPECT_EQ(lib_get_usage(true), 20 + long_text().size() + 6 + 7);
        EXPECT_EQ(LibAddAsset("new", AssetType::kMesh), nullptr);
        LibClose();
    }
}

// Every entry either gives all of its content or nothing.
TEST_F(LibTest, DamagedBlocksGiveNothing) {
    PackageWriter package;
    package.add(".conf", "x=1");
    package.add_block("short",
                      std::string("\x02"
                                  "abc"),
                      4);
    package.add_block("long",
                      std::string("\x03"
                                  "abcd"),
                      3);
    package.add_block("good",
                      std::string("\x03"
                                  "abcd"),
                      4);
    package.store("package");
    ASSERT_EQ(LibOpen("package", 0), kLibOpened) << lib->fault;
    EXPECT_EQ(entry("short"), "(none)");
    EXPECT_EQ(entry("long"), "(none)");
    EXPECT_EQ(entry("good"), "abcd");
}

TEST_F(LibTest, RefusesTablesThatDontFitTheFile) {
    PackageWriter package;
    package.add(".conf", "x=1");
    package.add("a@1.scn", "x=1");
    std::string good = package.bytes();
    const struct {
        size_t place;
        uint32_t number;
    } cases[] = {
        {12, 0},                // no entries
        {12, 3},                // one too many
        {12, 0xFFFFFFFF},       // far too many
        {32 + 128, 0xFFFFFFF0}, // data beyond the end
        {32 + 132, 0x7FFFFFFF}, // more than the block can hold
    };
    for (auto [place, number] : cases) {
        std::string bad = good;
        for (int i = 0; i < 4; ++i) bad[place + i] = char(number >> i * 8);
        write("bad", bad);
        EXPECT_EQ(LibOpen("bad", 0), kLibNotFound) << place << ' ' << number;
    }
    for (size_t size = 0; size < good.size(); ++size) {
        write("cut", good.substr(0, size));
        EXPECT_EQ(LibOpen("cut", 0), kLibNotFound) << size;
    }
}

// Whatever a stranger's package holds, it opens or is refused with a reason, and reading stays in bounds.
TEST_F(LibTest, MutatedPackages) {
    PackageWriter package;
    package.add(".conf", "Lib:AddExcludedFolder(1,'a/') Lib:AddExternalFile(4,'readme.txt')");
    package.add("crate@7.tex", "local crt=Crate.New(\"crate\")\nCrate.SetLabel(crt,\"heavy, heavy, heavy\")");
    package.add("7.texmap", "Crate.Fill(Crate.Get(7),'" + std::string(3000, 'x') + "')");
    package.add("extern/readme.txt", "read me");
    const std::string good = package.bytes();
    int opened = 0;
    RandomSeed(1);
    for (int round = 0; round < 3000; ++round) {
        std::string bad = good;
        for (int changes = RandomNext() % 4 + 1; changes--;) {
            size_t place = size_t(RandomNext()) % bad.size();
            bad[place] = char(RandomNext() % 3 ? RandomNext() : 0xFF);
        }
        write("bad", bad);
        if (LibOpen("bad", 0) != kLibOpened) {
            EXPECT_NE(lib->fault, "");
            continue;
        }
        ++opened;
        for (const PackageEntry &each : lib->package.entries) entry(each.name);
        lib_each_asset(lib_load_asset);
        LibLoad("7.texmap");
        LibClose();
    }
    EXPECT_GT(opened, 100);
    EXPECT_LT(opened, 2900);
}
