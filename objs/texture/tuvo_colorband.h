// A colour gradient over the positions 0 to 1: the data of a texture of the type kColorBand, whose image it
// is baked into.
#pragma once

#include "objs/base/tuvo_list.h"
#include "objs/curve/tuvo_curve.h"

// Saved text holds its bytes.
struct ColorKey {
    uint32_t uid = 0;
    float position = 0;
    vec4 color;
};
static_assert(sizeof(ColorKey) == 24);

struct ColorBand {
    Texture *texture;
    List<ColorKey> colorkeys; // ascending, unless a script has moved one by hand
    uint32_t selected = 0;    // uid of a key, 0 for none
    InterpolationType interpolation_type = {};
    int32_t revision = 0; // counts the changes of keys

    explicit ColorBand(Texture *owner) : texture(owner) {}
};

void ColorBandFree(ColorBand *band);

uint8_t ColorBandAddColorKey(ColorBand *band, uint32_t uid, float position, vec4 color); // the count before
bool ColorBandSetColorKey(ColorBand *band, uint8_t index, float position, vec4 color);
bool ColorBandRemoveColorKey(ColorBand *band, ColorKey *key);      // null removes all
vec4 ColorBandGetColorAtPosition(ColorBand *band, float position); // -1 in all channels without a wide image
bool ColorBandToTexture(ColorBand *band); // false unless the image is some texels wide

void ColorBandSetData(ColorBand *band, std::string_view keys, uint32_t length);
void ColorBandWriteLua(const ColorBand *band, LuaText *text); // for the variable "bnd"
