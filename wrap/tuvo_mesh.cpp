#include "objs/mesh/tuvo_mesh.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kMesh[] = {
    reference("asset", &Mesh::asset),
    view("geometry", &Mesh::geometry, kReadOnly),
    method("Restore", MeshRestore),
    method("HaveCache", [](Mesh *mesh) { return !mesh->geometry.cache.empty(); }),
};

static const ScriptClass kClasses[] = {script_class<Mesh>("Mesh", kMesh)};
static const ScriptMember kFunctions[] = {method("New", MeshNew)};

extern const ScriptModule kMeshModule = {.name = "Mesh", .classes = kClasses, .functions = kFunctions};
