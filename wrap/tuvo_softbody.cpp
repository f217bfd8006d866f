#include "objs/bind/tuvo_bind.h"
#include "objs/physics/tuvo_softconstraint.h"
#include "wrap/tuvo_listed.h"

using Constraints = Listed<&SoftBody::constraints>;

// Bullet's body gets the setting at once.
template <auto Setting, class Value> static void set(SoftBody *softbody, Value value) {
    softbody->*Setting = value;
    SoftBodyApply(softbody);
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

static void set_iterations(SoftBody *softbody, uint8_t position, uint8_t cluster, bool velocity_solver,
                           uint8_t velocity, uint8_t drift, float drift_interpolation) {
    softbody->position_iterations = position;
    softbody->cluster_iterations = cluster;
    softbody->velocity_solver = velocity_solver;
    softbody->velocity_iterations = velocity;
    softbody->drift_iterations = drift;
    softbody->drift_interpolation = drift_interpolation;
    SoftBodyApply(softbody);
}

static void set_coefficients(SoftBody *softbody, float damping, float drag, float lift, float pressure) {
    softbody->damping_coefficient = damping;
    softbody->drag_coefficient = drag;
    softbody->lift_coefficient = lift;
    softbody->pressure_coefficient = pressure;
    SoftBodyApply(softbody);
}

static void set_volume_settings(SoftBody *softbody, float conservation, float pose_matching) {
    softbody->volume_conservation = conservation;
    softbody->volume_pose_matching = pose_matching;
    SoftBodyApply(softbody);
}

static void set_rigid_collision_settings(SoftBody *softbody, float rigid_hardness, float kinetic_hardness) {
    softbody->rigid_contact_hardness = rigid_hardness;
    softbody->kinetic_contact_hardness = kinetic_hardness;
    SoftBodyApply(softbody);
}

static void set_rigid_clusters_settings(SoftBody *softbody, float rigid_hardness, float kinetic_hardness,
                                        float rigid_split, float kinetic_split) {
    softbody->clusters_rigid_contact_hardness = rigid_hardness;
    softbody->clusters_kinetic_contact_hardness = kinetic_hardness;
    softbody->clusters_rigid_impulse_split = rigid_split;
    softbody->clusters_kinetic_impulse_split = kinetic_split;
    SoftBodyApply(softbody);
}

static void set_soft_clusters_settings(SoftBody *softbody, float hardness, float split, bool self_collision) {
    softbody->clusters_soft_contact_hardness = hardness;
    softbody->clusters_soft_impulse_split = split;
    softbody->clusters_self_collision = self_collision;
    SoftBodyApply(softbody);
}

static bool set_cluster_settings(SoftBody *softbody, int32_t index, float matching, float linear,
                                 float angular, float node, float factor, float max_impulse) {
    return SoftBodySetClusterSettings(softbody, index,
                                      {matching, linear, angular, node, factor, max_impulse});
}

static ScriptMember of_clusters(const char *name, float ClusterSettings::*setting) {
    return number(name, at(&SoftBody::clusters, setting), kReadOnly);
}

static const ScriptMember kSoftBody[] = {
    reference("physicobject", &SoftBody::physicobject),
    number("default_state", &SoftBody::default_state).saved(),
    number("friction", &SoftBody::friction).then(SoftBodyApply).saved(),
    property("margin", "float", &SoftBody::margin, SoftBodySetMargin).saved(),
    number("contact_processing_threshold", &SoftBody::contact_processing_threshold).saved(),
    number("sleeping_threshold", &SoftBody::sleeping_threshold).then(SoftBodyApply).saved(),
    property("mass", "float", &SoftBody::mass, set_mass).saved(),
    property("weighted_mass", "bool", &SoftBody::weighted_mass, set_weighted_mass).saved(),
    view("anisotropic_friction", &SoftBody::anisotropic_friction).saved(),
    number("aero_model", &SoftBody::aero_model).expects("AeroModel").then(SoftBodyApply).saved(),
    live("wind_velocity", "softbody_wind_velocity", &SoftBody::wind_velocity,
         set<&SoftBody::wind_velocity, vec3>)
        .saved(),
    live("gravity", "softbody_gravity", &SoftBody::gravity, set<&SoftBody::gravity, vec3>).saved(),
    property("bending_constraints", "BendingConstraints", &SoftBody::bending_constraints,
             SoftBodyGenerateBendingConstraints)
        .saved(),
    property("randomize_constraints", "bool", &SoftBody::randomize_constraints, SoftBodyRandomizeConstraints)
        .saved(),
    number("anchor_hardness", &SoftBody::anchor_hardness).then(SoftBodyApply).saved(),
    number("revision", &SoftBody::revision),
    mean<SoftBodyGetForce, &SoftBody::force, SoftBodySetForce>("force", "softbody_force"),
    mean<SoftBodyGetVelocity, &SoftBody::velocity, SoftBodySetVelocity>("velocity", "softbody_velocity"),

    number("position_iterations", &SoftBody::position_iterations, kReadOnly),
    number("cluster_iterations", &SoftBody::cluster_iterations, kReadOnly),
    number("velocity_iterations", &SoftBody::velocity_iterations, kReadOnly),
    number("drift_iterations", &SoftBody::drift_iterations, kReadOnly),
    number("drift_interpolation", &SoftBody::drift_interpolation, kReadOnly),
    method("SetIterations", set_iterations),
    number("damping_coefficient", &SoftBody::damping_coefficient, kReadOnly),
    number("drag_coefficient", &SoftBody::drag_coefficient, kReadOnly),
    number("lift_coefficient", &SoftBody::lift_coefficient, kReadOnly),
    number("pressure_coefficient", &SoftBody::pressure_coefficient, kReadOnly),
    method("SetCoefficients", set_coefficients),
    number("volume_conservation", &SoftBody::volume_conservation, kReadOnly),
    number("volume_pose_matching", &SoftBody::volume_pose_matching, kReadOnly),
    method("SetVolumeSettings", set_volume_settings),
    method("SetPose", SoftBodySetPose),
    method("SetPhysicMaterial", SoftBodySetPhysicMaterial),
    method("SetBendingConstraintPhysicMaterial", SoftBodySetBendingConstraintPhysicMaterial),

    number("rigid_collision_type", &SoftBody::rigid_collision_type, kReadOnly),
    method("SetRigidCollisionType", SoftBodySetRigidCollisionType).expects("RigidSoftCollision const"),
    number("rigid_contact_hardness", &SoftBody::rigid_contact_hardness, kReadOnly),
    number("kinetic_contact_hardness", &SoftBody::kinetic_contact_hardness, kReadOnly),
    method("SetRigidCollisionSettings", set_rigid_collision_settings),
    number("clusters_rigid_contact_hardness", &SoftBody::clusters_rigid_contact_hardness, kReadOnly),
    number("clusters_kinetic_contact_hardness", &SoftBody::clusters_kinetic_contact_hardness, kReadOnly),
    number("clusters_rigid_impulse_split", &SoftBody::clusters_rigid_impulse_split, kReadOnly),
    number("clusters_kinetic_impulse_split", &SoftBody::clusters_kinetic_impulse_split, kReadOnly),
    method("SetRigidClustersCollisionSettings", set_rigid_clusters_settings),
    method("SetSoftCollisionType", SoftBodySetSoftCollisionType),
    number("soft_contact_hardness", &SoftBody::soft_contact_hardness, kReadOnly),
    method("SetSoftCollisionSettings", set<&SoftBody::soft_contact_hardness, float>),
    number("clusters_soft_contact_hardness", &SoftBody::clusters_soft_contact_hardness, kReadOnly),
    number("clusters_soft_impulse_split", &SoftBody::clusters_soft_impulse_split, kReadOnly),
    method("SetSoftClustersCollisionSettings", set_soft_clusters_settings),

    number("clusters_generation", &SoftBody::clusters_generation, kReadOnly),
    number("clusters_refine_pass", &SoftBody::clusters_refine_pass, kReadOnly),
    method("BuildClusters", SoftBodyBuildClusters),
    of_clusters("clusters_matching", &ClusterSettings::matching),
    of_clusters("clusters_linear_damping", &ClusterSettings::linear_damping),
    of_clusters("clusters_angular_damping", &ClusterSettings::angular_damping),
    of_clusters("clusters_node_damping", &ClusterSettings::node_damping),
    of_clusters("clusters_self_collision_impulse_factor", &ClusterSettings::self_collision_impulse_factor),
    of_clusters("clusters_self_max_collision_impulse", &ClusterSettings::self_max_collision_impulse),
    method("SetClusterSettings", set_cluster_settings),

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

    count("softconstraint_count", &SoftBody::constraints),
    method("AddConstraint", SoftBodyAddConstraint).expects(",char const *,SoftConstraintType"),
    method("AddPinConstraint", add<kPin>),
    method("AddAnchorConstraint", add<kAnchor>),
    method("AddLinearJointConstraint", add<kLinearJoint>),
    method("AddAngularJointConstraint", add<kAngularJoint>),
    method("GetConstraint", Constraints::find),
    method("GetConstraintAt", Constraints::get),
    method("GetConstraintIndex", Constraints::index),
    method("RemoveConstraint", SoftBodyRemoveConstraint),
    method("RemoveConstraintAt", Constraints::remove<SoftBodyRemoveConstraint>),
};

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
