#include "objs/mesh/tuvo_morphtarget.h"
#include "objs/bind/tuvo_bind.h"

static const char *get_name(MorphTarget *target) { return target->name; }

static const ScriptMember kMorphTarget[] = {
    reference("dynamicmesh", &MorphTarget::dynamicmesh),
    reference("mesh", &MorphTarget::mesh),
    flags("options", &MorphTarget::options).saved_without(0, fPosition),
    number("weight", &MorphTarget::weight).saved(),
    property("name", "char *", get_name, MorphTargetRename),
    method("SetMesh",
           [](MorphTarget *target, Mesh *mesh) { return int32_t(MorphTargetSetMesh(target, mesh)); }),
};

static const ScriptConstant kMorphOptions[] = {
    {"fPosition", fPosition},   {"fTexCoord0", fTexCoord0}, {"fTexCoord1", fTexCoord1},
    {"fTexCoord2", fTexCoord2}, {"fTexCoord3", fTexCoord3}, {"fColor0", fColor0},
    {"fColor1", fColor1},       {"fColor2", fColor2},       {"fColor3", fColor3},
};

static const ScriptGroup kGroups[] = {{"_fMorphOptions", "MorphOptions", kMorphOptions}};
static const ScriptClass kClasses[] = {script_class<MorphTarget>("MorphTarget", kMorphTarget)};

extern const ScriptModule kMorphTargetModule = {
    .name = "MorphTarget", .classes = kClasses, .groups = kGroups};
