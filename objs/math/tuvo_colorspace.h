// Colours between their forms: r, g, b(, a) with channels from 0 to 1, hue, saturation and value, eight
// hexadecimal digits AARRGGBB, and an index with red in its lowest byte.
#pragma once

#include "objs/math/tuvo_vector.h"

#include <string>

// A pair of digits that is missing or unreadable counts as 0.
vec4 ColorspaceHexToRGBA(const char *text);
std::string ColorspaceRGBAToHex(vec4 color);

vec3 ColorspaceIndexToRGB(uint32_t index);
inline vec4 ColorspaceIndexToRGBA(uint32_t index, float alpha) {
    return Vec3ToVec4(ColorspaceIndexToRGB(index), alpha);
}
inline uint32_t ColorspaceRGBToIndex(uint8_t r, uint8_t g, uint8_t b) {
    return r | uint32_t(g) << 8 | uint32_t(b) << 16;
}

// The number that a shader packed into four channels, the smallest part first.
inline float ColorspaceUnpack(vec4 color) { return VecDot(color, {0x1p-24f, 0x1p-16f, 0x1p-8f, 1}); }

hsv ColorspaceRGBToHSV(vec3 color);
vec3 ColorspaceHSVToRGB(hsv color);

// Random colours; the second kind is as bright as its hue allows. An alpha of 0 is drawn too.
vec3 ColorspaceGenRGB();
vec4 ColorspaceGenRGBA(float alpha);
vec3 colorspace_gen_srgb();
vec4 colorspace_gen_srgba(float alpha);
