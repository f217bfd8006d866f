/*
 * Checks vectors, quaternions, colours and interpolation by the printed text of their results,
 * which pins them down to the last digit of a float. Constants go through NAMED into the script,
 * and the strings use them by the same names, so renaming one means changing the strings too. A
 * row then pairs a script expression with the matching C++ call and one text for both. Random
 * colours have no rows; they are compared with numbers drawn by hand from the same seed.
 */
#include "objs/math/tuvo_colorspace.h"
#include "objs/math/tuvo_interpolation.h"
#include "objs/math/tuvo_quat.h"
#include "objs/math/tuvo_random.h"
#include "tests/math_cases.h"

TEST(MathVector, Vec2) {
    const vec2 zero, v = {3, 4}, u = {-1, 2.3f}, holed = {NAN, 2};
    MathScript script(NAMED(zero, v, u, holed));
    // Vec2 compares values: 0 equals -0, and NaN does not equal itself. Comparisons with NaN are
    // false, after which Min and Max take their second operand, so Min(holed, v) gives 3 but
    // Max(v, holed) gives nan; swapping operands changes results. Length is the squared length, 1
    // + 5.29 = 6.29, and Magnitude is its root. NormalizeFast is inexact, 0.59907 for 0.6, and
    // returns 1e-30 unchanged, as its square is zero in a float.
    script.expect({
        {"Vec2:Invert(zero)", VecInvert(zero), "-0 -0"},
        {"Vec2:IsZero(Vec2:Invert(zero))", VecIsZero(-zero), "true"},
        {"Vec2:Equal(zero, Vec2:Invert(zero))", EqualValues(zero, -zero), "true"},
        {"Vec2:Equal(holed, holed)", EqualValues(holed, holed), "false"},
        {"Vec2:Add(v, u)", VecAdd(v, u), "2 6.30000019"},
        {"Vec2:Sub(v, u)", VecSub(v, u), "4 1.70000005"},
        {"Vec2:Mulf(v, 0.1)", VecMulf(v, 0.1f), "0.300000012 0.400000006"},
        {"Vec2:Mul(v, u)", VecMul(v, u), "-3 9.19999981"},
        {"Vec2:Div(v, Vec2:Invert(zero))", VecDiv(v, -zero), "-inf -inf"},
        {"Vec2:Divf(v, 7)", VecDivf(v, 7), "0.428571433 0.571428597"},
        {"Vec2:Length(u)", VecSquaredLength(u), "6.28999996"},
        {"Vec2:Magnitude(u)", VecMagnitude(u), "2.50798726"},
        {"Vec2:NormalizeFast(v)", VecNormalizeFast(v), "0.599069297 0.798759043"},
        {"Vec2:NormalizeFast(Vec2:Set(1e-30, 0))", VecNormalizeFast(vec2{1e-30f, 0}), "1e-30 0"},
        {"Vec2:Normalize(v)", VecNormalize(v), "0.600000024 0.800000012"},
        {"Vec2:Normalize(zero)", VecNormalize(zero), "0 0"},
        {"Vec2:Distance(v, u)", VecDistance(v, u), "4.34626245"},
        {"Vec2:Dot(v, u)", VecDot(v, u), "6.19999981"},
        {"Vec2:Cross(v, u)", Vec2Cross(v, u), "10.8999996 0"},
        {"Vec2:Angle(Vec2:Set(1, 0), Vec2:Set(0, 1))", VecAngle(vec2{1, 0}, vec2{0, 1}), "1.57079637"},
        {"Vec2:Angle(zero, v)", VecAngle(zero, v), "nan"},
        {"Vec2:Lerp(v, u, 0.3)", VecLerp(v, u, 0.3f), "1.79999995 3.49000001"},
        {"Vec2:Mid(v, u)", VecMid(v, u), "1 3.1500001"},
        {"Vec2:Min(holed, v)", VecMin(holed, v), "3 2"},
        {"Vec2:Max(v, holed)", VecMax(v, holed), "nan 4"},
        {"Vec2:Low(holed)", VecLow(holed), "2"},
        {"Vec2:High(Vec2:Set(2, NAN))", VecHigh(vec2{2, NAN}), "nan"},
        {"Vec2:ToVec3(v, 2.5)", Vec2ToVec3(v, 2.5f), "3 4 2.5"},
    });
}

