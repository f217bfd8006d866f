// The real host, which plays project folders on a virtual display.
#pragma once

#include "tests/window.h"

#include <filesystem>
#include <sys/wait.h>

// The host lies beside this program, in a build folder of the source folder.
inline const std::filesystem::path kBuildFolder =
    std::filesystem::read_symlink("/proc/self/exe").parent_path();
inline const std::filesystem::path kSourceFolder = kBuildFolder.parent_path();
inline const std::string kHost = "'" + (kBuildFolder / "Wexla").string() + "'";

// What shell commands write to standard error, and the exit status when that isn't 0.
inline std::string RunCommands(const std::string &commands) {
    std::string printed;
    FILE *output = popen(("{ " + commands + "\n} 2>&1 >/dev/null").c_str(), "r");
    for (int c; (c = getc(output)) != EOF;) printed += char(c);
    if (int status = pclose(output)) printed += "exit status " + std::to_string(WEXITSTATUS(status)) + "\n";
    return printed;
}

// Seconds of work, not of the clock: a busy machine takes longer for them.
inline const std::string kWorkLimit = "ulimit -t 600\n";

// Plays the project of a folder and gives what is printed after the start-up report. When the folder has a
// file "input.txt", its xdotool commands are the player's input.
inline std::string PlayFolder(const std::filesystem::path &folder) {
    StartDisplay();
    std::string commands = "cd '" + folder.string() + "' || exit\n";
    if (std::filesystem::exists(folder / "input.txt"))
        commands += "timeout 300 xdotool input.txt >/dev/null 2>&1 &\n";
    std::string printed = RunCommands(commands + kWorkLimit + kHost);
    size_t report_end = printed.find("\n\n", printed.find("LUA_MODULES:"));
    return report_end == printed.npos ? printed : printed.substr(report_end + 2);
}
