#include "tests/lib_fixture.h"
#include "tests/script.h"

TEST_F(LibTest, WhatScriptsSee) {
    write("crate@4000000000.tex", "Crate.New('crate')");
    open_project();
    run("kind=Asset.AssetType asset=Lib:GetAsset('crate',kind.kTexture) data=asset.data");
    ExpectScripts({
        {"kind.kScene", "1852011310"},
        {"kind.kController", "1819566894"},
        {"Asset.MiscType.kSequence", "1701933870"},
        {"userdata_equals(Asset.AssetType,kind)", "true"},
        {"asset.uid", "4000000000"},
        {"asset.name", "crate"},
        {"data.type==kind.kTexture", "true"},
        {"data.texture", "nil"},
        {"Lib:GetMesh(nil)", "nil"},
        {"Lib:GetTexture(4000000000)~=nil", "true"},
        {"data.texture~=nil and data.scene==nil", "true"},
        {"Lib:GetAssetAt(kind.kTexture,0).uid", "4000000000"},
        {"Lib:GetAssetAt(kind.kTexture,1)", "nil"},
        {"Lib:GetAssetAt(0,0)", "nil"},
        {"Lib:GetAssetIndex(asset)", "0"},
        {"Lib:GetAssetIndexByType(asset,kind.kMesh)", "-1"},
        {"Lib:GetAssetIndex(nil)", "-1"},
        {"Lib:GetAssetCount(kind.kTexture)..Lib:GetAssetCount(7)", "10"},
        {"userdata_type(Lib:LibGetUsage(true))", "uint64_t *"},
        {"Lib.async_time", "16"},
        {"Lib.read_only", "false"},
        {"Lib:GetAssetAt(kind.kTexture,-1)", "[string \"test\"]:1: number must not be negative"},
        {"Lib:GetScene()", "[string \"test\"]:1: 1: Error in _Lib::GetScene expected 2..2 args, got 1"},
        {"Lib:GetAssetCount('x')",
         "1: Error in _Lib::GetAssetCount (arg 2), expected 'AssetType const' got 'string'"},
        {"Lib:RemoveBookmark('x')", "1: Error in _Lib::RemoveBookmark (arg 2), expected 'int' got 'string'"},
        {"Lib:GetAssetIndex(1)",
         "1: Error in _Lib::GetAssetIndex (arg 2), expected 'Asset const *' got 'number'"},
        {"Lib.GetScene(asset,'x')", "1: Error in _Lib_GetScene (arg 1), expected '_Lib *' got 'Asset *'"},
        {"Asset.Save(5)", "1: Error in AssetSave (arg 1), expected 'Asset const *' got 'number'"},
        {"Asset.Duplicate(data)", "1: Error in Duplicate (arg 1), expected 'Asset *' got 'AssetData *'"},
    });
    for (std::string code : {"Lib.read_only=true", "Lib.bookmark_count=0", "TUVO.Lib=1", "asset.uid=5",
                             "data.type=1", "kind.kScene=0", "Asset.AssetType=0"}) {
        EXPECT_EQ(RunScript(lvm->state, code + " return"), "1: This variable is immutable") << code;
    }
}
