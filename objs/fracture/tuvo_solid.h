// Closed meshes, and the one operation that fractures need of them: a cutter, closed as well, splits a solid
// into what lies inside it and what lies outside.
//
// It holds for all that is closed, also where surfaces coincide, touch or pass through themselves:
// - Points lie on an integer grid, on which it is exact on which side of a plane a point lies.
// - The cutter's points are moved by a random few units, so that nothing is ever just in line with it. Where
//   something is all the same, the cut is tried again with other numbers.
// - Where an edge passes through a triangle there is one point, which all triangles at the edge share. Both
//   solids' triangles are split along the lines between such points.
// - Depth is how often a point lies inside a solid. What is inside the cutter consists of the
//   solid's surface, taken as often as it is deep in the cutter, and of the cutter's, as often as that is
//   deep in the solid. Whatever the depths are, the surfaces' rims match, and the volumes of both parts add
//   up to the solid's.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Places are up to kSolidReach from the origin.
inline constexpr int64_t kSolidReach = int64_t(1) << 38;

struct SolidPoint {
    int64_t x = 0, y = 0, z = 0;
    bool operator==(const SolidPoint &) const = default;
};

struct SolidTriangle {
    uint32_t corners[3] = {}; // anticlockwise, seen from outside
    uint32_t source = 0; // the caller's even number for the face that it is a part of; odd when turned round
};

struct SolidBox {
    SolidPoint min, max;
};

struct Solid {
    std::vector<SolidPoint> points; // all of them corners
    std::vector<SolidTriangle> triangles;
    SolidBox box = {};
    double volume = 0; // below 0 when it is turned inside out
    double surface = 0;
};

// Of the points only those that are used.
Solid SolidMake(const std::vector<SolidPoint> &points, std::vector<SolidTriangle> triangles);

bool SolidIsClosed(const Solid &solid);
void SolidTurn(Solid *solid);                  // inside out
void SolidGrow(Solid *solid, double distance); // by moving every face outwards
// That of a plate with the same volume and surface.
inline double SolidThickness(const Solid &solid) {
    return solid.surface > 0 ? 2 * solid.volume / solid.surface : 0;
}

// A solid made ready to cut others.
struct SolidCutter {
    explicit SolidCutter(Solid cutter);

    Solid solid;
    std::vector<uint32_t> order; // of its triangles, so that a half, quarter ... lie together
    std::vector<SolidBox> boxes; // of all, of each half, quarter ...
};

struct SolidParts {
    std::vector<SolidPoint> points; // of both
    std::vector<SolidTriangle> inside, outside;
};
enum SolidPart : uint8_t { kInside = 1, kOutside = 2 };

// Whether there may be anything inside the cutter.
bool SolidIsNear(const Solid &solid, const SolidCutter &cutter);
// The wanted parts. Nothing when it can't be done.
std::optional<SolidParts> SolidSplit(const Solid &solid, const SolidCutter &cutter, int wanted);

// The bodies that a part consists of, each with the hollows in it.
std::vector<Solid> SolidSeparate(const std::vector<SolidPoint> &points,
                                 const std::vector<SolidTriangle> &triangles);
