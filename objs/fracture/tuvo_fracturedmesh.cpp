#include "objs/fracture/tuvo_fracturedmesh.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_presence.h"
#include "objs/physics/tuvo_bullet.h"
#include "objs/physics/tuvo_world.h"
#include "objs/physics/tuvo_worldevents.h"

#include <BulletCollision/CollisionDispatch/btCollisionObject.h>
#include <algorithm>

static constexpr size_t kMostSlots = UINT16_MAX, kMostCoreMaterials = 255;

FracturedMesh *FracturedMeshNew(Object *object) {
    FracturedMesh *mesh = new FracturedMesh{.object = object};
    if (!app_world) return mesh;
    for (const CollisionLayer *layer : app_world->collisionlayers) {
        mesh->config.shard_collisionlayer_mask |= layer->cap;
        mesh->config.shard_collisionlayer_filter |= layer->cap;
    }
    return mesh;
}

void FracturedMeshFree(FracturedMesh *mesh) {
    FracturedMeshClearShards(mesh);
    mesh->fracture.hold(nullptr);
    mesh->material_slots.clear();
    RefFree(mesh);
}

static Mesh *get_shell(const FracturedMesh &mesh) {
    return mesh.fracture ? +mesh.fracture->mesh.record : nullptr;
}

// Nobody knows then how many primitives the shell has.
static bool is_shell_missing(const FracturedMesh &mesh) {
    return mesh.fracture ? mesh.fracture->mesh.missing : mesh.fracture.missing;
}

void FracturedMeshSetFracture(FracturedMesh *mesh, Fracture *fracture) {
    ProfilerZone zone("FracturedMeshSetFracture");
    FracturedMeshClearShards(mesh);
    mesh->fracture = fracture;
    Mesh *shell = get_shell(*mesh);
    if (!is_shell_missing(*mesh) && !mesh->material_slots.empty()) {
        MaterialSlotsFit(&mesh->material_slots, shell ? shell->geometry.primitive_names.size() : 0);
        if (mesh->material_slots.empty()) mesh->config.corematerials.clear();
    }
    if (shell && mesh->object->flags & kObjectKeepData) shell->geometry.flags |= fKeepData;
    if (fracture) mesh->object->flags &= ~kObjectSticky; // its shards come with an update
}

bool FracturedMeshClearShards(FracturedMesh *mesh) {
    bool had_any = mesh->shards.count;
    ListFree<Shard>(&mesh->shards, nullptr, ShardFree);
    if (std::exchange(mesh->fractured, false)) ObjectPlace(mesh->object); // no longer where its pieces lie
    mesh->built_revision = 0;
    return had_any;
}

float FracturedMeshGetDensity(const FracturedMesh &mesh) {
    const Mesh *shell = get_shell(mesh);
    if (!shell || !(mesh.config.shell_mass > 0)) return 0;
    Bounds bounds;
    BoundsTransform(&bounds, shell->geometry.localbounds, mesh.object->model_matrix);
    float density = bounds.radius / mesh.config.shell_mass;
    return std::isfinite(density) ? density : 0;
}

// What the shards of one building share. To look the assets up is to run scripts.
struct Building {
    struct Core {
        uint32_t key;
        AssetUse<Material> material;
    };
    std::vector<ChunkUse> chunks;
    std::vector<Core> cores;
    AssetUse<PhysicMaterial> surface;
};

static Building prepare(const FracturedMesh &mesh) {
    Building building;
    std::vector<CoreMaterial> cores = mesh.config.corematerials;
    uint32_t surface = mesh.config.shard_physicmaterial;
    building.chunks = FractureNeedChunks(mesh.fracture);
    if (surface) building.surface = LibGetPhysicMaterial(std::to_string(surface).c_str());
    for (const CoreMaterial &core : cores) {
        if (!core.uid) continue;
        building.cores.push_back({core.key, {}});
        building.cores.back().material = LibGetMaterial(std::to_string(core.uid).c_str());
    }
    return building;
}

