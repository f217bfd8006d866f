#include "objs/skeleton/tuvo_skeleton.h"
#include "wrap/tuvo_filled.h"

static const ScriptMember kJoint[] = {
    text("name", &Joint::name),
    number("parent_index", &Joint::parent_index, kReadOnly),
    copy("bind_matrix", &Joint::bind_matrix, kReadOnly),
};

static Joint *get_joint(Skeleton *skeleton, uint16_t index) {
    return index < skeleton->joints.size() ? &skeleton->joints[index] : nullptr;
}

static const ScriptMember kSkeleton[] = {
    reference("asset", &Skeleton::asset),
    reference("mesh", &Skeleton::mesh),
    count("joint_count", &Skeleton::joints),
    view("localbounds", &Skeleton::localbounds, kReadOnly),
    method("SetMesh", SkeletonSetMesh),
    method("GetJoint", SkeletonGetJoint),
    method("GetJointIndex", SkeletonGetJointIndex),
    method("RenameJoint", SkeletonRenameJoint),
    method("VerifyMesh", SkeletonVerifyMesh),
    method("GetJointAt", get_joint),
    method("AllocJoints", SkeletonAllocJoints),
    method("SetJoint", SkeletonSetJoint),
    method("CalculateLocalBounds", SkeletonCalculateLocalBounds),
};

static const ScriptClass kClasses[] = {
    script_class<Joint>("Joint", kJoint),
    script_class<Skeleton>("Skeleton", kSkeleton),
};

static const ScriptMember kFunctions[] = {
    method("New", SkeletonNew),
    method("SetJointData", Filled<SkeletonSetJointData>::call),
};

extern const ScriptModule kSkeletonModule = {
    .name = "Skeleton", .classes = kClasses, .functions = kFunctions};
