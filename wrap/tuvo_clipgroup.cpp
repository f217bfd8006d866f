#include "objs/animation/tuvo_actionlayer.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_listed.h"

using Clips = Listed<&ClipGroup::actionclips>;

static const char *get_name(ClipGroup *group) { return group->name; }

static const ScriptMember kClipGroup[] = {
    count("actionclip_count", &ClipGroup::actionclips),
    reference("actionlayer", &ClipGroup::actionlayer),
    property("name", "char *", get_name, ClipGroupSetName),
    view("color", &ClipGroup::color),
    number("uid", &ClipGroup::uid, kReadOnly),

    method("AddActionClip", ClipGroupAddActionClip),
    method("GetActionClip", ClipGroupMembers::find),
    method("GetActionClipAt", Clips::get),
    method("GetActionClipIndex", Clips::index),
    method("RemoveActionClip", ClipGroupMembers::remove),
    method("RemoveActionClipAt", Clips::remove<ClipGroupMembers::remove>),
    method("SelectAll", [](ClipGroup *group) { ClipGroupSelect(group, true); }),
    method("DeselectAll", [](ClipGroup *group) { ClipGroupSelect(group, false); }),
    method("IsSelected", ClipGroupIsSelected),
};

static const ScriptClass kClasses[] = {script_class<ClipGroup>("ClipGroup", kClipGroup)};

extern const ScriptModule kClipGroupModule = {.name = "ClipGroup", .classes = kClasses};
