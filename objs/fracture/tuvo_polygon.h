// Fills closed outlines in a plane with triangles. Whatever the outlines are like, and be they crossed or
// folded: every edge of the triangles is an outline's or has its counterpart, so that what was closed by the
// outlines stays closed.
#pragma once

#include <cstdint>
#include <vector>

struct PolygonCorner {
    double x, y;
    uint32_t point; // the caller's number for it
};
using PolygonOutline = std::vector<PolygonCorner>;

// The area lies to the left of the outlines. Gives three points a triangle, anticlockwise.
std::vector<uint32_t> PolygonFill(std::vector<PolygonOutline> outlines);
