// The physic material asset: how a surface rubs and bounces.
#pragma once

#include "objs/base/tuvo_asset.h"

// How the values of two surfaces make one.
enum Combiner : int32_t { kMultiply, kAverage, kMinimum, kMaximum };

struct PhysicMaterial {
    Asset *asset = nullptr;
    float friction = 0, restitution = 0;
    int32_t friction_combiner = kMultiply, restitution_combiner = kMultiply;
    float linear_stiffness = 0; // of soft bodies
};

PhysicMaterial *PhysicMaterialNew(const char *name);                // a name, or null
PhysicMaterial *PhysicMaterialFree(PhysicMaterial *physicmaterial); // null when it was freed
void PhysicMaterialWriteLua(const PhysicMaterial *physicmaterial, LuaText *text);

void PhysicMaterialNoteChange(PhysicMaterial *physicmaterial); // of a number: what lies on it may slide now

// Any other number leaves what there is.
float PhysicCombine(int32_t combiner, float a, float b, float otherwise);
