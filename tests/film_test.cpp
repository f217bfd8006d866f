// A screen in a room plays a film, and a camera films the screen. The real host plays the project.
#include "tests/film.h"
#include "tests/folder.h"
#include "tests/host.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::HasSubstr;

// Each test plays the folder twice: the constructor's run makes and saves the project, the test's
// own run then plays it with other settings. The folder is a base, so it is the working folder
// before the constructor writes the film.
struct FilmedFilmTest : testing::Test, TestFolder {
    FilmedFilmTest() {
        // The settings are Lua that builds two places in one scene. At x = 0 on layer 1 a square
        // shows the film, and the camera "filming" draws it into the texture "target". At x = 10
        // on layer 2 another square shows that texture, and the camera "watching" looks at it.
        // Mask 3 of the scene holds both layers. The cameras stand straight before the middle of
        // their squares, so the middle of the window shows the middle of the film, where the grey
        // tells the frame.
        write("film.ogv", EncodeFilm());
        // Makes the project and saves it.
        std::string made = play(R"(
            local function new(kind, text, ...)
                Lib:AddAsset(text, Asset.AssetType["k" .. kind])
                return _G[kind].New(text:match("[^@]+"), ...)
            end
            local film = new("VideoBuffer", "film@2")
            film.stream:Load("../film.ogv")
            film:BuildInfo()
            film:BuildKeyframeList()
            local screen = new("Texture", "screen@3", Texture.TextureType.kVideo)
            screen.data.video.auto_loop = true
            screen.data.video:SetVideoBuffer(film, Video.Quality.kTrueColor)
            local target = new("Texture", "target@4", Texture.TextureType.kAttachment)
            target.texmap.width, target.texmap.height, target.texmap.byte = 256, 256, 3

            local shader = new("Shader", "plain@5", 1)
            local vertex = [=[uniform mat4 gfx_ModelViewProjectionMatrix; attribute vec3 POSITION;
                attribute vec2 TEXCOORD0; varying vec2 place; void main() { place = TEXCOORD0;
                gl_Position = gfx_ModelViewProjectionMatrix * vec4(POSITION, 1.0); }]=]
            local fragment = [=[uniform sampler2D SAMPLER0; varying vec2 place;
                void main() { gl_FragColor = vec4(texture2D(SAMPLER0, place).rgb, 1.0); }]=]
            for _, str in ipairs{shader.vertex_code, shader.vertex_shader} do Stream.SetData(str, vertex, #vertex) end
            for _, str in ipairs{shader.fragment_code, shader.fragment_shader} do
                Stream.SetData(str, fragment, #fragment)
            end
            local function paint(text, texture)
                local material = new("Material", text)
                material:SetShader(shader)
                material:AddSamplerSlot()
                material:SetTexture(0, texture)
                return material
            end

            local square = new("Mesh", "square@6")
            local geometry = square.geometry
            geometry:AllocVertexArray(4, false, false, false, 1, false, 0)
            geometry:AllocPrimitives(1, 6)
            geometry:SetPrimitive(0, "all", 4, 6)
            geometry.element_array = {0, 1, 2, 0, 2, 3}
            local vertices = geometry.vertex_array
            for i, at in ipairs{{0, 0}, {1, 0}, {1, 1}, {0, 1}} do
                vertices[i].position = Vec3:Set(2 * at[1] - 1, 2 * at[2] - 1, 0)
                vertices[i].texcoord0 = Vec2:Set(at[1], at[2])
            end
            geometry.vertex_array = vertices
            geometry:CalculateLocalBounds()
            geometry:BuildVertexData()

            local scene = new("Scene", "room@1")
            local function show(text, x, layer, material)
                local mesh = scene:AddStaticMesh(text)
                mesh:AddLOD()
                mesh:SetMesh(0, square)
                mesh:SetMaterial(0, layer, 0, material)
                mesh.object.visible, mesh.object.location = true, Vec3:Set(x, 0, 0)
                mesh.object.renderlayer_mask = 0
                mesh.object.renderlayer_mask = layer
            end
            local function film_from(text, x, layer)
                local camera = scene:AddCamera(text, Camera.LensType.kPerspective)
                camera.fov, camera.clip_start, camera.clip_end = 60, 0.1, 100
                camera.object.visible, camera.object.location = true, Vec3:Set(x, 0, 2)
                scene:AddRenderLayer(text, layer):SetCamera(camera)
                return camera
            end
            show("screen", 0, 1, paint("film@7", screen))
            show("wall", 10, 2, paint("target@8", target))
            local buffer = film_from("filming", 0, 1):AddFrameBuffer()
            buffer:SetSize(256, 256, true)
            buffer:SetStorage(false, true, false)
            assert(buffer:SetColorTexture(0, target, 0))
            film_from("watching", 10, 2)
            scene.active, scene.visible, scene.renderlayer_mask = true, true, 3
            assert(Lib:Save()))");
        // These settings name no startup scene, so the host ends with this message once it has run
        // them. The tests name one in their own settings.
        EXPECT_THAT(made, HasSubstr("doesn't play without a startup scene"));
    }

    // Replaces the settings of the project, so nothing from the text of an earlier run is run
    // again; what has to last must have been saved with Lib:Save. Gives what the host printed.
    static std::string play(const std::string &settings) {
        write("Untitled.tvb/.conf", settings);
        return PlayFolder(".");
    }
};

// Reads the number of the film's frame off the window, after it has gone through both cameras.
// This checks seeking forwards, backwards and to the last frame, and then that the film starts
// over by itself.
TEST_F(FilmedFilmTest, IsSeenWhereAnotherCameraLooks) {
    // OnDisplay is a coroutine, so each call goes on where the last one yielded and wait(3) lets
    // three displays pass before a pixel is read. seen() repeats the formula of FilmFrame and has
    // to change along with it. A round is counted when the number falls, as from 39 to 0. That
    // loop has no limit of its own: it ends only because auto_loop was set on the screen.
    write("Untitled.tvb/watch@20.scr", R"(
        local scr = Script.New("watch")
        scr.source:SetData([=[
            local film
            local function seen()
                local size = Gfx:GetViewport()
                return math.floor((Gfx:ReadPixels(size.width / 2, size.height / 2).x * 219 / 255 + 1) / 3)
            end
            local function wait(frames) for _ = 1, frames do coroutine.yield() end end
            OnDisplay = coroutine.wrap(function()
                film = Lib:GetTexture("screen").data.video
                wait(3)
                local frames = {seen()}
                for _, frame in ipairs{25, 3, 39} do
                    film:SeekFrame(frame)
                    wait(3)
                    frames[#frames + 1] = seen()
                end
                print("frames " .. table.concat(frames, " "))
                film:Play()
                local rounds, last = 0, seen()
                while rounds < 2 do
                    wait(1)
                    local frame = seen()
                    if frame < last then rounds = rounds + 1 end
                    last = frame
                end
                print("played twice")
                App:Stop()
            end)
        ]=], 0)
        scr:Build())");
    std::string printed = play(R"(
        App.startup_scene = 1
        local thread = App.handler:AddThread("")
        thread:SetScript(Lib:GetScript("watch"))
        thread.enabled = true)");
    // 0 is what shows before any seek, and 39 is the last of 40 frames. Keyframes are asked for
    // every 16 frames, so a seek that stopped at a keyframe could show 16 instead of 25.
    EXPECT_THAT(printed, HasSubstr("frames 0 25 3 39\n"));
    EXPECT_THAT(printed, HasSubstr("played twice"));
}

// Its text asks for the film first, and then for much else.
TEST_F(FilmedFilmTest, BeginsWithItsLevel) {
    // Starts the film and then holds up its own loading until 60 more frames have passed. The loop
    // can end only while the app goes on counting frames, so the scene has to load beside them.
    write("Untitled.tvb/late@21.scn", R"(
        Scene.New("late")
        local paint = Lib:GetMaterial("film")
        Lib:GetTexture("screen").data.video:Play()
        local start = App.stats.frame
        while App.stats.frame < start + 60 do end)");
    // The counter stays 0 until the scene is there, so the request is repeated at each update
    // until then. The first update that finds the scene prints where the film stands. After 600
    // updates the script gives up, so that a film that never moves fails the test instead of
    // holding it.
    write("Untitled.tvb/game@22.scr", R"(
        local scr = Script.New("game")
        scr.source:SetData([=[
            local frames = 0
            function OnUpdate()
                if frames == 0 then App:LoadScene("late", true) end
                if frames == 0 and not App:GetScene("late") then return end
                local film = Lib:GetTexture("screen").data.video
                if frames == 0 then print("first frame: " .. film:GetPlaybackFrame()) end
                frames = frames + 1
                if film:GetPlaybackFrame() > 3 then print("it plays") end
                if film:GetPlaybackFrame() > 3 or frames == 600 then App:Stop() end
            end]=], 0)
        scr:Build())");
    // The film was told to play long before the scene was ready, yet it must stand at 0 when the
    // scene appears, and move on from there.
    EXPECT_THAT(play("App.startup_scene = 1 App.handler:AddThread('game'):SetScript(Lib:GetScript('game'))"),
                testing::AllOf(HasSubstr("first frame: 0\n"), HasSubstr("it plays\n")));
}
