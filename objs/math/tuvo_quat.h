// Rotations as quaternions: (axis * sin(angle / 2), cos(angle / 2)). A product a b turns by b first, then by
// a. Angles are degrees.
#pragma once

#include "objs/math/tuvo_vector.h"

inline quat QuatMul(quat a, quat b) {
    return {a.x * b.w + a.w * b.x + a.y * b.z - a.z * b.y, a.y * b.w + a.w * b.y + a.z * b.x - a.x * b.z,
            a.z * b.w + a.w * b.z + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
// The product with (v, 0).
inline quat QuatMulVec3(quat q, vec3 v) {
    return {q.w * v.x + q.y * v.z - q.z * v.y, q.z * v.x + q.w * v.y - q.x * v.z,
            q.x * v.y + q.w * v.z - q.y * v.x, -(q.x * v.x) - q.y * v.y - q.z * v.z};
}
inline quat QuatConjugate(quat q) { return {-q.x, -q.y, -q.z, q.w}; }
inline vec3 QuatToVec3(quat q) { return {q.x, q.y, q.z}; }
inline vec4 QuatToVec4(quat q) { return {q.x, q.y, q.z, q.w}; }

// Turns v; a quaternion that isn't of unit length scales it by its squared length.
inline vec3 Vec3MulQuat(vec3 v, quat q) { return QuatToVec3(QuatMul(QuatMulVec3(q, v), QuatConjugate(q))); }

quat QuatRotate(float angle, vec3 axis);  // the axis may have any length but 0
quat QuatBuild(quat q);                   // x, y and z with the w, never positive, that makes them a unit
quat QuatLerp(quat a, quat b, float t);   // along the shorter arc; t isn't clamped
quat QuatSlerp(quat a, quat b, float t);  // the same, its angle taken from an arc tangent
quat quat_blend(quat a, quat b, float t); // as transforms are blended: QuatSlerp but for the last bits

// The two aren't each other's inverse: they compose the turns about the axes in different orders.
quat Vec3ToQuat(vec3 angles); // turns about Z first, then Y, then X
vec3 QuatToEuler(quat q);     // turns about X first, then Z, then Y
