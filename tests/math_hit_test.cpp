#include "objs/math/tuvo_bounds.h"
#include "objs/math/tuvo_hit.h"
#include "objs/math/tuvo_quad.h"
#include "tests/math_cases.h"

TEST(MathHit, SegmentsAndBoxes) {
    const vec3 low = {-1, -1, -1}, high = {1, 1, 1}, zero, left = {-5, 0, 0}, right = {5, 0, 0},
               face = {-1, 0, 0};
    const vec3 p = {-5, 0.5f, 0.25f}, q = {5, 0.5f, 0.25f}, hit = {-1, 0.5f, 0.25f}, skew = {-4, 3, 2.5f};
    const bbox outward = {{-1, -1, -1}, {1, -1, -1}, {1, -1, 1}, {-1, -1, 1},
                          {-1, 1, -1},  {1, 1, -1},  {1, 1, 1},  {-1, 1, 1}};
    const bbox inward = {{1, 1, 1},  {-1, 1, 1},  {-1, 1, -1},  {1, 1, -1},
                         {1, -1, 1}, {-1, -1, 1}, {-1, -1, -1}, {1, -1, -1}};
    MathScript script(NAMED(low, high, zero, left, right, face, p, q, hit, skew, outward, inward));
    script.expect({
        {"Math:HitAABB2(left, right, low, high)", MathHitAABB2(left, right, low, high), "-1 0 0"},
        {"Math:HitAABB2(zero, right, high, low)", MathHitAABB2(zero, right, high, low), "-1 0 0"},
        {"Math:HitAABB2(skew, zero, low, high)", MathHitAABB2(skew, zero, low, high), "-1 0.75 0.625"},
        {"Math:HitAABB2(left, Vec3:Set(-3, 0, 0), low, high)", MathHitAABB2(left, {-3, 0, 0}, low, high),
         "0 0 0"},
        {"Math:HitAABBNormal(face, low, high)", MathHitAABBNormal(face, low, high), "-1 -0 -0"},
        {"Math:HitAABBNormal(zero, low, high)", MathHitAABBNormal(zero, low, high), "0 0 0"},
        {"Math:HitAABBNormal(skew, low, high)", MathHitAABBNormal(skew, low, high), "-1 -0 -0"},
        {"Math:HitBBox(outward, p, q)", MathHitBBox(outward, p, q), "-1 0.5 0.25"},
        {"Math:HitBBox(outward, skew, zero)", MathHitBBox(outward, skew, zero), "-1 0.75 0.625"},
        {"Math:HitBBox(outward, Vec3:Set(0, 0.5, 0.25), q)", MathHitBBox(outward, {0, 0.5f, 0.25f}, q),
         "1 0.5 0.25"},
        {"Math:HitBBox(outward, q, Vec3:Set(6, 0.5, 0.25))", MathHitBBox(outward, q, {6, 0.5f, 0.25f}),
         "0 0 0"},
        {"Math:HitBBoxNormal(outward, hit, p, q)", MathHitBBoxNormal(outward, hit, p, q),
         "-0.998307168 0 -0"},
        {"Math:HitBBoxNormal(inward, hit, p, q)", MathHitBBoxNormal(inward, hit, p, q), "0.998307168 0 0"},
        {"Math:HitBBoxNormal(inward, zero, p, q)", MathHitBBoxNormal(inward, zero, p, q), "0 0 0"},
    });
    EXPECT_EQ(MathHitAABB(left, right, low, high), 4.00621462f);
    EXPECT_EQ(MathHitAABB(face, right, low, high), 0);                     // a hit at no distance
    EXPECT_EQ(MathHitAABB({-5, 1, 0}, {5, 1, 0}, low, high), 4.00621462f); // within the plane of a face
    EXPECT_FALSE(MathHitAABB(left, {-3, 0, 0}, low, high));
    EXPECT_FALSE(MathHitAABB({-5, 1.001f, 0}, {5, 1.001f, 0}, low, high));
    EXPECT_EQ(MathHitAABB2(left, right, zero, high), zero); // a hit at the world's origin
    EXPECT_EQ(MathHitAABB2(zero, zero, low, high), zero);
}

