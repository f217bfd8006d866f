// Two ways to do the same, by turns, so that both see the same machine. "ratio" is the first one's time as a
// multiple of the second one's.
#pragma once

#include <benchmark/benchmark.h>
#include <chrono>

inline void NothingAfter() {}

// What comes after each round isn't measured.
template <class Ours, class Other>
void Turns(benchmark::State &state, Ours ours, Other other, void (*after)() = NothingAfter) {
    using Clock = std::chrono::steady_clock;
    std::chrono::duration<double> ours_time{}, other_time{};
    for (auto _ : state) {
        Clock::time_point start = Clock::now();
        ours();
        Clock::time_point middle = Clock::now();
        other();
        other_time += Clock::now() - middle;
        ours_time += middle - start;
        state.SetIterationTime(std::chrono::duration<double>(middle - start).count());
        after();
    }
    state.counters["ratio"] = ours_time / other_time;
}
