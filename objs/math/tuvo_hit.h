// Where rays and segments meet triangles, planes, boxes and spheres, and which volumes overlap or hold a
// point.
//
// A miss is an empty result, so that hits at the world's origin and at distance 0 count. Directions are
// normalised by the fast root: distances along them are up to 0.2 % off, hit points aren't.
#pragma once

#include "objs/math/tuvo_matrix.h"

// Culling compares before it divides; otherwise both do the same.
template <bool Cull>
std::optional<float> math_intersect_triangle(vec3 origin, vec3 direction, vec3 a, vec3 b, vec3 c) {
    vec3 ab = b - a, ac = c - a;
    vec3 p = Vec3Cross(direction, ac);
    float determinant = VecDot(ab, p);
    if ((Cull ? determinant : std::fabs(determinant)) < 0.0001f) return {};
    float inverse = 1 / determinant, scale = Cull ? 1 : inverse, limit = Cull ? determinant : 1;
    vec3 from_a = origin - a;
    float u = VecDot(from_a, p) * scale;
    if (u < 0 || u > limit) return {};
    vec3 q = Vec3Cross(from_a, ab);
    float v = VecDot(direction, q) * scale;
    if (v < 0 || u + v > limit) return {};
    return VecDot(ac, q) * inverse;
}

// The distance to the triangle in lengths of the direction, negative for what lies behind the origin.
inline std::optional<float> MathIntersectTriangle(vec3 origin, vec3 direction, vec3 a, vec3 b, vec3 c) {
    return math_intersect_triangle<false>(origin, direction, a, b, c);
}
// The front face alone, from where the corners run counter-clockwise.
inline std::optional<float> MathIntersectTriangleCull(vec3 origin, vec3 direction, vec3 a, vec3 b, vec3 c) {
    return math_intersect_triangle<true>(origin, direction, a, b, c);
}

// Where the endless line through a and b meets the plane.
std::optional<vec3> MathIntersectPlane(vec3 a, vec3 b, vec3 plane_point, vec3 plane_normal);

// Clips a line between the two planes of each of a box's axes. It enters before it leaves, or misses the box.
// Takes the inverse of the direction, whose lengths the distances count in. A line within a plane gives NaN
// on that axis, which the order of the comparisons ignores.
struct LineClip {
    float enter, leave;
};
inline LineClip math_clip_line(vec3 start, vec3 inverse, vec3 a, vec3 b) {
    vec3 low = (VecMin(a, b) - start) * inverse, high = (VecMax(a, b) - start) * inverse;
    vec3 near = VecMap([](float low, float high) { return low > high ? high : low; }, low, high);
    vec3 far = VecMap([](float low, float high) { return low > high ? low : high; }, low, high);
    return {MathMax(near.z, MathMax(near.y, MathMax(near.x, -INFINITY))),
            MathMin(far.z, MathMin(far.y, MathMin(far.x, INFINITY)))};
}

// The part of a segment that lies before the box, negative from within; the inverse is that of its whole way.
inline std::optional<float> math_clip_segment(vec3 start, vec3 inverse, vec3 a, vec3 b) {
    auto [enter, leave] = math_clip_line(start, inverse, a, b);
    if (leave >= MathMax(enter, 0) && enter <= 1) return enter;
    return {};
}

// A box is given by two opposite corners, in either order. The distance from the start to where the line
// enters it; negative when the start lies inside.
std::optional<float> MathHitAABB(vec3 start, vec3 end, vec3 a, vec3 b);
std::optional<vec3> MathHitAABB2(vec3 start, vec3 end, vec3 a, vec3 b); // the point there
vec3 MathHitAABBNormal(vec3 point, vec3 a, vec3 b);                     // of the face nearest to the point

// Two triangles for each face; the first one hit decides between equals.
inline constexpr uint8_t kBBoxTriangles[12][3] = {{1, 2, 0}, {2, 3, 0}, {6, 2, 1}, {1, 5, 6},
                                                  {6, 5, 4}, {4, 7, 6}, {6, 3, 2}, {7, 3, 6},
                                                  {3, 7, 0}, {7, 4, 0}, {5, 1, 0}, {4, 5, 0}};

// The nearest point of the box ahead of the start; the end gives only the direction.
std::optional<vec3> MathHitBBox(bbox box, vec3 start, vec3 end);
// The normal there. It points out of boxes whose p0 is their lowest corner, and into those whose p0 is the
// highest. Zero when the point isn't one that MathHitBBox gave.
vec3 MathHitBBoxNormal(bbox box, vec3 point, vec3 start, vec3 end);

vec3 MathGetNearestPoint(vec3 start, vec3 end, vec3 point); // of the segment
bool MathHitBSphere(vec3 start, vec3 end, vec3 center, float radius);
// The point of the sphere that faces the start.
std::optional<vec3> MathHitBSphere2(vec3 start, vec3 end, vec3 center, float radius);

vec3 MathClosestPointOnTri(vec3 point, vec3 a, vec3 b, vec3 c);
vec3 MathClosestBarycentricOnTri(vec3 point, vec3 a, vec3 b, vec3 c); // the weights of b, c and a

// Volumes that touch overlap, and a volume holds the points of its surface; MathPointInAABB's box doesn't.
bool MathTriOverlapAABB(vec3 center, vec3 half_size, vec3 a, vec3 b, vec3 c);
bool MathOverlapAABB(vec3 min1, vec3 max1, vec3 min2, vec3 max2);
bool MathOverlapBSphere(vec3 center1, float radius1, vec3 center2, float radius2);
// Half of how far the squared radius exceeds the squared distance to the box; 0 for a center within it.
float MathOverlapAABBBSphere(vec3 min, vec3 max, vec3 center, float radius);
bool MathPointInAABB(vec3 point, vec3 min, vec3 max);
bool MathPointInBSphere(vec3 point, vec3 center, float radius);
bool MathPointInCylinder(vec3 point, vec3 a, vec3 b, float length, float radius); // length 0 is measured
bool MathPointInBBox(vec3 point, vec3 size, mat4 axes); // size counts in lengths of the matrix's rows
