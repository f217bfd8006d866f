#include "objs/mesh/tuvo_blend.h"

#include <algorithm>
#include <cassert>

// Changes one attribute of all vertices. The mixture gets it as it is, as the target has it and as it was.
template <class V, class Mixture>
static void mix(Geometry *geometry, const Geometry &target, int location, Mixture mixture) {
    const VertexAttribute *own = VertexConfigFind(geometry->vertexconfig, location);
    const VertexAttribute *others = VertexConfigFind(target.vertexconfig, location);
    if (!own || !others) return;
    size_t stride = geometry->vertexconfig.stride, target_stride = target.vertexconfig.stride;
    uint8_t *vertex = geometry->packed.data + own->offset;
    const uint8_t *before = geometry->cache.data() + own->offset;
    auto *goal = reinterpret_cast<const uint8_t *>(geometry_undeformed(target).data()) + others->offset;
    for (uint32_t i = GeometryGetVertexCount(*geometry); i > 0; --i) {
        V *value = reinterpret_cast<V *>(vertex);
        *value = mixture(*value, *reinterpret_cast<const V *>(goal), *reinterpret_cast<const V *>(before));
        vertex += stride;
        before += stride;
        goal += target_stride;
    }
}

static vec4 normalize_tangent(vec4 tangent) {
    tangent = VecNormalize(tangent);
    tangent.w = tangent.w > 0 ? 1 : -1;
    return tangent;
}

void GeometryBlend(Geometry *geometry, const Geometry &goal, uint32_t options, float weight,
                   LocalBounds *bounds) {
    assert(geometry->cache.size() == geometry->packed.size);
    assert(geometry_undeformed(goal).size() / goal.vertexconfig.stride == GeometryGetVertexCount(*geometry));
    float rest = 1 - weight;
    auto lerp = [=](auto value, auto to, auto) { return to * weight + value * rest; };

    vec3 min = bounds->min, max = bounds->max;
    mix<vec3>(geometry, goal, kPositionLocation, [&](vec3 place, vec3 to, vec3 from) {
        place += (to - from) * weight;
        min = VecMin(min, place);
        max = VecMax(max, place);
        return place;
    });
    BoundsSetExtent(bounds, min, max);
    mix<vec3>(geometry, goal, kNormalLocation,
              [=](vec3 normal, vec3 to, vec3) { return VecNormalizeFast(to * weight + normal * rest); });
    for (int i = 0; i < 4; ++i) {
        if (options & fTexCoord0 << i) {
            mix<vec2>(geometry, goal, kTexcoordLocation + 3 * i, lerp);
            mix<vec4>(geometry, goal, kTangentLocation + 3 * i, [=](vec4 tangent, vec4 to, vec4) {
                return normalize_tangent(to * weight + tangent * rest);
            });
        }
        if (options & fColor0 << i) mix<vec4>(geometry, goal, kColorLocation + 3 * i, lerp);
    }
}

bool GeometryDrape(Geometry *geometry, std::span<const DrapedPoint> points) {
    std::span ranges = SideDataItems<HullPoint>(geometry->convex_hull.ranges);
    std::span vertices = SideDataItems<uint32_t>(geometry->convex_hull.indices);
    uint32_t count = GeometryGetVertexCount(*geometry);
    auto is_there = [=](uint32_t vertex) { return vertex < count; };
    if (ranges.size() != points.size() || !std::ranges::all_of(vertices, is_there)) return false;
    const VertexAttribute *normal = VertexConfigFind(geometry->vertexconfig, kNormalLocation);
    size_t stride = geometry->vertexconfig.stride;
    for (size_t i = 0; i < points.size(); ++i) {
        for (uint32_t index : vertices.subspan(ranges[i].first, ranges[i].count)) {
            uint8_t *vertex = geometry->packed.data + index * stride;
            *reinterpret_cast<vec3 *>(vertex) = points[i].place;
            if (normal) *reinterpret_cast<vec3 *>(vertex + normal->offset) = points[i].normal;
        }
    }
    return true;
}
