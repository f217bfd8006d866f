// The value types and the namespaces that compute with them.
#include "objs/base/tuvo_log.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_bounds.h"
#include "objs/math/tuvo_colorspace.h"
#include "objs/math/tuvo_interpolation.h"
#include "objs/math/tuvo_quad.h"

#include <vector>

struct _Vec2 {};
struct _Vec3 {};
struct _Vec4 {};
struct _Quat {};
struct _IVec2 {};
struct _IVec3 {};
struct _Hsv {};
struct _Colorspace {};
struct _Bez3 {};
struct _Interpolation {};
struct _Mat2 {};
struct _Mat3 {};
struct _Mat4 {};
struct _Clip {};
struct _BBox {};
struct _Quad {};
struct _Rect4 {};

template <class T, class Part, size_t... I> static ScriptMember set_method(std::index_sequence<I...>) {
    return method("Set", [](std::enable_if_t<I == I, Part>... parts) {
        return std::bit_cast<T>(std::array<Part, sizeof...(I)>{parts...});
    });
}

// Makes a value of its parts, given one by one.
template <class T, class Part = float> static ScriptMember set_method() {
    return set_method<T, Part>(std::make_index_sequence<sizeof(T) / sizeof(Part)>());
}

template <class V> static V filled(float f) {
    return VecMap([f](float) { return f; }, V{});
}

template <class V, int Value> static V all() { return filled<V>(Value); }

template <class Matrix> static auto to_array(Matrix m) {
    return std::bit_cast<std::array<float, sizeof m / sizeof(float)>>(m);
}

static void print(vec2 v) { LogPrint("X:%f Y:%f\n", v.x, v.y); }
static void print(vec3 v) { LogPrint("X:%f Y:%f Z:%f\n", v.x, v.y, v.z); }
static void print(vec4 v) { LogPrint("X:%f Y:%f Z:%f W:%f\n", v.x, v.y, v.z, v.w); }

static const ScriptMember kVec2[] = {number("x", &vec2::x), number("y", &vec2::y)};
static const ScriptMember kVec3[] = {number("x", &vec3::x), number("y", &vec3::y), number("z", &vec3::z)};
static const ScriptMember kVec4[] = {number("x", &vec4::x), number("y", &vec4::y), number("z", &vec4::z),
                                     number("w", &vec4::w)};
static const ScriptMember kIVec2[] = {number("x", &ivec2::x), number("y", &ivec2::y)};
static const ScriptMember kIVec3[] = {number("x", &ivec3::x), number("y", &ivec3::y), number("z", &ivec3::z)};
static const ScriptMember kQuat[] = {number("x", &quat::x), number("y", &quat::y), number("z", &quat::z),
                                     number("w", &quat::w)};
static const ScriptMember kHsv[] = {number("h", &hsv::h), number("s", &hsv::s), number("v", &hsv::v)};
static const ScriptMember kBez3[] = {view("l", &bez3::l), view("v", &bez3::v), view("r", &bez3::r)};
static const ScriptMember kMat2[] = {view("r0", &mat2::r0), view("r1", &mat2::r1)};
static const ScriptMember kMat3[] = {view("r0", &mat3::r0), view("r1", &mat3::r1), view("r2", &mat3::r2)};
static const ScriptMember kMat4[] = {view("r0", &mat4::r0), view("r1", &mat4::r1), view("r2", &mat4::r2),
                                     view("r3", &mat4::r3)};
static const ScriptMember kClip[] = {view("p0", &clip::p0), view("p1", &clip::p1), view("p2", &clip::p2),
                                     view("p3", &clip::p3), view("p4", &clip::p4), view("p5", &clip::p5)};
static const ScriptMember kBBox[] = {view("p0", &bbox::p0), view("p1", &bbox::p1), view("p2", &bbox::p2),
                                     view("p3", &bbox::p3), view("p4", &bbox::p4), view("p5", &bbox::p5),
                                     view("p6", &bbox::p6), view("p7", &bbox::p7)};
static const ScriptMember kQuad[] = {number("x", &quad::x), number("y", &quad::y),
                                     number("width", &quad::width), number("height", &quad::height)};
static const ScriptMember kRect4[] = {view("uv0", &rect4::uv0), view("uv1", &rect4::uv1),
                                      view("uv2", &rect4::uv2), view("uv3", &rect4::uv3)};

