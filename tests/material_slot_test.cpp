#include "tests/material.h"

TEST_F(MaterialTest, SlotsKeepTheirTexturesInUse) {
    run("a=new('a',1,1,1,4,0,'\\51\\0\\0\\255') b=new('b',1,1,1,4,0,'\\0\\51\\0\\255')\n"
        "a.sampler.wrap_s=1 mtl=material('wall',nil) for i=0,3 do mtl:AddSamplerSlot() end\n"
        "function links() return a.asset.links..b.asset.links end\n"
        "function order() local t='' for i=0,mtl.slot_count-1 do local s=mtl:GetSampler(i)"
        " t=t..(s==nil and '-' or s.wrap_s==1 and 'a' or 'b') end return t end");
    const struct {
        const char *call, *result, *order, *links;
    } cases[] = {
        {"SetTexture(3,a)", "true", "---a", "10"},
        {"SetTexture(0,a)", "true", "a--a", "20"},
        {"SetTexture(0,b)", "true", "b--a", "11"},
        {"SetTexture(4,b)", "false", "b--a", "11"},
        {"SetSamplerSlotIndex(a.sampler,1)", "true", "ba--", "11"},
        {"SetSamplerSlotIndex(b.sampler,2)", "true", "a-b-", "11"},
        {"SetSamplerSlotIndex(b.sampler,2)", "false", "a-b-", "11"},
        {"SetSamplerSlotIndex(b.sampler,4)", "false", "a-b-", "11"},
        {"SwapSamplerSlots(0,3)", "true", "--ba", "11"},
        {"SwapSamplerSlots(0,4)", "false", "--ba", "11"},
        {"GetSamplerSlotIndex(nil)", "1", "--ba", "11"},
        {"RemoveSamplerSlot(2)", "true", "--a", "10"},
        {"RemoveSamplerSlot(3)", "false", "--a", "10"},
        {"AddSamplerSlot()", "3", "--a-", "10"},
        {"RemoveSamplerSlot(-1)", "true", "", "00"},
        {"GetSamplerSlotIndex(a.sampler)", "-1", "", "00"},
    };
    for (auto [call, result, order, links] : cases) {
        EXPECT_EQ(run(std::string("result=mtl:") + call), result) << call;
        EXPECT_EQ(run("result=order()"), order) << call;
        EXPECT_EQ(run("result=links()"), links) << call;
    }
    EXPECT_EQ(run("while mtl:AddSamplerSlot()>=0 do end result=mtl.slot_count"), "16");
    run("mtl:SetTexture(9,a)");
    EXPECT_EQ(MaterialFree(global<Material>("mtl")), nullptr);
    EXPECT_EQ(run("result=links()"), "00");
}

TEST_F(MaterialTest, ADisabledSlotLeavesItsUnitAlone) {
    run("a=new(nil,1,1,1,4,0,'\\51\\0\\0\\255') b=new(nil,1,1,1,4,0,'\\0\\51\\0\\255')\n"
        "mtl=material(nil,shader(nil,'uniform sampler2D SAMPLER0; void main() {"
        " gl_FragColor=texture2D(SAMPLER0,vec2(0.0)); }'))\n"
        "mtl:AddSamplerSlot() mtl:SetTexture(0,a)");
    EXPECT_EQ(draw(), "330000");
    run("mtl:EnableSamplerSlot(0,false) mtl:SetTexture(0,b)");
    EXPECT_EQ(draw(), "330000");
    run("mtl:EnableSamplerSlot(0,true)");
    EXPECT_EQ(draw(), "003300");
}

TEST_F(MaterialTest, DrawsWhatIsLeftOfIt) {
    run("tex=new(nil,1,1,1,4,0,'\\51\\0\\0\\255') sha=shader(nil,'uniform sampler2D SAMPLER0; uniform vec4 "
        "tint; void main() { gl_FragColor=texture2D(SAMPLER0,vec2(0.0))+tint; }')\n"
        "mtl=material(nil,sha) mtl:AddSamplerSlot() mtl:SetTexture(0,tex)"
        "mtl:SetVariableVec4('tint',Vec4:Set(0,.2,0,1))");
    EXPECT_EQ(draw(), "333300");
    TextureFree(global<Texture>("tex"));
    EXPECT_EQ(draw(), "003300");
    EXPECT_EQ(run("result=mtl:GetSamplerSlotIndex(nil)"), "0");
    // A build that fails, and one that a script hides by putting the revision back.
    run("set(sha.fragment_shader,'oops') sha:Build()");
    MaterialDraw(global<Material>("mtl"), {});
    run("set(sha.fragment_shader,'uniform vec4 tint; void main() { gl_FragColor=tint; }')"
        "sha:Build() sha.revision=1");
    EXPECT_EQ(draw(), "003300");
    ShaderFree(global<Shader>("sha"));
    MaterialDraw(global<Material>("mtl"), {});
}
