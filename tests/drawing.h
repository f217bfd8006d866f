// A state for debug drawing, with programs and a font of its own.
#pragma once

#include "objs/debug/tuvo_dbgdraw.h"
#include "objs/texture/tuvo_font.h"

inline Shader *DrawingProgram(const char *vertex, const char *fragment) {
    Shader *shader = ShaderNew(nullptr, 1);
    StreamSetData(&shader->vertex_shader, vertex);
    StreamSetData(&shader->fragment_shader, fragment);
    ShaderBuild(shader);
    return shader;
}

inline void StartDrawing() {
    dbg_state = new DbgState;
    dbg_state->point_program =
        DrawingProgram("uniform mat4 gfx_ModelViewProjectionMatrix; uniform float POINTSIZE;"
                       "attribute vec3 POSITION; attribute vec4 COLOR0; varying vec4 color;"
                       "void main() { color = COLOR0; gl_PointSize = POINTSIZE;"
                       " gl_Position = gfx_ModelViewProjectionMatrix * vec4(POSITION, 1.0); }",
                       "varying mediump vec4 color; void main() { gl_FragColor = color; }");
    dbg_state->text_program = DrawingProgram(
        "uniform vec4 gfx_Viewport; attribute vec2 POSITION; attribute vec2 TEXCOORD0; varying vec2 texcoord;"
        "void main() { texcoord = TEXCOORD0;"
        " gl_Position = vec4(POSITION / gfx_Viewport.zw * 2.0 - 1.0, 0.0, 1.0); }",
        "uniform sampler2D SAMPLER1; uniform mediump vec4 COLOR0; varying mediump vec2 texcoord;"
        "void main() { gl_FragColor = COLOR0 * texture2D(SAMPLER1, texcoord).r; }");

    // The one letter '!' is a square of 10 pixels in lines of 20.
    Texture *texture = TextureNew(nullptr, TextureType::kFont);
    texture->texmap.width = texture->texmap.height = texture->texmap.byte = 1;
    TexmapSetData(&texture->texmap, "\xff");
    Font *font = TextureGetData<Font>(texture);
    font->size = 20;
    font->ascii_start = ' ';
    font->ascii_count = 2;
    font->glyphs = {{.advance = 10}, {0, 0, 10, 10, 0, 1, 0, 1, 12}};
    dbg_state->font = texture;
}
