#include "objs/fracture/tuvo_fracturedmesh.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/scene/tuvo_objectupdate.h"

static bool set_material(FracturedMesh *mesh, uint8_t lod, int32_t mask, uint16_t primitive,
                         Material *material) {
    return FracturedMeshSetMaterial(mesh, lod, uint32_t(mask), primitive, material);
}

static bool copy_materials(FracturedMesh *mesh, uint8_t lod, int32_t from, int32_t to) {
    return FracturedMeshCopyMaterials(mesh, lod, uint32_t(from), uint32_t(to));
}

static Material *get_material(FracturedMesh *mesh, uint8_t lod, int32_t mask, uint16_t primitive) {
    const MaterialSlot *slot = MaterialSlotsFind(mesh->material_slots, lod, uint32_t(mask));
    return slot ? MaterialSlotGet(*slot, primitive) : nullptr;
}

static int get_shard_index(FracturedMesh *mesh, const Shard *shard) {
    return shard && shard->fracturedmesh == mesh ? shard->index : -1;
}

static const ScriptMember kConfig[] = {
    count("corematerial_count", &FracturedMeshConfig::corematerials),
    uid("core_object", &FracturedMeshConfig::core_object).saved(),
    number("shell_mass", &FracturedMeshConfig::shell_mass).saved(),
    number("shard_margin", &FracturedMeshConfig::shard_margin).saved(),
    number("shard_default_state", &FracturedMeshConfig::shard_default_state)
        .expects("ActivationState")
        .saved(),
    number("shard_collision_bounds", &FracturedMeshConfig::shard_collision_bounds)
        .expects("CollisionBounds")
        .saved(),
    number("shard_collider_optimization", &FracturedMeshConfig::shard_collider_optimization).saved(),
    number("shard_remove_broken_constraints", &FracturedMeshConfig::shard_remove_broken_constraints).saved(),
    number("shard_sleeping_multiplier", &FracturedMeshConfig::shard_sleeping_multiplier).saved(),
    number("shard_to_shard_constraint_type", &FracturedMeshConfig::shard_to_shard_constraint_type)
        .expects("RigidConstraintType")
        .saved(),
    number("shard_to_shard_breaking_threshold", &FracturedMeshConfig::shard_to_shard_breaking_threshold)
        .saved(),
    number("shard_to_core_constraint_type", &FracturedMeshConfig::shard_to_core_constraint_type)
        .expects("RigidConstraintType")
        .saved(),
    number("shard_to_core_breaking_threshold", &FracturedMeshConfig::shard_to_core_breaking_threshold)
        .saved(),
    number("shard_physicmaterial", &FracturedMeshConfig::shard_physicmaterial).saved(),
    // A new record has the layers of the World at that time.
    flags("shard_collisionlayer_mask", &FracturedMeshConfig::shard_collisionlayer_mask).saved_without(0, ~0u),
    flags("shard_collisionlayer_filter", &FracturedMeshConfig::shard_collisionlayer_filter)
        .saved_without(0, ~0u),
};

static const ScriptMember kFracturedMesh[] = {
    reference("object", &FracturedMesh::object),
    reference("fracture", &FracturedMesh::fracture),
    view("config", &FracturedMesh::config, kReadOnly),
    count("shard_count", &FracturedMesh::shards),
    number("fractured", &FracturedMesh::fractured, kReadOnly),
    method("ClearShards", FracturedMeshClearShards),
    method("SetFracture", FracturedMeshSetFracture),
    method("SetMaterial", set_material),
    method("CopyMaterials", copy_materials),
    method("GetMaterial", get_material),
    method("SetCoreMaterial", [](FracturedMesh *mesh, int32_t mask,
                                 uint32_t uid) { FracturedMeshSetCoreMaterial(mesh, uint32_t(mask), uid); }),
    method("GetCoreMaterial",
           [](FracturedMesh *mesh, int32_t mask) {
               return FracturedMeshGetCoreMaterial(*mesh, uint32_t(mask));
           }),
    method("GetShardIndex", get_shard_index),
    method("GetShardAt", FracturedMeshGetShardAt),
    method("DetachAllShards", FracturedMeshDetachAllShards),
    method("ActivateAllShards", FracturedMeshActivateAllShards),
    method("UpdateBounds", [](FracturedMesh *mesh) { ObjectUpdateBounds(mesh->object); }),
};

static const ScriptClass kClasses[] = {
    script_class<FracturedMeshConfig>("FracturedMeshConfig", kConfig),
    script_class<FracturedMesh>("FracturedMesh", kFracturedMesh),
};

extern const ScriptModule kFracturedMeshModule = {.name = "FracturedMesh", .classes = kClasses};
