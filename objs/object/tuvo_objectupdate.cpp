#include "objs/object/tuvo_objectupdate.h"

#include "objs/base/tuvo_profiler.h"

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

// False while the bounds still are those of the box.
static bool set_box(Object *object, const ObjectBox &box) {
    if (EqualBits(object->box, box)) return false;
    object->box = box;
    return true;
}

void ObjectSetShape(Object *object, const LocalBounds &shape) {
    if (set_box(object, {ObjectBox::kShape, shape.center, shape.size})) {
        BoundsTransform(&object->bounds, shape, object->model_matrix);
    }
}

// The corners of these boxes are listed from the lowest on, those of shapes from the highest.
static void set_range(Object *object, vec3 size, vec3 center) {
    BoundsSetBox(&object->bounds, BBoxTransform(center, -size, mat4_normalize(object->model_matrix)));
}

void ObjectSetRange(Object *object, vec3 size, vec3 center) {
    if (set_box(object, {ObjectBox::kRange, center, size})) set_range(object, size, center);
}

void ObjectSetScaleBox(Object *object) {
    if (set_box(object, {ObjectBox::kScale})) set_range(object, mat4_get_scl(object->model_matrix), {});
}

static void update_bounds(Object *object, bool full_update) {
    if (object->kind->update_bounds) {
        object->kind->update_bounds(object, object->data.record, full_update);
    } else {
        ObjectSetScaleBox(object);
    }
}

void ObjectUpdateBounds(Object *object, bool full_update) {
    ProfilerZone zone("ObjectUpdateBounds");
    object->box.space = ObjectBox::kUnknown;
    update_bounds(object, full_update);
}

static void place(Object *object) {
    const mat4 &basis = object->transform.basis_matrix;
    mat4 model = object->root ? mat4_mul(object->root->model_matrix, basis) : basis;
    if (EqualBits(model, object->model_matrix)) return;
    object->model_matrix = model;
    object->box.space = ObjectBox::kUnknown;
}

// False when a script freed the object meanwhile.
static bool update_one(Object *object, bool with_bounds) {
    ProfilerZone zone("ObjectUpdate");
    bool is_first = !(object->flags & kObjectCreated);
    if (is_first) {
        ObjectRaise(object, kOnCreate);
        if (object->freed) return false;
        ++object->handler.hold; // the object hears of nothing else before it is there
    }

    vec3 start = mat4_get_loc(object->model_matrix);
    if (is_first || (object->flags & (kObjectVisible | kObjectSticky)) == kObjectVisible) {
        place(object);
        if (with_bounds || is_first) update_bounds(object, true);
    }
    if (object->kind->update) object->kind->update(object, object->data.record);

    if (is_first) {
        --object->handler.hold;
        object->flags |= kObjectCreated;
    } else {
        vec3 way = mat4_get_loc(object->model_matrix) - start;
        if (object->acceleration != way) object->acceleration = way;
        ObjectRaise(object, kOnUpdate);
    }
    return !object->freed;
}

static void update(Object *object, bool with_bounds) {
    if (!update_one(object, with_bounds)) return;
    for (size_t i = 0; i < object->attachments.count; ++i) update(object->attachments[i], with_bounds);
}

void ObjectUpdate(Object *object, bool with_bounds) {
    RefHold hold;
    update(object, with_bounds);
}
