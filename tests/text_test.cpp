#include "objs/mesh/tuvo_text.h"
#include "objs/texture/tuvo_font.h"
#include "tests/scene_fixture.h"

// Letters of the font fill one of the picture's places each, from the upper left corner on.
struct TextTest : SceneDrawTest {
    TextTest() {
        run("sheet=new('sheet',2,1,1,1,16,'a') font=sheet.data.font font.size=16 font.ascii_start=96 "
            "font.ascii_count=27 font.tab_spaces=2 font.ascender=0 "
            "color=paint('color','tint',[[uniform mat4 gfx_ModelViewProjectionMatrix; attribute vec2 POSITION;"
            "attribute vec4 COLOR0; varying vec4 tint; void main() { tint=COLOR0;"
            "gl_Position=gfx_ModelViewProjectionMatrix*vec4(POSITION,0.0,1.0); }]],'varying vec4 tint;') "
            "txt=scn:AddText('txt') txt.object.visible=true txt.object.renderlayer_mask=1 "
            "txt.object.location=Vec3:Set(-1,1,0) txt.object.scale=Vec3:Set(1/32,1/32,1) "
            "txt:SetTexture(sheet) txt:SetMaterial(1,red)");
        std::vector<Glyph> glyphs(27, {0, 16, 16, 0, 0, 1, 0, 1, 16});
        std::string_view bytes(reinterpret_cast<const char *>(glyphs.data()), glyphs.size() * sizeof(Glyph));
        FontSetData(global<Font>("font"), bytes, uint32_t(bytes.size()));
    }
};

TEST_F(TextTest, ShowsItsLetters) {
    const std::pair<const char *, const char *> cases[] = {
        {"txt.string='ab\\n\\tc'", "rr../.r../..../...."},
        {"txt.display_count=2", "rr../..../..../...."},
        {"txt.display_count=0", "..../..../..../...."},
        {"txt.display_count=-1 txt.string='`z\\200~'", ".r../..../..../...."},
        {"txt.string='a\\nbc' txt.object.location=Vec3:Set(1,1,0) txt.justify=1", "..r./..rr/..../...."},
        {"txt.string='abcd' txt.object.location=Vec3:Set(0,.25,0) txt.justify=2", "..../rrrr/..../...."},
        {"txt.object.location=Vec3:Set(-1,1,0) txt.justify=7", "rrrr/..../..../...."},
        {"txt:SetMaterial(1,nil)", "..../..../..../...."},
        {"txt:SetMaterial(2,green) txt:CopyMaterials(2,1)", "gggg/..../..../...."},
        {"txt.string=nil", "..../..../..../...."},
        {"txt.string='a' txt:SetTexture(sheet)", "g.../..../..../...."},
        {"txt:SetTexture(nil)", "..../..../..../...."},
    };
    for (auto [code, picture] : cases) EXPECT_EQ(draw_after(code), picture) << code << log();
    EXPECT_EQ(
        run("result=tostring(txt:SetTexture(new('image',1,1,1,1,0)))..tostring(txt:CopyMaterials(1,1))"),
        "falsefalse");
}

TEST_F(TextTest, LettersHaveAPlaceAndAColourOfTheirOwn) {
    run("txt:SetMaterial(1,color) txt.string='abc'");
    run("function tint(i,r,g,b) return txt:SetCharColor(i,Vec4:Set(r,g,b,1)) end "
        "tint(0,1,0,0) tint(1,0,1,0) tint(2,0,0,1)");
    EXPECT_EQ(draw(), "rgb./..../..../....");
    EXPECT_EQ(draw_after("txt:SetCharOffset(1,Vec2:Set(0,-32))"), "r.b./..../.g../....");
    EXPECT_EQ(draw_after("txt.string='zzzz'"), "r.by/..../.g../...."); // the new one is white
    // The text lies beside the picture, but one letter of it flies in.
    for (const char *justify : {"0", "1", "2"}) {
        run(std::string("txt.string='a\\na' txt.object.location=Vec3:Set(9,1,0) txt.justify=") + justify);
        float x = float(16 * (*justify - '0' == 1) + 8 * (*justify - '0' == 2)),
              y = *justify == '2' ? -16 : 0;
        TextSetCharOffset(global<Text>("txt"), 0, {x - 320, y});
        EXPECT_EQ(draw(), "r.../..../..../....") << justify;
        TextSetCharOffset(global<Text>("txt"), 0, {});
        EXPECT_EQ(draw(), "..../..../..../....") << justify;
    }
    EXPECT_EQ(run("result=tostring(tint(4,1,1,1))..tostring(txt:SetCharOffset(9,Vec2:Set(0,0)))"),
              "falsefalse");
}

