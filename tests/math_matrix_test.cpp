#include "objs/math/tuvo_matrix.h"
#include "tests/math_cases.h"

TEST(MathMatrix, Mat3) {
    const mat3 one = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, m = {{1, 2, -0.3f}, {0.4f, -5, 6}, {7, 0.8f, 1.1f}};
    const mat3 flat = {{1, 2, 3}, {0, 0, 0}, {1, 2, 3}}, mirror = {{2, 0, 0}, {0, -3, 0}, {0, 0, 4}};
    const vec3 v = {3, -4, 1.7f}, e = {30, -50, 70}, far = {170, 10, -100};
    MathScript script(NAMED(one, m, flat, mirror, v, e, far));
    script.expect({
        {"Mat3:Equal(one, Mat3:Scale(one, 1, 1, 1))", EqualBits(one, mat3_scale(one, 1, 1, 1)), "true"},
        {"Mat3:SetRow(m, v, 1)", MatSetRow(m, v, 1),
         "1 2 -0.300000012 3 -4 1.70000005 7 0.800000012 1.10000002"},
        {"Mat3:Inverse(m)", mat3_inverse(m),
         "-0.165530995 -0.0392131656 0.168745175 0.667909503 0.0514271073 -0.0983543321 0.567626655 0.21213679 -0.0932116285"},
        {"Mat3:Inverse(Mat3:Zero())", mat3_inverse({}), "nan nan nan nan nan nan nan nan nan"},
        {"Mat3:Normalize(flat)", mat3_normalize(flat),
         "0.267261237 0.534522474 0.801783681 0 0 0 0.267261237 0.534522474 0.801783681"},
        {"Mat3:Mul(m, Mat3:Transpose(m))", mat3_mul(m, mat3_transpose(m)),
         "50.1599998 5.5999999 9.80000019 5.5999999 29.6399994 -29.7200012 9.80000019 -29.7200012 37.2999992"},
        {"Mat3:SetScl(m, v)", mat3_set_scl(m, v),
         "1.3297267 2.65945339 -0.398918033 -0.204590872 2.55738592 -3.06886292 1.66878939 0.190718785 0.262238324"},
        {"Mat3:GetScl(m)", mat3_get_scl(m), "2.2561028 7.82048607 7.1309185"},
        {"Mat3:GetScl(mirror)", mat3_get_scl(mirror), "-2 -3 -4"},
        {"Mat3:GetDir(m, v)", mat3_get_dir(m, v), "0.348207146 0.716311872 -0.602948129"},
        {"Mat3:Rotate(m, 33, 0.6, 0, 0.8)", mat3_rotate(m, 33, 0.6f, 0, 0.8f),
         "1.61308384 -0.323070198 2.43038201 2.18721557 -4.80336571 5.522223 6.54018784 2.54230285 -0.94778657"},
        {"Vec3:AxisToMat3(Vec3:Set(0, 0, 1), 1, 0)", Vec3AxisToMat3({0, 0, 1}, 1, 0), "0 1 0 -1 0 0 0 0 1"},
        {"Mat3:SetRot(one, e)", mat3_set_rot(one, e),
         "0.219862521 0.604028761 0.76603508 -0.944800854 -0.0636942685 0.321394473 0.242923528 -0.794413149 0.556682885"},
        {"Mat3:GetRot(Mat3:SetRot(one, e))", mat3_get_rot(mat3_set_rot(one, e)),
         "29.9994965 -49.9991684 69.9988251"},
        {"Mat3:GetRot(Mat3:SetRot(one, far))", mat3_get_rot(mat3_set_rot(one, far)),
         "-10.0028477 170.000168 80.0016708"},
        {"Mat3:GetRot(Mat3:SetRot(one, far), far)", mat3_get_rot_near(mat3_set_rot(one, far), far),
         "169.997147 9.99983215 -99.9983292"},
        {"Mat3:GetRot(Mat3:SetRot(one, Vec3:Set(45, 90, 30)))", mat3_get_rot(mat3_set_rot(one, {45, 90, 30})),
         "14.9997482 89.998497 0"},
        {"Mat3:FromNormal(Vec3:Set(0, 0, 2))", mat3_from_normal({0, 0, 2}), "-1 0 0 0 -1 0 0 0 2"},
        {"Mat3:FromNormal(v)", mat3_from_normal(v),
         "-0.612927437 -0.650386393 -0.448684245 0.54920274 0.0575781837 -0.833703279 3 -4 1.70000005"},
        {"Mat3:Align(Vec3:Set(1, 0, 0), Vec3:Set(0, 1, 0))", mat3_align({1, 0, 0}, {0, 1, 0}),
         "0 0.999998987 0 -0.999998987 0 0 0 0 1"},
        {"Mat3:Align(Vec3:Set(0, 0, 1), Vec3:Set(0, 0, -1))", mat3_align({0, 0, 1}, {0, 0, -1}),
         "-0.000500023365 0.999499977 0 0.999499977 -0.000500023365 0 0 0 -1"},
        {"Mat3:Align(Vec3:Set(0, 1, 0), Vec3:Set(0, 1, 0))", mat3_align({0, 1, 0}, {0, 1, 0}),
         "1 0 0 0 1 0 0 0 1"},
    });
}

