#include "objs/object/tuvo_objectplace.h"

#include "objs/object/tuvo_bone.h"
#include "objs/object/tuvo_scenetree.h"

static bool is_quaternion(const Object &object) { return object.flags & kObjectQuaternion; }

static void compose(void *object) {
    Object &owner = *static_cast<Object *>(object);
    TransformCompose(&owner.transform, is_quaternion(owner));
    owner.transform.is_ahead = true;
    owner.transform.is_taken = false;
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
    object->transform.is_taken = false;
    if (object->physicobject) PhysicObjectTakeNews(object->physicobject); // the matrix is newer
    TransformDecompose(&object->transform, is_quaternion(*object));
}

static mat4 get_root_matrix(const Object &object, const mat4 &root) {
    return object.root_bone ? mat4_mul(root, object.root_bone->pose_matrix) : root;
}

mat4 ObjectGetRootMatrix(const Object &object) { return get_root_matrix(object, object.root->model_matrix); }

mat4 ObjectGetBasisAt(const Object &object, const mat4 &place) {
    return object.root ? mat4_mul(mat4_inverse(ObjectGetRootMatrix(object)), place) : place;
}

void ObjectPlace(Object *object) {
    const mat4 &basis = object->transform.basis_matrix;
    ObjectSetModel(object, object->root ? mat4_mul(ObjectGetRootMatrix(*object), basis) : basis);
    object->transform.is_held = false;
}

static const mat4 *get_free_place(const Object &object) {
    bool has_been_put = object.transform.is_ahead || !object.physicobject;
    return has_been_put ? nullptr : PhysicObjectGetFreePlace(object.physicobject);
}

// The next update will place it elsewhere, or what it hangs from.
static bool is_late(const Object &object) {
    if (object.flags & kObjectSticky && object.flags & kObjectCreated) return false;
    if (object.transform.is_ahead) return true;
    return object.root && !get_free_place(object) && is_late(*object.root);
}

static bool goes_along(const Object &object) {
    return object.root && !(object.flags & kObjectSticky) && !get_free_place(object);
}

// Only its parent moves it, which may have been updated already while its own turn is yet to come.
static bool follows(const Object &object) {
    return goes_along(object) && !object.transform.is_held && !ObjectIsConstrained(object);
}

// What constraints held elsewhere, and have let go since the last update, hangs where it was seen.
static mat4 get_basis(const Object &object) {
    const Transform &own = object.transform;
    if (!object.root || !own.is_held || own.is_ahead || ObjectIsConstrained(object)) return own.basis_matrix;
    mat4 basis = ObjectGetBasisAt(object, object.model_matrix);
    return mat4_is_finite(basis) ? basis : own.basis_matrix;
}

static mat4 find_root_matrix(const Object &object) {
    return get_root_matrix(object, ObjectFindPlace(*object.root));
}

static mat4 get_basis_place(const Object &object) {
    mat4 basis = get_basis(object);
    return object.root ? mat4_mul(find_root_matrix(object), basis) : basis;
}

mat4 ObjectFindPlace(const Object &object) {
    const mat4 *place = get_free_place(object); // constraints may show the object elsewhere
    if (place && ObjectIsConstrained(object)) return *place;
    return follows(object) || is_late(object) ? get_basis_place(object) : object.model_matrix;
}

mat4 ObjectFindRootMatrix(const Object &object) {
    // What comes from a parent that a script has moved is where the next update would have had it: so has to
    // be what it comes to.
    bool is_next = object.transform.is_taken || (follows(*object.root) && !is_late(*object.root));
    return is_next ? find_root_matrix(object) : ObjectGetRootMatrix(object);
}

static float get_way(const mat4 &from, const mat4 &to) {
    return VecDistance(mat4_get_loc(from), mat4_get_loc(to));
}

static float get_turn(const mat4 &from, const mat4 &to) {
    return VecDistance(from.r0, to.r0) + VecDistance(from.r1, to.r1) + VecDistance(from.r2, to.r2);
}

mat4 ObjectFindOwnPlace(const Object &object) {
    if (!ObjectIsConstrained(object)) return ObjectFindPlace(object);
    const mat4 *free_place = get_free_place(object);
    mat4 own = free_place ? *free_place : get_basis_place(object);
    mat4 once = ObjectTryConstraints(object, own), twice = ObjectTryConstraints(object, once);
    mat4 seen = is_late(object) ? once : object.model_matrix;
    // What they hold stays there when they are asked again, and what they add to goes further. What they
    // leave alone is the object's own.
    auto adds = [&](auto distance) { return distance(once, twice) >= 0.001f * distance(own, once); };
    mat4 place = adds(get_turn) ? own : seen;
    place.r3 = adds(get_way) ? own.r3 : seen.r3;
    return place;
}

void ObjectStayBehind(Object *object) {
    if (goes_along(*object)) object->transform.is_ahead = true;
}

void ObjectSetModel(Object *object, const mat4 &matrix) {
    bool has_moved = mat4_get_loc(object->model_matrix) != mat4_get_loc(matrix);
    object->model_matrix = matrix;
    object->transform.is_ahead = object->transform.is_taken = false;
    if (has_moved) ObjectReportPlace(object);
}

void ObjectFollowPlace(Object *object, const mat4 &place) {
    mat4 local = ObjectGetBasisAt(*object, place);
    static constexpr float kRounding = 1e-5f; // by the simulation
    if (mat4_is_finite(local)) TransformFollow(&object->transform, local, is_quaternion(*object), kRounding);
}

void ObjectCatchUp(Object *object) {
    if (!object->physicobject || object->root) return; // what hangs from others is placed by them, too
    if (std::optional<mat4> place = PhysicObjectTakeNews(object->physicobject))
        ObjectFollowPlace(object, *place);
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
