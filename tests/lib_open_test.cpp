#include "tests/lib_fixture.h"
#include "tests/package_writer.h"

using testing::HasSubstr;

static std::string names() {
    std::string text;
    lib_each_asset([&](Asset *asset) { text += AssetFileName(*asset) + '\n'; });
    return text;
}

TEST_F(LibTest, OpensTheAssetsOfAFolder) {
    write("game/.conf", "result=Lib:GetAssetCount(Asset.AssetType.kMesh) Lib.precompile=true");
    write("game/props/crate@77.msh", "");
    write("game/props/plain.tex", "");
    write("game/props/.cache/hidden@1.tex", "");
    write("game/.3/4.obj", "");
    write("game/77.vertex", "");
    write("game/a@b@12.msh", "");
    write("game/" + std::string(128, 'n') + "@5.msh", "");
    write("outside/far@6.msh", "");
    std::filesystem::create_directory_symlink("../outside", "game/link");

    for (const char *path : {"game", "game/", "./game"}) {
        EXPECT_EQ(LibOpen(path, 0), kLibOpened);
        EXPECT_EQ(names(), "props/crate@77.msh\nprops/plain.tex\n");
        EXPECT_EQ(lib->root, std::filesystem::current_path().string() + '/');
        EXPECT_EQ(lib->flags, uint32_t(kLibPrecompile));
        EXPECT_EQ(LibFindAsset("props/crate", AssetType::kMesh)->uid, 77u);
        EXPECT_NE(LibFindAsset("props/plain", kCrate)->uid, 0u);
        LibClose();
        std::filesystem::current_path(folder);
    }
    EXPECT_THAT(log(), HasSubstr("\"a@b@12.msh\" is left out"));
}

TEST_F(LibTest, ADatabaseStandsForTheScan) {
    write(".vrix", "Lib:AddAsset('listed@5', Asset.AssetType.kMesh) error('later')");
    write(".conf", "x=1");
    write("real@6.msh", "");
    EXPECT_EQ(LibOpen(".", 0), kLibOpened);
    EXPECT_EQ(names(), "listed@5.msh\n");
}

TEST_F(LibTest, SaysWhyNothingOpened) {
    PackageWriter no_conf, broken;
    no_conf.add("a@1.scn", "x=1");
    no_conf.store("noconf.tvb");
    broken.add(".conf", "x=");
    broken.store("broken.tvb");
    write("nothing/a@1.scn", "");
    write("empty/.conf", "");
    write("faulty/.conf", "x=");
    write("text.tvb", "This is no package, and longer than its header.");
    const struct {
        const char *path;
        int result;
        const char *fault;
    } cases[] = {
        {"missing.tvb", kLibNotFound, "No such file or directory"},
        {"nothing", kLibNotFound, "the folder holds no \".conf\", or an empty one"},
        {"empty", kLibNotFound, "the folder holds no \".conf\", or an empty one"},
        {"faulty", kLibFolderFailed, "its \".conf\" doesn't run"},
        {"text.tvb", kLibNotFound, "it isn't a package"},
        {"noconf.tvb", kLibNotFound, "the package holds no \".conf\""},
        {"broken.tvb", kLibPackageFailed, "its \".conf\" is damaged or doesn't run; is the password right?"},
    };
    for (auto [path, result, fault] : cases) {
        strcpy(lib->password, "secret");
        EXPECT_EQ(LibOpen(path, 0), result) << path;
        EXPECT_EQ(lib->fault, fault) << path;
        EXPECT_EQ(std::string(lib->password, kPasswordSize), std::string(kPasswordSize, 0));
        EXPECT_EQ(std::filesystem::current_path(), folder);
        EXPECT_EQ(names(), "");
        EXPECT_EQ(lib->root, "");
    }
}