// One quaternion for each branch: w large, w small but counted, w lost, and half turns about each axis.
TEST(MathMatrix, Quaternions) {
    const quat a = {0.1f, -0.2f, 0.3f, 0.9f}, b = {-0.115f, -0.941f, 0.162f, 0.274f};
    const quat c = {0.993f, 0.101f, 0.051f, 0.020f}, x = {1, 0, 0, 0}, y = {0, 1, 0, 0}, z = {0, 0, 1, 0};
    MathScript script(NAMED(a, b, c, x, y, z));
    script.expect({
        {"Quat:ToMat3(a)", QuatToMat3(a),
         "0.740000248 0.499999583 0.419999629 -0.579999506 0.800000191 0.0599999353 -0.299999744 -0.299999744 0.900000095"},
        {"Mat3:ToQuat(Quat:ToMat3(a))", mat3_to_quat(QuatToMat3(a)),
         "0.0974468067 -0.194893613 0.292340428 0.931159317"},
        {"Mat3:ToQuat(Quat:ToMat3(b))", mat3_to_quat(QuatToMat3(b)),
         "0.114998519 0.940987825 -0.161997914 -0.273996472"},
        {"Mat3:ToQuat(Quat:ToMat3(b), b)", mat3_to_quat_near(QuatToMat3(b), b),
         "-0.114998519 -0.940987825 0.161997914 0.273996472"},
        {"Mat3:ToQuat(Quat:ToMat3(z))", mat3_to_quat(QuatToMat3(z)), "0 0 1 0"},
        {"Mat3:ToQuatAlt(Quat:ToMat3(b))", mat3_to_quat_alt(QuatToMat3(b)),
         "-0.115001373 -0.94101125 0.162001938 0.273911983"},
        {"Mat3:ToQuatAlt(Quat:ToMat3(c))", mat3_to_quat_alt(QuatToMat3(c)),
         "0.991930902 0.100891232 0.0509451069 0.0574335381"},
        {"Mat3:ToQuatAlt(Quat:ToMat3(y))", mat3_to_quat_alt(QuatToMat3(y)), "0 1 0 0"},
        {"Mat3:ToQuatAlt(Quat:ToMat3(z))", mat3_to_quat_alt(QuatToMat3(z)), "0 0 1 0"},
        {"Mat3:ToQuatAlt(Quat:ToMat3(b), Quat:Invert(b))", mat3_to_quat_alt_near(QuatToMat3(b), -b),
         "0.115001373 0.94101125 -0.162001938 -0.273911983"},
        {"Mat3:ToQuatSafe(Quat:ToMat3(b))", mat3_to_quat_safe(QuatToMat3(b)),
         "-0.114998043 -0.940999866 0.161979407 0.273966461"},
        {"Mat3:ToQuatSafe(Quat:ToMat3(x))", mat3_to_quat_safe(QuatToMat3(x)), "0 0 0 1"},
    });
}

