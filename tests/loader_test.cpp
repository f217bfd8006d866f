// Files that run in slices, between which the rest of the engine goes on.
#include "objs/lib/tuvo_loader.h"
#include "objs/lvm/tuvo_thread.h"
#include "tests/lib_fixture.h"

using testing::HasSubstr;

struct LoaderTest : LibTest {
    LoaderTest() {
        lua_register(lvm->state, "pause", [](lua_State *) { // the slice ends soon after
            if (LvmThread *thread = lvm->running_thread) thread->watchdog_time = utils_milliseconds() - 1000;
            return 0;
        });
        write("a@1.tex", "first=Crate.New('a') pause() for i=1,500 do end Crate.SetLabel(first,'oak') "
                         "Crate.Hold(first,Crate.Get('b')) pause() for i=1,500 do end done=true");
        write("b@2.tex", "own=Crate.Get('a') Crate.New('b')");
        write("3d/c@3.tex", "pause() for i=1,500 do end Crate.New('3d/c')");
        write("broken@4.tex", "Crate.New('broken') pause() for i=1,500 do end missing()");
        write(".7/42.obj", "pause() for i=1,500 do end rawset(_G,'object','here')");
        open_project();
    }
    static Asset *find(const char *name) { return LibFindAsset(name, kCrate); }
    static AsyncRequest load(const char *name) { return {.asset = find(name)}; }
    static void finish(const AsyncRequest &request) {
        while (LibASync(request)) {}
    }
};

TEST_F(LoaderTest, LoadsWhileFramesGoOn) {
    AsyncRequest request = load("a");
    EXPECT_TRUE(LibASync(request));
    Asset *asset = find("a");
    ASSERT_NE(asset->object, nullptr);
    EXPECT_EQ(asset->flags & kAssetLoading, kAssetLoading);
    EXPECT_EQ(lib->flags & kLibBusy, 0u);
    LibClean(); // leaves what is being built
    EXPECT_EQ(run("result=Crate.New('other')~=nil"), "true");
    finish(request);
    EXPECT_EQ(asset->flags, kAssetTouched);
    EXPECT_EQ(CrateGet("a")->label, "oak");
    EXPECT_NE(CrateGet("a")->held, nullptr);
    EXPECT_FALSE(LibASync(request)); // it is loaded
}

TEST_F(LoaderTest, WhoNeedsTheAssetNowGetsAllOfIt) {
    AsyncRequest request = load("a");
    LibASync(request);
    EXPECT_EQ(CrateGet("a")->label, "oak");
    EXPECT_FALSE(LibASync(request));
    EXPECT_EQ(crates.size(), 2u);
}

// Names that begin with a number read as uids; only the file that runs knows better.
TEST_F(LoaderTest, ASliceKnowsItsEntry) {
    AsyncRequest request = load("3");
    LibASync(request);
    CrateGet("b");
    finish(request);
    EXPECT_NE(find("3")->object, nullptr);
}

TEST_F(LoaderTest, EndsWhatFailsOrIsCleared) {
    finish(load("broken"));
    EXPECT_THAT(log(), HasSubstr("\"broken@4.tex\"]:1 attempt to call global 'missing'"));
    EXPECT_TRUE(find("broken")->partial);
    EXPECT_EQ(find("broken")->flags & kAssetLoading, 0);
    std::filesystem::remove("b@2.tex");
    EXPECT_FALSE(LibASync(load("b")));
    EXPECT_FALSE(LibASync({})); // the entry is gone

    LibASync(load("a"));
    LibASyncCancel();
    EXPECT_EQ(find("a")->object, nullptr);
    EXPECT_EQ(find("a")->flags & kAssetLoading, 0);
    LibASync(load("a"));
    finish(load("3")); // in its place
    EXPECT_EQ(find("a")->object, nullptr);
    LibASync(load("a"));
    LibClose();
    EXPECT_TRUE(crates.empty());
}

TEST_F(LoaderTest, RunsTheFilesOfObjects) {
    AsyncRequest request = {.tag = AsyncRequest::kObject, .group_uid = 7, .uid = 42};
    finish(request);
    EXPECT_EQ(run("result=object"), "here");
}
