// The project in demo/, played in the real host. What a test asks of the picture, a script asks that the test
// adds to a copy of the project.
#include "tests/folder.h"
#include "tests/hearing.h"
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
        StartDisplay("960x540"); // drawn by the processor, and a picture like any other
        std::filesystem::copy(kSourceFolder / "demo", ".", std::filesystem::copy_options::recursive);
        settings = read(kSettings);
    }

    // Gives what is printed. The script hears the App's events and knows some functions:
    //     project(place)    where a place of the scene is on the screen, in pixels from the lower left
    //     click(x, y)       a click there
    //     holds(seconds)    stops the App's time there; true once the picture shows that moment
    //     wait_until(seconds)  the same within a coroutine
    //     show(is_seen)     whether the next frames are drawn, which takes longest
    // The opening shot is over, unless the script sets "opens".
    std::string play(const std::string &code) {
        write("Untitled.tvb/test@999.scr", R"(
            local scr = Script.New("test")
            scr.source:SetData([=[
                math.randomseed(1) -- the same sparks each time: one may cover what a test looks at
                function project(place)
                    local eye = App:GetScene("orrery"):GetObject("camera").data.camera
                    local at = Math:Project(place.x, place.y, place.z, eye.view_matrix, eye.projection_matrix,
                                            Gfx:GetViewport())
                    return math.floor(at.x), math.floor(at.y)
                end
                function click(x, y)
                    os.execute(("xdotool mousemove %d %d click 1"):format(x, Gfx:GetViewport().height - y))
                end
                function OnStart()
                    if not opens then App:GetScene("orrery").animation:GetSequence("opening"):Stop() end
                end
                function show(is_seen) App:GetScene("orrery").visible = is_seen end
                local frames = 0
                function holds(seconds)
                    frames = frames + 1
                    -- Controllers start anew at 0, and count from the first moment after that.
                    App.stats.time_scale, App.stats.app_time = 0, ({0, 0.001})[frames] or seconds
                    return frames > 5 -- what scripts turn in one frame is placed in the next
                end
                function wait_until(seconds) -- in a coroutine
                    for frame = 1, 4 do
                        show(frame == 4)
                        holds(seconds)
                        coroutine.yield()
                    end
                end )" + code + R"(
            ]=], 0)
            scr:Build())");
        write(kSettings, settings + R"(
            local test = App.handler:AddThread("")
            test:SetScript(Lib:GetScript("test"))
            test.enabled = true)");
        if (ships) pack();
        std::string printed = PlayFolder(".");
        EXPECT_THAT(printed, testing::Not(testing::HasSubstr("[string"))) << "the log tells of faults";
        return printed;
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
            for _, type in ipairs{"Scene", "Material", "Shader", "Texture", "Cubemap", "Mesh", "Skeleton", "Script",
                                "Controller", "ParticleNetwork", "Fracture"} do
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
            for y = 15, 540, 30 do
                for x = 15, 960, 30 do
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
    EXPECT_GT(way("venus"), 50);
    EXPECT_GT(way("earth"), 50);
    EXPECT_GT(way("saturn"), 15);
    EXPECT_EQ(way("globe"), 0);
}

