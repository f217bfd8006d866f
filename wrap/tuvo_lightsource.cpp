#include "objs/camera/tuvo_lightsource.h"
#include "objs/bind/tuvo_bind.h"

static int get_light_type(LightSource *light) { return light->object->data.subkind; }
static vec2 get_square_size(LightSource *light) { return light->square_size; }

static const ScriptMember kLightSource[] = {
    reference("object", &LightSource::object),
    copy("position", &LightSource::position, kReadOnly),
    copy("direction", &LightSource::direction, kReadOnly),
    number("distance", &LightSource::distance),
    number("intensity", &LightSource::intensity),
    number("falloff_angle", &LightSource::falloff_angle),
    number("falloff_exponent", &LightSource::falloff_exponent),
    number("falloff_clamp", &LightSource::falloff_clamp),
    number("constant_attenuation", &LightSource::constant_attenuation),
    number("linear_attenuation", &LightSource::linear_attenuation),
    number("quadratic_attenuation", &LightSource::quadratic_attenuation),
    property("light_type", "LightType", get_light_type, LightSourceSetLightType),
    property("falloff", "FalloffType", &LightSource::falloff, LightSourceSetFalloff)
        .records(ScriptMember::kNever),
    view("color", &LightSource::color),
    number("square", &LightSource::square).records(ScriptMember::kNever),
    property("square_size", "vec2", get_square_size, LightSourceSetSquareSize),
    method("SetSphericalHarmonics", LightSourceSetSphericalHarmonics).expects("unsigned char const,"),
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
