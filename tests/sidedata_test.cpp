#include "objs/lib/tuvo_sidedata.h"
#include "tests/lib_fixture.h"

static SideData block; // of the crate "box", whose side file calls fill()

struct SideDataTest : LibTest {
    SideDataTest() {
        lua_register(lvm->state, "fill", [](lua_State *L) {
            SideDataSet(&block, lua_tostring(L, 1));
            return 0;
        });
        write("box@7.tex", "Crate.New('box')");
        open_project();
        asset = CrateGet("box")->asset;
    }
    ~SideDataTest() override { block = SideData(); }

    bool save() {
        LuaText text = SideDataText();
        LuaTextPrint(&text, "fill(%q)", content());
        return SideDataSave(text, asset, "texmap");
    }
    static std::string_view content() {
        return block.data ? std::string_view(reinterpret_cast<char *>(block.data), block.size) : "absent";
    }

    Asset *asset;
};

TEST_F(SideDataTest, LeavesMemoryOnlyWhenItCanComeBack) {
    write("7.texmap", "fill('stored')");
    EXPECT_TRUE(SideDataNeed(&block, asset, "texmap"));
    SideDataRelease(&block);
    EXPECT_EQ(content(), "absent");
    EXPECT_EQ(block.size, 6u);

    SideDataSet(&block, "edited");
    SideDataRelease(&block);
    SideDataLoad(asset, "texmap");
    EXPECT_EQ(content(), "edited");
    EXPECT_TRUE(SideDataReload(&block, asset, "texmap"));
    EXPECT_EQ(content(), "stored");

    std::filesystem::remove("7.texmap");
    SideDataSet(&block, "edited");
    EXPECT_FALSE(SideDataReload(&block, asset, "texmap"));
    EXPECT_EQ(content(), "edited");
}

TEST_F(SideDataTest, OnlyTheRecordsOwnFileEndsAChange) {
    SideDataSet(&block, "edited");
    std::filesystem::create_directory("7.texmap");
    EXPECT_FALSE(save());
    std::filesystem::remove("7.texmap");
    EXPECT_TRUE(save());

    Asset *source = asset;
    asset = LibAddAsset("copy@8", kCrate);
    EXPECT_FALSE(save());
    block = SideData();
    for (Asset *stored : {source, asset}) {
        SideDataFree(&block);
        EXPECT_TRUE(SideDataNeed(&block, stored, "texmap"));
        EXPECT_EQ(content(), "edited");
    }
}

TEST_F(SideDataTest, ResizingKeepsWhatFits) {
    SideDataSet(&block, "abcdef");
    EXPECT_TRUE(SideDataResize(&block, 3));
    EXPECT_TRUE(SideDataResize(&block, 5));
    EXPECT_EQ(content(), std::string_view("abc\0\0", 5));
    EXPECT_FALSE(SideDataResize(&block, 1ull << 32));
    EXPECT_EQ(block.size, 5u);
}
