#include "objs/physics/tuvo_world.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/base/tuvo_scope.h"
#include "objs/object/tuvo_presence.h"
#include "objs/physics/tuvo_bulletworld.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_worldray.h"
#include "objs/physics/tuvo_worldsettings.h"

#include <algorithm>
#include <cassert>
#include <cfloat>
#include <climits>

World *app_world;

btSoftBodyWorldInfo &WorldGetSoftInfo() {
    static btSoftBodyWorldInfo *info;
    if (!info) {
        info = new btSoftBodyWorldInfo;
        info->m_sparsesdf.Initialize();
    }
    return *info;
}

World *WorldNew() {
    World *world = new World;
    world->bullet = new BulletWorld;
    btSoftBodyWorldInfo &info = WorldGetSoftInfo();
    info.m_dispatcher = &world->bullet->dispatcher;
    info.m_broadphase = &world->bullet->broadphase;
    info.m_sparsesdf.Reset();
    WorldStartSettings(world);
    app_world = world;
    WorldSync(world);
    return world;
}

// Released once no step is under way.
static void release(void *record) {
    World *world = static_cast<World *>(record);
    delete world->bullet;
    delete world;
}

// Who sleeps may join the next World, and sleeps on.
static void empty(World *world) {
    DynamicsWorld &dynamics = world->bullet->dynamics;
    const btCollisionObjectArray &objects = dynamics.getCollisionObjectArray();
    while (dynamics.getNumConstraints()) {
        auto *constraint = static_cast<RigidConstraint *>(dynamics.getConstraint(0)->getUserConstraintPtr());
        constraint->is_in_world = constraint->is_simulated = false;
        dynamics.removeConstraint(constraint->constraint);
    }
    while (objects.size()) {
        WorldRemovePhysicObject(world,
                                static_cast<PhysicObject *>(objects[objects.size() - 1]->getUserPointer()));
    }
}

void WorldFree() {
    World *world = app_world;
    if (!world) return;
    empty(world);
    WorldRemoveRaycasts(world);
    WorldRemoveCollisionLayer(world, nullptr);
    WorldGetSoftInfo().m_dispatcher = nullptr;
    WorldGetSoftInfo().m_broadphase = nullptr;
    app_world = nullptr;
    world->bullet->dynamics.meetings.is_telling = false;
    LvmInvalidate(world);
    RefRetire(world, release);
}

bool WorldHasPhysicObject(const PhysicObject *physicobject) {
    const btCollisionObject *object = physicobject->collision_object;
    return object && object->getBroadphaseHandle();
}

// Bullet knows 16 layers.
static int broad_mask(const PhysicObject &physicobject) { return uint16_t(physicobject.collisionlayer_mask); }
static int broad_filter(const PhysicObject &physicobject) {
    return uint16_t(physicobject.collisionlayer_filter);
}

bool WorldAddPhysicObject(World *world, PhysicObject *physicobject) {
    if (!physicobject || !physicobject->collision_object) return false;
    bool is_loading = ObjectGetPresence(*physicobject->object) == Presence::kLoading; // it joins afterwards
    if (WorldHasPhysicObject(physicobject) || is_loading) return true;
    DynamicsWorld &dynamics = world->bullet->dynamics;
    int mask = broad_mask(*physicobject), filter = broad_filter(*physicobject);
    if (physicobject->bullet_softbody) {
        dynamics.addSoftBody(physicobject->bullet_softbody, mask, filter);
    } else if (physicobject->bullet_rigidbody) {
        dynamics.addRigidBody(physicobject->bullet_rigidbody, mask, filter);
    } else {
        dynamics.addCollisionObject(physicobject->collision_object, mask, filter);
    }
    sleep_note_join(physicobject);
    PhysicObjectTell(physicobject, PhysicNews::kJoined);
    return true;
}

bool WorldRemovePhysicObject(World *world, PhysicObject *physicobject) {
    if (!physicobject || !physicobject->collision_object) return false;
    if (!WorldHasPhysicObject(physicobject)) return true;
    PhysicObjectTell(physicobject, PhysicNews::kLeaving);
    DynamicsWorld &dynamics = world->bullet->dynamics;
    sleep_disturb_soft(physicobject->collision_object);
    dynamics.forget(physicobject->collision_object);
    dynamics.removeCollisionObject(physicobject->collision_object);
    world->bullet->dispatcher.parted.erase(physicobject->collision_object);
    return true;
}

