#include "objs/particle/tuvo_tunnel.h"

static float get_coordinate(const Track *track, float part) {
    if (!track) return 0;
    return CurveEvaluate(&track->curve, part * CurveGetDuration(&track->curve), CycleMode::kHold, false);
}

Tunnel TunnelBuild(const EnergyField &field, const mat4 &frame) {
    Tunnel tunnel = {field, {}};
    size_t count = field.tunnel_resolution;
    if (count < 2) return tunnel;
    std::vector<TunnelPoint> &points = tunnel.points;
    points.resize(count);
    for (size_t i = 0; i < count; ++i) {
        float part = float(i) / float(count - 1);
        const auto &[x, y, z] = field.tunnel_tracks;
        vec3 place = {get_coordinate(x, part), get_coordinate(y, part), get_coordinate(z, part)};
        points[i].place = Vec3MulMat4(place, frame);
        if (i) points[i - 1].direction = VecNormalizeFast(points[i].place - points[i - 1].place);
    }
    points[count - 1].direction = points[count - 2].direction;
    return tunnel;
}

static vec3 get_nearest(vec3 place, vec3 from, vec3 to) {
    vec3 way = to - from;
    float square = VecSquaredLength(way);
    return square == 0 ? from : from + MathClamp(VecDot(place - from, way) / square, 0.0f, 1.0f) * way;
}

// The first of the nearest points in reach; the last point holds nothing.
static const TunnelPoint *find_point(const Tunnel &tunnel, vec3 place, float reach) {
    const TunnelPoint *found = nullptr;
    float best = 1e9f;
    for (const TunnelPoint &point : tunnel.points) {
        float distance = VecDistance(place, point.place);
        if (distance > reach || distance >= best) continue;
        found = &point;
        best = distance;
    }
    return found && found != &tunnel.points.back() ? found : nullptr;
}

bool TunnelCarry(const Tunnel &tunnel, vec3 *place, float seconds) {
    const EnergyField &field = tunnel.field;
    float reach = EnergyFieldGetSizes(field).x;
    const TunnelPoint *point = find_point(tunnel, *place, reach);
    if (!point) return false;
    vec3 nearest = get_nearest(*place, point[0].place, point[1].place);
    float distance = VecDistance(nearest, *place);
    float falloff = energyfield_falloff(field, distance > 0 ? distance / reach : 0);
    *place += point->direction * (falloff * field.strength * field.influence * seconds);
    return true;
}