// A ball of brass shows the lamp and the planets: without them it looks different.
TEST_F(DemoTest, BrassMirrorsTheLampAndThePlanets) {
    std::istringstream printed(play(R"(
        local scene, ball

        local function look_at_ball()
            wait_until(7)
            local x, y = project(ball.location)
            local colors = {}
            for across = -75, 75, 2 do
                for up = -75, 75, 2 do
                    local color = Gfx:ReadPixels(x + across, y + up)
                    colors[#colors + 1] = color.x + color.y + color.z
                end
            end
            return colors
        end

        OnDisplay = coroutine.wrap(function()
            scene = App:GetScene("orrery")
            local mesh = scene:AddStaticMesh("ball")
            ball = mesh.object
            ball.visible, ball.renderlayer_mask = true, 1
            ball.location, ball.scale = Vec3:Set(2, -3, 1.5), Vec3:Set(1, 1, 1)
            mesh:AddLOD()
            mesh:SetMesh(0, Lib:GetMesh("meshes/ball"))
            mesh:SetMaterial(0, 1, 0, Lib:GetMaterial("materials/brass"))

            -- All around in every frame, to wait less.
            local probe = scene:GetObject("mirror").data.probe
            probe.object.handler:GetThreadAt(0).enabled = false
            for face = 0, 5 do probe:SetCapture(face, true, 0) end
            local all = look_at_ball()
            for _, names in ipairs{{"globe"}, {"venus", "earth", "moon", "mars", "saturn", "ring"}} do
                for _, name in ipairs(names) do scene:GetObject(name).renderlayer_mask = -4 end
                local changes = 0
                for i, light in ipairs(look_at_ball()) do
                    if math.abs(light - all[i]) > 40 then changes = changes + 1 end
                end
                for _, name in ipairs(names) do scene:GetObject(name).renderlayer_mask = 4 end
                print("seen " .. changes)
            end
            App:Stop()
        end))"));
    int count = 0, changes = 0;
    for (std::string word; printed >> word;) {
        if (word != "seen" || !(printed >> changes)) continue;
        EXPECT_GT(changes, 5) << count;
        ++count;
    }
    EXPECT_EQ(count, 2);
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

        local function go_to(seconds)
            wait_until(seconds)
            seen = seen .. ","
        end

        OnDisplay = coroutine.wrap(function()
            scene = App:GetScene("orrery")
            moth = scene:GetObject("moth")
            go_to(0.001)
            look_beside_lamp()
            go_to(0.8)
            look_at_wing(moth)
            go_to(1)
            look_at_wing(moth)

            local perch = scene:AddEmpty("perch")
            perch.visible, perch.scale, perch.location = true, Vec3:Set(1, 1, 1), Vec3:Set(-4, 0, 4.35)
            local flags = Object.ObjectSaveFlags
            local copy = moth:Duplicate(flags.fRename + flags.fData + flags.fAnimations)
            copy:Attach(perch, nil)
            local moves = moth.animation:GetActionController("moves")
            moves.enabled = false
            for _, seconds in ipairs{1.2, 1.4} do
                go_to(seconds)
                look_at_wing(moth)
                look_at_wing(copy)
            end

            moves.enabled = true
            copy.visible = false
            go_to(6)
            look_beside_lamp()
            print(seen)
            App:Stop()
        end))";
    const char *expected = "seen:, right, up, down, down up, down down, left";
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
    save_all("false");
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
}

// A click on the lamp puts it out, and the moth settles on the chart.
TEST_F(DemoTest, OpensWithAShotAndTheMothFollowsTheLamp) {
    const char *watch = R"(
        opens = true
        local seen = "seen:"
        local function light(place)
            local color = Gfx:ReadPixels(project(place))
            return color.x + color.y + color.z
        end
        OnDisplay = coroutine.wrap(function()
            local scene = App:GetScene("orrery")
            local moth, globe = scene:GetObject("moth"), scene:GetObject("globe").model_matrix.r3
            for _, seconds in ipairs{0.5, 8} do
                wait_until(seconds)
                seen = seen .. (light(globe) > 600 and " lit" or " dark")
            end
            local x, y = project(globe)
            click(x, y)
            while moth:GetVariable("lit")._bool do coroutine.yield() end
            local perch, free = Vec3:Set(3.1, -1.9, 0.2)
            for _, seconds in ipairs{10, 11.5, 14} do
                wait_until(seconds)
                free = free or light(perch)
                local is_there = math.abs(light(perch) - free) > 15
                seen = seen .. (", %s %.0f"):format(is_there and "there" or "away", moth.model_matrix.r3.z)
            end
            print(seen)
            App:Stop()
        end))";
    const char *expected = "seen: dark lit, away 4, away 2, there 0";
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
    save_all("false");
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
}

