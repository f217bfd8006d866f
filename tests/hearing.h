// What the real host lets hear, frame by frame: see tests/native/frames.cpp.
#pragma once

#include "tests/folder.h"
#include "tests/host.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <map>

// In a test's folder, in which the host plays a project.
struct Hearing {
    Hearing() {
        setenv("HEARD", std::filesystem::absolute("heard").c_str(), 1);
        setenv("LD_PRELOAD", (kBuildFolder / "frames.so").c_str(), 1);
    }
    ~Hearing() { unsetenv("LD_PRELOAD"); }
    Hearing(const Hearing &) = delete;
    Hearing &operator=(const Hearing &) = delete;

    // Settings that give all scripts functions to use within a coroutine:
    //     wait(seconds)        by what is heard, whatever the App's time does
    //     hear(name, seconds)  names a part of what is heard
    // A mark is how much has been written so far.
    static constexpr char kFunctions[] = R"(
        local function mark(name)
            local file = io.open(os.getenv("HEARD"))
            io.stderr:write(("mark %s %d\n"):format(name, file:seek("end")))
            file:close()
        end
        function wait(seconds)
            local start = App.stats.last_sync
            while App.stats.last_sync - start < 1000 * seconds do coroutine.yield() end
        end
        function hear(name, seconds)
            mark(name)
            wait(seconds)
            mark(name)
        end
    )";

    struct Part {
        size_t start, end;
    };
    struct Loudness {
        double left = 0, right = 0;

        double both() const { return left + right; }
    };

    // After the host has ended.
    void take(const std::string &printed) {
        parts.clear();
        std::istringstream words(printed);
        std::string word, name;
        for (size_t place; words >> word;) {
            if (word != "mark" || !(words >> name >> place)) continue;
            auto [part, is_new] = parts.try_emplace(name, Part{place, place});
            part->second.end = place;
        }
        wave = TestFolder::read("heard");
    }

    // Samples are pairs of 16 bits.
    Loudness loudness(size_t start, size_t end) const {
        Loudness sum;
        size_t count = 0;
        for (size_t i = start / 4 * 4; i + 4 <= std::min(end, wave.size()); i += 4, ++count) {
            int16_t sample[2];
            memcpy(sample, &wave[i], sizeof sample);
            sum.left += sample[0] * sample[0];
            sum.right += sample[1] * sample[1];
        }
        return {std::sqrt(sum.left / double(count)), std::sqrt(sum.right / double(count))};
    }
    Loudness loudness(const std::string &name) const {
        const Part &part = parts.at(name);
        return loudness(part.start, part.end);
    }

    static constexpr size_t kSecond = 44100 * 4; // of what is heard, in bytes

    std::map<std::string, Part> parts;
    std::string wave;
};
