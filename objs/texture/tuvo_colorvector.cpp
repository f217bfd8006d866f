#include "objs/texture/tuvo_colorvector.h"

#include "objs/texture/tuvo_curvetexture.h"
#include "objs/texture/tuvo_texture.h"

vec4 ColorVectorGetVectorAtPosition(const ColorVector *vector, float position) {
    if (!vector->texture->texmap.width) return {};
    auto get = [position](const Curve &curve) {
        return CurveEvaluate(&curve, position, CycleMode::kHold, false);
    };
    return {get(vector->curve_x), get(vector->curve_y), get(vector->curve_z), get(vector->curve_w)};
}

bool ColorVectorToTexture(ColorVector *vector) {
    return TextureBakeColors(vector->texture,
                             {&vector->curve_x, &vector->curve_y, &vector->curve_z, &vector->curve_w});
}

void ColorVectorWriteLua(const ColorVector *vector, LuaText *text) {
    const std::pair<const char *, const Curve *> curves[] = {
        {"x", &vector->curve_x}, {"y", &vector->curve_y}, {"z", &vector->curve_z}, {"w", &vector->curve_w}};
    for (auto [name, curve] : curves) {
        LuaTextLocal(text, "crv", "vec.curve_%s", name);
        CurveWriteLua(curve, text);
    }
}
