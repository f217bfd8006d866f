/*
 * Checks what the graphics layer finds out about its context when it starts: the version, the
 * limits and the profile that follows from the version. The first test starts the layer again in a
 * living window and reads the log. The others run in child processes, because a missing context
 * ends the process and an older one has to be chosen before the driver starts.
 */
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_run.h"
#include "tests/gfx.h"

TEST_F(GfxTest, ReportsTheContextAndItsLimits) {
    StreamClear(&log_stream);
    GfxInit(); // lets go of the first state
    EXPECT_GE(StreamFind(log_stream, 0, "GL_VERSION: OpenGL ES 3.2 (Host: 4.5", false), 0);
    EXPECT_GE(StreamFind(log_stream, 0, "GL_MAX_TEXTURE_IMAGE_UNITS: 32 (Clamped: 16)\n", false), 0);
    EXPECT_GE(StreamFind(log_stream, 0, "GL_MAX_TEXTURE_SIZE: 16384 \n", false), 0);
    EXPECT_EQ(gfx->profile, GfxCode("GL43"));
    EXPECT_EQ(gfx->config.max_texture_image_units, 16);
    EXPECT_EQ(gfx->config.backbuffer, (quad{0, 0, 64, 64}));
    EXPECT_TRUE(gfx->compute);
}

TEST(GfxDeathTest, TellsWhenThereIsNoOpenGl) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(GfxInit(), testing::ExitedWithCode(1), "OpenGL can't be used: .*driver");
}

TEST(GfxDeathTest, OlderContextsAreClassifiedAndUsable) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    struct {
        const char *version;
        int api;
        uint32_t profile;
        const char *report;
    } cases[] = {
        {"2.1", GLFW_OPENGL_API, GfxCode("GL21"), "ES 2.0 .Host: 2.1"},
        {"3.3", GLFW_OPENGL_API, GfxCode("GL33"), "ES 3.0 .Host: 3.3"},
        {"4.1", GLFW_OPENGL_API, GfxCode("GL41"), "ES 3.1 .Host: 4.1"},
        {"3.2", GLFW_OPENGL_ES_API, GfxCode("ES32"), "VERSION: OpenGL ES 3.2\n"},
    };
    for (auto [version, api, profile, report] : cases) {
        // Runs in the child. Its exit code tells whether the profile, the green picture and GL's
        // error state were right, while the report is matched with what it wrote to stderr.
        auto use = [&] {
            StartOldGfx(version, api);
            bool is_right = gfx->profile == profile;
            app_run.state = kPlay;
            GfxFrameBegin();
            GfxClearColor({0, 1, 0, 1});
            GfxClear(1);
            GfxFrameEnd();
            is_right = is_right && ReadPicture()[1] == 255 && glGetError() == GL_NO_ERROR;
            GfxExit();
            exit(is_right ? 0 : 1);
        };
        EXPECT_EXIT(use(), testing::ExitedWithCode(0), report);
    }
}
