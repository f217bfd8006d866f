#include "objs/scene/tuvo_objectupdate.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_scope.h"
#include "objs/constraint/tuvo_constraint.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/sensor/tuvo_sensor.h"

#include <optional>

static void update_bounds(Object *object) {
    if (object->kind->update_bounds) {
        object->kind->update_bounds(object->data.record, object);
    } else {
        ObjectSetScaleBox(object);
    }
}

void ObjectUpdateBounds(Object *object) {
    ProfilerZone zone("ObjectUpdateBounds");
    object->box.space = ObjectBox::kUnknown;
    update_bounds(object);
}

static bool keeps_place(const Object &object) {
    return (object.flags & (kObjectVisible | kObjectSticky)) != kObjectVisible;
}

static void place(Object *object, bool with_physics, bool with_bounds) {
    ObjectPlace(object);
    ObjectEvaluateConstraints(object, false);
    if (with_physics && object->physicobject) PhysicObjectUpdate(object->physicobject);
    ObjectEvaluateConstraints(object, true);
    if (!with_bounds) return;
    update_bounds(object);
    if (object->physicobject && object->physicobject->has_work)
        PhysicObjectUpdateDynamicColliders(object->physicobject);
}

// False when a script freed the object meanwhile.
static bool update_one(Object *object, bool with_physics, bool with_bounds) {
    ProfilerZone zone("ObjectUpdate");
    bool is_first = !(object->flags & kObjectCreated);
    if (is_first) {
        ObjectRaise(object, kOnCreate);
        if (object->freed) return false;
    }
    // The object hears of nothing else before it is there.
    std::optional<Holding<uint8_t>> silence;
    if (is_first) silence.emplace(&object->handler.hold, object->handler.hold + 1);

    vec3 start = mat4_get_loc(object->model_matrix);
    if (is_first || !keeps_place(*object)) place(object, with_physics, with_bounds || is_first);

    if (object->kind->update) object->kind->update(object->data.record);
    if (is_first) {
        object->flags |= kObjectCreated;
    } else {
        vec3 way = mat4_get_loc(object->model_matrix) - start;
        if (object->acceleration != way) object->acceleration = way;
        ObjectRaise(object, kOnUpdate);
    }
    return !object->freed;
}

static uint32_t latest_pass;

UpdatePass::UpdatePass() : number(++latest_pass) {}

// What a script asks for comes on top: it may leave out physics or bounds, or come before the parent moves.
// So scenes have one mark and scripts another. A pass inside another one with its mark counts for both.
using Mark = uint32_t Object::*;

static bool is_done(const Object &object, uint32_t pass, Mark latest = &Object::updated) {
    return int32_t(object.*latest - pass) >= 0;
}

// Visits a list again when objects have moved meanwhile: one may have gone to a place that was passed
// already.
template <class Count, class Visit> static void each_object(const List<Object, Count> &objects, Visit visit) {
    uint32_t moves;
    do {
        moves = object_moves;
        for (size_t i = 0; i < objects.count; ++i) visit(objects[i]);
    } while (moves != object_moves);
}

static void update(Object *object, bool with_physics, bool with_bounds, uint32_t pass,
                   Mark latest = &Object::updated) {
    if (is_done(*object, pass, latest)) return;
    object->*latest = pass;
    if (!(object->flags & kObjectCreated)) object->updated = pass; // a new one joins the next frame's
    if (!update_one(object, with_physics, with_bounds)) return;
    each_object(object->attachments,
                [&](Object *child) { update(child, with_physics, with_bounds, pass, latest); });
}

void UpdatePass::update(const List<Object, uint32_t> &objects) {
    each_object(objects, [&](Object *object) {
        object->was_hidden = !(object->flags & kObjectVisible);
        if (object->was_hidden) {
            if (object->kind->hide) object->kind->hide(object->data.record);
            return;
        }
        bool is_next = !is_done(*object, number) && (!object->root || is_done(*object->root, number));
        if (is_next) ::update(object, true, true, number);
        if (object->sensors.count) ObjectUpdateSensors(object, number);
    });
}

// What hangs on it stood still, too.
static void place_shown(Object *object) {
    object->was_hidden = false;
    if (!(object->flags & kObjectCreated) || keeps_place(*object)) return;
    place(object, true, true);
    for (Object *child : object->attachments) place_shown(child);
}

void ObjectsPlaceShown(const List<Object, uint32_t> &objects) {
    for (Object *object : objects) {
        if (object->was_hidden && object->flags & kObjectVisible) place_shown(object);
    }
}

void ObjectUpdate(Object *object, bool with_bounds, bool with_physics) {
    RefHold hold;
    update(object, with_physics, with_bounds, UpdatePass().number, &Object::asked);
}
