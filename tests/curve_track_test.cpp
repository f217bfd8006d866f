#include "objs/curve/tuvo_track.h"
#include "tests/texture.h"

// Tracks in a project, and the textures that their curves are baked into.
struct TrackTest : TextureTest {
    TrackTest() {
        run(R"(
            function key(x, y) return Bez3:Set(x, y, x, y, x, y) end
            function track(name, ...)
                Lib:AddAsset(name, Asset.AssetType.kTrack)
                trk = Track.New(name)
                for i = 1, select('#', ...), 2 do
                    trk.curve:AddKeyframe(0, 1, 2, key(select(i, ...)), 0, 0, 0)
                end
                return trk.curve
            end
            function bake(...)
                local baked, txm = crv:ToTexture(...), tex.texmap
                local read, last = txm.options == 16 and txm.GetByte or txm.GetFloat, txm.width - 1
                return table.concat({tostring(baked), txm.options, tostring(crv.normalize),
                                     read(txm, 0), read(txm, 1), read(txm, last)}, ' ')
            end)");
    }
};

TEST_F(TrackTest, CurvesAreBakedIntoARow) {
    run("tex=new('ramp',1,9,9,4,0) crv=track('a', 0,0, 1,1)");
    EXPECT_EQ(run("result=crv:ToTexture(true)"), "false");
    EXPECT_EQ(run("result=tostring(crv:SetTexture(tex))..tex.texmap.width"), "true32");
    EXPECT_EQ(run("result=bake(false)"), "true 16 false 0 7 247");
    EXPECT_EQ(look(global("tex"), "texture(s,vec2(.516,.5)).rrrr"), "7f7f7f7f");
    EXPECT_EQ(run("crv:GetKeyframeAt(1).key=key(1,2) result=bake()"), "true 26 false 0 0.0625 1.9375");
    EXPECT_EQ(look(global("tex"), "texture(s,vec2(.266,.5)).rrrr"), "80808080");
    EXPECT_EQ(run("result=bake(true)"), "true 16 true 0 7 247");
    EXPECT_EQ(run("result=bake()"), "true 16 true 0 7 247");
    gfx->half_float_textures = false;
    EXPECT_EQ(run("result=bake(false)"), "true 24 false 0 0.0625 1.9375");
    gfx->float_textures = false;
    EXPECT_EQ(run("result=bake(false)"), "true 16 false 0 15 255");
    EXPECT_EQ(run("crv:RemoveKeyframeAt(1) crv:GetKeyframeAt(0).key=key(0,.5) result=bake(false)"),
              "true 16 false 127 127 127");
    EXPECT_EQ(run("crv:RemoveKeyframe(nil) result=bake(false)"), "true 16 false 0 0 0");
    EXPECT_EQ(run("tex.texmap.width=7 result=tostring(crv:ToTexture(true))..tostring(crv.normalize)"),
              "falsefalse");
}

TEST_F(TrackTest, ACurveKeepsItsTextureLoaded) {
    run("tex=new('ramp',1,9,9,4,0) other=new('font',2,9,9,4,0) crv=track('a') crv:SetTexture(tex)");
    global("other")->sampler.target = GL_TEXTURE_2D;
    EXPECT_EQ(run("result=tostring(crv:SetTexture(other))..crv.texture.asset.name"), "falseramp");
    Asset *asset = LibFindAsset("ramp", AssetType::kTexture);
    EXPECT_EQ(asset->links, 1u);
    EXPECT_EQ(run("crv:SetTexture(tex) result=crv:SetTexture(nil)"), "true");
    EXPECT_EQ(asset->links, 0u);
    EXPECT_EQ(run("result=crv.texture"), "nil");
}

TEST_F(TrackTest, TracksAreWhatTheyWereOnceLoadedAgain) {
    run("tex=new('ramp',1,9,9,4,0) crv=track('still') crv=track('folder/walk', 0,0, 1,1) "
        "crv:SetTexture(tex) tex.texmap.width=64 bake(false) crv.speed=2 crv.reverse=true "
        "for _,name in ipairs{'ramp','still','folder/walk'} do Lib:GetAsset(name,0) end Lib:Save()");
    Asset *asset = LibFindAsset("folder/walk", AssetType::kTrack);
    const std::string text = read(AssetFileName(*asset));
    const std::string uid = std::to_string(LibFindAsset("ramp", AssetType::kTexture)->uid);
    const std::string start = "local trk=Track.New(\"folder/walk\")\nlocal crv=trk.curve\ncrv.flags=0\n"
                              "crv.flags=3\ncrv.speed=2.000000\ncrv:SetTexture(Lib:GetTexture(" +
                              uid + "))\nCurve.SetData(crv,\"\\";
    EXPECT_EQ(text.substr(0, start.size()), start);
    EXPECT_EQ(read(AssetFileName(*LibFindAsset("still", AssetType::kTrack))),
              "local trk=Track.New(\"still\")\n");

    reopen();
    EXPECT_EQ(run("trk=Lib:GetTrack('folder/walk') crv=trk.curve tex=crv.texture tex:Update(true) "
                  "result=trk.asset.name..crv:Evaluate(.25,0,false)..tex.texmap.width"),
              "folder/walk0.564");
    EXPECT_EQ(look(global("tex"), "texture(s,vec2(.508,.5)).rrrr"), "7f7f7f7f"); // as wide as it was baked
    EXPECT_EQ(run("copy=Lib:GetTrack(Asset.Duplicate(trk.asset)) "
                  "result=copy.asset.data.track.curve:Evaluate(.25,0,false)"),
              "0.5");

    std::filesystem::remove(AssetFileName(*LibFindAsset("ramp", AssetType::kTexture)));
    reopen();
    EXPECT_EQ(run("trk=Lib:GetTrack('folder/walk') result=tostring(trk.curve.texture)..tostring(Lib:Save())"),
              "niltrue");
    EXPECT_EQ(read(AssetFileName(*LibFindAsset("folder/walk", AssetType::kTrack))), text);
}

TEST_F(TrackTest, StaysAsLongAsItIsPlayed) {
    run("crv=track('a', 0,0) key=crv:GetKeyframeAt(0)");
    Track *track = global<Track>("trk");
    Asset *asset = track->asset;
    {
        AssetUse<Track> use;
        use = track;
        EXPECT_EQ(TrackFree(track), track);
        EXPECT_EQ(asset->object, track);
    }
    EXPECT_EQ(TrackFree(track), nullptr);
    EXPECT_EQ(asset->object, nullptr);
    EXPECT_EQ(run("result=tostring(pcall(function() return key.uid end))"), "false");

    track = TrackNew(nullptr);
    EXPECT_EQ(track->asset, nullptr);
    EXPECT_EQ(track->curve.flags, kCurveVisible);
    EXPECT_EQ(TrackFree(track), nullptr);
}

// What is left of the keys stays in the file.
TEST_F(TrackTest, ADamagedFileIsNotSavedOver) {
    const std::string text =
        "local trk=Track.New(\"a\")\nlocal crv=trk.curve\nCurve.SetData(crv,\"\\1\",48)\n";
    write("a@5.trk", text);
    LibClose();
    open_project();
    run("Lib:GetTrack('a') Lib:Save()");
    EXPECT_THAT(log(), testing::HasSubstr("The curve's keys are refused: they are shorter than stated."));
    EXPECT_EQ(read("a@5.trk"), text);
}
