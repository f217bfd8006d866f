// Debug drawing, and what tools set for it.
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_world.h"
#include "objs/physics/tuvo_worldray.h"
#include "tests/drawing.h"
#include "tests/host.h"
#include "tests/package_writer.h"
#include "tests/script.h"
#include "tests/texture.h"

struct DebugTest : LibTest {
    DebugTest() {
        run("a=Vec3:Set(0,0,0) b=Vec3:Set(1,2,2) c=Vec4:Set(1,0,0,1) m=Mat4:Identity() size=Vec2:Set(1,1) zeros={} "
            "for i=1,24 do zeros[i]=0 end box=BBox:Set(unpack(zeros))");
    }
    // How many triangles, lines, points of the strip and points it adds.
    static std::string draw(const std::string &call) {
        DbgDrawBegin();
        run("Dbg:" + call);
        std::string text;
        for (size_t count : {diagnostics.triangles.size() / 3, diagnostics.lines.size() / 2,
                             diagnostics.line_strip.size(), diagnostics.points.size()})
            text += std::to_string(count) + ' ';
        return text;
    }
};

TEST_F(DebugTest, ShapesAreMadeOfLinesAndTriangles) {
    const std::pair<const char *, const char *> cases[] = {
        {"DrawLine(a,b,c)", "0 1 0 0 "},
        {"DrawShadedLine(a,b,c,c)", "0 1 0 0 "},
        {"DrawLineStrip(a,c)", "0 0 1 0 "},
        {"DrawPoint(a,c)", "0 0 0 1 "},
        {"DrawTriangle(a,b,b,c)", "1 0 0 0 "},
        {"DashedLine(a,b,c,4)", "0 5 0 0 "},
        {"DashedLine(a,b,c,0)", "0 1 0 0 "},
        {"DrawParabolicCurve(a,b,c,1,4,1)", "0 4 0 0 "},
        {"DrawParabolicCurve(a,b,c,1,0,9)", "0 1 0 0 "},
        {"DrawArc(m,1,90,c,4,false,false)", "0 1 0 0 "},
        {"DrawArc(m,1,400,c,4,false,true)", "0 4 0 0 "},
        {"DrawArc(m,1,359.9,c,4,false,true)", "0 6 0 0 "},
        {"DrawArc(m,1,180,c,4,0,0)", "2 0 0 0 "}, // every number is true
        {"DrawArc(m,1,180,c,0,false,true)", "0 3 0 0 "},
        {"DrawArc(m,1,0/0,c,4,true,true)", "1 0 0 0 "},
        {"DrawDashedArc(m,1,360,c,4)", "0 4 0 0 "},
        {"DrawDashedArc(m,1,-90,c,4)", "0 0 0 0 "},
        {"DrawBBox(box,c)", "0 12 0 0 "},
        {"DrawAABB(a,b,c)", "0 12 0 0 "},
        {"DrawDiamond(m,1,c)", "0 12 0 0 "},
        {"DrawWirePyramid(m,1,1,c)", "0 8 0 0 "},
        {"DrawSolidPyramid(m,1,1,c)", "6 0 0 0 "},
        {"DrawWireBox(m,b,c)", "0 12 0 0 "},
        {"DrawSolidBox(m,b,c)", "12 0 0 0 "},
        {"DrawWirePlane(m,size,c)", "0 4 0 0 "},
        {"DrawSolidPlane(m,size,c)", "2 0 0 0 "},
        {"DrawWireCone(m,8,1,1,c)", "0 12 0 0 "},
        {"DrawSolidCone(m,10,1,1,c)", "10 0 0 0 "},
        {"DrawWireCylinder(m,10,1,1,c)", "0 24 0 0 "},
        {"DrawSolidCylinder(m,3,1,1,c)", "12 0 0 0 "},
        {"DrawWireBall(m,8,1,c)", "0 24 0 0 "},
        {"DrawWireSphere(m,1,c)", "0 720 0 0 "},
        {"DrawSolidSphere(m,1,c)", "240 0 0 0 "},
    };
    for (auto [call, counts] : cases) EXPECT_EQ(draw(call), counts) << call;
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr(">>")));

    // However far they go, angles end.
    run("Dbg:DrawBegin() Dbg:DrawDashedArc(m,1,1e30,c,11)");
    EXPECT_GT(diagnostics.lines.size(), 1000u);
    diagnostics.lines = {};
}

