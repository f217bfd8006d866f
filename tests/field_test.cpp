// Walks through the project of tests/field/ in the real host three times: plainly, with a grid that streams
// its cubes, and with occluders. Nobody may see a difference.
#include "tests/folder.h"
#include "tests/host.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

struct CubeFieldTest : testing::Test, TestFolder {};

TEST_F(CubeFieldTest, LooksTheSameHoweverItIsDrawn) {
    std::filesystem::copy(kSourceFolder / "tests/field", ".", std::filesystem::copy_options::recursive);
    // The server keeps the display's picture in a file, which the project copies.
    std::string printed =
        RunCommands(kWorkLimit + "xvfb-run -a -s \"-screen 0 640x360x24 -noreset -fbdir $PWD\" " + kHost +
                    "\nwhile [ -e Xvfb_screen0 ]; do sleep 0.1; done"); // until the server has ended, too
    for (char stop = '1'; stop <= '5'; ++stop) {
        std::string plainly = read(std::string("1-") + stop);
        EXPECT_FALSE(plainly.empty()) << printed;
        for (std::string way : {"2-", "3-"}) EXPECT_TRUE(read(way + stop) == plainly) << way << stop;
    }
    EXPECT_THAT(printed, testing::HasSubstr("plainly, stop 1: 404 objects"));
    EXPECT_THAT(printed, testing::HasSubstr("with a grid, stop 1: 234 objects"));
    EXPECT_THAT(printed, testing::Not(testing::HasSubstr("with occluders, stop 1: 407 objects, 0 hidden")));
    EXPECT_FALSE(std::filesystem::exists("Untitled.tvb/.42")) << "all have come back from there";
}
