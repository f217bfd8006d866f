// Shaders and materials made by scripts, and a triangle over the whole window to draw with them.
#pragma once

#include "objs/material/tuvo_material.h"
#include "tests/texture.h"

struct Triangle {
    Triangle() {
        static constexpr vec3 kCorners[] = {{-1, -1, 0}, {3, -1, 0}, {-1, 3, 0}};
        GfxBindBuffer(GL_ARRAY_BUFFER, GfxGenBuffer());
        GfxBufferData(GL_ARRAY_BUFFER, sizeof kCorners, kCorners, GL_STATIC_DRAW);
    }

    // The colour that it gets, without alpha.
    template <class SetUp> std::string draw(SetUp set_up) const {
        glClear(GL_COLOR_BUFFER_BIT);
        set_up();
        GfxDrawArrays(GL_TRIANGLES, 0, 3);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        return ReadColor().substr(0, 6);
    }

    static constexpr VertexAttribute kPosition = {0, 3, 0};
    VertexLayout layout = {sizeof(vec3), {&kPosition, 1}};
};

struct MaterialTest : TextureTest {
    MaterialTest() {
        run("vertex=[[uniform mat4 gfx_ModelViewProjectionMatrix; attribute vec3 POSITION;"
            " void main() { gl_Position=gfx_ModelViewProjectionMatrix*vec4(POSITION,1.0); }]]\n"
            "function set(stream,text) Stream.SetData(stream,text,#text) end\n"
            "function shader(name,fragment,vertex_text)"
            " if name then Lib:AddAsset(name,Asset.AssetType.kShader) end"
            " local sha=Shader.New(name,Shader.ShaderType.kFragment)"
            " set(sha.vertex_code,vertex_text or vertex) set(sha.vertex_shader,vertex_text or vertex)"
            " set(sha.fragment_code,fragment) set(sha.fragment_shader,fragment) return sha end\n"
            "function material(name,sha)"
            " if name then Lib:AddAsset(name,Asset.AssetType.kMaterial) end"
            " local mtl=Material.New(name) mtl:SetShader(sha) return mtl end");
    }

    // With the material that scripts know by this global.
    std::string draw(const char *name = "mtl", MaterialDrawInput input = {}) {
        input.layout = triangle.layout;
        return triangle.draw([&] { MaterialDraw(global<Material>(name), input); });
    }

    Triangle triangle;
};
