// A project with textures, and a window to draw them in.
#pragma once

#include "objs/texture/tuvo_texture.h"
#include "tests/gfx.h"
#include "tests/lib_fixture.h"

// The window comes first and goes last: records delete their OpenGL objects.
struct TextureTest : GfxWindow, LibTest {
    TextureTest() {
        asset_kinds[AssetKindIndex(kCrate)] = kind; // textures are textures here
        open_project();
        run("function new(name,kind,width,height,byte,options,pixels) "
            "if name then Lib:AddAsset(name,Asset.AssetType.kTexture) end "
            "local tex=Texture.New(name,kind) local txm=tex.texmap "
            "txm.width=width txm.height=height txm.byte=byte txm.options=options "
            "if pixels then Texmap.SetData(txm,pixels,#pixels) end return tex end");
    }

    // Closes the project, as a later run of the game finds it.
    static void reopen() {
        LibClose();
        ASSERT_EQ(LibOpen(".", 0), kLibOpened) << lib->fault;
    }

    // The colour that a shader reads from a texture: "texture(s,vec2(0.5))".
    static std::string look(const Texture *texture, const std::string &expression) {
        const char *kind = texture->sampler.target == GL_TEXTURE_3D         ? "sampler3D"
                           : texture->sampler.target == GL_TEXTURE_2D_ARRAY ? "sampler2DArray"
                           : texture->sampler.target == GL_TEXTURE_BUFFER   ? "samplerBuffer"
                                                                            : "sampler2D";
        const std::string fragment = "#version 330\nuniform " + std::string(kind) +
                                     " s; out vec4 color; void main() { color = " + expression + "; }";
        uint32_t program = LinkProgram("#version 330\nvoid main() { gl_Position = vec4("
                                       "gl_VertexID % 2 * 4 - 1, gl_VertexID / 2 * 4 - 1, 0, 1); }",
                                       fragment.c_str());
        GfxUseProgram(program);
        GfxBindTexture(0, texture->sampler.target, texture->sampler.texture_id);
        glDrawArrays(GL_TRIANGLES, 0, 3);
        GfxDeleteProgram(program);
        return ReadColor();
    }
};
