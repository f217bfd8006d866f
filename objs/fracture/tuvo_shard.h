// A piece of a fractured mesh: one of its fracture's chunks, with a body of its own. The chunk stays with the
// shard, whatever becomes of the fracture.
#pragma once

#include "objs/fracture/tuvo_chunk.h"
#include "objs/mesh/tuvo_materialslot.h"

struct FracturedMesh;
struct PhysicObject;

enum ShardFlag : uint32_t { kShardSelected = 1 };

struct Shard {
    FracturedMesh *fracturedmesh = nullptr; // owner
    uint16_t index = 0;                     // in the owner's list
    ChunkUse chunk;
    mat4 local_matrix = mat4_identity(); // within the whole object
    mat4 model_matrix = mat4_identity(); // in the world, wherever it has flown
    uint32_t flags = 0;
    Bounds bounds;                        // in the world
    MaterialSlots material_slots;         // 255 at most, all for level 0
    PhysicObject *physicobject = nullptr; // null for a hole
};

void ShardFree(Shard *shard);

void ShardPlace(Shard *shard, const mat4 &place); // in the world; not its body
// What its body gets from its size: the mass, if it may break out, and how fast it passes through things.
void ShardWeigh(Shard *shard);
// Lets go of one that stands still. False when it doesn't, or mustn't break out.
bool ShardActivate(Shard *shard);
// Ends what holds one that may break out. How many constraints those were, -1 for others.
int32_t ShardDetach(Shard *shard);
void ShardHearStrike(Shard *shard); // when something struck it while it stood still
// The rest of its object, and the core.
bool ShardWasOneWith(const Shard &shard, const PhysicObject &other);

const MaterialSlot *ShardGetMaterial(const Shard &shard, uint32_t key);
bool ShardSetMaterial(Shard *shard, uint32_t key, uint16_t primitive, Material *material);
bool ShardCopyMaterials(Shard *shard, uint32_t from, uint32_t to);
