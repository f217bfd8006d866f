// The formulas between two keys of a curve. Those of four values take the start, the start's outgoing handle,
// the end's incoming handle and the end. Nothing is clamped: t outside 0 to 1 extrapolates.
#pragma once

#include "objs/math/tuvo_scalar.h"

inline float InterpolationLinear(float a, float b, float t) { return MathLerp(a, b, t); }

inline float InterpolationCosine(float a, float b, float t) {
    return MathLerp(a, b, (1 - std::cos(t * 3.141592f)) * 0.5f);
}

inline float InterpolationBezier(float p0, float p1, float p2, float p3, float t) {
    float w = 1 - t;
    return w * w * 3 * t * p1 + w * w * w * p0 + w * 3 * (t * t) * p2 + t * t * t * p3;
}

inline float InterpolationCubic(float p0, float p1, float p2, float p3, float t) {
    float a0 = p2 - p3 - p1 + p0, a1 = p1 - p0 - a0, a2 = p3 - p1;
    float square = t * t;
    return a1 * square + a0 * t * square + a2 * t + p0;
}

inline float InterpolationCatmull(float p0, float p1, float p2, float p3, float t) {
    float a0 = p0 * 1.5f - p1 * 0.5f - p3 * 1.5f + p2 * 0.5f;
    float a1 = p1 - p0 * 2.5f + (p3 + p3) - p2 * 0.5f, a2 = p3 * 0.5f - p1 * 0.5f;
    float square = t * t;
    return a0 * t * square + a1 * square + a2 * t + p0;
}

inline float InterpolationHermite(float p0, float p1, float p2, float p3, float t, float tension,
                                  float bias) {
    float k = 1 - tension;
    float m0 = (p0 - p1) * (bias + 1) * k * 0.5f + (1 - bias) * (p3 - p0) * k * 0.5f;
    float m1 = (p2 - p1) * (1 - bias) * k * 0.5f + (bias + 1) * (p3 - p0) * k * 0.5f;
    float square = t * t, cube = t * square;
    float h0 = cube + cube - square * 3 + 1, h1 = cube - (square + square) + t, h2 = cube - square;
    float h3 = square * 3 - (cube + cube);
    return m0 * h1 + h0 * p0 + m1 * h2 + h3 * p3;
}