TEST_F(DemoTest, AChosenPlanetShowsItsName) {
    EXPECT_THAT(play(R"(
        local scene, name
        -- How much of the letters' colour there is around the name's place.
        local function ink()
            local x, y = project(Vec4:ToVec3(name.model_matrix.r3))
            local count = 0
            for right = -50, 50 do
                for up = -12, 12 do
                    local color = Gfx:ReadPixels(x + right, y + up)
                    if color.x > 215 and color.y > 190 and color.z > 140 then count = count + 1 end
                end
            end
            return count
        end
        local function choose(x, y, written)
            click(x, y)
            while (name.data.text.string or "") ~= written do coroutine.yield() end
        end
        OnDisplay = coroutine.wrap(function()
            scene = App:GetScene("orrery")
            name = scene:GetObject("name")
            wait_until(7)
            local x, y = project(Vec4:ToVec3(scene:GetObject("mars").model_matrix.r3))
            choose(x, y, "MARS")
            for _ = 1, 42 do coroutine.yield() end -- on the way there
            local written = ink()
            choose(10, 530, "")
            coroutine.yield()
            print(written > 100 and ink() < written / 10 and "written and gone" or written .. " " .. ink())
            App:Stop()
        end))"),
                testing::HasSubstr("written and gone"));
}

// Above the lamp, where nothing else is bright.
TEST_F(DemoTest, TheLampGivesOffSparksThatRiseAndRedden) {
    const char *watch = R"(
        local sparks, reds -- in the lower half and in the upper one

        local function count_sparks()
            local left, bottom = project(Vec3:Set(-0.6, 0, 5.25))
            local right, top = project(Vec3:Set(0.6, 0, 6.25))
            for y = bottom, top do
                local part = y < (bottom + top) / 2 and 1 or 2
                for x = left, right do
                    local color = Gfx:ReadPixels(x, y)
                    if color.x > 190 then sparks[part] = sparks[part] + 1 end
                    if color.x > 190 and color.y < 110 then reds[part] = reds[part] + 1 end
                end
            end
        end

        OnDisplay = coroutine.wrap(function()
            App:GetScene("orrery"):GetObject("moth").visible = false
            sparks, reds = {0, 0}, {0, 0}
            for frame = 1, 40 do
                show(frame > 34)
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

// It begins its flight on the right.
TEST_F(DemoTest, TheMothBlowsTheSparksAside) {
    const std::string watch = R"(
        function OnDraw() App.stats.delta_time = 0.1 end -- as much as holds() lets pass

        local left, right = 0, 0
        local function count_sparks()
            local from, bottom = project(Vec3:Set(-0.6, 0, 5.25))
            local to, top = project(Vec3:Set(0.6, 0, 6.25))
            for y = bottom, top do
                for x = from, to do
                    local is_spark = Gfx:ReadPixels(x, y).x > 190
                    if is_spark and x < (from + to) / 2 then left = left + 1 end
                    if is_spark and x > (from + to) / 2 then right = right + 1 end
                end
            end
        end

        OnDisplay = coroutine.wrap(function()
            local scene = App:GetScene("orrery")
            if not has_moth then scene:RemoveObject(scene:GetObject("moth"), false) end
            math.randomseed(1) -- the same sparks each time
            for frame = 1, 18 do
                holds(frame / 10)
                coroutine.yield()
                if frame > 8 then count_sparks() end
            end
            local share = left / (left + right)
            print("seen: " .. (share > 0.8 and "aside" or share > 0.3 and share < 0.7 and "above" or share))
            App:Stop()
        end))";
    auto expect_sparks = [&] {
        EXPECT_THAT(play("has_moth = true" + watch), testing::HasSubstr("seen: aside"));
        EXPECT_THAT(play("has_moth = false" + watch), testing::HasSubstr("seen: above"));
    };
    expect_sparks();
    save_all("false");
    expect_sparks();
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
                click(x, y)
                os.execute("xdotool key Left key space")
                has_acted = true
            end
            if App.stats.time_scale == 1 and camera.location.z < 6 and view.rotation.z < -14 then
                print("arrived")
                App:Stop()
            end
        end)"),
                testing::HasSubstr("arrived"));
}

