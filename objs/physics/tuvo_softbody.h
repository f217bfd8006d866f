// Makes the mesh of a dynamic mesh's object soft: its points are simulated, held together by its edges, and
// the mesh is drawn as they lie. The record holds what makers set; Bullet's body gets it as soon as there is
// one.
//
// The body takes the mesh's shape when it is built. From then on the object follows it, and not the other way
// round.
#pragma once

#include "objs/physics/tuvo_physicmaterial.h"
#include "objs/physics/tuvo_rigidbody.h"

struct SoftConstraint;
struct SoftShape;

enum AeroModel : int32_t {
    kVertexOneSided,
    kVertexPoint,
    kVertexTwoSided,
    kVertexTwoSidedLiftDrag,
    kFaceOnSided,
    kFaceTwoSided,
    kFaceTwoSidedLiftDrag,
};
enum RigidSoftCollision : int32_t { kRigidSoftDisabled, kRigidSoftSDF, kRigidSoftClusters };
enum BendingConstraints : int32_t { kDoNotUse = 0, kOptimized = 2, kRegular = 4 }; // that many links long

// Clusters are groups of nodes that meet others, and hang on joints, as stiff pieces.
struct ClusterSettings {
    float matching = 0; // how stiff
    float linear_damping = 0, angular_damping = 0, node_damping = 0;
    float self_collision_impulse_factor = 0.01f, self_max_collision_impulse = 100;
};

struct SoftBody {
    PhysicObject *physicobject = nullptr; // owner
    int32_t default_state = kActive;      // of a new body
    float friction = 0.2f;
    float margin = 0.08f; // around every node
    float contact_processing_threshold = 1;
    float sleeping_threshold = 0.8f; // for the mean of its nodes' velocities
    float mass = 1;                  // of all nodes; 0 holds them where they are
    bool weighted_mass = true;       // larger faces weigh more
    vec3 anisotropic_friction = {1, 1, 1};
    int32_t aero_model = kVertexPoint;
    vec3 wind_velocity; // needs a drag; an aero_model that ends in LiftDrag feels it on both sides
    vec3 gravity;       // zero is the World's
    int32_t bending_constraints = kDoNotUse;
    AssetUse<PhysicMaterial> bending_physicmaterial;
    bool randomize_constraints = true;
    float anchor_hardness = 0.7f;

    uint8_t position_iterations = 2, cluster_iterations = 2;
    bool velocity_solver = false;
    uint8_t velocity_iterations = 1, drift_iterations = 0;
    float drift_interpolation = 1;
    float damping_coefficient = 0, drag_coefficient = 0, lift_coefficient = 0, pressure_coefficient = 0;
    float volume_conservation = 0, volume_pose_matching = 0;
    bool pose_volume = false, pose_frame = false; // what of its shape it returns to

    int32_t rigid_collision_type = kRigidSoftSDF;
    float rigid_contact_hardness = 1, kinetic_contact_hardness = 0.1f;
    float clusters_rigid_contact_hardness = 0.1f, clusters_kinetic_contact_hardness = 1;
    float clusters_rigid_impulse_split = 0.5f, clusters_kinetic_impulse_split = 0.5f;
    bool soft_collision = true, soft_clusters_collision = false, clusters_self_collision = false;
    float soft_contact_hardness = 1, clusters_soft_contact_hardness = 0.5f,
          clusters_soft_impulse_split = 0.5f;
    ClusterSettings clusters;
    uint32_t clusters_generation = 16, clusters_refine_pass = 0;

    std::vector<AssetUse<PhysicMaterial>> physicmaterials; // one for each primitive of the mesh
    List<SoftConstraint, uint16_t> constraints;
    uint32_t revision = 0;   // of the dynamic mesh that the body has its shape from
    bool is_written = false; // the mesh is drawn as the nodes lie, since the body was last restored
    vec3 force, velocity;    // what scripts asked for last: of one node, or the mean
};

SoftBody *PhysicObjectAddSoftBody(PhysicObject *physicobject); // null where there is no dynamic mesh
void SoftBodyFree(SoftBody *softbody);

