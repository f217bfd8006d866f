#include "objs/material/tuvo_compute.h"
#include "tests/material.h"

// A compute shader paints the storage texture "tex" of 20 x 10 whenever its material "mtl" draws.
struct ComputeTest : MaterialTest {
    ComputeTest() {
        run(R"(
            function painter(name, text, kind)
                if name then Lib:AddAsset(name, Asset.AssetType.kShader) end
                local sha = Shader.New(name, Shader.ShaderType.kCompute)
                set(sha.fragment_code, text)
                set(sha.fragment_shader, text)
                return sha
            end
            tex = new('tex', 4, 1, 1, 4, 0))");
    }
    static std::string pixel(int x, int y) {
        const Texmap &texmap = global("tex")->texmap;
        std::string text;
        for (uint32_t i = 0; i < texmap.byte; ++i)
            text +=
                std::to_string(TexmapGetByte(texmap, uint32_t(y * texmap.width + x) * texmap.byte + i)) + ' ';
        return text;
    }
};

TEST_F(ComputeTest, PaintsEveryPixelOfItsTextures) {
    if (!gfx->compute) GTEST_SKIP() << "OpenGL has no compute shaders here.";
    run("sha=painter('sha',[[uniform float red; /* } */ void main() { // }\n"
        " if (gl_FragCoord.x == 3.0) return;\n"
        " gl_FragData[0]=vec4(red,gl_FragCoord.xy/255.0,1.0);}]])"
        "assert(sha:SetStorage(0,tex,true)) assert(sha:SetStorageSize(20,10,true)) mtl=material('mtl',sha)"
        "mtl:SetVariableFloat('red',1)");
    draw();
    EXPECT_EQ(pixel(0, 0) + pixel(19, 9) + pixel(7, 2), "255 0 0 255 255 19 9 255 255 7 2 255 ") << log();
    EXPECT_EQ(pixel(3, 5), "0 0 0 0 "); // it left this one alone
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));

    // The groups are those of the last build.
    run("sha.compute.workgroup=Vec2:Set(32,32) sha:SetStorageSize(40,40,true)");
    draw();
    EXPECT_EQ(pixel(39, 39), "255 39 39 255 ");
    run("sha:Build() sha.compute.workgroup=Vec2:Set(4,1)");
    draw();
    EXPECT_EQ(pixel(39, 39), "255 39 39 255 ");

    run("Lib:Save()");
    reopen();
    run("sha=Lib:GetShader('sha') local c=sha.compute result=c.size.x..' '..tostring(c.absolute)..c.workgroup.x..' '"
        "..sha:GetStorage(0).asset.name mtl=Lib:GetMaterial('mtl') tex=Lib:GetTexture('tex')");
    EXPECT_EQ(
        run("local c=sha.compute result=c.size.x..' '..tostring(c.absolute)..c.workgroup.x..' '..sha:GetStorage(0).asset.name"),
        "40 true4 tex")
        << log();
    draw();
    EXPECT_EQ(pixel(39, 39), "255 39 39 255 ") << log();
}

TEST_F(ComputeTest, StoresEveryKindOfImage) {
    if (!gfx->compute) GTEST_SKIP() << "OpenGL has no compute shaders here.";
    for (int byte = 1; byte <= 4; ++byte) {
        run("tex=new(nil,4,1,1," + std::to_string(byte) +
            ",0) sha=painter(nil,'void main() { gl_FragData[2]=vec4(1.0,0.0,1.0,1.0); }')"
            "assert(sha:SetStorage(2,tex,true)) sha:SetStorageSize(3,3,true) mtl=material(nil,sha)");
        draw();
        EXPECT_EQ(pixel(2, 2), std::string("255 0 255 255 ")
                                   .substr(0, size_t(byte == 1   ? 4
                                                     : byte == 2 ? 6
                                                     : byte == 3 ? 10
                                                                 : 14)))
            << byte << log();
    }
    EXPECT_EQ(
        run("local sha=painter(nil,'') result=tostring(sha:SetStorage(0,new(nil,1,1,1,4,0),false))"
            "..tostring(sha:SetStorage(9,tex,false))..tostring(Shader.New(nil,1):SetStorageSize(1,1,true))"),
        "falsefalsefalse");
}