TEST(MathMatrix, Mat4) {
    const mat4 m = {{1, 2, -0.3f, 0.5f}, {0.4f, -5, 6, -0.25f}, {7, 0.8f, 1.1f, 0.125f}, {10, 11, -12, 2}};
    const mat3 n = {{0.3f, -1, 2}, {3, 0.4f, 5}, {-6, 7, 0.8f}};
    const quat q = {0.1f, -0.2f, 0.3f, 0.9f}, r = {-0.4f, 0.1f, 0.5f, 0.7f};
    const vec3 loc = {7, 8, 9}, e = {30, -50, 70}, scl = {2, 3, -4};
    const vec4 p = {1, 2, 3, 4};
    MathScript script(NAMED(m, n, q, r, loc, e, scl, p));
    script.expect({
        {"Mat4:SetRow(m, p, 3)", MatSetRow(m, p, 3),
         "1 2 -0.300000012 0.5 0.400000006 -5 6 -0.25 7 0.800000012 1.10000002 0.125 1 2 3 4"},
        {"Mat4:SetRow(m, p, 4)", MatSetRow(m, p, 4),
         "1 2 -0.300000012 0.5 0.400000006 -5 6 -0.25 7 0.800000012 1.10000002 0.125 10 11 -12 2"},
        {"Vec3:MulMat4(loc, Mat4:Bias())", Vec3MulMat4(loc, mat4_bias()), "4 4.5 5"},
        {"Vec3:MulMat4(loc, m)", Vec3MulMat4(loc, m), "83.1999969 -7.79999924 43.8000031"},
        {"Vec3:MulRot(loc, m)", Vec3MulRot(loc, m), "73.1999969 -18.7999992 55.8000031"},
        {"Vec4:MulMat4(p, m)", Vec4MulMat4(p, m), "62.7999992 38.4000015 -33 8.375"},
        {"Mat4:Inverse(m)", mat4_inverse(m),
         "-0.13236618 0.0310383793 0.11768432 0.0296160709 0.470461935 -0.366817176 0.205637872 -0.176320016 0.427517533 -0.0846501216 0.122501805 -0.125117004 0.639395118 1.35440195 -0.984419048 0.570977688"},
        {"Mat4:Normalize(m)", mat4_normalize(m),
         "0.443242222 0.886484444 -0.132972673 0 0.051147718 -0.63934648 0.767215729 0 0.981640756 0.11218752 0.154257834 0 10 11 -12 1"},
        {"Mat4:Mul(m, Mat4:Transpose(m))", mat4_mul(m, mat4_transpose(m)),
         "150.160004 115.599998 -110.199997 21.2749996 115.599998 150.639999 -161.720001 24.3500004 -110.199997 -161.720001 181.300003 -25.5125008 21.2749996 24.3500004 -25.5125008 4.328125"},
        {"Mat4:MulMat3(m, n)", mat4_mul_mat3(m, n),
         "13.8999996 7.19999981 -3.8900001 0.5 38.1599998 8 7 -0.25 2.39999986 -46.3600006 44.6800003 0.125 10 11 -12 2"},
        {"Mat4:Translate(m, 0.1, 2, 3)", mat4_translate(m, 0.1f, 2, 3),
         "1 2 -0.300000012 0.5 0.400000006 -5 6 -0.25 7 0.800000012 1.10000002 0.125 31.8999996 3.5999999 3.27000046 1.92499995"},
        {"Mat4:Scale(m, 0.1, 2, 3)", mat4_scale(m, 0.1f, 2, 3),
         "0.100000001 0.200000003 -0.0300000012 0.0500000007 0.800000012 -10 12 -0.5 21 2.4000001 3.30000019 0.375 10 11 -12 2"},
        {"Mat4:SetLoc(m, loc)", mat4_set_loc(m, loc),
         "1 2 -0.300000012 0.5 0.400000006 -5 6 -0.25 7 0.800000012 1.10000002 0.125 7 8 9 1"},
        {"Mat4:SetScl(m, scl)", mat4_set_scl(m, scl),
         "0.886484444 1.77296889 -0.265945345 0 0.153443158 -1.91803944 2.30164719 0 -3.92656302 -0.448750079 -0.617031336 0 10 11 -12 1"},
        {"Mat4:SetMat3(m, n)", mat4_set_mat3(m, n),
         "0.300000012 -1 2 0.5 3 0.400000006 5 -0.25 -6 7 0.800000012 0.125 10 11 -12 2"},
        {"Mat4:Rotate(m, 33, 0.6, 0, 0.8)", mat4_rotate(m, 33, 0.6f, 0, 0.8f),
         "1.61308384 -0.323070198 2.43038201 0.5 2.18721557 -4.80336571 5.522223 -0.25 6.54018784 2.54230285 -0.94778657 0.125 10 11 -12 2"},
        {"Mat4:GetRot(m)", mat4_get_rot(m), "78.6315765 7.64140463 63.4349518"},
        {"Mat4:SetRot(m, e)", mat4_set_rot(m, e),
         "0.496032447 1.36275101 1.72825384 0.5 -7.38880205 -0.498120129 2.51346111 -0.25 1.73226786 -5.66489553 3.96966028 0.125 10 11 -12 2"},
        {"Mat4:SetLocRotScl(loc, e, scl)", mat4_set_loc_rot_scl(loc, e, scl),
         "0.439725041 1.20805752 1.53207016 0 -2.83440256 -0.191082805 0.96418345 0 -0.971694231 3.17765307 -2.22673178 0 7 8 9 1"},
        {"Mat4:GetQuat(m)", mat4_get_quat(m), "0.804385483 0.391124606 0.354014069 0.273238987"},
        {"Mat4:SetQuat(m, q)", mat4_set_quat(m, q),
         "1.66951668 1.12805045 0.947562337 1.1280514 -4.53587818 6.25639057 0.469228655 -1.95512152 -2.13927364 -2.13927364 6.41782713 0.891364813 10 11 -12 2"},
        {"Mat4:SetLocQuatScl(loc, q, scl)", mat4_set_loc_quat_scl(loc, q, scl),
         "1.45584643 1.05002427 0.882020354 0 -1.82665038 2.37226486 0.188963726 0 1.25930858 1.2593087 -3.58165956 0 7 8 9 1"},
        {"Mat4:SetLocQuatScl(loc, Quat:Zero(), scl)", mat4_set_loc_quat_scl(loc, {0, 0, 0, 0}, scl),
         "2 0 0 0 0 3 0 0 -0 -0 -4 0 7 8 9 1"},
        {"Mat4:Lerp(Mat4:SetLocQuatScl(loc, q, loc), Mat4:SetLocQuatScl(e, r, loc), 0.2)",
         mat4_lerp(mat4_set_loc_quat_scl(loc, q, loc), mat4_set_loc_quat_scl(e, r, loc), 0.2f),
         "4.84328318 4.70684624 1.84070909 0 -5.34977961 5.87313318 -0.941353142 0 -2.44538856 -0.854821622 8.61912727 0 11.6000004 -3.5999999 21.2000008 1"},
    });
}

