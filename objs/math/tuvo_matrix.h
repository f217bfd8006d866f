// Matrices and the rotations they hold. Rows transform row vectors (tuvo_types.h), so rows 0 to 2 are the
// images of the axes, and their lengths the scale; row 3 of a mat4 is the location. What is applied to a
// matrix acts before it: mat4_mul(a, b) transforms by b first, mat4_translate moves along the matrix's own
// axes.
//
// Angles are degrees. An Euler rotation turns about X first, then Y, then Z. The scale of a mirrored matrix
// is negative in all three components.
#pragma once

#include "objs/math/tuvo_quat.h"

#include <array>
#include <optional>

inline mat2 mat2_identity() { return {{1, 0}, {0, 1}}; }
inline mat3 mat3_identity() { return {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}; }
inline mat4 mat4_identity() { return {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}; }
inline mat4 mat4_bias() { // from -1..1 to 0..1 on each axis
    return {{0.5f, 0, 0, 0}, {0, 0.5f, 0, 0}, {0, 0, 0.5f, 0}, {0.5f, 0.5f, 0.5f, 1}};
}

template <class Matrix, class Row> Matrix MatSetRow(Matrix m, Row row, uint8_t index) {
    auto rows = std::bit_cast<std::array<Row, sizeof m / sizeof row>>(m);
    if (index < rows.size()) rows[index] = row;
    return std::bit_cast<Matrix>(rows);
}

inline vec3 Vec3MulMat3(vec3 v, mat3 m) { return v.x * m.r0 + v.y * m.r1 + v.z * m.r2; }
inline vec4 Vec4MulMat4(vec4 v, mat4 m) { return v.x * m.r0 + v.y * m.r1 + v.z * m.r2 + v.w * m.r3; }
inline mat3 mat4_get_mat3(mat4 m) { return {Vec4ToVec3(m.r0), Vec4ToVec3(m.r1), Vec4ToVec3(m.r2)}; }
inline vec3 mat4_get_loc(mat4 m) { return Vec4ToVec3(m.r3); }
inline vec3 Vec3MulRot(vec3 v, mat4 m) { return Vec3MulMat3(v, mat4_get_mat3(m)); }    // a direction
inline vec3 Vec3MulMat4(vec3 v, mat4 m) { return Vec3MulRot(v, m) + mat4_get_loc(m); } // a point

inline mat3 mat3_mul(mat3 a, mat3 b) {
    return {Vec3MulMat3(b.r0, a), Vec3MulMat3(b.r1, a), Vec3MulMat3(b.r2, a)};
}
inline mat3 mat3_scale(mat3 m, float x, float y, float z) { return {m.r0 * x, m.r1 * y, m.r2 * z}; }
inline mat3 mat3_transpose(mat3 m) {
    return {{m.r0.x, m.r1.x, m.r2.x}, {m.r0.y, m.r1.y, m.r2.y}, {m.r0.z, m.r1.z, m.r2.z}};
}
inline mat3 mat3_normalize(mat3 m) { return {VecNormalize(m.r0), VecNormalize(m.r1), VecNormalize(m.r2)}; }
inline mat3 mat3_set_scl(mat3 m, vec3 scl) { return mat3_scale(mat3_normalize(m), scl.x, scl.y, scl.z); }
inline vec3 mat3_get_dir(mat3 m, vec3 v) { return VecNormalizeFast(Vec3MulMat3(v, m)); }
inline mat4 mat3_to_mat4(mat3 m, vec4 loc) { // the location's w is ignored
    return {Vec3ToVec4(m.r0, 0), Vec3ToVec4(m.r1, 0), Vec3ToVec4(m.r2, 0), {loc.x, loc.y, loc.z, 1}};
}
vec3 mat3_get_scl(mat3 m);
// A mirrored matrix doesn't tell which axes are turned over: those of the reference, if that mirrors, too.
vec3 mat3_get_scl_near(mat3 m, vec3 reference);
mat3 mat3_inverse(mat3 m); // a singular matrix gives infinities and NaN

