// Built-in instrumentation: time spent in named zones, work counted by the layers below, and time spent in
// the draw events of each object. Zones and work are measured between ProfilerFrameBegin and
// ProfilerFrameEnd. While no profiler runs, an instrumented place costs one test of a pointer.
//
// mode    measures
// 0, 1    zones
// 2, 3    zones and the graphics layer's work
// 4, 5    zones and the sound layer's work
// 6       the sound layer's work
// 7       each object's draw events
// 8       nothing here; the scene times its layers, as it does in modes 2 and 3
//
// Bytes through sockets are counted in every mode.
#pragma once

#include "objs/base/tuvo_utils.h"

#include <array>
#include <map>
#include <vector>

// What is counted, and what the amounts of each sum up to.
enum ProfilerCounter {
    kCountState, // this and the next three: requests, and 1 for each that reached GL
    kCountProgram,
    kCountTextureBind,
    kCountBufferBind,
    kCountDraw,       // triangles
    kCountBufferData, // bytes, like all that follow
    kCountTextureData,
    kCountUniformData,
    kCountSoundStream,
    kCountSocketRecv,
    kCountSocketSend,
    kProfilerCounters
};

struct ProfilerCounts {
    uint32_t calls = 0;
    uint32_t amount = 0;
};

// All times are in microseconds.
struct ProfilerZoneTimes {
    std::string name;
    uint32_t calls = 0;
    uint32_t start = 0;         // latest begin
    uint32_t segment_start = 0; // when it last became the innermost open zone
    uint32_t self_time = 0;     // without the zones inside it
    uint32_t total_time = 0;
};

struct ProfilerLayerTimer {
    std::string scene_name, layer_name, object_name;
    std::array<int32_t, 3> values = {}; // the drawn item's own figures
    uint32_t start = 0;
    uint32_t hits = 0;
    uint32_t cpu_time = 0;
    float gpu_time = 0; // in milliseconds
};

// Of what the latest sound pass found playing.
struct ProfilerSound {
    std::string name; // of the scene, the object and the sound
    uint8_t speaker_type = 0;
    uint8_t priority = 0;
    bool is_virtual = false; // it has no voice
    bool is_stereo = false;
    float distance = 0; // from the listener
    float gain = 0;
    float time = 0;    // seconds into the sound
    uint32_t size = 0; // bytes of a stream's pieces; otherwise how many samples there are
};

struct _Pro {
    int32_t mode = 0;
    bool window_open = false;
    uint32_t counting = 0; // a bit for each counter that is on
    ProfilerCounts counts[kProfilerCounters];

    std::vector<ProfilerZoneTimes> zones; // in the order in which they were first seen
    std::map<uint32_t, uint32_t> zone_of_id;
    uint32_t depth = 0;      // open zones
    uint32_t stack[32] = {}; // their places in the list; those opened deeper aren't measured

    std::vector<ProfilerSound> sounds;

    std::map<std::array<uint32_t, 3>, ProfilerLayerTimer> layer_timers; // by the hashes of the three names
};

extern _Pro *pro; // null while no profiler runs

// Starting a running profiler only changes its mode.
void ProfilerStart(int32_t mode);
void ProfilerStop();
void ProfilerClear(); // keeps the zones' names, the layer timers and the streamed sound

void ProfilerFrameBegin();
void ProfilerFrameEnd();

inline void ProfilerCount(ProfilerCounter counter, uint32_t amount) {
    if (!pro || !(pro->counting & 1u << counter)) return;
    ++pro->counts[counter].calls;
    pro->counts[counter].amount += amount;
}

void ProfilerZoneBegin(uint32_t id, const char *name);
void ProfilerZoneEnd();

struct ProfilerZoneName {
    const char *text;
    uint32_t id;
    consteval ProfilerZoneName(const char *name) : text(name), id(UtilsHash(name)) {}
};

// Opens the zone for the rest of the block: ProfilerZone zone("AppUpdate");
struct ProfilerZone {
    explicit ProfilerZone(ProfilerZoneName name) {
        if (pro) ProfilerZoneBegin(name.id, name.text);
    }
    ~ProfilerZone() {
        if (pro) ProfilerZoneEnd();
    }
    ProfilerZone(const ProfilerZone &) = delete;
    ProfilerZone &operator=(const ProfilerZone &) = delete;
};

// Any call of OpenGL or OpenAL as a zone: ProfilerCall("GfxLinkProgram", glLinkProgram, program). Does
// nothing where the context lacks the function.
template <class Function, class... Arguments>
auto ProfilerCall(ProfilerZoneName name, Function function, Arguments... arguments) {
    ProfilerZone zone(name);
    using Result = decltype(function(arguments...));
    return function ? function(arguments...) : Result();
}

// Around an object's draw events, in mode 7. The last two take the hashes of the names.
void profiler_renderlayer_timer(const char *scene, const char *layer, const char *object, int32_t a,
                                int32_t b, int32_t c);
void profiler_renderlayer_cpu_end(uint32_t scene, uint32_t layer, uint32_t object); // and restarts the clock
void profiler_renderlayer_cpu_begin(uint32_t scene, uint32_t layer, uint32_t object); // and doesn't
void profiler_renderlayer_gpu(uint32_t scene, uint32_t layer, uint32_t object, float milliseconds);
