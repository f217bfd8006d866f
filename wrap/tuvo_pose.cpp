#include "objs/skeleton/tuvo_pose.h"
#include "objs/bind/tuvo_bind.h"

static mat4 get_matrix(Pose *pose, uint16_t bone) {
    return bone < pose->matrices.size() ? pose->matrices[bone] : mat4_identity();
}

static bool set_matrix(Pose *pose, uint16_t bone, const mat4 &matrix) {
    if (bone >= pose->matrices.size()) return false;
    pose->matrices[bone] = matrix;
    return true;
}

static const ScriptMember kPose[] = {
    count("bone_count", &Pose::matrices),
    method("GetBoneMatrix", get_matrix),
    method("SetBoneMatrix", set_matrix),
    method("Blend", PoseBlend).expects(",float const"),
};

static const ScriptClass kClasses[] = {{
    .name = "Pose",
    .type = &script_type<Pose>,
    .members = kPose,
    .destroy = [](void *copy) { static_cast<Pose *>(copy)->~Pose(); },
}};

static const ScriptMember kFunctions[] = {method("New", [] { return Pose(); })};

extern const ScriptModule kPoseModule = {.name = "Pose", .classes = kClasses, .functions = kFunctions};