static void add_body(Shard *shard, const Building &building) {
    FracturedMesh *mesh = shard->fracturedmesh;
    const FracturedMeshConfig &config = mesh->config;
    PhysicObject *physicobject = PhysicObjectNew(mesh->object, kOwnerShard, shard, shard->index);
    shard->physicobject = physicobject;
    physicobject->has_one_moved = &mesh->has_one_moved;
    physicobject->collisionlayer_mask = config.shard_collisionlayer_mask;
    physicobject->collisionlayer_filter = config.shard_collisionlayer_filter;

    bool is_exact = config.shard_collision_bounds == kTriangleMesh;
    Collider *collider = PhysicObjectAddCollider(physicobject, std::to_string(shard->index).c_str(),
                                                 is_exact ? kTriangleMesh : kConvexHull);
    ColliderSetMesh(collider, shard->chunk->mesh);
    collider->data.convexhull.reduction = collider->data.trianglemesh.compression =
        config.shard_collider_optimization;
    collider->margin = config.shard_margin;
    if (building.surface) ColliderSetPhysicMaterial(collider, 0, building.surface);

    RigidBody *body = PhysicObjectAddRigidBody(physicobject);
    ShardWeigh(shard);
    body->default_state = config.shard_default_state;
    body->linear_sleeping_threshold *= config.shard_sleeping_multiplier;
    body->angular_sleeping_threshold *= config.shard_sleeping_multiplier;
    if (config.shard_remove_broken_constraints) body->flags |= kRigidBodyRemoveBroken;
    PhysicObjectBuild(physicobject);
    if (app_world) WorldAddPhysicObject(app_world, physicobject);
}

// The shell's, and inside the core material.
static void take_materials(Shard *shard, const Building &building) {
    size_t count = shard->chunk->mesh->geometry.primitive_names.size();
    if (!count) return;
    for (const MaterialSlot &slot : shard->fracturedmesh->material_slots) {
        if (slot.lod) continue;
        for (size_t i = 0; i + 1 < count; ++i) {
            if (Material *material = MaterialSlotGet(slot, i))
                ShardSetMaterial(shard, slot.key, uint16_t(i), material);
        }
        auto core = std::ranges::find(building.cores, slot.key, &Building::Core::key);
        if (core != building.cores.end())
            ShardSetMaterial(shard, slot.key, uint16_t(count - 1), core->material);
    }
}

static void add_shard(FracturedMesh *mesh, const ChunkUse &chunk, const Building &building) {
    ProfilerZone zone("fracturedmesh_build_shard");
    Shard *shard = ListAddOwned(&mesh->shards,
                                new Shard{.fracturedmesh = mesh, .index = mesh->shards.count, .chunk = chunk},
                                ShardFree);
    if (!shard) return;
    shard->local_matrix = chunk->local_matrix;
    ShardPlace(shard, mat4_mul(mesh->object->model_matrix, shard->local_matrix));
    if (chunk->options & fHole) mesh->fractured = true;
    if (chunk->options & fHole || !mat4_is_finite(shard->model_matrix)) return;
    add_body(shard, building);
    take_materials(shard, building);
}

// Null for none that could be glued to.
static RigidBody *find_core(const FracturedMesh &mesh) {
    uint32_t uid = mesh.config.core_object;
    const Object *core = uid ? SceneFindObject(*mesh.object->scene, uid) : nullptr;
    return core && core->physicobject ? core->physicobject->rigidbody : nullptr;
}

// Glue belongs to one of its two bodies; the other one has it among its users.
static void unglue(PhysicObject *piece) {
    std::vector<PhysicUser *> ties = piece->users;
    for (RigidConstraint *constraint : piece->rigidbody->constraints) ties.push_back(&constraint->second);
    for (PhysicUser *tie : ties) {
        RigidConstraint *constraint = RigidConstraintOf(*tie);
        if (constraint && constraint->is_glue) RigidBodyRemoveConstraint(constraint->rigidbodyA, constraint);
    }
}

static bool is_loading(const FracturedMesh &mesh) {
    return ObjectGetPresence(*mesh.object) == Presence::kLoading;
}

static bool needs_glue(const FracturedMesh &mesh) {
    return app_world && !mesh.is_glued && mesh.shards.count && !is_loading(mesh);
}

