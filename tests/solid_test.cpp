#include "objs/fracture/tuvo_solid.h"

#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <random>

static constexpr double kUnits = 1e8; // a length of 1

static std::mt19937 generator;
static double random_between(double low, double high) {
    return low + (high - low) * double(generator()) / double(std::mt19937::max());
}

using Place = std::array<double, 3>;

static Place get(const SolidPoint &point) {
    return {double(point.x) / kUnits, double(point.y) / kUnits, double(point.z) / kUnits};
}
template <class Move> static Solid moved(Solid solid, Move move) {
    for (SolidPoint &point : solid.points) {
        Place place = move(get(point));
        point = {std::llround(place[0] * kUnits), std::llround(place[1] * kUnits),
                 std::llround(place[2] * kUnits)};
    }
    return SolidMake(solid.points, solid.triangles); // measured anew
}

static Solid box(Place half, Place center = {}) {
    Solid box;
    for (int i = 0; i < 8; ++i)
        box.points.push_back({i & 1 ? 1 : -1, i >> 1 & 1 ? 1 : -1, i >> 2 & 1 ? 1 : -1});
    for (auto corners : std::vector<std::array<uint32_t, 3>>{{0, 2, 1},
                                                             {1, 2, 3},
                                                             {4, 5, 6},
                                                             {5, 7, 6},
                                                             {0, 1, 4},
                                                             {1, 5, 4},
                                                             {2, 6, 3},
                                                             {3, 6, 7},
                                                             {0, 4, 2},
                                                             {2, 4, 6},
                                                             {1, 3, 5},
                                                             {3, 7, 5}})
        box.triangles.push_back({{corners[0], corners[1], corners[2]}, 0});
    return moved(box, [&](Place sign) {
        for (size_t i = 0; i < 3; ++i) sign[i] = sign[i] * kUnits * half[i] + center[i];
        return sign;
    });
}

static Solid divided(const Solid &solid, int times) {
    if (!times) return SolidMake(solid.points, solid.triangles);
    Solid finer = {solid.points, {}};
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> middles;
    auto middle = [&](uint32_t a, uint32_t b) {
        auto [entry, is_new] = middles.insert({std::minmax(a, b), uint32_t(finer.points.size())});
        SolidPoint p = finer.points[a], q = finer.points[b];
        if (is_new) finer.points.push_back({(p.x + q.x) / 2, (p.y + q.y) / 2, (p.z + q.z) / 2});
        return entry->second;
    };
    for (const SolidTriangle &triangle : solid.triangles) {
        auto [a, b, c] = triangle.corners;
        uint32_t ab = middle(a, b), bc = middle(b, c), ca = middle(c, a);
        for (auto corners : {std::array{a, ab, ca}, {b, bc, ab}, {c, ca, bc}, {ab, bc, ca}})
            finer.triangles.push_back({{corners[0], corners[1], corners[2]}, triangle.source});
    }
    return divided(finer, times - 1);
}

static Solid ball(double radius, int finer) {
    return moved(divided(box({1, 1, 1}), finer), [&](Place place) {
        double length = std::hypot(place[0], place[1], place[2]);
        for (double &axis : place) axis *= radius / length;
        return place;
    });
}

static Solid rough(const Solid &solid, double noise) {
    return moved(solid, [&](Place place) {
        for (double &axis : place) axis += random_between(-noise, noise);
        return place;
    });
}

static Solid thrown(const Solid &solid) { // somewhere, turned somehow
    double angles[3], offset[3];
    for (int i : {0, 1, 2}) angles[i] = random_between(0, 6), offset[i] = random_between(-0.7, 0.7);
    return moved(solid, [&](Place place) {
        for (size_t i = 0; i < 3; ++i) {
            double *a = &place[(i + 1) % 3], *b = &place[(i + 2) % 3], c = std::cos(angles[i]),
                   s = std::sin(angles[i]);
            double turned = *a * c - *b * s;
            *b = *a * s + *b * c;
            *a = turned;
        }
        for (size_t i = 0; i < 3; ++i) place[i] += offset[i];
        return place;
    });
}

static Solid joined(Solid solid, const Solid &other) {
    uint32_t first = uint32_t(solid.points.size());
    solid.points.insert(solid.points.end(), other.points.begin(), other.points.end());
    for (SolidTriangle triangle : other.triangles) {
        for (uint32_t &corner : triangle.corners) corner += first;
        solid.triangles.push_back(triangle);
    }
    return SolidMake(solid.points, solid.triangles);
}

static Solid hollowed(const Solid &solid, Solid hollow) {
    SolidTurn(&hollow);
    return joined(solid, hollow);
}

static Solid table() {
    Solid table = box({1, 1, 0.1}, {0, 0, 0.8});
    for (double x : {-0.8, 0.8}) {
        for (double y : {-0.8, 0.8})
            table = joined(table, box({0.1, 0.1, 0.85}, {x, y, -0.1})); // into the top
    }
    return table;
}

static double cubic(const Solid &solid) { return solid.volume / std::pow(kUnits, 3); }
static double surface_of(const Solid &solid, uint32_t source) {
    std::vector<SolidTriangle> triangles;
    for (const SolidTriangle &triangle : solid.triangles) {
        if (triangle.source == source) triangles.push_back(triangle);
    }
    return SolidMake(solid.points, triangles).surface / kUnits / kUnits;
}

