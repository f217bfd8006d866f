#include "tests/texture.h"

using testing::HasSubstr;

struct TextureAssetTest : TextureTest {
    static std::string pixels(const char *name) {
        run(std::string("tex=Lib:GetTexture('") + name + "') tex:Update(true)");
        return look(global("tex"), "texture(s,vec2(.75,.5))");
    }
    static bool save() { return run("result=Lib:Save()") == "true"; }
    static std::string side_file(const char *name) {
        return AssetPartFileName(*LibFindAsset(name, AssetType::kTexture), "texmap");
    }
};

TEST_F(TextureAssetTest, LooksTheSameAfterSavingAndLoading) {
    run("a=new('in/a',1,2,1,4,2^30+256,'\\0\\0\\0\\0\\255\\34\\92\\10\\13') b=new('b',1,1,1,1,0,'b') "
        "s=a.sampler s.wrap_s=1 s.filter_min=5 s.anisotropy=4 a:AddMipmap() a:AddMipmap() a:SetMipmap(1,b) "
        "Lib:GetTexture('in/a') Lib:GetTexture('b')");
    std::string before = pixels("in/a");
    EXPECT_TRUE(save());
    EXPECT_FALSE(global("a")->texmap.pixels.data); // stored, so it left memory until somebody asks for it
    EXPECT_EQ(run("result=a.texmap:GetByte(4)..a.texmap.byte_array[6]"), "25534");
    EXPECT_EQ(run("result=tostring(b.texmap:Resize(2,1,0))"), "true");
    for (bool precompile : {false, true}) {
        reopen();
        EXPECT_EQ(pixels("in/a"), before);
        EXPECT_EQ(run("s=tex.sampler result=s.wrap_s..s.filter_min..s.anisotropy..tex.texmap.options.."
                      "tostring(tex:GetMipmap(0))..tex:GetMipmap(1).asset.name"),
                  "1541073742080nilb");
        EXPECT_EQ(run("Lib.precompile=true result=Lib:Save()"), "true") << precompile;
    }
}

TEST_F(TextureAssetTest, ChangesOutliveEverythingButTheirOwnFile) {
    run("tex=new('a',1,2,1,1,0,'ab') Lib:GetTexture('a')");
    EXPECT_EQ(run("tex:Update(true) result=tex.sampler:Reload()"), "true");
    EXPECT_EQ(pixels("a"), "626262ff");

    for (const std::string &file : {side_file("a"), AssetFileName(*LibFindAsset("a", AssetType::kTexture))}) {
        std::filesystem::create_directory(file);
        EXPECT_FALSE(save());
        EXPECT_EQ(pixels("a"), "626262ff");
        std::filesystem::remove(file);
    }
    EXPECT_TRUE(save());

    run("tex.sampler:Reload() tex.texmap:SetByte(1,99)");
    EXPECT_EQ(run("copy=Lib:GetTexture(Asset.Duplicate(tex.asset)) copy:Update(true) "
                  "result=tex.texmap:GetByte(1)"),
              "99");
    EXPECT_EQ(look(global("copy"), "texture(s,vec2(.75,.5))"), "636363ff");
    EXPECT_EQ(run("tex.sampler:Reload() result=tex.texmap:GetByte(1)"), "98");
}

TEST_F(TextureAssetTest, TellsWhenItsPixelsWereLeftBehind) {
    write("a@7.tex", "local txm=Texture.New('a',1).texmap txm.width=2 txm.height=1 txm.byte=1");
    reopen();
    run("Lib:GetTexture('a'):Update(true)");
    EXPECT_THAT(log(), HasSubstr("The image of \"a\" can't be drawn: its \".texmap\" file is missing."));
}

