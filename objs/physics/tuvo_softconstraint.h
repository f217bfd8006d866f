// What holds a soft body, or ties it to something else. The record holds what scripts and saved text set, for
// good; once it is built it acts on Bullet's body, and looks up what it acts on at every step, so nothing it
// refers to has to tell it when Bullet's side changes.
#pragma once

#include "objs/physics/tuvo_softbody.h"

enum SoftConstraintType : int32_t { kPin, kAnchor, kLinearJoint, kAngularJoint };

struct SoftConstraintData {
    SoftConstraintType type = kPin;
    SoftConstraint *record = nullptr; // one of those below
};

struct SoftConstraint : Named {
    SoftConstraintData data;
    SoftBody *softbodyA = nullptr; // owner
    bool enabled = true;
    float draw_size = 0.03f; // for tools
    // Where it takes hold, in the space of the soft body's object; of joints see there.
    vec3 pivotA;
};

// Keeps the node next to the pivot where it is.
struct PinConstraint : SoftConstraint {
    static constexpr SoftConstraintType kType = kPin;

    int32_t node = -1;    // none until it is built
    float saved_mass = 0; // what the node gets back
};

// Ties the node next to the pivot to a point of a rigid body, or of the world.
struct AnchorConstraint : SoftConstraint {
    static constexpr SoftConstraintType kType = kAnchor;

    PhysicUser second; // the world for none
    vec3 pivotB;       // in the second body's space; without one, away from where the node was
    bool collision_between_bodies = true;
    float influence = 1; // from 1 on the node is held exactly there, below it is pulled

    int32_t node = -1;            // none until it is built
    float saved_inverse_mass = 0; // what the node gets back, 0 while it has its own
    vec3 place;                   // where the node was
};

struct SoftJoint;

// Ties the soft body's first cluster, or the whole of it, to a second body: a point to a point, or an axis to
// an axis. Without clusters a soft body only shows where it is and doesn't follow. The axes of angular joints
// are the world's as of the moment when they are set.
struct JointConstraint : SoftConstraint {
    PhysicUser second; // for none the joint has a place of its own
    vec3 pivotB;       // or the axis
    bool collision_between_bodies = true;
    float cfm = 1, erp = 1, split = 1;

    SoftJoint *joint = nullptr; // Bullet's, null until it is built
};
struct LinearJointConstraint : JointConstraint {
    static constexpr SoftConstraintType kType = kLinearJoint;
};
struct AngularJointConstraint : JointConstraint {
    static constexpr SoftConstraintType kType = kAngularJoint;
};

SoftConstraint *SoftConstraintNew(SoftBody *softbody, const char *text, int32_t type);
void SoftConstraintFree(SoftConstraint *constraint); // not out of its body's list
void SoftConstraintSetName(SoftConstraint *constraint,
                           const char *name); // to the nearest free; null for none

void SoftConstraintBuild(SoftConstraint *constraint); // again as often as one likes
void softconstraint_unlink(SoftConstraint *constraint);
bool SoftConstraintIsBuilt(const SoftConstraint &constraint);
PhysicObject *SoftConstraintGetSecond(const SoftConstraint &constraint); // null for none

bool SoftConstraintGetEnabled(const SoftConstraint *constraint); // whether it acts
void SoftConstraintSetEnabled(SoftConstraint *constraint, bool enabled);

void PinConstraintSetPivotA(PinConstraint *pin, vec3 pivot);
NodeInfo PinConstraintGetNodeInfo(const PinConstraint *pin);

void AnchorConstraintSetPivotA(AnchorConstraint *anchor, vec3 pivot);
void AnchorConstraintSetPivotB(AnchorConstraint *anchor, vec3 pivot);
void AnchorConstraintSetRigidBodyB(AnchorConstraint *anchor, RigidBody *rigidbody); // null for the world
void AnchorConstraintSetInfluence(AnchorConstraint *anchor, float influence);
NodeInfo AnchorConstraintGetNodeInfo(const AnchorConstraint *anchor);

void JointConstraintSetPivotA(JointConstraint *joint, vec3 pivot); // or the axis
void JointConstraintSetPivotB(JointConstraint *joint, vec3 pivot);
void JointConstraintSetPhysicobjectB(JointConstraint *joint, PhysicObject *physicobject);

// Anchors each node that touches a rigid body where it is; null for the other object stands for any, and of a
// skinned mesh only selected bones count. Gives how many were made.
int32_t SoftBodyAnchorContacts(SoftBody *softbody, const Object *other, float influence, bool with_static);

// For the steps of the World.
void SoftBodyPrepareContacts(SoftBody *softbody); // who may meet whom
void SoftBodyHoldAnchors(SoftBody *softbody);     // before the step is solved
bool SoftBodyIsTied(const SoftBody &softbody);    // to something that would fall without it
void SoftBodyMoveAnchors(SoftBody *softbody);     // after the nodes were placed elsewhere
