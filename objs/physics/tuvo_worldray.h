// Rays through the World, cast at once or kept: a kept one is cast in the next step whenever its owner clears
// query_available, and then holds what it has hit.
#pragma once

#include "objs/physics/tuvo_physicobject.h"

struct World;

struct WorldRayHit {
    vec3 point, normal;
    float fraction = 0; // of the way
    RefOf<PhysicObject> physicobject;
};

struct WorldRay {
    vec3 ray_from, ray_to;
    int32_t collisionlayer_mask = 0, collisionlayer_filter = 0; // as PhysicObjects have them
    bool cull_face = false;                                     // of triangle meshes seen from behind
    bool query_available = false;
    uint8_t hit_count = 0;
    WorldRayHit hits[16]; // in Bullet's order; more are left out
    bool enabled = false; // for its owner
};

uint8_t WorldRayCountHits(WorldRay *ray); // without the bodies that are gone since

// Up to 16 hits, in no order. Of more, the nearest may be missing: a single ray finds that one.
WorldRay WorldRaycast(World *world, vec3 from, vec3 to, int32_t mask, int32_t filter, bool cull_face);

WorldRay WorldSingleRaycast(World *world, vec3 from, vec3 to, int32_t mask, int32_t filter, bool cull_face);

WorldRay *WorldAddRaycast(World *world);                   // that meets all
WorldRay *WorldAddSingleRaycast(World *world);             // that stops at the first
WorldRay *WorldRemoveRaycast(World *world, WorldRay *ray); // null; the ray itself when it isn't a kept one
void WorldRemoveRaycasts(World *world);
