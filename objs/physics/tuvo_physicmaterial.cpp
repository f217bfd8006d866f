#include "objs/physics/tuvo_physicmaterial.h"

#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_scalar.h"

PhysicMaterial *PhysicMaterialNew(const char *name) {
    PhysicMaterial *physicmaterial = new PhysicMaterial;
    physicmaterial->asset = LibBindAsset(name, physicmaterial);
    return physicmaterial;
}

PhysicMaterial *PhysicMaterialFree(PhysicMaterial *physicmaterial) {
    if (!AssetRelease(physicmaterial)) return physicmaterial;
    RefRetire(physicmaterial);
    return nullptr;
}

void PhysicMaterialWriteLua(const PhysicMaterial *physicmaterial, LuaText *text) {
    LuaTextLocal(text, "pmt", "PhysicMaterial.New(%q)", physicmaterial->asset->name);
    ScriptSave(text, "pmt", physicmaterial);
}

float PhysicCombine(int32_t combiner, float a, float b, float otherwise) {
    switch (combiner) {
    case kMultiply:
        return a * b;
    case kAverage:
        return (a + b) * 0.5f;
    case kMinimum:
        return MathMin(a, b);
    case kMaximum:
        return MathMax(a, b);
    default:
        return otherwise;
    }
}
