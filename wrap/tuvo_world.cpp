#include "objs/physics/tuvo_world.h"
#include "objs/base/tuvo_event.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_worldray.h"
#include "objs/physics/tuvo_worldsettings.h"
#include "wrap/tuvo_listed.h"

using Layers = Listed<&World::collisionlayers>;

template <class Field> static ScriptMember setting(const char *name, Field World::*field) {
    return number(name, field).then(WorldApplySettings).saved();
}

template <auto Field> static ScriptMember environment(const char *name, const char *view_name) {
    auto set = [](World *world, vec3 value) {
        world->*Field = value;
        WorldApplySettings(world);
    };
    return live(name, view_name, Field, +set).saved();
}

static void apply_solver_mode(World *world) { WorldSetSolverMode(world, world->solver_mode); }
static void apply_traversal_mode(World *world) { WorldSetTraversalMode(world, world->traversal_mode); }
static void apply_continuous(World *world) { WorldSetContinuous(world, world->continuous); }

static void write_layers(const World *world, LuaText *text) {
    for (const CollisionLayer *layer : world->collisionlayers) {
        Named shown = utils_text_name(*layer);
        LuaTextPrint(text, "wrl:AddCollisionLayer(%q,%d)\n", &shown, layer->cap);
    }
}

static const ScriptMember kWorld[] = {
    count("collisionlayer_count", &World::collisionlayers),
    number("sub_steps", &World::sub_steps).saved(),
    number("fps", &World::fps).saved(),
    flags("debug_draw", &World::debug_draw).expects("DebugDraw").saved(),
    number("traversal_mode", &World::traversal_mode)
        .expects("TraversalMode")
        .then(apply_traversal_mode)
        .saved(),
    setting("deactivation_time", &World::deactivation_time),
    setting("relative_contact_breaking_threshold", &World::relative_contact_breaking_threshold),
    setting("contact_breaking_threshold", &World::contact_breaking_threshold),
    setting("tau", &World::tau),
    setting("damping", &World::damping),
    setting("friction", &World::friction),
    setting("restitution", &World::restitution),
    setting("iterations", &World::iterations),
    setting("position_iterations", &World::position_iterations),
    setting("velocity_iterations", &World::velocity_iterations),
    setting("cfm", &World::cfm),
    setting("erp", &World::erp),
    setting("linear_slop", &World::linear_slop),
    setting("warmstart_factor", &World::warmstart_factor),
    setting("resting_contact_restitution_frames", &World::resting_contact_restitution_frames),
    setting("min_batch_size", &World::min_batch_size),
    flags("solver_mode", &World::solver_mode)
        .expects("SolverMode")
        .then(apply_solver_mode)
        .saved_without(0, kDefaultSolverMode),
    setting("split_impulse", &World::split_impulse),
    setting("split_impulse_penetration_threshold", &World::split_impulse_penetration_threshold),
    setting("split_impulse_erp", &World::split_impulse_erp),
    live("gravity", "world_gravity", &World::gravity, WorldSetGravity).saved(),
    setting("air_density", &World::air_density),
    environment<&World::wind_velocity>("wind_velocity", "world_wind_velocity"),
    setting("water_density", &World::water_density),
    environment<&World::water_normal>("water_normal", "world_water_normal"),
    setting("water_offset", &World::water_offset),
    number("continuous", &World::continuous).then(apply_continuous).saved(),

    method("Optimize", WorldOptimize),
    method("AddPhysicObject", WorldAddPhysicObject),
    method("RemovePhysicObject", WorldRemovePhysicObject),
    method("AddCollisionLayer", WorldAddCollisionLayer).saved(write_layers),
    method("GetCollisionLayer", Layers::find),
    method("GetCollisionLayerAt", Layers::get),
    method("GetCollisionLayerIndex", Layers::index),
    method("SetCollisionLayerIndex", Layers::set_index),
    method("RemoveCollisionLayer", WorldRemoveCollisionLayer),
    method("RemoveCollisionLayerAt", Layers::remove<WorldRemoveCollisionLayer>),
    method("AddRigidConstraint", WorldAddRigidConstraint),
    method("RemoveRigidConstraint", WorldRemoveRigidConstraint),
    method("GenerateConstraintsFromContacts", WorldGenerateConstraintsFromContacts),
    method("PerformDiscreteCollisionDetection", WorldPerformDiscreteCollisionDetection),
    method("Raycast", WorldRaycast),
    method("SingleRaycast", WorldSingleRaycast),
    method("AddRaycast", WorldAddRaycast),
    method("AddSingleRaycast", WorldAddSingleRaycast),
    method("RemoveRaycast", WorldRemoveRaycast),
    method("Sync", WorldSync),
};

