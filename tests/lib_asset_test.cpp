#include "objs/lib/tuvo_sidedata.h"
#include "tests/lib_fixture.h"

using testing::HasSubstr;

struct AssetTest : LibTest {
    // Opens a project that holds the files.
    void open(std::initializer_list<std::pair<const char *, const char *>> files) {
        for (auto [file, text] : files) write(file, text);
        open_project();
    }
    static Asset *find(const char *text) { return LibFindAsset(text, kCrate); }
};

TEST_F(AssetTest, TextsNameAssetsByUidOrName) {
    open({{"a@5.tex", "x"}, {"b@6.tex", "x"}, {"b@7.tex", "x"}, {"6@8.tex", "x"}, {"0@9.tex", "x"}});
    const std::pair<const char *, uint32_t> cases[] = {
        {"a", 5},          {"b", 7},   {"5", 5}, {"6", 6},
        {"6 and more", 6}, {" +7", 7}, {"0", 9}, {"4294967301", 5}, // its low 32 bits
    };
    for (auto [text, uid] : cases) EXPECT_EQ(find(text)->uid, uid) << text;
    for (const char *text : {"c", "", "10", "-1"}) EXPECT_EQ(find(text), nullptr) << text;
    EXPECT_EQ(find(nullptr), nullptr);
    EXPECT_EQ(LibFindAsset("a", AssetType::kMesh), nullptr);
    EXPECT_EQ(LibFindAsset("a", AssetType()), find("a")); // among all kinds
    EXPECT_EQ(find("a")->flags, kAssetTouched);

    lib_remove_asset(find("b"));
    EXPECT_EQ(find("b")->uid, 6u);
    EXPECT_EQ(LibGetAssetIndex(find("b")), 3);
}

TEST_F(AssetTest, NewEntriesKeepWhatTheirTextSays) {
    const std::string long_name(200, 'n');
    const struct {
        std::string text, name;
        uint32_t uid;
    } cases[] = {
        {"crate@77", "crate", 77},
        {"crate@", "crate", 0},
        {"a@b@12", "a", 0},
        {long_name + "@1", long_name.substr(0, 127), 1},
    };
    for (const auto &[text, name, uid] : cases) {
        Asset *asset = AssetNew(text.c_str(), kCrate);
        EXPECT_EQ(asset->name, name);
        EXPECT_EQ(asset->uid, uid);
        EXPECT_EQ(asset->name_hash, UtilsHash(text.substr(0, text.find('@'))));
        AssetFree(asset);
    }
}

TEST_F(AssetTest, LoadsOnTheFirstRequest) {
    open({{"crate@77.tex", "runs=(runs or 0)+1 local crt=Crate.New('crate') Crate.SetLabel(crt,'oak')"}});
    EXPECT_EQ(run("result=Lib:GetAsset('crate',Asset.AssetType.kTexture).data.type"), "2019914798");
    EXPECT_EQ(find("crate")->object, nullptr);
    Crate *crate = CrateGet("77");
    ASSERT_NE(crate, nullptr);
    EXPECT_EQ(crate->label, "oak");
    EXPECT_EQ(crate->asset, find("crate"));
    EXPECT_EQ(CrateGet("crate"), crate);
    EXPECT_EQ(run("result=runs"), "1");
    EXPECT_EQ(CrateGet("none"), nullptr);
}

// Whatever name stands in it: files are moved and copied by hand. Names like "3d/rock" read as uids.
TEST_F(AssetTest, AFileBuildsItsOwnAssetAndNoOther) {
    open({{"3d/rock@9.tex", "Crate.New('3d/rock')"},
          {"other@3.tex", "inner=Crate.Get(9) Crate.New('other')"},
          {"moved@4.tex", "Crate.New('other') second=Crate.New('other')"},
          {"mesh@5.msh", "stolen=Crate.New('other')"}});
    LibGetMesh("5");
    EXPECT_EQ(find("3")->object, nullptr);
    EXPECT_NE(CrateGet("3"), nullptr);
    for (const char *name : {"3d/rock", "other", "moved"}) {
        Asset *asset = IndexFind(lib->kinds[AssetKindIndex(kCrate)].by_name, UtilsHash(name));
        EXPECT_EQ(CrateGet(std::to_string(asset->uid).c_str())->asset, asset) << name;
    }
}

TEST_F(AssetTest, AScriptNamesWhatItMakes) {
    open({{"a@2.tex", "Crate.New('a')"}});
    Crate *second = CrateGet("2");
    run("Lib:AddAsset('2nd floor',Asset.AssetType.kTexture) made=Crate.New('2nd floor') Lib:Save()");
    EXPECT_EQ(CrateGet("2"), second);
    EXPECT_THAT(read("a@2.tex"), HasSubstr("Crate.New(\"a\")"));
    EXPECT_EQ(run("result=Crate.New('2')~=nil"), "true"); // of no asset
    EXPECT_EQ(CrateGet("2"), second);
}

