// Four curves over the positions 0 to 1: the data of a texture of the type kColorVector, whose channels they
// are baked into.
#pragma once

#include "objs/curve/tuvo_curve.h"

struct ColorVector {
    Texture *texture;
    Curve curve_x, curve_y, curve_z, curve_w;

    explicit ColorVector(Texture *owner) : texture(owner) {}
};

vec4 ColorVectorGetVectorAtPosition(const ColorVector *vector, float position); // 0 without an image
bool ColorVectorToTexture(ColorVector *vector); // false unless the image is some texels wide
void ColorVectorWriteLua(const ColorVector *vector, LuaText *text); // for the variable "vec"
