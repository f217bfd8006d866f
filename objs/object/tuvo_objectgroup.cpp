#include "objs/object/tuvo_objectgroup.h"

#include "objs/base/tuvo_rename.h"

static void free_group(ObjectGroup *group) {
    ObjectGroupMembers::remove(group, nullptr);
    RefFree(group);
}

ObjectGroup *SceneAddObjectGroup(Scene *scene, const char *text) {
    ObjectGroup *group = new ObjectGroup;
    utils_parse_name_uid(group, text);
    group->scene = scene;
    return ListAddOwned(&scene->objectgroups, group, free_group);
}

bool SceneRemoveObjectGroup(Scene *scene, ObjectGroup *group) {
    return ListFree(&scene->objectgroups, group, free_group);
}

void ObjectGroupRename(ObjectGroup *group, const char *name) {
    ListRename(group, name, group->scene->objectgroups);
}

bool ObjectGroupAddObject(ObjectGroup *group, Object *object) {
    if (!object || object->scene != group->scene || object->flags & kObjectGridViewer) return false;
    if (object->group == group) ObjectGroupMembers::remove(group, object);
    return ObjectGroupMembers::add(group, object);
}

bool ObjectGroupRemoveObject(ObjectGroup *group, Object *object) {
    return ObjectGroupMembers::remove(group, object);
}
