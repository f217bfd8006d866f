// The project in demo/, played in the real host. What a test asks of the picture, a script asks that the test
// adds to a copy of the project.
#include "tests/folder.h"
#include "tests/host.h"
#include "tests/package_writer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>
#include <sstream>
#include <vector>

// What is to be seen at a place of the scene.
struct Look {
    int x, y; // in pixels from the lower left
    int red, green, blue;

    int light() const { return red + green + blue; }
};

struct DemoTest : testing::Test, TestFolder {
    DemoTest() {
        std::filesystem::copy(kSourceFolder / "demo", ".", std::filesystem::copy_options::recursive);
        settings = read(kSettings);
    }

    // Gives what is printed. The script hears the App's events and has two functions:
    //     project(place)    where a place of the scene is on the screen, in pixels from the lower left
    //     holds(seconds)    stops the App's time there; true once the picture shows that moment
    std::string play(const std::string &code) {
        write("Untitled.tvb/test@999.scr", R"(
            local scr = Script.New("test")
            scr.source:SetData([=[
                function project(place)
                    local eye = App:GetScene("orrery"):GetObject("camera").data.camera
                    local at = Math:Project(place.x, place.y, place.z, eye.view_matrix, eye.projection_matrix,
                                            Gfx:GetViewport())
                    return math.floor(at.x), math.floor(at.y)
                end
                local frames = 0
                function holds(seconds)
                    App.stats.time_scale, App.stats.app_time, frames = 0, seconds, frames + 1
                    return frames > 3 -- what scripts turn in one frame is placed in the next
                end )" + code + R"(
            ]=], 0)
            scr:Build())");
        write(kSettings, settings + R"(
            local test = App.handler:AddThread("")
            test:SetScript(Lib:GetScript("test"))
            test.enabled = true)");
        if (ships) pack();
        return PlayFolder(".");
    }

    // Puts a package in the place of the folder.
    static void pack() {
        PackageWriter package;
        for (const auto &entry : std::filesystem::recursive_directory_iterator("Untitled.tvb")) {
            if (!entry.is_regular_file()) continue;
            std::string path = entry.path();
            package.add(path.substr(path.find('/') + 1), read(path));
        }
        std::filesystem::remove_all("Untitled.tvb");
        package.store("Untitled.tvb");
    }

    // Runs more settings without a startup scene, so that the library can be written. Gives what is printed
    // before the notice that there is nothing to play.
    std::string work(const std::string &code) {
        write(kSettings, settings + "App.startup_scene = 0\n" + code);
        std::string printed = PlayFolder(".");
        EXPECT_THAT(printed, testing::EndsWith("to the uid of a scene.\n"));
        return printed.substr(0, printed.find("\"Untitled.tvb\" doesn't play"));
    }

    void save_all(const char *precompile) {
        EXPECT_EQ(work(std::string("Lib.precompile = ") + precompile + R"(
            Lib:GetScene("orrery")
            for _, type in ipairs{"Scene", "Material", "Shader", "Texture", "Mesh", "Skeleton", "Script",
                                "ParticleNetwork"} do
                type = Asset.AssetType["k" .. type]
                for i = 0, Lib:GetAssetCount(type) - 1 do Asset.Save(Lib:GetAssetAt(type, i)) end
            end)"),
                  "");
    }

    std::map<std::string, Look> look(int seconds) {
        std::string printed =
            play("function OnDisplay() if not holds(" + std::to_string(seconds) + R"() then return end
            local scene, places = App:GetScene("orrery"), {paper = Vec3:Set(2.5, -2.5, 0), far = Vec3:Set(9, 60, 0)}
            for _, name in ipairs{"globe", "venus", "earth", "mars", "saturn"} do
                places[name] = Vec4:ToVec3(scene:GetObject(name).model_matrix.r3)
            end
            -- Where the line from the lamp through Venus meets the table.
            local lamp, way = places.globe, Vec3:Sub(places.venus, places.globe)
            places.shadow = Vec3:Add(lamp, Vec3:Mulf(way, lamp.z / -way.z))
            for name, place in pairs(places) do
                local x, y = project(place)
                local color = Gfx:ReadPixels(x, y)
                print(("seen %s %d %d %d %d %d"):format(name, x, y, color.x, color.y, color.z))
            end
            App:Stop()
        end)");
        std::map<std::string, Look> looks;
        for (size_t at = 0; (at = printed.find("seen ", at)) != printed.npos; ++at) {
            char name[32];
            Look seen;
            sscanf(printed.c_str() + at, "seen %31s %d %d %d %d %d", name, &seen.x, &seen.y, &seen.red,
                   &seen.green, &seen.blue);
            looks[name] = seen;
        }
        return looks;
    }

