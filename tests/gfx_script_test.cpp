/*
 * Tests the graphics layer as Lua scripts see it. The entries given to expect() run in order on
 * one script state and one context, so a result often depends on the entries above it. Setters
 * answer true when they passed something on to GL, and false when the value was set already or the
 * argument was refused. After GfxExit() a script may still hold values of the layer, and these
 * must read as nil.
 */
#include "objs/base/tuvo_run.h"
#include "tests/gfx.h"
#include "tests/script.h"

// The script state is a member, so it is made after the window's context and goes before it.
struct GfxScriptTest : GfxTest {
    ScriptState script;
};

TEST_F(GfxScriptTest, SettersTellWhetherGlWasCalled) {
    script.run("E, F, C = Graphics.EnableCap, Graphics.BlendingFactor, Graphics.CullFaceMode return");
    // ClearColor() takes -0 as a change from 0, though the two are equal as numbers, while a NaN
    // line width differs even from itself and is set each time. In ColorMask() 0 means false,
    // although it is true in Lua: the next call, with booleans, finds nothing to change.
    script.expect({
        {"Gfx:Enable(E.kBlend)", "true"},
        {"Gfx:Enable(2.9)", "false"},
        {"Gfx:Enable(3)", "false"},
        {"Gfx:IsEnabled(3)", "true"},
        {"Gfx:IsEnabled(0)", "false"},
        {"Gfx:Disable(E.kBlend)", "true"},
        {"Gfx:BlendFunc(1, 0)", "false"}, // how GL begins
        {"Gfx:BlendFunc(F.kBlendSrcAlpha, F.kBlendOneMinusSrcAlpha)", "true"},
        {"Gfx:BlendFunc(6, 7)", "false"},
        {"Gfx:BlendFuncSeparate(6, 7, 6, 7)", "true"}, // asked in another way
        {"Gfx:BlendFuncSeparate(6, 7, 6, 7)", "false"},
        {"Gfx:BlendFunc(6, 7)", "true"},
        {"Gfx:StencilMaskSeparate(C.kFrontAndBack, 4294967295)", "true"},
        {"Gfx:StencilMaskSeparate(C.kFront, 4294967295)", "true"},
        {"Gfx:StencilMaskSeparate(C.kBack, 1)", "true"},
        {"Gfx:StencilMaskSeparate(C.kFront, 4294967295)", "false"},
        {"Gfx:StencilMaskSeparate(3, 1)", "false"},
        {"Gfx:StencilOpSeparate(-1, 1, 1, 1)", "false"},
        {"Gfx:ClearColor(Vec4:Set(0, 0, 0, 0))", "false"},
        {"Gfx:ClearColor(Vec4:Set(-0, 0, 0, 0))", "true"},
        {"Gfx:ColorMask(true, 1, 0, false)", "true"},
        {"Gfx:ColorMask(true, true, false, false)", "false"},
        {"Gfx:GetLineWidth() + Gfx:GetPointSize()", "0"},
        {"Gfx:LineWidth(5)", "true"},
        {"Gfx:LineWidth(5)", "false"},
        {"Gfx:GetLineWidth()", "5"},
        {"Gfx:LineWidth(0 / 0) and Gfx:LineWidth(0 / 0)", "true"},
        {"Gfx:PointSize(0.5) return Gfx:GetPointSize()", "0.5"},
        {"Gfx:Viewport(0, 0, 100000, -5) return Gfx:GetViewport().width .. ' ' .. Gfx:GetViewport().height",
         "16384 0"},
        {"Gfx:Viewport(0, 0, 200000, -5)", "true"}, // differs only beyond the limits
        {"Gfx:ActiveTexture(Gfx.config.max_texture_image_units)", "false"},
        {"Gfx:ActiveTexture(1) and Gfx:ActiveTexture(256)", "true"},
        {"Gfx:FrontFace(1)", "false"},
        {"Gfx:FrontFace(0)", "true"},
    });
}

TEST_F(GfxScriptTest, TexturesAreFoundOnTheirUnit) {
    uint32_t textures[3];
    // These are only names so far. The first binding decides what kind of texture each one is,
    // which is why b can't be bound as a 2D texture later.
    glGenTextures(3, textures);
    lua_pushnumber(script.L, textures[0]);
    lua_setglobal(script.L, "a");
    lua_pushnumber(script.L, textures[1]);
    lua_setglobal(script.L, "b");
    lua_pushnumber(script.L, textures[2]);
    lua_setglobal(script.L, "c");
    script.run("T = Graphics.TextureTarget return");
    // Units go from 0 to 15, so 16 is refused. The multisample texture is bound anew even when it
    // is on its unit already.
    script.expect({
        {"Gfx:BindTexture(0, T.kTexture2D, a) and Gfx:IsActiveTexture(0)", "true"},
        {"Gfx:BindTexture(1, T.kTexture2DArrayEXT, b) and not Gfx:IsActiveTexture(1)", "true"},
        {"Gfx:BindTexture(0, T.kTexture2D, a)", "false"},
        {"Gfx:BindTexture(2, T.kTexture2DMultisample, c) and Gfx:BindTexture(2, T.kTexture2DMultisample, c)",
         "true"},
        {"Gfx:BindTexture(3, T.kTexture2D, a)", "true"},
        {"Gfx:BindTexture(3, 1234, b) or Gfx:BindTexture(3, T.kTexture2D, b)", "false"}, // not what b is
        {"Gfx:BindTexture(16, T.kTexture2D, a)", "false"},
        {"Gfx:BindTexture(0, T.kTexture2D, a)", "false"},
    });
    // Asks GL itself: unit 0 is selected and holds the first texture, though units 1 to 3 were
    // bound in between.
    EXPECT_EQ(gfx_read(GL_ACTIVE_TEXTURE), GL_TEXTURE0);
    EXPECT_EQ(uint32_t(gfx_read(GL_TEXTURE_BINDING_2D)), textures[0]);
    // Deleting must clear the remembered binding too, since GL may give the same name to a new
    // texture.
    GfxDeleteTexture(textures[0]);
    script.expect({{"Gfx:IsActiveTexture(0)", "false"}});
}

