#include "objs/object/tuvo_objectgroup.h"

#include "objs/base/tuvo_rename.h"

static void free_group(ObjectGroup *group) {
    ObjectGroupRemoveGrid(group);
    ObjectGroupMembers::remove(group, nullptr);
    RefFree(group);
}

ObjectGroup *SceneAddObjectGroup(Scene *scene, const char *text) {
    return ListAddNamed(&scene->objectgroups, text, &ObjectGroup::scene, scene, free_group);
}

bool SceneRemoveObjectGroup(Scene *scene, ObjectGroup *group) {
    return ListFree(&scene->objectgroups, group, free_group);
}

void ObjectGroupRename(ObjectGroup *group, const char *name) {
    ListRename(group, name, group->scene->objectgroups);
}

bool ObjectGroupAddObject(ObjectGroup *group, Object *object) {
    if (!object || object->scene != group->scene || object->flags & kObjectGridViewer) return false;
    if (group->objects.count == UINT16_MAX && object->group != group) return false;
    if (object->group) ObjectGroupRemoveObject(object->group, object);
    if (!group->grid) return ObjectGroupMembers::add(group, object);
    if (ObjectGridHasObject(*group->grid, object->uid)) return false;
    ObjectGridAddObject(group->grid, object);
    return true;
}

bool ObjectGroupRemoveObject(ObjectGroup *group, Object *object) {
    if (!object) {
        while (group->objects.count) {
            ObjectGroupRemoveObject(group, group->objects[group->objects.count - 1]);
        }
        return true;
    }
    if (object->group != group) return false;
    if (group->grid) ObjectGridRemoveObject(group->grid, object->uid);
    return ObjectGroupMembers::remove(group, object);
}

ObjectGrid *ObjectGroupAddGrid(ObjectGroup *group) {
    if (!group->grid) group->grid = ObjectGridNew(group);
    return group->grid;
}

bool ObjectGroupRemoveGrid(ObjectGroup *group) {
    if (!group->grid) return false;
    ObjectGridFree(std::exchange(group->grid, nullptr));
    return true;
}