// What all vectors have, and then what only one has.
template <class V> static std::vector<ScriptMember> vector_methods(std::initializer_list<ScriptMember> own) {
    std::vector<ScriptMember> methods = {
        set_method<V>(),
        method("Setf", filled<V>),
        method("Zero", all<V, 0>),
        method("One", all<V, 1>),
        method("Invert", VecInvert<V>),
        method("Print", [](V v) { print(v); }),
        method("IsZero", VecIsZero<V>),
        method("Add", VecAdd<V>),
        method("Sub", VecSub<V>),
        method("Mulf", VecMulf<V>),
        method("Mul", VecMul<V>),
        method("Div", VecDiv<V>),
        method("Divf", VecDivf<V>),
        method("Length", VecSquaredLength<V>),
        method("Magnitude", VecMagnitude<V>),
        method("NormalizeFast", VecNormalizeFast<V>),
        method("Normalize", VecNormalize<V>),
        method("Dot", VecDot<V>),
        method("Lerp", VecLerp<V>),
        method("Min", VecMin<V>),
        method("Max", VecMax<V>),
        method("Low", VecLow<V>),
        method("High", VecHigh<V>),
    };
    methods.insert(methods.end(), own);
    return methods;
}

static const std::vector<ScriptMember> kVec2Methods = vector_methods<vec2>({
    method("Equal", EqualValues<vec2>),
    method("Distance", VecDistance<vec2>),
    method("Cross", Vec2Cross),
    method("Angle", VecAngle<vec2>),
    method("Mid", VecMid<vec2>),
    method("ToVec3", Vec2ToVec3),
});

static const std::vector<ScriptMember> kVec3Methods = vector_methods<vec3>({
    method("Equal", EqualBits<vec3>),
    method("NormalizeSafe", VecNormalize<vec3>),
    method("Distance", VecDistance<vec3>),
    method("Cross", Vec3Cross),
    method("Angle", Vec3Angle),
    method("Mid", VecMid<vec3>),
    method("MulMat3", Vec3MulMat3),
    method("MulMat4", Vec3MulMat4),
    method("MulRot", Vec3MulRot),
    method("MulQuat", Vec3MulQuat),
    method("AxisToMat3", Vec3AxisToMat3),
    method("GetDominantAxis", Vec3GetDominantAxis),
    method("Ortho", Vec3Ortho),
    method("Reflect", Vec3Reflect),
    method("Bounce", Vec3Bounce),
    method("Project", Vec3Project),
    method("AngleX", Vec3AngleX),
    method("AngleZ", Vec3AngleZ),
    method("ToVec4", Vec3ToVec4),
    method("ToQuat", Vec3ToQuat),
});

static const std::vector<ScriptMember> kVec4Methods = vector_methods<vec4>({
    method("Equal", EqualBits<vec4>),
    method("DivVec3", Vec4DivVec3),
    method("Length3", Vec4SquaredLength3),
    method("NormalizeSafe", VecNormalize<vec4>),
    method("MulVec4", Vec4MulVec3),
    method("MulMat4", Vec4MulMat4),
    method("ToVec3", Vec4ToVec3),
    method("SetVec3", Vec3ToVec4),
    method("SetColor", Vec4SetColor).expects("vec4"),
    method("ToQuat", Vec4ToQuat),
});

static const ScriptMember kQuatMethods[] = {
    set_method<quat>().expects("float"),
    method("Zero", all<quat, 0>),
    method("Identity", [] { return quat{}; }),
    method("Invert", VecInvert<quat>),
    method("Print", [](quat q) { print(QuatToVec4(q)); }),
    method("Equal", EqualValues<quat>),
    method("Add", VecAdd<quat>),
    method("Sub", VecSub<quat>),
    method("Mulf", VecMulf<quat>),
    method("Mul", QuatMul),
    method("Length", VecSquaredLength<quat>),
    method("Magnitude", VecMagnitude<quat>),
    method("NormalizeFast", VecNormalizeFast<quat>),
    method("Normalize", VecNormalize<quat>),
    method("Dot", VecDot<quat>),
    method("MulVec3", QuatMulVec3),
    method("Conjugate", QuatConjugate),
    method("ToEuler", QuatToEuler),
    method("ToVec4", QuatToVec4),
    method("Lerp", QuatLerp),
    method("Slerp", QuatSlerp),
    method("Rotate", QuatRotate),
    method("Build", QuatBuild),
    method("ToMat3", QuatToMat3),
};

static const ScriptMember kIVec2Methods[] = {set_method<ivec2, int32_t>()};
static const ScriptMember kIVec3Methods[] = {set_method<ivec3, int32_t>()};
static const ScriptMember kHsvMethods[] = {set_method<hsv>()};

