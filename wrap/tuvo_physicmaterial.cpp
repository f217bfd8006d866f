#include "objs/physics/tuvo_physicmaterial.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kPhysicMaterial[] = {
    reference("asset", &PhysicMaterial::asset),
    number("friction", &PhysicMaterial::friction).then(PhysicMaterialNoteChange).saved(),
    number("restitution", &PhysicMaterial::restitution).then(PhysicMaterialNoteChange).saved(),
    number("friction_combiner", &PhysicMaterial::friction_combiner)
        .expects("Combiner")
        .then(PhysicMaterialNoteChange)
        .saved(),
    number("restitution_combiner", &PhysicMaterial::restitution_combiner)
        .expects("Combiner")
        .then(PhysicMaterialNoteChange)
        .saved(),
    number("linear_stiffness", &PhysicMaterial::linear_stiffness).saved(),
};

static const ScriptClass kClasses[] = {
    script_class<PhysicMaterial>("PhysicMaterial", kPhysicMaterial, kZeroIsFalse)};
static const ScriptConstant kCombiner[] = {
    {"kMultiply", kMultiply}, {"kAverage", kAverage}, {"kMinimum", kMinimum}, {"kMaximum", kMaximum}};
static const ScriptGroup kGroups[] = {{"_kCombiner", "Combiner", kCombiner}};
static const ScriptMember kFunctions[] = {method("New", PhysicMaterialNew)};

extern const ScriptModule kPhysicMaterialModule = {
    .name = "PhysicMaterial", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