// The player looks at Mars through the lens, in the middle of the picture. Then Venus comes before the
// camera.
TEST_F(DemoTest, ALensFollowsThePlanetAndASecondCameraTakesOver) {
    const char *watch = R"(
        local seen = "seen:"
        local function look()
            local color = Gfx:ReadPixels(480, 270)
            seen = seen .. (color.x > 1.4 * color.y and " mars" or " another")
        end
        OnDisplay = coroutine.wrap(function()
            local scene = App:GetScene("orrery")
            local mars, venus = scene:GetObject("mars"), scene:GetObject("venus")
            local lens, camera = scene:GetObject("lens"), scene:GetObject("camera")
            wait_until(1)
            local x, y = project(mars.model_matrix.r3)
            click(x, y)
            while Vec3:Distance(lens.location, Vec4:ToVec3(mars.model_matrix.r3)) > 1 do
                holds(1)
                coroutine.yield()
            end
            for _, seconds in ipairs{3, 5, 7} do
                wait_until(seconds)
                wait_until(seconds)
                look()
            end
            lens.visible = false -- from now on with the eye alone
            scene:GetObject("glass").visible = false
            for _, part in ipairs{0.3, 5} do
                venus:Detach()
                venus.location = Vec3:Lerp(Vec4:ToVec3(camera.model_matrix.r3), Vec4:ToVec3(mars.model_matrix.r3), part)
                wait_until(7)
                look()
            end
            print(seen)
            App:Stop()
        end))";
    const char *expected = "seen: mars mars mars mars mars";
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
    save_all("false");
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
}

// It sets off from (4.4, -4.4) and goes 1.5 units a second. Each time that it is looked for, it is where its
// green back is to be seen.
TEST_F(DemoTest, ABeetleWalksToTheLatestMarbleRoundTheOthers) {
    const char *watch = R"(
        local scene, beetle
        local function drop(name, x, y)
            local marble = scene:AddStaticMesh(name)
            marble:AddLOD()
            marble:SetMesh(0, Lib:GetMesh("meshes/ball"))
            marble:SetMaterial(0, 1, 0, Lib:GetMaterial("materials/brass"))
            marble.object.visible, marble.object.renderlayer_mask = true, 1
            marble.object.scale, marble.object.location = Vec3:Set(0.25, 0.25, 0.25), Vec3:Set(x, y, 0.27)
        end

        local seen = "seen:"
        local function look(x, y)
            local color = Gfx:ReadPixels(project(Vec3:Set(x, y, 0.25)))
            seen = seen .. (color.y > color.x and " beetle" or " nothing")
        end

        local function look_beside(marble)
            local x, y = beetle.location.x - marble.x, beetle.location.y - marble.y
            seen = seen .. (x * x + y * y < 1 and " there" or " elsewhere")
        end

        OnDisplay = coroutine.wrap(function()
            scene = App:GetScene("orrery")
            beetle = scene:GetObject("beetle")
            wait_until(0)
            look(4.4, -4.4)
            drop("marble far", 4.4, 4.4)
            wait_until(0)
            wait_until(3)
            look(4.4, 0.1)

            drop("marble near", 4.4, 2)
            drop("marble last", 4.4, 5.4)
            wait_until(3)
            wait_until(4.4)
            look(4.4, 2)
            look(beetle.location.x, beetle.location.y)
            seen = seen .. (math.abs(beetle.location.x - 4.4) > 0.3 and " beside" or " straight")
            wait_until(20)
            look_beside(Vec3:Set(4.4, 5.4, 0))

            -- One that the player throws, which rolls.
            local count, x, y = scene.object_count, project(Vec3:Set(0.3, -3, 0))
            click(x, y)
            while scene.object_count == count do wait_until(20) end
            for seconds = 21, 50 do wait_until(seconds) end
            look_beside(scene:GetObjectAt(count).location)
            print(seen)
            App:Stop()
        end))";
    const char *expected = "seen: beetle beetle nothing beetle beside there there";
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
    save_all("false");
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
}

