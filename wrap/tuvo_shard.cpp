#include "objs/bind/tuvo_bind.h"
#include "objs/fracture/tuvo_fracturedmesh.h"

// Of a broken object's shards, where they are now.
static mat4 get_local_matrix(Shard *shard) {
    const FracturedMesh &mesh = *shard->fracturedmesh;
    if (!mesh.fractured) return shard->local_matrix;
    mat4 local = mat4_mul(mat4_inverse(mesh.object->model_matrix), shard->model_matrix);
    return mat4_is_finite(local) ? local : shard->local_matrix;
}

static void set_local_matrix(Shard *shard, mat4 matrix) {
    shard->local_matrix = matrix;
    shard->fracturedmesh->object->box.space = ObjectBox::kUnknown; // the next update places them again
}

static Material *get_material(Shard *shard, int32_t mask, uint16_t primitive) {
    const MaterialSlot *slot = ShardGetMaterial(*shard, uint32_t(mask));
    return slot ? MaterialSlotGet(*slot, primitive) : nullptr;
}

static const ScriptMember kShard[] = {
    reference("fracturedmesh", &Shard::fracturedmesh),
    copy("model_matrix", &Shard::model_matrix, kReadOnly),
    copy("bounds", &Shard::bounds, kReadOnly),
    reference("physicobject", &Shard::physicobject),
    property("local_matrix", "mat4", get_local_matrix, set_local_matrix),
    bit<kShardSelected>("selected", &Shard::flags),
    method("SetMaterial",
           [](Shard *shard, int32_t mask, uint16_t primitive, Material *material) {
               ShardSetMaterial(shard, uint32_t(mask), primitive, material);
           }),
    method("CopyMaterials",
           [](Shard *shard, int32_t from, int32_t to) {
               return ShardCopyMaterials(shard, uint32_t(from), uint32_t(to));
           }),
    method("GetMaterial", get_material),
    method("Activate", ShardActivate),
    method("Detach", ShardDetach),
};

static const ScriptClass kClasses[] = {script_class<Shard>("Shard", kShard)};

extern const ScriptModule kShardModule = {.name = "Shard", .classes = kClasses};
