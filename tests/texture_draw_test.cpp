#include "objs/texture/tuvo_cubemap.h"
#include "tests/ktx.h"
#include "tests/texture.h"

#include <random>

using testing::HasSubstr;

struct TextureDrawTest : TextureTest {
    // Makes the global "tex" and draws with it.
    static std::string draw(const std::string &code, const std::string &expression) {
        run("tex=" + code + " tex:Update(true)");
        return look(global("tex"), expression);
    }
    // Makes it from a stored file, with filters that use every level.
    static std::string draw(const KtxWriter &ktx, const std::string &expression) {
        std::string file = ktx.file();
        lua_pushlstring(lvm->state, file.data(), file.size());
        lua_setglobal(lvm->state, "ktx");
        return draw("new(nil,1,0,0,7,0,ktx) tex.sampler.filter_min=2", expression);
    }
    static int32_t parameter(GLenum name) {
        int32_t value = -1;
        glGetTexParameteriv(global("tex")->sampler.target, name, &value);
        return value;
    }
};

TEST_F(TextureDrawTest, EveryLayoutShowsItsColors) {
    const struct {
        const char *code, *expression, *color;
    } cases[] = {
        {"new(nil,1,2,1,4,0,'\\1\\2\\3\\4\\5\\6\\7\\8')", "texture(s,vec2(.75,.5))", "05060708"},
        {"new(nil,1,3,2,3,0,'abcdefghiABCDEFGHI')", "texture(s,vec2(.5,.75))", "444546ff"}, // rows of 9 bytes
        {"new(nil,1,1,1,2,0,'\\80\\90')", "texture(s,vec2(.5))", "5050505a"},
        {"new(nil,1,1,1,1,0,'\\80')", "texture(s,vec2(.5))", "505050ff"},
        {"new(nil,1,1,1,1,1,'\\80')", "texture(s,vec2(.5))", "00000050"}, // as alpha
        {"new(nil,1,1,1,4,2,'\\255\\128\\64\\255') tex.texmap:To16Bits()", "texture(s,vec2(.5))", "ff8844ff"},
        {"new(nil,1,1,1,4,6,'\\255\\128\\64\\255') tex.texmap:To16Bits()", "texture(s,vec2(.5))", "ff8442ff"},
        {"new(nil,1,1,1,3,2,'\\255\\128\\64') tex.texmap:To16Bits()", "texture(s,vec2(.5))", "ff8242ff"},
        {"new(nil,1,1,1,4,8) tex.texmap:Generate(true) tex.texmap:SetFloat(1,5)", "texture(s,vec2(.5))/5",
         "00ff0000"},
        {"new(nil,1,1,1,1,10) tex.texmap:Generate(true) tex.texmap:SetFloat(0,5)", "texture(s,vec2(.5))/5",
         "ffffff33"},
        {"new(nil,1,1,1,4,2^30,'\\188\\0\\0\\255')", "texture(s,vec2(.5))", "800000ff"}, // sRGB
        {"new(nil,1,1,1,5,8) tex.texmap:Generate(true) tex.texmap:SetByte(0,0)", "texture(s,vec2(.5))",
         "000000ff"},
        {"new(nil,1,1,1,1,0) tex.texmap.depth=2 Texmap.SetData(tex.texmap,'\\16\\32',2)",
         "texture(s,vec3(.5,.5,.75))", "202020ff"},
        {"new(nil,1,1,1,1,256) tex.texmap.depth=2 Texmap.SetData(tex.texmap,'\\16\\32',2)",
         "texture(s,vec3(.5,.5,1))", "202020ff"},
    };
    for (auto [code, expression, color] : cases) {
        EXPECT_EQ(draw(code, expression), color) << code;
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR)) << code;
    }
}

TEST_F(TextureDrawTest, PixelsThatDontFitTheLayoutArentRead) {
    run("tex=new(nil,1,4000,4000,4,0,'short') tex:Update(true)");
    int32_t width = 0;
    glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &width);
    EXPECT_EQ(width, 4000);
    EXPECT_THAT(log(), HasSubstr("The image of \"a texture\" can't be drawn: it has fewer pixels"));

    EXPECT_EQ(run("tex=new(nil,1,1,1,1,0,'abcd') tex.texmap.height=2 tex:Update(true) "
                  "result=tex.sampler.texture_id"),
              "0");
    EXPECT_THAT(log(), HasSubstr("can't be drawn: its layout was changed"));
    EXPECT_EQ(draw("tex tex.texmap:Generate(false)", "texture(s,vec2(.5,.75))"), "626262ff");
}

