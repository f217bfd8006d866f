#include "tests/scene_fixture.h"

TEST_F(SceneTest, ScriptsEditItsLists) {
    run("for _,name in ipairs{'Main','Main2','Sky'} do scn:AddRenderLayer(name,-1) end "
        "function layers() local s='' for i=0,scn.renderlayer_count-1 do s=s..scn:GetRenderLayerAt(i).name..' ' end "
        "return s end sky=scn:GetRenderLayer('Sky')");
    const struct {
        const char *code, *result;
    } cases[] = {
        {"scn:SwapRenderLayers(0,2) and layers()", "Sky Main2 Main "},
        {"scn:SwapRenderLayers(0,3)", "false"},
        {"scn:SetRenderLayerIndex(sky,2) and layers()", "Main2 Main Sky "},
        {"scn:SetRenderLayerIndex(sky,2)", "false"},
        {"scn:GetRenderLayerIndex(sky)", "2"},
        {"scn:GetRenderLayerAt(256).name", "Main2"},
        {"scn:GetRenderLayerAt(3)", "nil"},
        {"scn:GetRenderLayer(nil)", "nil"},
        {"scn:GetRenderLayer(sky.uid).name", "Sky"},
        {"scn:RemoveRenderLayerAt(3)", "false"},
        {"scn:RemoveRenderLayerAt(0) and layers()", "Main Sky "},
        {"scn:RemoveRenderLayerAt(-1) and scn.renderlayer_count", "0"},
        {"raises(function() return sky.name end):match('got.*')", "got 'nil'"},
        {"raises(function() return scn:AddRenderLayer('x') end)",
         "[string \"test\"]:1: 1: Error in Scene::AddRenderLayer expected 3..3 args, got 2"},
        {"raises(function() return scn:GetRenderLayerAt(-1) end)",
         "[string \"test\"]:1: number must not be negative"},
        {"raises(function() return scn:SetSubScene(0,nil,nil) end)",
         "1: Error in Scene::SetSubScene (arg 4), expected 'bool' got 'nil'"},
        {"raises(function() return scn:RemoveRenderLayer(scn) end)",
         "1: Error in Scene_RemoveRenderLayer (arg 2), expected 'RenderLayer *' got 'Scene *'"},
        {"raises(function() return Scene.New() end)",
         "[string \"test\"]:1: Wrong arguments for overloaded function 'New'\n"
         "  Possible C/C++ prototypes are:\n"
         "    CubemapNew(char const *,UsageType const)\n"
         "    SceneNew(char const *)\n"},
        {"Scene.New(nil).asset", "nil"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result=") + code), result) << code;
}

TEST_F(SceneTest, ScriptsFindAndRemoveItsObjects) {
    const struct {
        const char *code, *result;
    } cases[] = {
        {"scn:AddCamera('eye',1).lens_type", "1"},
        {"scn:AddObject('r',ObjectType and 0 or 7235442,0).data.type", "7235442"},
        {"scn:AddEmpty('e').name..scn.object_count", "e3"},
        {"scn:AddProbe('s',0).object.name", "s"},
        {"scn:GetObjectAt(4)", "nil"},
        {"scn:RemoveObjectAt(4,false)", "false"},
        {"scn:RemoveObjectAt(2,false) and scn:GetObjectAt(2).name", "e"},
        {"scn:GetObjectIndex(scn:GetObject('e'))", "-1"},
        {"scn:RemoveObjectAt(-1,false) and scn:GetObjectIndex(scn:GetObjectAt(0))", "-1"},
        {"select('#',scn:UpdateBounds())", "0"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(std::string("result=") + code), result) << code;
}

TEST_F(SceneTest, ScriptsSetItsAttributes) {
    const struct {
        const char *code, *result;
    } cases[] = {
        {"scn.renderlayer_mask=2 scn.renderlayer_mask=5 result=scn.renderlayer_mask", "7"},
        {"scn.renderlayer_mask=-4 result=scn.renderlayer_mask", "3"},
        {"scn.renderlayer_mask=-2.5 result=scn.renderlayer_mask", "1"},
        {"scn.active=2 result=scn.active", "true"},
        {"scn.active=0 result=scn.active", "false"},
        {"result=raises(function() scn.active='x' end)",
         "1: Error in Scene::active (arg 2), expected 'bool' got 'string'"},
        {"result=raises(function() scn.debug_misc='x' end)",
         "1: Error in Scene::debug_misc (arg 2), expected 'DebugMisc' got 'string'"},
        {"result=raises(function() scn.object_count=1 end)", "1: This variable is immutable"},
        {"v=Vec4:Set(1,2,3,4) scn.cursor_location=v v.x=9 scn.cursor_location.y=5 "
         "result=scn.cursor_location.x..scn.cursor_location.y",
         "15"},
        {"l=scn:AddRenderLayer('Main',1) scn:AddRenderLayer('Main2',1) l.name='Main2' result=l.name",
         "Main0"},
        {"l.name=nil l.name=('x'):rep(40) result=#l.name", "31"},
        {"l.occlusion_mask=6 l.occlusion_mask=RenderLayer.InclusionMask.fOccluder l.occlusion_mask=-2 "
         "result=l.occlusion_mask",
         "131076"},
        {"l.cap=-1 result=l.cap", "-1"},
        {"c=scn:AddCamera('c',0) l:SetCamera(c) result=l.camera.object.name", "c"},
        {"scn:RemoveObject(c.object,false) result=l.camera.object.name", "c"},
    };
    for (auto [code, result] : cases) EXPECT_EQ(run(code), result) << code;
    SceneUpdate(scene);
    EXPECT_EQ(run("result=l.camera"), "nil");
}
