#include "objs/fracture/tuvo_shard.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/fracture/tuvo_fracturedmesh.h"

static constexpr size_t kMostSlots = 255;

void ShardFree(Shard *shard) {
    if (shard->physicobject) PhysicObjectFree(std::exchange(shard->physicobject, nullptr));
    RefFree(shard);
}

void ShardPlace(Shard *shard, const mat4 &place) {
    shard->model_matrix = place;
    BoundsTransform(&shard->bounds, shard->chunk->mesh->geometry.localbounds, place);
}

void ShardWeigh(Shard *shard) {
    RigidBody *body = shard->physicobject->rigidbody;
    float radius = shard->bounds.radius;
    bool is_fixed = !(shard->chunk->options & fDestructable);
    body->motion_threshold = radius;
    body->swept_sphere_radius = 0.9f * radius;
    RigidBodyApplySettings(body);
    RigidBodySetMass(body, is_fixed ? 0 : radius * FracturedMeshGetDensity(*shard->fracturedmesh),
                     body->form_factor);
}

static RigidBody *get_body(const Shard &shard) {
    return shard.physicobject ? shard.physicobject->rigidbody : nullptr;
}

// Null when it has to stay.
static RigidBody *get_loose_body(const Shard &shard) {
    return shard.chunk->options & fDestructable ? get_body(shard) : nullptr;
}

bool ShardActivate(Shard *shard) {
    RigidBody *body = get_loose_body(*shard);
    if (!body) return false;
    ProfilerZone zone("ShardActivate");
    if (!PhysicObjectIsStatic(shard->physicobject)) return false;
    ShardWeigh(shard);
    return true;
}

bool ShardWasOneWith(const Shard &shard, const PhysicObject &other) {
    const FracturedMesh &mesh = *shard.fracturedmesh;
    bool is_piece = other.object == mesh.object && other.owner == kOwnerShard;
    return is_piece || (mesh.config.core_object && other.object->uid == mesh.config.core_object);
}

// That others of the object and its core have to the shard.
static int32_t remove_ties(Shard *shard) {
    int32_t removed = 0;
    const std::vector<PhysicUser *> &users = shard->physicobject->users;
    for (size_t i = users.size(); i-- > 0;) {
        RigidConstraint *constraint = RigidConstraintOf(*users[i]);
        if (!constraint || !ShardWasOneWith(*shard, *constraint->rigidbodyA->physicobject)) continue;
        RigidBodyRemoveConstraint(constraint->rigidbodyA, constraint);
        ++removed;
    }
    return removed;
}

int32_t ShardDetach(Shard *shard) {
    RigidBody *body = get_loose_body(*shard);
    if (!body) return -1;
    ProfilerZone zone("ShardDetach");
    int32_t removed = 0;
    if (PhysicObjectIsStatic(shard->physicobject)) {
        ShardWeigh(shard);
        removed = body->constraints.count;
        RigidBodyRemoveConstraint(body, nullptr);
    }
    removed += remove_ties(shard);
    if (shard->chunk->options & fSupport) FracturedMeshActivateAllShards(shard->fracturedmesh);
    return removed;
}

void ShardHearStrike(Shard *shard) {
    if (ShardActivate(shard) && shard->chunk->options & fSupport)
        FracturedMeshActivateAllShards(shard->fracturedmesh);
}

const MaterialSlot *ShardGetMaterial(const Shard &shard, uint32_t key) {
    return MaterialSlotsFind(shard.material_slots, 0, key);
}

bool ShardSetMaterial(Shard *shard, uint32_t key, uint16_t primitive, Material *material) {
    size_t count = shard->chunk->mesh->geometry.primitive_names.size();
    return primitive < count &&
           MaterialSlotsSet(&shard->material_slots, 0, key, primitive, material, count, kMostSlots);
}

bool ShardCopyMaterials(Shard *shard, uint32_t from, uint32_t to) {
    return MaterialSlotsCopy(&shard->material_slots, 0, from, to, kMostSlots);
}
