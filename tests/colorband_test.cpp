#include "objs/texture/tuvo_colorband.h"
#include "tests/texture.h"

struct ColorBandTest : TextureTest {
    ColorBandTest() {
        run("band=new('band',5,16,1,4,0) bnd=band.data.colorband "
            "function c(r,g,b) return Vec4:Set(r,g,b,1) end "
            "function color(p) local v=bnd:GetColorAtPosition(p) return ('%.2f %.2f %.2f'):format(v.x,v.y,v.z) end "
            "function keys() local t='' for i=0,bnd.colorkey_count-1 do "
            "t=t..('%.1f '):format(bnd:GetColorKeyAt(i).position) end return t end");
    }
    static std::string texel(const char *place) {
        return look(global("band"), std::string("texelFetch(s,ivec2(") + place + ",0),0)");
    }
};

TEST_F(ColorBandTest, BlendsItsKeys) {
    run("bnd:AddColorKey(7,.8,c(0,0,1)) bnd:AddColorKey(8,.2,c(1,0,0))");
    const std::tuple<int, float, const char *> cases[] = {
        {0, .1f, "1.00 0.00 0.00"},  {0, .5f, "1.00 0.00 0.00"},  {0, .9f, "0.00 0.00 1.00"},
        {1, .5f, "0.50 0.00 0.50"},  {2, .35f, "0.85 0.00 0.15"}, {3, .35f, "0.84 0.00 0.16"},
        {7, .35f, "0.80 0.00 0.20"}, {8, .35f, "0.82 0.00 0.18"}, {99, .5f, "1.00 0.00 0.00"},
    };
    for (auto [interpolation, position, color] : cases) {
        run("bnd.interpolation_type=" + std::to_string(interpolation));
        EXPECT_EQ(run("result=color(" + std::to_string(position) + ")"), color) << interpolation;
    }
    EXPECT_EQ(run("band.texmap.width=4 result=bnd:GetColorAtPosition(0).x..tostring(bnd:ToTexture())"),
              "-1false");
}

TEST_F(ColorBandTest, KeepsItsKeysInOrder) {
    const std::pair<const char *, const char *> cases[] = {
        {"bnd:AddColorKey(1,2,c(0,0,0))..bnd:AddColorKey(2,.45,c(0,0,0))..bnd:AddColorKey(3,.55,c(0,0,0))..keys()",
         "0120.4 0.6 1.0 "},
        {"tostring(bnd:SetColorKey(0,.7,c(1,1,1)))..tostring(bnd:SetColorKey(3,0,c(0,0,0)))..keys()",
         "truefalse0.6 0.7 1.0 "},
        {"bnd:GetColorKeyAtPosition(.6,.2).uid..tostring(bnd:GetColorKeyAtPosition(0,.1))", "2nil"},
        {"bnd.selected..tostring(bnd:RemoveColorKey(bnd:GetColorKey(3)))..bnd.selected", "3true0"},
        {"tostring(bnd:RemoveColorKeyAt(5))..tostring(bnd:RemoveColorKeyAt(-1))..bnd.colorkey_count",
         "falsetrue0"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result=") + code), result) << code;
    run("for i=1,300 do last=bnd:AddColorKey(i,i/300,c(0,0,0)) end");
    EXPECT_EQ(run("result=last..' '..bnd.colorkey_count"), "255 255");
}

TEST_F(ColorBandTest, IsBakedAndSaved) {
    run("bnd.interpolation_type=1 bnd:AddColorKey(1,0,c(0,0,0)) bnd:AddColorKey(2,1,c(1,1,0)) bnd:ToTexture()");
    EXPECT_EQ(texel("8"), "7f7f00ff");
    EXPECT_EQ(run("result=band.texmap.options"), "16");
    run("bnd:SetColorKey(1,1,c(4,1,0)) bnd:ToTexture() Lib:GetTexture('band')");
    EXPECT_EQ(texel("8") + run("result=band.texmap.options"), "ff8000ff26");
    EXPECT_EQ(run("result=Lib:Save()"), "true");
    reopen();
    run("band=Lib:GetTexture('band') bnd=band.data.colorband band:Update(true)");
    EXPECT_EQ(texel("4"), "ff4000ff");
    EXPECT_EQ(run("result=color(.5)..bnd.selected..bnd.interpolation_type"), "2.00 0.50 0.0021");
    run("ColorBand.SetData(bnd,('\\0'):rep(50),4000000000)");
    EXPECT_EQ(run("result=bnd.colorkey_count"), "2");
}

// The messages name the other classes of the same file that have such a function.
TEST_F(ColorBandTest, RefusesOtherData) {
    const std::pair<const char *, const char *> cases[] = {
        {"ColorBand.SetData(band,'',0)", "    CurveSetData(Curve *,char const *,unsigned int)\n"
                                         "    ColorBandSetData(ColorBand *,char const *,unsigned int)\n"},
        {"VideoBuffer.SetData(VideoBuffer.New(nil),'')",
         "    StreamSetData(Stream *,char const *,unsigned int)\n"
         "    VideoBufferSetData(VideoBuffer *,char const *,unsigned int)\n"},
    };
    for (auto [code, prototypes] : cases) {
        EXPECT_EQ(run("result=select(2,pcall(function() " + std::string(code) + " end))"),
                  std::string("[string \"test\"]:1: Wrong arguments for overloaded function 'SetData'\n"
                              "  Possible C/C++ prototypes are:\n") +
                      prototypes);
    }
    EXPECT_EQ(run("result=select(2,pcall(function() ColorBand.SetData(bnd,'',-1) end))"),
              "[string \"test\"]:1: number must not be negative");
}

TEST_F(ColorBandTest, VectorsBakeFourCurves) {
    run("band=new('vector',6,16,1,4,0) vec=band.data.colorvector "
        "function key(crv,x,y) crv:AddKeyframe(0,1,0,Bez3:Set(x,y,x,y,x,y),0,0,0) end "
        "key(vec.curve_x,0,0) key(vec.curve_x,1,1) key(vec.curve_z,0,.5) Lib:GetTexture('vector')");
    EXPECT_EQ(run("local v=vec:GetVectorAtPosition(.25) result=v.x..' '..v.y..' '..v.z..' '..v.w"),
              "0.25 0 0.5 0");
    EXPECT_EQ(run("result=vec:ToTexture()"), "true");
    EXPECT_EQ(texel("8"), "7f007f00");
    EXPECT_EQ(run("result=Lib:Save()"), "true");
    reopen();
    run("vec=Lib:GetTexture('vector').data.colorvector");
    EXPECT_EQ(run("local v=vec:GetVectorAtPosition(.75) result=v.x..' '..v.z"), "0.75 0.5");
}
