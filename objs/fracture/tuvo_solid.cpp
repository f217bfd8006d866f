#include "objs/fracture/tuvo_solid.h"

#include "objs/fracture/tuvo_polygon.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <numeric>
#include <unordered_map>

using Point = SolidPoint;
using Triangle = SolidTriangle;
using Box = SolidBox;

static constexpr int64_t kJitter = 60; // units, either way

static uint64_t scramble(uint64_t number) {
    number = (number ^ number >> 30) * 0xbf58476d1ce4e5b9;
    number = (number ^ number >> 27) * 0x94d049bb133111eb;
    return number ^ number >> 31;
}

// Moves each point by up to that many units. The same numbers come again for the same seed.
static void shake(std::vector<Point> *points, int64_t reach, uint64_t seed) {
    uint64_t number = scramble(seed + 1);
    for (Point &point : *points) {
        for (int64_t Point::*axis : {&Point::x, &Point::y, &Point::z}) {
            number += 0x9e3779b97f4a7c15;
            point.*axis += int64_t(scramble(number) % uint64_t(2 * reach + 1)) - reach;
        }
    }
}

struct Offset {
    double x, y, z; // exact
};
static Offset operator-(const Point &a, const Point &b) {
    return {double(a.x - b.x), double(a.y - b.y), double(a.z - b.z)};
}

