// Loaded into the host before the libraries whose functions it replaces: each frame takes 40 milliseconds and
// is heard as long, whatever time the machine needs for it. What is heard goes to the file that HEARD names.
#include <AL/alc.h>
#include <AL/alext.h>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>

static constexpr std::chrono::milliseconds kFrame{40};
static constexpr int kSamples = 44100 * int(kFrame.count()) / 1000; // of 16 bits for each side

static std::chrono::steady_clock::duration now = std::chrono::seconds(1);

std::chrono::steady_clock::time_point std::chrono::steady_clock::now() noexcept { return time_point(::now); }

// The host mixes once a frame when there is no sound device.
extern "C" void alcRenderSamplesSOFT(ALCdevice *device, void *, ALCsizei) noexcept {
    static auto *render = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(dlsym(RTLD_NEXT, "alcRenderSamplesSOFT"));
    static FILE *file = fopen(getenv("HEARD"), "wb");
    short heard[kSamples * 2];
    render(device, heard, kSamples);
    fwrite(heard, sizeof heard, 1, file);
    fflush(file);
    now += kFrame;
}