TEST_F(GfxScriptTest, MatricesAndQueries) {
    // A transform applies in the space that the ones before have made: a step of 1 after a scale
    // of 2 moves x from 1 to 3, and the normal matrix has the inverse, 0.5. The projection swaps x
    // and y, so 1, 2 is read as 2, 1. Pushing works until the stack is full, 3 times for the
    // projection and 31 for the model view. After MatrixMode(5), LoadIdentity() leaves the model
    // view alone, as its 2 shows.
    script.expect({
        {"Gfx:Translate(1, 2, 3) return Gfx:GetModelViewMatrix().r3.y", "2"},
        {"Gfx:Scale(2, 2, 2) Gfx:Translate(1, 0, 0) return Gfx:GetModelViewMatrix().r3.x", "3"},
        {"Gfx:GetNormalMatrix().r0.x", "0.5"},
        {"Gfx:LoadMatrix(Mat4:Set(1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16)) return", "nil"},
        {"Gfx:MatrixMode(1) Gfx:LoadMatrix(Mat4:Set(0,1,0,0,1,0,0,0,0,0,1,0,0,0,0,1)) return Gfx.matrix_mode",
         "1"},
        {"Gfx:GetModelViewProjectionMatrix().r0.x .. Gfx:GetModelViewProjectionMatrix().r0.y", "21"},
        {"local n = 0 while Gfx:PushMatrix() do n = n + 1 end return n", "3"},
        {"Gfx:MatrixMode(0) local n = 0 while Gfx:PushMatrix() do n = n + 1 end return n", "31"},
        {"Gfx:MatrixMode(5) return Gfx:PushMatrix()", "true"},
        {"Gfx:LoadIdentity() return Gfx:GetModelViewMatrix().r0.y", "2"},
        {"Gfx:PushAttribs(3) and Gfx:PushAttribs(2) and Gfx:PushAttribs(2) and not Gfx:PushAttribs(3)",
         "true"},
        {"Gfx:GetExtension('') and Gfx:GetExtension('GL_ARB') and not Gfx:GetExtension(nil)", "true"},
        {"Gfx.config.backbuffer.width = 100 return Gfx.config.backbuffer.width", "100"},
        {"Gfx.config.version", "OpenGL ES 3.2"},
        {"Graphics.AttribBit.fAllBits .. Graphics.BeginMode.kLineLoop .. Graphics.TextureTarget.kTextureCubemap",
         "-1234067"},
    });
}

TEST_F(GfxScriptTest, WrongArgumentsAreNamed) {
    // The object before the colon is argument 1, so a script's first argument is reported as arg
    // 2, and GetFrustum(1) has two.
    script.expect({
        {"Gfx:StencilMask(-1)", "[string \"test\"]:1: number must not be negative"},
        {"Gfx:BlendFunc('x', 1)",
         "1: Error in _Gfx::BlendFunc (arg 2), expected 'BlendingFactor' got 'string'"},
        {"Gfx:BindTexture(0, nil, 1)",
         "1: Error in _Gfx::BindTexture (arg 3), expected 'TextureTarget const' got 'nil'"},
        {"Gfx:StencilFuncSeparate(0, 1, {}, 1)",
         "1: Error in _Gfx::StencilFuncSeparate (arg 4), expected 'int' got 'table'"},
        {"Gfx:LoadMatrix(nil)", "1: Error in _Gfx::LoadMatrix (arg 2), expected 'mat4 const' got 'nil'"},
        {"Gfx:ClearColor(Mat4:Identity())",
         "1: Error in _Gfx_ClearColor (arg 2), expected 'vec4 *' got 'mat4 *'"},
        {"Gfx:GetFrustum(1)", "[string \"test\"]:1: 1: Error in _Gfx::GetFrustum expected 1..1 args, got 2"},
        {"Gfx.config.backbuffer = nil return", "1: This variable is immutable"},
        {"Gfx.GetLineWidth(nil)", "0"},
    });
}

TEST_F(GfxScriptTest, ReadsWhatItCleared) {
    app_run.state = kPlay;
    script.expect({
        {"Gfx:ClearColor(Vec4:Set(1, 0, 0, 1)) Gfx:Clear(1) return Gfx:ReadPixels(5, 5).x", "255"},
        {"Gfx:ClearColor(Vec4:Set(0, 1, 0, 0)) Gfx:Clear(Graphics.ClearBuffer.fColorBufferBit) return Gfx:ReadPixels(5, 5).y",
         "255"},
    });
    app_run.state = kStop; // a transparent colour clears only while the project plays
    // Green is still there from the clear before, so the red one did nothing.
    script.expect(
        {{"Gfx:ClearColor(Vec4:Set(1, 0, 0, 0)) Gfx:Clear(1) return Gfx:ReadPixels(5, 5).y", "255"}});
}

TEST_F(GfxScriptTest, ValuesOutliveTheState) {
    script.run("config, backbuffer = Gfx.config, Gfx.config.backbuffer return");
    GfxExit();
    script.expect({
        {"userdata_type(Gfx) .. userdata_type(config) .. userdata_type(backbuffer)", "nilnilnil"},
        {"TUVO.Gfx", "nil"},
        {"backbuffer.width", "nil"},
    });
}