WorldAbsence::WorldAbsence(PhysicObject *absent)
    : physicobject(app_world && WorldHasPhysicObject(absent) ? absent : nullptr) {
    if (physicobject) WorldRemovePhysicObject(app_world, physicobject);
}

WorldAbsence::~WorldAbsence() {
    if (!physicobject) return;
    WorldAddPhysicObject(app_world, physicobject);
    sleep_note_return(physicobject);
}

void WorldNoteChange(PhysicObject *physicobject, bool keeps_contacts) {
    if (!app_world || !WorldHasPhysicObject(physicobject)) return;
    DynamicsWorld &dynamics = app_world->bullet->dynamics;
    btCollisionObject *object = physicobject->collision_object;
    if (!keeps_contacts) {
        object->getBroadphaseHandle()->m_collisionFilterGroup = broad_mask(*physicobject);
        object->getBroadphaseHandle()->m_collisionFilterMask = broad_filter(*physicobject);
        dynamics.refreshBroadphaseProxy(object);
    }
    dynamics.updateSingleAabb(object);
    sleep_note_change(physicobject);
}

static bool is_made_of(const PhysicObject &physicobject, const PhysicMaterial *physicmaterial) {
    return std::ranges::any_of(physicobject.colliders, [&](const Collider *collider) {
        return std::ranges::count(collider->physicmaterials, physicmaterial,
                                  &AssetUse<PhysicMaterial>::record);
    });
}

void PhysicMaterialNoteChange(PhysicMaterial *physicmaterial) {
    if (!app_world) return;
    const btCollisionObjectArray &objects = app_world->bullet->dynamics.getCollisionObjectArray();
    for (int i = 0; i < objects.size(); ++i) {
        auto *physicobject = static_cast<PhysicObject *>(objects[i]->getUserPointer());
        if (is_made_of(*physicobject, physicmaterial)) WorldNoteChange(physicobject);
    }
}

void world_forget_shape(const btCollisionShape *shape) {
    btSparseSdf<3> &distances = WorldGetSoftInfo().m_sparsesdf;
    for (int i = 0; i < distances.cells.size(); ++i) {
        for (auto **cell = &distances.cells[i]; *cell;) {
            if ((*cell)->pclient == shape) {
                delete std::exchange(*cell, (*cell)->next);
                --distances.ncells;
            } else {
                cell = &(*cell)->next;
            }
        }
    }
}

// Contacts of two that no longer collide would go on pushing them.
static void clean_pair(BulletWorld *bullet, btTypedConstraint &constraint) {
    btBroadphaseProxy *a = constraint.getRigidBodyA().getBroadphaseHandle();
    btBroadphaseProxy *b = constraint.getRigidBodyB().getBroadphaseHandle();
    btOverlappingPairCache *pairs = bullet->broadphase.getOverlappingPairCache();
    btBroadphasePair *pair = a && b ? pairs->findPair(a, b) : nullptr;
    if (pair) pairs->cleanOverlappingPair(*pair, &bullet->dispatcher);
}

static bool is_whole(const RigidConstraint &constraint) {
    const PhysicObject *second = constraint.second.body;
    return constraint.constraint && WorldHasPhysicObject(constraint.rigidbodyA->physicobject) &&
           (!second || !second->bullet_rigidbody || WorldHasPhysicObject(second));
}

void world_place_constraint(RigidConstraint *constraint) {
    if (!constraint->is_in_world || !is_whole(*constraint)) return;
    btTypedConstraint *built = constraint->constraint;
    BulletWorld *bullet = app_world->bullet;
    if (!std::exchange(constraint->is_simulated, true)) bullet->dynamics.addConstraint(built);
    constraint->holds = built->isEnabled();
    if (constraint->collision_between_bodies || !constraint->holds) {
        built->getRigidBodyA().removeConstraintRef(built);
        built->getRigidBodyB().removeConstraintRef(built);
    } else {
        built->getRigidBodyA().addConstraintRef(built);
        built->getRigidBodyB().addConstraintRef(built);
        clean_pair(bullet, *built);
    }
}