static void glue(FracturedMesh *mesh) {
    const FracturedMeshConfig &config = mesh->config;
    const Object *object = mesh->object;
    mesh->is_glued = true;
    for (const Shard *shard : mesh->shards) {
        if (shard->physicobject) unglue(shard->physicobject);
    }
    WorldTouchPieces(app_world, object);
    if (int32_t type = config.shard_to_shard_constraint_type)
        WorldGluePieces(app_world, object, object, type == kFixed, config.shard_to_shard_breaking_threshold);
    int32_t type = config.shard_to_core_constraint_type;
    if (RigidBody *core = type ? find_core(*mesh) : nullptr) {
        WorldGluePieces(app_world, core->physicobject->object, object, type == kFixed,
                        config.shard_to_core_breaking_threshold);
        RigidBodyResetState(core);
    }
}

// A script may have freed the mesh meanwhile, or given it another fracture.
static void build(FracturedMesh *mesh) {
    ProfilerZone zone("fracturedmesh_build_shards");
    FracturedMeshClearShards(mesh);
    RefOf<FracturedMesh> self = mesh;
    RefOf<Fracture> fracture = mesh->fracture.record;
    Building building = prepare(*mesh);
    if (!self || mesh->fracture != fracture || mesh->shards.count) return;
    for (const ChunkUse &chunk : building.chunks) add_shard(mesh, chunk, building);
    mesh->built_revision = mesh->fracture->revision;
    mesh->is_glued = false;
    mesh->has_one_moved = true;
}

// False when a script has freed the mesh.
static bool need_shards(FracturedMesh *mesh) {
    const Fracture *fracture = mesh->fracture;
    bool is_due = fracture && fracture->revision != mesh->built_revision;
    if (!is_due || fracture->options & fHoldRevision) return true;
    RefOf<FracturedMesh> self = mesh;
    build(mesh);
    return self;
}

Shard *FracturedMeshGetShardAt(FracturedMesh *mesh, uint16_t index) {
    if (SceneTextRuns(*mesh->object->scene) && !need_shards(mesh)) return nullptr;
    return index < mesh->shards.count ? mesh->shards[index] : nullptr;
}

void FracturedMeshActivateAllShards(FracturedMesh *mesh) {
    if (!mesh->fracture) return;
    ProfilerZone zone("FracturedMeshActivateAllShards");
    for (Shard *shard : mesh->shards) ShardActivate(shard);
}

void FracturedMeshDetachAllShards(FracturedMesh *mesh) {
    ProfilerZone zone("FracturedMeshDetachAllShards");
    for (Shard *shard : mesh->shards) {
        PhysicObject *physicobject = shard->physicobject;
        if (!physicobject || !(shard->chunk->options & fDestructable)) continue;
        if (PhysicObjectIsStatic(physicobject)) {
            ShardDetach(shard);
        } else if (PhysicObjectGetContactCount(physicobject) == 0) {
            RigidBodyActivate(physicobject->rigidbody, true);
        }
    }
}

// What something has woken may still lie where it was.
static bool has_left(const Shard &shard) {
    const PhysicObject *physicobject = shard.physicobject;
    if (!physicobject || !physicobject->collision_object) return false;
    if (PhysicObjectGetActivationState(physicobject) == kActive) return true;
    vec3 start = mat4_get_loc(physicobject->initial_transform);
    vec3 place = BulletToVec3(physicobject->collision_object->getWorldTransform().getOrigin());
    return VecDistance(place, start) > 0.01f * shard.bounds.radius;
}

static bool breaks(const FracturedMesh &mesh) {
    auto left = [](const Shard *shard) { return has_left(*shard); };
    return std::any_of(mesh.shards.begin(), mesh.shards.end(), left);
}

// Neither are all its constraints whole, nor does another's hold it.
static bool is_loose(const RigidBody &body) {
    auto is_broken = [](const RigidConstraint *constraint) { return !RigidConstraintIsEnabled(constraint); };
    return std::any_of(body.constraints.begin(), body.constraints.end(), is_broken) ||
           RigidBodyGetNumConstraintLinks(&body) <= 0;
}

// When nothing else has woken them than being carried and joined.
static void rest(const FracturedMesh &mesh) {
    for (const Shard *shard : mesh.shards) {
        const PhysicObject *physicobject = shard->physicobject;
        if (physicobject && PhysicObjectGetActivationState(physicobject) == kActive)
            RigidBodyResetState(physicobject->rigidbody);
    }
}