static const ScriptMember kColorspaceMethods[] = {
    method("HexToRGBA", ColorspaceHexToRGBA),     method("RGBAToHex", ColorspaceRGBAToHex),
    method("IndexToRGB", ColorspaceIndexToRGB),   method("RGBToIndex", ColorspaceRGBToIndex),
    method("IndexToRGBA", ColorspaceIndexToRGBA), method("Unpack", ColorspaceUnpack),
    method("RGBToHSV", ColorspaceRGBToHSV),       method("HSVToRGB", ColorspaceHSVToRGB),
    method("GenRGB", ColorspaceGenRGB),           method("GenSRGB", colorspace_gen_srgb),
    method("GenRGBA", ColorspaceGenRGBA),         method("GenSRGBA", colorspace_gen_srgba),
};

static const ScriptMember kBez3Methods[] = {set_method<bez3>(), method("Equal", EqualValues<bez3>)};

static const ScriptMember kInterpolationMethods[] = {
    method("Linear", InterpolationLinear),   method("Cosine", InterpolationCosine),
    method("Bezier", InterpolationBezier),   method("Cubic", InterpolationCubic),
    method("Catmull", InterpolationCatmull), method("Hermite", InterpolationHermite),
};

static const ScriptMember kMat2Methods[] = {
    set_method<mat2>().expects("float,,float"),
    method("Zero", [] { return mat2{}; }),
    method("Identity", mat2_identity),
    method("Equal", EqualValues<mat2>),
    method("Print", [](mat2 m) { print(m.r0), print(m.r1); }),
    method("SetRow", MatSetRow<mat2, vec2>).expects("mat2,,unsigned char"),
};

static const ScriptMember kMat3Methods[] = {
    method("ToArray", to_array<mat3>),
    method("Zero", [] { return mat3{}; }),
    method("Identity", mat3_identity),
    method("Equal", EqualBits<mat3>),
    method("Print", [](mat3 m) { print(m.r0), print(m.r1), print(m.r2); }),
    set_method<mat3>(),
    method("SetRow", MatSetRow<mat3, vec3>).expects("mat3,,unsigned char"),
    method("Inverse", mat3_inverse),
    method("Normalize", mat3_normalize),
    method("Mul", mat3_mul),
    method("SetScl", mat3_set_scl),
    method("Scale", mat3_scale),
    method("Transpose", mat3_transpose),
    method("GetScl", mat3_get_scl),
    method("GetDir", mat3_get_dir),
    method("ToMat4", mat3_to_mat4),
    method("Rotate", mat3_rotate),
    method("SetRot", mat3_set_rot),
    method("GetRot", mat3_get_rot),
    method("GetRot", mat3_get_rot_near),
    method("ToQuat", mat3_to_quat),
    method("ToQuat", mat3_to_quat_near),
    method("ToQuatAlt", mat3_to_quat_alt),
    method("ToQuatAlt", mat3_to_quat_alt_near),
    method("ToQuatSafe", mat3_to_quat_safe),
    method("FromNormal", mat3_from_normal),
    method("Align", mat3_align),
};

static const ScriptMember kMat4Methods[] = {
    method("ToArray", to_array<mat4>),
    method("Zero", [] { return mat4{}; }),
    method("Identity", mat4_identity),
    method("Bias", mat4_bias),
    method("Equal", EqualBits<mat4>),
    method("Print", [](mat4 m) { print(m.r0), print(m.r1), print(m.r2), print(m.r3); }),
    method("SetRow", MatSetRow<mat4, vec4>).expects("mat4,,unsigned char"),
    set_method<mat4>(),
    method("Inverse", mat4_inverse),
    method("GetMat3", mat4_get_mat3),
    method("Normalize", mat4_normalize),
    method("Mul", mat4_mul),
    method("MulMat3", mat4_mul_mat3),
    method("Translate", mat4_translate),
    method("Scale", mat4_scale),
    method("Transpose", mat4_transpose),
    method("GetLoc", mat4_get_loc),
    method("GetScl", mat4_get_scl),
    method("SetLoc", mat4_set_loc).expects("mat4"),
    method("SetScl", mat4_set_scl),
    method("SetMat3", mat4_set_mat3),
    method("ToMat3", mat4_get_mat3),
    method("Rotate", mat4_rotate),
    method("GetRot", mat4_get_rot),
    method("SetRot", mat4_set_rot),
    method("SetQuat", mat4_set_quat),
    method("GetQuat", mat4_get_quat),
    method("SetLocRotScl", mat4_set_loc_rot_scl),
    method("SetLocQuatScl", mat4_set_loc_quat_scl),
    method("Lerp", mat4_lerp),
    method("Ortho", mat4_ortho).expects("float"),
    method("Perspective", mat4_perspective).expects("float"),
};

