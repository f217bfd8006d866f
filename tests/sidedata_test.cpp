/*
 * Checks when a block of side data may leave memory, when it is read back and when a change counts
 * as saved. The fixture gives crates a writer that prints the record and puts the block into a
 * side file such as 7.texmap as a call of fill(); running that file sets the block again. The
 * block is static because fill(), as a plain C function for Lua, can't capture the fixture.
 */
#include "objs/lib/tuvo_sidedata.h"
#include "tests/lib_fixture.h"

static SideData block; // of the crate "box", whose side file calls fill()

struct SideDataTest : LibTest {
    SideDataTest() {
        lua_register(lvm->state, "fill", [](lua_State *L) {
            SideDataSet(&block, lua_tostring(L, 1));
            return 0;
        });
        asset_kinds[AssetKindIndex(kCrate)].write = [](void *record, LuaText *text) {
            const Asset *owner = static_cast<Crate *>(record)->asset;
            LuaTextPrint(text, "Crate.New(%q)\n", owner->name);
            LuaText data = SideDataText();
            LuaTextPrint(&data, "fill(%q)", content());
            SideDataSave(data, owner, "texmap", [] { block.changed = false; });
        };
        write("box@7.tex", "Crate.New('box')");
        open_project();
        asset = CrateGet("box")->asset;
    }
    // The block outlives the fixture, so the next test would otherwise start with this one's data.
    ~SideDataTest() override { block = SideData(); }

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
    // A directory in the side file's place makes writing it fail, and the change must then stay
    // marked.
    std::filesystem::create_directory("7.texmap");
    EXPECT_FALSE(AssetSave(asset));
    EXPECT_TRUE(block.changed);
    std::filesystem::remove("7.texmap");
    EXPECT_TRUE(AssetSave(asset));
    EXPECT_FALSE(block.changed);

    SideDataSet(&block, "again");
    std::string copy = std::to_string(AssetDuplicate(asset));
    EXPECT_TRUE(block.changed);
    for (auto [stored, expected] :
         {std::pair(asset, "edited"), std::pair(LibFindAsset(copy.c_str(), kCrate), "again")}) {
        // Emptied each time, so the content can only come from the side file of the asset asked
        // for.
        SideDataFree(&block);
        EXPECT_TRUE(SideDataNeed(&block, stored, "texmap"));
        EXPECT_EQ(content(), expected);
    }
}

TEST_F(SideDataTest, ResizingKeepsWhatFits) {
    SideDataSet(&block, "abcdef");
    EXPECT_TRUE(SideDataResize(&block, 3));
    EXPECT_TRUE(SideDataResize(&block, 5));
    EXPECT_EQ(content(), std::string_view("abc\0\0", 5));
    // One more than 32 bits can hold; the refusal leaves the five bytes alone.
    EXPECT_FALSE(SideDataResize(&block, 1ull << 32));
    EXPECT_EQ(block.size, 5u);
}
