#include "objs/physics/tuvo_collisionlayer.h"
#include "objs/bind/tuvo_bind.h"

static const char *get_name(CollisionLayer *layer) { return layer->name; }

static const ScriptMember kCollisionLayer[] = {
    number("cap", &CollisionLayer::cap, kReadOnly),
    reference("world", &CollisionLayer::world),
    property("name", "char *", get_name, CollisionLayerSetName),
    number("uid", &CollisionLayer::uid, kReadOnly),
};

static const ScriptClass kClasses[] = {script_class<CollisionLayer>("CollisionLayer", kCollisionLayer)};

extern const ScriptModule kCollisionLayerModule = {.name = "CollisionLayer", .classes = kClasses};
