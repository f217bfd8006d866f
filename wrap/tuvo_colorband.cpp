#include "objs/texture/tuvo_colorband.h"
#include "objs/texture/tuvo_colorvector.h"
#include "objs/texture/tuvo_texture.h"
#include "wrap/tuvo_filled.h"
#include "wrap/tuvo_listed.h"

#include <cmath>

static const ScriptMember kColorKey[] = {
    number("uid", &ColorKey::uid, kReadOnly),
    number("position", &ColorKey::position),
    copy("color", &ColorKey::color),
};

using Keys = Listed<&ColorBand::colorkeys>;

static ColorKey *get_key(ColorBand *band, uint32_t uid) { return ListFind(band->colorkeys, uid); }

static ColorKey *get_key_at_position(ColorBand *band, float position, float tolerance) {
    for (size_t i = band->colorkeys.count; i-- > 0;) {
        if (std::abs(band->colorkeys[i]->position - position) <= tolerance) return band->colorkeys[i];
    }
    return nullptr;
}

static const ScriptMember kColorBand[] = {
    reference("texture", &ColorBand::texture),
    count("colorkey_count", &ColorBand::colorkeys),
    number("selected", &ColorBand::selected).saved(),
    number("interpolation_type", &ColorBand::interpolation_type).saved(),
    method("AddColorKey", ColorBandAddColorKey),
    method("SetColorKey", ColorBandSetColorKey),
    method("GetColorKey", get_key),
    method("GetColorKeyAt", Keys::get),
    method("GetColorAtPosition", ColorBandGetColorAtPosition),
    method("GetColorKeyAtPosition", get_key_at_position),
    method("ColorKeyIndex", Keys::index),
    method("RemoveColorKey", ColorBandRemoveColorKey),
    method("RemoveColorKeyAt", Keys::remove<ColorBandRemoveColorKey>),
    method("ToTexture", ColorBandToTexture),
};

static const ScriptMember kColorVector[] = {
    reference("texture", &ColorVector::texture),
    view("curve_x", &ColorVector::curve_x, kReadOnly),
    view("curve_y", &ColorVector::curve_y, kReadOnly),
    view("curve_z", &ColorVector::curve_z, kReadOnly),
    view("curve_w", &ColorVector::curve_w, kReadOnly),
    method("GetVectorAtPosition", ColorVectorGetVectorAtPosition),
    method("ToTexture", ColorVectorToTexture),
};

static const ScriptClass kBandClasses[] = {
    script_class<ColorBand>("ColorBand", kColorBand),
    script_class<ColorKey>("ColorKey", kColorKey),
};
static const ScriptClass kVectorClasses[] = {script_class<ColorVector>("ColorVector", kColorVector)};

static constexpr char kPrototypes[] = "    CurveSetData(Curve *,char const *,unsigned int)\n"
                                      "    ColorBandSetData(ColorBand *,char const *,unsigned int)\n";
static const ScriptMember kFunctions[] = {overloaded_set_data<ColorBandSetData, kPrototypes>()};

extern const ScriptModule kColorBandModule = {
    .name = "ColorBand", .classes = kBandClasses, .functions = kFunctions};
extern const ScriptModule kColorVectorModule = {.name = "ColorVector", .classes = kVectorClasses};
