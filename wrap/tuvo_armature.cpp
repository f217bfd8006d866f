#include "objs/skeleton/tuvo_armature.h"
#include "wrap/tuvo_filled.h"

static const ScriptMember kArmature[] = {
    reference("asset", &Armature::asset),
    reference("skeleton", &Armature::skeleton),
    method("SetSkeleton", ArmatureSetSkeleton),
    method("SetMask", ArmatureSetMask),
    method("GetMask", [](Armature *armature, uint16_t joint) { return ArmatureGetMask(*armature, joint); }),
};

static const ScriptClass kClasses[] = {script_class<Armature>("Armature", kArmature)};

static const ScriptMember kFunctions[] = {
    method("New", ArmatureNew),
    method("SetMaskData", Filled<ArmatureSetMaskData>::call),
};

extern const ScriptModule kArmatureModule = {
    .name = "Armature", .classes = kClasses, .functions = kFunctions};
