// Plays every project of examples/ in the real host and looks at what comes out, so that the guide stays
// true. A file tests/examples/NAME.lua says what to look at. It runs as the game does, one piece a frame, and
// knows
//     wait(frames)           goes on that many frames later
//     check(what, holds)     fails the test when it doesn't hold
//     color(x, y)            of the picture, with red, green and blue in x, y and z up to 255. The place is
//                            between 0 and 1, from the lower left
//     press(keys, frames)    the player holds keys down, as xdotool names them: "Right", "space"
//     click(x, y)            with the mouse
//     hear()                 how loud the next half second is, in left and right; 0 is silence, 1 the most
#include "tests/hearing.h"
#include "tests/host.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace fs = std::filesystem;

static std::vector<std::string> example_names() {
    std::vector<std::string> names;
    for (const fs::directory_entry &entry : fs::directory_iterator(kSourceFolder / "examples"))
        names.push_back(entry.path().filename());
    return names;
}

static constexpr char kLook[] = R"(
local scr = Script.New("look")
scr.source:SetData([==[
local function place_in(x, y)
    local view = Gfx:GetViewport()
    return math.floor(x * view.width), math.floor(y * view.height)
end
function wait(frames) for _ = 1, frames do coroutine.yield() end end
function check(what, holds) if not holds then print("MISSED: " .. what) end end
function color(x, y) return Gfx:ReadPixels(place_in(x, y)) end
function press(keys, frames)
    os.execute("xdotool keydown " .. keys)
    wait(frames)
    os.execute("xdotool keyup " .. keys)
end
function click(x, y)
    x, y = place_in(x, y)
    os.execute(("xdotool mousemove %d %d click 1"):format(x, Gfx:GetViewport().height - y))
end
function hear()
    local file, size, left, right = io.open("../heard.wav", "rb"), 88200, 0, 0
    local start = math.ceil(file:seek("end") / 4) * 4 -- a pair of 16 bits each time
    while file:seek("end") < start + size do coroutine.yield() end
    file:seek("set", start)
    local bytes = file:read(size)
    file:close()
    for i = 1, size, 2 do
        local low, high = bytes:byte(i, i + 1)
        left, right = right, left + ((low + 256 * high + 32768) % 65536 / 32768 - 1) ^ 2
    end
    return {left = math.sqrt(left / size * 4), right = math.sqrt(right / size * 4)}
end

OnDisplay = coroutine.wrap(function()
    wait(5)
    LOOK
    print("looked")
    App:Stop()
    while true do coroutine.yield() end
end)
]==], 0)
scr:Build()
)";

struct ExampleTest : testing::TestWithParam<std::string>, TestFolder {
    Hearing hearing;
};

TEST_P(ExampleTest, DoesWhatTheGuideSays) {
    StartDisplay("960x540");
    fs::copy(kSourceFolder / "examples" / GetParam(), ".", fs::copy_options::recursive);
    std::string look = kLook, wanted = read(kSourceFolder / "tests/examples" / (GetParam() + ".lua"));
    ASSERT_FALSE(wanted.empty()) << "There is no tests/examples/" << GetParam() << ".lua";
    write("Untitled.tvb/look@999999.scr", look.replace(look.find("LOOK"), 4, wanted));
    write("Untitled.tvb/.conf", read("Untitled.tvb/.conf") + R"(
        local look = App.handler:AddThread("look")
        look:SetScript(Lib:GetScript("look"))
        look.enabled = true)");
    std::string printed = PlayFolder(".");
    EXPECT_THAT(printed, testing::HasSubstr("looked\n"));
    EXPECT_THAT(printed, testing::Not(testing::HasSubstr("MISSED")));
}

INSTANTIATE_TEST_SUITE_P(Examples, ExampleTest, testing::ValuesIn(example_names()),
                         [](const auto &test) { return test.param; });