TEST(MathHit, Spheres) {
    const vec3 zero, left = {-5, 0, 0}, right = {5, 0, 0}, c = {0, 2, 0}, far = {10, 0, 0};
    MathScript script(NAMED(zero, left, right, c, far));
    script.expect({
        {"Math:GetNearestPoint(zero, far, Vec3:Set(-3, 4, 0))", MathGetNearestPoint(zero, far, {-3, 4, 0}),
         "0 0 0"},
        {"Math:GetNearestPoint(zero, far, Vec3:Set(13, 1, 0))", MathGetNearestPoint(zero, far, {13, 1, 0}),
         "10 0 0"},
        {"Math:GetNearestPoint(zero, far, Vec3:Set(4, 7, -2))", MathGetNearestPoint(zero, far, {4, 7, -2}),
         "4 0 0"},
        {"Math:GetNearestPoint(far, far, zero)", MathGetNearestPoint(far, far, zero), "10 0 0"},
        {"Math:HitBSphere(left, right, c, 2)", MathHitBSphere(left, right, c, 2), "false"},
        {"Math:HitBSphere(left, right, c, 2.1)", MathHitBSphere(left, right, c, 2.1f), "true"},
        {"Math:HitBSphere(c, c, c, 2)", MathHitBSphere(c, c, c, 2), "false"},
        {"Math:HitBSphere2(left, right, c, 3)", MathHitBSphere2(left, right, c, 3), "-2.99534631 2 0"},
    });
}

