#include "objs/base/tuvo_run.h"
#include "tests/material.h"

TEST_F(MaterialTest, ScriptsSetUniforms) {
    const struct {
        const char *uniform, *color, *set, *get;
    } cases[] = {
        {"float _u", "vec3(_u)", "SetUniformFloat('_u',.2)", "GetUniformFloat('_u')*10"},
        {"int _u", "vec3(_u)*.2", "SetUniformInt('_u',1)", "GetUniformInt('_u')*2"},
        {"vec2 _u", "vec3(_u,.2)", "SetUniformVec2('_u',Vec2:Set(.2,.2))", "GetUniformVec2('_u').y*10"},
        {"ivec3 _u", "vec3(_u)*.1", "SetUniformVec3('_u',Vec3:Set(2,2,2.9))", "GetUniformVec3('_u').x"},
        {"bvec2 _u", "vec3(_u,_u)*.2", "SetUniformVec2('_u',Vec2:Set(2,-1))", "GetUniformVec2('_u').x"},
        {"mat2 _u", "vec3(_u[0],_u[1].y)", "SetUniformMat2('_u',Mat2:Set(.2,.2,9,.2))",
         "GetUniformMat2('_u').r0.x*10"},
        {"vec2 _u[3]", "vec3(_u[0].x,_u[1].y,_u[2].x)", "SetUniformArray('_u[0]',3,2,{.2,0,0,.2,.2,0})",
         "GetUniformVec2('_u[1]').y+2"},
        {"int _u[3]", "vec3(_u[0],_u[1],_u[2])*.2", "SetUniformArray('_u[0]',3,1,{1,1.9,1})",
         "GetUniformInt('_u[2]')+2"},
    };
    for (auto [uniform, color, set, get] : cases) {
        std::string fragment =
            std::string("uniform ") + uniform + "; void main() { gl_FragColor=vec4(vec3(" + color + "),1); }";
        run("sha=shader(nil,'" + fragment + "') mtl=material(nil,sha)");
        EXPECT_EQ(run(std::string("result=sha:") + set), "true") << uniform;
        EXPECT_EQ(draw(), "333333") << uniform << log();
        EXPECT_EQ(run(std::string("result=string.format('%.3f',sha:") + get + ")"), "2.000") << uniform;
    }
}

