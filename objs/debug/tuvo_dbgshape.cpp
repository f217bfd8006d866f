// The shapes, made of lines and triangles.
#include "objs/debug/tuvo_dbgdraw.h"

#include "objs/math/tuvo_matrix.h"
#include "objs/math/tuvo_scalar.h"

#include <algorithm>
#include <array>
#include <cmath>

static constexpr float kFullTurn = 6.283184f, kQuarterTurn = 1.570796f;

// No picture shows more.
static constexpr uint32_t kMostSegments = 1 << 16;
static uint32_t most_segments(uint32_t count) { return std::min(count, kMostSegments); }
// No segments give an infinite step, which walk cuts down to a single one up to the end.
static float get_step(uint32_t segments) { return kFullTurn / float(most_segments(segments)); }

// Gives the angle at both ends of each step. Rounding leaves no sliver before the end, and arcs of many turns
// end some time.
template <class Each> static void walk(float end, float step, Each each) {
    // With an end of 1 and a step of 0.4 this gives 0 to 0.4, 0.4 to 0.8 and 0.8 to 1; a rest of
    // up to a hundredth of a step joins the step before it. The callback runs at least once, even
    // for an end of 0. The limit of twice kMostSegments leaves room for dashed arcs, whose steps
    // are half as long.
    uint32_t steps = 0;
    float from, to = 0;
    do {
        from = to;
        to = from + step;
        if (!(end - to > step * 0.01f)) to = end;
        each(from, to);
    } while (to < end && to != kFullTurn && ++steps < 2 * kMostSegments);
}

static vec3 at(const mat4 &place, float x, float y, float z) { return Vec3MulMat4({x, y, z}, place); }

// A point of an arc, and one of a ring around z.
static vec3 arc_point(const mat4 &place, float radius, float angle) {
    return at(place, radius * std::sin(angle), 0, radius * std::cos(angle));
}
static vec3 ring_point(const mat4 &place, float radius, float angle, float z) {
    // Angle 0 points along x and grows towards y.
    return at(place, radius * std::cos(angle), radius * std::sin(angle), z);
}

void DbgDrawPoint(vec3 point, vec4 color) { dbg_state->points.push_back({point, color}); }
void DbgDrawLineStrip(vec3 point, vec4 color) { dbg_state->line_strip.push_back({point, color}); }

void DbgDrawShadedLine(vec3 a, vec3 b, vec4 color_a, vec4 color_b) {
    dbg_state->lines.insert(dbg_state->lines.end(), {{a, color_a}, {b, color_b}});
}

void DbgDrawLine(vec3 a, vec3 b, vec4 color) { DbgDrawShadedLine(a, b, color, color); }

void DbgDrawTriangle(vec3 a, vec3 b, vec3 c, vec4 color) {
    dbg_state->triangles.insert(dbg_state->triangles.end(), {{a, color}, {b, color}, {c, color}});
}

using Edge = uint8_t[2];
using Face = uint8_t[3];

static void draw_edges(const vec3 *corners, std::span<const Edge> edges, vec4 color) {
    // The numbers aren't checked: the array of corners has to reach as far as the highest in the
    // table.
    for (auto [a, b] : edges) DbgDrawLine(corners[a], corners[b], color);
}
static void draw_faces(const vec3 *corners, std::span<const Face> faces, vec4 color) {
    for (auto [a, b, c] : faces) DbgDrawTriangle(corners[a], corners[b], corners[c], color);
}

void DbgDrawDashedLine(vec3 a, vec3 b, vec4 color, uint32_t dashes) {
    dashes = most_segments(dashes);
    // For a line from 0 to 10 with 5 dashes the step is 1: dashes begin at 0, 2, 4, 6 and 8, and
    // the last line runs from 9 to 10, so that the dash from 8 reaches b. Without dashes the step
    // goes unused and the whole line is drawn.
    vec3 step = (b - a) * (0.5f / float(dashes)), from = a;
    for (uint32_t i = 0; i < dashes; ++i) {
        from = a + step * float(2 * i);
        DbgDrawLine(from, from + step, color);
    }
    DbgDrawLine(dashes ? from + step : a, b, color); // it ends with a whole one
}