TEST_F(TextureDrawTest, TellsWhatOpenGLDoesntTake) {
    run("tex=new('panorama',1,65535,1,1,0,('a'):rep(65535)) tex:Update(true)");
    EXPECT_THAT(log(), HasSubstr("The image of \"panorama\" can't be drawn: OpenGL doesn't take its size"));
    run("tex=new('table',1,1,1,3,0,'abc') tex:SetUsage(0) tex:Update(true)"); // needs one, two or four
                                                                              // channels
    EXPECT_THAT(log(), HasSubstr("The image of \"table\" can't be drawn: OpenGL doesn't take its size"));
}

TEST_F(TextureDrawTest, PixelsLeaveMemoryUnlessTheyAreToStay) {
    const std::pair<const char *, const char *> cases[] = {
        {"new(nil,1,1,1,1,0,'a')", "0"},  {"new(nil,1,1,1,1,16,'a')", "97"}, {"new(nil,3,1,1,1,0,'a')", "97"},
        {"new(nil,4,1,1,1,0,'a')", "0"},  {"new('a',1,1,1,1,0,'a')", "97"}, // to be saved
        {"new('b',1,1,1,1,32,'a')", "0"},
    };
    for (auto [code, byte] : cases) {
        std::string script = std::string("tex=") + code + " tex:Update(true) result=tex.texmap:GetByte(0)";
        EXPECT_EQ(run(script), byte) << code;
    }
}

TEST_F(TextureDrawTest, SamplersClampWhatOpenGLRefuses) {
    run("tex=new(nil,1,4,4,1,16,('a'):rep(16)) s=tex.sampler tex:Update(true)");
    const struct {
        const char *code;
        GLenum parameter;
        int32_t value;
    } cases[] = {
        {"", GL_TEXTURE_WRAP_S, GL_REPEAT},
        {"s.wrap_s=7 s.wrap_t=2", GL_TEXTURE_WRAP_S, GL_REPEAT},
        {"", GL_TEXTURE_WRAP_T, GL_MIRRORED_REPEAT},
        {"s.filter_mag=3 s.filter_min=-1", GL_TEXTURE_MAG_FILTER, GL_LINEAR},
        {"", GL_TEXTURE_MIN_FILTER, GL_NEAREST},
        {"s.filter_min=9 s.anisotropy=64", GL_TEXTURE_MIN_FILTER, GL_NEAREST},
        {"", GL_TEXTURE_MAX_ANISOTROPY_EXT, 16},
        {"s.anisotropy=-3", GL_TEXTURE_MAX_ANISOTROPY_EXT, 1},
        {"", GL_TEXTURE_MAX_LEVEL, 1000},
        {"s.max_level=1", GL_TEXTURE_MAX_LEVEL, 1},
        {"s.base_level=-5", GL_TEXTURE_BASE_LEVEL, 0},
    };
    for (auto [code, name, value] : cases) {
        run(std::string(code) + " s:Update()");
        EXPECT_EQ(parameter(name), value) << code;
    }
    run("s.base_level=256 s:Update()");
    look(global("tex"), "texture(s,vec2(.5))");
    EXPECT_LT(parameter(GL_TEXTURE_BASE_LEVEL), 16);
}

// A script asks for a name that OpenGL gives out only later.
TEST_F(TextureDrawTest, NoTextureIsMadeInThePlaceOfAnother) {
    run("a=new(nil,1,1,1,4,0,'abcd') a:Update(true) "
        "Gfx:BindTexture(0,Graphics.TextureTarget.kTexture2D,a.sampler.texture_id+1) "
        "b=new(nil,1,1,1,4,0,'efgh') b:Update(true)");
    EXPECT_EQ(look(global("a"), "texture(s,vec2(.5))"), "61626364");
    EXPECT_EQ(look(global("b"), "texture(s,vec2(.5))"), "65666768");
}

TEST_F(TextureDrawTest, MipmapsAreMadeOrSupplied) {
    const char *smallest = "textureLod(s,vec2(.5),9)";
    EXPECT_EQ(draw("new(nil,1,2,2,1,0,'\\0\\0\\80\\80') tex.sampler.filter_min=2", smallest), "282828ff");

    run("tex=new('a',1,4,4,1,0,('a'):rep(16)) tex.sampler.filter_min=2 tex.sampler.base_level=-5 "
        "tex:AddMipmap() tex:AddMipmap() "
        "tex:SetMipmap(0,new(nil,1,2,2,1,0,'AAAA')) tex:SetMipmap(1,new(nil,1,1,1,1,0,'1'))");
    EXPECT_EQ(draw("tex", "textureLod(s,vec2(.5),1)"), "414141ff");
    run("tex.sampler:Update()"); // their pixels have left memory
    EXPECT_EQ(look(global("tex"), "textureLod(s,vec2(.5),1)"), "414141ff");
    EXPECT_EQ(look(global("tex"), "textureLod(s,vec2(.5),0)"), "616161ff");
    EXPECT_EQ(parameter(GL_TEXTURE_MAX_LEVEL), 2);

    // Also for textures and cubemaps without a name.
    run("function leaf() local t=new(nil,1,2,2,1,0,'aaaa') t.sampler.filter_min=2 t:AddMipmap() "
        "t:SetMipmap(0,new(nil,1,1,1,1,0,'A')) return t end");
    EXPECT_EQ(draw("leaf()", "textureLod(s,vec2(.5),1)"), "414141ff");
    run("cube=Cubemap.New(nil,0) cube.sampler.filter_min=2 for i=0,5 do cube:SetFace(i,leaf()) end "
        "cube:Update(true)");
    GfxBindTexture(0, GL_TEXTURE_CUBE_MAP, global<Cubemap>("cube")->sampler.texture_id);
    char texel = 0;
    glGetTexImage(GL_TEXTURE_CUBE_MAP_NEGATIVE_Z, 1, GL_RED, GL_UNSIGNED_BYTE, &texel);
    EXPECT_EQ(texel, 'A');
}

