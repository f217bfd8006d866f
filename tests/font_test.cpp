/*
 * Checks how a font measures text, places its letters and comes back from a saved library. The
 * fixture makes a texture whose font has three glyphs, and keeps the font in the Lua global
 * "font", which both the scripts and the C++ side use. measure() gives the size of a text followed
 * by the pen's place after it, so one string checks both. Tests change the font as they go, so the
 * order of their steps matters.
 */
#include "objs/texture/tuvo_font.h"
#include "tests/texture.h"

struct FontTest : TextureTest {
    // The letters '!' to '#', 6.5 and 11 pixels wide, in lines of 20 pixels.
    FontTest() {
        run("sheet=new('sheet',2,4,1,1,16,'abcd') font=sheet.data.font font.size=20 font.ascii_start=33 "
            "font.ascii_count=3 font.tab_spaces=4 font.ascender=5");
        // The middle glyph spans 1 to 7 across and -2 to 9 down, then come its places in the
        // texture and its width of 6.5, which counts as 7.
        const Glyph glyphs[] = {{.advance = 3}, {1, -2, 7, 9, .25f, .5f, 0, 1, 6.5f}, {.advance = 11}};
        FontSetData(font(), {reinterpret_cast<const char *>(glyphs), sizeof glyphs}, sizeof glyphs);
    }
    static Font *font() { return global<Font>("font"); }
    static std::string measure(const std::string &text) {
        return run("local s=font:GetStringSize(" + text +
                   ") local p=font.advance "
                   "result=s.x..' '..s.y..' '..p.x..' '..p.y");
    }
};

TEST_F(FontTest, MeasuresLinesAndLeavesThePenAtTheirEnd) {
    // Without a glyph a letter takes half the size, 10, and a tab takes four of those. In the
    // sixth case the first line is 7 + 11 = 18 wide, while the pen ends after '!' at 3, one line
    // down. In the last, \r and \n each begin a line.
    const std::pair<const char *, const char *> cases[] = {
        {"''", "0 20 0 0"},           {"' '", "10 20 10 0"},
        {"'\\t'", "40 20 40 0"},      {"'\\200'", "10 20 10 0"}, // no letter of this font
        {"'$z'", "20 20 20 0"},                                  // nor are those behind the last
        {"'\"#\\n!'", "18 40 3 -20"}, {"'!\\r\\n#'", "11 60 11 -40"},
    };
    for (auto [text, size] : cases) EXPECT_EQ(measure(text), size) << text;
    // The parts are 7, 0 for the line break, 11 for only the first of two letters, and the pen at
    // 11 and -20.
    EXPECT_EQ(run("font:ClearOffsets() result=font:GetAsciiQuad('\"')..font:GetAsciiQuad('\\n').."
                  "font:GetAsciiQuad('##')..font.advance.x..font.advance.y"),
              "701111-20");
    EXPECT_EQ(run("font.size=13 result=font:GetStringSize(' ').x"), "7");
    run("font.size=20 font.ascii_start=199");
    EXPECT_EQ(measure("'\\200\\201'"), "18 20 18 0") << "letters of an alphabet beyond ASCII";
}

TEST_F(FontTest, PlacesGlyphsOnWholePixels) {
    GlyphQuad quad;
    FontClearOffsets(font());
    EXPECT_FALSE(FontPlaceGlyph(font(), ' ', {}, quad));
    EXPECT_FALSE(FontPlaceGlyph(font(), '!', {}, quad)); // the first one never shows
    ASSERT_TRUE(FontPlaceGlyph(font(), '"', {.5f, 100}, quad));
    // The pen stands at 10 + 3 = 13, so the left side is .5 + 13 + 1, cut to 14. Down, 100 - 20 +
    // 5 = 85 is the base, which gives 85 - 2 = 83 and 85 + 9 = 94.
    const float expected[6][4] = {{20, 94, .5f, 1},  {20, 83, .5f, 0},  {14, 83, .25f, 0},
                                  {14, 83, .25f, 0}, {14, 94, .25f, 1}, {20, 94, .5f, 1}};
    EXPECT_EQ(memcmp(quad, expected, sizeof quad), 0);
}

TEST_F(FontTest, IsSavedWithItsTexture) {
    run("Lib:GetTexture('sheet')");
    EXPECT_EQ(run("result=Lib:Save()"), "true");
    reopen();
    run("font=Lib:GetTexture('sheet').data.font");
    EXPECT_EQ(measure("'\"\\t'"), "47 20 47 0");
    EXPECT_EQ(run("result=font.ascender..font.texture.asset.name..tostring(font.texture.data.video)"),
              "5sheetnil");
    EXPECT_EQ(run("font.ascii_count=0 result=font:GetStringSize('\"').x"), "10");
}

TEST_F(FontTest, TakesNoMoreGlyphsThanTheTextHolds) {
    // A glyph takes 36 bytes, so 80 bytes hold two and the rest is dropped, whatever size is
    // claimed.
    run("Font.SetData(font,('x'):rep(80),4000000000)");
    EXPECT_EQ(font()->glyphs.size(), 2u);
    run("Font.SetData(font,nil,36)");
    EXPECT_EQ(measure("'\"'"), "10 20 10 0");
    run("Font.SetData(nil,'',0)");
    EXPECT_THAT(log(), testing::HasSubstr("There is no Font to fill"));
}