TEST_F(DebugTest, WithoutAStateScriptsDrawNothing) {
    dbg_state = nullptr;
    ExpectScripts({
        {"Dbg:DrawSolidSphere(m,1,c) Dbg:DrawEnd() Dbg.server_echo=5 return Dbg.server_echo", "-1"},
        {"Dbg.DrawLine(nil,a,b,c) return", "nil"},
        {"Dbg:DrawLine(a,b)", "[string \"test\"]:1: 1: Error in _Dbg::DrawLine expected 4..4 args, got 3"},
        {"Dbg:DashedLine(a,b,c,-1) return", "[string \"test\"]:1: number must not be negative"},
        {"TUVO.Dbg=1 return", "1: This variable is immutable"},
    });
    dbg_state = &diagnostics;
    ExpectScripts({{"Dbg.server_echo=5.7 return Dbg.server_echo", "5"}});
    diagnostics.server_echo = 0;
}

TEST_F(DebugTest, Settings) {
    ExpectScripts({
        {"MiscSettings.text.x+MiscSettings.text.w+GenericSettings.line_width", "0"},
        {"GenericSettings.smooth_lines", "false"},
        {"GenericSettings.smooth_lines=0 return GenericSettings.smooth_lines", "true"},
        {"GenericSettings.line_width=-2.9 return GenericSettings.line_width", "-2"},
        {"ManipulatorSettings.size='7' return ManipulatorSettings.size", "7"},
        {"NavigationSettings.zone_alpha=0.1 return NavigationSettings.zone_alpha", "0.10000000149012"},
        {"kept=ObjectSettings.pivot kept.x=1 return ObjectSettings.pivot.x", "1"},
        {"c.x=3 ObjectSettings.pivot=c c.x=4 return ObjectSettings.pivot.x", "3"},
        {"CameraSettings.POV=c return LightSourceSettings.POV.x", "0"},
        {"OccluderSettings.occluded.x+OccluderSettings.color.x", "0"},
        {"MiscSettings.text=5 return",
         "1: Error in _MiscSettings::text (arg 2), expected 'vec4 *' got 'number'"},
        {"SkeletalMeshSettings.joints_size='x' return",
         "1: Error in _SkeletalMeshSettings::joints_size (arg 2), expected 'float' got 'string'"},
        {"TUVO.MiscSettings=1 return", "1: This variable is immutable"},
        {"userdata_equals(TUVO.MiscSettings,MiscSettings)", "true"},
        {"userdata_equals(ObjectSettings,MiscSettings)", "false"},
        {"Scene.DebugShapes.fDrawRegions", "1024"},
        {"Scene.DebugBounds.fDrawBoundsSelected", "64"},
        {"Scene.DebugRelations.fDrawRelationshipsSelected", "8"},
        {"Scene.DebugMisc.fDrawMisc+Scene.DebugMisc.fDrawOccluded", "17"},
        {"Scene.DebugMisc.fDrawMiscSelected", "2048"},
        {"Scene.DebugMisc.fDrawMisc=1 return", "1: This variable is immutable"},
    });
}

// A drawer of Bullet's asks for it.
TEST_F(DebugTest, TheWorldShowsItsRays) {
    WorldNew();
    WorldRay *ray = WorldAddSingleRaycast(app_world);
    ray->ray_to = {1, 2, 3};
    run("MiscSettings.action_paths=Vec4:Set(0,1,0,1)");
    DbgDrawBegin();
    for (btActionInterface *action : app_world->bullet->dynamics.actions()) action->debugDraw(nullptr);
    ASSERT_EQ(diagnostics.points.size(), 2u);
    ASSERT_EQ(diagnostics.lines.size(), 2u);
    EXPECT_EQ(diagnostics.lines[1].position, (vec3{1, 2, 3}));
    EXPECT_EQ(diagnostics.lines[1].color, (vec4{0, 1, 0, 1}));
    DbgDrawBegin();
    WorldFree();
}

struct DebugDrawTest : TextureTest {
    DebugDrawTest() {
        StartDrawing();
        glClear(GL_COLOR_BUFFER_BIT);
    }
    ~DebugDrawTest() override { DbgFree(); }
};