void world_lift_constraint(RigidConstraint *constraint) {
    if (!std::exchange(constraint->is_simulated, false)) return;
    app_world->bullet->dynamics.removeConstraint(constraint->constraint);
    sleep_note_tie(*constraint);
}

bool WorldAddRigidConstraint(World *, RigidConstraint *constraint) {
    if (!constraint || !constraint->constraint) return false;
    constraint->is_in_world = true;
    world_place_constraint(constraint);
    return true;
}

bool WorldRemoveRigidConstraint(World *, RigidConstraint *constraint) {
    if (!constraint || !constraint->constraint) return false;
    constraint->is_in_world = false;
    world_lift_constraint(constraint);
    return true;
}

void WorldSync(World *world) {
    world->clock = MathMax(app_run.stats.app_time, 0);
    world->bullet->dynamics.clear_accumulator();
}

// A script has wound the App back, or on, as to the hour of a saved game: no frame takes that long.
static bool is_clock_put(const World &world) {
    static constexpr double kLongestFrame = 10; // seconds
    double passed = app_run.stats.app_time - world.clock;
    return passed < 0 || passed > kLongestFrame;
}

static void make_steps(World *world, float time) {
    ProfilerZone zone("WorldUpdate");
    Holding stepping(&world->is_stepping, true);
    float step = world->fps ? 1.0f / world->fps : 0.016666f;
    int most = world->sub_steps ? world->sub_steps : INT_MAX;
    DynamicsWorld &dynamics = world->bullet->dynamics;
    dynamics.update = {time, dynamics.get_delay(), world_watch(), 0, world->sub_steps != 0};
    world->bullet->dispatcher.wake_parted();
    dynamics.movers.way_time.now += time;
    dynamics.stepSimulation(time, most, step);
    dynamics.movers.way_time.before += time;
    movers_arrive(&dynamics);
}

// What is in the World knows it, and what says so is in it.
[[maybe_unused]] static bool is_whole(const DynamicsWorld &dynamics) {
    const btCollisionObjectArray &objects = dynamics.getCollisionObjectArray();
    int joints = 0;
    for (int i = 0; i < objects.size(); ++i) {
        const auto *physicobject = static_cast<const PhysicObject *>(objects[i]->getUserPointer());
        if (physicobject->collision_object != objects[i] || !WorldHasPhysicObject(physicobject)) return false;
        if (!physicobject->rigidbody) continue;
        for (const RigidConstraint *constraint : physicobject->rigidbody->constraints)
            joints += constraint->is_simulated;
    }
    return joints == dynamics.getNumConstraints();
}

void WorldUpdate(World *world) {
    if (world->is_stepping) return; // an event may update the App once more
    assert(is_whole(world->bullet->dynamics));
    RefHold hold; // an event may end the World, too
    double now = app_run.stats.app_time;
    if (is_clock_put(*world)) WorldSync(world);
    if (now != world->clock) make_steps(world, float(now - std::exchange(world->clock, now)));
    ++world->updates;
    assert(is_whole(world->bullet->dynamics));
}

// Bullet reads outside its list when boxes are so large that their volume is no number.
static void optimize(btDbvt *tree) {
    if (!tree->m_root) return;
    btVector3 size = tree->m_root->volume.Lengths();
    if (size.x() * size.y() * size.z() + size.x() + size.y() + size.z() < FLT_MAX) tree->optimizeTopDown();
}

void WorldOptimize(World *world) {
    ProfilerZone zone("WorldOptimize");
    for (btDbvt &tree : world->bullet->broadphase.m_sets) optimize(&tree);
    world->bullet->softbody_solver.optimize(world->bullet->dynamics.getSoftBodyArray(), true);
}

void WorldPerformDiscreteCollisionDetection(World *world) {
    ProfilerZone zone("WorldPerformDiscreteCollisionDetection");
    RefHold hold;
    world->bullet->dynamics.detect_all();
}
