// Playing a curve of many keys, beside one of few.
#include "bench/turns.h"
#include "objs/curve/tuvo_curve.h"

#include <cmath>

// Uneven keys lie the closer together the later they are.
static void fill(Curve *curve, int count, bool is_even) {
    for (int i = 0; i < count; ++i) {
        float share = float(i) / float(count - 1), time = is_even ? share : 2 * share - share * share;
        bez3 key;
        key.v = {time * 100, float(i * 7 % 10)};
        CurveAddKeyframe(curve, 0, InterpolationType::kBezier, HandleType::kAuto, key, 0, 0, 0);
    }
    CurveSortKeyframes(curve);
}

// Thousand times a curve of many keys, and one of few: frame by frame as a channel does, or in one frame by
// as many channels that share it.
static void PlayingTenThousandKeys(benchmark::State &state) {
    bool is_even = state.range(0), is_shared = state.range(1);
    Curve many, few;
    fill(&many, 10000, is_even);
    fill(&few, 10, is_even);
    std::vector<float> times;
    for (int i = 0; i < 1000; ++i) times.push_back(is_shared ? float(i * 677 % 1000) / 10 : float(i) / 60);

    float now = 0, sum = 0;
    auto play = [&](const Curve &curve) {
        for (float time : times) sum += CurveEvaluate(&curve, now + time, CycleMode::kLoop, false);
        benchmark::DoNotOptimize(sum);
    };
    auto ours = [&] {
        now = std::fmod(now + (is_shared ? 1 : 1000) / 60.0f, 100.0f);
        play(many);
    };
    Turns(state, ours, [&] { play(few); });
}
BENCHMARK(PlayingTenThousandKeys)
    ->ArgNames({"even", "shared"})
    ->Args({1, 0})
    ->Args({0, 0})
    ->Args({1, 1})
    ->UseManualTime();
