// The one random generator behind every engine function and Lua's math.random, so that a project plays the
// same everywhere.
#pragma once

#include <cstdint>

inline constexpr int kRandomMax = 32767;

void RandomSeed(uint32_t seed);
int RandomNext(); // 0 to kRandomMax
