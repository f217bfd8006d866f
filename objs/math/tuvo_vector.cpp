#include "objs/math/tuvo_vector.h"

vec3 Vec3Ortho(vec3 v) {
    switch (Vec3GetDominantAxis(v)) {
    case 0:
        return {-v.y - v.z, v.x, v.x};
    case 1:
        return {v.y, -v.x - v.z, v.y};
    default:
        return {v.z, v.z, -v.x - v.y};
    }
}

float Vec3AngleX(vec3 v) {
    return std::asin(v.z / std::hypot(std::hypot(v.x, v.y), v.z)) * kDegreesPerRadian;
}

float Vec3AngleZ(vec3 v) {
    if (v.x == 0 && v.y == 0) return 0;
    float angle = std::asin(v.x / std::hypot(v.x, v.y)) * kDegreesPerRadian;
    return std::fmod(v.y < 0 ? angle + 180 : 360 - angle, 360.0f);
}