TEST(MathVector, Vec3) {
    const vec3 zero, x = {1, 0, 0}, v = {3, -4, 1.7f}, u = {-0.3f, 2.3f, 9.1f};
    const quat q = {0.1f, -0.2f, 0.3f, 0.9f};
    MathScript script(NAMED(zero, x, v, u, q));
    // Vec3 compares bits, so 0 and -0 differ here. Angle is in degrees, while that of Vec2 is in
    // radians. The dominant axis goes by absolute value, and the later axis wins a tie, as for 1,
    // 0, 1.
    script.expect({
        {"Vec3:Equal(zero, Vec3:Invert(zero))", EqualBits(zero, -zero), "false"},
        {"Vec3:Length(u)", VecSquaredLength(u), "88.1900024"},
        {"Vec3:Magnitude(u)", VecMagnitude(u), "9.39095306"},
        {"Vec3:NormalizeFast(v)", VecNormalizeFast(v), "0.567268848 -0.756358504 0.321452379"},
        {"Vec3:Normalize(v)", VecNormalize(v), "0.568063676 -0.757418215 0.321902752"},
        {"Vec3:Distance(v, u)", VecDistance(v, u), "10.2635279"},
        {"Vec3:Dot(v, u)", VecDot(v, u), "5.37000179"},
        {"Vec3:Cross(v, u)", Vec3Cross(v, u), "-40.3100014 -27.8100014 5.69999981"},
        {"Vec3:Angle(v, u)", Vec3Angle(v, u), "83.7839355"},
        {"Vec3:Lerp(v, u, 0.3)", VecLerp(v, u, 0.3f), "2.00999999 -2.1099999 3.92000031"},
        {"Vec3:Min(zero, Vec3:Invert(zero))", VecMin(zero, -zero), "-0 -0 -0"},
        {"Vec3:Low(Vec3:Set(3, 1, 2))", VecLow(vec3{3, 1, 2}), "1"},
        {"Vec3:High(Vec3:Set(1, 2, NAN))", VecHigh(vec3{1, 2, NAN}), "2"},
        {"Vec3:MulQuat(v, q)", Vec3MulQuat(v, q), "3.87999988 -2.00999999 2.46499991"},
        {"Vec3:GetDominantAxis(v)", Vec3GetDominantAxis(v), "1"},
        {"Vec3:GetDominantAxis(Vec3:Set(1, 0, 1))", Vec3GetDominantAxis({1, 0, 1}), "2"},
        {"Vec3:GetDominantAxis(Vec3:Set(-5, 1, 1))", Vec3GetDominantAxis({-5, 1, 1}), "0"},
        {"Vec3:Ortho(x)", Vec3Ortho(x), "-0 1 1"},
        {"Vec3:Ortho(v)", Vec3Ortho(v), "-4 -4.69999981 -4"},
        {"Vec3:Ortho(zero)", Vec3Ortho(zero), "0 0 -0"},
        {"Vec3:Reflect(v, u)", Vec3Reflect(v, u), "6.22200108 -28.7020073 -96.0340424"},
        {"Vec3:Bounce(v, u, 0.7)", Vec3Bounce(v, u, 0.7f), "4.35540056 -20.091404 -67.2238312"},
        {"Vec3:Project(v, u)", Vec3Project(v, u), "-0.0182673838 0.140049934 0.554110646"},
        {"Vec3:AngleX(v)", Vec3AngleX(v), "18.7780342"},
        {"Vec3:AngleZ(v)", Vec3AngleZ(v), "216.869904"},
        {"Vec3:AngleZ(Vec3:Set(0, 1, 0))", Vec3AngleZ({0, 1, 0}), "0"},
        {"Vec3:AngleZ(Vec3:Set(0, 0, 5))", Vec3AngleZ({0, 0, 5}), "0"},
        {"Vec3:ToQuat(Vec3:Set(0, 0, 90))", Vec3ToQuat({0, 0, 90}), "0 0 0.707097471 0.707116067"},
        {"Vec3:ToQuat(Vec3:Set(30, 20, 10))", Vec3ToQuat({30, 20, 10}),
         "0.268531352 0.144876301 0.127676725 0.943716288"},
    });
}

