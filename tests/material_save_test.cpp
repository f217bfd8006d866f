#include "objs/lvm/tuvo_raise.h"
#include "tests/material.h"

TEST_F(MaterialTest, SavedOnesDrawTheSame) {
    run("tex=new('brick',1,1,1,4,0,'\\51\\0\\0\\255') Asset.Save(tex.asset)\n"
        "function make(name) mtl=material(name,sha) mtl:AddSamplerSlot() mtl:EnableSamplerSlot(0,false)"
        " mtl:AddSamplerSlot() mtl:SetTexture(1,tex) mtl:SetVariableVec4('tint',Vec4:Set(0,.2,.4,1))"
        " mtl:SetVariableFloat('glow',.2) Asset.Save(mtl.asset) end");
    const struct {
        const char *name, *order;
    } cases[] = {
        {"early", "Asset.Save(sha.asset) make('early')"}, // the shader has no variables yet
        {"late",
         "make('late') set(sha.vertex_code,'') set(sha.fragment_code,'') sha:Build() Asset.Save(sha.asset)"},
    };
    for (auto [name, order] : cases) {
        run("sha=shader('" + std::string(name) +
            "',[[#pragma parameter tint \"Say 'now'\\\" 0 1 .1 .2\n"
            "uniform sampler2D SAMPLER1; uniform vec4 tint; uniform float glow;"
            "void main() { gl_FragColor=texture2D(SAMPLER1,vec2(0.0))+tint+vec4(glow); }]]) " +
            order);
        EXPECT_EQ(draw(), "666699") << log();
        reopen();
        run("tex=Lib:GetTexture('brick') mtl=Lib:GetMaterial('" + std::string(name) + "')");
        EXPECT_EQ(draw(), "666699") << log();
        EXPECT_EQ(run("result=mtl.slot_count..tostring(mtl:GetSampler(0))"), "2nil");
        EXPECT_STREQ(global<Material>("mtl")->variables[1]->comment, "Say 'now'\\");
    }
}

TEST_F(MaterialTest, SavingTellsOfWhatNoFileMakes) {
    run("mtl=material('wall',nil) mtl:AddSamplerSlot()"
        " mtl:SetTexture(0,new('brick',1,1,1,4,0,'\\51\\0\\0\\255')) Asset.Save(mtl.asset)");
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr("saved without")));
    run("mtl:SetTexture(0,Texture.New(nil,0)) Asset.Save(mtl.asset)");
    EXPECT_THAT(log(), testing::HasSubstr(".mtl\" is saved without what no file makes"));
}

TEST_F(MaterialTest, ItsScriptsHearOfDraws) {
    write("again@7.scr", "scr=Script.New('again') scr.source:SetData('function OnDraw() this.redraw="
                         "event.material.slot_count==1 end',0) scr:Build()");
    reopen();
    run("mtl=material('wall',nil) mtl:AddSamplerSlot()"
        " mtl.handler:AddThread('main'):SetScript(Lib:GetScript('again')) Asset.Save(mtl.asset)");
    reopen();
    run("mtl=Lib:GetMaterial('wall')");
    Material *material = global<Material>("mtl");
    EventRaise(&material->handler, kOnDraw, kThisMaterial, [&] { app_event.material = material; });
    EXPECT_TRUE(material->redraw) << log();
}
