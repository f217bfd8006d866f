// Drawing for tools: points, lines and triangles gather in batches, which are drawn at once over whatever is
// there, and texts are drawn right away.
//
// All of it needs a state, and the engine makes none. A native extension that wants to draw makes one:
//     dbg_state = new DbgState{.point_program = program, .font = texture};
// While there is one, scripts run in diagnostics mode, even if it is empty.
#pragma once

#include "objs/base/tuvo_dbg.h"
#include "objs/material/tuvo_shader.h"
#include "objs/texture/tuvo_texture.h"

struct DbgVertex {
    vec3 position;
    vec4 color;
};

struct DbgState {
    // All have the attribute POSITION and use the engine's matrices. What is missing isn't drawn.
    AssetUse<Shader> point_program; // also the attribute COLOR0 and the uniform POINTSIZE
    AssetUse<Shader> line_program;  // for lines that core profiles draw no wider than 1: COLOR0 and LINEWIDTH
    AssetUse<Shader> text_program; // pixels; TEXCOORD0, the uniform COLOR0 and the font's picture as SAMPLER1
    AssetUse<Texture> font;
    int32_t server_echo = 0; // a tool's own

    std::vector<DbgVertex> triangles, lines, line_strip, points;
};

void DbgFree(); // with its programs and its font

// From here on there has to be a state.
void DbgDrawBegin(); // empties the batches
void DbgDrawEnd();   // draws them, as often as it is called
// To the window, from the place of its upper left corner. Gives how far the pen came.
vec2 DbgDrawText(vec2 position, vec4 color, const char *text);

void DbgDrawPoint(vec3 point, vec4 color);
void DbgDrawLine(vec3 a, vec3 b, vec4 color);
void DbgDrawShadedLine(vec3 a, vec3 b, vec4 color_a, vec4 color_b);
void DbgDrawLineStrip(vec3 point, vec4 color); // one more point of the only strip
void DbgDrawTriangle(vec3 a, vec3 b, vec3 c, vec4 color);

void DbgDrawDashedLine(vec3 a, vec3 b, vec4 color, uint32_t dashes);
// Rises by the height times the distance halfway, along x, y or z.
void DbgDrawParabolicCurve(vec3 a, vec3 b, vec4 color, float height, uint32_t segments, uint8_t axis);
void DbgDrawBBox(const bbox &box, vec4 color);
void DbgDrawAABB(vec3 min, vec3 max, vec4 color);

// The rest lies in the space of a matrix. Angles are in degrees, from z towards x.
void DbgDrawArc(const mat4 &place, float radius, float angle, vec4 color, uint32_t segments, bool solid,
                bool close); // closing a wire arc adds its two radii
void DbgDrawDashedArc(const mat4 &place, float radius, float angle, vec4 color, uint32_t dashes);
void DbgDrawDiamond(const mat4 &place, float size, vec4 color);
void DbgDrawWirePyramid(const mat4 &place, float size, float height, vec4 color);
void DbgDrawSolidPyramid(const mat4 &place, float size, float height, vec4 color);
void DbgDrawWireBox(const mat4 &place, vec3 size, vec4 color);
void DbgDrawSolidBox(const mat4 &place, vec3 size, vec4 color);
void DbgDrawWirePlane(const mat4 &place, vec2 size, vec4 color);
void DbgDrawSolidPlane(const mat4 &place, vec2 size, vec4 color);
void DbgDrawWireCone(const mat4 &place, uint32_t segments, float height, float radius, vec4 color);
void DbgDrawSolidCone(const mat4 &place, uint32_t segments, float radius, float height, vec4 color);
void DbgDrawWireCylinder(const mat4 &place, uint32_t segments, float height, float radius, vec4 color);
void DbgDrawSolidCylinder(const mat4 &place, uint32_t segments, float height, float radius, vec4 color);
void DbgDrawWireBall(const mat4 &place, uint32_t segments, float radius, vec4 color);
void DbgDrawWireSphere(const mat4 &place, float radius, vec4 color);
void DbgDrawSolidSphere(const mat4 &place, float radius, vec4 color);

// In which the physics world draws its rays: MiscSettings.action_paths.
extern vec4 dbg_action_paths;
