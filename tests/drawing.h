// A state for debug drawing, with programs and a font of its own.
#pragma once

#include "objs/debug/tuvo_dbgdraw.h"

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
}
