// A light. The engine keeps, saves and places it; the game's scripts and shaders turn it into lighting. The
// light's type is the object's subkind.
#pragma once

#include "objs/object/tuvo_object.h"

enum LightType : int32_t { kWorld, kSun, kLamp, kSpot };
enum FalloffType : int32_t { kNoAttenuation, kInverseLinear, kInverseSquare, kLinearQuadratic, kQuadratic };

struct LightSource {
    Object *object = nullptr;  // owner
    vec4 color = {1, 1, 1, 1}; // w tells shaders the light's type
    float intensity = 1;
    float distance = 10;
    int32_t falloff = kQuadratic;
    float falloff_angle = 45;
    float falloff_exponent = 1;
    bool falloff_clamp = true;
    float constant_attenuation = 1;
    float linear_attenuation = 0.1f;
    float quadratic_attenuation = 0.01f;
    bool square = false; // a spot's cone
    vec2 square_size = {1, 1};
    vec3 harmonics[9];        // of the light from all around
    vec3 position, direction; // as the latest camera saw it
};

LightSource *LightSourceNew(Object *object, int light_type);
void LightSourceDataFree(LightSource *light);
void LightSourceSetLightType(LightSource *light, int type);  // what is no light type gives kWorld
void LightSourceSetFalloff(LightSource *light, int falloff); // what is none gives kNoAttenuation
void LightSourceSetSquareSize(LightSource *light, vec2 size);
// There are nine.
bool LightSourceSetSphericalHarmonics(LightSource *light, uint8_t index, vec3 value);
vec3 LightSourceGetSphericalHarmonics(const LightSource &light, uint8_t index);

void LightSourceUpdateView(LightSource *light, mat4 view); // before a camera's layers draw with it
void LightSourceUpdateBounds(LightSource *light, Object *object);
void LightSourceWriteHarmonics(const LightSource *light, LuaText *text); // as "lgt"
