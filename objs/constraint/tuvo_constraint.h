// Rules that place an object or a bone anew in every update: one looks at something, follows a route, stays
// within limits, reaches for a handle. The owner's list gives their order, and each works with what the one
// before it has made.
//
// A kind is a row of the table in objs/constraint/tuvo_constraintkinds.cpp. Targets are named by their uids
// and found anew each time. Where there is no target, the owner stays as it is.
//
// An arm is a chain of bones. The last one has a constraint of the kind kInverseKinematics:
//
//     cst = mesh:GetBone('hand'):AddConstraint('reach', Constraint.ConstraintType.kInverseKinematics)
//     ik = cst.data.inverse_kinematics
//     ik.target, ik.chain_length = goal.uid, 2 -- the two bones above the hand bend
//     cst.enabled = true
#pragma once

#include "objs/bind/tuvo_settingsclass.h"
#include "objs/object/tuvo_bone.h"

#include <array>

enum ConstraintFlag : uint32_t {
    kConstraintEnabled = 1,
    kConstraintAfterPhysics = 4, // of objects; the others work before the object's body has been asked
};

// The owner as a constraint finds it.
struct ConstraintPass {
    Constraint *constraint;
    mat4 matrix; // in the world, or relative to the parent where the settings say so
};

struct ConstraintKind {
    const char *name = nullptr;   // of the enumeration's member, "kTrackTo"
    const char *member = nullptr; // of the settings in scripts, "track_to"
    const SettingsClass *settings = nullptr;
    bool (*is_local)(const void *settings) = nullptr;   // null for those that always work in the world
    mat4 (*step)(const ConstraintPass &pass) = nullptr; // gives the matrix that the owner should have
};

inline constexpr int kConstraintKinds = 38; // saved scenes hold the rows' numbers: a new one is the last
extern const std::array<ConstraintKind, kConstraintKinds> constraint_kinds;

enum class ConstraintType : int32_t { kInverseKinematics = 35 }; // the row's index

struct ConstraintData {
    ConstraintType type = {};
    void *settings = nullptr; // of the kind's class
};

struct Constraint : Named {
    Object *object = nullptr; // owner, or of the bone that is
    Bone *bone = nullptr;
    int32_t part_index = -1; // the bone's
    uint32_t flags = 0;
    float influence = 1; // how much of the way the owner goes; also beyond 0 and 1
    ConstraintData data;
    const ConstraintKind *kind = nullptr; // null for a number that is none

    ~Constraint();
};

// The text is "name" or "name@uid". Null when there are 255.
Constraint *ObjectAddConstraint(Object *object, const char *text, ConstraintType type);
Constraint *BoneAddConstraint(Bone *bone, const char *text, ConstraintType type);
bool ObjectRemoveConstraint(Object *object, Constraint *constraint); // null removes all
bool BoneRemoveConstraint(Bone *bone, Constraint *constraint);
void ConstraintSetName(Constraint *constraint, const char *name); // to one that is free in its list

mat4 ConstraintEvaluate(Constraint *constraint); // gives the owner's new matrix
// Between what the owner was and what a kind has made of it, without any shear.
mat4 constraint_blend(const mat4 &from, const mat4 &to, float influence);
void ObjectEvaluateConstraints(Object *object, bool after_physics);

void ConstraintsWriteLua(const List<Constraint> &constraints, const char *owner, LuaText *text);