void DbgDrawParabolicCurve(vec3 a, vec3 b, vec4 color, float height, uint32_t segments, uint8_t axis) {
    static constexpr vec3 kAxes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // The rise is up times 1 - side * side: none at the ends, whole at the middle, and 0.75 at a
    // quarter of the way, where side is -0.5. For a distance of 10 and a height of 0.5 that is
    // 3.75. An axis beyond 2 gives a straight line.
    vec3 up = axis < 3 ? kAxes[axis] * (VecDistance(a, b) * height) : vec3();
    vec3 from = a;
    segments = most_segments(segments);
    for (uint32_t i = 1; i < segments; ++i) {
        float way = float(i) / float(segments), side = 2 * way - 1;
        vec3 to = a + (b - a) * way + up * (1 - side * side);
        DbgDrawLine(from, to, color);
        from = to;
    }
    // Ends at b itself, not at a rounded sum; with 0 or 1 segments this is the only line.
    DbgDrawLine(from, b, color);
}

// Corners 0 to 3 form one side and 4 to 7 the opposite one, joined by the last four edges. Each
// box has to number its corners this way, and planes use just the first four edges.
static constexpr Edge kBoxEdges[] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                     {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};

// Reads all eight corners from p0 on, so bbox has to hold them in a row in this order.
void DbgDrawBBox(const bbox &box, vec4 color) { draw_edges(&box.p0, kBoxEdges, color); }

void DbgDrawAABB(vec3 min, vec3 max, vec4 color) {
    DbgDrawBBox({min,
                 {max.x, min.y, min.z},
                 {max.x, min.y, max.z},
                 {min.x, min.y, max.z},
                 {min.x, max.y, min.z},
                 {max.x, max.y, min.z},
                 max,
                 {min.x, max.y, max.z}},
                color);
}

static std::array<vec3, 8> get_box(const mat4 &place, vec3 size) {
    static constexpr float kCorners[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    std::array<vec3, 8> box;
    vec3 half = size * 0.5f;
    // For a size of (2, 4, 6), corner 0 is (-1, -2, -3) and corner 6 is (1, 2, 3) before the
    // matrix.
    for (int i = 0; i < 8; ++i) {
        auto [x, y] = kCorners[i % 4];
        box[size_t(i)] = at(place, x * half.x, y * half.y, i < 4 ? -half.z : half.z);
    }
    return box;
}

void DbgDrawWireBox(const mat4 &place, vec3 size, vec4 color) {
    draw_edges(get_box(place, size).data(), kBoxEdges, color);
}

void DbgDrawSolidBox(const mat4 &place, vec3 size, vec4 color) {
    static constexpr Face kFaces[] = {{1, 2, 0}, {2, 3, 0}, {6, 2, 1}, {1, 5, 6}, {6, 5, 4}, {4, 7, 6},
                                      {6, 3, 2}, {7, 3, 6}, {3, 7, 0}, {7, 4, 0}, {5, 1, 0}, {4, 5, 0}};
    draw_faces(get_box(place, size).data(), kFaces, color);
}

// A plane is one side of a box without depth.
void DbgDrawWirePlane(const mat4 &place, vec2 size, vec4 color) {
    draw_edges(get_box(place, {size.x, size.y, 0}).data(), std::span(kBoxEdges).first(4), color);
}

void DbgDrawSolidPlane(const mat4 &place, vec2 size, vec4 color) {
    static constexpr Face kFaces[] = {{2, 3, 1}, {0, 1, 3}};
    draw_faces(get_box(place, {size.x, size.y, 0}).data(), kFaces, color);
}

void DbgDrawDiamond(const mat4 &place, float size, vec4 color) {
    // Corners 0 and 1, 2 and 3, and 4 and 5 lie opposite each other; every other pair is an edge.
    static constexpr Edge kEdges[] = {{0, 2}, {0, 3}, {0, 4}, {0, 5}, {1, 2}, {1, 3},
                                      {1, 4}, {1, 5}, {2, 4}, {2, 5}, {3, 4}, {3, 5}};
    const vec3 corners[] = {at(place, size, 0, 0),  at(place, -size, 0, 0), at(place, 0, size, 0),
                            at(place, 0, -size, 0), at(place, 0, 0, size),  at(place, 0, 0, -size)};
    draw_edges(corners, kEdges, color);
}

static std::array<vec3, 5> get_pyramid(const mat4 &place, float size, float height) {
    // The base corners lie on the axes, so size is half its diagonal: a size of 1 gives sides of
    // about 1.41.
    return {at(place, size, 0, 0), at(place, 0, size, 0), at(place, -size, 0, 0), at(place, 0, -size, 0),
            at(place, 0, 0, height)};
}

void DbgDrawWirePyramid(const mat4 &place, float size, float height, vec4 color) {
    static constexpr Edge kEdges[] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {0, 4}, {1, 4}, {2, 4}, {3, 4}};
    draw_edges(get_pyramid(place, size, height).data(), kEdges, color);
}