inline mat4 mat4_mul(mat4 a, mat4 b) {
    return {Vec4MulMat4(b.r0, a), Vec4MulMat4(b.r1, a), Vec4MulMat4(b.r2, a), Vec4MulMat4(b.r3, a)};
}
inline mat4 mat4_translate(mat4 m, float x, float y, float z) {
    return {m.r0, m.r1, m.r2, Vec4MulMat4({x, y, z, 1}, m)};
}
inline mat4 mat4_scale(mat4 m, float x, float y, float z) { return {m.r0 * x, m.r1 * y, m.r2 * z, m.r3}; }
inline mat4 mat4_transpose(mat4 m) {
    return {{m.r0.x, m.r1.x, m.r2.x, m.r3.x},
            {m.r0.y, m.r1.y, m.r2.y, m.r3.y},
            {m.r0.z, m.r1.z, m.r2.z, m.r3.z},
            {m.r0.w, m.r1.w, m.r2.w, m.r3.w}};
}
inline mat4 mat4_set_loc(mat4 m, vec3 loc) { return {m.r0, m.r1, m.r2, Vec3ToVec4(loc, 1)}; }
inline mat4 mat4_set_mat3(mat4 m, mat3 axes) { // keeps the column w
    return {Vec3ToVec4(axes.r0, m.r0.w), Vec3ToVec4(axes.r1, m.r1.w), Vec3ToVec4(axes.r2, m.r2.w), m.r3};
}
inline mat4 mat4_mul_mat3(mat4 m, mat3 n) { return mat4_set_mat3(m, mat3_mul(mat4_get_mat3(m), n)); }
inline vec3 mat4_get_scl(mat4 m) { return mat3_get_scl(mat4_get_mat3(m)); }
inline mat4 mat4_normalize(mat4 m) { return mat3_to_mat4(mat3_normalize(mat4_get_mat3(m)), m.r3); }
inline mat4 mat4_set_scl(mat4 m, vec3 scl) { return mat3_to_mat4(mat3_set_scl(mat4_get_mat3(m), scl), m.r3); }
mat4 mat4_inverse(mat4 m); // a singular matrix gives infinities and NaN
// Its rotation: the rows without the scale. Those of a mirrored matrix are one only when the scale takes the
// mirroring away with it.
mat3 mat4_get_axes(mat4 m);
bool mat3_has_right_angles(mat3 m); // to five digits; no for a row without length
inline bool mat4_is_finite(mat4 m) { return (m.r0 + m.r1 + m.r2 + m.r3) * 0 == vec4{}; }

// The rotation about an axis, which is taken to be of unit length, from the angle's sine and cosine.
mat3 Vec3AxisToMat3(vec3 axis, float sine, float cosine);
mat3 mat3_rotate(mat3 m, float angle, float x, float y, float z);
mat4 mat4_rotate(mat4 m, float angle, float x, float y, float z);

mat3 mat3_set_rot(mat3 m, vec3 angles);         // applies the rotation before m
mat4 mat4_set_rot(mat4 m, vec3 angles);         // replaces the rotation; scale and location stay
vec3 mat3_get_rot(mat3 m);                      // the solution with the smaller angles; m has no scale
vec3 mat3_get_rot_near(mat3 m, vec3 reference); // the solution nearer to the reference
vec3 mat4_get_rot(mat4 m);
mat4 mat4_set_loc_rot_scl(vec3 loc, vec3 angles, vec3 scl);

mat3 QuatToMat3(quat q);
quat mat3_to_quat(mat3 m);     // its sign follows w where that is large, else the largest of x, y and z
quat mat3_to_quat_alt(mat3 m); // its sign follows w down to 0.03
quat mat3_to_quat_near(mat3 m, quat reference); // on the reference's side
quat mat3_to_quat_alt_near(mat3 m, quat reference);
quat mat3_to_quat_safe(mat3 m); // the twist about Z, then the swing of Z to row 2; needs no row 1
quat mat4_get_quat(mat4 m);
mat4 mat4_set_quat(mat4 m, quat q); // replaces the rotation; scale and location stay
mat4 mat4_set_loc_quat_scl(vec3 loc, quat q, vec3 scl);
mat4 mat4_lerp(mat4 a, mat4 b, float t); // blends location, rotation and scale; t isn't clamped

mat3 mat3_from_normal(vec3 normal);              // axes whose third is the normal
mat3 mat3_align(vec3 a, vec3 b);                 // the shortest turn that takes a to b, both of unit length
mat4 MathLookAt(vec3 eye, vec3 target, vec3 up); // a view: the eye goes to the origin, the target to -Z
vec3 math_rotate_around(vec3 point, vec3 pivot, vec3 axis, float angle);

// The view looks down -Z; depth runs from -1 at the near plane to 1 at the far one.
mat4 mat4_ortho(float left, float right, float bottom, float top, float near, float far);
mat4 mat4_perspective(float angle, float aspect, float near, float far); // the vertical angle of view

// Between object space and the window: pixels, and a depth from 0 to 1. Nothing for what has no place there.
std::optional<vec3> MathProject(float x, float y, float z, mat4 modelview, mat4 projection, quad viewport);
std::optional<vec3> MathUnproject(float x, float y, float depth, mat4 modelview, mat4 projection,
                                  quad viewport);
