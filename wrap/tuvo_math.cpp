// The namespace Math: scalar helpers, noise, views and the geometric tests.
#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_hit.h"

struct _Math {};

template <auto Test> struct ZeroForMiss;
template <class T, class... Arguments, std::optional<T> (*Test)(Arguments...)> struct ZeroForMiss<Test> {
    static T call(Arguments... arguments) { return Test(arguments...).value_or(T{}); }
};

// Scripts see a miss as 0 or the zero vector.
template <auto Test> static ScriptMember test(const char *name) {
    return method(name, ZeroForMiss<Test>::call);
}

// To them a box entered right at the start is a miss too.
static bool hit_aabb(vec3 start, vec3 end, vec3 a, vec3 b) {
    return MathHitAABB(start, end, a, b).value_or(0) != 0;
}
static vec3 hit_aabb2(vec3 start, vec3 end, vec3 a, vec3 b) {
    return hit_aabb(start, end, a, b) ? *MathHitAABB2(start, end, a, b) : vec3{};
}

static const ScriptMember kMath[] = {
    method("Perlin1d", MathPerlin1d),
    method("Perlin2d", MathPerlin2d),
    method("NormalizeFloat", MathNormalizeFloat).expects("float,unsigned char"),
    method("NormalizeAngle", MathNormalizeAngle).expects("float"),
    method("ValueInRange", MathValueInRange).expects("float"),
    method("Wrapf", MathWrap<float>).expects("float"),
    method("Wrapi", MathWrap<int32_t>).expects("int,int,int"),
    method("Clampf", MathClamp<float>).expects("float"),
    method("Clampi", MathClamp<int32_t>).expects("int,int,int"),
    method("Smoothstep", MathSmoothstep),
    method("Randomui", MathRandomui).expects("unsigned int"),
    method("Randomf", MathRandomf),
    method("Snap", MathSnap).expects("int,unsigned int"),
    method("InverseSqrtf", MathInverseSqrt).expects("float"),
    method("LookAt", MathLookAt),
    method("RotateAround", math_rotate_around),
    test<MathProject>("Project").expects("float"),
    test<MathUnproject>("Unproject").expects("float"),
    method("HitAABB", hit_aabb),
    method("HitAABB2", hit_aabb2),
    method("HitAABBNormal", MathHitAABBNormal),
    test<MathHitBBox>("HitBBox"),
    method("HitBBoxNormal", MathHitBBoxNormal),
    method("HitBSphere", MathHitBSphere),
    test<MathHitBSphere2>("HitBSphere2"),
    method("GetNearestPoint", MathGetNearestPoint),
    test<MathIntersectTriangle>("IntersectTriangle"),
    test<MathIntersectTriangleCull>("IntersectTriangleCull"),
    test<MathIntersectPlane>("IntersectPlane"),
    method("TriOverlapAABB", MathTriOverlapAABB),
    method("ClosestPointOnTri", MathClosestPointOnTri),
    method("ClosestBarycentricOnTri", MathClosestBarycentricOnTri),
    method("OverlapAABB", MathOverlapAABB),
    method("OverlapBSphere", MathOverlapBSphere),
    method("OverlapAABBBSphere", MathOverlapAABBBSphere),
    method("PointInAABB", MathPointInAABB),
    method("PointInBSphere", MathPointInBSphere),
    method("PointInCylinder", MathPointInCylinder),
    method("PointInBBox", MathPointInBBox),
};

static const ScriptClass kClasses[] = {script_class<_Math>("_Math", kMath, kSingleton | kConstArguments)};
static const ScriptVariable kVariables[] = {companion<_Math>("Math")};

extern const ScriptModule kMathModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};