TEST(MathHit, Triangles) {
    const vec3 a, b = {1, 0, 0}, c = {0, 1, 0}, up = {0, 0, 1}, down = {0, 0, -1}, over = {0.25f, 0.25f, 1},
                  under = {0.25f, 0.25f, -1};
    const vec3 high = {0, 0, 5}, one = {1, 1, 1}, d = {3.5f, 0, 0}, e = {0, 3.5f, 0}, f = {0, 0, 3.5f};
    MathScript script(NAMED(a, b, c, up, down, over, under, high, one, d, e, f));
    script.expect({
        {"Math:IntersectTriangle(over, down, a, b, c)", MathIntersectTriangle(over, down, a, b, c), "1"},
        {"Math:IntersectTriangle(under, up, a, b, c)", MathIntersectTriangle(under, up, a, b, c), "1"},
        {"Math:IntersectTriangle(over, up, a, b, c)", MathIntersectTriangle(over, up, a, b, c), "-1"},
        {"Math:IntersectTriangle(over, b, a, b, c)", MathIntersectTriangle(over, b, a, b, c), "0"},
        {"Math:IntersectTriangle(Vec3:Set(0.5, 0.5, 1), down, a, b, c)",
         MathIntersectTriangle({0.5f, 0.5f, 1}, down, a, b, c), "1"},
        {"Math:IntersectTriangle(Vec3:Set(0.6, 0.5, 1), down, a, b, c)",
         MathIntersectTriangle({0.6f, 0.5f, 1}, down, a, b, c), "0"},
        {"Math:IntersectTriangleCull(over, Vec3:Set(0, 0, -2), a, b, c)",
         MathIntersectTriangleCull(over, {0, 0, -2}, a, b, c), "0.5"},
        {"Math:IntersectTriangleCull(under, up, a, b, c)", MathIntersectTriangleCull(under, up, a, b, c),
         "0"},
        {"Math:IntersectPlane(high, Vec3:Set(1, 2, 6), a, up)", MathIntersectPlane(high, {1, 2, 6}, a, up),
         "-5 -10 0"},
        {"Math:IntersectPlane(high, Vec3:Set(1, 0, 5), a, up)", MathIntersectPlane(high, {1, 0, 5}, a, up),
         "0 0 0"},
        {"Math:TriOverlapAABB(a, one, Vec3:Set(0.5, 0.5, 0.5), d, e)",
         MathTriOverlapAABB(a, one, {0.5f, 0.5f, 0.5f}, d, e), "true"},
        {"Math:TriOverlapAABB(a, one, b, Vec3:Set(1, 1, 0), Vec3:Set(1, 0, 1))",
         MathTriOverlapAABB(a, one, b, {1, 1, 0}, {1, 0, 1}), "true"},
        {"Math:TriOverlapAABB(a, one, Vec3:Set(3, 0, 0), Vec3:Set(0, 3, 0), Vec3:Set(0, 0, 3))",
         MathTriOverlapAABB(a, one, {3, 0, 0}, {0, 3, 0}, {0, 0, 3}), "true"},
        {"Math:TriOverlapAABB(a, one, d, e, f)", MathTriOverlapAABB(a, one, d, e, f), "false"},
        {"Math:TriOverlapAABB(a, one, Vec3:Set(1.5, 0, 0), Vec3:Set(0, 3, 0), Vec3:Set(3, 3, 0))",
         MathTriOverlapAABB(a, one, {1.5f, 0, 0}, {0, 3, 0}, {3, 3, 0}), "true"},
        {"Math:ClosestPointOnTri(Vec3:Set(0.25, 0.3, 5), a, b, c)",
         MathClosestPointOnTri({0.25f, 0.3f, 5}, a, b, c), "0.25 0.300000012 0"},
        {"Math:ClosestPointOnTri(Vec3:Set(1, 1.2, 0), a, b, c)", MathClosestPointOnTri({1, 1.2f, 0}, a, b, c),
         "0.399999976 0.600000024 0"},
        {"Math:ClosestPointOnTri(Vec3:Set(0.5, -1, 0), a, b, c)",
         MathClosestPointOnTri({0.5f, -1, 0}, a, b, c), "0.5 0 0"},
        {"Math:ClosestPointOnTri(Vec3:Set(-1, 0.3, 0), a, b, c)",
         MathClosestPointOnTri({-1, 0.3f, 0}, a, b, c), "0 0.300000012 0"},
        {"Math:ClosestBarycentricOnTri(Vec3:Set(0.25, 0.3, 5), a, b, c)",
         MathClosestBarycentricOnTri({0.25f, 0.3f, 5}, a, b, c), "0.25 0.300000012 0.449999988"},
        {"Math:ClosestBarycentricOnTri(Vec3:Set(2, -1, 0), a, b, c)",
         MathClosestBarycentricOnTri({2, -1, 0}, a, b, c), "1 0 0"},
        {"Math:ClosestBarycentricOnTri(Vec3:Set(-1, 3, 0), a, b, c)",
         MathClosestBarycentricOnTri({-1, 3, 0}, a, b, c), "0 1 0"},
        {"Math:ClosestBarycentricOnTri(Vec3:Set(-1, -1, 0), a, b, c)",
         MathClosestBarycentricOnTri({-1, -1, 0}, a, b, c), "0 0 1"},
    });
}

