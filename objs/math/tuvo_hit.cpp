#include "objs/math/tuvo_hit.h"

std::optional<vec3> MathIntersectPlane(vec3 a, vec3 b, vec3 plane_point, vec3 plane_normal) {
    vec3 direction = b - a;
    float slope = VecDot(direction, plane_normal);
    if (std::fabs(slope) < 0x1p-23f) return {};
    return a + direction * (-VecDot(a - plane_point, plane_normal) / slope);
}

static vec3 segment_direction(vec3 start, vec3 end) { return VecNormalizeFast(end - start); }

std::optional<float> MathHitAABB(vec3 start, vec3 end, vec3 a, vec3 b) {
    vec3 inverse = vec3{1, 1, 1} / segment_direction(start, end);
    auto [enter, leave] = math_clip_line(start, inverse, a, b);
    if (leave >= MathMax(enter, 0) && VecDistance(start, end) >= enter) return enter;
    return {};
}

std::optional<vec3> MathHitAABB2(vec3 start, vec3 end, vec3 a, vec3 b) {
    std::optional<float> distance = MathHitAABB(start, end, a, b);
    if (!distance) return {};
    return start == end ? start : start + segment_direction(start, end) * *distance;
}

vec3 MathHitAABBNormal(vec3 point, vec3 a, vec3 b) {
    vec3 offset = point - VecMid(a, b), half = (b - a) * 0.5f;
    vec3 normal;
    float best = 1e9f;
    auto try_axis = [&](vec3 axis, float half, float offset) {
        float gap = std::fabs(half) - std::fabs(offset);
        if (!(best > gap)) return;
        best = gap;
        normal = axis * float((offset > 0) - (offset < 0));
    };
    try_axis({1, 0, 0}, half.x, offset.x);
    try_axis({0, 1, 0}, half.y, offset.y);
    try_axis({0, 0, 1}, half.z, offset.z);
    return normal;
}

std::optional<vec3> MathHitBBox(bbox box, vec3 start, vec3 end) {
    vec3 direction = segment_direction(start, end);
    auto corners = std::bit_cast<std::array<vec3, 8>>(box);
    std::optional<vec3> nearest;
    float best = 1e9f;
    for (auto [a, b, c] : kBBoxTriangles) {
        std::optional<float> t = MathIntersectTriangle(start, direction, corners[a], corners[b], corners[c]);
        if (!t) continue;
        vec3 point = start + direction * *t;
        float distance = VecDistance(point, start);
        if (VecDot(point - start, direction) > 0 && distance < best) {
            nearest = point;
            best = distance;
        }
    }
    return nearest;
}

vec3 MathHitBBoxNormal(bbox box, vec3 point, vec3 start, vec3 end) {
    vec3 direction = segment_direction(start, end);
    auto corners = std::bit_cast<std::array<vec3, 8>>(box);
    for (auto [i, j, k] : kBBoxTriangles) {
        vec3 a = corners[i], b = corners[j], c = corners[k];
        std::optional<float> t = MathIntersectTriangle(start, direction, a, b, c);
        if (t && VecDistance(start + direction * *t, point) < 0.001f) {
            return VecNormalizeFast(Vec3Cross(b - a, c - a));
        }
    }
    return {};
}

vec3 MathGetNearestPoint(vec3 start, vec3 end, vec3 point) {
    vec3 segment = end - start;
    float s = VecDot(point - start, segment) / VecDot(segment, segment);
    if (!(s > 0)) return start; // also for a segment without length
    return s >= 1 ? end : start + segment * s;
}

// A segment without length hits nothing.
bool MathHitBSphere(vec3 start, vec3 end, vec3 center, float radius) {
    return start != end && radius > VecDistance(center, MathGetNearestPoint(start, end, center));
}

std::optional<vec3> MathHitBSphere2(vec3 start, vec3 end, vec3 center, float radius) {
    if (!MathHitBSphere(start, end, center, radius)) return {};
    return center - segment_direction(start, end) * radius;
}

struct TriangleWeights {
    float b, c;
};

// Solves for the point of the triangle's plane, and where that lies outside, for a point of the edge it lies
// behind.
static TriangleWeights closest_on_triangle(vec3 point, vec3 corner, vec3 ab, vec3 ac) {
    vec3 offset = corner - point;
    float a = VecDot(ab, ab), b = VecDot(ab, ac), c = VecDot(ac, ac);
    float d = VecDot(offset, ab), e = VecDot(offset, ac);
    float determinant = a * c - b * b, s = b * e - c * d, t = b * d - a * e;

    auto on_ab = [&] { return TriangleWeights{MathClamp(-d / a, 0.0f, 1.0f), 0}; };
    auto on_ac = [&] { return TriangleWeights{0, MathClamp(-e / c, 0.0f, 1.0f)}; };
    auto on_bc = [&](float numerator) {
        float weight = MathClamp(numerator / (a - 2 * b + c), 0.0f, 1.0f);
        return TriangleWeights{weight, 1 - weight};
    };
    if (s + t < determinant) {
        if (s < 0) return t < 0 && d < 0 ? on_ab() : on_ac();
        if (t < 0) return on_ab();
        float inverse = 1 / determinant;
        return {s * inverse, t * inverse};
    }
    if (s < 0) return c + e > b + d ? on_bc((c + e) - (b + d)) : on_ac();
    if (t < 0 && a + d <= b + e) return on_ab();
    return on_bc((c + e) - b - d);
}