TEST_F(TextureDrawTest, StorageAndMultisampleTexturesGetTheirSpace) {
    EXPECT_EQ(run("tex=new(nil,4,8,8,4,0) tex.sampler.filter_min=5 tex:Update(true) "
                  "result=tex.sampler.filter_min"),
              "1");
    EXPECT_EQ(parameter(GL_TEXTURE_IMMUTABLE_FORMAT), GL_TRUE);
    EXPECT_EQ(run("tex=new(nil,0,8,8,4,128) tex:Update(true) result=tex.texmap.samples"), "4");
    int32_t samples = 0;
    glGetTexLevelParameteriv(GL_TEXTURE_2D_MULTISAMPLE, 0, GL_TEXTURE_SAMPLES, &samples);
    EXPECT_EQ(samples, 4);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST_F(TextureDrawTest, BufferTexturesFollowTheirPixels) {
    const char *second = "texelFetch(s,1)";
    EXPECT_EQ(draw("new(nil,1,2,1,4,0,'abcdefgh') tex:SetUsage(0)", second), "65666768");
    EXPECT_EQ(draw("new(nil,1,2,1,4,0,'abcdefgh') tex:SetUsage(1)", second), "65666768");
    run("Texmap.SetData(tex.texmap,'ABCDEFGH',8)");
    TextureUpdateBuffer(global("tex"));
    EXPECT_EQ(look(global("tex"), second), "45464748");
    uint32_t buffer = global("tex")->buffer_id;
    run("tex:Update(false)");
    EXPECT_EQ(global("tex")->buffer_id, buffer);
    EXPECT_EQ(run("result=new(nil,4,1,1,4,0):SetUsage(0)"), "false");
    // Half floats are for images: a buffer holds the pixels as they are.
    EXPECT_EQ(draw("new(nil,1,2,1,2,10) tex.texmap:Generate(true) tex.texmap:SetFloat(3,.5) tex:SetUsage(0)",
                   second),
              "008000ff");
}

// A stored file in a buffer texture is its content without the header.
TEST_F(TextureDrawTest, BuffersHoldStoredFilesFromTheirData) {
    run("tex=new(nil,1,0,0,7,0,('x'):rep(64)..'abcdefgh') tex:SetUsage(1) tex:Update(true)");
    TextureUpdateBuffer(global("tex"));
    char content[9] = "";
    glGetBufferSubData(GL_TEXTURE_BUFFER, 0, 8, content);
    EXPECT_STREQ(content, "abcdefgh");
    EXPECT_EQ(global("tex")->buffer_size, 8u);
}

TEST_F(TextureDrawTest, StoredFilesBringTheirLevels) {
    const KtxWriter rgb = {GL_UNSIGNED_BYTE, GL_RGB, GL_RGB8, 3, 1, {"abcdefghi", "uvw"}};
    EXPECT_EQ(draw(rgb, "textureLod(s,vec2(.5),0)"), "646566ff");
    EXPECT_EQ(draw(rgb, "textureLod(s,vec2(.5),1)"), "757677ff");
    EXPECT_EQ(parameter(GL_TEXTURE_MAX_LEVEL), 1);
    EXPECT_EQ(run("result=tex.texmap.width..tex.texmap.height..tex.sampler.mip_level"), "312");

    // Rows of three bytes, each padded to four.
    const KtxWriter column = {
        GL_UNSIGNED_BYTE, GL_RGB, GL_RGB8, 1, 2, {std::string("abc\0ABC\0", 8)}, 0, 0, "text"};
    EXPECT_EQ(draw(column, "textureLod(s,vec2(.5,.75),0)"), "414243ff");

    std::string without_levels = rgb.file(); // OpenGL makes them
    without_levels[56] = 0;
    lua_pushlstring(lvm->state, without_levels.data(), without_levels.size());
    lua_setglobal(lvm->state, "ktx");
    EXPECT_EQ(draw("new(nil,1,0,0,7,0,ktx) tex.sampler.filter_min=2", "textureLod(s,vec2(.5),0)"),
              "646566ff");
    EXPECT_EQ(parameter(GL_TEXTURE_MAX_LEVEL), 1000);

    const std::string red("\x00\xF8\x00\xF8\0\0\0\0", 8); // a block of 4 x 4 texels
    EXPECT_EQ(draw({0, 0, GL_COMPRESSED_RGB_S3TC_DXT1_EXT, 4, 4, {red}}, "texture(s,vec2(.5))"), "ff0000ff");
    // OpenGL has no way to make mipmaps of the next one.
    const KtxWriter etc2 = {0, 0, GL_COMPRESSED_RGB8_ETC2, 4, 4, {std::string(8, 17)}};
    EXPECT_EQ(draw(etc2, "textureLod(s,vec2(.5),2)"), "232323ff");
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));

    // Some writers count texels where there are blocks, so their smallest levels are too short.
    const KtxWriter odd = {0, 0, GL_COMPRESSED_RGB_S3TC_DXT1_EXT,
                           8, 8, {red + red + red + red, red, "ab", ""}};
    EXPECT_EQ(draw(odd, "textureLod(s,vec2(.5),3)"), "ff0000ff");
    EXPECT_EQ(parameter(GL_TEXTURE_MAX_LEVEL), 1);
    KtxWriter short_rows = rgb;
    short_rows.levels.back() = "u";
    EXPECT_EQ(draw(short_rows, "textureLod(s,vec2(.5),0)"), "646566ff");
}