static const ScriptMember kClipMethods[] = {
    set_method<clip>(),         method("Build", clip_build),
    method("Point", ClipPoint), method("BSphere", ClipBSphere),
    method("BBox", ClipBBox),   method("AABB", ClipAABB),
};

static const ScriptMember kBBoxMethods[] = {set_method<bbox>()};

static const ScriptMember kQuadMethods[] = {
    set_method<quad, int32_t>(),
    method("Zero", [] { return quad{}; }),
    method("Print", [](quad q) { LogPrint("X:%d Y:%d W:%d H:%d\n", q.x, q.y, q.width, q.height); }),
    method("Equal", EqualValues<quad>),
    method("Hit", QuadHit),
    method("HitInclusive", QuadHit),
    method("Inside", QuadInside),
    method("Overlap", QuadOverlap),
    method("Diff", QuadDiff),
};

static const ScriptMember kRect4Methods[] = {set_method<rect4, vec2>()};

static const ScriptClass kClasses[] = {
    script_class<vec2>("vec2", kVec2),
    script_class<vec3>("vec3", kVec3),
    script_class<vec4>("vec4", kVec4),
    script_class<quat>("quat", kQuat),
    script_class<ivec2>("ivec2", kIVec2),
    script_class<ivec3>("ivec3", kIVec3),
    script_class<hsv>("hsv", kHsv),
    script_class<bez3>("bez3", kBez3),
    script_class<mat2>("mat2", kMat2, kQuiet),
    script_class<mat3>("mat3", kMat3, kQuiet),
    script_class<mat4>("mat4", kMat4, kQuiet),
    script_class<clip>("clip", kClip, kQuiet),
    script_class<bbox>("bbox", kBBox, kQuiet),
    script_class<quad>("quad", kQuad, kQuiet),
    script_class<rect4>("rect4", kRect4, kQuiet),
    script_class<_Vec2>("_Vec2", kVec2Methods, kSingleton | kConstArguments),
    script_class<_Vec3>("_Vec3", kVec3Methods, kSingleton | kConstArguments),
    script_class<_Vec4>("_Vec4", kVec4Methods, kSingleton | kConstArguments),
    script_class<_Quat>("_Quat", kQuatMethods, kSingleton | kConstArguments),
    script_class<_IVec2>("_IVec2", kIVec2Methods, kSingleton | kConstArguments),
    script_class<_IVec3>("_IVec3", kIVec3Methods, kSingleton | kConstArguments),
    script_class<_Hsv>("_Hsv", kHsvMethods, kSingleton | kConstArguments),
    script_class<_Colorspace>("_Colorspace", kColorspaceMethods, kSingleton | kConstArguments),
    script_class<_Bez3>("_Bez3", kBez3Methods, kSingleton | kConstArguments),
    script_class<_Interpolation>("_Interpolation", kInterpolationMethods, kSingleton | kConstArguments),
    script_class<_Mat2>("_Mat2", kMat2Methods, kSingleton | kConstArguments),
    script_class<_Mat3>("_Mat3", kMat3Methods, kSingleton | kConstArguments),
    script_class<_Mat4>("_Mat4", kMat4Methods, kSingleton | kConstArguments),
    script_class<_Clip>("_Clip", kClipMethods, kSingleton | kConstArguments),
    script_class<_BBox>("_BBox", kBBoxMethods, kSingleton | kConstArguments),
    script_class<_Quad>("_Quad", kQuadMethods, kSingleton),
    script_class<_Rect4>("_Rect4", kRect4Methods, kSingleton),
};

static const ScriptVariable kVariables[] = {
    companion<_Vec2>("Vec2"),   companion<_Vec3>("Vec3"),
    companion<_Vec4>("Vec4"),   companion<_Quat>("Quat"),
    companion<_IVec2>("IVec2"), companion<_IVec3>("IVec3"),
    companion<_Hsv>("Hsv"),     companion<_Colorspace>("Colorspace"),
    companion<_Bez3>("Bez3"),   companion<_Interpolation>("Interpolation"),
    companion<_Mat2>("Mat2"),   companion<_Mat3>("Mat3"),
    companion<_Mat4>("Mat4"),   companion<_Clip>("Clip"),
    companion<_BBox>("BBox"),   companion<_Quad>("Quad"),
    companion<_Rect4>("Rect4"),
};

extern const ScriptModule kValuesModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
