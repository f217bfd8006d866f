// The build, the run state and the frame clock: plain values that every floor reads. The App's frame writes
// the last two.
#pragma once

#include <cmath>
#include <cstdint>

inline constexpr float kRelease = 2022.3f;
inline constexpr int32_t kBuild = 383570; // of this release

enum RunState : int32_t { kStop, kPlay, kPause, kStep };

struct AppStats {
    float fps = 0;          // frames in a second of the game's time, once that has passed
    float delta_time = 0;   // seconds since the frame before, scaled, however long that took
    uint32_t frame = 0;     // ticks since the last reset
    float frame_time = 0;   // seconds, the mean; refreshed with fps
    double app_time = 0;    // seconds of play; in a long game a float would lose short frames
    uint32_t last_sync = 0; // the millisecond clock at the latest tick, 0 before the first
    float time_scale = 1;   // 0 holds all but scripts and sounds; the first frame begins with 1
};

inline constexpr uint32_t kNoFrame = UINT32_MAX - 1; // of what has been there since before the first one

struct AppRun {
    int32_t state = kStop;
    AppStats stats;
    uint32_t latest_arrival = kNoFrame; // the frame in which a level came, or something was added to one
};

extern AppRun app_run;

// What comes during a frame has its first picture in the next one.
inline bool AppAwaitsPicture(uint32_t arrival) { return app_run.stats.frame - arrival < 2; }

// Whether what happens that often a second is due again; 0 for always.
inline bool AppIsDue(uint8_t fps, double last_time) {
    double interval = fps ? 1.0 / fps : 0;
    return !(interval > std::fabs(app_run.stats.app_time - last_time));
}

inline constexpr double kNoTime = -1e9; // of what hasn't happened yet

inline bool AppIsRunning() { return app_run.state == kPlay || app_run.state == kStep; }

// A game may put the App's clock back. What began later then begins anew rather than wait for that time.
// Where time runs backwards instead, or a tool goes through it while the App stands, everything is found
// where it was.
inline bool AppWasPutBack(double passed) {
    return passed < 0 && AppIsRunning() && app_run.stats.delta_time >= 0;
}
