#include "objs/math/tuvo_quat.h"

quat QuatRotate(float angle, vec3 axis) {
    float half = angle * kRadiansPerDegree * 0.5f;
    vec3 v = axis * (std::sin(half) / VecMagnitude(axis));
    return {v.x, v.y, v.z, std::cos(half)};
}

quat QuatBuild(quat q) {
    float square = 1 - q.x * q.x - q.y * q.y - q.z * q.z;
    return {q.x, q.y, q.z, square < 0 ? 0 : -std::sqrt(square)};
}

// The weights of two rotations that lie the arc of the given cosine apart.
struct ArcWeights {
    float a, b;
};

static ArcWeights weights_at(float angle, float sine, float t) {
    return {std::sin((1 - t) * angle) / sine, std::sin(angle * t) / sine};
}

static ArcWeights arc_weights_acos(float cosine, float t) {
    float angle = std::acos(cosine);
    return weights_at(angle, std::sin(angle), t);
}

static ArcWeights arc_weights_atan(float cosine, float t) {
    float sine = std::sqrt(1 - cosine * cosine);
    return weights_at(std::atan2(sine, cosine), sine, t);
}

static ArcWeights arc_weights_atan_inverse(float cosine, float t) {
    float sine = std::sqrt(1 - cosine * cosine), angle = std::atan2(sine, cosine), inverse = 1 / sine;
    return {std::sin((1 - t) * angle) * inverse, std::sin(angle * t) * inverse};
}

static quat blend_along_arc(quat a, quat b, float t, ArcWeights (*arc_weights)(float cosine, float t)) {
    float cosine = VecDot(a, b);
    if (cosine < 0) {
        cosine = -cosine;
        b = -b;
    }
    ArcWeights weights = cosine > 0.999999f ? ArcWeights{1 - t, t} : arc_weights(cosine, t);
    return a * weights.a + b * weights.b;
}

quat QuatLerp(quat a, quat b, float t) { return blend_along_arc(a, b, t, arc_weights_acos); }
quat QuatSlerp(quat a, quat b, float t) { return blend_along_arc(a, b, t, arc_weights_atan_inverse); }
quat quat_blend(quat a, quat b, float t) { return blend_along_arc(a, b, t, arc_weights_atan); }

quat Vec3ToQuat(vec3 angles) {
    vec3 half = angles * kRadiansPerDegree * 0.5f;
    vec3 s = VecMap([](float x) { return std::sin(x); }, half);
    vec3 c = VecMap([](float x) { return std::cos(x); }, half);
    return {s.x * c.z * c.y + s.z * c.x * s.y, c.z * c.x * s.y - s.z * s.x * c.y,
            s.z * c.x * c.y + s.x * c.z * s.y, c.z * c.x * c.y - s.z * s.x * s.y};
}

vec3 QuatToEuler(quat q) {
    float x = q.x * q.x, y = q.y * q.y, z = q.z * q.z, w = q.w * q.w;
    float unit = x + y + z + w;
    float test = q.w * q.z + q.y * q.x;
    // Along a pole the first turn is lost in the second.
    if (std::fabs(test) > 0.499999f * unit) {
        float side = test > 0 ? 1 : -1;
        return {0, side * 2 * std::atan2(q.x, q.w) * kDegreesPerRadian, side * 89.999985f};
    }
    return {std::atan2(q.x * 2 * q.w - q.y * 2 * q.z, y - x - z + w) * kDegreesPerRadian,
            std::atan2(q.y * 2 * q.w - q.x * 2 * q.z, x - y - z + w) * kDegreesPerRadian,
            std::asin((test + test) / unit) * kDegreesPerRadian};
}
