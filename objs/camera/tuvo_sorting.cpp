#include "objs/camera/tuvo_sorting.h"

#include "objs/object/tuvo_objectkind.h"

#include <algorithm>
#include <bit>

static constexpr uint32_t kLast = ~0u; // the rank of what has none

static uint32_t highest_first(uint32_t number) { return kLast - 1 - std::min(number, kLast - 1); }

// The bits of floats that aren't negative are in the floats' order.
static uint32_t lowest_first(float number) {
    return number >= 0 ? std::bit_cast<uint32_t>(number) : number < 0 ? 0 : kLast;
}
static uint32_t highest_first(float number) {
    uint32_t rank = lowest_first(number);
    return rank == kLast ? kLast : highest_first(rank);
}

uint32_t SortingGetRank(int32_t sorting_method, const Object &object, int32_t lod, float distance) {
    switch (sorting_method) {
    case kBackToFront:
        return highest_first(distance);
    case kFrontToBack:
        return lowest_first(distance);
    case kGeometricData: {
        ShownPart shown = ObjectGetPart(object, lod, 0);
        return shown.geometry ? highest_first(shown.vertex_buffer) : kLast;
    }
    case kVolume:
        return highest_first(object.bounds.radius);
    case kPriority:
        return highest_first(uint32_t(object.priority));
    default:
        return 0;
    }
}