static std::string content_of(const char *name) {
    Crate *crate = CrateGet(name);
    if (!crate || crate->asset->name != std::string_view(name)) return "another crate";
    crate->content.clear();
    SideDataLoad(crate->asset, "texmap");
    return crate->label + ' ' + crate->content;
}

TEST_F(AssetTest, CopiesMadeByHandLeaveTheOriginalAlone) {
    const char *text = "Crate.SetLabel(Crate.New('in/crate'),'oak')";
    open({{"in/a copy@7.tex", text},
          {"in/crate@7.tex", text},
          {"in/z copy@7.tex", text},
          {"in/7.texmap", "Crate.Fill(Crate.Get(7),'planks')"},
          {"other/crate@7.tex", text},
          {"other/7.texmap", "Crate.Fill(Crate.Get(7),'boards')"}});
    EXPECT_THAT(log(), HasSubstr("\"in/a copy@7.tex\" is a copy with the number of \"in/crate@7.tex\""));
    EXPECT_THAT(log(), HasSubstr("\"in/z copy@7.tex\" is a copy with the number of \"in/crate@7.tex\""));
    EXPECT_STREQ(find("7")->name, "in/crate");
    for (const char *name : {"in/a copy", "in/crate", "in/z copy"}) EXPECT_EQ(content_of(name), "oak planks");
    EXPECT_EQ(content_of("other/crate"), "oak boards");

    LibClean();
    EXPECT_TRUE(LibRemoveAsset("in/z copy", kCrate));
    AssetRename(find("in/a copy"), "away/copy");
    EXPECT_EQ(content_of("away/copy"), "oak planks");
    AssetRename(find("away/copy"), "in/b");
    EXPECT_EQ(content_of("in/crate"), "oak planks");

    // The original's new side file is no longer the copy's, which wasn't loaded.
    LibClean();
    EXPECT_EQ(run("Crate.Fill(Crate.Get(7),'steel') result=Lib:Save()"), "true");
    StreamClear(&log_stream);
    LibClose();
    ASSERT_EQ(LibOpen(".", 0), kLibOpened) << lib->fault;
    EXPECT_EQ(log(), "");
    EXPECT_EQ(content_of("in/crate"), "oak steel");
    EXPECT_EQ(content_of("in/b"), "oak planks");
    EXPECT_EQ(content_of("other/crate"), "oak boards");
    EXPECT_STREQ(find("7")->name, "in/crate");
    EXPECT_FALSE(UtilsIsFile("other/7.texmap"));
}

TEST_F(AssetTest, FixingNamesKeepsTheOriginalApart) {
    open({{"crate@7.tex", "Crate.New('crate')"}, {"z copy@7.tex", "Crate.New('crate')"}});
    EXPECT_EQ(run("result=Lib:Fix()"), "true");
    LibClose();
    open({});
    EXPECT_STREQ(find("7")->name, "crate");
}

TEST_F(AssetTest, AFileMayAskForItself) {
    open(
        {{"a@1.tex", "before=Crate.Get(1) local crt=Crate.New('a') after=Crate.Get(1)"
                     " Crate.Hold(crt,Crate.Get(2)) Lib:Clean() Lib:RemoveAsset(1,Asset.AssetType.kTexture)"},
         {"b@2.tex", "partial=Crate.Get(1) Crate.New('b')"}});
    Crate *crate = CrateGet("a");
    ASSERT_NE(crate, nullptr);
    EXPECT_EQ(crate->held, CrateGet("b"));
    EXPECT_EQ(run("result=before"), "nil");
    EXPECT_EQ(run("result=userdata_equals(after,partial)"), "true");
    EXPECT_EQ(find("a")->flags & kAssetLoading, 0);
}

TEST_F(AssetTest, CleaningFreesWhatNobodyHolds) {
    open({{"a@1.tex", "Crate.Hold(Crate.New('a'),Crate.Get(2))"}, {"b@2.tex", "Crate.New('b')"}});
    CrateGet("a");
    run("kept=Crate.Get('b')");
    ++find("a")->links;
    uint32_t revision = lib->revision;
    LibClean();
    EXPECT_EQ(lib->revision, revision + 1);
    EXPECT_EQ(crates.size(), 2u);
    --find("a")->links;
    LibClean();
    EXPECT_TRUE(crates.empty());
    EXPECT_EQ(find("a")->object, nullptr);
    EXPECT_EQ(run("result=userdata_type(kept)"), "nil");
}

