// A World with a scene of boxes in it.
#pragma once

#include "objs/base/tuvo_run.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidbody.h"
#include "objs/physics/tuvo_world.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "tests/object_fixture.h"

struct PhysicsTest : ObjectTest {
    PhysicsTest() {
        app_run.stats.app_time = 0;
        scene.flags |= kSceneActive; // its objects have updates
        WorldNew();
    }
    ~PhysicsTest() override { WorldFree(); }

    // Half sizes. Without mass it stands still.
    Object *add_box(const char *name, vec3 place, vec3 size, float mass) {
        Object *object = add(name);
        ObjectSetBasis(object, mat4_set_loc(mat4_identity(), place));
        ObjectUpdate(object, true);
        PhysicObject *physicobject = ObjectAddPhysics(object);
        physicobject->collisionlayer_mask = physicobject->collisionlayer_filter = 1;
        PhysicObjectAddCollider(physicobject, "box", kBox)->data.box.size = size;
        if (mass) RigidBodySetMass(PhysicObjectAddRigidBody(physicobject), mass, 0.4f);
        PhysicObjectBuild(physicobject);
        WorldAddPhysicObject(app_world, physicobject);
        return object;
    }

    // Notes them as "Collide box ".
    static void listen_to(Object *object, std::initializer_list<int> events) {
        for (int event : events) ListAdd(&object->handler.callbacks, new EventCallback{event, hear});
    }

    void step(float seconds) {
        app_run.stats.app_time += seconds;
        WorldUpdate(app_world);
        UpdatePass().update(scene.objects);
    }
};
