#include "objs/texture/tuvo_colorband.h"

#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/texture/tuvo_curvetexture.h"
#include "objs/texture/tuvo_texture.h"

#include <algorithm>

// One for each channel.
struct BandCurves {
    explicit BandCurves(const ColorBand &band) {
        static constexpr float kHandle = 0.22199976f;
        for (const ColorKey *key : band.colorkeys) {
            float position = key->position;
            const float values[] = {key->color.x, key->color.y, key->color.z, key->color.w};
            for (size_t i = 0; i < std::size(curves); ++i) {
                bez3 point = {
                    {position - kHandle, values[i]}, {position, values[i]}, {position + kHandle, values[i]}};
                curves[i].keyframes.push_back(
                    {key->uid, band.interpolation_type, HandleType::kSmooth, point});
            }
        }
        for (Curve &curve : curves) CurveSortKeyframes(&curve);
    }

    Curve curves[4];
};

static void changed(ColorBand *band) {
    std::stable_sort(band->colorkeys.begin(), band->colorkeys.end(),
                     [](const ColorKey *a, const ColorKey *b) { return a->position < b->position; });
    ++band->revision;
}

uint8_t ColorBandAddColorKey(ColorBand *band, uint32_t uid, float position, vec4 color) {
    uint8_t count = band->colorkeys.count;
    if (!uid) uid = UtilsNewUid();
    auto *key = new ColorKey{uid, MathClamp(position, 0.0f, 1.0f), color};
    if (!ListAddOwned(&band->colorkeys, key, RefFree<ColorKey>)) return count;
    band->selected = uid;
    changed(band);
    return count;
}

bool ColorBandSetColorKey(ColorBand *band, uint8_t index, float position, vec4 color) {
    if (index >= band->colorkeys.count) return false;
    ColorKey *key = band->colorkeys[index];
    key->position = MathClamp(position, 0.0f, 1.0f);
    key->color = color;
    changed(band);
    return true;
}

bool ColorBandRemoveColorKey(ColorBand *band, ColorKey *removed) {
    return ListFree(&band->colorkeys, removed, [band](ColorKey *key) {
        if (band->selected == key->uid) band->selected = 0;
        ++band->revision;
        RefFree(key);
    });
}

void ColorBandFree(ColorBand *band) {
    ColorBandRemoveColorKey(band, nullptr);
    RefFree(band);
}

vec4 ColorBandGetColorAtPosition(ColorBand *band, float position) {
    if (band->texture->texmap.width < kFewestSamples) return {-1, -1, -1, -1};
    BandCurves band_curves(*band);
    auto get = [&](int i) {
        return CurveEvaluate(&band_curves.curves[i], position, CycleMode::kHold, false);
    };
    return {get(0), get(1), get(2), get(3)};
}

bool ColorBandToTexture(ColorBand *band) {
    BandCurves band_curves(*band);
    const Curve *curves = band_curves.curves;
    return TextureBakeColors(band->texture, {&curves[0], &curves[1], &curves[2], &curves[3]});
}

void ColorBandSetData(ColorBand *band, std::string_view bytes, uint32_t length) {
    ListFree<ColorKey>(&band->colorkeys, nullptr, RefFree<ColorKey>);
    bytes = bytes.substr(0, length);
    for (; bytes.size() >= sizeof(ColorKey); bytes.remove_prefix(sizeof(ColorKey))) {
        auto *key = new ColorKey;
        memcpy(key, bytes.data(), sizeof *key);
        if (!ListAddOwned(&band->colorkeys, key, RefFree<ColorKey>)) return;
    }
}

void ColorBandWriteLua(const ColorBand *band, LuaText *text) {
    ScriptSave(text, "bnd", band);
    std::string bytes;
    for (const ColorKey *key : band->colorkeys)
        bytes.append(reinterpret_cast<const char *>(key), sizeof *key);
    LuaTextPrint(text, "ColorBand.SetData(bnd,\"%s\",%u)\n", utils_escape_bytes(bytes), bytes.size());
}
