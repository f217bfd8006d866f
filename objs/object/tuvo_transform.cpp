#include "objs/object/tuvo_transform.h"

#include "objs/base/tuvo_ref.h"

#include <vector>

void TransformCompose(Transform *transform, bool is_quaternion) {
    vec4 rotation = transform->rotation;
    transform->basis_matrix =
        is_quaternion ? mat4_set_loc_quat_scl(transform->location, Vec4ToQuat(rotation), transform->scale)
                      : mat4_set_loc_rot_scl(transform->location, Vec4ToVec3(rotation), transform->scale);
}

void TransformDecompose(Transform *transform, bool is_quaternion) {
    mat3 axes = mat4_get_mat3(transform->basis_matrix);
    vec4 rotation = transform->rotation;
    transform->location = mat4_get_loc(transform->basis_matrix);
    transform->rotation = is_quaternion ? QuatToVec4(mat3_to_quat_near(axes, Vec4ToQuat(rotation)))
                                        : Vec3ToVec4(mat3_get_rot_near(axes, Vec4ToVec3(rotation)), 0);
    transform->scale = mat3_get_scl(axes);
}

struct TransformChange {
    Ref owner;
    void (*compose)(void *owner);
};

static int passes;
static std::vector<TransformChange> changes;

TransformPass::TransformPass() { ++passes; }

TransformPass::~TransformPass() {
    if (--passes) return;
    for (const TransformChange &change : changes) {
        if (void *owner = RefGet(change.owner)) change.compose(owner);
    }
    changes.clear();
}

void TransformUpdate(void *owner, void (*compose)(void *owner)) {
    if (!passes) {
        compose(owner);
    } else if (changes.empty() || RefGet(changes.back().owner) != owner) {
        changes.push_back({RefTo(owner), compose});
    }
}
