#include "objs/object/tuvo_bone.h"
#include "wrap/tuvo_constraints.h"
#include "wrap/tuvo_transform.h"

using Attachments = Listed<&Bone::attachments>;

// Before the matrix, which the rotation is taken from.
static void save_rotation_mode(const Bone *bone, LuaText *text) {
    if (!(bone->flags & kBoneQuaternion)) LuaTextPrint(text, "bon.flags=-%d\n", kBoneQuaternion);
}

static const std::vector<ScriptMember> kBone =
    add_constraints<Bone, BoneAddConstraint, BoneRemoveConstraint>({
        reference("skeletalmesh", &Bone::skeletalmesh),
        reference("physicobject", &Bone::physicobject),
        count("attachment_count", &Bone::attachments),
        copy("skin_matrix", &Bone::skin_matrix, kReadOnly),
        flags("flags", &Bone::flags).saved(save_rotation_mode),
        transform_part<&Transform::location, Bone, BoneUpdateBasis>("location", "bone_location"),
        transform_part<&Transform::rotation, Bone, BoneUpdateBasis>("rotation", "bone_rotation"),
        transform_part<&Transform::scale, Bone, BoneUpdateBasis>("scale", "bone_scale"),
        script_with_setter(view("basis_matrix", at(&Bone::transform, &Transform::basis_matrix)),
                           BoneDecomposeBasis)
            .expects("mat4 *")
            .saved(),
        bit<kBoneSelected>("selected", &Bone::flags).saved(),
        bit<kBoneVisible>("visible", &Bone::flags).saved(),
        view("pose_matrix", &Bone::pose_matrix),
        method("AddPhysics", BoneAddPhysics),
        method("RemovePhysics", BoneRemovePhysics),
        method("GetAttachment",
               [](Bone *bone, const char *name) { return ObjectGetAttachment(bone->attachments, name); }),
        method("GetAttachmentAt", Attachments::get),
        method("GetAttachmentIndex", Attachments::index),
    });

static const ScriptClass kClasses[] = {script_class<Bone>("Bone", kBone)};

extern const ScriptModule kBoneModule = {.name = "Bone", .classes = kClasses};
