#include "tests/lib_fixture.h"
#include "tests/package_writer.h"

using testing::HasSubstr;

struct FolderTest : LibTest {
    FolderTest() {
        write("game/.conf", "x=1");
        write("game/tex/a@1.tex", "Crate.New(\"tex/a\")");
        write("game/tex/1.texmap", "x=1");
        write("game/tex/sub/b@2.tex", "Crate.New(\"tex/sub/b\")");
        write("game/tex/notes.txt", "not an asset");
        write("game/texture/c@3.tex", "Crate.New(\"texture/c\")");
        write("outside/treasure.txt", "not in the project");
        EXPECT_EQ(LibOpen("game", 0), kLibOpened);
        std::filesystem::create_directory_symlink("../outside", "link");
    }
    static bool has(const char *path) { return std::filesystem::exists(path); }
};

TEST_F(FolderTest, RemovesAFolderWithItsAssets) {
    uint32_t revision = lib->revision;
    EXPECT_TRUE(LibRemoveDir("tex\\sub"));
    EXPECT_EQ(lib->revision, revision + 2);
    EXPECT_FALSE(has("tex/sub"));
    EXPECT_EQ(LibFindAsset("2", kCrate), nullptr);

    ++LibFindAsset("1", kCrate)->links;
    EXPECT_FALSE(LibRemoveDir("tex"));
    EXPECT_TRUE(has("tex/a@1.tex") && has("tex/notes.txt"));
    --LibFindAsset("1", kCrate)->links;
    EXPECT_TRUE(LibRemoveDir("tex/"));
    EXPECT_FALSE(has("tex"));
    EXPECT_TRUE(has("texture/c@3.tex"));
}

TEST_F(FolderTest, NothingOutsideTheProjectIsTouched) {
    std::string absolute = (folder / "outside").string();
    for (const char *text : {"", ".", "..", "../outside", "tex/..", "tex/../../outside", "./tex", "link",
                             "link/", absolute.c_str()}) {
        EXPECT_FALSE(LibRemoveDir(text)) << text;
        EXPECT_FALSE(LibRenameDir(text, "new")) << text;
        EXPECT_FALSE(LibRenameDir("tex", text)) << text;
    }
    EXPECT_FALSE(LibRemoveDir("missing"));
    EXPECT_FALSE(LibRenameDir("missing", "new"));
    EXPECT_FALSE(LibRemoveDir(nullptr));
    EXPECT_TRUE(has("tex/a@1.tex"));
    EXPECT_TRUE(has("../outside/treasure.txt"));
    EXPECT_TRUE(has("texture/c@3.tex"));
}

TEST_F(FolderTest, RenamesAFolderWithEverythingInIt) {
    EXPECT_FALSE(LibRenameDir("tex", "tex/deeper"));
    EXPECT_FALSE(LibRenameDir("tex", "texture"));
    const std::string too_long = "new/" + std::string(122, 'n');
    for (const char *lost : {too_long.c_str(), ".hidden", "new/.hidden", "new/b@c"}) {
        EXPECT_FALSE(LibRenameDir("tex", lost)) << lost;
    }
    EXPECT_FALSE(has("new"));
    uint32_t revision = lib->revision;
    EXPECT_TRUE(LibRenameDir("tex", "new/place"));
    EXPECT_EQ(lib->revision, revision + 4);
    EXPECT_FALSE(has("tex"));
    EXPECT_TRUE(has("new/place/notes.txt") && has("new/place/1.texmap"));
    for (const char *name : {"new/place/a", "new/place/sub/b"}) {
        Crate *crate = CrateGet(name);
        ASSERT_NE(crate, nullptr) << name;
        EXPECT_STREQ(crate->asset->name, name);
    }
    lib->flags |= kLibReadOnly;
    EXPECT_FALSE(LibRenameDir("new", "other"));
}

TEST_F(FolderTest, FixesNamesThatFilesHoldAfterAMove) {
    std::filesystem::rename("tex", "moved");
    write(".vrix", "x=1");
    write("b@c/d@4.tex", "Crate.New(\"d\")");
    EXPECT_EQ(run("result=Lib:Fix()"), "true");
    EXPECT_EQ(read("b@c/d@4.tex"), "Crate.New(\"b@c/d\")");
    EXPECT_FALSE(has(".vrix"));
    EXPECT_EQ(read("moved/a@1.tex"), "Crate.New(\"moved/a\")");
    EXPECT_EQ(read("moved/sub/b@2.tex"), "Crate.New(\"moved/sub/b\")");
    run("Lib.precompile=true");
    EXPECT_FALSE(LibFix());
}

