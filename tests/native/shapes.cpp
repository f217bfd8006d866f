// A native extension that draws every debug shape, each in a place of its own, and looks whether it is there:
// some points of a shape are lit, others aren't. The depth is seen aslant.
#include "objs/base/tuvo_log.h"
#include "objs/math/tuvo_matrix.h"
#include "tests/drawing.h"

#include <lua.hpp>

static constexpr vec4 kWhite = {1, 1, 1, 1};
static const mat4 kPlace = mat4_identity();
static constexpr float h = 0.5f;
static constexpr bbox kBox = {{-h, -h, -h}, {h, -h, -h}, {h, h, -h}, {-h, h, -h},
                              {-h, -h, h},  {h, -h, h},  {h, h, h},  {-h, h, h}};

struct Shape {
    const char *name;
    void (*draw)();
    std::vector<vec3> lit, dark;
};

static const Shape kShapes[] = {
    {"point", [] { DbgDrawPoint({}, kWhite); }, {{0, 0, 0}}, {{0.5, 0, 0}}},
    {"line",
     [] {
         DbgDrawLine({-1, -1, 0}, {1, 1, 0}, kWhite);
     },
     {{0.5, 0.5, 0}},
     {{0.5, 0, 0}}},
    {"shaded line",
     [] {
         DbgDrawShadedLine({-1, 0, 0}, {1, 0, 0}, {}, kWhite);
     },
     {{0.5, 0, 0}},
     {{-0.99, 0, 0}, {0, 0.5, 0}}},
    {"dashed line",
     [] {
         DbgDrawDashedLine({-1, 0, 0}, {1, 0, 0}, kWhite, 2);
     },
     {{-0.75, 0, 0}, {0.25, 0, 0}, {0.75, 0, 0}},
     {{-0.25, 0, 0}}},
    {"line strip",
     [] {
         for (vec3 point : {vec3{-1, -1, 0}, vec3{0, 1, 0}, vec3{1, -1, 0}}) DbgDrawLineStrip(point, kWhite);
     },
     {{-0.5, 0, 0}, {0.5, 0, 0}},
     {{0, -1, 0}}},
    {"parabolic curve",
     [] {
         DbgDrawParabolicCurve({-1, 0, 0}, {1, 0, 0}, kWhite, 0.5, 16, 1);
     },
     {{0, 1, 0}, {-0.5, 0.75, 0}},
     {{0, 0, 0}}},
    {"triangle",
     [] {
         DbgDrawTriangle({-1, -1, 0}, {1, -1, 0}, {0, 1, 0}, kWhite);
     },
     {{0, 0, 0}},
     {{-0.8, 0.5, 0}}},
    {"wire arc",
     [] { DbgDrawArc(kPlace, 1, 90, kWhite, 32, false, true); },
     {{0.707, 0, 0.707}, {0, 0, 0.5}, {0.5, 0, 0}},
     {{0.35, 0, 0.35}, {-1, 0, 0}}},
    {"solid arc",
     [] { DbgDrawArc(kPlace, 1, 90, kWhite, 32, true, false); },
     {{0.35, 0, 0.35}},
     {{-0.35, 0, 0.35}}},
    {"dashed arc",
     [] { DbgDrawDashedArc(kPlace, 1, 360, kWhite, 4); },
     {{0.854, 0, 0.354}, {-0.854, 0, -0.354}},
     {{0.354, 0, 0.854}, {0, 0, 0}}},
    {"bbox", [] { DbgDrawBBox(kBox, kWhite); }, {{0.5, 0, 0.5}, {0, 0.5, -0.5}, {0.5, 0.5, 0}}, {{0, 0, 0}}},
    {"aabb",
     [] {
         DbgDrawAABB({-0.5, -0.5, -0.5}, {0.5, 0.5, 0.5}, kWhite);
     },
     {{0.5, 0, 0.5}, {0, 0.5, -0.5}, {0.5, 0.5, 0}},
     {{0, 0, 0}}},
    {"diamond",
     [] { DbgDrawDiamond(kPlace, 1, kWhite); },
     {{0.5, 0.5, 0}, {0, 0.5, 0.5}, {-0.5, 0, -0.5}},
     {{0, 0, 0}}},
    {"wire pyramid",
     [] { DbgDrawWirePyramid(kPlace, 1, 1, kWhite); },
     {{0.5, 0.5, 0}, {-0.5, 0, 0.5}},
     {{-0.3, -0.3, 0}}},
    {"solid pyramid", [] { DbgDrawSolidPyramid(kPlace, 1, 1, kWhite); }, {{-0.3, -0.3, 0}}, {{0.8, 0.8, 0}}},
    {"wire box",
     [] {
         DbgDrawWireBox(kPlace, {1, 1, 1}, kWhite);
     },
     {{0.5, 0, 0.5}, {0, 0.5, -0.5}, {0.5, 0.5, 0}},
     {{0, 0, 0}}},
    {"solid box",
     [] {
         DbgDrawSolidBox(kPlace, {1, 1, 1}, kWhite);
     },
     {{0, 0, 0}, {0.4, 0.4, 0.4}},
     {{1, -1, 0}}},
    {"wire plane",
     [] {
         DbgDrawWirePlane(kPlace, {1, 2}, kWhite);
     },
     {{0.5, 0, 0}, {0, -1, 0}},
     {{0, 0, 0}}},
    {"solid plane",
     [] {
         DbgDrawSolidPlane(kPlace, {1, 2}, kWhite);
     },
     {{0.4, 0.9, 0}, {-0.4, -0.9, 0}},
     {{1, 0, 0}}},
    {"wire cone",
     [] { DbgDrawWireCone(kPlace, 32, 1, 0.7, kWhite); },
     {{0.35, 0, -0.5}, {0.495, 0.495, -1}},
     {{0, 0, -1}}},
    {"solid cone",
     [] { DbgDrawSolidCone(kPlace, 32, 0.7, 1, kWhite); },
     {{0, 0, 0}, {-0.6, 0, -0.5}},
     {{1, 1, 0}}},
    {"wire cylinder",
     [] { DbgDrawWireCylinder(kPlace, 32, 1, 0.7, kWhite); },
     {{0.7, 0, 0}, {0.495, 0.495, 0.5}, {-0.495, 0.495, -0.5}},
     {{0, 0, 0}}},
    {"solid cylinder",
     [] { DbgDrawSolidCylinder(kPlace, 32, 1, 0.7, kWhite); },
     {{0, 0, 0}, {0, 0.6, 0.5}},
     {{1, -1, 0}}},
    {"wire ball",
     [] { DbgDrawWireBall(kPlace, 32, 1, kWhite); },
     {{0.707, 0.707, 0}, {0.707, 0, 0.707}, {0, 0.707, 0.707}},
     {{0, 0, 0}}},
    {"wire sphere", [] { DbgDrawWireSphere(kPlace, 1, kWhite); }, {{0, 0, 1}, {0, 0, -1}}, {{1, -1, 0}}},
    {"solid sphere", [] { DbgDrawSolidSphere(kPlace, 1, kWhite); }, {{0, 0, 0}, {0, 0, 0.9}}, {{1, -1, 0}}},
};