TEST(MathMatrix, Views) {
    const mat4 one = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}, zero;
    const mat4 view = {{0.8f, 0, 0.6f, 0}, {0, 1, 0, 0}, {-0.6f, 0, 0.8f, 0}, {1, 2, -10, 1}};
    const mat4 lens = {{1.3f, 0, 0, 0}, {0, 1.7f, 0, 0}, {0, 0, -1.02f, -1}, {0, 0, -2.02f, 0}};
    const quad window = {10, 20, 640, 480};
    MathScript script(NAMED(one, zero, view, lens, window));
    script.expect({
        {"Mat4:Ortho(0, 800, 0, 600, -1, 1)", mat4_ortho(0, 800, 0, 600, -1, 1),
         "0.00249999994 0 0 0 0 0.00333333341 0 0 0 0 -1 0 -1 -1 -0 1"},
        {"Mat4:Perspective(60, 1.5, 1, 3)", mat4_perspective(60, 1.5f, 1, 3),
         "1.154724 0 0 0 0 1.73208606 0 0 0 0 -2 -1 0 0 -3 0"},
        {"Math:Project(1, -2, 3, view, lens, window)", MathProject(1, -2, 3, view, lens, window),
         "330 260 0.865714312"},
        {"Math:Project(0, 0, 0, one, zero, window)", MathProject(0, 0, 0, one, zero, window), "0 0 0"},
        {"Math:Unproject(330, 260, 0.5, one, one, window)", MathUnproject(330, 260, 0.5f, one, one, window),
         "0 0 0"},
        {"Math:Unproject(100, 90, 0.9, view, lens, window)", MathUnproject(100, 90, 0.9f, view, lens, window),
         "-4.37027597 -5.82575607 4.30043411"},
        {"Math:Unproject(1, 1, 1, zero, lens, window)", MathUnproject(1, 1, 1, zero, lens, window),
         "nan nan nan"},
        {"Math:LookAt(Vec3:Set(1, 2, 3), Vec3:Set(1, 2, -5), Vec3:Set(0, 1, 0))",
         MathLookAt({1, 2, 3}, {1, 2, -5}, {0, 1, 0}),
         "0.998307168 0 -0 0 -0 0.996617198 -0 0 0 0 0.998307168 0 -0.998307168 -1.9932344 -2.99492145 1"},
        {"Math:RotateAround(Vec3:Set(2, 0, 0), Vec3:Set(1, 0, 0), Vec3:Set(0, 0, 3), 90)",
         math_rotate_around({2, 0, 0}, {1, 0, 0}, {0, 0, 3}, 90), "1.00002623 0.99999994 0"},
    });
    EXPECT_FALSE(MathProject(0, 0, 0, one, zero, window));
}
