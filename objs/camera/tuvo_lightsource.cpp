#include "objs/camera/tuvo_lightsource.h"

#include "objs/object/tuvo_objectplace.h"

#include <iterator>

LightSource *LightSourceNew(Object *object, int light_type) {
    LightSource *light = new LightSource{.object = object};
    LightSourceSetLightType(light, light_type);
    return light;
}

void LightSourceDataFree(LightSource *light) { RefFree(light); }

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

void LightSourceWriteHarmonics(const LightSource *light, LuaText *text) {
    if (light->object->data.subkind != kWorld) return;
    for (size_t i = 0; i < std::size(light->harmonics); ++i) {
        LuaTextPrint(text, "lgt:SetSphericalHarmonics(%d,%v)\n", i, light->harmonics[i]);
    }
}

void LightSourceUpdateBounds(LightSource *light, Object *object) {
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