static void follow_bodies(FracturedMesh *mesh) {
    for (Shard *shard : mesh->shards) {
        PhysicObject *physicobject = shard->physicobject;
        if (!physicobject) continue;
        if (!PhysicObjectIsKinematic(physicobject)) PhysicObjectUpdate(physicobject);
        if (PhysicObjectIsStatic(physicobject) && is_loose(*physicobject->rigidbody)) ShardActivate(shard);
    }
}

static void surround_shards(FracturedMesh *mesh) {
    mesh->min = vec3{1, 1, 1} * 1e9f;
    mesh->max = -mesh->min;
    for (const Shard *shard : mesh->shards) {
        if (!shard->physicobject) continue;
        mesh->min = VecMin(mesh->min, shard->bounds.min);
        mesh->max = VecMax(mesh->max, shard->bounds.max);
    }
}

// While it is whole its bodies go where it goes. Their glue depends on their size.
static void carry(FracturedMesh *mesh) {
    for (Shard *shard : mesh->shards) {
        ShardPlace(shard, mat4_mul(mesh->object->model_matrix, shard->local_matrix));
        PhysicObject *physicobject = shard->physicobject;
        if (!physicobject) continue;
        vec3 scale = physicobject->scale;
        PhysicObjectSetTransform(physicobject, shard->model_matrix, true);
        if (physicobject->scale == scale) continue;
        ShardWeigh(shard);
        mesh->is_glued = false;
    }
}

void FracturedMeshUpdateBounds(FracturedMesh *mesh, Object *object) {
    if (!is_loading(*mesh) && !need_shards(mesh)) return;
    ProfilerZone zone("FracturedMeshUpdateBounds");
    bool is_carried = !mesh->fractured && ObjectHasMoved(*object);
    bool has_one_moved = std::exchange(mesh->has_one_moved, false);
    bool has_changed = has_one_moved || is_carried || needs_glue(*mesh);
    if (has_changed) {
        bool is_woken = !needs_glue(*mesh) && breaks(*mesh); // what ties new ones to others wakes them
        if (is_carried) carry(mesh);
        if (needs_glue(*mesh)) glue(mesh);
        if (is_woken) {
            mesh->fractured = true;
        } else {
            rest(*mesh);
        }
    }
    if (!mesh->fractured) return MeshUpdateBounds(get_shell(*mesh), object);
    if (has_changed) {
        follow_bodies(mesh);
        surround_shards(mesh);
    }
    if (mesh->min.x > mesh->max.x) return MeshUpdateBounds(get_shell(*mesh), object); // all are holes
    object->model_matrix = mat4_set_loc(object->model_matrix, VecMid(mesh->min, mesh->max));
    ObjectSetWorldBox(object, mesh->min, mesh->max);
}

// The level at which the shards are parts of a whole object.
static constexpr int kShardLOD = 255;

static bool shows_shards(const FracturedMesh &mesh, int lod) { return mesh.fractured || lod == kShardLOD; }

int FracturedMeshGetHitLOD(const FracturedMesh *mesh) { return mesh->shards.count ? kShardLOD : -1; }

int FracturedMeshCountLODs(const FracturedMesh *mesh) {
    return mesh->fractured ? 1 : MeshCountLODs(get_shell(*mesh));
}

int FracturedMeshSelectLOD(const FracturedMesh *mesh, const Camera &camera) {
    return mesh->fractured ? 0 : MeshSelectLOD(get_shell(*mesh), *mesh->object, camera);
}

size_t FracturedMeshCountParts(const FracturedMesh *mesh, int lod) {
    return shows_shards(*mesh, lod) ? mesh->shards.count : 1;
}

// Null for a hole.
static Shard *find_shard(const FracturedMesh &mesh, size_t index) {
    Shard *shard = index < mesh.shards.count ? mesh.shards[index] : nullptr;
    return shard && shard->physicobject ? shard : nullptr;
}

ShownPart FracturedMeshGetPart(const FracturedMesh *mesh, int lod, size_t index) {
    if (!shows_shards(*mesh, lod)) return MeshGetPart(get_shell(*mesh), lod);
    const Shard *shard = find_shard(*mesh, index);
    if (!shard) return {};
    ShownPart part = MeshGetPart(shard->chunk->mesh, 0);
    part.matrix = &shard->model_matrix;
    return part;
}

