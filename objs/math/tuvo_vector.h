// Arithmetic on vec2, vec3, vec4 and quat, each operation written once for all types that have it. The
// operators work component by component; scripts reach them by their names further down.
#pragma once

#include "objs/math/tuvo_scalar.h"
#include "objs/math/tuvo_types.h"

#include <concepts>
#include <cstring>

// All that the operations know of the types: f applied to each component, and f joining the components into
// one number in the type's own order.
template <class F, std::same_as<vec2>... V> vec2 VecMap(F f, V... v) { return {f(v.x...), f(v.y...)}; }
template <class F, std::same_as<vec3>... V> vec3 VecMap(F f, V... v) {
    return {f(v.x...), f(v.y...), f(v.z...)};
}
template <class F, std::same_as<vec4>... V> vec4 VecMap(F f, V... v) {
    return {f(v.x...), f(v.y...), f(v.z...), f(v.w...)};
}
template <class F, std::same_as<quat>... V> quat VecMap(F f, V... v) {
    return {f(v.x...), f(v.y...), f(v.z...), f(v.w...)};
}
template <class F> float VecFold(F f, vec2 v) { return f(v.x, v.y); }
template <class F> float VecFold(F f, vec3 v) { return f(v.z, f(v.x, v.y)); }
template <class F> float VecFold(F f, vec4 v) { return f(v.w, f(f(v.x, v.y), v.z)); }
template <class F> float VecFold(F f, quat v) { return f(v.w, f(f(v.x, v.y), v.z)); }

template <class V>
concept Vector = std::same_as<V, vec2> || std::same_as<V, vec3> || std::same_as<V, vec4>;
template <class V>
concept VectorOrQuat = Vector<V> || std::same_as<V, quat>;

template <VectorOrQuat V> V operator-(V v) {
    return VecMap([](float x) { return -x; }, v);
}
template <VectorOrQuat V> V operator+(V a, V b) {
    return VecMap([](float a, float b) { return a + b; }, a, b);
}
template <VectorOrQuat V> V operator-(V a, V b) {
    return VecMap([](float a, float b) { return a - b; }, a, b);
}
template <VectorOrQuat V> V operator*(V v, float f) {
    return VecMap([f](float x) { return x * f; }, v);
}
// Clang looks at the types before the concept, and refuses an operator for plain numbers.
template <VectorOrQuat V, class = decltype(V::x)> V operator*(float f, V v) { return v * f; }
template <Vector V> V operator*(V a, V b) {
    return VecMap([](float a, float b) { return a * b; }, a, b);
}
template <Vector V> V operator/(V a, V b) {
    return VecMap([](float a, float b) { return a / b; }, a, b);
}
template <Vector V> V operator/(V v, float f) {
    return VecMap([f](float x) { return x / f; }, v);
}
template <VectorOrQuat V> V &operator+=(V &a, V b) { return a = a + b; }
template <VectorOrQuat V> V &operator-=(V &a, V b) { return a = a - b; }
template <VectorOrQuat V> V &operator*=(V &v, float f) { return v = v * f; }

template <VectorOrQuat V> V VecInvert(V v) { return -v; }
template <VectorOrQuat V> V VecAdd(V a, V b) { return a + b; }
template <VectorOrQuat V> V VecSub(V a, V b) { return a - b; }
template <VectorOrQuat V> V VecMulf(V v, float f) { return v * f; }
template <Vector V> V VecMul(V a, V b) { return a * b; }
template <Vector V> V VecDiv(V a, V b) { return a / b; }
template <Vector V> V VecDivf(V v, float f) { return v / f; }

// Two ways to compare any value type: by numbers, and bit by bit, where 0 differs from -0 and NaN equals
// itself.
template <class T> bool EqualValues(T a, T b) { return a == b; }
template <class T> bool EqualBits(T a, T b) { return std::memcmp(&a, &b, sizeof a) == 0; }

template <Vector V> bool VecIsZero(V v) { return v == V{}; }

