#include "objs/constraint/tuvo_constraint.h"

#include "objs/base/tuvo_rename.h"
#include "objs/base/tuvo_run.h"
#include "objs/base/tuvo_scope.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_objectplace.h"

#include <algorithm>
#include <optional>

static Constraint *constraint_new(Object *object, Bone *bone, const char *text, ConstraintType type) {
    Constraint *constraint = new Constraint;
    utils_parse_name_uid(constraint, text);
    constraint->object = object;
    constraint->bone = bone;
    constraint->part_index = bone ? bone->index : -1;
    constraint->data.type = type;
    if (size_t(type) >= constraint_kinds.size()) return constraint;
    constraint->kind = &constraint_kinds[size_t(type)];
    constraint->data.settings = constraint->kind->settings->make();
    return constraint;
}

Constraint::~Constraint() {
    if (data.settings) kind->settings->free(data.settings);
}

void ConstraintFree(Constraint *constraint) {
    if (constraint->data.settings)
        LvmInvalidatePointer(constraint->data.settings, constraint->kind->settings->size);
    RefFree(constraint);
}

Constraint *ObjectAddConstraint(Object *object, const char *text, ConstraintType type) {
    return ListAddOwned(&object->constraints, constraint_new(object, nullptr, text, type), ConstraintFree);
}

Constraint *BoneAddConstraint(Bone *bone, const char *text, ConstraintType type) {
    Object *object = BoneGetObject(*bone);
    return ListAddOwned(&bone->constraints, constraint_new(object, bone, text, type), ConstraintFree);
}

bool ObjectRemoveConstraint(Object *object, Constraint *constraint) {
    return ListFree(&object->constraints, constraint, ConstraintFree);
}

bool BoneRemoveConstraint(Bone *bone, Constraint *constraint) {
    return ListFree(&bone->constraints, constraint, ConstraintFree);
}

void ConstraintSetName(Constraint *constraint, const char *name) {
    const Bone *bone = constraint->bone;
    ListRename(constraint, name, bone ? bone->constraints : constraint->object->constraints);
}

static bool is_flat(mat3 axes) { return VecIsZero(axes.r0) || VecIsZero(axes.r1) || VecIsZero(axes.r2); }

// As location, rotation and scale make it. Most often it is that already. What is flat stays as it is: no
// rotation follows from its rows.
static mat4 without_shear(const mat4 &matrix) {
    mat3 axes = mat4_get_mat3(matrix);
    if (!mat3_has_right_angles(axes) && !is_flat(axes))
        axes = mat3_set_scl(QuatToMat3(mat3_to_quat(mat4_get_axes(matrix))), mat3_get_scl(axes));
    return mat3_to_mat4(axes, matrix.r3);
}

mat4 constraint_blend(const mat4 &from, const mat4 &to, float influence) {
    mat4 goal = without_shear(to);
    return influence == 1 ? goal : TransformBlend(without_shear(from), goal, influence);
}

static bool is_mirrored(const mat4 &matrix) { return mat4_get_scl(matrix).x < 0; }

static mat4 evaluate_bone(Constraint *constraint, bool is_local) {
    const mat4 &object = constraint->object->model_matrix;
    mat4 &pose = constraint->bone->pose_matrix;
    ConstraintPass pass = {constraint, is_local ? pose : mat4_mul(object, pose)};
    mat4 wanted = constraint->kind->step(pass);
    if (constraint->data.type == ConstraintType::kInverseKinematics) return wanted;
    mat4 matrix = constraint_blend(pass.matrix, wanted, constraint->influence);
    if (!is_local) {
        vec3 scl = VecMap([](float x) { return std::fabs(x); }, mat4_get_scl(object));
        // Some kinds turn mirrored axes round; the bone stays as it was.
        if (is_mirrored(matrix) != is_mirrored(pass.matrix)) scl = -scl;
        matrix = mat4_mul(mat4_inverse(object), mat4_set_scl(matrix, scl));
        if (!mat4_is_finite(matrix)) return pose; // the object has shrunk to nothing
    }
    return pose = matrix;
}