// A second record of one name takes the entry over. The first keeps pointing at it, even when it is gone.
TEST_F(AssetTest, ReplacedRecordsKeepTheirEntry) {
    open({{"a@1.tex", "Crate.New('a')"}, {"b@2.tex", "Crate.New('b')"}});
    run("Crate.Hold(Crate.Get('b'),Crate.Get('a')) Crate.New('a')");
    Crate *first = CrateGet("b")->held;
    EXPECT_NE(CrateGet("a"), first);
    EXPECT_FALSE(LibRemoveAsset("a", kCrate));
    run("Crate.Hold(Crate.Get('b'),nil)");
    EXPECT_TRUE(LibRemoveAsset("a", kCrate));
    EXPECT_STREQ(first->asset->name, "a");
    LibClose();
    CrateFree(first);
}

TEST_F(AssetTest, OnlyWhatScriptsAskForIsTouched) {
    write("a@1.tex", "Crate.New('a') Crate.Get('b')");
    write("b@2.tex", "Crate.New('b')");
    write("c@3.tex", "Crate.New('c')");
    write(".conf", "Crate.Get('c')");
    ASSERT_EQ(LibOpen(".", 0), kLibOpened);
    run("Crate.Get('a')");
    EXPECT_EQ(find("a")->flags, kAssetTouched);
    EXPECT_EQ(find("b")->flags, 0);
    EXPECT_EQ(find("c")->flags, 0);
    lib->flags |= kLibReadOnly;
    run("Crate.Get('b')");
    EXPECT_EQ(find("b")->flags, 0);
}

TEST_F(AssetTest, SavesEverythingAndLoadsItAgain) {
    open({});
    run("local kind=Asset.AssetType.kTexture "
        "Lib:AddAsset('props/new/crate',kind) Lib:AddAsset('lid',kind) "
        "local crt=Crate.New('props/new/crate') Crate.SetLabel(crt,'oak\"\\n') Crate.Fill(crt,'\\0\\1\\2') "
        "Crate.Hold(crt,Crate.New('lid')) Crate.Get('lid') Crate.Get('props/new/crate') result=Lib:Save()");
    uint32_t uid = find("props/new/crate")->uid;
    EXPECT_EQ(find("lid")->flags, 0);
    for (bool precompile : {false, true}) {
        LibClose();
        ASSERT_EQ(LibOpen(".", 0), kLibOpened) << lib->fault;
        Crate *crate = CrateGet("props/new/crate");
        ASSERT_NE(crate, nullptr);
        EXPECT_EQ(crate->asset->uid, uid);
        EXPECT_EQ(crate->label, "oak\"\n");
        EXPECT_STREQ(crate->held->asset->name, "lid");
        LibLoad(AssetPartFileName(*crate->asset, "texmap").c_str());
        EXPECT_EQ(crate->content, std::string("\0\1\2", 3));
        EXPECT_EQ(read(AssetFileName(*crate->asset)).starts_with(LUA_SIGNATURE), precompile);
        EXPECT_EQ(run("Lib.precompile=true result=Lib:Save()"), "true");
    }
}

// A script asset, say, whose code makes another.
TEST_F(AssetTest, AFileMayMakeMoreOfItsKind) {
    open({{"wood.tex", "Crate.New('wood') Lib:AddAsset('twig',Asset.AssetType.kTexture) Crate.New('twig')"}});
    Crate *wood = CrateGet("wood");
    ASSERT_TRUE(wood && find("twig")->object);
    EXPECT_NE(find("twig")->object, wood);
}

TEST_F(AssetTest, SavesWhatHasNoFileYet) {
    write("wood.tex", "Crate.New('wood')");
    write(".conf", "kind=Asset.AssetType.kTexture Lib:AddAsset('made',kind) Crate.New('made')");
    ASSERT_EQ(LibOpen(".", 0), kLibOpened) << lib->fault;
    run("Lib:AddAsset('box',kind) local crt=Crate.New('box') Crate.Hold(crt,Crate.Get('wood'))");
    find("wood")->flags = find("box")->flags = 0;
    EXPECT_EQ(run("result=Lib:Save()"), "true");
    EXPECT_TRUE(UtilsIsFile(AssetFileName(*find("made")).c_str()));
    LibClose();
    open({});
    ASSERT_NE(CrateGet("box"), nullptr);
    EXPECT_EQ(CrateGet("box")->held, CrateGet("wood"));
}