    // The colours of places all over the screen at a moment.
    std::vector<std::string> picture() {
        std::istringstream printed(play(R"(function OnDisplay() if not holds(7) then return end
            for y = 30, 1080, 60 do
                for x = 30, 1920, 60 do
                    local color = Gfx:ReadPixels(x, y)
                    io.stderr:write(("#%02x%02x%02x "):format(color.x, color.y, color.z))
                end
            end
            App:Stop()
        end)"));
        std::vector<std::string> colors;
        for (std::string word; printed >> word;) {
            if (word[0] == '#') colors.push_back(word);
        }
        EXPECT_EQ(colors.size(), 32u * 18u);
        return colors;
    }

    static constexpr char kSettings[] = "Untitled.tvb/.conf";
    std::string settings;
    bool ships = false; // as a package
};

TEST_F(DemoTest, ShowsALitClockworkThatMoves) {
    auto first = look(2), later = look(8);
    ASSERT_EQ(first.size(), 8u);
    EXPECT_GT(first["globe"].light(), 690);
    EXPECT_LT(first["far"].light(), 120);
    const Look &paper = first["paper"], &mars = first["mars"], &earth = first["earth"];
    EXPECT_TRUE(paper.red > paper.green && paper.green > paper.blue && paper.light() > 300);
    EXPECT_GT(mars.red, mars.green + mars.blue);
    EXPECT_GT(earth.green + earth.blue, 2 * earth.red);
    EXPECT_LT(first["shadow"].light(), paper.light() / 2);

    // The nearer a planet is to the lamp, the farther it gets.
    auto way = [&](const char *name) {
        return std::hypot(first[name].x - later[name].x, first[name].y - later[name].y);
    };
    EXPECT_GT(way("venus"), 100);
    EXPECT_GT(way("earth"), 100);
    EXPECT_GT(way("saturn"), 30);
    EXPECT_EQ(way("globe"), 0);
}

// As text, then as the binary chunks that a project may ask for.
TEST_F(DemoTest, LooksTheSameOnceItIsSaved) {
    std::vector<std::string> before = picture();
    for (const char *precompile : {"false", "true"}) {
        std::string old_shader = read("Untitled.tvb/shaders/matte@22.sha");
        save_all(precompile);
        EXPECT_NE(read("Untitled.tvb/shaders/matte@22.sha"), old_shader);
        EXPECT_EQ(picture(), before);
    }
}

// Half a beat of the wings takes 0.2 seconds.
TEST_F(DemoTest, AMothFliesRoundTheLampAndACopyGoesItsOwnWay) {
    const char *watch = R"(
        local scene, moth
        local seen = "seen:"
        local function look(name, place)
            local color = Gfx:ReadPixels(project(place))
            if color.x + color.y + color.z > 180 then seen = seen .. " " .. name end
        end

        local function look_beside_lamp()
            look("left", Vec3:Set(-1.9, 0, 4.45))
            look("right", Vec3:Set(1.9, 0, 4.45))
        end

        -- The middle of the left wing at both ends of a beat.
        local function look_at_wing(moth)
            look("up", Vec3:MulMat4(Vec3:Set(-0.5, 0.1, 0.47), moth.model_matrix))
            look("down", Vec3:MulMat4(Vec3:Set(-0.62, 0.1, -0.21), moth.model_matrix))
        end

        local function wait_until(seconds)
            for _ = 1, 4 do
                holds(seconds)
                coroutine.yield()
            end
            seen = seen .. ","
        end

        OnDisplay = coroutine.wrap(function()
            scene = App:GetScene("orrery")
            moth = scene:GetObject("moth")
            wait_until(0)
            look_beside_lamp()
            wait_until(0.8)
            look_at_wing(moth)
            wait_until(1)
            look_at_wing(moth)

            local perch = scene:AddEmpty("perch")
            perch.visible, perch.scale, perch.location = true, Vec3:Set(1, 1, 1), Vec3:Set(-4, 0, 4.35)
            local flags = Object.ObjectSaveFlags
            local copy = moth:Duplicate(flags.fRename + flags.fData + flags.fAnimations)
            copy:Attach(perch, nil)
            local actions = {moth.animation:GetAction("fly"), moth.animation:GetAction("beat")}
            for _, action in ipairs(actions) do action:Pause() end
            for _, seconds in ipairs{1.2, 1.4} do
                wait_until(seconds)
                look_at_wing(moth)
                look_at_wing(copy)
            end

            for _, action in ipairs(actions) do action:Play() end
            copy.visible = false
            wait_until(6.4)
            look_beside_lamp()
            print(seen)
            App:Stop()
        end))";
    const char *expected = "seen:, right, up, down, down down, down up, left";
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
    save_all("false");
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
}