TEST_F(TextTest, IsDrawnFromBehindWhenAsked) {
    run("Gfx:Enable(1) txt.string='a'");
    std::string front = draw(), back = draw_after("txt.object.scale=Vec3:Set(1/32,-1/32,1) "
                                                  "txt.object.location=Vec3:Set(-1,.5,0)");
    EXPECT_EQ(draw_after("txt.double_sided=true"), "r.../..../..../....");
    EXPECT_EQ(front, "r.../..../..../....");
    EXPECT_EQ(back, "..../..../..../....");
    EXPECT_TRUE(glIsEnabled(GL_CULL_FACE));
}

TEST_F(TextTest, TellsShadersThatItIsMirrored) {
    run("txt.string='a' txt:SetMaterial(1,paint('side','vec4(gfx_Mirror,-gfx_Mirror,0,1)',nil,"
        "'uniform float gfx_Mirror;'))");
    EXPECT_EQ(draw(), "r.../..../..../....");
    EXPECT_EQ(draw_after("txt.object.mirror=true"), "g.../..../..../....");
}

TEST_F(TextTest, HasTheBoundsOfItsLines) {
    for (auto [justify, center] : {std::pair("0", "-0.5 0.5"), {"1", "-1.5 0.5"}, {"2", "-1.0 1.0"}}) {
        draw_after(std::string("txt.string='ab\\nc' txt.justify=") + justify);
        EXPECT_EQ(run("local c=txt.object.bounds.center result=('%.1f %.1f'):format(c.x,c.y)"), center);
    }
}

// More letters than 16 bits could count.
TEST_F(TextTest, HoldsLongTexts) {
    EXPECT_EQ(draw_after("txt.string=('\\n'):rep(2)..('a'):rep(20000)..'\\r'..'ab'"), "..../..../rrrr/rr..");
}

TEST_F(TextTest, BeginsEmptyWhenAskedTo) {
    run("new=scn:AddText('new') new:SetTexture(txt.texture) new.string=''");
    EXPECT_EQ(run("for _,letter in ipairs{'a','b'} do new.string=new.string..letter end result=new.string"),
              "ab");
}

TEST_F(TextTest, IsSavedAsItIs) {
    const std::string text = "say \\\"]=]\\\"\\r\\n\\\\ a";
    run("txt.string=\"" + text +
        "\" txt.justify=1 txt.display_count=3 txt.double_sided=true "
        "txt:SetCharOffset(2,Vec2:Set(1,2)) txt:SetCharColor(2,Vec4:Set(1,0,0,1))");
    std::string before = draw();
    EXPECT_EQ(run("result=Lib:Save()"), "true") << log();
    load();
    run("txt=scn:GetObject('txt').data.text");
    EXPECT_EQ(run("result=txt.string==\"" + text + "\""), "true");
    EXPECT_EQ(run("result=txt.justify..txt.display_count..tostring(txt.double_sided)"), "13true");
    EXPECT_EQ(draw(), before);
    const Text *loaded = ObjectGetData<Text>(SceneGetObject(*scene, "txt"));
    EXPECT_EQ(loaded->chars[2], (TextChar{{1, 2}, {1, 0, 0, 1}}));

    // Without its font it waits for it.
    std::filesystem::rename(AssetFileName(*LibFindAsset("sheet", AssetType::kTexture)), "away");
    load();
    run("txt=scn:GetObject('txt').data.text");
    EXPECT_EQ(run("result=txt.string==\"" + text + "\""), "true");
}