// Writing may run side files and what scripts leave to the collector.
TEST_F(AssetTest, ScriptsMayChangeTheLibraryWhileItIsSaved) {
    open({{"a@1.tex", "Crate.New('a')"}, {"b@2.tex", "Crate.New('b')"}, {"c@3.tex", "Crate.New('c')"}});
    run("Crate.Get('a') Crate.Get('b') Crate.Get('c')");
    asset_kinds[AssetKindIndex(kCrate)].write = [](void *record, LuaText *text) {
        run("local kind=Asset.AssetType.kTexture for i=1,9 do Lib:AddAsset('new',kind) end "
            "Lib:RemoveAsset('a',kind) Lib:RemoveAsset('b',kind) Lib:Clean()");
        CrateWriteLua(static_cast<Crate *>(record), text);
    };
    EXPECT_EQ(run("result=Lib:Save()"), "true");
    EXPECT_THAT(read("a@1.tex"), HasSubstr("local crt="));
    EXPECT_EQ(find("b"), nullptr);
}

// A file without a uid gets a new one at every opening, by which nobody would find its side file again.
TEST_F(AssetTest, SavingNumbersAFile) {
    open({{"in/crate.tex", "Crate.New('in/crate')"}});
    run("Crate.Fill(Crate.Get('in/crate'),'planks') result=Lib:Save()");
    LibClose();
    ASSERT_EQ(LibOpen(".", 0), kLibOpened) << lib->fault;
    EXPECT_EQ(lib->kinds[AssetKindIndex(kCrate)].entries.count, 1u);
    Crate *crate = CrateGet("in/crate");
    ASSERT_NE(crate, nullptr);
    LibLoad(AssetPartFileName(*crate->asset, "texmap").c_str());
    EXPECT_EQ(crate->content, "planks");
}

TEST_F(AssetTest, WhatCantBeSavedStaysTouchedAndWhole) {
    const char *text = "local crt=Crate.New('a') error('half way')";
    open({{"a@1.tex", text}, {"b@2.tex", "Crate.New('b')"}, {"c@3.tex", "Crate.New('c')"}});
    run("Crate.Get('a') Crate.Get('b') Crate.Get('c')");
    std::filesystem::remove("b@2.tex");
    std::filesystem::create_directory("b@2.tex");
    EXPECT_EQ(run("result=Lib:Save()"), "false");
    EXPECT_EQ(read("a@1.tex"), text);
    EXPECT_EQ(find("a")->flags, kAssetTouched);
    EXPECT_EQ(find("b")->flags, kAssetTouched);
    EXPECT_EQ(find("c")->flags, 0);
    EXPECT_THAT(log(), HasSubstr("\"a@1.tex\" isn't saved: it stopped with an error"));
    EXPECT_THAT(log(), HasSubstr("\"b@2.tex\" can't be written"));
}

TEST_F(AssetTest, DuplicatesCarryTheirSideFiles) {
    open({{"in/crate@7.tex", "Crate.SetLabel(Crate.New('in/crate'),'oak')"},
          {"in/7.texmap", "Crate.Fill(Crate.Get(7),'planks')"},
          {"in/crate0@8.tex", "Crate.New('in/crate0')"}});
    uint32_t revision = lib->revision;
    EXPECT_EQ(run("copy=Asset.Duplicate(Lib:GetAsset(7,Asset.AssetType.kTexture)) result=copy>0"), "true");
    EXPECT_EQ(lib->revision, revision + 2);
    Crate *copy = CrateGet("in/crate1");
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(copy->label, "oak");
    LibLoad(AssetPartFileName(*copy->asset, "texmap").c_str());
    EXPECT_EQ(copy->content, "planks");
    EXPECT_EQ(CrateGet("7")->asset, find("7"));
    EXPECT_EQ(run("result=Asset.Duplicate(nil)"), "0");
}

