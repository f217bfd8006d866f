#include "objs/physics/tuvo_collisionlayer.h"

#include "objs/base/tuvo_ref.h"
#include "objs/base/tuvo_rename.h"
#include "objs/physics/tuvo_world.h"

static bool is_taken(const World &world, int32_t cap) {
    for (const CollisionLayer *layer : world.collisionlayers) {
        if (layer->cap == cap) return true;
    }
    return false;
}

CollisionLayer *WorldAddCollisionLayer(World *world, const char *text, int32_t cap) {
    if (cap == 0 || cap == -1 || is_taken(*world, cap)) cap = ListFreeBit(world->collisionlayers);
    if (!cap) return nullptr;
    CollisionLayer *layer = new CollisionLayer;
    utils_parse_name_uid(layer, text);
    layer->world = world;
    layer->cap = cap;
    return ListAddOwned(&world->collisionlayers, layer, RefFree<CollisionLayer>);
}

bool WorldRemoveCollisionLayer(World *world, CollisionLayer *layer) {
    return ListFree(&world->collisionlayers, layer, RefFree<CollisionLayer>);
}

void CollisionLayerSetName(CollisionLayer *layer, const char *name) {
    ListRename(layer, name, layer->world->collisionlayers);
}
