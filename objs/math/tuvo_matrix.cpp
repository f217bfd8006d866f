#include "objs/math/tuvo_matrix.h"

vec3 mat3_get_scl(mat3 m) {
    vec3 scl = {VecMagnitude(m.r0), VecMagnitude(m.r1), VecMagnitude(m.r2)};
    return VecDot(Vec3Cross(m.r0, m.r1), m.r2) < 0 ? -scl : scl;
}

vec3 mat3_get_scl_near(mat3 m, vec3 reference) {
    vec3 scl = mat3_get_scl(m);
    bool is_mirrored = reference.x * reference.y * reference.z < 0;
    if (!(scl.x < 0) || !is_mirrored) return scl;
    return VecMap([](float length, float sign) { return std::copysign(length, sign); }, scl, reference);
}

mat3 mat4_get_axes(mat4 m) {
    mat3 axes = mat3_normalize(mat4_get_mat3(m));
    return mat4_get_scl(m).x < 0 ? mat3_scale(axes, -1, -1, -1) : axes;
}

static bool is_upright(vec3 a, vec3 b) {
    static constexpr float kSheared = 1e-5f;
    float along = VecDot(a, b), lengths = VecSquaredLength(a) * VecSquaredLength(b);
    return lengths > 0 && along * along <= kSheared * kSheared * lengths;
}

bool mat3_has_right_angles(mat3 m) {
    return is_upright(m.r0, m.r1) && is_upright(m.r1, m.r2) && is_upright(m.r2, m.r0);
}

mat3 mat3_inverse(mat3 m) {
    mat3 cofactors = {Vec3Cross(m.r1, m.r2), Vec3Cross(m.r2, m.r0), Vec3Cross(m.r0, m.r1)};
    float r = 1 / VecDot(m.r0, cofactors.r0);
    return mat3_scale(mat3_transpose(cofactors), r, r, r);
}

// The determinants of two rows' pairs of columns.
struct RowMinors {
    float xy, xz, xw, yz, yw, zw;
    RowMinors(vec4 a, vec4 b)
        : xy(a.x * b.y - a.y * b.x), xz(a.x * b.z - a.z * b.x), xw(a.x * b.w - a.w * b.x),
          yz(a.y * b.z - a.z * b.y), yw(a.y * b.w - a.w * b.y), zw(a.z * b.w - a.w * b.z) {}
};

// The cofactors of the row that these three leave out.
static vec4 row_cofactors(vec4 row, const RowMinors &others) {
    return {row.y * others.zw - row.z * others.yw + row.w * others.yz,
            row.z * others.xw - row.x * others.zw - row.w * others.xz,
            row.x * others.yw - row.y * others.xw + row.w * others.xy,
            row.y * others.xz - row.x * others.yz - row.z * others.xy};
}

mat4 mat4_inverse(mat4 m) {
    RowMinors upper(m.r0, m.r1), lower(m.r2, m.r3);
    mat4 cofactors = {row_cofactors(m.r1, lower), -row_cofactors(m.r0, lower), row_cofactors(m.r3, upper),
                      -row_cofactors(m.r2, upper)};
    float r = 1 / VecDot(m.r0, cofactors.r0);
    mat4 adjugate = mat4_transpose(cofactors);
    return {adjugate.r0 * r, adjugate.r1 * r, adjugate.r2 * r, adjugate.r3 * r};
}

mat3 Vec3AxisToMat3(vec3 axis, float sine, float cosine) {
    auto [x, y, z] = axis;
    float s = sine, c = cosine, t = 1 - cosine;
    return {{x * x * t + c, y * x * t + z * s, z * x * t - y * s},
            {y * x * t - z * s, y * y * t + c, y * z * t + x * s},
            {z * x * t + y * s, y * z * t - x * s, z * z * t + c}};
}

static mat3 axis_rotation(float angle, vec3 axis) {
    float radians = angle * kRadiansPerDegree;
    return Vec3AxisToMat3(axis, std::sin(radians), std::cos(radians));
}

mat3 mat3_rotate(mat3 m, float angle, float x, float y, float z) {
    return mat3_mul(m, axis_rotation(angle, {x, y, z}));
}

mat4 mat4_rotate(mat4 m, float angle, float x, float y, float z) {
    return mat4_mul_mat3(m, axis_rotation(angle, {x, y, z}));
}

mat3 mat3_set_rot(mat3 m, vec3 angles) {
    m = mat3_rotate(m, angles.z, 0, 0, 1);
    m = mat3_rotate(m, angles.y, 0, 1, 0);
    return mat3_rotate(m, angles.x, 1, 0, 0);
}

mat4 mat4_set_rot(mat4 m, vec3 angles) {
    vec3 scl = mat4_get_scl(m);
    return mat4_set_mat3(m, mat3_scale(mat3_set_rot(mat3_identity(), angles), scl.x, scl.y, scl.z));
}

mat4 mat4_set_loc_rot_scl(vec3 loc, vec3 angles, vec3 scl) {
    return mat3_to_mat4(mat3_set_scl(mat3_set_rot(mat3_identity(), angles), scl), Vec3ToVec4(loc, 1));
}