TEST(MathHit, Volumes) {
    const vec3 zero, one = {1, 1, 1}, two = {2, 2, 2}, x = {1, 0, 0}, top = {0, 0, 2}, size = {2, 4, 6};
    const mat4 m = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {10, 0, 0, 1}};
    MathScript script(NAMED(zero, one, two, x, top, size, m));
    script.expect({
        {"Math:OverlapAABB(zero, one, x, two)", MathOverlapAABB(zero, one, x, two), "true"},
        {"Math:OverlapAABB(zero, one, Vec3:Set(1.01, 0, 0), two)",
         MathOverlapAABB(zero, one, {1.01f, 0, 0}, two), "false"},
        {"Math:OverlapBSphere(zero, 1, Vec3:Set(3, 0, 0), 2)", MathOverlapBSphere(zero, 1, {3, 0, 0}, 2),
         "true"},
        {"Math:OverlapBSphere(zero, 1, Vec3:Set(3, 0, 0), 1.9)", MathOverlapBSphere(zero, 1, {3, 0, 0}, 1.9f),
         "false"},
        {"Math:OverlapAABBBSphere(zero, one, Vec3:Set(2, 0.5, -0.5), 2)",
         MathOverlapAABBBSphere(zero, one, {2, 0.5f, -0.5f}, 2), "1.375"},
        {"Math:OverlapAABBBSphere(zero, one, Vec3:Set(2, 0.5, 0.5), 1)",
         MathOverlapAABBBSphere(zero, one, {2, 0.5f, 0.5f}, 1), "0"},
        {"Math:OverlapAABBBSphere(zero, one, x, 9)", MathOverlapAABBBSphere(zero, one, x, 9), "0"},
        {"Math:PointInAABB(Vec3:Set(1, 0.5, 0.5), zero, one)", MathPointInAABB({1, 0.5f, 0.5f}, zero, one),
         "false"},
        {"Math:PointInAABB(one, zero, two)", MathPointInAABB(one, zero, two), "true"},
        {"Math:PointInBSphere(x, zero, 1)", MathPointInBSphere(x, zero, 1), "true"},
        {"Math:PointInCylinder(Vec3:Set(1, 0, 2), zero, top, 0, 1)",
         MathPointInCylinder({1, 0, 2}, zero, top, 0, 1), "true"},
        {"Math:PointInCylinder(Vec3:Set(0, 0, 2.01), zero, top, 0, 1)",
         MathPointInCylinder({0, 0, 2.01f}, zero, top, 0, 1), "false"},
        {"Math:PointInCylinder(Vec3:Set(1.01, 0, 1), zero, top, 0, 1)",
         MathPointInCylinder({1.01f, 0, 1}, zero, top, 0, 1), "false"},
        {"Math:PointInBBox(Vec3:Set(11, 2, -3), size, m)", MathPointInBBox({11, 2, -3}, size, m), "true"},
        {"Math:PointInBBox(Vec3:Set(0/0, 0, 0), size, m)", MathPointInBBox({NAN, 0, 0}, size, m), "false"},
        {"Math:PointInBBox(Vec3:Set(11.01, 0, 0), size, m)", MathPointInBBox({11.01f, 0, 0}, size, m),
         "false"},
    });
    EXPECT_FALSE(MathPointInCylinder({9, 9, 9}, one, one, 0, 1)); // no length, no inside
}

TEST(MathHit, Frustum) {
    const mat4 one = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    const clip cube = {{-1, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1}, {0, -1, 0, 1}, {0, 0, -1, 1}, {0, 0, 1, 1}};
    const bbox flat = {{1, 0.5f, 0.5f}, {1, -0.5f, 0.5f}, {1, -0.5f, -0.5f}, {1, 0.5f, -0.5f},
                       {1, 0.5f, 0.5f}, {1, -0.5f, 0.5f}, {1, -0.5f, -0.5f}, {1, 0.5f, -0.5f}};
    const vec3 x = {1, 0, 0}, y = {0, 2, 0}, unit = {1, 1, 1};
    MathScript script(NAMED(one, cube, flat, x, y, unit));
    script.expect({
        {"Clip:Build(Mat4:Scale(one, 1, 1, 1))", clip_build(one),
         "-1 0 0 1 1 0 0 1 0 1 0 1 0 -1 0 1 0 0 -1 1 0 0 1 1"},
        {"Clip:Build(Mat4:Mul(Mat4:Perspective(60, 1.5, 1, 100), Mat4:Translate(one, 1, 2, 3)))",
         clip_build(mat4_mul(mat4_perspective(60, 1.5f, 1, 100), mat4_translate(one, 1, 2, 3))),
         "-0.75593555 0 -0.654646099 -2.71987391 0.75593555 0 -0.654646099 -1.20800269 0 0.866029799 -0.499992371 0.232082516 0 -0.866029799 -0.499992371 -3.23203683 0 0 1 102.999878 0 0 -1 -3.99999952"},
        {"Clip:Point(cube, x)", ClipPoint(cube, x), "true"},
        {"Clip:Point(cube, Vec3:Set(1.001, 0, 0))", ClipPoint(cube, {1.001f, 0, 0}), "false"},
        {"Clip:BSphere(cube, y, 1)", ClipBSphere(cube, y, 1), "true"},
        {"Clip:BSphere(cube, y, 0.99)", ClipBSphere(cube, y, 0.99f), "false"},
        {"Clip:BBox(cube, flat)", ClipBBox(cube, flat), "false"},
        {"Clip:AABB(cube, Vec3:Set(3, 0, 0), unit)", ClipAABB(cube, {3, 0, 0}, unit), "false"},
        {"Clip:AABB(cube, Vec3:Set(1.5, 0, 0), unit)", ClipAABB(cube, {1.5f, 0, 0}, unit), "true"},
        {"Clip:AABB(cube, y, Vec3:Set(0, 1, 0))", ClipAABB(cube, y, {0, 1, 0}), "false"},
    });
}

