// An object that breaks. Each chunk of its fracture is a shard with a body, which touches its neighbours and
// is glued to them.
//
// As long as it is whole it is one thing: it stands where it is placed, shows the fracture's shell, and its
// shards keep their places in it. So nobody looks at them unless the object or one of their bodies has moved.
// Once one of these is on its way, it is broken for good: every shard is shown where its body is, and the
// object is where they are.
#pragma once

#include "objs/fracture/tuvo_fracture.h"
#include "objs/fracture/tuvo_shard.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidconstraint.h"

// Of the insides, which the shell doesn't show.
struct CoreMaterial {
    uint32_t key = 0; // of the render layer
    uint32_t uid = 0; // of the asset, 0 for none
};

// For the next building of the shards.
struct FracturedMeshConfig {
    uint32_t core_object = 0; // what the shards are glued to besides, a body with a mass; 0 for nothing
    std::vector<CoreMaterial> corematerials; // 255 at most
    float shell_mass = 1;                    // the higher, the lighter they are
    float shard_margin = 0.04f;
    int32_t shard_default_state = kDeactivated;
    int32_t shard_collision_bounds = kConvexHull; // or kTriangleMesh
    bool shard_collider_optimization = true;
    float shard_sleeping_multiplier = 2;
    int32_t shard_to_shard_constraint_type = kFixed; // kBall for none; the others are as good as fixed
    float shard_to_shard_breaking_threshold = 1;     // impulse for each unit of mass
    bool shard_remove_broken_constraints = false;
    int32_t shard_to_core_constraint_type = kFixed;
    float shard_to_core_breaking_threshold = 1;
    uint32_t shard_physicmaterial = 0;
    int32_t shard_collisionlayer_mask = 0, shard_collisionlayer_filter = 0;
};

struct FracturedMesh {
    Object *object = nullptr; // owner
    AssetUse<Fracture> fracture;
    bool fractured = false;
    MaterialSlots material_slots; // of the shell
    FracturedMeshConfig config;
    List<Shard, uint16_t> shards;
    uint32_t built_revision = 0; // of the fracture's chunks; 0 before the shards are built
    bool is_glued = false;       // the shards are, which takes a World
    bool has_one_moved = false;  // of their bodies, since the last update
    vec3 min, max;               // in the world, around what has broken
};

FracturedMesh *FracturedMeshNew(Object *object);
void FracturedMeshFree(FracturedMesh *mesh);

void FracturedMeshSetFracture(FracturedMesh *mesh, Fracture *fracture);
bool FracturedMeshClearShards(FracturedMesh *mesh); // the next update builds them anew; false without any
// Null when there is none. While a saved text runs, the shards are built for it.
Shard *FracturedMeshGetShardAt(FracturedMesh *mesh, uint16_t index);
void FracturedMeshActivateAllShards(FracturedMesh *mesh); // lets go of those that stand still
void FracturedMeshDetachAllShards(FracturedMesh *mesh);   // that stand still; wakes others that touch nothing
// What a shard weighs for each unit of its size. It is 0, and they stand still, if there is nothing to tell
// it from.
float FracturedMeshGetDensity(const FracturedMesh &mesh);

bool FracturedMeshSetMaterial(FracturedMesh *mesh, uint8_t lod, uint32_t key, uint16_t primitive,
                              Material *material);
bool FracturedMeshCopyMaterials(FracturedMesh *mesh, uint8_t lod, uint32_t from, uint32_t to);
void FracturedMeshSetCoreMaterial(FracturedMesh *mesh, uint32_t key, uint32_t uid);
uint32_t FracturedMeshGetCoreMaterial(const FracturedMesh &mesh, uint32_t key);

void FracturedMeshWriteLua(const FracturedMesh *mesh, LuaText *text); // for the variable "msh"

// As the table of kinds asks for it. Rays meet it shard by shard also while it is whole.
void FracturedMeshUpdateBounds(FracturedMesh *mesh, Object *object);
int FracturedMeshGetHitLOD(const FracturedMesh *mesh);
std::optional<LocalBounds> FracturedMeshGetBox(const FracturedMesh *mesh, size_t part);
int FracturedMeshCountLODs(const FracturedMesh *mesh);
int FracturedMeshSelectLOD(const FracturedMesh *mesh, const Camera &camera);
size_t FracturedMeshCountParts(const FracturedMesh *mesh, int lod);
ShownPart FracturedMeshGetPart(const FracturedMesh *mesh, int lod, size_t part);
void FracturedMeshBindPart(const FracturedMesh *mesh, int lod, size_t part);
Material *FracturedMeshGetPartMaterial(const FracturedMesh *mesh, int lod, size_t part, uint32_t key,
                                       size_t primitive);
ObjectShape FracturedMeshGetShape(const FracturedMesh *mesh);
