#include "objs/fracture/tuvo_polygon.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>

using Corner = PolygonCorner;

// Twice the area, positive when the corners lie anticlockwise.
static double area_of(const Corner &a, const Corner &b, const Corner &c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

static double area_of(const PolygonOutline &outline) {
    double area = 0;
    for (size_t i = 2; i < outline.size(); ++i) area += area_of(outline[0], outline[i - 1], outline[i]);
    return area;
}

static bool holds(const Corner &a, const Corner &b, const Corner &c, const Corner &p) {
    return area_of(a, b, p) >= 0 && area_of(b, c, p) >= 0 && area_of(c, a, p) >= 0;
}

// The corner of an outline from which a straight line leads to the hole's first corner, its leftmost: the
// next to its left or, when something stands between them, the nearest of that in angle. -1 when the hole
// lies outside.
static ptrdiff_t find_bridge(const PolygonOutline &outline, const Corner &hole, double *nearest) {
    size_t count = outline.size();
    ptrdiff_t bridge = -1;
    for (size_t i = 0; i < count; ++i) {
        const Corner &from = outline[i], &to = outline[(i + 1) % count];
        if (!(from.y >= hole.y && to.y <= hole.y && from.y != to.y)) continue;
        double x = from.x + (hole.y - from.y) * (to.x - from.x) / (to.y - from.y);
        if (x > hole.x || x <= *nearest) continue;
        *nearest = x;
        bridge = ptrdiff_t(from.x < to.x ? i : (i + 1) % count);
    }
    if (bridge < 0) return -1;
    Corner end = outline[size_t(bridge)], left = {*nearest, hole.y, 0};
    double smallest = std::numeric_limits<double>::infinity();
    for (size_t i = 0; i < count; ++i) {
        const Corner &corner = outline[i];
        if (corner.x >= hole.x || corner.x < end.x) continue;
        bool stands_between =
            end.y < hole.y ? holds(left, end, hole, corner) : holds(hole, end, left, corner);
        double angle = std::fabs(hole.y - corner.y) / (hole.x - corner.x);
        if (!stands_between || angle >= smallest) continue;
        smallest = angle;
        bridge = ptrdiff_t(i);
    }
    return bridge;
}

// Goes from the outline's corner to the hole, around it and back.
static void join_hole(PolygonOutline *outline, size_t bridge, const PolygonOutline &hole) {
    PolygonOutline detour(hole);
    detour.push_back(hole[0]);
    detour.push_back((*outline)[bridge]);
    outline->insert(outline->begin() + ptrdiff_t(bridge) + 1, detour.begin(), detour.end());
}

// Clips corners off until three are left.
struct Clipper {
    explicit Clipper(const PolygonOutline &outline) : corners(outline), next(outline.size()), last(next) {
        uint32_t count = uint32_t(corners.size());
        for (uint32_t i = 0; i < count; ++i) {
            next[i] = (i + 1) % count;
            last[i] = (i + count - 1) % count;
        }
        for (uint32_t i = 0; i < count; ++i) {
            if (area_at(i) <= 0) dents.push_back(i);
        }
    }

    double area_at(uint32_t i) const { return area_of(corners[last[i]], corners[i], corners[next[i]]); }

    // Whether nothing reaches into the triangle. Only dents can.
    bool is_free(uint32_t i) const {
        const Corner &a = corners[last[i]], &b = corners[i], &c = corners[next[i]];
        for (uint32_t dent : dents) {
            const Corner &p = corners[dent];
            bool is_own = p.point == a.point || p.point == b.point || p.point == c.point;
            if (!is_own && next[dent] != dent && holds(a, b, c, p)) return false;
        }
        return true;
    }

    void clip(uint32_t i, std::vector<uint32_t> *triangles) {
        uint32_t before = last[i], after = next[i];
        for (uint32_t corner : {before, i, after}) triangles->push_back(corners[corner].point);
        next[before] = after;
        last[after] = before;
        next[i] = i; // gone
    }

    const PolygonOutline &corners;
    std::vector<uint32_t> next, last;
    std::vector<uint32_t> dents;
};

static void fill(const PolygonOutline &outline, std::vector<uint32_t> *triangles) {
    Clipper clipper(outline);
    size_t left = outline.size(), refused = 0, forced = 0;
    // Crossed outlines may have no corner that can go. Then any one does, and soon nobody asks any more.
    constexpr size_t kMostForced = 8;
    for (uint32_t i = 0; left >= 3;) {
        bool is_forced = refused >= left || forced >= kMostForced;
        uint32_t after = clipper.next[i];
        if (is_forced || (clipper.area_at(i) > 0 && clipper.is_free(i))) {
            clipper.clip(i, triangles);
            --left;
            refused = 0;
            forced += is_forced;
            after = clipper.next[after]; // else all triangles would share a corner
        } else {
            ++refused;
        }
        i = after;
    }
}

std::vector<uint32_t> PolygonFill(std::vector<PolygonOutline> outlines) {
    std::vector<uint32_t> triangles;
    std::vector<PolygonOutline> holes;
    auto is_hole = [](const PolygonOutline &outline) { return area_of(outline) < 0; };
    auto first_hole = std::partition(outlines.begin(), outlines.end(), std::not_fn(is_hole));
    holes.assign(std::make_move_iterator(first_hole), std::make_move_iterator(outlines.end()));
    outlines.erase(first_hole, outlines.end());

    auto is_further_left = [](const Corner &a, const Corner &b) { return a.x < b.x; };
    for (PolygonOutline &hole : holes)
        std::rotate(hole.begin(), std::min_element(hole.begin(), hole.end(), is_further_left), hole.end());
    std::sort(holes.begin(), holes.end(),
              [&](const PolygonOutline &a, const PolygonOutline &b) { return is_further_left(a[0], b[0]); });
    for (PolygonOutline &hole : holes) {
        PolygonOutline *around = nullptr;
        size_t bridge = 0;
        double nearest = -std::numeric_limits<double>::infinity();
        for (PolygonOutline &outline : outlines) {
            ptrdiff_t found = find_bridge(outline, hole[0], &nearest);
            if (found < 0) continue;
            around = &outline;
            bridge = size_t(found);
        }
        if (around) {
            join_hole(around, bridge, hole);
            continue;
        }
        // One that lies in nothing is an area seen from behind.
        std::reverse(hole.begin(), hole.end());
        size_t start = triangles.size();
        fill(hole, &triangles);
        for (size_t i = start; i < triangles.size(); i += 3) std::swap(triangles[i], triangles[i + 1]);
    }
    for (const PolygonOutline &outline : outlines) fill(outline, &triangles);
    return triangles;
}
