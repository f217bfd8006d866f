#include "tests/lib_fixture.h"

#include <stb_image.h>

// Width, height, channels and what follows, each a byte.
static std::string read_bytes(const char *path) {
    int width = 0, height = 0, channels = 0;
    uint8_t *pixels = stbi_load(path, &width, &height, &channels, 0);
    std::string result = {char(width), char(height), char(channels)};
    if (pixels) result.append(pixels, pixels + width * height * channels);
    stbi_image_free(pixels);
    return result;
}

static std::string save(const char *method) {
    return LibTest::run(std::string("result=t:") + method + "('image')");
}

struct ImageFileTest : LibTest {
    ImageFileTest() {
        run("function map(width,height,byte,options,pixels) t=Texture.New(nil,1).texmap t.width=width "
            "t.height=height t.byte=byte t.options=options Texmap.SetData(t,pixels,#pixels) end");
    }
};

TEST_F(ImageFileTest, OtherProgramsReadThem) {
    for (int byte : {1, 2, 3, 4}) {
        std::string pixels = std::string("abcdefghijklmnopqrstuvwx").substr(0, size_t(byte) * 6);
        run("map(3,2," + std::to_string(byte) + ",0,'" + pixels + "')");
        std::string expected = {3, 2, char(byte)};
        expected += pixels;
        for (const char *method : {"SavePNG", "SaveTGA", "SaveBMP"}) {
            EXPECT_EQ(save(method), "true");
            if (byte < 3 && method == std::string("SaveBMP")) continue; // has no grey
            EXPECT_EQ(read_bytes("image"), expected) << method << byte;
        }
    }
}

TEST_F(ImageFileTest, HighRangeFilesHoldBytesAsFractions) {
    int width, height, channels;
    run("map(1,1,3,0,'\\255\\128\\0')");
    EXPECT_EQ(save("SaveHDR"), "true");
    float *pixels = stbi_loadf("image", &width, &height, &channels, 0);
    ASSERT_NE(pixels, nullptr);
    EXPECT_NEAR(pixels[0], 1, .01);
    EXPECT_NEAR(pixels[1], .502, .01);
    stbi_image_free(pixels);

    run("map(1,1,3,8,'') t:Generate(true) t:SetFloat(1,40)");
    EXPECT_EQ(save("SaveHDR"), "true");
    pixels = stbi_loadf("image", &width, &height, &channels, 0);
    ASSERT_NE(pixels, nullptr);
    EXPECT_NEAR(pixels[1], 40, .5);
    stbi_image_free(pixels);
}

TEST_F(ImageFileTest, AnOlderFileOutlivesARefusal) {
    const std::pair<const char *, const char *> cases[] = {
        {"map(2,2,4,0,'too short')", "SavePNG SaveTGA SaveBMP SaveHDR SaveKTX"},
        {"map(0,2,4,0,'x')", "SavePNG SaveTGA SaveBMP SaveHDR SaveKTX"},
        {"map(1,1,4,8,'') t:Generate(true)", "SavePNG SaveTGA SaveBMP SaveKTX"},
        {"map(1,1,4,2,'abcd') t:To16Bits()", "SavePNG SaveTGA SaveBMP SaveHDR SaveKTX"},
        {"map(1,1,1,0,'abcd') t.depth=2", "SavePNG SaveTGA SaveBMP SaveHDR SaveKTX"},
        {"map(1,1,7,0,'')", "SavePNG SaveTGA SaveBMP SaveHDR SaveKTX"},
    };
    write("image", "older");
    for (auto [code, methods] : cases) {
        run(code);
        std::istringstream each(methods);
        for (std::string method; each >> method;) {
            std::string path = method == "SaveKTX" ? "(nil,'image')" : "('image')";
            EXPECT_EQ(run("result=t:" + method + path), "false") << code << method;
        }
    }
    EXPECT_EQ(read("image"), "older");
    EXPECT_EQ(run("map(1,1,4,0,'abcd') result=t:SavePNG(nil)"), "false");
    EXPECT_EQ(run("result=t:SavePNG('no/such/folder')"), "false");
}

TEST_F(ImageFileTest, StoredFilesAreWrittenAsTheyAre) {
    EXPECT_EQ(run("map(0,0,7,0,'any\\0bytes') result=t:SaveKTX(nil,'image')"), "true");
    EXPECT_EQ(read("image"), std::string("any\0bytes", 9));
}