// What it makes of its object's place. In its parent's space it begins with the basis again.
static mat4 evaluate_object(Constraint *constraint, const mat4 &basis, const mat4 &place) {
    const ConstraintKind &kind = *constraint->kind;
    const Object &object = *constraint->object;
    bool is_local = object.root && kind.is_local && kind.is_local(constraint->data.settings);
    ConstraintPass pass = {constraint, is_local ? basis : place};
    mat4 matrix = constraint_blend(pass.matrix, kind.step(pass), constraint->influence);
    return is_local ? mat4_mul(ObjectGetRootMatrix(object), matrix) : matrix;
}

mat4 ConstraintEvaluate(Constraint *constraint) {
    const ConstraintKind *kind = constraint->kind;
    Object *object = constraint->object;
    if (!kind) return constraint->bone ? constraint->bone->pose_matrix : object->model_matrix;
    if (constraint->bone)
        return evaluate_bone(constraint, kind->is_local && kind->is_local(constraint->data.settings));
    if (constraint->data.type != ConstraintType::kInverseKinematics) {
        ObjectSetModel(object,
                       evaluate_object(constraint, object->transform.basis_matrix, object->model_matrix));
        object->transform.is_held = true;
    }
    return object->model_matrix;
}

static bool is_enabled(const Constraint *constraint) { return constraint->flags & kConstraintEnabled; }

bool ObjectIsConstrained(const Object &object) {
    return std::any_of(object.constraints.begin(), object.constraints.end(), is_enabled);
}

mat4 ObjectTryConstraints(const Object &object, mat4 place) {
    if (!ObjectIsConstrained(object)) return place;
    // They find what they would in an update: the object and its parent in their places, and time that
    // passes.
    Holding<float> time(&app_run.stats.delta_time, 0.02f);
    std::optional<Holding<mat4>> root;
    if (object.root) root.emplace(&object.root->model_matrix, ObjectFindPlace(*object.root));
    mat4 basis = ObjectGetBasisAt(object, place);
    if (!mat4_is_finite(basis)) basis = object.transform.basis_matrix; // the parent has shrunk to nothing
    for (Constraint *constraint : object.constraints) {
        if (!is_enabled(constraint) || !constraint->kind) continue;
        const SettingsClass &settings = *constraint->kind->settings;
        void *kept = std::exchange(constraint->data.settings, settings.make());
        settings.copy(constraint->data.settings, kept);
        Object *owner = constraint->object;
        Holding<mat4> model(&owner->model_matrix, place);
        Holding<vec3> acceleration(&owner->acceleration, owner->acceleration);
        place = evaluate_object(constraint, basis, place);
        settings.free(std::exchange(constraint->data.settings, kept));
    }
    return place;
}

void ObjectEvaluateConstraints(Object *object, bool after_physics) {
    uint32_t wanted = kConstraintEnabled;
    if (after_physics) wanted |= kConstraintAfterPhysics;
    for (Constraint *constraint : object->constraints) {
        if ((constraint->flags & (kConstraintEnabled | kConstraintAfterPhysics)) == wanted)
            ConstraintEvaluate(constraint);
    }
}

void ConstraintsWriteLua(const List<Constraint> &constraints, const char *owner, LuaText *text) {
    for (const Constraint *constraint : constraints) {
        std::string kind = ',' + std::to_string(int(constraint->data.type));
        LuaTextAdd(text, "cst", std::string(owner) + ":AddConstraint", *constraint, kind);
        ScriptSave(text, "cst", constraint);
        if (!constraint->kind) continue;
        LuaTextLocal(text, "dat", "cst.data.%s", constraint->kind->member);
        script_save_record(text, "dat", *constraint->kind->settings->type, constraint->data.settings);
    }
}
