// A folder for the files of a test, which is the working folder meanwhile.
#pragma once

#include "objs/base/tuvo_utils.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

struct TestFolder {
    TestFolder() : outside(std::filesystem::current_path()) {
        folder = std::filesystem::temp_directory_path() / ("test" + UtilsGetUID());
        std::filesystem::create_directory(folder);
        std::filesystem::current_path(folder);
    }
    ~TestFolder() {
        std::filesystem::current_path(outside);
        std::filesystem::remove_all(folder);
    }
    TestFolder(const TestFolder &) = delete;
    TestFolder &operator=(const TestFolder &) = delete;

    static void write(const std::string &path, const std::string &text) {
        UtilsMakeDir(path, true);
        std::filesystem::remove(path); // emptying a file in use makes the system wait for the disk
        std::ofstream(path, std::ios::binary) << text;
    }
    static std::string read(const std::string &path) {
        std::stringstream text;
        text << std::ifstream(path, std::ios::binary).rdbuf();
        return text.str();
    }

    std::filesystem::path outside, folder;
};