TEST(MathVector, Vec4) {
    const vec4 zero, v = {3, 1, 2, 0}, u = {-0.5f, 0.5f, 1.5f, NAN};
    const vec3 s = {2, 3, 7};
    MathScript script(NAMED(zero, v, u, s));
    // Since bits are compared, u equals itself in spite of its NaN. Length3 leaves out w: 1 + 4 +
    // 4 = 9, against 25.81 with it. Whether Low and High return a NaN depends on its place, and
    // SetColor limits to 0 and 1 but lets NaN through.
    script.expect({
        {"Vec4:Equal(u, u)", EqualBits(u, u), "true"},
        {"Vec4:DivVec3(v, s)", Vec4DivVec3(v, s), "1.5 0.333333343 0.285714298 0"},
        {"Vec4:MulVec4(v, s)", Vec4MulVec3(v, s), "6 3 14 0"},
        {"Vec4:Length(Vec4:Set(1, 2, 2, 4.1))", VecSquaredLength(vec4{1, 2, 2, 4.1f}), "25.8099995"},
        {"Vec4:Length3(Vec4:Set(1, 2, 2, 4.1))", Vec4SquaredLength3({1, 2, 2, 4.1f}), "9"},
        {"Vec4:NormalizeFast(Vec4:Set(3, 0, 4, 0))", VecNormalizeFast(vec4{3, 0, 4, 0}),
         "0.599069297 0 0.798759043 0"},
        {"Vec4:Min(zero, Vec4:Invert(zero))", VecMin(zero, -zero), "-0 -0 -0 -0"},
        {"Vec4:Low(v)", VecLow(v), "0"},
        {"Vec4:High(v)", VecHigh(v), "3"},
        {"Vec4:Low(Vec4:Set(1, 2, NAN, 3))", VecLow(vec4{1, 2, NAN, 3}), "nan"},
        {"Vec4:High(Vec4:Set(1, 2, 0, NAN))", VecHigh(vec4{1, 2, 0, NAN}), "2"},
        {"Vec4:SetColor(u)", Vec4SetColor(u), "0 0.5 1 nan"},
    });
}

TEST(MathVector, Quat) {
    const quat zero = {0, 0, 0, 0}, one, q = {0.1f, -0.2f, 0.3f, 0.9f}, r = {-0.4f, 0.1f, 0.5f, 0.7f};
    const vec3 x = {1, 0, 0}, z = {0, 0, 1}, v = {3, -4, 1.7f};
    MathScript script(NAMED(zero, one, q, r, x, z, v));
    // MulVec3 is the plain product with the vector as a quaternion of w 0, not a rotated vector: w
    // is -(0.3 + 0.8 + 0.51) = -1.61. Rotate takes degrees and normalises its axis, so w is about
    // the cosine of 35 for an angle of 70.
    script.expect({
        {"Quat:Equal(one, Quat:Set(-0.0, 0, 0, 1))", EqualValues(one, quat{-0.0f, 0, 0, 1}), "true"},
        {"Quat:Mul(q, r)", QuatMul(q, r), "-0.419999987 -0.220000014 0.589999974 0.539999962"},
        {"Quat:Magnitude(r)", VecMagnitude(r), "0.953939199"},
        {"Quat:NormalizeFast(Quat:Set(1, 1, 1, 1))", VecNormalizeFast(quat{1, 1, 1, 1}),
         "0.499153584 0.499153584 0.499153584 0.499153584"},
        {"Quat:Normalize(r)", VecNormalize(r), "-0.419313967 0.104828492 0.524142444 0.733799398"},
        {"Quat:Normalize(zero)", VecNormalize(zero), "0 0 0 0"},
        {"Quat:MulVec3(q, v)", QuatMulVec3(q, v), "3.55999994 -2.86999989 1.73000002 -1.61000013"},
        {"Quat:MulVec3(one, v)", QuatMulVec3(one, v), "3 -4 1.70000005 0"},
        {"Quat:Conjugate(q)", QuatConjugate(q), "-0.100000001 0.200000003 -0.300000012 0.899999976"},
        {"Quat:ToEuler(q)", QuatToEuler(q), "21.8014107 -31.3286953 31.7568665"},
        {"Quat:ToEuler(Quat:Rotate(30, x))", QuatToEuler(QuatRotate(30, x)), "29.9994965 0 0"},
        {"Quat:ToEuler(Quat:Rotate(90, z))", QuatToEuler(QuatRotate(90, z)), "0 0 89.9999847"},
        {"Quat:ToEuler(Quat:Set(0.3, 0.3, -0.7, 0.7))", QuatToEuler({0.3f, 0.3f, -0.7f, 0.7f}),
         "90 90 -43.6028137"},
        {"Quat:ToEuler(Quat:Set(-0.3, 0.3, -0.7, 0.7))", QuatToEuler({-0.3f, 0.3f, -0.7f, 0.7f}),
         "0 46.3971863 -89.9999847"},
        {"Quat:Lerp(q, r, 0.3)", QuatLerp(q, r, 0.3f), "-0.0577574149 -0.114538699 0.385429204 0.893369257"},
        {"Quat:Lerp(one, Quat:Invert(one), 0.3)", QuatLerp(one, -one, 0.3f), "0 0 0 1"},
        {"Quat:Slerp(q, Quat:Invert(r), 0.3)", QuatSlerp(q, -r, 0.3f),
         "-0.0577574074 -0.114538714 0.385429204 0.893369317"},
        {"Quat:Rotate(70, v)", QuatRotate(70, v), "0.325823158 -0.434430867 0.184633121 0.819157898"},
        {"Quat:Build(Quat:Set(0.6, 0, 0, 5))", QuatBuild({0.6f, 0, 0, 5}), "0.600000024 0 0 -0.800000012"},
        {"Quat:Build(Quat:Set(1, 1, 0, 0))", QuatBuild({1, 1, 0, 0}), "1 1 0 0"},
    });
}

