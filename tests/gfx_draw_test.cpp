/*
 * Draws the same two triangles in several ways and compares the pictures byte by byte with a plain
 * one from client memory. A wrong piece of remembered GL state shows up as a difference, be it
 * left by another way of drawing or by a frame of random calls. Two further tests look at the
 * width in which indices are stored and at the triangles that the profiler counts.
 */
#include "objs/base/tuvo_run.h"
#include "tests/chaos.h"

struct Corner {
    float x, y, red, green, blue;
};

// Two triangles that leave the window's edges free. The first corner is there to be left out.
static constexpr Corner kCorners[] = {{9, 9, 9, 9, 9},
                                      {-0.5f, -0.5f, 1, 0, 0},
                                      {0.5f, -0.5f, 0, 1, 0},
                                      {-0.5f, 0.5f, 0, 0, 1},
                                      {0.5f, 0.5f, 1, 1, 1}};
static constexpr uint32_t kElements[] = {1, 2, 3, 3, 2, 4};
// Location, number of floats and offset in bytes: the colour comes after two floats of 4 bytes.
static constexpr VertexAttribute kLayout[] = {{0, 2, 0}, {1, 3, 8}};

// The window and its context come from the base, which is built before the members, so program can
// be linked as one.
struct GfxDrawTest : GfxTest {
    GfxDrawTest() {
        app_run.state = kPlay;
        GfxUseProgram(program);
    }
    ~GfxDrawTest() override { app_run.state = kStop; }

    // With buffer 0 bound, the pointers are read as addresses in client memory. The 3 has bits 0
    // and 1 set, for the two locations.
    void point_at(const Corner *corners) {
        GfxBindVertexArray(0);
        GfxBindBuffer(GL_ARRAY_BUFFER, 0);
        GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
        GfxEnableOnlyVertexAttribArray(3);
        GfxVertexAttribPointer(0, 2, sizeof(Corner), corners);
        GfxVertexAttribPointer(1, 3, sizeof(Corner), &corners->red);
    }
    std::vector<uint8_t> picture(const std::function<void()> &draw) {
        GfxClear(7);
        draw();
        return ReadPicture();
    }
    std::vector<uint8_t> plain_picture() {
        return picture([&] {
            point_at(kCorners + 1);
            GfxDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
        });
    }
    uint32_t program = MakeProgram();
};

TEST_F(GfxDrawTest, DrawsAlikeFromClientMemoryAndFromBuffers) {
    std::vector<uint8_t> first = plain_picture();
    EXPECT_GT(first[(20 * 64 + 20) * 4], 150); // near the red corner
    EXPECT_EQ(first[0], 0);

    EXPECT_EQ(first, picture([&] {
                  point_at(kCorners);
                  GfxDrawArrays(GL_TRIANGLE_STRIP, 1, 4);
              }));
    EXPECT_EQ(first, picture([&] {
                  point_at(kCorners);
                  GfxDrawElements(GL_TRIANGLES, 6, 4, kElements);
              }));

    // Elements in a buffer, corners in client memory.
    IndexList list = {const_cast<uint32_t *>(kElements), 6, sizeof kElements, 2};
    uint32_t elements = GfxGenBuffer();
    EXPECT_EQ(first, picture([&] {
                  point_at(kCorners);
                  GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, elements);
                  GfxUploadIndices(&list, false);
                  EXPECT_EQ(list.index_size, 2u);
                  GfxDrawElements(GL_TRIANGLES, 6, list.index_size, nullptr);
              }));

    // A mesh: everything hangs on its vertex array.
    uint32_t vertex_array = GfxGenVertexArray(), corners = GfxGenBuffer();
    GfxBindVertexArray(vertex_array);
    GfxBindBuffer(GL_ARRAY_BUFFER, corners);
    GfxBufferData(GL_ARRAY_BUFFER, sizeof kCorners, kCorners, GL_STATIC_DRAW);
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, elements);
    GfxApplyVertexLayout(sizeof(Corner), kLayout);
    auto draw_mesh = [&] {
        GfxBindVertexArray(vertex_array);
        // The vertex array keeps the buffer that its attributes were set up with, so unbinding it
        // here doesn't change the picture.
        GfxBindBuffer(GL_ARRAY_BUFFER, 0);
        GfxDrawElements(GL_TRIANGLES, 6, 2, nullptr);
    };
    EXPECT_EQ(first, picture(draw_mesh));
    // Drawing in turns shows that client pointers don't get into the mesh's vertex array, and that
    // the mesh's buffers don't stay on for the client.
    EXPECT_EQ(first, plain_picture());
    EXPECT_EQ(first, picture(draw_mesh));
}

TEST_F(GfxDrawTest, AFrameDrawsTheSameWhateverTheOneBeforeDid) {
    std::vector<uint8_t> first = plain_picture();
    Chaos chaos;
    for (int frame = 0; frame < 50; ++frame) {
        GfxFrameBegin();
        EXPECT_EQ(first, plain_picture()) << frame;
        for (int i = 0; i < 200; ++i) chaos.act();
        GfxFrameEnd();
    }
}

TEST_F(GfxDrawTest, IndicesAreNarrowedOnlyWhenAllFit) {
    std::vector<uint32_t> many(70000, 1), few = {0, 1, 65535}, large = {0, 1, 65536};
    std::vector<uint16_t> small = {0, 1, 2};
    // A list has its data, count, size in bytes and the width asked for. 65535 still fits two
    // bytes, so 3 indices take 6; 65536 doesn't, and they keep 12. Asking for 0 or 4 narrows
    // nothing, two-byte indices aren't widened, and the list of 70000 stays wide though its values
    // are all 1.
    struct {
        IndexList list;
        uint32_t index_size;
        int32_t uploaded;
    } cases[] = {
        {{few.data(), 3, 12, 2}, 2, 6},  {{few.data(), 3, 12, 0}, 4, 12},
        {{few.data(), 3, 12, 4}, 4, 12}, {{large.data(), 3, 12, 2}, 4, 12},
        {{small.data(), 3, 6, 4}, 2, 6}, {{many.data(), 70000, 280000, 2}, 4, 280000},
    };
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, GfxGenBuffer());
    for (auto &[list, index_size, uploaded] : cases) {
        GfxUploadIndices(&list, false);
        EXPECT_EQ(list.index_size, index_size);
        int32_t size = 0;
        glGetBufferParameteriv(GL_ELEMENT_ARRAY_BUFFER, GL_BUFFER_SIZE, &size);
        EXPECT_EQ(size, uploaded);
    }
}

TEST_F(GfxDrawTest, TheProfilerCountsTriangles) {
    ProfilerStart(2);
    ProfilerFrameBegin();
    // Seven vertices make 2 whole triangles, a strip of 4 makes 4 - 2, and a fan of 1 must give 0
    // rather than wrap below zero.
    struct {
        GLenum mode;
        uint32_t vertices, triangles;
    } cases[] = {{GL_TRIANGLES, 7, 2}, {GL_LINES, 4, 0}, {GL_TRIANGLE_STRIP, 4, 2}, {GL_TRIANGLE_FAN, 1, 0}};
    std::vector<Corner> corners(7);
    point_at(corners.data());
    for (auto [mode, vertices, triangles] : cases) {
        ProfilerClear();
        GfxDrawArrays(mode, 0, vertices);
        EXPECT_EQ(pro->counts[kCountDraw].amount, triangles) << vertices;
    }
    ProfilerStop();
}