TEST(MathHit, Bounds) {
    LocalBounds local;
    BoundsSetExtent(&local, {-1, -2, -3}, {1, 2, 5});
    EXPECT_EQ(local.radius, 4);
    EXPECT_EQ(local.center, (vec3{0, 0, 1}));

    Bounds bounds;
    BoundsSetExtent(&local, {-1, -1, -1}, {1, 1, 1});
    BoundsTransform(&bounds, local, mat4_translate(mat4_rotate(mat4_identity(), 45, 0, 1, 0), 0, 3, 0));
    EXPECT_EQ(MathText(bounds.box.p1), "-1.85966492e-05 4 1.41421354");
    EXPECT_EQ(MathText(bounds.size), "1.41421354 1 1.41421354");
    EXPECT_EQ(MathText(bounds.min), "-1.41421354 2 -1.41421354");

    // Seen, and the eye is right at its centre: 0 would mean unseen.
    clip cube = clip_build(mat4_identity()), turned = clip_build(mat4_rotate(mat4_identity(), 45, 0, 0, 1));
    for (int32_t precision : {kLow, kMedium, kHigh}) {
        BoundsTransform(&bounds, local, mat4_identity());
        bounds.clip_precision = precision;
        EXPECT_GT(BoundsClip(bounds, cube, bounds.center), 0);
        EXPECT_EQ(BoundsClip(bounds, cube, {0, 0, 7}), 7);
        BoundsTransform(&bounds, local, mat4_translate(mat4_identity(), 3, 0, 0));
        EXPECT_EQ(BoundsClip(bounds, cube, {0, 0, 7}), 0);
        // A corner alone reaches into a view.
        BoundsTransform(&bounds, local, mat4_translate(mat4_identity(), 1.6f, 1.6f, 0));
        EXPECT_GT(BoundsClip(bounds, turned, {}), 0) << precision;
    }
    bounds.distance = 5;
    bounds.clip_precision = 3;
    EXPECT_EQ(BoundsClip(bounds, cube, {}), 5);
    bounds.clip_precision = -1;
    EXPECT_EQ(BoundsClip(bounds, cube, {}), 0);
}

TEST(MathHit, Quads) {
    const quad q = {0, 0, 10, 10}, corner = {10, 0, 5, 5}, low = {0, 0, 10, 9}, thin = {5, 5, 0, 4},
               r = {20, 20, 5, 5}, back = {5, 5, -2, 3};
    MathScript script(NAMED(q, corner, low, thin, r, back));
    script.expect({
        {"Quad:Hit(q, 10.9, 0)", QuadHit(q, 10, 0), "true"},
        {"Quad:Hit(q, 11, 5)", QuadHit(q, 11, 5), "false"},
        {"Quad:Hit(back, 4, 6)", QuadHit(back, 4, 6), "false"},
        {"Quad:Inside(q, q)", QuadInside(q, q), "true"},
        {"Quad:Inside(q, low)", QuadInside(q, low), "false"},
        {"Quad:Overlap(q, corner)", QuadOverlap(q, corner), "false"},
        {"Quad:Overlap(thin, q)", QuadOverlap(thin, q), "true"},
        {"Quad:Overlap(thin, thin)", QuadOverlap(thin, thin), "false"},
        {"Quad:Diff(q, r)", QuadDiff(q, r), "0 0 25 25"},
    });
}
