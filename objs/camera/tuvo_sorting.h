// The orders in which render layers draw, and sensors list what they have found.
#pragma once

#include "objs/object/tuvo_object.h"

enum SortingMethod : int32_t {
    kRenderList, // the scene's order
    kBackToFront,
    kFrontToBack,
    kGeometricData, // by the buffer of their vertices
    kVolume,        // the largest first
    kPriority,      // the highest first
    kBlit,          // what the layer before drew, in its order
};

// What is to come first has the lowest rank. Methods without one give 0.
uint32_t SortingGetRank(int32_t sorting_method, const Object &object, int32_t lod, float distance);
