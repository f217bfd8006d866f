#include "objs/camera/tuvo_lightsource.h"
#include "objs/bind/tuvo_bind.h"

static int get_light_type(LightSource *light) { return light->object->data.subkind; }
static vec2 get_square_size(LightSource *light) { return light->square_size; }

static bool is_spot(const LightSource *light) { return light->object->data.subkind == kSpot; }
static bool has_range(const LightSource *light) {
    return light->object->data.subkind == kLamp || is_spot(light);
}

static const ScriptMember kLightSource[] = {
    reference("object", &LightSource::object),
    copy("position", &LightSource::position, kReadOnly),
    copy("direction", &LightSource::direction, kReadOnly),
    property("light_type", "LightType", get_light_type, LightSourceSetLightType),
    view("color", &LightSource::color).saved(),
    number("intensity", &LightSource::intensity).saved(),
    method("SetSphericalHarmonics", LightSourceSetSphericalHarmonics)
        .expects("unsigned char const,")
        .saved(LightSourceWriteHarmonics),
    number("distance", &LightSource::distance).saved(has_range),
    property("falloff", "FalloffType", &LightSource::falloff, LightSourceSetFalloff).saved(has_range),
    number("falloff_angle", &LightSource::falloff_angle).saved(has_range),
    number("falloff_exponent", &LightSource::falloff_exponent).saved(has_range),
    number("falloff_clamp", &LightSource::falloff_clamp).saved(has_range),
    number("constant_attenuation", &LightSource::constant_attenuation).saved(has_range),
    number("linear_attenuation", &LightSource::linear_attenuation).saved(has_range),
    number("quadratic_attenuation", &LightSource::quadratic_attenuation).saved(has_range),
    number("square", &LightSource::square).saved(is_spot),
    property("square_size", "vec2", get_square_size, LightSourceSetSquareSize).saved(is_spot),
    method("GetSphericalHarmonics", LightSourceGetSphericalHarmonics).expects("unsigned char const"),
};

static const ScriptClass kClasses[] = {script_class<LightSource>("LightSource", kLightSource, kQuiet)};

static const ScriptConstant kLightType[] = {
    {"kWorld", kWorld},
    {"kSun", kSun},
    {"kLamp", kLamp},
    {"kSpot", kSpot},
};
static const ScriptConstant kFalloffType[] = {
    {"kNoAttenuation", kNoAttenuation}, {"kInverseLinear", kInverseLinear},
    {"kInverseSquare", kInverseSquare}, {"kLinearQuadratic", kLinearQuadratic},
    {"kQuadratic", kQuadratic},
};
static const ScriptGroup kGroups[] = {
    {"_kLightType", "LightType", kLightType},
    {"_kFalloffType", "FalloffType", kFalloffType},
};

extern const ScriptModule kLightSourceModule = {
    .name = "LightSource", .classes = kClasses, .groups = kGroups};