// Both parts are closed, and together as large as the solid.
static SolidParts split(const Solid &solid, Solid cutter) {
    for (SolidTriangle &triangle : cutter.triangles) triangle.source = 2;
    std::optional<SolidParts> parts = SolidSplit(solid, SolidCutter(std::move(cutter)), kInside | kOutside);
    EXPECT_TRUE(parts);
    if (!parts) return {};
    Solid inside = SolidMake(parts->points, parts->inside),
          outside = SolidMake(parts->points, parts->outside);
    EXPECT_TRUE(SolidIsClosed(inside) && SolidIsClosed(outside));
    EXPECT_NEAR(cubic(inside) + cubic(outside), cubic(solid), 1e-5);
    return std::move(*parts);
}

static std::vector<Solid> bodies(const std::vector<SolidPoint> &points,
                                 const std::vector<SolidTriangle> &part) {
    std::vector<Solid> bodies = SolidSeparate(points, part);
    std::erase_if(bodies, [](const Solid &body) { return SolidThickness(body) < 0.0025 * kUnits; });
    return bodies;
}
static std::vector<Solid> bodies(const Solid &solid, const Solid &cutter) {
    SolidParts parts = split(solid, cutter);
    std::vector<Solid> inside = bodies(parts.points, parts.inside), all = bodies(parts.points, parts.outside);
    if (inside.empty() || all.empty()) return {solid};
    for (Solid &body : inside) all.push_back(std::move(body));
    return all;
}

TEST(SolidTest, CutsWhateverIsClosed) {
    const Solid shells[] = {box({1, 1, 1}), ball(1, 3), rough(ball(1, 3), 0.01), table(),
                            hollowed(ball(1, 3), ball(0.9, 3))};
    for (const Solid &shell : shells) {
        for (int round = 0; round < 25; ++round) {
            std::vector<Solid> pieces = SolidSeparate(shell.points, shell.triangles);
            for (int i = 0; i < 6; ++i) {
                Solid cutters[] = {
                    thrown(box({1.5, 1.5, 0.001})),
                    thrown(ball(random_between(0.3, 1), 2)),
                    thrown(rough(divided(box({1, 1, 0.3}), 2), 0.1)),
                    box({1, 1, 1},
                        {0, double(generator() % 2), 0}), // faces lie on the shell's, and on each other
                    pieces[0],
                };
                size_t kind = generator() % std::size(cutters);
                if (kind) SolidGrow(&cutters[kind], 0.001 * kUnits);
                std::vector<Solid> next;
                for (const Solid &piece : pieces) {
                    for (Solid &body : bodies(piece, cutters[kind])) next.push_back(std::move(body));
                }
                pieces = std::move(next);
            }
            double sum = 0;
            for (const Solid &piece : pieces) {
                EXPECT_TRUE(SolidIsClosed(piece));
                sum += cubic(piece);
            }
            EXPECT_NEAR(sum, cubic(shell), 0.08); // less what was film
            if (HasFailure()) return;
        }
    }
}

// Nothing but the small moves of its points tells the cutter's surface from the solid's.
TEST(SolidTest, CutsWhereSurfacesCoincide) {
    const Solid solids[] = {box({1, 1, 1}), divided(box({1, 1, 1}), 3), ball(1, 3),
                            hollowed(ball(1, 2), ball(0.5, 2))};
    for (const Solid &solid : solids) {
        for (const Solid &cutter : solids) split(solid, cutter);
        SolidParts halves = split(solid, box({1, 1, 1}, {1, 0, 0}));
        split(SolidMake(halves.points, halves.inside), box({1, 1, 1}, {-1, 0, 0}));
        split(SolidMake(halves.points, halves.outside), solid);
    }
}

TEST(SolidTest, LeavesNoFolds) {
    for (int round = 0; round < 100; ++round) {
        Solid shell = round % 2 ? box({1, 1, 1}) : ball(1, 2);
        SolidParts parts = split(shell, thrown(round % 3 ? ball(0.5, 2) : box({0.3, 0.3, 0.3})));
        EXPECT_NEAR(surface_of(SolidMake(parts.points, parts.inside), 0) +
                        surface_of(SolidMake(parts.points, parts.outside), 0),
                    shell.surface / kUnits / kUnits, 1e-6);
    }
}

TEST(SolidTest, AHollowStaysInItsBody) {
    Solid shell = hollowed(box({1, 1, 1}), box({0.2, 0.2, 0.2}, {0.5, 0, 0}));
    std::vector<Solid> halves = bodies(shell, box({1.1, 1.1, 1.1}, {-1.1, 0, 0}));
    ASSERT_EQ(halves.size(), 2u);
    EXPECT_NEAR(cubic(halves[0]), 4 - 0.064, 1e-5);
    EXPECT_NEAR(cubic(halves[1]), 4, 1e-5);
    // A body in the hollow is one of its own.
    shell = joined(shell, box({0.1, 0.1, 0.1}, {0.5, 0, 0}));
    EXPECT_EQ(SolidSeparate(shell.points, shell.triangles).size(), 2u);
}

TEST(SolidTest, FindsOpenEdges) {
    Solid shell = ball(1, 2);
    EXPECT_TRUE(SolidIsClosed(shell));
    std::swap(shell.triangles[7].corners[0], shell.triangles[7].corners[1]);
    EXPECT_FALSE(SolidIsClosed(shell));
    shell.triangles.erase(shell.triangles.begin() + 7);
    EXPECT_FALSE(SolidIsClosed(shell));
}