static const ScriptMember kWorldContact[] = {
    reference("physicobject0", &WorldContact::physicobject0),
    reference("physicobject1", &WorldContact::physicobject1),
    reference("physicmaterial0", &WorldContact::physicmaterial0),
    reference("physicmaterial1", &WorldContact::physicmaterial1),
    reference("collider0", &WorldContact::collider0),
    reference("collider1", &WorldContact::collider1),
    copy("point", &WorldContact::point, kReadOnly),
    copy("normal", &WorldContact::normal, kReadOnly),
    copy("local0", &WorldContact::local0, kReadOnly),
    copy("local1", &WorldContact::local1, kReadOnly),
    number("distance", &WorldContact::distance, kReadOnly),
    number("lifetime", &WorldContact::lifetime, kReadOnly),
    number("applied_impulse", &WorldContact::applied_impulse, kReadOnly),
};

static WorldRayHit get_hit(const WorldRay &ray, uint8_t index) {
    return index < ray.hit_count ? ray.hits[index] : WorldRayHit();
}

static const ScriptMember kWorldRay[] = {
    copy("ray_from", &WorldRay::ray_from),
    copy("ray_to", &WorldRay::ray_to),
    number("collisionlayer_mask", &WorldRay::collisionlayer_mask),
    number("collisionlayer_filter", &WorldRay::collisionlayer_filter),
    number("cull_face", &WorldRay::cull_face),
    number("enabled", &WorldRay::enabled),
    number("query_available", &WorldRay::query_available),
    property("hit_count", WorldRayCountHits),
    method("GetHitPoint", [](WorldRay *ray, uint8_t index) { return get_hit(*ray, index).point; }),
    method("GetHitNormal", [](WorldRay *ray, uint8_t index) { return get_hit(*ray, index).normal; }),
    method("GetHitFraction", [](WorldRay *ray, uint8_t index) { return get_hit(*ray, index).fraction; }),
    method("GetPhysicObject", [](WorldRay *ray, uint8_t index) { return get_hit(*ray, index).physicobject; }),
};

static const ScriptClass kClasses[] = {
    script_class<World>("World", kWorld, kZeroIsFalse),
    script_class<WorldContact>("WorldContact", kWorldContact, kZeroIsFalse),
    script_class<WorldRay>("WorldRay", kWorldRay, kZeroIsFalse),
};

static const ScriptConstant kSolverMode[] = {
    {"fRandomizeOrder", 1},
    {"fFrictionSeparate", 2},
    {"fUseWarmStarting", 4},
    {"fFrictionWarmStarting", 8},
    {"fUseTwoFrictionDirection", 16},
    {"fEnableFrictionDirectionCaching", 32},
    {"fDisableVelocityDependenFrictionDirection", 64},
    {"fUse3PointsArea", kUse3PointsArea},
    {"fUseSIMD", 0},
};
static const ScriptConstant kTraversalMode[] = {{"kStackless", 0}, {"kCacheFriendly", 1}, {"kRecursive", 2}};
static constexpr auto kDebugDraw = script_bits(
    "fNoDeactivation", "fDrawPhysicBounds", "fDrawColliders", "fDrawContactPoints", "fDrawNormals",
    "fDrawCollisionBounds", "fDrawCCD", "fSelectedPhysicObjects", "fDrawPhysicConstraints", "fDrawConstraint",
    "fDrawConstraintLimits", "fDrawConstraintRelation", "fSelectedConstraints", "fDrawSoftBody",
    "fDrawSoftNormals", "fDrawSoftContactPoints", "fDrawSoftLinks", "fDrawSoftNodeTree", "fDrawSoftClusters",
    "fSelectedSoftBodies");
static const ScriptGroup kGroups[] = {
    {"_fSolverMode", "SolverMode", kSolverMode},
    {"_kTraversalMode", "TraversalMode", kTraversalMode},
    {"_fDebugDraw", "DebugDraw", kDebugDraw},
};

extern const ScriptModule kWorldModule = {.name = "World", .classes = kClasses, .groups = kGroups};
