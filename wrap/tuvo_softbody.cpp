#include "objs/physics/tuvo_softconstraint.h"
#include "wrap/tuvo_listed.h"
#include "wrap/tuvo_settings.h"

using Constraints = Listed<&SoftBody::constraints>;

// Bullet's body gets the setting at once, and notices it.
template <vec3 SoftBody::*Setting> static void set(SoftBody *softbody, vec3 value) {
    softbody->*Setting = value;
    SoftBodyApply(softbody);
    SoftBodyActivate(softbody, false);
}

static void set_mass(SoftBody *softbody, float mass) {
    SoftBodyUpdateMass(softbody, mass, softbody->weighted_mass);
}
static void set_weighted_mass(SoftBody *softbody, bool weighted) {
    SoftBodyUpdateMass(softbody, softbody->mass, weighted);
}

// Reading the member asks all nodes, and writing into it sets them.
template <vec3 *(*Ask)(SoftBody *, int32_t), auto Field, bool (*Set)(SoftBody *, int32_t, vec3)>
static ScriptMember mean(const char *name, const char *view_name) {
    ScriptMember row = live(
        name, view_name, Field, +[](SoftBody *softbody, vec3 value) { Set(softbody, -1, value); });
    row.read = [](const ScriptAccessCall &call) {
        if (vec3 *value = Ask(static_cast<SoftBody *>(call.record), -1)) {
            script_push_part(call, value);
        } else {
            lua_pushnil(call.L);
        }
    };
    return row;
}

template <SoftConstraintType Type> static SoftConstraint *add(SoftBody *softbody, const char *text) {
    return SoftBodyAddConstraint(softbody, text, Type);
}

template <ActivationState State> static void enter(SoftBody *softbody) {
    SoftBodySetActivationState(softbody, State);
}

static bool set_cluster_settings(SoftBody *softbody, int32_t index, float matching, float linear,
                                 float angular, float node, float factor, float max_impulse) {
    return SoftBodySetClusterSettings(softbody, index,
                                      {matching, linear, angular, node, factor, max_impulse});
}
static void write_cluster_settings(const SoftBody *softbody, LuaText *text) {
    const ClusterSettings &all = softbody->clusters;
    LuaTextCall(text, "sbd", "SetClusterSettings",
                {-1, all.matching, all.linear_damping, all.angular_damping, all.node_damping,
                 all.self_collision_impulse_factor, all.self_max_collision_impulse});
}

static ScriptMember of_clusters(const char *name, float ClusterSettings::*setting) {
    return number(name, at(&SoftBody::clusters, setting), kReadOnly);
}

using B = SoftBody;

