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

static RigidBody *get_body(const Shard &shard) {
    return shard.physicobject ? shard.physicobject->rigidbody : nullptr;
}

// Null when it has to stay.
static RigidBody *get_loose_body(const Shard &shard) {
    return shard.chunk->options & fDestructable ? get_body(shard) : nullptr;
}

static void set_free(Shard *shard, RigidBody *body) {
    float mass = FracturedMeshGetDensity(*shard->fracturedmesh) * shard->bounds.radius;
    RigidBodySetMass(body, mass, body->form_factor);
}

bool ShardActivate(Shard *shard) {
    RigidBody *body = get_loose_body(*shard);
    if (!body) return false;
    ProfilerZone zone("ShardActivate");
    if (!PhysicObjectIsStatic(shard->physicobject)) return false;
    set_free(shard, body);
    return true;
}

// That others of the object and its core have to the shard.
static int32_t remove_ties(Shard *shard) {
    int32_t removed = 0;
    const std::vector<PhysicUser *> &users = shard->physicobject->users;
    for (size_t i = users.size(); i-- > 0;) {
        RigidConstraint *constraint = RigidConstraintOf(*users[i]);
        if (!constraint) continue;
        const Object *other = constraint->rigidbodyA->physicobject->object;
        uint32_t core = shard->fracturedmesh->config.core_object;
        if (other != shard->fracturedmesh->object && (!core || other->uid != core)) continue;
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
        set_free(shard, body);
        removed = body->constraints.count;
        RigidBodyRemoveConstraint(body, nullptr);
    }
    removed += remove_ties(shard);
    if (shard->chunk->options & fSupport) FracturedMeshActivateAllShards(shard->fracturedmesh);
    return removed;
}

void ShardHearStrike(Shard *shard, const PhysicObject &by) {
    const FracturedMesh &mesh = *shard->fracturedmesh;
    bool is_own = by.object == mesh.object && by.part_index >= 0;
    bool is_core = mesh.config.core_object && by.object->uid == mesh.config.core_object;
    if (is_own || is_core || !ShardActivate(shard)) return;
    if (shard->chunk->options & fSupport) FracturedMeshActivateAllShards(shard->fracturedmesh);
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