static Offset cross(Offset a, Offset b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
static double dot(Offset a, Offset b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

using Wide = __int128;

// Six times the volume between the triangle and the point: positive in front of it.
static Wide volume_at(const Point &a, const Point &b, const Point &c, const Point &p) {
    Wide ux = b.x - a.x, uy = b.y - a.y, uz = b.z - a.z;
    Wide vx = c.x - a.x, vy = c.y - a.y, vz = c.z - a.z;
    return (uy * vz - uz * vy) * (p.x - a.x) + (uz * vx - ux * vz) * (p.y - a.y) +
           (ux * vy - uy * vx) * (p.z - a.z);
}

// The volume's sign. Where rounding errors could change it, it is computed exactly.
static int side_of(const Point &a, const Point &b, const Point &c, const Point &p) {
    Offset u = b - a, v = c - a, w = p - a;
    double volume = dot(cross(u, v), w);
    double size = (std::fabs(u.y * v.z) + std::fabs(u.z * v.y)) * std::fabs(w.x) +
                  (std::fabs(u.z * v.x) + std::fabs(u.x * v.z)) * std::fabs(w.y) +
                  (std::fabs(u.x * v.y) + std::fabs(u.y * v.x)) * std::fabs(w.z);
    if (std::fabs(volume) > size * 1e-15) return volume > 0 ? 1 : -1;
    Wide exact = volume_at(a, b, c, p);
    return exact > 0 ? 1 : exact < 0 ? -1 : 0;
}

// Three corners of a solid.
struct Front {
    const Point &a, &b, &c;

    int side(const Point &p) const { return side_of(a, b, c, p); }
    // Whether the way between two points on different sides passes through: 1 or 0, or -1 for along its rim.
    int is_met(const Point &from, const Point &to) const {
        int first = side_of(from, to, a, b), second = side_of(from, to, b, c),
            third = side_of(from, to, c, a);
        return !first || !second || !third ? -1 : first == second && second == third;
    }
};

// How deep a point lies in a solid: counts the surfaces on the way to somewhere outside. Nothing when it is
// in line with one.
static std::optional<int32_t> depth_in(const std::vector<Triangle> &triangles, const Point *points,
                                       const Point &place) {
    const Point far = {2 * kSolidReach, place.y + 7919, place.z + 5851}; // askew, to be in line with little
    int32_t depth = 0;
    for (const Triangle &triangle : triangles) {
        auto [a, b, c] = triangle.corners;
        Front front = {points[a], points[b], points[c]};
        auto misses = [&](int64_t Point::*axis) {
            return std::max({front.a.*axis, front.b.*axis, front.c.*axis}) < place.*axis ||
                   std::min({front.a.*axis, front.b.*axis, front.c.*axis}) > far.*axis;
        };
        if (misses(&Point::x) || misses(&Point::y) || misses(&Point::z)) continue;
        int here = front.side(place), there = front.side(far);
        int is_met = here && there && here != there ? front.is_met(place, far) : here && there ? 0 : -1;
        if (is_met < 0) return {};
        if (is_met) depth -= here;
    }
    return depth;
}

static uint64_t edge_between(uint32_t a, uint32_t b) {
    return uint64_t(std::min(a, b)) << 32 | std::max(a, b);
}

// Every edge must be gone along as often one way as the other. Their numbers cancel out then, and hardly
// ever otherwise.
bool SolidIsClosed(const Solid &solid) {
    uint64_t sum = 0;
    for (const Triangle &triangle : solid.triangles) {
        for (int i = 0; i < 3; ++i) {
            uint32_t from = triangle.corners[i], to = triangle.corners[(i + 1) % 3];
            uint64_t number = scramble(edge_between(from, to));
            sum += from < to ? number : -number;
        }
    }
    return sum == 0;
}

static Box no_box() {
    constexpr int64_t kFar = int64_t(1) << 60;
    return {{kFar, kFar, kFar}, {-kFar, -kFar, -kFar}};
}

static void widen(Box *box, const Point &min, const Point &max) {
    box->min = {std::min(box->min.x, min.x), std::min(box->min.y, min.y), std::min(box->min.z, min.z)};
    box->max = {std::max(box->max.x, max.x), std::max(box->max.y, max.y), std::max(box->max.z, max.z)};
}

// Counts the volume from any one point.
static void measure(Solid *solid) {
    double volume = 0, surface = 0;
    for (const Triangle &triangle : solid->triangles) {
        auto [i, j, k] = triangle.corners;
        const Point &a = solid->points[i];
        Offset normal = cross(solid->points[j] - a, solid->points[k] - a);
        surface += std::sqrt(dot(normal, normal));
        volume += dot(a - solid->points[0], normal);
    }
    solid->volume = volume / 6;
    solid->surface = surface / 2;
    solid->box = no_box();
    for (const Point &point : solid->points) widen(&solid->box, point, point);
}

static void turn(Triangle *triangle) {
    std::swap(triangle->corners[0], triangle->corners[1]);
    triangle->source ^= 1;
}

void SolidTurn(Solid *solid) {
    for (Triangle &triangle : solid->triangles) turn(&triangle);
    solid->volume = -solid->volume;
}

static Offset normalize(Offset a) {
    double length = std::sqrt(dot(a, a));
    return length > 0 ? Offset{a.x / length, a.y / length, a.z / length} : a;
}

// Every point goes away from the faces around it, far enough for all of them; at the sharpest corners for
// most.
void SolidGrow(Solid *solid, double distance) {
    std::vector<Offset> ways(solid->points.size()), normals;
    for (const Triangle &triangle : solid->triangles) {
        const Point *corners[3];
        for (int i : {0, 1, 2}) corners[i] = &solid->points[triangle.corners[i]];
        Offset normal = normalize(cross(*corners[1] - *corners[0], *corners[2] - *corners[0]));
        normals.push_back(normal);
        for (int i : {0, 1, 2}) {
            Offset a = normalize(*corners[(i + 1) % 3] - *corners[i]),
                   b = normalize(*corners[(i + 2) % 3] - *corners[i]);
            double angle = std::acos(std::clamp(dot(a, b), -1.0, 1.0));
            Offset *way = &ways[triangle.corners[i]];
            *way = {way->x + normal.x * angle, way->y + normal.y * angle, way->z + normal.z * angle};
        }
    }
    std::vector<double> slopes(solid->points.size(), 1);
    for (Offset &way : ways) way = normalize(way);
    for (size_t i = 0; i < normals.size(); ++i) {
        for (uint32_t corner : solid->triangles[i].corners)
            slopes[corner] = std::min(slopes[corner], dot(ways[corner], normals[i]));
    }
    for (size_t i = 0; i < solid->points.size(); ++i) {
        Point *point = &solid->points[i];
        double step = distance / std::max(slopes[i], 0.25);
        *point = {point->x + std::llround(ways[i].x * step), point->y + std::llround(ways[i].y * step),
                  point->z + std::llround(ways[i].z * step)};
    }
    measure(solid);
}

static Box widened(const Box &box, int64_t by) {
    return {{box.min.x - by, box.min.y - by, box.min.z - by},
            {box.max.x + by, box.max.y + by, box.max.z + by}};
}

static Box box_of(const Solid &solid, const Triangle &triangle) {
    Box box = no_box();
    for (uint32_t corner : triangle.corners) widen(&box, solid.points[corner], solid.points[corner]);
    return box;
}

static bool meet(const Box &a, const Box &b) {
    return a.min.x <= b.max.x && b.min.x <= a.max.x && a.min.y <= b.max.y && b.min.y <= a.max.y &&
           a.min.z <= b.max.z && b.min.z <= a.max.z;
}

// The tree of boxes: number 1 is the whole, and the halves of what number n holds are 2n and 2n + 1.
static constexpr size_t kLeafSize = 1;

static Box build_boxes(SolidCutter *cutter, size_t node, uint32_t *first, uint32_t *last) {
    Box box = no_box();
    if (size_t(last - first) <= kLeafSize) {
        for (uint32_t *i = first; i < last; ++i) {
            Box part = box_of(cutter->solid, cutter->solid.triangles[*i]);
            widen(&box, part.min, part.max);
        }
    } else {
        for (uint32_t *i = first; i < last; ++i) {
            const Point &corner = cutter->solid.points[cutter->solid.triangles[*i].corners[0]];
            widen(&box, corner, corner);
        }
        Offset size = box.max - box.min;
        int64_t Point::*axis = size.x >= size.y && size.x >= size.z ? &Point::x
                               : size.y >= size.z                   ? &Point::y
                                                                    : &Point::z;
        uint32_t *middle = first + (last - first) / 2;
        std::nth_element(first, middle, last, [&](uint32_t a, uint32_t b) {
            const Solid &solid = cutter->solid;
            return solid.points[solid.triangles[a].corners[0]].*axis <
                   solid.points[solid.triangles[b].corners[0]].*axis;
        });
        for (const Box &half :
             {build_boxes(cutter, 2 * node, first, middle), build_boxes(cutter, 2 * node + 1, middle, last)})
            widen(&box, half.min, half.max);
    }
    if (node >= cutter->boxes.size()) cutter->boxes.resize(2 * node);
    cutter->boxes[node] = box;
    return box;
}

SolidCutter::SolidCutter(Solid cutter) : solid(std::move(cutter)), order(solid.triangles.size()) {
    shake(&solid.points, kJitter, 0);
    measure(&solid);
    std::iota(order.begin(), order.end(), 0u);
    build_boxes(this, 1, order.data(), order.data() + order.size());
}

using Corners = std::array<uint32_t, 3>;

struct Arc {
    uint32_t from, to;
};

// Where an edge passes through a triangle of the other solid.
struct Passage {
    uint32_t triangle;
    uint32_t point;
    double place; // along the edge, from its lower corner
    int32_t rise; // of the depth there: 1 or -1
};

// How much deeper points lie in the other solid than those that they are connected with.
struct Depths {
    explicit Depths(size_t count) : above(count), depth(count) { std::iota(above.begin(), above.end(), 0u); }

    // Relative to the topmost one above the point, which takes the point's place.
    int32_t climb(uint32_t *point) {
        int32_t sum = 0;
        while (above[*point] != *point) {
            uint32_t next = above[*point];
            depth[*point] += depth[next];
            above[*point] = above[next];
            sum += depth[*point];
            *point = above[*point];
        }
        return sum;
    }
    void connect(uint32_t a, uint32_t b, int32_t rise) {
        int32_t depth_a = climb(&a), depth_b = climb(&b);
        if (a == b) return;
        above[b] = a;
        depth[b] = depth_a + rise - depth_b;
    }

    std::vector<uint32_t> above; // itself for the topmost
    std::vector<int32_t> depth;  // relative to the one above
};

// One of the two solids that are split along the lines in which they meet.
struct Half {
    Half(const Solid &solid, uint32_t first, int64_t jitter)
        : triangles(solid.triangles), first_point(first), depth(solid.points.size()),
          box(widened(solid.box, jitter)) {}

    Corners corners(uint32_t triangle) const {
        auto [a, b, c] = triangles[triangle].corners;
        return {a + first_point, b + first_point, c + first_point};
    }

    std::span<const Passage> passages_between(uint32_t a, uint32_t b) const { // from the lower one on
        auto found = passages.find(edge_between(a + first_point, b + first_point));
        return found == passages.end() ? std::span<const Passage>() : found->second;
    }

    const std::vector<Triangle> &triangles;
    uint32_t first_point;
    std::unordered_map<uint64_t, std::vector<Passage>> passages; // by edge
    std::vector<std::pair<uint32_t, Arc>> lines;                 // on a triangle; it is deeper to their left
    std::vector<int32_t> depth;                                  // of each point in the other solid
    Box box;
};

// Those of each triangle in turn.
struct LineWalk {
    explicit LineWalk(const Half &half) : next(half.lines.data()), end(next + half.lines.size()) {}

    std::span<const std::pair<uint32_t, Arc>> on(uint32_t triangle) {
        auto first = next;
        while (next < end && next->first == triangle) ++next;
        return {first, next};
    }

    const std::pair<uint32_t, Arc> *next, *end;
};

// How often a surface belongs to a part, from its depth in the other solid.
struct Share {
    int32_t at_surface, per_depth;

    int32_t operator()(int32_t depth) const { return at_surface + per_depth * depth; }
};

struct Splitter {
    Splitter(const Solid &solid, const SolidCutter &by, uint64_t attempt)
        : cutter(by), jitter(kJitter << attempt), halves{{solid, 0, jitter},
                                                         {by.solid, uint32_t(solid.points.size()), jitter}} {
        std::vector<Point> others = by.solid.points;
        points.reserve(solid.points.size() + 2 * others.size());
        points = solid.points;
        if (attempt) {
            shake(&points, 1 << attempt, attempt); // its triangles may be mere lines
            shake(&others, jitter, attempt);
        }
        points.insert(points.end(), others.begin(), others.end());
    }

    Front front(const Corners &corners) const {
        return {points[corners[0]], points[corners[1]], points[corners[2]]};
    }

    void find_lines();
    void find_lines(uint32_t triangle, const Box &box, size_t node, size_t first, size_t last);
    void find_line(uint32_t first, uint32_t second);
    uint32_t find_passage(Half *half, uint32_t from, uint32_t to, uint32_t triangle, const Corners &corners,
                          bool rises);

    void find_depths(Half *half, const Half &other);

    std::vector<Triangle> take(const Half &half, Share share) const;
    std::optional<SolidParts> split(int wanted);

    const SolidCutter &cutter;
    int64_t jitter;            // of its points
    std::vector<Point> points; // of the solid, of the cutter, and those where they pass through each other
    Half halves[2];
    bool is_in_line = false; // some point with a triangle: nothing that was found holds then
};

void Splitter::find_lines() {
    for (uint32_t i = 0; i < halves[0].triangles.size() && !is_in_line; ++i) {
        Box box = no_box();
        for (uint32_t corner : halves[0].corners(i)) widen(&box, points[corner], points[corner]);
        find_lines(i, widened(box, jitter), 1, 0, cutter.order.size());
    }
}

void Splitter::find_lines(uint32_t triangle, const Box &box, size_t node, size_t first, size_t last) {
    if (!meet(box, cutter.boxes[node])) return;
    if (last - first > kLeafSize) {
        size_t middle = first + (last - first) / 2;
        find_lines(triangle, box, 2 * node, first, middle);
        find_lines(triangle, box, 2 * node + 1, middle, last);
        return;
    }
    for (size_t i = first; i < last; ++i) find_line(triangle, cutter.order[i]);
}

// Two triangles meet in a line between two places, where an edge of one passes through the other.
void Splitter::find_line(uint32_t first, uint32_t second) {
    uint32_t triangles[2] = {first, second};
    Corners corners[2] = {halves[0].corners(first), halves[1].corners(second)};
    int sides[2][3];
    for (int half : {0, 1}) {
        for (int i : {0, 1, 2}) {
            sides[half][i] = front(corners[1 - half]).side(points[corners[half][i]]);
            is_in_line |= !sides[half][i];
        }
        if (sides[half][0] == sides[half][1] && sides[half][1] == sides[half][2]) return;
    }
    uint32_t ends[2] = {};
    int found = 0;
    for (int half : {0, 1}) {
        for (int i : {0, 1, 2}) {
            int next = (i + 1) % 3;
            uint32_t from = corners[half][i], to = corners[half][next];
            if (sides[half][i] == sides[half][next]) continue;
            int is_met = front(corners[1 - half]).is_met(points[from], points[to]);
            is_in_line |= is_met < 0;
            if (is_met <= 0) continue;
            // Going round a triangle, it gets deeper where a line ends.
            bool rises = sides[half][i] > 0;
            ends[rises != (half == 1)] =
                find_passage(&halves[half], from, to, triangles[1 - half], corners[1 - half], rises);
            ++found;
        }
    }
    if (!found || is_in_line) return;
    assert(found == 2);
    halves[0].lines.push_back({first, {ends[0], ends[1]}});
    halves[1].lines.push_back({second, {ends[1], ends[0]}});
}

uint32_t Splitter::find_passage(Half *half, uint32_t from, uint32_t to, uint32_t triangle,
                                const Corners &corners, bool rises) {
    std::vector<Passage> &passages = half->passages[edge_between(from, to)];
    for (const Passage &passage : passages) {
        if (passage.triangle == triangle) return passage.point;
    }
    if (from > to) {
        std::swap(from, to);
        rises = !rises;
    }
    auto distance = [&](uint32_t point) {
        const Point &a = points[corners[0]], &b = points[corners[1]], &c = points[corners[2]];
        return std::fabs(double(volume_at(a, b, c, points[point])));
    };
    double place = distance(from) / (distance(from) + distance(to));
    Point start = points[from];
    Offset way = points[to] - start;
    uint32_t point = uint32_t(points.size());
    points.push_back({start.x + std::llround(way.x * place), start.y + std::llround(way.y * place),
                      start.z + std::llround(way.z * place)});
    passages.push_back({triangle, point, place, rises ? 1 : -1});
    return point;
}

void Splitter::find_depths(Half *half, const Half &other) {
    std::sort(half->lines.begin(), half->lines.end(),
              [](const auto &a, const auto &b) { return a.first < b.first; });
    for (auto &[edge, passages] : half->passages) {
        std::sort(passages.begin(), passages.end(),
                  [](const Passage &a, const Passage &b) { return a.place < b.place; });
    }
    // Whatever lies away from the other one isn't in it.
    auto is_away = [&](uint32_t corner) {
        const Point &point = points[corner + half->first_point];
        return !meet({point, point}, other.box);
    };
    Depths depths(half->depth.size());
    LineWalk lines(*half);
    for (uint32_t i = 0; i < half->triangles.size(); ++i) {
        const uint32_t *corners = half->triangles[i].corners;
        bool is_split = !lines.on(i).empty();
        if (!is_split && is_away(corners[0]) && is_away(corners[1]) && is_away(corners[2])) continue;
        for (int k : {0, 1, 2}) {
            auto [a, b] = std::minmax(corners[k], corners[(k + 1) % 3]);
            int32_t rise = 0;
            if (is_split) {
                for (const Passage &passage : half->passages_between(a, b)) rise += passage.rise;
            }
            depths.connect(a, b, rise);
        }
    }
    for (uint32_t i = 0; i < depths.above.size(); ++i) {
        if (depths.above[i] != i || is_away(i)) continue;
        auto depth = depth_in(other.triangles, &points[other.first_point], points[i + half->first_point]);
        is_in_line |= !depth;
        half->depth[i] = depth.value_or(0);
    }
    for (uint32_t i = 0; i < depths.above.size(); ++i) {
        uint32_t top = i;
        int32_t depth = depths.climb(&top);
        if (top != i) half->depth[i] = half->depth[top] + depth;
    }
}

static void add_arc(std::vector<Arc> *arcs, uint32_t from, uint32_t to, int32_t times) {
    if (times < 0) std::swap(from, to);
    arcs->insert(arcs->end(), size_t(std::abs(times)), {from, to});
}

// The rims of what a part gets of a triangle that is split.
static std::vector<Arc> find_rims(const Half &half, uint32_t triangle,
                                  std::span<const std::pair<uint32_t, Arc>> lines, Share share) {
    std::vector<Arc> arcs;
    for (auto [number, line] : lines) add_arc(&arcs, line.from, line.to, share.per_depth);
    const uint32_t *corners = half.triangles[triangle].corners;
    for (int i : {0, 1, 2}) {
        uint32_t from = corners[i], to = corners[(i + 1) % 3], last = from + half.first_point;
        int32_t depth = half.depth[from];
        std::span passages = half.passages_between(from, to);
        for (size_t k = 0; k < passages.size(); ++k) {
            const Passage &passage = passages[from < to ? k : passages.size() - 1 - k];
            add_arc(&arcs, last, passage.point, share(depth));
            last = passage.point;
            depth += from < to ? passage.rise : -passage.rise;
        }
        add_arc(&arcs, last, to + half.first_point, share(depth));
    }
    return arcs;
}

// Makes outlines of arcs. As many lead to each point as away from it.
template <class Project> static std::vector<PolygonOutline> trace(std::vector<Arc> arcs, Project project) {
    auto starts_before = [](const Arc &a, const Arc &b) { return a.from < b.from; };
    std::sort(arcs.begin(), arcs.end(), starts_before);
    std::vector<bool> is_used(arcs.size());
    std::vector<PolygonOutline> outlines;
    for (size_t first = 0; first < arcs.size(); ++first) {
        if (is_used[first]) continue;
        PolygonOutline &outline = outlines.emplace_back();
        for (size_t i = first;;) {
            is_used[i] = true;
            outline.push_back(project(arcs[i].from));
            Arc next = {arcs[i].to, 0};
            if (next.from == arcs[first].from) break;
            i = size_t(std::lower_bound(arcs.begin(), arcs.end(), next, starts_before) - arcs.begin());
            while (is_used[i]) ++i;
            assert(arcs[i].from == next.from);
        }
    }
    return outlines;
}

// A view onto the front of a triangle, along the axis that it faces most.
struct View {
    View(const Point &a, const Point &b, const Point &c) : origin(a) {
        Offset normal = cross(b - a, c - a);
        double x = std::fabs(normal.x), y = std::fabs(normal.y), z = std::fabs(normal.z);
        double along;
        if (z >= x && z >= y) {
            right = &Point::x, up = &Point::y, along = normal.z;
        } else if (y >= x) {
            right = &Point::z, up = &Point::x, along = normal.y;
        } else {
            right = &Point::y, up = &Point::z, along = normal.x;
        }
        if (along < 0) std::swap(right, up);
    }

    PolygonCorner operator()(const Point &point, uint32_t number) const {
        return {double(point.*right - origin.*right), double(point.*up - origin.*up), number};
    }

    Point origin;
    int64_t Point::*right, Point::*up;
};

static void add(std::vector<Triangle> *triangles, Triangle triangle, int32_t times) {
    if (times < 0) turn(&triangle);
    triangles->insert(triangles->end(), size_t(std::abs(times)), triangle);
}

// What has lost a corner has no edges either.
static bool is_whole(const Triangle &triangle) {
    auto [a, b, c] = triangle.corners;
    return a != b && b != c && c != a;
}

// The share of all triangles, split where they have to be. The numbers of points are those of both solids'.
std::vector<Triangle> Splitter::take(const Half &half, Share share) const {
    std::vector<Triangle> taken;
    LineWalk walk(half);
    for (uint32_t i = 0; i < half.triangles.size(); ++i) {
        auto lines = walk.on(i);
        auto [a, b, c] = half.corners(i);
        uint32_t source = half.triangles[i].source;
        if (lines.empty()) {
            add(&taken, {{a, b, c}, source}, share(half.depth[a - half.first_point]));
            continue;
        }
        View view(points[a], points[b], points[c]);
        auto project = [&](uint32_t point) { return view(points[point], point); };
        std::vector<uint32_t> corners = PolygonFill(trace(find_rims(half, i, lines, share), project));
        for (size_t k = 0; k < corners.size(); k += 3) {
            Triangle triangle = {{corners[k], corners[k + 1], corners[k + 2]}, source};
            if (is_whole(triangle)) taken.push_back(triangle);
        }
    }
    return taken;
}

static constexpr uint32_t kNone = UINT32_MAX;

// The numbers say where points are in solids that were made before; none is in two.
static Solid take_points(const std::vector<Point> &points, std::vector<Triangle> triangles,
                         std::vector<uint32_t> *numbers) {
    Solid solid;
    for (Triangle &triangle : triangles) {
        for (uint32_t &corner : triangle.corners) {
            uint32_t *place = &(*numbers)[corner];
            if (*place == kNone) {
                *place = uint32_t(solid.points.size());
                solid.points.push_back(points[corner]);
            }
            corner = *place;
        }
    }
    solid.triangles = std::move(triangles);
    measure(&solid);
    return solid;
}

Solid SolidMake(const std::vector<Point> &points, std::vector<Triangle> triangles) {
    std::vector<uint32_t> numbers(points.size(), kNone);
    return take_points(points, std::move(triangles), &numbers);
}

// Where both ends of a new edge lie at one place, one of them does for both.
static void join_ends(const std::vector<Point> &points, uint32_t first_new,
                      std::vector<Triangle> *triangles) {
    std::unordered_map<uint32_t, uint32_t> same;
    auto find = [&](uint32_t point) {
        for (auto next = same.find(point); next != same.end(); next = same.find(point)) point = next->second;
        return point;
    };
    for (const Triangle &triangle : *triangles) {
        for (int i : {0, 1, 2}) {
            uint32_t a = triangle.corners[i], b = triangle.corners[(i + 1) % 3];
            if (std::max(a, b) < first_new || points[a] != points[b]) continue;
            a = find(a);
            b = find(b);
            if (a != b) same[std::max(a, b)] = std::min(a, b);
        }
    }
    if (same.empty()) return;
    std::erase_if(*triangles, [&](Triangle &triangle) {
        for (uint32_t &corner : triangle.corners) corner = find(corner);
        return !is_whole(triangle);
    });
}

std::optional<SolidParts> Splitter::split(int wanted) {
    uint32_t first_new = uint32_t(points.size());
    find_lines();
    for (int i : {0, 1}) {
        if (!is_in_line) find_depths(&halves[i], halves[1 - i]);
    }
    if (is_in_line) return {};
    SolidParts parts;
    if (wanted & kInside) parts.inside = take(halves[0], {0, 1});
    if (wanted & kOutside) parts.outside = take(halves[0], {1, -1});
    for (Triangle triangle : take(halves[1], {0, 1})) {
        if (wanted & kInside) parts.inside.push_back(triangle);
        turn(&triangle);
        if (wanted & kOutside) parts.outside.push_back(triangle);
    }
    join_ends(points, first_new, &parts.inside);
    join_ends(points, first_new, &parts.outside);
    parts.points = std::move(points);
    return parts;
}

bool SolidIsNear(const Solid &solid, const SolidCutter &cutter) { return meet(solid.box, cutter.boxes[1]); }

std::optional<SolidParts> SolidSplit(const Solid &solid, const SolidCutter &cutter, int wanted) {
    constexpr uint64_t kAttempts = 12;
    for (uint64_t attempt = 0; attempt < kAttempts; ++attempt) {
        if (auto parts = Splitter(solid, cutter, attempt).split(wanted)) return parts;
    }
    return {};
}

// The smallest of the bodies in which the hollow lies.
static Solid *find_around(std::vector<Solid> *bodies, const Solid &hollow) {
    Solid *around = nullptr;
    for (Solid &body : *bodies) {
        if (body.volume < -hollow.volume || (around && body.volume > around->volume)) continue;
        std::optional<int32_t> depth;
        for (size_t i = 0; i < hollow.points.size() && !depth; ++i)
            depth = depth_in(body.triangles, body.points.data(), hollow.points[i]);
        if (depth.value_or(0) > 0) around = &body;
    }
    return around;
}

static void merge(Solid *solid, const Solid &other) {
    uint32_t first = uint32_t(solid->points.size());
    solid->points.insert(solid->points.end(), other.points.begin(), other.points.end());
    for (Triangle triangle : other.triangles) {
        for (uint32_t &corner : triangle.corners) corner += first;
        solid->triangles.push_back(triangle);
    }
    widen(&solid->box, other.box.min, other.box.max);
    solid->volume += other.volume;
    solid->surface += other.surface;
}

std::vector<Solid> SolidSeparate(const std::vector<Point> &points, const std::vector<Triangle> &triangles) {
    Depths connected(points.size());
    for (const Triangle &triangle : triangles) {
        connected.connect(triangle.corners[0], triangle.corners[1], 0);
        connected.connect(triangle.corners[1], triangle.corners[2], 0);
    }
    std::vector<uint32_t> part_of(points.size(), kNone), numbers(part_of); // the first by the topmost point
    std::vector<std::vector<Triangle>> parts;
    for (const Triangle &triangle : triangles) {
        uint32_t top = triangle.corners[0];
        connected.climb(&top);
        if (part_of[top] == kNone) {
            part_of[top] = uint32_t(parts.size());
            parts.emplace_back();
        }
        parts[part_of[top]].push_back(triangle);
    }
    std::vector<Solid> bodies, hollows;
    for (std::vector<Triangle> &part : parts) {
        Solid body = take_points(points, std::move(part), &numbers);
        (body.volume > 0 ? bodies : hollows).push_back(std::move(body));
    }
    for (const Solid &hollow : hollows) {
        if (Solid *around = find_around(&bodies, hollow)) merge(around, hollow);
    }
    return bodies;
}
