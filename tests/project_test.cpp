// Plays every project of tests/projects/ in the real host, on a virtual display. A folder is a test:
//
//     Untitled.tvb/   the project; a folder without one shows what the host says then
//     expected.txt    what the host prints after its start-up report, each script's address as "(0x...)"
//                     and the folder as "..."
//     input.txt       xdotool commands, for a project that waits for keys or the mouse
#include "tests/folder.h"
#include "tests/hearing.h"
#include "tests/host.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <regex>

namespace fs = std::filesystem;

static const fs::path kProjects = kSourceFolder / "tests/projects";

static std::vector<std::string> project_names() {
    std::vector<std::string> names;
    for (const fs::directory_entry &entry : fs::directory_iterator(kProjects)) {
        names.push_back(entry.path().filename());
    }
    return names;
}

class ProjectTest : public testing::TestWithParam<std::string> {};

TEST_P(ProjectTest, PrintsWhatIsExpected) {
    fs::path folder = kProjects / GetParam();
    std::string printed = PlayFolder(folder);
    for (size_t at; (at = printed.find(folder)) != std::string::npos;) {
        printed.replace(at, folder.native().size(), "...");
    }
    printed = std::regex_replace(printed, std::regex("\\(0x[0-9a-fx]+\\)"), "(0x...)");
    // A project that asks for another sound device has its report once more.
    printed = std::regex_replace(printed, std::regex("(ALC?_[A-Z_]+: .*\n+)+"), "");
    EXPECT_EQ(printed, TestFolder::read(folder / "expected.txt"));
}

INSTANTIATE_TEST_SUITE_P(Projects, ProjectTest, testing::ValuesIn(project_names()),
                         [](const auto &test) { return test.param; });

struct ProjectSoundTest : testing::Test, TestFolder, Hearing {};

// The times at which the project stops the sequence, in its first pass and in the loop.
TEST_F(ProjectSoundTest, AnAudioStripIsHeardWhileItRuns) {
    fs::copy(kProjects / "timeline", ".", fs::copy_options::recursive);
    write("Untitled.tvb/.conf", read("Untitled.tvb/.conf") + kFunctions);
    take(PlayFolder("."));
    ASSERT_EQ(parts.size(), 9u);
    for (const char *time : {"1.5", "9.5", "13.5"}) EXPECT_GT(loudness(time).both(), 100) << time;
    for (const char *time : {"0.5", "2.75", "3.5", "5", "10.75", "14.75"})
        EXPECT_LT(loudness(time).both(), 10) << time;
}

TEST(HostTest, SaysWhyThereIsNoWindow) {
    EXPECT_EQ(RunCommands("env -u DISPLAY " + kHost),
              "Wexla can't open its window: X11: The DISPLAY environment variable is missing\n"
              "exit status 1\n");
    EXPECT_EQ(RunCommands("xvfb-run -a -s '-extension GLX -noreset' " + kHost),
              "Wexla can't open its window: GLX: GLX extension not found\n"
              "exit status 1\n");
    EXPECT_THAT(RunCommands("MESA_GL_VERSION_OVERRIDE=2.1 xvfb-run -a " + kHost),
                testing::StartsWith("Wexla can't open its window: it needs OpenGL 3.3. GLX: "));
}

TEST(HostTest, FillsTheScreenThereIs) {
    std::string printed = RunCommands("cd '" + (kProjects / "resize").string() +
                                      "'\nxvfb-run -a -s '-screen 0 2560x1440x24 -noreset' " + kHost);
    EXPECT_THAT(printed, testing::HasSubstr("starts with 2560 x 1440\n"));
    EXPECT_THAT(printed,
                testing::HasSubstr("2560 x 1440, viewport 2560 x 1440, scissor 2560 x 1440, drawn: true\n"));
}

// A display that is larger than the window changes its mode for it.
TEST(HostTest, GivesTheDisplayItsModeBackWhenAScriptEndsTheProcess) {
    std::string on_display = "xrandr --newmode smaller 173 1920 2048 2248 2576 1080 1083 1088 1120\n"
                             "xrandr --addmode screen smaller\n" +
                             kHost + " 2>/dev/null\n" + "xdotool getdisplaygeometry >&2\n";
    EXPECT_EQ(RunCommands("cd '" + (kProjects / "script_error").string() + "'\n" +
                          "xvfb-run -a -s '-screen 0 2560x1440x24 -noreset' sh <<'END'\n" + on_display +
                          "END"),
              "2560 1440\n");
}

TEST(HostTest, PlaysOnWhenNobodyReadsItsLogAnyMore) {
    StartDisplay();
    TestFolder folder;
    folder.write("Untitled.tvb/.conf", "for i = 1, 1e5 do print(i) end io.open('end', 'w')");
    RunCommands("{ " + kHost + "; } 2>&1 | true");
    EXPECT_TRUE(fs::exists("Untitled.tvb/end"));
}

// Or a shell's loop of games goes on after Ctrl+C.
TEST(HostTest, EndsByTheSignalThatItGets) {
    TestFolder folder;
    folder.write("Untitled.tvb/.conf", "App.startup_scene=1 os.execute('kill $PPID')");
    folder.write("Untitled.tvb/start@1.scn", "Scene.New('start')");
    EXPECT_THAT(PlayFolder("."), testing::HasSubstr("exit status 143\n"));
}
