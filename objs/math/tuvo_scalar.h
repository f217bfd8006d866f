// Arithmetic on single numbers: what vectors, matrices and curves are computed with, random numbers and
// noise.
//
// Throughout this folder the steps and their order are part of the result, to the last bit: projects are
// built on the numbers that come out. Simplify nothing that rounds differently.
#pragma once

#include "objs/math/tuvo_number.h"

#include <bit>
#include <cmath>
#include <cstdint>

// Neither is the float nearest to the true factor, nor are they each other's reciprocal.
inline constexpr float kRadiansPerDegree = 0.017453f;
inline constexpr float kDegreesPerRadian = 57.29578f;

// Equal values, zeros of different sign and NaN all give b.
inline float MathMin(float a, float b) { return a < b ? a : b; }
inline float MathMax(float a, float b) { return a > b ? a : b; }

template <class T> T MathClamp(T value, T min, T max) {
    return value < min ? min : value > max ? max : value;
}
// Past one end the value jumps to the other.
template <class T> T MathWrap(T value, T min, T max) { return value < min ? max : value > max ? min : value; }
inline bool MathValueInRange(float value, float min, float max) { return value > min && value < max; }

inline float MathLerp(float a, float b, float t) { return (1 - t) * a + t * b; }
inline float MathSmooth(float t) { return (3 - 2 * t) * (t * t); }
inline float MathSmoothstep(float edge0, float edge1, float x) {
    return MathSmooth(MathClamp((x - edge0) / (edge1 - edge0), 0.0f, 1.0f));
}

// About 1 / sqrt(x), up to 0.2 % short: a guess from the float's bits and one step of Newton's method.
inline float MathInverseSqrt(float x) {
    float guess = std::bit_cast<float>(0x5F3759DF - uint32_t(std::bit_cast<int32_t>(x) >> 1));
    return (1.5f - 0.5f * x * guess * guess) * guess;
}

float MathNormalizeFloat(float value, uint8_t digits); // rounds to that many decimals, halves upwards
float MathNormalizeAngle(float degrees);               // from 0 up to 360
int32_t MathSnap(int32_t value, uint32_t step);        // the nearest multiple of step, halves upwards

uint32_t MathRandomui(uint32_t max); // below max, or below kRandomMax for 0
float MathRandomf();                 // 0 to 1, both included

// Fractal value noise from 0 to below 1; each further octave doubles the frequency and halves the weight.
float MathPerlin1d(float x, int32_t seed, float frequency, int32_t octaves);
float MathPerlin2d(float x, float y, int32_t seed, float frequency, int32_t octaves);
