#include "objs/base/tuvo_event.h"
#include "objs/constraint/tuvo_constraint.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_scene.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/sensor/tuvo_sensor.h"

#include <utility>

static void free_child(Object *object, size_t index) {
    Object *child = object->attachments[index];
    ObjectFree(child);
    // A sequence holds it, or a script in its last event frees this object.
    if (child->root == object) ObjectDetach(child);
}

static void silence(Object *object) {
    ++object->handler.hold;
    for (Object *child : object->attachments) silence(child);
}

static void free_children(Object *object) {
    List<Object, uint16_t> &children = object->attachments;
    for (size_t i = children.count; i-- > 0;) {
        if (i < children.count) free_child(object, i);
    }
    // Scripts that answer each end with a new child would go on for ever.
    while (children.count) {
        silence(children[0]);
        free_child(object, 0);
    }
}

Object *ObjectFree(Object *object) {
    if (object->flags & kObjectHeld) return object;
    if (std::exchange(object->freed, true)) return nullptr; // its last event may ask for it once more
    RefHold hold;
    ObjectRaise(object, kOnDestroy);
    free_children(object); // whose last events still find it whole

    LvmInvalidate(object);
    ObjectRemoveVariable(object, nullptr);
    ObjectRemoveSensor(object, nullptr);
    ObjectRemoveConstraint(object, nullptr);
    if (object->physicobject) PhysicObjectFree(std::exchange(object->physicobject, nullptr));
    scene_release_object(object);
    ObjectDetach(object);
    if (object->kind->free) object->kind->free(object->data.record);
    HandlerClear(&object->handler);
    AnimationFree(&object->animation);
    RefRetire(object);
    return nullptr;
}