// A marble breaks the bowl: then there is white among the blue.
TEST_F(DemoTest, TheBowlBreaksAndIsWholeAgainOnceItIsLoaded) {
    const char *watch = R"(
        local scene
        local function wait(frames, seconds)
            for _ = 1, frames do
                App.stats.time_scale, App.stats.app_time = 0, App.stats.app_time + seconds
                coroutine.yield()
            end
        end

        local function look()
            local left, bottom = project(Vec3:Set(-2.2, -3.8, 0))
            local right, top = project(Vec3:Set(-0.4, -2.2, 0))
            local blue, white = 0, 0
            for y = bottom, top, 3 do
                for x = left, right, 3 do
                    local color = Gfx:ReadPixels(x, y)
                    if color.z > 40 and color.z > 1.3 * color.x then
                        blue = blue + 1
                    elseif color.x > 150 and color.z > 0.8 * color.x then
                        white = white + 1
                    end
                end
            end
            return blue, white
        end

        OnDisplay = coroutine.wrap(function()
            scene = App:GetScene("orrery")
            wait(5, 0.1)
            local blue, white = look()
            local seen = "seen:" .. (blue > 150 and white < 10 and " whole" or (" %d blue %d white"):format(blue, white))
            local x, y = project(Vec3:Set(-1.3, -3.4, 0.35))
            click(x, y)
            local count = scene.object_count
            while scene.object_count == count do coroutine.yield() end
            wait(20, 0.1)
            blue, white = look()
            seen = seen .. (white > 25 and " broken" or (" %d blue %d white"):format(blue, white))
            wait(10, 0.5)
            local before = {look()}
            wait(2, 0.5)
            blue, white = look()
            local change = math.abs(blue - before[1]) + math.abs(white - before[2]) -- the light moves on
            print(seen .. (change < 5 and " at rest" or " in motion"))
            App:Stop()
        end))";
    const char *expected = "seen: whole broken at rest";
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
    save_all("false");
    EXPECT_THAT(play(watch), testing::HasSubstr(expected));
}

struct DemoSoundTest : DemoTest, Hearing {
    DemoSoundTest() { settings += kFunctions; }

