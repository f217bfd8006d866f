// How much space something takes, and what of it a view sees.
#pragma once

#include "objs/math/tuvo_matrix.h"

// The box in the owner's own space. Scripts may write single fields, and saved text stores them one by one.
struct LocalBounds {
    vec3 min, max;
    vec3 size; // half extents
    vec3 center;
    float radius = 0; // the largest half extent, so the sphere leaves the corners outside
};

enum Precision : int32_t { kLow, kMedium, kHigh }; // sphere, axis-aligned box, turned box

// The same in the world, around the turned box of its owner.
struct Bounds {
    vec3 min, max;
    vec3 size;
    vec3 center;
    bbox box;
    float radius = 0;
    int32_t clip_precision = kLow; // a Precision; above kHigh the distance stays as set, and 0 is unseen
    float distance = 0;            // from the camera, 0 for what it doesn't see
};

template <class Record> void BoundsSetExtent(Record *bounds, vec3 min, vec3 max) {
    bounds->min = min;
    bounds->max = max;
    bounds->size = (max - min) * 0.5f;
    bounds->center = VecMid(min, max);
    bounds->radius = VecHigh(bounds->size);
}

// Around what has a place; the bounds stay as they are when that is nothing.
template <class Record, class Items, class PlaceOf>
void BoundsSetAround(Record *bounds, const Items &items, PlaceOf place_of) {
    if (std::empty(items)) return;
    vec3 min = place_of(*std::begin(items)), max = min;
    for (const auto &item : items) {
        min = VecMin(min, place_of(item));
        max = VecMax(max, place_of(item));
    }
    BoundsSetExtent(bounds, min, max);
}

bbox BBoxTransform(vec3 center, vec3 size, mat4 matrix); // size in half extents
void BoundsSetBox(Bounds *bounds, bbox box);             // and the extent around it
void BoundsTransform(Bounds *bounds, const LocalBounds &local, mat4 matrix);

float BoundsGetDistance(const Bounds &bounds, vec3 point); // to the nearest of it, 0 from within

// The distance from the eye to what the frustum holds some of, never 0; 0 for what it doesn't. With a
// clip_precision above kHigh the distance stays as it is.
float BoundsClip(const Bounds &bounds, const clip &frustum, vec3 eye);

// The planes of a projection, or of a view and a projection, with normals of unit length.
clip clip_build(mat4 matrix);

// Points and spheres may touch a plane from outside; a box needs a corner within it.
bool ClipPoint(clip frustum, vec3 point);
bool ClipBSphere(clip frustum, vec3 center, float radius);
bool ClipBBox(clip frustum, bbox box);
bool ClipAABB(clip frustum, vec3 center, vec3 size); // size in half extents