// In the order in which saved text sets them.
static const std::vector<ScriptMember> kSoftBody = script_rows({
    {
        reference("physicobject", &B::physicobject),
        number("default_state", &B::default_state).saved(),
        number("friction", &B::friction).then(SoftBodyApply).saved(),
        property("margin", "float", &B::margin, SoftBodySetMargin).saved(),
        number("contact_processing_threshold", &B::contact_processing_threshold).saved(),
        number("sleeping_threshold", &B::sleeping_threshold).then(SoftBodyApply).saved(),
        property("mass", "float", &B::mass, set_mass).saved(),
        property("weighted_mass", "bool", &B::weighted_mass, set_weighted_mass).saved(),
        view("anisotropic_friction", &B::anisotropic_friction).saved(),
        number("aero_model", &B::aero_model).expects("AeroModel").then(SoftBodyApply).saved(),
        live("wind_velocity", "softbody_wind_velocity", &B::wind_velocity, set<&B::wind_velocity>).saved(),
        live("gravity", "softbody_gravity", &B::gravity, set<&B::gravity>).saved(),
        property("bending_constraints", "BendingConstraints", &B::bending_constraints,
                 SoftBodyGenerateBendingConstraints)
            .saved(),
        property("randomize_constraints", "bool", &B::randomize_constraints, SoftBodyRandomizeConstraints)
            .saved(),
        number("anchor_hardness", &B::anchor_hardness).then(SoftBodyApply).saved(),
    },
    settings<B, SoftBodyApply, &B::position_iterations, &B::cluster_iterations, &B::velocity_solver,
             &B::velocity_iterations, &B::drift_iterations, &B::drift_interpolation>("SetIterations"),
    {
        of_clusters("clusters_matching", &ClusterSettings::matching),
        of_clusters("clusters_linear_damping", &ClusterSettings::linear_damping),
        of_clusters("clusters_angular_damping", &ClusterSettings::angular_damping),
        of_clusters("clusters_node_damping", &ClusterSettings::node_damping),
        of_clusters("clusters_self_collision_impulse_factor",
                    &ClusterSettings::self_collision_impulse_factor),
        of_clusters("clusters_self_max_collision_impulse", &ClusterSettings::self_max_collision_impulse),
        method("SetClusterSettings", set_cluster_settings).saved(write_cluster_settings),
    },
    settings<B, SoftBodyApply, &B::damping_coefficient, &B::drag_coefficient, &B::lift_coefficient,
             &B::pressure_coefficient>("SetCoefficients"),
    {setter<B, SoftBodyUpdatePose, &B::pose_volume, &B::pose_frame>("SetPose")},
    settings<B, SoftBodyApply, &B::volume_conservation, &B::volume_pose_matching>("SetVolumeSettings"),
    settings<B, SoftBodyApply, &B::rigid_contact_hardness, &B::kinetic_contact_hardness>(
        "SetRigidCollisionSettings"),
    settings<B, SoftBodyApply, &B::clusters_rigid_contact_hardness, &B::clusters_kinetic_contact_hardness,
             &B::clusters_rigid_impulse_split, &B::clusters_kinetic_impulse_split>(
        "SetRigidClustersCollisionSettings"),
    settings<B, SoftBodyUpdateCollisions, &B::rigid_collision_type>("SetRigidCollisionType",
                                                                    "RigidSoftCollision const"),
    settings<B, SoftBodyApply, &B::soft_contact_hardness>("SetSoftCollisionSettings"),
    settings<B, SoftBodyApply, &B::clusters_soft_contact_hardness, &B::clusters_soft_impulse_split,
             &B::clusters_self_collision>("SetSoftClustersCollisionSettings"),
    {setter<B, SoftBodyUpdateCollisions, &B::soft_collision, &B::soft_clusters_collision>(
        "SetSoftCollisionType")},
    settings<B, SoftBodyBuildClusters, &B::clusters_generation, &B::clusters_refine_pass>("BuildClusters"),
    {
        method("SetPhysicMaterial", SoftBodySetPhysicMaterial),
        method("SetBendingConstraintPhysicMaterial", SoftBodySetBendingConstraintPhysicMaterial),
        number("revision", &B::revision),
        mean<SoftBodyGetForce, &B::force, SoftBodySetForce>("force", "softbody_force"),
        mean<SoftBodyGetVelocity, &B::velocity, SoftBodySetVelocity>("velocity", "softbody_velocity"),

        method("Activate", SoftBodyActivate),
        method("Deactivate", enter<kDeactivated>),
        method("WantsDeactivation", enter<kWantsDeactivation>),
        method("DisableDeactivation", enter<kDisableDeactivation>),
        method("DisableSimulation", enter<kDisableSimulation>),
        method("GetActivationState", SoftBodyGetActivationState),
        method("SetMass", SoftBodySetMass),
        method("ClearForces", SoftBodyClearForces),
        method("AddForce", SoftBodyAddForce),
        method("SetForce", SoftBodySetForce),
        method("GetForce", SoftBodyGetForce),
        method("ClearVelocities", SoftBodyClearVelocities),
        method("AddVelocity", SoftBodyAddVelocity),
        method("SetVelocity", SoftBodySetVelocity),
        method("GetVelocity", SoftBodyGetVelocity),
        method("GetClosestNode", SoftBodyGetClosestNode),
        method("GetNodeInfo", SoftBodyGetNodeInfo),
        method("GetNumConstraintLinks", SoftBodyGetNumConstraintLinks),
        method("Restore", SoftBodyRestore),
        method("UpdateBounds", SoftBodyUpdateBounds),
        method("Update", SoftBodyUpdate),

        count("softconstraint_count", &B::constraints),
        method("AddConstraint", SoftBodyAddConstraint).expects(",SoftConstraintType"),
        method("AddPinConstraint", add<kPin>),
        method("AddAnchorConstraint", add<kAnchor>),
        method("AddLinearJointConstraint", add<kLinearJoint>),
        method("AddAngularJointConstraint", add<kAngularJoint>),
        method("GetConstraint", Constraints::find),
        method("GetConstraintAt", Constraints::get),
        method("GetConstraintIndex", Constraints::index),
        method("RemoveConstraint", SoftBodyRemoveConstraint),
        method("RemoveConstraintAt", Constraints::remove<SoftBodyRemoveConstraint>),
    },
});

static const ScriptConstant kAeroModels[] = {
    {"kVertexOneSided", kVertexOneSided},
    {"kVertexPoint", kVertexPoint},
    {"kVertexTwoSided", kVertexTwoSided},
    {"kVertexTwoSidedLiftDrag", kVertexTwoSidedLiftDrag},
    {"kFaceOnSided", kFaceOnSided},
    {"kFaceTwoSided", kFaceTwoSided},
    {"kFaceTwoSidedLiftDrag", kFaceTwoSidedLiftDrag},
};
static const ScriptConstant kRigidSoftCollisions[] = {
    {"kRigidSoftDisabled", kRigidSoftDisabled},
    {"kRigidSoftSDF", kRigidSoftSDF},
    {"kRigidSoftClusters", kRigidSoftClusters},
};
static const ScriptConstant kBendingConstraints[] = {
    {"kDoNotUse", kDoNotUse},
    {"kOptimized", kOptimized},
    {"kRegular", kRegular},
};

static const ScriptGroup kGroups[] = {
    {"_kBendingConstraints", "BendingConstraints", kBendingConstraints},
    {"_kAeroModel", "AeroModel", kAeroModels},
    {"_kRigidSoftCollision", "RigidSoftCollision", kRigidSoftCollisions},
};
static const ScriptClass kClasses[] = {script_class<SoftBody>("SoftBody", kSoftBody)};

extern const ScriptModule kSoftBodyModule = {.name = "SoftBody", .classes = kClasses, .groups = kGroups};
