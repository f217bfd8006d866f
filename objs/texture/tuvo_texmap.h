// The image of a texture in memory: its layout, and its pixels while they are there.
#pragma once

#include "objs/lib/tuvo_sidedata.h"

enum TexmapOption : uint32_t {
    fLuminanceToAlpha = 1,
    f16bits = 2,
    fUse5551 = 4,
    fFloat = 8,
    fNoClear = 16, // the pixels stay in memory once OpenGL has them
    fNoSave = 32,
    fNoOverride = 64, // refuses to be resized
    fMultiSample = 128,
    fArray = 256, // layers make an array texture, not a 3-D one
    kTexmapSRGB = 0x40000000,
    kTexmapLayoutChanged = 0x80000000, // the pixels no longer fit the layout
};

struct Texmap {
    uint16_t width = 0, height = 0, depth = 1;
    uint8_t byte = 0; // what a texel is: 1 to 4 channels, 5 depth, 6 depth and stencil, 7 a stored KTX file
    uint8_t samples = 0;
    uint32_t options = 0;
    SideData pixels;
};