TEST_F(FolderTest, SettingsKeepTheirListsAndText) {
    EXPECT_EQ(run("Lib:AddExternalFile(-1,'extern/a\".dll') Lib:AddExternalFile(4,'readme.txt') "
                  "result=Lib:AddExternalFile(4,'readme.txt')"),
              "-1");
    EXPECT_EQ(run("Lib:AddExcludedFolder(3,'art/textures') result=Lib:EnableExcludedFolder(0,false)"),
              "true");
    run("Lib:PublishExternalFile(1,false)");
    EXPECT_EQ(run("result=Lib:PublishExternalFile(2,true)"), "false");
    EXPECT_EQ(run("result=Lib:Save()"), "true");
    const std::string saved =
        "--TUVO_BUILD=383570\nLib.use_vrix=false\nLib.precompile=false\n"
        "--{{\nLib:AddExternalFile(-1,\"extern/a\\\".dll\")\n"
        "Lib:AddExternalFile(4,\"readme.txt\")\nLib:PublishExternalFile(1,false)\n--}}\n"
        "--{{\nLib:AddExcludedFolder(3,\"art/\")\nLib:EnableExcludedFolder(0,false)\n--}}\n";
    EXPECT_TRUE(read(".conf").starts_with(saved)) << read(".conf");
    LibClose();
    ASSERT_EQ(LibOpen(".", 0), kLibOpened);
    EXPECT_EQ(run("Lib:Save() result=Lib.externalfile_count"), "2");
    EXPECT_TRUE(read(".conf").starts_with(saved));
    EXPECT_EQ(read(".conf.old"), "x=1") << "what somebody wrote by hand";
    EXPECT_EQ(run("result=Lib:RemoveExternalFile(2)"), "false");
    EXPECT_EQ(run("result=Lib:RemoveExternalFile(-1)"), "true");
    EXPECT_EQ(run("result=Lib.externalfile_count"), "0");
}

TEST_F(FolderTest, Bookmarks) {
    EXPECT_EQ(run("Lib:AddBookmark('a') Lib:AddBookmark('a') Lib:AddBookmark(nil) result=Lib.bookmark_count"),
              "2");
    EXPECT_EQ(run("result=Lib:GetBookmark(256)"), "a");
    EXPECT_EQ(run("result=Lib:GetBookmark(2)"), "nil");
    EXPECT_EQ(run("result=Lib:RemoveBookmark(0) and Lib:GetBookmark(0)"), "");
    EXPECT_EQ(run("result=Lib:RemoveBookmark(-5) and Lib.bookmark_count"), "0");
}

// A package with a native extension, built here: it stores what it was opened with in a global.
TEST_F(FolderTest, APackageBringsItsExtensions) {
    LibClose();
    std::filesystem::current_path(folder);
    write("mine.cpp",
          "#include <lua.hpp>\n"
          "extern \"C\" int luaopen_mine(lua_State *L) { lua_setglobal(L, \"given\"); return 0; }\n"
          "extern \"C\" int luaclose_mine(lua_State *L) {"
          " lua_pushstring(L, \"closed\"); lua_setglobal(L, \"given\"); return 0; }\n");
    ASSERT_EQ(system("c++ -shared -fPIC $(pkg-config --cflags lua5.1-c++) mine.cpp -o mine.so"), 0);
    PackageWriter package;
    package.add(".conf",
                "Ctx={Get=function() return 'context' end} "
                "Lib:AddExternalFile(4,'extern/mine.so') Lib:AddExternalFile(0,'extern/other.dll') "
                "lost=Lib:AddExternalFile(4,'extern/lost.txt') Lib:AddExternalFile(-1,'extern/fake.so')");
    package.add("extern/mine.so", read("mine.so"));
    package.add("extern/fake.so", "no library");
    package.store("package.tvb");
    ASSERT_EQ(LibOpen("package.tvb", 0), kLibOpened) << lib->fault;
    EXPECT_EQ(run("result=given"), "context");
    EXPECT_EQ(run("result=lost"), "-2");
    EXPECT_THAT(log(), HasSubstr("extern/fake.so isn't loaded as a native extension: "));
    EXPECT_EQ(read("extern/mine.so"), read("mine.so"));
    EXPECT_TRUE(LibRemoveExternalFile(-1));
    EXPECT_EQ(run("result=given"), "closed");
    EXPECT_TRUE(has("extern/mine.so"));
}
