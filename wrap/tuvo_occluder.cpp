#include "objs/mesh/tuvo_occluder.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kOccluder[] = {
    reference("object", &Occluder::object),
    number("double_sided", &Occluder::double_sided).saved(),
    reference("mesh", &Occluder::mesh).saved(OccluderWriteMesh),
    method("SetMesh", OccluderSetMesh),
};

static const ScriptClass kClasses[] = {script_class<Occluder>("Occluder", kOccluder)};

extern const ScriptModule kOccluderModule = {.name = "Occluder", .classes = kClasses};