// Above the lamp, where nothing else is bright.
TEST_F(DemoTest, TheLampGivesOffSparksThatRiseAndRedden) {
    const char *watch = R"(
        local sparks, reds -- in the lower half and in the upper one

        local function count_sparks()
            local left, bottom = project(Vec3:Set(-0.6, 0, 5.25))
            local right, top = project(Vec3:Set(0.6, 0, 6.25))
            for y = bottom, top, 2 do
                local part = y < (bottom + top) / 2 and 1 or 2
                for x = left, right, 2 do
                    local color = Gfx:ReadPixels(x, y)
                    if color.x > 190 then sparks[part] = sparks[part] + 1 end
                    if color.x > 190 and color.y < 110 then reds[part] = reds[part] + 1 end
                end
            end
        end

        OnDisplay = coroutine.wrap(function()
            sparks, reds = {0, 0}, {0, 0}
            for frame = 1, 40 do
                holds(frame / 10)
                coroutine.yield()
                if frame > 34 then count_sparks() end
            end
            local rise, redden = sparks[1] > 0 and sparks[2] > 0, reds[1] / sparks[1] < reds[2] / sparks[2]
            App:GetScene("orrery"):GetObject("sparks").data.particlesystem:Stop()
            holds(4.1)
            coroutine.yield()
            sparks = {0, 0}
            count_sparks()
            print(("seen: %s %s %d"):format(tostring(rise), tostring(redden), sparks[1] + sparks[2]))
            App:Stop()
        end))";
    const char *expected = "seen: true true 0";
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
    save_all("false");
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
}

TEST_F(DemoTest, LooksTheSameFromAPackage) {
    std::vector<std::string> before = picture();
    ships = true;
    EXPECT_EQ(picture(), before);
}

TEST_F(DemoTest, TheWorkshopMakesTheMeshesAndTextures) {
    std::vector<std::string> before = picture();
    for (const char *folder : {"Untitled.tvb/meshes", "Untitled.tvb/textures"})
        std::filesystem::remove_all(folder);
    EXPECT_EQ(work("dofile('../workshop.lua')"), "");
    EXPECT_EQ(picture(), before);
}

TEST_F(DemoTest, ThePlayerGoesToAPlanetLooksAroundAndStartsTheClockwork) {
    EXPECT_THAT(play(R"(
        local has_acted = false
        function OnUpdate()
            local scene = App:GetScene("orrery")
            local view, camera = scene:GetObject("view"), scene:GetObject("camera")
            if not has_acted and holds(1) then
                local x, y = project(scene:GetObject("saturn").model_matrix.r3)
                os.execute(("xdotool mousemove %d %d click 1 key Left key space"):format(x, 1080 - y))
                has_acted = true
            end
            if App.stats.time_scale == 1 and camera.location.z < 6 and view.rotation.z < -14 then
                print("arrived")
                App:Stop()
            end
        end)"),
                testing::HasSubstr("arrived"));
}
