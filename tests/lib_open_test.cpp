#include "tests/lib_fixture.h"

using testing::HasSubstr;

TEST_F(LibTest, OpensTheAssetsOfAFolder) {
    write("game/.conf", "opened=true Lib.precompile=true");
    write("game/props/crate@77.msh", "");
    EXPECT_EQ(LibOpen("game", 0), kLibOpened);
}
