// Where objects are and how much space they take: their matrices and world bounds.
//
// An object that stands still costs a comparison. Nobody reports a change: scripts write into matrices
// through views, and animation writes straight into fields, so every update compares what an object's
// placement and bounds follow from with what they were made from.
#pragma once

#include "objs/object/tuvo_object.h"

#include <cstring>

// After a change of location, rotation or scale: the basis matrix follows.
void ObjectUpdateBasis(Object *object);
void ObjectSetBasis(Object *object, mat4 matrix); // and location, rotation and scale from it

// While it is held, the next matrix that the object of this uid is given becomes this one. So scripts find a
// copy where it belongs, though its text places it where the original was.
struct ObjectPlacement {
    ObjectPlacement(uint32_t uid, const mat4 &basis);
    ~ObjectPlacement();
    ObjectPlacement(const ObjectPlacement &) = delete;
    ObjectPlacement &operator=(const ObjectPlacement &) = delete;

    uint32_t uid;
    mat4 basis;
    ObjectPlacement *outer;
};

mat4 ObjectGetRootMatrix(const Object &object); // the place of what it hangs from; it must have a parent
// The same, where the parent will be once it has followed its own.
mat4 ObjectFindRootMatrix(const Object &object);
// The basis that has the object at a place; not finite below a parent that has shrunk to nothing.
mat4 ObjectGetBasisAt(const Object &object, const mat4 &place);
void ObjectPlace(Object *object); // the model matrix, from the basis and the parent's
// For those who can't wait for the next update: the place that the object will have then, though it, or what
// it hangs from, has been moved since the last one. What is hidden has no update, and a place all the same.
mat4 ObjectFindPlace(const Object &object);
// The same for whoever takes it as a new basis: without what constraints add to it, as they will do so again.
// What they hold elsewhere stays there when they let go.
mat4 ObjectFindOwnPlace(const Object &object);
// What its constraints would make of a place. They don't remember that they were asked.
mat4 ObjectTryConstraints(const Object &object, mat4 place);
void ObjectStayBehind(Object *object); // it is hidden, and doesn't go along with what it hangs from
void ObjectSetModel(Object *object, const mat4 &matrix); // until the next update, for what isn't placed so
// Location, rotation and scale from a place in the world, which something else than the basis has made.
void ObjectFollowPlace(Object *object, const mat4 &place);
inline void ObjectFollowModel(Object *object) { ObjectFollowPlace(object, object->model_matrix); }
// The same from where its body has gone since its latest update. Who then changes one of them leaves the
// others to the body: a hero walks on, though a script turns him in every frame.
void ObjectCatchUp(Object *object);

// Since its bounds were made, by whoever wrote the matrix.
inline bool ObjectHasMoved(const Object &object) {
    return object.box.space == ObjectBox::kUnknown ||
           memcmp(&object.box.matrix, &object.model_matrix, sizeof(mat4)) != 0;
}

// One of these ends every kind's update_bounds.
void ObjectSetShape(Object *object, const LocalBounds &shape); // in the object's own space
void ObjectSetRange(Object *object, vec3 size, vec3 center);   // turned as the object is, but in world units
void ObjectSetScaleBox(Object *object);                        // as large as its scale
void ObjectSetWorldBox(Object *object, vec3 min, vec3 max);    // not turned, for what moves by itself
void ObjectSetPlacedBox(Object *object, const LocalBounds &box, mat4 place); // in the world, of its own