TEST(MathVector, Colours) {
    const vec3 color = {0.2f, 0.9f, 0.4f};
    MathScript script(NAMED(color));
    // Hex text has alpha first, so 80ff8000 ends with 0.50196 as its w, and channels are cut, not
    // rounded: 0.5 * 255 = 127.5 becomes 7F. An index has red in its lowest byte, 255 + 128 * 256
    // + 65536 = 98559, and bits from 24 up are ignored. HSVToRGB does not wrap the hue, so callers
    // have to bring it into 0 to 1.
    script.expect({
        {"Colorspace:HexToRGBA('80ff8000')", ColorspaceHexToRGBA("80ff8000"), "1 0.501960814 0 0.501960814"},
        {"Colorspace:RGBAToHex(Vec4:Set(1, 0.5, 0, 1))", ColorspaceRGBAToHex({1, 0.5f, 0, 1}), "FFFF7F00"},
        {"Colorspace:IndexToRGB(16744703)", ColorspaceIndexToRGB(16744703), "1 0.501960814 1"},
        {"Colorspace:IndexToRGB(255 + 2^24)", ColorspaceIndexToRGB(255 + (1 << 24)), "1 0 0"},
        {"Colorspace:IndexToRGBA(255, 0.25)", ColorspaceIndexToRGBA(255, 0.25f), "1 0 0 0.25"},
        {"Colorspace:RGBToIndex(255, 128, 1.9)", ColorspaceRGBToIndex(255, 128, 1), "98559"},
        {"Colorspace:Unpack(Vec4:Set(1, 1, 1, 0))", ColorspaceUnpack({1, 1, 1, 0}), "0.00392156839"},
        {"Colorspace:RGBToHSV(color)", ColorspaceRGBToHSV(color), "0.380952358 0.777777791 0.899999976"},
        {"Colorspace:RGBToHSV(Vec3:Set(1, 0, 1))", ColorspaceRGBToHSV({1, 0, 1}), "0.833333313 1 1"},
        {"Colorspace:RGBToHSV(Vec3:Set(0.1, 0.2, 0.3))", ColorspaceRGBToHSV({0.1f, 0.2f, 0.3f}),
         "0.583333313 0.666666687 0.300000012"},
        {"Colorspace:RGBToHSV(Vec3:Setf(0.5))", ColorspaceRGBToHSV({0.5f, 0.5f, 0.5f}), "0 0 0.5"},
        {"Colorspace:HSVToRGB(Hsv:Set(0.45, 0.7, 0.9))", ColorspaceHSVToRGB({0.45f, 0.7f, 0.9f}),
         "0.270000011 0.899999976 0.711000025"},
        {"Colorspace:HSVToRGB(Hsv:Set(1, 1, 1))", ColorspaceHSVToRGB({1, 1, 1}), "1 0 0"},
        {"Colorspace:HSVToRGB(Hsv:Set(-0.1, 1, 1))", ColorspaceHSVToRGB({-0.1f, 1, 1}), "1 -0.600000024 0"},
        {"Colorspace:HSVToRGB(Hsv:Set(1.5, 1, 1))", ColorspaceHSVToRGB({1.5f, 1, 1}), "1 0 1"},
    });
    EXPECT_EQ(MathText(ColorspaceHexToRGBA(nullptr)), "0 0 0 0");
    // Pairs are read on their own: FF is alpha, xy is no number and gives 0, the lone 8 counts as
    // 8, and the pair that is lacking gives 0.
    EXPECT_EQ(MathText(ColorspaceHexToRGBA("FFxy8")), MathText(vec4{0, 8 / 255.0f, 0, 1}));
    // Finite values are limited to 0 and 1, but NaN and infinity become 00, so the infinite alpha
    // is not FF.
    EXPECT_EQ(ColorspaceRGBAToHex({-1, 2, NAN, INFINITY}), "0000FF00");
}

