// How a scene, and what comes to it later, begins to play, and how it ends.
#include "objs/animation/tuvo_anm.h"
#include "objs/fracture/tuvo_fracturedmesh.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_presence.h"
#include "objs/physics/tuvo_rigidbody.h"
#include "objs/physics/tuvo_world.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"
#include "objs/sound/tuvo_soundsource.h"

static void join_world(PhysicObject *physicobject) {
    WorldAddPhysicObject(app_world, physicobject);
    if (!physicobject || !physicobject->rigidbody) return;
    for (RigidConstraint *constraint : physicobject->rigidbody->constraints)
        WorldAddRigidConstraint(app_world, constraint);
}

static void leave_world(PhysicObject *physicobject) { WorldRemovePhysicObject(app_world, physicobject); }

template <class Visit> static void each_body(const Object &object, Visit visit) {
    if (!app_world) return;
    if (!(object.flags & kObjectWaiting)) visit(object.physicobject);
    const SkeletalMesh *mesh = ObjectGetData<SkeletalMesh>(&object);
    for (size_t i = 0; mesh && i < mesh->bones.count; ++i) visit(mesh->bones[i]->physicobject);
    const FracturedMesh *pieces = ObjectGetData<FracturedMesh>(&object);
    for (size_t i = 0; pieces && i < pieces->shards.count; ++i) visit(pieces->shards[i]->physicobject);
}

void ObjectJoinWorld(const Object &object) { each_body(object, join_world); }

static void begin(Object *object) {
    object->is_loading = false;
    AnmBegin(&object->animation);
    ObjectJoinWorld(*object);
    if (object->kind->begin) object->kind->begin(object->data.record);
}

void SceneBegin(Scene *scene) {
    RefHold hold;
    scene->is_waiting = false;
    scene->unplaced.clear(); // its text has put everything in its place
    AnmBegin(&scene->animation);
    ListWalk walk(&scene->objects);
    while (Object *object = walk.next()) begin(object);
}

// When the text was part of another one, that one has to end first. In a scene that nobody shows they wait
// on.
void SceneWelcome(SceneBuild *build) {
    RefHold hold;
    std::vector<RefOf<Object>> made = std::exchange(build->made, {});
    for (Object *object : made) {
        if (!object) continue;
        if (SceneBuild *outer = object->scene->build) {
            outer->made.push_back(RefSelf(object));
            continue;
        }
        object->is_loading = false;
        if (ObjectGetPresence(*object) > Presence::kLoaded) begin(object);
    }
}

void SceneHalt(Scene *scene) {
    for (const Object *object : scene->objects) {
        each_body(*object, leave_world);
        if (SoundSource *source = ObjectGetData<SoundSource>(object)) SoundSourceHalt(source);
    }
}
