#include "objs/app/tuvo_log.h"
#include "objs/app/tuvo_run.h"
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

struct OtherContext {
    const char *version;
    int api;
    const char *report;
    uint32_t profile;
};

struct GfxContextTest : testing::TestWithParam<OtherContext> {};

// Each in a process of its own, since the driver reads the version that it pretends once.
TEST_P(GfxContextTest, IsClassifiedAndUsable) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    OtherContext context = GetParam();
    auto use = [&] {
        setenv("MESA_GL_VERSION_OVERRIDE", context.version, 1);
        OpenWindow(context.api, context.version[0] - '0', context.version[2] - '0');
        GfxInit();
        bool is_right = gfx->profile == context.profile && GfxClearColor({0, 1, 0, 1});
        app_run.state = kPlay;
        GfxClear(7);
        GfxFrameBegin();
        GfxEnable("kScissorTest");
        GfxFrameEnd();
        is_right = is_right && ReadPicture()[1] == 255 && glGetError() == GL_NO_ERROR;
        GfxExit();
        exit(is_right ? 0 : 1);
    };
    EXPECT_EXIT(use(), testing::ExitedWithCode(0), context.report);
}

INSTANTIATE_TEST_SUITE_P(
    Versions, GfxContextTest,
    testing::Values(OtherContext{"2.1", GLFW_OPENGL_API, "ES 2.0 .Host: 2.1", GfxCode("GL21")},
                    OtherContext{"3.3", GLFW_OPENGL_API, "ES 3.0 .Host: 3.3", GfxCode("GL33")},
                    OtherContext{"4.1", GLFW_OPENGL_API, "ES 3.1 .Host: 4.1", GfxCode("GL41")},
                    OtherContext{"3.2", GLFW_OPENGL_ES_API, "VERSION: OpenGL ES 3.2\n", GfxCode("ES32")}));
