// Curves baked into one row of texels, for shaders to look up.
#pragma once

#include "objs/curve/tuvo_curve.h"

inline constexpr uint16_t kFewestSamples = 8; // narrower textures aren't baked into

// The four channels of a colour, from 0 to the end of the row at 1.
bool TextureBakeColors(Texture *texture, const Curve *const (&channels)[4]);
