#include "objs/scene/tuvo_objectupdate.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_scope.h"
#include "objs/constraint/tuvo_constraint.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/sensor/tuvo_sensor.h"

#include <algorithm>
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

static uint64_t latest_pass;

UpdatePass::UpdatePass() : number(++latest_pass) {}

// False when a script freed the object meanwhile.
static bool update_one(Object *object, bool with_physics, bool with_bounds) {
    ProfilerZone zone("ObjectUpdate");
    bool is_first = !(object->flags & kObjectCreated);
    if (is_first) {
        // Its scene's pass leaves it at that: a script that copies its object in every OnUpdate would find no
        // end.
        object->scene_pass = latest_pass;
        ObjectRaise(object, kOnCreate);
        if (object->freed) return false;
    }
    // The object hears of nothing else before it is there.
    std::optional<Holding<uint8_t>> silence;
    if (is_first) silence.emplace(&object->handler.hold, object->handler.hold + 1);

    vec3 start = mat4_get_loc(object->model_matrix);
    if (is_first || !keeps_place(*object))
        place(object, with_physics, with_bounds || is_first);
    else
        ObjectStayBehind(object);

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

// Visits a list again when objects have moved meanwhile: one may have gone to a place that was passed
// already.
template <class Count, class Visit> static void each_object(const List<Object, Count> &objects, Visit visit) {
    uint32_t moves;
    do {
        moves = object_moves;
        for (size_t i = 0; i < objects.count; ++i) visit(objects[i]);
    } while (moves != object_moves);
}

// Visits the object and everything below it once, from the top down, until visit() gives false. The mark
// says which pass came by last: one that began inside this one counts, too.
template <class Visit>
static void each_below(Object *object, uint64_t Object::*mark, uint64_t pass, const Visit &visit) {
    if (object->*mark >= pass) return;
    object->*mark = pass;
    if (!visit(object)) return;
    each_object(object->attachments, [&](Object *child) { each_below(child, mark, pass, visit); });
}

void UpdatePass::update(const List<Object, uint32_t> &objects) {
    auto is_done = [&](const Object &object) { return object.scene_pass >= number; };
    each_object(objects, [&](Object *object) {
        if (!(object->flags & kObjectVisible)) {
            object->scene->unplaced.push_back(RefSelf(object));
            if (object->kind->hide) object->kind->hide(object->data.record);
            return;
        }
        if (!object->root || is_done(*object->root))
            each_below(object, &Object::scene_pass, number,
                       [](Object *one) { return update_one(one, true, true); });
        if (object->sensors.count) ObjectUpdateSensors(object, number);
    });
}

// With a mark of its own, for the scene's pass updates all of it nevertheless: this may leave out physics or
// bounds, or come before the parent has moved. Who updates a new object, as texts do, may still move it.
void ObjectUpdate(Object *object, bool with_bounds, bool with_physics) {
    RefHold hold;
    each_below(object, &Object::tree_pass, UpdatePass().number, [=](Object *one) {
        if (!(one->flags & kObjectCreated)) one->scene->unplaced.push_back(RefSelf(one));
        return update_one(one, with_physics, with_bounds);
    });
}

// What hangs on it stood still, too. Effects and skeletons raise events meanwhile.
static void place_shown(Object *object) {
    each_below(object, &Object::tree_pass, UpdatePass().number, [](Object *one) {
        bool is_placed = one->flags & kObjectCreated && !keeps_place(*one);
        is_placed ? place(one, true, true) : ObjectStayBehind(one);
        return !one->freed;
    });
}

// What is made meanwhile waits for the next picture: effects that copy themselves would find no end.
void ScenePlaceShown(Scene *scene) {
    size_t count = scene->unplaced.size();
    for (size_t i = 0; i < std::min(count, scene->unplaced.size()); ++i) {
        Object *object = scene->unplaced[i];
        if (!object || !(object->flags & kObjectVisible)) continue;
        scene->unplaced[i] = nullptr;
        place_shown(object);
    }
}