TEST_F(TextureDrawTest, PixelsTakeThePlaceOfAStoredFile) {
    draw({GL_UNSIGNED_BYTE, GL_RGB, GL_RGB8, 2, 1, {"abcdef", "uvw"}}, "texture(s,vec2(.5))");
    run("local txm=tex.texmap txm.byte=1 txm.width=4 txm.height=4 Texmap.SetData(txm,('\\80'):rep(16),16)");
    EXPECT_EQ(draw("tex", "texture(s,vec2(.5))"), "505050ff");
    EXPECT_EQ(look(global("tex"), "textureLod(s,vec2(.5),2)"), "505050ff");
    EXPECT_EQ(parameter(GL_TEXTURE_MAX_LEVEL), 1000);
}

TEST_F(TextureDrawTest, BrokenStoredFilesAreRefusedWithAReason) {
    KtxWriter ktx = {GL_UNSIGNED_BYTE, GL_RGBA, GL_RGBA8, 400, 400, {"short"}};
    draw(ktx, "texture(s,vec2(.5))");
    EXPECT_THAT(log(), HasSubstr("can't be drawn: its KTX file lacks a part of the image."));
    run("tex=new(nil,1,0,0,7,0,'\\171KTX 20'..('x'):rep(90)) tex:Update(true)");
    EXPECT_THAT(log(), HasSubstr("can't be drawn: its data is no KTX 1.1 file."));
}

// The sanitizers watch what OpenGL reads.
TEST_F(TextureDrawTest, HostileStoredFilesAreReadWithinTheirBounds) {
    const KtxWriter sound = {
        GL_UNSIGNED_BYTE, GL_RGB, GL_RGB8, 5, 3, {std::string(45, 'a'), "abcdef"}, 0, 0, "text"};
    const uint32_t words[] = {0,
                              1,
                              2,
                              3,
                              7,
                              0xFFFF,
                              0x10001,
                              0x7FFFFFFF,
                              0xFFFFFFFF,
                              GL_FLOAT,
                              GL_RGBA,
                              GL_RGBA_INTEGER,
                              GL_UNSIGNED_INT_24_8,
                              GL_COMPRESSED_RGB_S3TC_DXT1_EXT};
    std::mt19937 random(7);
    testing::internal::CaptureStderr(); // the reasons
    for (int i = 0; i < 1000; ++i) {
        std::string file = sound.file();
        for (int changes = int(random() % 3); changes >= 0; --changes) {
            memcpy(&file[12 + random() % 15 * 4], &words[random() % std::size(words)], 4);
        }
        file.resize(random() % 4 ? file.size() : random() % file.size());
        Texture *texture = TextureNew(nullptr, TextureType::kImage);
        texture->texmap.byte = kTexmapStored;
        texture->texmap.depth = uint16_t(1 + i % 2);
        TexmapSetData(&texture->texmap, file);
        TextureUpdate(texture, true);
        TextureFree(texture);
    }
    testing::internal::GetCapturedStderr();
}
