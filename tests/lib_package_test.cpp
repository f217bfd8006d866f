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

// All that a project's assets hold.
static std::string everything() {
    std::string all;
    lib_each_asset([&](Asset *asset) {
        lib_load_asset(asset);
        LibLoad(AssetPartFileName(*asset, "texmap").c_str());
        Crate *crate = static_cast<Crate *>(asset->object);
        ASSERT_NE(crate, nullptr) << asset->name;
        all += AssetFileName(*asset) + crate->label + crate->content + (crate->held ? "holds\n" : "\n");
    });
    return all;
}

TEST_F(LibTest, AProjectIsTheSameInAFolderAndInAPackage) {
    write("game/.conf",
          "local kind=Asset.AssetType.kTexture "
          "local function add(name,label) local asset=Lib:AddAsset(name,kind) "
          "local crt=Crate.New(name) Crate.SetLabel(crt,label) Crate.Fill(crt,label..'\\0\\255') "
          "return asset,crt end "
          "local lid,held=add('lid','pine') local box,crt=add('props/new/box','oak ]=]\"') "
          "Crate.Hold(crt,held) Asset.Save(lid) Asset.Save(box) result=Lib:Save()");
    ASSERT_EQ(LibOpen("game", 0), kLibOpened) << lib->fault;
    const std::string built = everything();
    EXPECT_THAT(built, testing::HasSubstr("oak ]=]\"oak ]=]\"" + std::string("\0\xFFholds\n", 8)));
    LibClose();
    ASSERT_EQ(LibOpen(".", 0), kLibOpened) << lib->fault;
    EXPECT_EQ(everything(), built);

    for (const char *password : {"", "secret"}) {
        PackageWriter package = {password};
        lib_walk_folder("", [&](const std::string &file) { package.add(file, read(file)); });
        package.store("../game.tvb");
        LibClose();
        utils_copy_text(lib->password, password);
        ASSERT_EQ(LibOpen("../game.tvb", 0), kLibOpened) << lib->fault;
        EXPECT_EQ(everything(), built);
        EXPECT_EQ(run("result=Lib:Save()"), "false");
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

static const std::pair<const char *, std::string> kProject[] = {
    {".conf", "Lib:AddExcludedFolder(1,'a/') Lib:AddExternalFile(4,'readme.txt')"},
    {"crate@7.tex", "local crt=Crate.New(\"crate\")\nCrate.SetLabel(crt,\"heavy, heavy, heavy\")"},
    {"7.texmap", "Crate.Fill(Crate.Get(7),'" + std::string(3000, 'x') + "')"},
    {"extern/readme.txt", "read me"},
};

static void mutate(std::string *bytes) {
    for (int changes = RandomNext() % 4 + 1; changes--;) {
        (*bytes)[size_t(RandomNext()) % bytes->size()] = char(RandomNext() % 3 ? RandomNext() : 0xFF);
    }
}

// True when it opened.
static bool open_and_use(const char *path) {
    if (LibOpen(path, 0) != kLibOpened) {
        EXPECT_NE(lib->fault, "");
        return false;
    }
    for (const PackageEntry &each : lib->package.entries) entry(PackageEntryName(lib->package, each));
    lib_each_asset(lib_load_asset);
    LibLoad("7.texmap");
    LibClose();
    return true;
}

// Whatever a stranger's package holds, it opens or is refused with a reason, and reading stays in bounds.
TEST_F(LibTest, MutatedPackages) {
    PackageWriter package;
    for (const auto &[name, content] : kProject) package.add(name, content);
    int opened = 0;
    RandomSeed(1);
    for (int round = 0; round < 3000; ++round) {
        std::string bytes = package.bytes();
        mutate(&bytes);
        write("bad", bytes);
        opened += open_and_use("bad");
    }
    EXPECT_GT(opened, 100);
    EXPECT_LT(opened, 2900);
}

TEST_F(LibTest, MutatedFolders) {
    RandomSeed(1);
    for (int round = 0; round < 500; ++round) {
        for (const auto &[good_name, good_content] : kProject) {
            std::string name = good_name, content = good_content;
            mutate(RandomNext() % 2 ? &name : &content);
            std::ofstream("game/" + name.substr(0, name.find('\0'))) << content;
        }
        open_and_use("game");
        std::filesystem::current_path(folder);
        std::filesystem::remove_all("game");
        std::filesystem::create_directories("game/extern");
    }
}
