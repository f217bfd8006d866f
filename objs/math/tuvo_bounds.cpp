#include "objs/math/tuvo_bounds.h"

#include <cfloat>

bbox BBoxTransform(vec3 center, vec3 size, mat4 matrix) {
    auto corner = [&](float x, float y, float z) {
        return Vec3MulMat4(center + vec3{x, y, z} * size, matrix);
    };
    return {corner(1, 1, 1),  corner(-1, 1, 1),  corner(-1, 1, -1),  corner(1, 1, -1),
            corner(1, -1, 1), corner(-1, -1, 1), corner(-1, -1, -1), corner(1, -1, -1)};
}

void BoundsSetBox(Bounds *bounds, bbox box) {
    vec3 min = box.p0, max = box.p0;
    for (vec3 corner : std::bit_cast<std::array<vec3, 8>>(box)) {
        min = VecMin(min, corner);
        max = VecMax(max, corner);
    }
    bounds->box = box;
    BoundsSetExtent(bounds, min, max);
}

void BoundsTransform(Bounds *bounds, const LocalBounds &local, mat4 matrix) {
    BoundsSetBox(bounds, BBoxTransform(local.center, local.size, matrix));
}

float BoundsGetDistance(const Bounds &bounds, vec3 point) {
    return VecDistance(point, VecMax(bounds.min, VecMin(bounds.max, point)));
}

float BoundsClip(const Bounds &bounds, const clip &frustum, vec3 eye) {
    bool visible = false;
    switch (bounds.clip_precision) {
    case kLow: // the radius reaches the sides, not the corners
        visible = ClipBSphere(frustum, bounds.center, VecMagnitude(bounds.size));
        break;
    case kMedium:
        visible = ClipAABB(frustum, bounds.center, bounds.size);
        break;
    case kHigh:
        visible = ClipBBox(frustum, bounds.box);
        break;
    default:
        return bounds.clip_precision > kHigh ? bounds.distance : 0;
    }
    if (!visible) return 0;
    float distance = VecDistance(bounds.center, eye);
    return distance == 0 ? FLT_MIN : distance;
}

static vec4 clip_plane(vec4 plane) { return plane * (1 / VecMagnitude(Vec4ToVec3(plane))); }

clip clip_build(mat4 matrix) {
    auto [x, y, z, w] = mat4_transpose(matrix);
    return {clip_plane(w - x), clip_plane(w + x), clip_plane(w + y),
            clip_plane(w - y), clip_plane(w - z), clip_plane(w + z)};
}

static float plane_distance(vec4 plane, vec3 point) {
    return plane.x * point.x + plane.y * point.y + plane.z * point.z + plane.w;
}

template <class Inside> static bool inside_all(const clip &frustum, Inside inside) {
    return inside(frustum.p0) && inside(frustum.p1) && inside(frustum.p2) && inside(frustum.p3) &&
           inside(frustum.p4) && inside(frustum.p5);
}

bool ClipPoint(clip frustum, vec3 point) {
    return inside_all(frustum, [&](vec4 plane) { return !(plane_distance(plane, point) < 0); });
}

bool ClipBSphere(clip frustum, vec3 center, float radius) {
    return inside_all(frustum, [&](vec4 plane) { return !(plane_distance(plane, center) < -radius); });
}

bool ClipBBox(clip frustum, bbox box) {
    auto corners = std::bit_cast<std::array<vec3, 8>>(box);
    return inside_all(frustum, [&](vec4 plane) {
        for (vec3 corner : corners) {
            if (plane_distance(plane, corner) > 0) return true;
        }
        return false;
    });
}

// Asks only the corner that lies farthest along the plane's normal; rounding keeps the order of the corners'
// distances, so the answer is that of all eight.
bool ClipAABB(clip frustum, vec3 center, vec3 size) {
    vec3 low = VecMin(center - size, center + size), high = VecMax(center - size, center + size);
    auto farthest = [](float normal, float low, float high) { return normal > 0 ? high : low; };
    return inside_all(frustum, [&](vec4 plane) {
        return plane_distance(plane, VecMap(farthest, Vec4ToVec3(plane), low, high)) > 0;
    });
}