vec3 MathClosestPointOnTri(vec3 point, vec3 a, vec3 b, vec3 c) {
    vec3 ab = b - a, ac = c - a;
    TriangleWeights weights = closest_on_triangle(point, a, ab, ac);
    return a + ab * weights.b + ac * weights.c;
}

vec3 MathClosestBarycentricOnTri(vec3 point, vec3 a, vec3 b, vec3 c) {
    TriangleWeights weights = closest_on_triangle(point, a, b - a, c - a);
    return {weights.b, weights.c, 1 - weights.b - weights.c};
}

static vec3 absolute(vec3 v) {
    return VecMap([](float x) { return std::fabs(x); }, v);
}

// Looks for an axis on which the two don't meet: the edges crossed with the box's axes, the box's axes, and
// the triangle's normal.
bool MathTriOverlapAABB(vec3 center, vec3 half_size, vec3 a, vec3 b, vec3 c) {
    a -= center;
    b -= center;
    c -= center;
    auto edge_separates = [&](vec3 edge, vec3 on_edge, vec3 opposite) {
        for (vec3 axis : {vec3{0, -edge.z, edge.y}, vec3{edge.z, 0, -edge.x}, vec3{-edge.y, edge.x, 0}}) {
            float p = VecDot(axis, on_edge), q = VecDot(axis, opposite);
            float radius = VecDot(absolute(axis), half_size);
            if (MathMin(p, q) > radius || MathMax(p, q) < -radius) return true;
        }
        return false;
    };
    if (edge_separates(b - a, a, c) || edge_separates(c - b, b, a) || edge_separates(a - c, c, b))
        return false;

    vec3 low = VecMin(a, VecMin(b, c)), high = VecMax(a, VecMax(b, c));
    if (low.x > half_size.x || low.y > half_size.y || low.z > half_size.z) return false;
    if (high.x < -half_size.x || high.y < -half_size.y || high.z < -half_size.z) return false;

    vec3 normal = Vec3Cross(b - a, c - b);
    vec3 farthest = VecMap([](float n, float h) { return n > 0 ? h : -h; }, normal, half_size);
    float offset = -VecDot(normal, a);
    return VecDot(normal, -farthest) + offset <= 0 && VecDot(normal, farthest) + offset >= 0;
}

bool MathOverlapAABB(vec3 min1, vec3 max1, vec3 min2, vec3 max2) {
    vec3 distance = absolute(VecMid(min2, max2) - VecMid(min1, max1));
    vec3 reach = (max1 - min1) * 0.5f + (max2 - min2) * 0.5f;
    return reach.x >= distance.x && reach.y >= distance.y && reach.z >= distance.z;
}

bool MathOverlapBSphere(vec3 center1, float radius1, vec3 center2, float radius2) {
    return radius2 + radius1 >= VecDistance(center1, center2);
}

float MathOverlapAABBBSphere(vec3 min, vec3 max, vec3 center, float radius) {
    float rest = radius * radius;
    bool inside = true;
    auto subtract = [&](float distance) {
        rest -= distance * distance;
        inside = false;
    };
    auto measure_axis = [&](float min, float max, float center) {
        if (min > center) subtract(center - min);
        if (center > max) subtract(center - max);
    };
    measure_axis(min.z, max.z, center.z);
    measure_axis(min.y, max.y, center.y);
    measure_axis(min.x, max.x, center.x);
    return rest > 0 && !inside ? rest * 0.5f : 0;
}

bool MathPointInAABB(vec3 point, vec3 min, vec3 max) {
    return MathValueInRange(point.x, min.x, max.x) && MathValueInRange(point.y, min.y, max.y) &&
           MathValueInRange(point.z, min.z, max.z);
}

bool MathPointInBSphere(vec3 point, vec3 center, float radius) {
    return VecDistance(center, point) <= radius;
}

bool MathPointInCylinder(vec3 point, vec3 a, vec3 b, float length, float radius) {
    vec3 axis = b - a, offset = point - a;
    if (length == 0) length = VecMagnitude(axis);
    if (length == 0) return false;
    float square = length * length, t = VecDot(offset, axis);
    return !(t < 0 || t > square || VecDot(offset, offset) - t * t / square > radius * radius);
}

bool MathPointInBBox(vec3 point, vec3 size, mat4 axes) {
    vec3 offset = point - mat4_get_loc(axes), half = size * 0.5f;
    auto inside = [&](vec4 axis, float half) {
        return std::fabs(VecDot(Vec4ToVec3(axis), offset)) <= half; // no for NaN
    };
    return inside(axes.r0, half.x) && inside(axes.r1, half.y) && inside(axes.r2, half.z);
}