// Two sets of angles, in radians, that give the same rotation.
struct EulerSolutions {
    vec3 first, second;
};

// h is the cosine of the Y angle. Where it vanishes only the sum of the other two angles is known, and X
// takes all of it.
static EulerSolutions euler_solutions(mat3 m, float h) {
    if (h > 0.016f) {
        return {{std::atan2(m.r1.z, m.r2.z), std::atan2(-m.r0.z, h), std::atan2(m.r0.y, m.r0.x)},
                {std::atan2(-m.r1.z, -m.r2.z), std::atan2(-m.r0.z, -h), std::atan2(-m.r0.y, -m.r0.x)}};
    }
    vec3 only = {std::atan2(-m.r2.y, m.r1.y), std::atan2(-m.r0.z, h), 0};
    return {only, only};
}

static float euler_difference(vec3 a, vec3 b) {
    return VecSum(VecMap([](float a, float b) { return std::fabs(a - b); }, a, b));
}

vec3 mat3_get_rot(mat3 m) {
    auto [first, second] = euler_solutions(m, std::sqrt(m.r0.x * m.r0.x + m.r0.y * m.r0.y));
    return (euler_difference(first, {}) <= euler_difference(second, {}) ? first : second) * kDegreesPerRadian;
}

vec3 mat3_get_rot_near(mat3 m, vec3 reference) {
    auto [first, second] = euler_solutions(m, std::hypot(m.r0.x, m.r0.y));
    reference *= kRadiansPerDegree;
    return (euler_difference(second, reference) > euler_difference(first, reference) ? first : second) *
           kDegreesPerRadian;
}

vec3 mat4_get_rot(mat4 m) { return mat3_get_rot(mat3_normalize(mat4_get_mat3(m))); }

mat3 QuatToMat3(quat q) {
    auto [x, y, z, w] = q * 1.414213f; // so that the products below come doubled
    return {{1 - y * y - z * z, y * x + w * z, z * x - w * y},
            {y * x - w * z, 1 - x * x - z * z, z * y + w * x},
            {z * x + w * y, z * y - w * x, 1 - x * x - y * y}};
}

quat mat3_to_quat(mat3 matrix) {
    auto m = std::bit_cast<std::array<std::array<float, 3>, 3>>(matrix);
    float trace = m[0][0] + m[1][1] + m[2][2];
    if (trace > 0) {
        quat q = {m[1][2] - m[2][1], m[2][0] - m[0][2], m[0][1] - m[1][0], trace + 1};
        return VecNormalize(q * (0.5f * std::sqrt(trace + 1)));
    }
    int i = m[1][1] > m[0][0] ? 1 : 0;
    if (m[2][2] > m[i][i]) i = 2;
    int j = (i + 1) % 3, k = (j + 1) % 3;
    float square = m[i][i] - (m[k][k] + m[j][j]) + 1;
    std::array<float, 3> v;
    v[i] = square;
    v[j] = m[i][j] + m[j][i];
    v[k] = m[i][k] + m[k][i];
    return VecNormalize(quat{v[0], v[1], v[2], m[j][k] - m[k][j]} * (0.5f * std::sqrt(square)));
}

quat mat3_to_quat_alt(mat3 m) {
    auto [r0, r1, r2] = m;
    float square = (r0.x + 1 + r1.y + r2.z) * 0.25f;
    if (square > 0.001f) {
        float w = std::sqrt(square), f = 1 / (4 * w);
        return VecNormalize(quat{(r1.z - r2.y) * f, (r2.x - r0.z) * f, (r0.y - r1.x) * f, w});
    }
    if (r0.x > r1.y && r0.x > r2.z) {
        float s = 2 * std::sqrt(1 + r0.x - r1.y - r2.z), f = 1 / s;
        return VecNormalize(quat{0.25f * s, (r1.x + r0.y) * f, (r0.z + r2.x) * f, (r1.z - r2.y) * f});
    }
    if (r1.y > r2.z) {
        float s = 2 * std::sqrt(1 + r1.y - r0.x - r2.z), f = 1 / s;
        return VecNormalize(quat{(r1.x + r0.y) * f, 0.25f * s, (r2.y + r1.z) * f, (r2.x - r0.z) * f});
    }
    float s = 2 * std::sqrt(1 + r2.z - r0.x - r1.y), f = 1 / s;
    return VecNormalize(quat{(r0.z + r2.x) * f, (r2.y + r1.z) * f, 0.25f * s, (r0.y - r1.x) * f});
}

static quat on_side_of(quat reference, quat q) { return VecDot(q, reference) < 0 ? -q : q; }

quat mat3_to_quat_near(mat3 m, quat reference) { return on_side_of(reference, mat3_to_quat(m)); }
quat mat3_to_quat_alt_near(mat3 m, quat reference) { return on_side_of(reference, mat3_to_quat_alt(m)); }

