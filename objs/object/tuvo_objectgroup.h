// Objects of one scene that are chosen, shown and tracked together. An object is in one group at most. A
// group may have a grid, which brings its objects into the scene and takes them out again; see
// objs/scene/tuvo_objectgrid.h.
#pragma once

#include "objs/base/tuvo_membership.h"
#include "objs/object/tuvo_scene.h"

struct ObjectGrid;

struct ObjectGroup : Named {
    Scene *scene = nullptr;         // owner
    vec4 color;                     // for tools
    List<Object, uint16_t> objects; // those that are there now
    ObjectGrid *grid = nullptr;
};

using ObjectGroupMembers = Membership<&ObjectGroup::objects, &Object::group>;

ObjectGroup *SceneAddObjectGroup(Scene *scene, const char *text); // "name" or "name@uid"; null for no room
bool SceneRemoveObjectGroup(Scene *scene, ObjectGroup *group);    // null removes all

void ObjectGroupRename(ObjectGroup *group, const char *name); // to the nearest that is free in its scene

// The object leaves the group that it was in, and comes last. False for one of another scene, and for one of
// whose uid the group's grid has another. The grid stores it, so that it may leave the scene.
bool ObjectGroupAddObject(ObjectGroup *group, Object *object);
bool ObjectGroupRemoveObject(ObjectGroup *group, Object *object); // null removes all

ObjectGrid *ObjectGroupAddGrid(ObjectGroup *group); // or the one that it has
bool ObjectGroupRemoveGrid(ObjectGroup *group);     // the members stay

ObjectGrid *ObjectGridNew(ObjectGroup *group);
void ObjectGridFree(ObjectGrid *grid);
bool ObjectGridHasObject(const ObjectGrid &grid, uint32_t uid);
// Files the object and stores it, after which it leaves its scene. It stays there when it was stored before,
// and when it couldn't come back: a line in the log tells why.
void ObjectGridAddObject(ObjectGrid *grid, Object *object);
// From the cells only: the object stays where it is, and so does its file.
bool ObjectGridRemoveObject(ObjectGrid *grid, uint32_t uid);
void ObjectGridForgetViewer(Object *viewer); // all grids of its scene do