std::optional<LocalBounds> FracturedMeshGetBox(const FracturedMesh *mesh, size_t index) {
    const Shard *shard = find_shard(*mesh, index);
    if (!shard) return {};
    LocalBounds box;
    BoundsSetExtent(&box, shard->bounds.min, shard->bounds.max);
    return box;
}

void FracturedMeshBindPart(const FracturedMesh *mesh, int lod, size_t index) {
    if (!mesh->fractured) {
        if (Mesh *shell = get_shell(*mesh)) MeshBindLOD(shell, uint8_t(lod));
    } else if (const Shard *shard = find_shard(*mesh, index)) {
        MeshBindLOD(shard->chunk->mesh, 0);
    }
}

Material *FracturedMeshGetPartMaterial(const FracturedMesh *mesh, int lod, size_t index, uint32_t key,
                                       size_t primitive) {
    const Shard *shard = mesh->fractured ? find_shard(*mesh, index) : nullptr;
    const MaterialSlot *slot = shard ? ShardGetMaterial(*shard, key)
                               : mesh->fractured
                                   ? nullptr
                                   : MaterialSlotsFind(mesh->material_slots, uint16_t(lod), key);
    return slot ? MaterialSlotGet(*slot, primitive) : nullptr;
}

// Without materials: it never becomes another kind.
ObjectShape FracturedMeshGetShape(const FracturedMesh *mesh) { return {get_shell(*mesh), nullptr}; }

bool FracturedMeshSetMaterial(FracturedMesh *mesh, uint8_t lod, uint32_t key, uint16_t primitive,
                              Material *material) {
    const Mesh *shell = get_shell(*mesh);
    size_t count = shell && lod < shell->geometry.lods.size() ? shell->geometry.primitive_names.size() : 0;
    if (is_shell_missing(*mesh)) count = size_t(primitive) + 1;
    return primitive < count &&
           MaterialSlotsSet(&mesh->material_slots, lod, key, primitive, material, count, kMostSlots);
}

// Also the shards', of which holes have none.
bool FracturedMeshCopyMaterials(FracturedMesh *mesh, uint8_t lod, uint32_t from, uint32_t to) {
    if (!MaterialSlotsCopy(&mesh->material_slots, lod, from, to, kMostSlots)) return false;
    bool done = true;
    for (Shard *shard : mesh->shards) {
        if (shard->physicobject) done &= ShardCopyMaterials(shard, from, to);
    }
    return done;
}

void FracturedMeshSetCoreMaterial(FracturedMesh *mesh, uint32_t key, uint32_t uid) {
    std::vector<CoreMaterial> &cores = mesh->config.corematerials;
    auto core = std::ranges::find(cores, key, &CoreMaterial::key);
    if (core != cores.end()) {
        core->uid = uid;
    } else if (cores.size() < kMostCoreMaterials) {
        cores.push_back({key, uid});
    }
}

uint32_t FracturedMeshGetCoreMaterial(const FracturedMesh &mesh, uint32_t key) {
    auto core = std::ranges::find(mesh.config.corematerials, key, &CoreMaterial::key);
    return core != mesh.config.corematerials.end() ? core->uid : 0;
}

void FracturedMeshWriteLua(const FracturedMesh *mesh, LuaText *text) {
    if (uint32_t uid = mesh->fracture.uid())
        LuaTextPrint(text, "msh:SetFracture(Lib:GetFracture(%u))\n", uid);
    const Mesh *shell = get_shell(*mesh);
    size_t lods = is_shell_missing(*mesh) ? UINT8_MAX + 1 : shell ? shell->geometry.lods.size() : 0;
    for (size_t lod = 0; lod < lods; ++lod) MaterialSlotsWriteLua(mesh->material_slots, uint16_t(lod), text);
    LuaTextLocal(text, "cfg", "msh.config");
    ScriptSave(text, "cfg", &mesh->config);
    for (const CoreMaterial &core : mesh->config.corematerials) {
        if (core.uid) LuaTextPrint(text, "msh:SetCoreMaterial(%d,%u)\n", int32_t(core.key), core.uid);
    }
}
