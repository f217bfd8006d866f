#include "objs/camera/tuvo_lightsource.h"

#include "objs/object/tuvo_objectupdate.h"

#include <iterator>

LightSource *LightSourceNew(Object *object) {
    LightSource *light = new LightSource;
    light->object = object;
    return light;
}

void LightSourceDataFree(LightSource *light) {
    LvmInvalidate(light);
    RefRetire(light);
}

void LightSourceSetLightType(LightSource *light, int type) {
    light->object->data.subkind = type >= kSun && type <= kSpot ? type : kWorld;
}

void LightSourceSetFalloff(LightSource *light, int falloff) {
    light->falloff = falloff >= kInverseLinear && falloff <= kQuadratic ? falloff : kNoAttenuation;
}

void LightSourceSetSquareSize(LightSource *light, vec2 size) {
    light->square_size = VecMap([](float side) { return MathClamp(side, 0.0f, 1e9f); }, size);
}

bool LightSourceSetSphericalHarmonics(LightSource *light, uint8_t index, vec3 value) {
    if (index >= std::size(light->harmonics)) return false;
    light->harmonics[index] = value;
    return true;
}

vec3 LightSourceGetSphericalHarmonics(const LightSource &light, uint8_t index) {
    return index < std::size(light.harmonics) ? light.harmonics[index] : vec3();
}

static void tell_type(LightSource *light) {
    float type = float(light->object->data.subkind);
    if (light->color.w != type) light->color.w = type;
}

void LightSourceUpdateView(LightSource *light, mat4 view) {
    const mat4 &model = light->object->model_matrix;
    mat3 normals = mat3_transpose(mat3_inverse(mat4_get_mat3(view)));
    light->position = Vec4ToVec3(Vec4MulMat4(model.r3, view));
    light->direction = VecNormalizeFast(Vec3MulMat3(Vec4ToVec3(model.r2), normals));
    tell_type(light);
}

void LightSourceWriteLua(const LightSource *light, LuaText *text) {
    const vec4 &color = light->color;
    int type = light->object->data.subkind;
    LuaTextPrint(text, "lgt.color=Vec4:Set(%f,%f,%f,%f)\n", color.x, color.y, color.z, color.w);
    LuaTextPrint(text, "lgt.intensity=%f\n", light->intensity);
    if (type == kWorld) {
        for (size_t i = 0; i < std::size(light->harmonics); ++i) {
            vec3 value = light->harmonics[i];
            LuaTextPrint(text, "lgt:SetSphericalHarmonics(%d,Vec3:Set(%f,%f,%f))\n", i, value.x, value.y,
                         value.z);
        }
    }
    if (type != kLamp && type != kSpot) return;
    LuaTextPrint(text, "lgt.distance=%f\n", light->distance);
    LuaTextPrint(text, "lgt.falloff=%d\n", light->falloff);
    LuaTextPrint(text, "lgt.falloff_angle=%f\n", light->falloff_angle);
    LuaTextPrint(text, "lgt.falloff_exponent=%f\n", light->falloff_exponent);
    LuaTextPrint(text, "lgt.falloff_clamp=%b\n", light->falloff_clamp);
    LuaTextPrint(text, "lgt.constant_attenuation=%f\n", light->constant_attenuation);
    LuaTextPrint(text, "lgt.linear_attenuation=%f\n", light->linear_attenuation);
    LuaTextPrint(text, "lgt.quadratic_attenuation=%f\n", light->quadratic_attenuation);
    if (type == kLamp) return;
    LuaTextPrint(text, "lgt.square=%b\n", light->square);
    LuaTextPrint(text, "lgt.square_size=Vec2:Set(%f,%f)\n", light->square_size.x, light->square_size.y);
}

static LightSource *make(Object *object, int light_type) {
    LightSource *light = LightSourceNew(object);
    LightSourceSetLightType(light, light_type);
    return light;
}

static void update_bounds(Object *object, LightSource *light) {
    tell_type(light);
    float reach = light->distance, half = reach * 0.5f;
    switch (object->data.subkind) {
    case kLamp:
        return ObjectSetRange(object, {reach, reach, reach}, {});
    case kSpot:
        return ObjectSetRange(object, {half, half, half}, {0, 0, -half}); // it shines along -Z
    default:
        return ObjectSetScaleBox(object);
    }
}

static const bool kind =
    ObjectFillKind<LightSource, make, LightSourceDataFree, LightSourceWriteLua, update_bounds>();