TEST_F(TextureAssetTest, OnlyWholePicturesAreSaved) {
    run("tex=new('a',1,2,1,1,0,'ab') Lib:GetTexture('a') Lib:Save()");
    const std::string stored = read(side_file("a"));
    for (const char *code : {"tex.texmap.width=3 Texmap.SetData(tex.texmap,'xy',2)",
                             "tex.texmap.options=32 Texmap.SetData(tex.texmap,'xyz',3)"}) {
        run(std::string(code) + " Lib:GetTexture('a')");
        EXPECT_TRUE(save());
        EXPECT_EQ(read(side_file("a")), stored) << code;
    }
    run("tex=new('storage',4,1,1,1,16,'a') Lib:GetTexture('storage')");
    EXPECT_TRUE(save());
    EXPECT_FALSE(UtilsIsFile(side_file("storage").c_str()));
}

// Nothing can ask for an asset without a uid, so its pixels stand in its own text.
TEST_F(TextureAssetTest, AssetsWithoutAUidCarryTheirPixels) {
    LibAddAsset("a@0", AssetType::kTexture);
    run("local tex=Texture.New('a',1) tex.texmap.width=2 tex.texmap.height=1 tex.texmap.byte=1 "
        "Texmap.SetData(tex.texmap,'\\0\\98',2) Lib:GetTexture('a')");
    EXPECT_TRUE(save());
    EXPECT_THAT(read("a@0.tex"), HasSubstr("Texmap.SetData(txm,\"\\000\\098\",2)\n"));
    reopen();
    EXPECT_EQ(pixels("a"), "626262ff");
}

TEST_F(TextureAssetTest, ASideFileCantFreeWhatItFills) {
    write("a@7.tex", "local txm=Texture.New('a',1).texmap txm.width=2 txm.height=1 txm.byte=1");
    write("7.texmap", "local tex=Lib:GetTexture(7) Lib:Clean() Texmap.SetData(tex.texmap,'ab',2)");
    reopen();
    EXPECT_EQ(pixels("a"), "626262ff");
}

TEST_F(TextureAssetTest, MipmapSlotsKeepTheirOrderAndCountTheirUses) {
    const std::pair<const char *, const char *> cases[] = {
        {"result=t:AddMipmap()..t:AddMipmap()..t:AddMipmap()..t.mipmap_count", "0123"},
        {"result=t:SetMipmap(0,a) and t:SetMipmap(1,b) and t:SetMipmap(2,c) and order()", "abc"},
        {"result=t:SetMipmap(3,a)", "false"},
        {"result=t:SetMipmapIndex(a,2) and order()", "bca"},
        {"result=t:SetMipmapIndex(a,0) and order()", "abc"},
        {"result=t:SetMipmapIndex(b,1)", "false"},
        {"result=t:SetMipmapIndex(b,3)", "false"},
        {"result=t:SwapMipmaps(0,2) and order()", "cba"},
        {"result=t:SwapMipmaps(0,3)", "false"},
        {"result=a.asset.links..b.asset.links..c.asset.links", "111"},
        {"t:SetMipmap(1,a) result=t:GetMipmapIndex(a)..t:GetMipmapIndex(b)..t:GetMipmapIndex(nil)", "2-1-1"},
        {"t:SetMipmap(0,nil) result=t:GetMipmapIndex(nil)..tostring(t:GetMipmap(0))", "0nil"},
        {"result=t:RemoveMipmap(0) and t:RemoveMipmap(0) and order()..a.asset.links", "a1"},
        {"Lib:Clean() result=a.texmap.width..tostring(userdata_type(b))", "1nil"}, // a is held
        {"result=t:RemoveMipmap(-1) and t:RemoveMipmap(-1) and t.mipmap_count..a.asset.links", "00"},
        {"for i=1,255 do t:AddMipmap() end result=t:AddMipmap()..t.mipmap_count", "255255"},
    };
    run("t=new(nil,1,1,1,1,0) for _,name in ipairs{'a','b','c'} do _G[name]=new(name,1,1,1,1,0) end "
        "function order() local s='' for i=0,t.mipmap_count-1 do s=s..t:GetMipmap(i).asset.name end return s end");
    for (auto [code, result] : cases) EXPECT_EQ(run(code), result) << code;
}
