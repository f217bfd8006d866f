// Objects of one scene that are chosen, shown and tracked together. An object is in one group at most.
#pragma once

#include "objs/base/tuvo_membership.h"
#include "objs/object/tuvo_scene.h"

struct ObjectGroup : Named {
    Scene *scene = nullptr; // owner
    vec4 color;             // an editor's
    List<Object, uint16_t> objects;
};

using ObjectGroupMembers = Membership<&ObjectGroup::objects, &Object::group>;

ObjectGroup *SceneAddObjectGroup(Scene *scene, const char *text); // "name" or "name@uid"; null for no room
bool SceneRemoveObjectGroup(Scene *scene, ObjectGroup *group);    // null removes all

void ObjectGroupRename(ObjectGroup *group, const char *name); // to the nearest that is free in its scene

// The object leaves the group that it was in, and comes last. False for one of another scene.
bool ObjectGroupAddObject(ObjectGroup *group, Object *object);
bool ObjectGroupRemoveObject(ObjectGroup *group, Object *object); // null removes all
