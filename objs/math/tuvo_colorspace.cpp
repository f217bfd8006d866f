#include "objs/math/tuvo_colorspace.h"

#include "objs/math/tuvo_random.h"

#include <charconv>
#include <cstdio>

vec4 ColorspaceHexToRGBA(const char *text) {
    float channels[4] = {};
    const char *end = text ? text + strnlen(text, 8) : nullptr;
    for (float &channel : channels) {
        unsigned value = 0;
        const char *pair_end = end - text < 2 ? end : text + 2;
        std::from_chars(text, pair_end, value, 16);
        text = pair_end;
        channel = float(value) / 255;
    }
    auto [a, r, g, b] = channels;
    return {r, g, b, a};
}

std::string ColorspaceRGBAToHex(vec4 color) {
    char text[9];
    auto byte = [](float channel) { return unsigned(MathClamp(NumberToInt(channel * 255), 0, 255)); };
    std::snprintf(text, sizeof text, "%02X%02X%02X%02X", byte(color.w), byte(color.x), byte(color.y),
                  byte(color.z));
    return text;
}

vec3 ColorspaceIndexToRGB(uint32_t index) {
    auto channel = [index](int shift) { return float(index >> shift & 255) / 255; };
    return {channel(0), channel(8), channel(16)};
}

hsv ColorspaceRGBToHSV(vec3 color) {
    auto [r, g, b] = color;
    float max = MathMax(r, MathMax(g, b)), min = MathMin(r, MathMin(g, b));
    float range = max - min;
    if (range == 0) return {0, 0, max};
    vec3 d = VecMap([&](float c) { return (max - c) * 60 / range + 180; }, color);
    float hue = r == max ? d.z - d.y : g == max ? d.x + 120 - d.z : d.y + 240 - d.x;
    if (hue < 0) {
        hue += 360;
    } else if (hue >= 360) {
        hue -= 360;
    }
    return {hue / 360, range / max, max};
}

vec3 ColorspaceHSVToRGB(hsv color) {
    auto [h, s, v] = color;
    if (s == 0) return {v, v, v};
    float sector = h * 360 == 360 ? 0 : h * 360 / 60;
    int i = NumberToInt(sector);
    float f = sector - float(i);
    float p = (1 - s) * v, q = (1 - f * s) * v, t = (1 - (1 - f) * s) * v;
    switch (i) {
    case 0:
        return {v, t, p};
    case 1:
        return {q, v, p};
    case 2:
        return {p, v, t};
    case 3:
        return {p, q, v};
    case 4:
        return {t, p, v};
    default:
        return {v, p, q};
    }
}

// Never quite 1.
static float random_channel() { return float(RandomNext() % 255) / 255; }

vec3 ColorspaceGenRGB() {
    float b = random_channel(), g = random_channel(), r = random_channel();
    return {r, g, b};
}

vec4 ColorspaceGenRGBA(float alpha) {
    if (alpha == 0) alpha = random_channel();
    return Vec3ToVec4(ColorspaceGenRGB(), alpha);
}

vec3 colorspace_gen_srgb() {
    float r = random_channel(), g = random_channel(), b = random_channel();
    hsv color = ColorspaceRGBToHSV({r, g, b});
    return ColorspaceHSVToRGB({color.h, color.s, 1});
}

vec4 colorspace_gen_srgba(float alpha) {
    vec3 color = colorspace_gen_srgb();
    return Vec3ToVec4(color, alpha == 0 ? random_channel() : alpha);
}