static constexpr int kColumns = 6;

static mat4 get_view(int index) {
    static constexpr float kWidth = 2.0f / kColumns, kHeight = 2.0f / 5;
    float x = kWidth * 0.36f, y = kHeight * 0.36f;
    return {{x, 0, 0, 0},
            {0, y, 0, 0},
            {0.4f * x, 0.4f * y, 0, 0},
            {kWidth * (float(index % kColumns) + 0.5f) - 1, kHeight * (float(index / kColumns) + 0.5f) - 1, 0,
             1}};
}

// Lines are thin, and may lie beside the very pixel.
static bool is_lit(vec3 point, const mat4 &view) {
    quad window = GfxGetViewport();
    vec3 place = Vec3MulMat4(point, view);
    uint8_t pixels[3][3][4];
    glReadPixels(int((place.x + 1) * 0.5f * float(window.width)) - 1,
                 int((place.y + 1) * 0.5f * float(window.height)) - 1, 3, 3, GL_RGBA, GL_UNSIGNED_BYTE,
                 pixels);
    for (auto &row : pixels) {
        for (auto &pixel : row) {
            if (pixel[0] > 50) return true;
        }
    }
    return false;
}

static int draw_shapes(lua_State *) {
    GfxClearColor({0, 0, 0, 1});
    GfxClear(1);
    for (int32_t mode : {1, 0}) {
        gfx->matrix_mode = mode;
        GfxLoadMatrix(mat4_identity());
    }
    int index = 0, seen = 0;
    for (const Shape &shape : kShapes) {
        mat4 view = get_view(index++);
        GfxLoadMatrix(view);
        DbgDrawBegin();
        shape.draw();
        DbgDrawEnd();
        bool is_right = true;
        for (vec3 point : shape.lit) is_right &= is_lit(point, view);
        for (vec3 point : shape.dark) is_right &= !is_lit(point, view);
        if (!is_right) LogPrint("The %s looks wrong.\n", shape.name);
        seen += is_right;
    }
    LogPrint("%d shapes are seen.\n", seen);
    return 0;
}

extern "C" int luaopen_shapes(lua_State *L) {
    StartDrawing();
    lua_register(L, "draw_shapes", draw_shapes);
    return 0;
}