void DbgDrawSolidPyramid(const mat4 &place, float size, float height, vec4 color) {
    static constexpr Face kFaces[] = {{0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}, {3, 1, 0}, {1, 3, 2}};
    draw_faces(get_pyramid(place, size, height).data(), kFaces, color);
}

void DbgDrawArc(const mat4 &place, float radius, float angle, vec4 color, uint32_t segments, bool solid,
                bool close) {
    angle = std::clamp(angle, 0.0f, 360.0f);
    float end = angle * kRadiansPerDegree;
    vec3 center = mat4_get_loc(place);
    // The segments count for a full turn: 32 of them give an arc of 90 degrees 8 lines.
    walk(end, get_step(segments), [&](float from, float to) {
        vec3 a = arc_point(place, radius, from), b = arc_point(place, radius, to);
        if (solid) {
            DbgDrawTriangle(center, a, b, color);
        } else {
            DbgDrawLine(a, b, color);
        }
    });
    // A solid arc has its edges already, and a full circle has none to close; the clamp makes 360
    // exact.
    if (solid || !close || angle == 360) return;
    DbgDrawLine(arc_point(place, radius, end), center, color);
    DbgDrawLine(arc_point(place, radius, 0), center, color);
}

void DbgDrawDashedArc(const mat4 &place, float radius, float angle, vec4 color, uint32_t dashes) {
    bool is_dash = false; // it begins with a gap
    // Each dash and each gap takes half a step: 4 dashes around a full turn are 45 degrees each,
    // the first from 45 to 90. The angle isn't clamped here, so walk's own limits are what end a
    // very large one.
    walk(angle * kRadiansPerDegree, get_step(dashes) * 0.5f, [&](float from, float to) {
        if (is_dash) DbgDrawLine(arc_point(place, radius, from), arc_point(place, radius, to), color);
        is_dash = !is_dash;
    });
}

void DbgDrawSolidCone(const mat4 &place, uint32_t segments, float radius, float height, vec4 color) {
    float half = height * 0.5f;
    walk(kFullTurn, get_step(segments), [&](float from, float to) {
        // The apex lies half the height above the place, while DbgDrawWireCone puts it at the
        // place itself; radius and height also come in the opposite order there. Only the side is
        // drawn, without a base.
        DbgDrawTriangle(at(place, 0, 0, half), ring_point(place, radius, from, -half),
                        ring_point(place, radius, to, -half), color);
    });
}

void DbgDrawWireCone(const mat4 &place, uint32_t segments, float height, float radius, vec4 color) {
    // DbgDrawArc draws in the plane of the first and third rows, so the second and third are
    // swapped to lay the circle across z, one height below the apex.
    mat4 base = {place.r0, place.r2, place.r1, mat4_translate(place, 0, 0, -height).r3};
    DbgDrawArc(base, radius, 360, color, segments, false, false);
    vec3 apex = mat4_get_loc(place);
    for (auto [x, y] : {vec2{-1, 0}, vec2{1, 0}, vec2{0, -1}, vec2{0, 1}})
        DbgDrawLine(apex, at(place, x * radius, y * radius, -height), color);
}

