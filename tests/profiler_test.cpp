#include "objs/base/tuvo_profiler.h"

#include <gtest/gtest.h>
#include <thread>

struct Profiler : testing::Test {
    ~Profiler() override { ProfilerStop(); }

    static void spend(uint32_t microseconds) {
        uint32_t start = utils_microseconds();
        while (utils_microseconds() - start < microseconds) {}
    }
    static const ProfilerZoneTimes &zone(std::string_view name) {
        for (const ProfilerZoneTimes &zone : pro->zones) {
            if (zone.name == name) return zone;
        }
        throw std::runtime_error("no such zone");
    }
};

static void inner() {
    ProfilerZone zone("app_update_videos");
    Profiler::spend(2000);
}

static void outer() {
    ProfilerZone zone("AppUpdate");
    Profiler::spend(1000);
    inner();
    inner();
}

TEST_F(Profiler, ZonesKnowTheirOwnTimeAndThatOfTheZonesInside) {
    outer(); // no profiler yet
    ProfilerStart(1);
    outer(); // nor a window
    EXPECT_TRUE(pro->zones.empty());
    ProfilerFrameBegin();
    outer();
    ProfilerFrameEnd();
    outer();

    ASSERT_EQ(pro->zones.size(), 2u);
    const ProfilerZoneTimes &update = zone("AppUpdate"), &videos = zone("app:update_videos");
    EXPECT_EQ(update.calls, 1u);
    EXPECT_EQ(videos.calls, 2u);
    EXPECT_GE(videos.self_time, 4000u);
    EXPECT_EQ(videos.self_time, videos.total_time);
    EXPECT_GE(update.self_time, 1000u);
    EXPECT_GE(update.total_time, update.self_time + videos.total_time);

    ProfilerClear();
    EXPECT_EQ(update.calls + update.self_time + update.total_time, 0u);
    EXPECT_EQ(pro->zones.size(), 2u);
}

static void nest(int depth) {
    ProfilerZone zone("a/nest_deep");
    if (depth > 1) nest(depth - 1);
}

TEST_F(Profiler, UnevenOrDeepNestingDoesNoHarm) {
    ProfilerStart(0);
    {
        ProfilerZone before("Before");
        ProfilerFrameBegin();
    }
    nest(40);
    EXPECT_EQ(zone("a/nest_deep").calls, 32u);
    EXPECT_EQ(pro->depth, 0u);
    {
        ProfilerZone open("Open");
        ProfilerClear();
    }
    EXPECT_LT(zone("Open").total_time, 1000000u);
    {
        ProfilerZone open("Open");
        ProfilerStop();
    }
    EXPECT_EQ(pro, nullptr);
}

TEST_F(Profiler, ModesChooseWhatIsMeasured) {
    for (int mode = -1; mode <= 10; ++mode) {
        ProfilerStart(mode);
        ProfilerFrameBegin();
        inner();
        ProfilerCount(kCountDraw, 12);
        ProfilerCount(kCountSoundStream, 4096);
        ProfilerFrameEnd();
        ProfilerCount(kCountDraw, 12);
        bool graphics = mode == 2 || mode == 3, sound = mode >= 4 && mode <= 6;
        EXPECT_EQ(pro->mode, mode >= 0 && mode <= 9 ? mode : 0);
        EXPECT_EQ(pro->zones.size(), mode <= 5 || mode == 10) << mode;
        EXPECT_EQ(pro->counts[kCountDraw].calls, graphics) << mode;
        EXPECT_EQ(pro->counts[kCountDraw].amount, graphics ? 12u : 0u) << mode;
        EXPECT_EQ(pro->counts[kCountSoundStream].amount, sound ? 4096u : 0u) << mode;
        ProfilerStop();
    }
}

TEST_F(Profiler, TimesTheDrawEventsOfEachObject) {
    uint32_t scene = UtilsHash("Level"), layer = UtilsHash("Main"), cube = UtilsHash("Cube");
    ProfilerStart(7);
    for (int frame = 0; frame < 2; ++frame) {
        profiler_renderlayer_timer("Level", "Main", "Cube", 0, 12, 0);
        spend(1000);
        profiler_renderlayer_cpu_end(scene, layer, cube);
        spend(3000); // drawing isn't counted
        profiler_renderlayer_timer("Level", "Main", "Cube", 0, 12, 0);
        spend(1000);
        profiler_renderlayer_cpu_begin(scene, layer, cube);
    }
    profiler_renderlayer_cpu_end(scene, layer, UtilsHash("Sphere"));
    ASSERT_EQ(pro->layer_timers.size(), 1u);
    const ProfilerLayerTimer &timer = pro->layer_timers.begin()->second;
    EXPECT_EQ(timer.object_name, "Cube");
    EXPECT_EQ(timer.hits, 4u);
    EXPECT_GE(timer.cpu_time, 4000u);
}