TEST_F(MaterialTest, TheEngineSetsBuiltInUniforms) {
    const struct {
        const char *uniform, *color;
    } cases[] = {
        {"mat4 gfx_ModelViewMatrix", "gfx_ModelViewMatrix[3].xyz"},
        {"mat4 gfx_ProjectionMatrix", "vec3(gfx_ProjectionMatrix[0].x,gfx_ProjectionMatrix[1].y,.6)"},
        {"mat4 gfx_ViewMatrix", "gfx_ViewMatrix[3].xyz"},
        {"mat4 gfx_ModelMatrix", "gfx_ModelMatrix[3].xyz"},
        {"mat3 gfx_NormalMatrix", "gfx_NormalMatrix[0].xyz*vec3(.8,1,1)+vec3(0,.4,.6)"}, // of a scale by 4
        {"vec4 gfx_Viewport", "vec3(gfx_Viewport.zw,96.0)/vec3(320.0,160.0,160.0)"},
        {"vec4 gfx_Stats", "gfx_Stats.xyz"},
        {"float gfx_Mirror", "vec3(.2,-.4*gfx_Mirror,.6)"},
        {"vec3 gfx_CameraPosition", "gfx_CameraPosition"},
        {"vec3 gfx_CameraDirection", "gfx_CameraDirection"},
    };
    Object mirrored;
    mirrored.flags |= kObjectMirror;
    gfx->matrices[0].top() = {{4, 0, 0, 0}, {0, 4, 0, 0}, {0, 0, 4, 0}, {.2f, .4f, .6f, 1}};
    gfx->matrices[1].top() = {{.2f, 0, 0, 0}, {0, .4f, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    gfx->view_matrix = gfx->model_matrix = {{}, {}, {}, {.2f, .4f, .6f, 1}};
    app_run.stats.delta_time = .2f;
    app_run.stats.app_time = .4f;
    app_run.stats.frame = 1;
    for (auto [uniform, color] : cases) {
        run(std::string("mtl=material(nil,shader(nil,'uniform highp ") + uniform +
            "; void main() { gl_FragColor=vec4(" + color + ",1); }'))");
        DrawView view = {{.2f, .4f, .6f}, {.2f, .4f, .6f}};
        std::string drawn = draw("mtl", {.object = &mirrored, .view = &view});
        EXPECT_EQ(drawn.substr(0, 4), "3366") << uniform << log();
        EXPECT_EQ(draw().substr(0, 4), std::string(uniform) == "float gfx_Mirror" ? "3300" : "3366")
            << uniform;
    }
}

TEST_F(MaterialTest, ObjectsOverrideVariables) {
    run("mtl=material(nil,shader(nil,'uniform vec4 tint; void main() { gl_FragColor=tint; }'))"
        "mtl:SetVariableVec4('tint',Vec4:Set(.2,.2,.2,1))");
    Object object;
    auto add = [&](const char *name, VariableType type, float value, uint32_t flags) {
        Variable *variable = VariableNew(name, type);
        variable->_vec4 = {value, value, value, 1};
        variable->flags = flags;
        ListAdd(&object.variables, variable);
    };
    add("_tint", VariableType::kVec4, 1, kVariableUniform);
    add("tint", VariableType::kVec4, 1, 0);
    add("tint", VariableType::kFloat, 1, kVariableUniform);
    add("tint.", VariableType::kVec4, 1, kVariableUniform);
    add("tint.1", VariableType::kColor, .4f, kVariableUniform);
    EXPECT_EQ(draw("mtl", {.object = &object, .primitive = 0}), "333333");
    EXPECT_EQ(draw("mtl", {.object = &object, .primitive = 1}), "666666");
    EXPECT_EQ(draw("mtl", {.object = &object}), "333333");
    add("tint", VariableType::kVec4, .6f, kVariableUniform);
    EXPECT_EQ(draw("mtl", {.object = &object}), "999999");
    EXPECT_EQ(draw(), "333333");
    for (Variable *variable : object.variables) VariableFree(variable);
}

TEST_F(MaterialTest, ARepeatedDrawTellsOpenGLNothing) {
    run("one=new(nil,1,1,1,4,0,'\\51\\0\\0\\255') two=new(nil,1,1,1,4,0,'\\0\\51\\0\\255')\n"
        "mtl=material(nil,shader(nil,[[uniform sampler2D SAMPLER0,SAMPLER2; uniform vec4 tint;"
        "uniform mat3 gfx_NormalMatrix; uniform vec4 gfx_Stats; void main() {"
        "gl_FragColor=texture2D(SAMPLER0,vec2(0.0))+texture2D(SAMPLER2,vec2(0.0))+tint"
        "+gfx_NormalMatrix[0].yyyy*gfx_Stats; }]]))\n"
        "for i=0,2 do mtl:AddSamplerSlot() end mtl:SetTexture(0,one) mtl:SetTexture(2,two)"
        "mtl:SetVariableVec4('tint',Vec4:Set(0,0,.2,1))");
    // The engine keeps samplers to their units from the first draw on.
    EXPECT_EQ(run("result=mtl.shader:SetUniformInt('SAMPLER2',1)"), "true");
    EXPECT_EQ(draw(), "333333");
    EXPECT_EQ(run("result=mtl.shader:SetUniformInt('SAMPLER2',1)"), "false");
    EXPECT_EQ(run("result=mtl.shader:GetUniformInt('SAMPLER2')"), "2");
    ProfilerStart(2);
    ProfilerFrameBegin();
    EXPECT_EQ(draw(), "333333");
    for (ProfilerCounter counter : {kCountProgram, kCountTextureBind, kCountUniformData, kCountState}) {
        EXPECT_EQ(pro->counts[counter].amount, 0u) << counter;
    }
    ProfilerStop();
}

TEST_F(MaterialTest, ABufferTextureShowsItsLatestPixels) {
    run("tex=new(nil,1,1,1,4,16,'\\51\\0\\0\\255') tex:SetUsage(1) tex:Update(true)\n"
        "mtl=material(nil,shader(nil,[[#version 300 es\nuniform highp samplerBuffer SAMPLER0; out highp vec4 c;"
        "void main() { c=texelFetch(SAMPLER0,0); }]])) mtl:AddSamplerSlot() mtl:SetTexture(0,tex)");
    EXPECT_EQ(draw(), "330000");
    run("Texmap.SetData(tex.texmap,'\\0\\51\\0\\255',4)");
    EXPECT_EQ(draw(), "003300");
}

TEST_F(MaterialTest, ScriptsReachVariablesByType) {
    run("mtl=material(nil,shader(nil,[[uniform bool on; uniform int steps; uniform float glow; uniform vec3 sun;"
        "uniform vec4 skyColor; void main() { gl_FragColor=vec4(sun,glow)+skyColor*float(steps)*float(on); }]]))");
    const struct {
        const char *call, *result;
    } cases[] = {
        {"SetVariableBool('on',0)", "true"},
        {"GetVariableBool('on')", "true"},
        {"SetVariableInt('steps',-2.9)", "true"},
        {"GetVariableInt('steps')", "-2"},
        {"GetVariableFloat('steps')", "0"},
        {"SetVariableFloat('steps',1)", "false"},
        {"SetVariableVec3('sun',Vec3:Set(1,2,3))", "true"},
        {"GetVariableVec3('sun').z", "3"},
        {"GetVariableVec4('skyColor').w", "1"},
        {"SetVariableVec4('skyColor',Vec4:Set(0,0,0,0))", "false"},
        {"GetVariableVec2('nothing').x", "0"},
        {"GetVariableBool(nil)", "false"},
        {"GetVariableIndex(mtl:GetVariableAt(4))", "4"},
        {"GetVariableAt(5)", "nil"},
    };
    for (auto [call, result] : cases) EXPECT_EQ(run(std::string("result=mtl:") + call), result) << call;
}
