#include "objs/object/tuvo_objectplace.h"

#include "objs/object/tuvo_bone.h"
#include "objs/object/tuvo_scenetree.h"

static bool is_quaternion(const Object &object) { return object.flags & kObjectQuaternion; }

static void compose(void *object) {
    Object &owner = *static_cast<Object *>(object);
    TransformCompose(&owner.transform, is_quaternion(owner));
    owner.transform.is_ahead = true;
    if (owner.physicobject) PhysicObjectFollow(owner.physicobject);
}

void ObjectUpdateBasis(Object *object) { TransformUpdate(&object->transform, object, compose); }

static ObjectPlacement *placement;

ObjectPlacement::ObjectPlacement(uint32_t uid, const mat4 &basis) : uid(uid), basis(basis), outer(placement) {
    placement = this;
}

ObjectPlacement::~ObjectPlacement() { placement = outer; }

void ObjectSetBasis(Object *object, mat4 matrix) {
    if (placement && placement->uid == object->uid) {
        matrix = placement->basis;
        placement->uid = 0;
    }
    object->transform.basis_matrix = matrix;
    object->transform.is_ahead = true;
    TransformDecompose(&object->transform, is_quaternion(*object));
}

mat4 ObjectGetRootMatrix(const Object &object) {
    const mat4 &root = object.root->model_matrix;
    return object.root_bone ? mat4_mul(root, object.root_bone->pose_matrix) : root;
}

void ObjectPlace(Object *object) {
    const mat4 &basis = object->transform.basis_matrix;
    ObjectSetModel(object, object->root ? mat4_mul(ObjectGetRootMatrix(*object), basis) : basis);
}

static const mat4 *get_free_place(const Object &object) {
    bool has_been_put = object.transform.is_ahead || !object.physicobject;
    return has_been_put ? nullptr : PhysicObjectGetFreePlace(object.physicobject);
}

// The next update will place it elsewhere, or what it hangs from. What is hidden has none, and stays behind
// when that moves.
static bool is_late(const Object &object) {
    if (object.transform.is_ahead) return true;
    if (!object.root || get_free_place(object)) return false;
    bool stands_still = !(object.flags & (kObjectVisible | kObjectSticky));
    return stands_still || is_late(*object.root);
}

static mat4 find_place(const Object &object, bool with_constraints) {
    bool is_constrained = ObjectIsConstrained(object); // and may be shown elsewhere than its body is
    if (const mat4 *place = get_free_place(object)) return is_constrained ? *place : object.model_matrix;
    // What was hidden hasn't gone along with what it hangs from.
    bool needs_basis = is_constrained ? !with_constraints : object.root && !(object.flags & kObjectSticky);
    if (!needs_basis && !is_late(object)) return object.model_matrix;
    const mat4 &basis = object.transform.basis_matrix;
    if (!object.root) return basis;
    mat4 root = ObjectFindPlace(*object.root);
    if (object.root_bone) root = mat4_mul(root, object.root_bone->pose_matrix);
    return mat4_mul(root, basis);
}

mat4 ObjectFindPlace(const Object &object) { return find_place(object, true); }
mat4 ObjectFindOwnPlace(const Object &object) { return find_place(object, false); }

void ObjectSetModel(Object *object, const mat4 &matrix) {
    bool has_moved = mat4_get_loc(object->model_matrix) != mat4_get_loc(matrix);
    object->model_matrix = matrix;
    object->transform.is_ahead = false;
    if (has_moved) ObjectReportPlace(object);
}

void ObjectFollowPlace(Object *object, const mat4 &place) {
    mat4 local = object->root ? mat4_mul(mat4_inverse(ObjectGetRootMatrix(*object)), place) : place;
    if (mat4_is_finite(local)) TransformFollow(&object->transform, local, is_quaternion(*object));
}

// False while the bounds still are those of the box.
static bool set_box(Object *object, ObjectBox::Space space, vec3 center, vec3 size) {
    ObjectBox *box = &object->box;
    if (box->space == space && box->center == center && box->size == size && !ObjectHasMoved(*object))
        return false;
    *box = {space, center, size, object->model_matrix};
    ObjectReportPlace(object);
    return true;
}

void ObjectSetShape(Object *object, const LocalBounds &shape) {
    if (set_box(object, ObjectBox::kShape, shape.center, shape.size)) {
        BoundsTransform(&object->bounds, shape, object->model_matrix);
    }
}

// The corners of these boxes are listed from the lowest on, those of shapes from the highest.
static void set_range(Object *object, vec3 size, vec3 center) {
    BoundsSetBox(&object->bounds, BBoxTransform(center, -size, mat4_normalize(object->model_matrix)));
}

void ObjectSetRange(Object *object, vec3 size, vec3 center) {
    if (set_box(object, ObjectBox::kRange, center, size)) set_range(object, size, center);
}

void ObjectSetScaleBox(Object *object) {
    if (set_box(object, ObjectBox::kScale, {}, {})) set_range(object, mat4_get_scl(object->model_matrix), {});
}

void ObjectSetPlacedBox(Object *object, const LocalBounds &box, mat4 place) {
    object->box.space = ObjectBox::kUnknown;
    BoundsSetBox(&object->bounds, BBoxTransform(box.center, -box.size, place));
    ObjectReportPlace(object);
}

void ObjectSetWorldBox(Object *object, vec3 min, vec3 max) {
    LocalBounds box;
    BoundsSetExtent(&box, min, max);
    ObjectSetPlacedBox(object, box, mat4_identity());
}
