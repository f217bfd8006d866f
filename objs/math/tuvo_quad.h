// Integer rectangles: viewports, scissor boxes, window areas. All four edges belong to the rectangle.
#pragma once

#include "objs/math/tuvo_types.h"

#include <algorithm>

// Where a rectangle ends; it wraps around where 32 bits do.
inline ivec2 quad_end(quad q) {
    return {int32_t(uint32_t(q.x) + uint32_t(q.width)), int32_t(uint32_t(q.y) + uint32_t(q.height))};
}

inline bool QuadHit(quad q, int32_t x, int32_t y) {
    ivec2 end = quad_end(q);
    return x >= q.x && y >= q.y && x <= end.x && y <= end.y;
}

// True when all corners of a lie within b.
inline bool QuadInside(quad a, quad b) {
    ivec2 end = quad_end(a);
    return QuadHit(b, a.x, a.y) && QuadHit(b, end.x, a.y) && QuadHit(b, a.x, end.y) &&
           QuadHit(b, end.x, end.y);
}

// True when more than edges meet.
inline bool QuadOverlap(quad a, quad b) {
    ivec2 a_end = quad_end(a), b_end = quad_end(b);
    return a_end.x > b.x && a_end.y > b.y && a.x < b_end.x && a.y < b_end.y;
}

// The smallest rectangle that holds both.
inline quad QuadDiff(quad a, quad b) {
    ivec2 a_end = quad_end(a), b_end = quad_end(b);
    int32_t x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, int32_t(uint32_t(std::max(a_end.x, b_end.x)) - uint32_t(x)),
            int32_t(uint32_t(std::max(a_end.y, b_end.y)) - uint32_t(y))};
}