quat mat3_to_quat_safe(mat3 m) {
    vec3 z = m.r2;
    vec3 axis = VecNormalize(vec3{z.y, -z.x, 0});
    float swing_angle = z.z <= -1 ? 3.141592f : z.z >= 1 ? 0 : std::acos(z.z);
    float s = std::sin(swing_angle * 0.5f);
    quat swing = {-axis.x * s, -axis.y * s, 0, std::cos(swing_angle * 0.5f)};
    vec3 unswung = Vec3MulMat3(m.r0, mat3_inverse(QuatToMat3(swing)));
    float twist_angle = std::atan2(unswung.y, unswung.x);
    quat twist = {0, 0, std::sin(twist_angle * 0.5f), std::cos(twist_angle * 0.5f)};
    return VecNormalize(QuatMul(swing, twist));
}

quat mat4_get_quat(mat4 m) { return mat3_to_quat(mat3_normalize(mat4_get_mat3(m))); }

mat4 mat4_set_quat(mat4 m, quat q) {
    vec3 scl = mat4_get_scl(m);
    return mat4_scale(mat4_set_mat3(m, QuatToMat3(q)), scl.x, scl.y, scl.z);
}

mat4 mat4_set_loc_quat_scl(vec3 loc, quat q, vec3 scl) {
    return mat3_to_mat4(mat3_set_scl(QuatToMat3(VecNormalizeFast(q)), scl), Vec3ToVec4(loc, 1));
}

mat4 mat4_lerp(mat4 a, mat4 b, float t) {
    return mat4_set_loc_quat_scl(VecLerp(mat4_get_loc(a), mat4_get_loc(b), t),
                                 quat_blend(mat4_get_quat(a), mat4_get_quat(b), t),
                                 VecLerp(mat4_get_scl(a), mat4_get_scl(b), t));
}

mat3 mat3_from_normal(vec3 normal) {
    vec3 tangent = VecNormalize(Vec3Cross(normal, {normal.y, normal.z, normal.x}));
    return {tangent, VecNormalize(Vec3Cross(normal, tangent)), normal};
}

mat3 mat3_align(vec3 a, vec3 b) {
    b = VecMap([](float x) { return MathClamp(x, -0.999999f, 0.999999f); }, b);
    vec3 axis = Vec3Cross(a, b);
    float sine = VecMagnitude(axis), cosine = VecDot(a, b);
    if (sine > 0.001f) return Vec3AxisToMat3(axis / sine, sine, cosine);
    if (cosine > 0) return mat3_identity();
    return Vec3AxisToMat3(VecNormalizeFast(Vec3Ortho(b)), 0, -1);
}

mat4 MathLookAt(vec3 eye, vec3 target, vec3 up) {
    vec3 forward = VecNormalizeFast(target - eye);
    vec3 side = Vec3Cross(forward, up);
    mat3 view = mat3_transpose({side, Vec3Cross(side, forward), -forward});
    return mat3_to_mat4(view, Vec3ToVec4(Vec3MulMat3(-eye, view), 1));
}

vec3 math_rotate_around(vec3 point, vec3 pivot, vec3 axis, float angle) {
    return pivot + Vec3MulQuat(point - pivot, QuatRotate(angle, axis));
}

mat4 mat4_ortho(float left, float right, float bottom, float top, float near, float far) {
    return {{2 / (right - left), 0, 0, 0},
            {0, 2 / (top - bottom), 0, 0},
            {0, 0, -2 / (far - near), 0},
            {-(right + left) / (right - left), -(top + bottom) / (top - bottom), -(far + near) / (far - near),
             1}};
}

mat4 mat4_perspective(float angle, float aspect, float near, float far) {
    float half = angle * 0.5f * kRadiansPerDegree;
    float cotangent = std::cos(half) / std::sin(half);
    return {{cotangent / aspect, 0, 0, 0},
            {0, cotangent, 0, 0},
            {0, 0, -(far + near) / (far - near), -1},
            {0, 0, far * near * -2 / (far - near), 0}};
}

std::optional<vec3> MathProject(float x, float y, float z, mat4 modelview, mat4 projection, quad viewport) {
    vec4 clip = Vec4MulMat4(Vec4MulMat4({x, y, z, 1}, modelview), projection);
    if (clip.w == 0) return {};
    return vec3{(clip.x / clip.w * 0.5f + 0.5f) * float(viewport.width) + float(viewport.x),
                (clip.y / clip.w * 0.5f + 0.5f) * float(viewport.height) + float(viewport.y),
                clip.z / clip.w * 0.5f + 0.5f};
}

std::optional<vec3> MathUnproject(float x, float y, float depth, mat4 modelview, mat4 projection,
                                  quad viewport) {
    vec4 clip = {(x - float(viewport.x)) / float(viewport.width) * 2 - 1,
                 (y - float(viewport.y)) / float(viewport.height) * 2 - 1, depth * 2 - 1, 1};
    vec4 object = Vec4MulMat4(clip, mat4_inverse(mat4_mul(projection, modelview)));
    if (object.w == 0) return {};
    return Vec4ToVec3(object) / object.w;
}