TEST(MathVector, RandomColoursDrawTheirChannelsInAFixedOrder) {
    RandomSeed(3);
    // Declarators of one declaration are evaluated from left to right, so first is the earlier
    // draw. Blue has to take it in GenRGB and alpha in GenRGBA(0); any other order would change
    // the colours that a seed gives.
    float first = float(RandomNext() % 255) / 255, second = float(RandomNext() % 255) / 255;
    RandomSeed(3);
    vec3 rgb = ColorspaceGenRGB();
    EXPECT_EQ(MathText(vec2{rgb.z, rgb.y}), MathText(vec2{first, second}));
    RandomSeed(3);
    vec4 rgba = ColorspaceGenRGBA(0);
    EXPECT_EQ(MathText(vec2{rgba.w, rgba.z}), MathText(vec2{first, second}));
    EXPECT_EQ(ColorspaceGenRGBA(0.25f).w, 0.25f);
    EXPECT_EQ(VecHigh(colorspace_gen_srgb()), 1);
}

TEST(MathVector, Interpolation) {
    MathScript script;
    // These curves run from the first argument to the fourth, and for Cubic and Catmull the second
    // and third are the neighbours outside. Catmull goes from 2 to 9 with slopes (9 - 5) / 2 = 2
    // and (7 - 2) / 2 = 2.5: 2 + 7 * 0.216 + 2 * 0.147 - 2.5 * 0.063 = 3.6485. In the last Hermite
    // row the sixth argument of 1 removes the slopes, leaving 0.1875 - 0.03125.
    script.expect({
        {"Interpolation:Linear(0.1, 10, 0.3)", InterpolationLinear(0.1f, 10, 0.3f), "3.06999993"},
        {"Interpolation:Cosine(0, 10, 0.5)", InterpolationCosine(0, 10, 0.5f), "4.99999857"},
        {"Interpolation:Bezier(2, 5, 7, 9, 0.3)", InterpolationBezier(2, 5, 7, 9, 0.3f), "4.45699978"},
        {"Interpolation:Cubic(2, 5, 7, 9, 0.3)", InterpolationCubic(2, 5, 7, 9, 0.3f), "3.78500009"},
        {"Interpolation:Catmull(2, 5, 7, 9, 0.3)", InterpolationCatmull(2, 5, 7, 9, 0.3f), "3.64849997"},
        {"Interpolation:Hermite(2, 5, 7, 9, 0.3, 0.2, -0.4)",
         InterpolationHermite(2, 5, 7, 9, 0.3f, 0.2f, -0.4f), "3.80599976"},
        {"Interpolation:Hermite(0, 0, 1, 1, 0.25, 1, 0)", InterpolationHermite(0, 0, 1, 1, 0.25f, 1, 0),
         "0.15625"},
    });
}
