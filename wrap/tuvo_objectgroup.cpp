#include "objs/object/tuvo_objectgroup.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/scene/tuvo_objectgrid.h"
#include "wrap/tuvo_group.h"

using Members = Grouped<&ObjectGroup::objects>;

static const char *get_name(ObjectGroup *group) { return group->name; }

static const ScriptMember kObjectGroup[] = {
    reference("scene", &ObjectGroup::scene),
    reference("grid", &ObjectGroup::grid),
    count("object_count", &ObjectGroup::objects),
    property("name", "char *", get_name, ObjectGroupRename),
    view("color", &ObjectGroup::color).saved(Members::write_color),
    number("uid", &ObjectGroup::uid, kReadOnly),

    method("AddObject", ObjectGroupAddObject),
    method("GetObject", Members::find),
    method("GetObjectAt", Members::get),
    method("GetObjectIndex", Members::index),
    method("RemoveObject", ObjectGroupRemoveObject),
    method("RemoveObjectAt", Members::remove<ObjectGroupRemoveObject>),
    method("SelectAll", Members::mark<kObjectSelected, true>),
    method("DeselectAll", Members::mark<kObjectSelected, false>),
    method("IsSelected", Members::all_have<kObjectSelected | kObjectRemoved>),
    method("ShowAll", Members::mark<kObjectVisible, true>),
    method("HideAll", Members::mark<kObjectVisible, false>),
    method("IsVisible", Members::all_have<kObjectVisible | kObjectRemoved>),
    method("AddGrid", ObjectGroupAddGrid),
    method("RemoveGrid", ObjectGroupRemoveGrid),
};

static const ScriptClass kClasses[] = {script_class<ObjectGroup>("ObjectGroup", kObjectGroup)};

extern const ScriptModule kObjectGroupModule = {.name = "ObjectGroup", .classes = kClasses};