    void listen() {
        take(play(R"(
            local scene, view, camera, bell, distance, turn
            local function look(new_distance, new_turn)
                distance, turn = new_distance, new_turn
                wait(0.5)
            end

            local listen = coroutine.wrap(function()
                show(false)
                look(3, 0)
                hear("near", 2.2)
                look(60, 0)
                hear("far", 1)
                look(3, 180)
                hear("turned", 1)
                distance = nil
                os.execute("xdotool key space")
                while App.stats.time_scale == 1 do coroutine.yield() end
                wait(2)
                hear("silence", 0.5)
                show(true)
                wait(0.1)
                local x, y = project(scene:GetObject("saturn").model_matrix.r3)
                click(x, y)
                while bell.state == 0 do coroutine.yield() end
                show(false)
                while bell.state == 1 do coroutine.yield() end
                wait(0.5)
                App:Stop()
            end)
            function OnDraw()
                scene = App:GetScene("orrery")
                view, camera = scene:GetObject("view"), scene:GetObject("camera")
                bell = scene:GetObject("bell").data.soundsource
                if distance then
                    view.location, camera.location.z, view.rotation.z = Vec3:Set(0, 0, 0.8), distance, turn
                    view:Update(false, true)
                end
                listen()
            end)"));
    }

    // Moments that are much louder than the one before, of which there are 20 a second.
    int count_ticks(const char *name) {
        static constexpr size_t kMoment = kSecond / 20;
        int ticks = 0;
        for (size_t at = parts[name].start + kMoment; at + kMoment < parts[name].end; at += kMoment) {
            if (loudness(at, at + kMoment).both() <= 3 * loudness(at - kMoment, at).both()) continue;
            ++ticks;
            at += kMoment; // it may have begun at the moment's end
        }
        return ticks;
    }
};

TEST_F(DemoSoundTest, TheClockworkTicksAndPlanetsRingAlsoOnceItIsSaved) {
    for (bool is_saved : {false, true}) {
        if (is_saved) save_all("false");
        listen();
        ASSERT_EQ(parts.size(), 4u);
        Loudness near = loudness("near"), far = loudness("far"), turned = loudness("turned");
        EXPECT_EQ(count_ticks("near"), 4);
        EXPECT_GT(near.both(), 3 * far.both());
        EXPECT_GT(near.right, 1.2 * near.left);
        EXPECT_GT(turned.left, 1.2 * turned.right);
        double silence = loudness("silence").both();
        EXPECT_LT(silence, far.both() / 10);

        // Saturn's bell is slower than the others: it is over after two seconds.
        size_t bell = parts["silence"].end;
        while (bell < wave.size() && loudness(bell, bell + 4000).both() < 20 * silence) bell += 4000;
        double ring = loudness(bell, bell + kSecond / 2).both();
        double echo = loudness(bell + kSecond * 21 / 10, bell + kSecond * 23 / 10).both();
        EXPECT_GT(ring, 20 * silence);
        EXPECT_GT(echo, 5 * silence);
        EXPECT_LT(echo, ring / 5);
    }
}

// The App's time goes on by hand, so that everything falls the same way each time.
TEST_F(DemoTest, MarblesRollStrikeAndSinkIntoTheCloth) {
    const char *throw_marbles = R"(
        Lib:AddAsset("listener", Asset.AssetType.kScript)
        local listener = Script.New("listener")
        listener.source:SetData([==[
            local struck = {}
            function OnContact()
                local contact = event.contact
                local is_first = contact.physicobject0.object.uid == this.uid
                local other = is_first and contact.physicobject1 or contact.physicobject0
                local name = other.object.name
                if not struck[name] then print(this.name .. " strikes " .. name) end
                struck[name] = true
            end
        ]==], 0)
        listener:Build()

        local scene
        local function wait(frames, seconds)
            for _ = 1, frames do
                App.stats.time_scale, App.stats.app_time = 0, App.stats.app_time + seconds
                coroutine.yield()
            end
        end
        local function throw(name, place)
            local x, y = project(place)
            click(x, y)
            local count = scene.object_count
            while scene.object_count == count do wait(1, 0) end
            local marble = scene:GetObjectAt(count)
            marble.name, marble.physicobject.material_callback = name, true
            local thread = marble.handler:AddThread("")
            thread:SetScript(listener)
            thread.enabled = true
            return marble
        end

        local sparks = 0 -- that were alive, over all frames
        function OnDraw()
            local spray = App:GetScene("orrery"):GetObject("spray").data.particlesystem
            sparks = sparks + spray:GetActiveParticleCount()
        end

        OnUpdate = coroutine.wrap(function()
            scene = App:GetScene("orrery")
            wait(4, 1)
            local cloth = scene:GetObject("cloth")
            local before = cloth.bounds.min.z
            local marble = throw("first", Vec3:Set(-4.05, -2.8, 0))
            wait(6, 1)
            local sinks, hangs = cloth.bounds.min.z < before - 0.02, marble.location.z > 0.23
            print("first hangs " .. tostring(sinks) .. " " .. tostring(hangs))
            print("cloth sprays " .. tostring(sparks > 0))
            marble = throw("second", Vec3:Set(0.3, -2.9, 0))
            wait(2, 0.1)
            throw("third", Vec3:Set(0.3, -2.9, 0))
            wait(8, 1)
            print(("second lies at %.1f"):format(marble.location.z))
            print("brass sprays " .. tostring(sparks > 0))
            App:Stop()
        end))";
    for (const char *saved : {"no", "yes"}) {
        if (*saved == 'y') save_all("false");
        std::string printed = play(throw_marbles);
        for (const char *line :
             {"first strikes cloth", "first hangs true true", "second strikes chart", "second strikes stand",
              "third strikes second", "second lies at 0.2", "cloth sprays false", "brass sprays true"}) {
            EXPECT_THAT(printed, testing::HasSubstr(line)) << "saved: " << saved;
        }
    }
}
