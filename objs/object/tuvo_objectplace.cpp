#include "objs/object/tuvo_objectplace.h"

static bool is_quaternion(const Object &object) { return object.flags & kObjectQuaternion; }

static void compose(void *object) {
    Object &owner = *static_cast<Object *>(object);
    TransformCompose(&owner.transform, is_quaternion(owner));
}

void ObjectUpdateBasis(Object *object) { TransformUpdate(object, compose); }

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
    TransformDecompose(&object->transform, is_quaternion(*object));
}

void ObjectPlace(Object *object) {
    if (object->root) {
        object->model_matrix = mat4_mul(object->root->model_matrix, object->transform.basis_matrix);
    } else {
        object->model_matrix = object->transform.basis_matrix;
    }
}

// False while the bounds still are those of the box.
static bool set_box(Object *object, ObjectBox::Space space, vec3 center, vec3 size) {
    ObjectBox *box = &object->box;
    if (box->space == space && box->center == center && box->size == size && !ObjectHasMoved(*object))
        return false;
    *box = {space, center, size, object->model_matrix};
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