template <VectorOrQuat V> float VecSum(V v) {
    return VecFold([](float a, float b) { return a + b; }, v);
}
template <VectorOrQuat V> float VecDot(V a, V b) {
    return VecSum(VecMap([](float a, float b) { return a * b; }, a, b));
}
// The squared length: cheaper, and as good for comparing.
template <VectorOrQuat V> float VecSquaredLength(V v) { return VecDot(v, v); }
template <VectorOrQuat V> float VecMagnitude(V v) { return std::sqrt(VecSquaredLength(v)); }
template <Vector V> float VecDistance(V a, V b) { return VecMagnitude(a - b); }

// What is too short to have a length comes back unchanged.
template <VectorOrQuat V> V VecNormalize(V v) {
    float length = VecMagnitude(v);
    return length == 0 ? v : v * (1 / length);
}
template <VectorOrQuat V> V VecNormalizeFast(V v) {
    float square = VecSquaredLength(v);
    return square == 0 ? v : v * MathInverseSqrt(square);
}

template <Vector V> V VecLerp(V a, V b, float t) { return (1 - t) * a + t * b; }
template <Vector V> V VecMid(V a, V b) { return (a + b) * 0.5f; }
template <Vector V> V VecMin(V a, V b) { return VecMap(MathMin, a, b); }
template <Vector V> V VecMax(V a, V b) { return VecMap(MathMax, a, b); }
template <Vector V> float VecLow(V v) { return VecFold(MathMin, v); }
template <Vector V> float VecHigh(V v) { return VecFold(MathMax, v); }

// In radians; not a number for a vector without length, or when rounding takes the cosine past 1.
template <Vector V> float VecAngle(V a, V b) {
    return std::acos(VecDot(a, b) / (VecMagnitude(a) * VecMagnitude(b)));
}

inline vec2 Vec2Cross(vec2 a, vec2 b) { return {a.x * b.y - a.y * b.x, 0}; }
inline vec3 Vec2ToVec3(vec2 v, float z) { return {v.x, v.y, z}; }

inline vec3 Vec3Cross(vec3 a, vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float Vec3Angle(vec3 a, vec3 b) { return VecAngle(a, b) * kDegreesPerRadian; }
inline vec4 Vec3ToVec4(vec3 v, float w) { return {v.x, v.y, v.z, w}; }
inline vec3 Vec3Reflect(vec3 v, vec3 normal) { return v - 2 * VecDot(v, normal) * normal; }
inline vec3 Vec3Bounce(vec3 v, vec3 normal, float factor) { return Vec3Reflect(v, normal) * factor; }
inline vec3 Vec3Project(vec3 a, vec3 b) { return VecDot(a, b) / VecDot(b, b) * b; }

// 0, 1 or 2 for the component of the largest magnitude; ties fall to the later one.
inline int Vec3GetDominantAxis(vec3 v) {
    float x = std::fabs(v.x), y = std::fabs(v.y), z = std::fabs(v.z);
    return x > y ? (x > z ? 0 : 2) : (y > z ? 1 : 2);
}
vec3 Vec3Ortho(vec3 v);   // perpendicular to v, not of unit length
float Vec3AngleX(vec3 v); // the elevation above the XY plane in degrees
float Vec3AngleZ(vec3 v); // the turn about +Z that takes +Y to v, from 0 up to 360 degrees

inline vec3 Vec4ToVec3(vec4 v) { return {v.x, v.y, v.z}; }
inline quat Vec4ToQuat(vec4 v) { return {v.x, v.y, v.z, v.w}; }
inline float Vec4SquaredLength3(vec4 v) { return VecSquaredLength(Vec4ToVec3(v)); }
inline vec4 Vec4MulVec3(vec4 v, vec3 factors) { return Vec3ToVec4(Vec4ToVec3(v) * factors, v.w); }
inline vec4 Vec4DivVec3(vec4 v, vec3 divisors) { return Vec3ToVec4(Vec4ToVec3(v) / divisors, v.w); }
inline vec4 Vec4SetColor(vec4 v) {
    return VecMap([](float x) { return MathClamp(x, 0.0f, 1.0f); }, v);
}