TEST_F(DebugDrawTest, BatchesAreDrawnUntilTheyAreEmptied) {
    DbgDrawTriangle({-1, -1, 0}, {-1, 3, 0}, {3, -1, 0}, {1, 0, 0, 1}); // seen from behind
    GfxDisable("kDepthMask");
    GfxEnable("kCullFace");
    DbgDrawEnd();
    EXPECT_EQ(ReadColor(), "ff0000ff");
    EXPECT_TRUE(glIsEnabled(GL_CULL_FACE));
    glClear(GL_COLOR_BUFFER_BIT);
    DbgDrawEnd();
    EXPECT_EQ(ReadColor(), "ff0000ff");

    // Colours blend, points over lines over triangles.
    DbgDrawLine({-1, 0.01f, 0}, {1, 0.01f, 0}, {0, 1, 0, 1});
    DbgDrawEnd();
    EXPECT_EQ(ReadColor(), "00ff00ff");
    DbgDrawPoint({0.01f, 0.01f, 0}, {0, 0, 1, 0.2f});
    DbgDrawEnd();
    EXPECT_EQ(ReadColor().substr(0, 6), "00cc33");
    glClear(GL_COLOR_BUFFER_BIT);
    DbgDrawBegin();
    DbgDrawEnd();
    EXPECT_EQ(ReadColor().substr(0, 6), "000000");
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST_F(DebugDrawTest, WideLinesHaveAProgramOfTheirOwn) {
    dbg_state->line_program = DrawingProgram(
        "attribute vec3 POSITION; attribute vec4 COLOR0; uniform float LINEWIDTH; varying vec4 color;"
        "void main() { color = COLOR0 * LINEWIDTH * 0.25; gl_Position = vec4(POSITION, 1.0); }",
        "varying mediump vec4 color; void main() { gl_FragColor = color; }");
    DbgDrawLine({-1, 0.01f, 0}, {1, 0.01f, 0}, {0, 1, 0, 4});
    gfx->state.current.now().line_width = 2;
    DbgDrawEnd();
    EXPECT_EQ(ReadColor().substr(0, 6), "008000");
    gfx->state.current.now().line_width = 1;
    DbgDrawEnd();
    EXPECT_EQ(ReadColor().substr(0, 6), "00ff00");
}

// The window is 64 pixels high.
TEST_F(DebugDrawTest, TextStandsInTheWindow) {
    vec2 pen = DbgDrawText({4, 0}, {1, 0, 0, 1}, " !\n!! \t\200");
    EXPECT_EQ(pen, (vec2{24, -20}));
    auto get_red = [](int x, int y) {
        uint8_t pixel[4];
        glReadPixels(x, 63 - y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
        return pixel[0];
    };
    EXPECT_EQ(get_red(10, 15), 0); // a space
    EXPECT_EQ(get_red(19, 15), 255);
    EXPECT_EQ(get_red(19, 25), 0);
    EXPECT_EQ(get_red(9, 35), 255);
    EXPECT_EQ(get_red(20, 35), 255);
    EXPECT_EQ(DbgDrawText({0, 0}, {}, ""), vec2());
    EXPECT_EQ(DbgDrawText({0, 100}, {}, "!!\n!"), vec2()); // below the window
    ExpectScripts({{"text=Dbg:DrawText(Vec2:Set(0,0),Vec4:Set(0,0,0,0),'!') return text.x", "12"}});
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

struct NativeToolTest : testing::Test, TestFolder {};

TEST_F(NativeToolTest, DrawsEveryShapeInTheGame) {
    std::string source = kSourceFolder.string();
    ASSERT_EQ(RunCommands("c++ -std=c++20 -shared -fPIC -I'" + source +
                          "' $(pkg-config --cflags lua5.1-c++ glew) '" + source +
                          "/tests/native/shapes.cpp' -o shapes.so"),
              "");
    PackageWriter package;
    package.add(".conf", "Lib:AddExternalFile(4,'extern/shapes.so') App.startup_scene=100 "
                         "App.handler:AddThread('thread'):SetScript(Lib:GetScript('game'))");
    package.add("extern/shapes.so", read("shapes.so"));
    package.add(
        "game@10.scr",
        "local scr=Script.New('game') scr:Build() scr.source:SetData("
        "'function OnDisplay() if not drawn then draw_shapes() end drawn=true App:Stop() end',0) scr:Build()");
    package.add("start@100.scn", "Scene.New('start')");
    package.store("Untitled.tvb");
    EXPECT_EQ(PlayFolder("."), "26 shapes are seen.\n");
}