TEST_F(AssetTest, RenamesTheAssetAndNothingElse) {
    const char *text = "-- the box\nlocal crt=Crate.New(\"box\") --[[ box ]]\nCrate.SetLabel(crt,\"box\") "
                       "Crate.SetLabel(crt,[[a -- box]])\n";
    open({{"box@7.tex", text}, {"7.texmap", "x=1"}, {"taken@8.tex", "x=1"}});
    const struct {
        const char *wanted, *name;
    } cases[] = {
        {"crate.png", "crate"},
        {"my box", "my"},
        {"a b c", "a b"},
        {"taken", "taken0"},
        {"taken0.x", "taken1"},
        {"sub/crate", "sub/crate"},
        {"x@9", "x"},
        {"../away", "x"},
        {"/away", "x"},
        {"a/./b", "x"},
        {"8", "80"},
        {"m\u00fcller.png", "m\u00fcller"},
        {"n\u00fcller", "n"},
        {"crate", "crate"},
    };
    for (auto [wanted, name] : cases) {
        AssetRename(find("7"), wanted);
        EXPECT_STREQ(find("7")->name, name) << wanted;
        EXPECT_TRUE(UtilsIsFile(AssetFileName(*find("7")).c_str())) << wanted;
        EXPECT_TRUE(UtilsIsFile(AssetPartFileName(*find("7"), "texmap").c_str())) << wanted;
    }
    std::string renamed = read("crate@7.tex");
    EXPECT_THAT(renamed, HasSubstr("Crate.New(\"crate\")"));
    EXPECT_THAT(renamed, HasSubstr("Crate.SetLabel(crt,\"box\") Crate.SetLabel(crt,[[a -- box]])\n"));
    EXPECT_FALSE(UtilsIsFile("box@7.tex"));
    EXPECT_STREQ(CrateGet("crate")->asset->name, "crate");
}

TEST_F(AssetTest, RenamingLeavesCommentsComments) {
    for (std::string name : {"-box", "-", "=", "["}) {
        write(name + "@7.tex", "--box-\n--[==[ box ]==]\nCrate.New('" + name + "')");
        open({});
        AssetRename(find("7"), "crate");
        EXPECT_NE(CrateGet("crate"), nullptr) << read("crate@7.tex");
        EXPECT_TRUE(LibRemoveAsset("crate", kCrate));
        LibClose();
    }
}

TEST_F(AssetTest, AnAssetThatCantMoveKeepsItsName) {
    open({{"box@7.tex", "Crate.New('box')"}, {"7.texmap", "x=1"}, {"wall", "a file"}});
    AssetRename(find("7"), "wall/box");
    EXPECT_STREQ(find("7")->name, "box");
    EXPECT_TRUE(UtilsIsFile("box@7.tex") && UtilsIsFile("7.texmap"));
}

// In a chunk one constant stands for all texts that are equal, those of the code among them.
TEST_F(AssetTest, RenamesPrecompiledAssets) {
    open({{"Crate@7.tex", "local crt=Crate.New('Crate') Crate.SetLabel(crt,'Crate')"}});
    run("Lib.precompile=true Crate.Get('Crate') Lib:Save() Lib:Clean()");
    ASSERT_TRUE(read("Crate@7.tex").starts_with(LUA_SIGNATURE));
    for (const char *name : {"a/longer/name", "New"}) {
        AssetRename(find("7"), name);
        ASSERT_NE(CrateGet(name), nullptr);
        EXPECT_EQ(CrateGet(name)->label, "Crate");
        LibClean();
    }
}

TEST_F(AssetTest, RefusesNamesThatNoFileCanHave) {
    write("outside/x", "");
    write("game/.conf", "x=1");
    ASSERT_EQ(LibOpen("game", 0), kLibOpened);
    std::filesystem::create_directory_symlink("../outside", "link");
    for (std::string name : {"a//b", "./x", ".x/y", "a/.x/y", "../x", "a/../../x", "/x", "a/", "link/x"}) {
        EXPECT_EQ(LibAddAsset((name + "@5").c_str(), kCrate), nullptr) << name;
        EXPECT_THAT(log(), HasSubstr('"' + name + "\" can't be an asset's name: "));
    }
    run("Lib:AddAsset('in/x@5',Asset.AssetType.kTexture) Crate.Fill(Crate.New('in/x'),'planks')");
    std::filesystem::create_directory_symlink("../outside", "in");
    EXPECT_EQ(run("result=Lib:Save()"), "false");
    EXPECT_TRUE(std::filesystem::is_empty("../outside/x") && !UtilsIsFile("../outside/x@5.tex"));
}

TEST_F(AssetTest, RemovesFilesAndEntry) {
    open({{"in/a@7.tex", "Crate.New('in/a')"}, {"in/7.texmap", "x=1"}, {"b@8.tex", "Crate.New('b')"}});
    const char *remove = "result=Lib:RemoveAsset('in/a',Asset.AssetType.kTexture)";
    run("entry=Lib:GetAsset(7,Asset.AssetType.kTexture) Crate.Hold(Crate.Get('b'),Crate.Get(7))");
    EXPECT_EQ(run(remove), "false"); // b holds it
    run("Crate.Hold(Crate.Get('b'),nil)");
    EXPECT_EQ(run(remove), "true");
    EXPECT_TRUE(std::filesystem::is_empty("in"));
    EXPECT_EQ(run("result=userdata_type(entry)"), "nil");
    EXPECT_EQ(run(remove), "false");
    EXPECT_EQ(crates.size(), 1u);
}
