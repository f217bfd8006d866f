// Plays every project of examples/ in the real host and looks at what comes out, so that the guide stays
// true. A file tests/examples/NAME.lua says what to look at. It runs as the game does, one piece a frame, and
// knows
//     wait(frames)           goes on that many frames later
//     wait_for(what, holds)  goes on when the function gives true, and fails the test when it never does
//     check(what, holds)     fails the test when it doesn't hold
//     color(x, y)            of the picture, with red, green and blue in x, y and z up to 255. The place is
//                            between 0 and 1, from the lower left
//     hold(keys)             the player presses keys, named as by xdotool: "Right", "space"
//     let_go(keys)
//     press(keys, frames)    both
//     click(x, y)            with the mouse
//     drag(x, y, to_x, to_y)
//     hear()                 how loud the next half second is, in left and right; 0 is silence, 1 the most
// What stays from one game to the next, tests/examples/NAME.again.lua looks at: it plays once more.
#include "tests/hearing.h"
#include "tests/host.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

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
function wait_for(what, holds)
    for _ = 1, 10000 do
        if holds() then return end
        wait(1)
    end
    check(what, false)
end
local function xdotool(command, ...) os.execute("xdotool " .. command:format(...)) end
function hold(keys) xdotool("keydown %s", keys) end
function let_go(keys) xdotool("keyup %s", keys) end
function press(keys, frames)
    hold(keys)
    wait(frames)
    let_go(keys)
end
local function point_at(x, y)
    x, y = place_in(x, y)
    xdotool("mousemove %d %d", x, Gfx:GetViewport().height - y)
    wait(2)
end
function click(x, y)
    point_at(x, y)
    xdotool("click 1")
end
function drag(x, y, to_x, to_y)
    point_at(x, y)
    xdotool("mousedown 1")
    wait(2)
    point_at(to_x, to_y)
    xdotool("mouseup 1")
end
function hear()
    local file, size, left, right = io.open(os.getenv("HEARD"), "rb"), 88200, 0, 0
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
    ExampleTest() {
        setenv("HOME", fs::current_path().c_str(), 1);                       // where games keep things
        setenv("PORT", std::to_string(10000 + getpid() % 20000).c_str(), 1); // and where they meet
    }

    // Gives what the project and the look at it print.
    static std::string play(const std::string &wanted) {
        fs::remove_all("Untitled.tvb");
        fs::copy(kSourceFolder / "examples" / GetParam(), ".", fs::copy_options::recursive);
        std::string look = kLook;
        write("Untitled.tvb/look@999999.scr", look.replace(look.find("LOOK"), 4, wanted));
        write("Untitled.tvb/.conf", read("Untitled.tvb/.conf") + R"(
            local look = App.handler:AddThread("look")
            look:SetScript(Lib:GetScript("look"))
            look.enabled = true)");
        return PlayFolder(".");
    }

    Hearing hearing;
};

TEST_P(ExampleTest, DoesWhatTheGuideSays) {
    StartDisplay("960x540");
    fs::path looks = kSourceFolder / "tests/examples" / GetParam();
    std::string first = read(looks.string() + ".lua"), again = read(looks.string() + ".again.lua");
    ASSERT_FALSE(first.empty()) << "There is no " << looks << ".lua";
    for (const std::string &wanted : {first, again}) {
        if (wanted.empty()) continue;
        std::string printed = play(wanted);
        EXPECT_THAT(printed, testing::HasSubstr("looked\n"));
        EXPECT_THAT(printed, testing::Not(testing::HasSubstr("MISSED")));
        EXPECT_THAT(printed, testing::Not(testing::HasSubstr("[string"))) << "the log tells of faults";
    }
}

INSTANTIATE_TEST_SUITE_P(Examples, ExampleTest, testing::ValuesIn(example_names()),
                         [](const auto &test) { return test.param; });

// Without their comments.
static std::set<std::string> get_code(std::istream &&text) {
    std::set<std::string> lines;
    for (std::string line; std::getline(text, line);) {
        line.resize(std::min(line.find("--"), line.size()));
        size_t start = line.find_first_not_of(' '), end = line.find_last_not_of(' ');
        lines.insert(start == line.npos ? "" : line.substr(start, end + 1 - start));
    }
    return lines;
}

// So it is played, too.
TEST(Guide, ShowsCodeOfTheExamplesOnly) {
    std::set<std::string> played = {""};
    for (const fs::directory_entry &entry : fs::recursive_directory_iterator(kSourceFolder / "examples"))
        if (entry.is_regular_file()) played.merge(get_code(std::ifstream(entry.path())));
    std::string guide = TestFolder::read(kSourceFolder / "docs/guide.md"), fence = "\n```";
    for (size_t end, start = guide.find(fence); start != guide.npos; start = guide.find(fence, end + 1)) {
        start = guide.find('\n', start + 1);
        end = guide.find(fence, start);
        ASSERT_NE(end, guide.npos) << "A block of code doesn't end.";
        for (const std::string &line : get_code(std::istringstream(guide.substr(start, end - start))))
            EXPECT_TRUE(played.contains(line)) << "No example has the line " << line;
    }
}