// Bullet's body, or null while there is none.
SoftShape *SoftBodyGetShape(const SoftBody *softbody);
btSoftBody *SoftBodyNewShape(SoftBody *softbody); // for its PhysicObject

void SoftBodyBuild(SoftBody *softbody);                    // in the shape of the mesh, when that is a new one
void SoftBodyApply(SoftBody *softbody);                    // the settings that have no function of their own
void SoftBodyPlace(SoftBody *softbody, const mat4 &place); // at rest
void SoftBodyFollow(SoftBody *softbody); // its object goes where the body is, and the mesh looks like it
void SoftBodyUpdate(SoftBody *softbody); // only the mesh
void SoftBodyUpdateBounds(SoftBody *softbody);
bool SoftBodyRestore(SoftBody *softbody); // its shape, where it is; false for one at rest

void SoftBodySetMargin(SoftBody *softbody, float margin);
void SoftBodyUpdateMass(SoftBody *softbody, float mass, bool weighted);
void SoftBodyGenerateBendingConstraints(SoftBody *softbody, int32_t distance);
void SoftBodyRandomizeConstraints(SoftBody *softbody, bool on);
void SoftBodySetPhysicMaterial(SoftBody *softbody, uint16_t index, PhysicMaterial *physicmaterial);
void SoftBodySetBendingConstraintPhysicMaterial(SoftBody *softbody, PhysicMaterial *physicmaterial);
// After a change of these settings.
void SoftBodyUpdatePose(SoftBody *softbody);
void SoftBodyUpdateCollisions(SoftBody *softbody);
void SoftBodyBuildClusters(SoftBody *softbody);
// Of all clusters and those to come, or for an index of the one. False when there is none of it.
bool SoftBodySetClusterSettings(SoftBody *softbody, int32_t index, const ClusterSettings &settings);

// What follows needs a built body, and does nothing without one. Places and vectors are the world's. A
// negative node stands for all, and what is asked of all is their mean.
struct NodeInfo {
    vec3 location, normal, linear_velocity, force;
    float mass = 0; // 0 for one that is held
};
NodeInfo SoftBodyGetNodeInfo(const SoftBody *softbody, uint32_t node);
int32_t SoftBodyGetClosestNode(const SoftBody *softbody, vec3 place, bool local); // -1 when none is
bool SoftBodySetMass(SoftBody *softbody, uint32_t node, float mass);

PhysicMaterial *SoftBodyFindMaterial(const SoftBody *softbody, int32_t node); // of a link at the node

int32_t SoftBodyGetActivationState(const SoftBody *softbody); // kDeactivated without a body
void SoftBodyActivate(SoftBody *softbody, bool force);
void SoftBodySetActivationState(SoftBody *softbody, ActivationState state); // but by force

void SoftBodyClearForces(SoftBody *softbody);
void SoftBodyClearVelocities(SoftBody *softbody);
bool SoftBodyAddForce(SoftBody *softbody, int32_t node, vec3 force);
bool SoftBodySetForce(SoftBody *softbody, int32_t node, vec3 force);
vec3 *SoftBodyGetForce(SoftBody *softbody, int32_t node); // null without a body
bool SoftBodyAddVelocity(SoftBody *softbody, int32_t node, vec3 velocity);
bool SoftBodySetVelocity(SoftBody *softbody, int32_t node, vec3 velocity);
vec3 *SoftBodyGetVelocity(SoftBody *softbody, int32_t node);

SoftConstraint *SoftBodyAddConstraint(SoftBody *softbody, const char *text, int32_t type); // null when full
bool SoftBodyRemoveConstraint(SoftBody *softbody, SoftConstraint *constraint);             // null removes all
int32_t SoftBodyGetNumConstraintLinks(const SoftBody *softbody); // that others have to it, -1 without a body

void SoftBodyWriteLua(const SoftBody *softbody, LuaText *text); // as "sbd"
// Those that tie it to others have to wait until the text has made these.
void SoftBodyWriteConstraints(const SoftBody &softbody, LuaText *text);
void SoftBodyWriteTies(const SoftBody &softbody, LuaText *text);
