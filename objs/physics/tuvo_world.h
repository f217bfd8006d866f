// The World in which bodies fall and meet. The App has one while physics is on, and steps it to its own time.
//
// WorldAddPhysicObject and WorldAddRigidConstraint are the one way in, WorldRemove... the one way out.
// Whoever is in already, or out, stays so. A constraint takes part while it and both its bodies are in.
//
// Scripts hear what met once Bullet has looked for contacts and before it reacts to them, so they may change
// everything; see tuvo_worldevents.h.
#pragma once

#include "objs/physics/tuvo_collisionlayer.h"
#include "objs/physics/tuvo_physicobject.h"

class btCollisionShape;
struct btSoftBodyWorldInfo;
struct BulletWorld;
struct RigidConstraint;

enum SolverMode : int32_t { kUse3PointsArea = 128, kDefaultSolverMode = 261 }; // the others are Bullet's

struct World {
    List<CollisionLayer, uint8_t> collisionlayers;
    uint8_t fps = 0;       // steps a second; 0 for 60
    uint8_t sub_steps = 0; // that an update makes at most; 0 for as many as it takes without a stall
    double clock = 0;      // the App time that it has reached
    bool is_stepping = false;
    uint32_t updates = 0; // that are over, also those without time to make up for
    float deactivation_time = 0,
          contact_breaking_threshold = 0; // of Bullet, which keeps them for the next World
    bool relative_contact_breaking_threshold = true;
    float tau = 0.6f, damping = 1, friction = 0.3f, restitution = 0;
    uint8_t iterations = 10, position_iterations = 5, velocity_iterations = 0;
    float cfm = 0, erp = 0.2f, linear_slop = 0, warmstart_factor = 0.85f;
    uint8_t resting_contact_restitution_frames = 2;
    uint16_t min_batch_size = 128;
    int32_t solver_mode = kDefaultSolverMode;
    int32_t traversal_mode = 1;
    bool split_impulse = false;
    float split_impulse_penetration_threshold = -0.02f, split_impulse_erp = 0.1f;
    vec3 gravity = {-0.0f, -0.0f, -9.80665f};
    float air_density = 1.22f, water_density = 1025, water_offset = 0;
    vec3 water_normal = {0, 0, 1}, wind_velocity;
    bool continuous = false;       // kinematic bodies carry what stands on them, and strike with their speed
    int32_t debug_draw = 0;        // for tools
    BulletWorld *bullet = nullptr; // see tuvo_bulletworld.h
};

extern World *app_world;              // null while physics is off
extern int32_t physic_traversal_mode; // in which trees of triangles are searched; outlives Worlds

World *WorldNew(); // becomes the App's
void WorldFree();  // the App's, if there is one; bodies and constraints only leave it

// False for one that isn't built. One that a file brings joins once all of the file is there.
bool WorldAddPhysicObject(World *world, PhysicObject *physicobject);
bool WorldRemovePhysicObject(World *world, PhysicObject *physicobject);
bool WorldAddRigidConstraint(World *world, RigidConstraint *constraint); // false for one that isn't built
bool WorldRemoveRigidConstraint(World *world, RigidConstraint *constraint);
bool WorldHasPhysicObject(const PhysicObject *physicobject);
// Bullet takes a constraint in once it and both its bodies are in the World. It lets go of one that stays in
// the World, while a body of its is out, and then both wake. Also after a change of what lets them collide.
void world_place_constraint(RigidConstraint *constraint);
void world_lift_constraint(RigidConstraint *constraint);

// Out of the World for the rest of a block, and back in if it was in: for changes that Bullet only notices
// when a body joins.
struct WorldAbsence {
    explicit WorldAbsence(PhysicObject *absent);
    ~WorldAbsence();
    WorldAbsence(const WorldAbsence &) = delete;
    WorldAbsence &operator=(const WorldAbsence &) = delete;

    PhysicObject *physicobject; // null when it wasn't in
};

// A body in the World has changed: its place, its shape, its layers, its mass, its surface. Its contacts end,
// unless it only stands a little elsewhere. Who wakes then stands in tuvo_sleep.h.
void WorldNoteChange(PhysicObject *physicobject, bool keeps_contacts = false);
// Before it changes or goes: the distances to its surface that soft bodies remember. Of meshes see
// tuvo_softmesh.h.
void world_forget_shape(const btCollisionShape *shape);

void WorldUpdate(World *world); // to the App's time
void WorldSync(World *world);   // the App's clock has changed: there is nothing to catch up
void WorldOptimize(World *world);
void WorldPerformDiscreteCollisionDetection(World *world); // also of those at rest
// Holds together what touched at the last step: an object and a second one, or whatever it touched for null.
// The threshold is the impulse for each unit of mass at which they come apart. How many constraints were
// made; -1 for an object without physics.
int32_t WorldGenerateConstraintsFromContacts(World *world, const Object *object_a, const Object *object_b,
                                             bool fixed, float breaking_threshold, float influence,
                                             bool with_static);

// Looks for the contacts of an object's pieces alone, which may lie at rest. Nobody hears of them.
void WorldTouchPieces(World *world, const Object *object);
// Glues them together, or to another object, until they break. See RigidConstraint.
void WorldGluePieces(World *world, const Object *object_a, const Object *object_b, bool fixed,
                     float breaking_threshold);

// What soft bodies know of gravity, air and water. It outlives Worlds, so they can be built without one.
btSoftBodyWorldInfo &WorldGetSoftInfo();