void DbgDrawWireCylinder(const mat4 &place, uint32_t segments, float height, float radius, vec4 color) {
    float half = height * 0.5f;
    for (float z : {half, -half}) {
        walk(kFullTurn, get_step(segments), [&](float from, float to) {
            DbgDrawLine(ring_point(place, radius, from, z), ring_point(place, radius, to, z), color);
        });
    }
    for (int i = 0; i < 4; ++i) {
        float angle = kQuarterTurn * float(i);
        DbgDrawLine(ring_point(place, radius, angle, -half), ring_point(place, radius, angle, half), color);
    }
}

void DbgDrawSolidCylinder(const mat4 &place, uint32_t segments, float height, float radius, vec4 color) {
    float half = height * 0.5f;
    vec3 top = at(place, 0, 0, half), bottom = at(place, 0, 0, -half);
    walk(kFullTurn, get_step(segments), [&](float from, float to) {
        vec3 a = ring_point(place, radius, from, -half), above_a = ring_point(place, radius, from, half);
        vec3 b = ring_point(place, radius, to, -half), above_b = ring_point(place, radius, to, half);
        // Two triangles for the side, one for the top and one for the bottom: 32 segments give
        // 128.
        DbgDrawTriangle(b, above_a, a, color);
        DbgDrawTriangle(above_b, above_a, b, color);
        DbgDrawTriangle(top, above_a, above_b, color);
        DbgDrawTriangle(b, a, bottom, color);
    });
}

void DbgDrawWireBall(const mat4 &place, uint32_t segments, float radius, vec4 color) {
    // DbgDrawArc uses the first and third rows, so the circles lie in the planes of x and z, x and
    // y, and z and y.
    const mat4 frames[] = {
        place,
        {place.r0, place.r2, place.r1, place.r3},
        {place.r2, place.r0, place.r1, place.r3},
    };
    for (const mat4 &frame : frames) DbgDrawArc(frame, radius, 360, color, segments, false, false);
}

// The corners of a unit sphere's triangles: twelve sectors, each with a triangle at both poles and two
// between any two of ten parallels.
static std::vector<vec3> make_sphere() {
    static constexpr int kSectors = 12, kBands = 11;
    auto corner = [](int band, int sector) {
        float polar = kFullTurn * 0.5f / kBands * float(band);
        float angle = kFullTurn / kSectors * float(sector);
        return vec3{std::sin(polar) * std::cos(angle), std::sin(polar) * std::sin(angle), std::cos(polar)};
    };
    std::vector<vec3> corners;
    for (int sector = 0; sector < kSectors; ++sector) {
        for (int band = 0; band < kBands; ++band) {
            vec3 a = corner(band, sector), b = corner(band + 1, sector), c = corner(band + 1, sector + 1),
                 d = corner(band, sector + 1);
            // At the first band a and d meet in the pole, and at the last b and c do, so one of
            // the two triangles would be flat there and is left out. Each sector has 20 triangles,
            // the sphere 240.
            if (band < kBands - 1) corners.insert(corners.end(), {a, b, c});
            if (band > 0) corners.insert(corners.end(), {a, c, d});
        }
    }
    return corners;
}

template <class Each> static void each_sphere_triangle(const mat4 &place, float radius, Each each) {
    // Made at the first call and shared by all later ones. The radius scales the corners before
    // the matrix places them, so it counts in the matrix's space.
    static const std::vector<vec3> kCorners = make_sphere();
    auto corner = [&](size_t i) { return Vec3MulMat4(kCorners[i] * radius, place); };
    for (size_t i = 0; i < kCorners.size(); i += 3) each(corner(i), corner(i + 1), corner(i + 2));
}

void DbgDrawWireSphere(const mat4 &place, float radius, vec4 color) {
    each_sphere_triangle(place, radius, [&](vec3 a, vec3 b, vec3 c) {
        // Neighbouring triangles share their edges, so each edge is drawn twice.
        DbgDrawLine(a, b, color);
        DbgDrawLine(b, c, color);
        DbgDrawLine(c, a, color);
    });
}

void DbgDrawSolidSphere(const mat4 &place, float radius, vec4 color) {
    each_sphere_triangle(place, radius, [&](vec3 a, vec3 b, vec3 c) { DbgDrawTriangle(a, b, c, color); });
}
