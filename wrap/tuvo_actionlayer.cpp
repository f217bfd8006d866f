#include "objs/animation/tuvo_controller.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_comments.h"

using Clips = Listed<&ActionLayer::actionclips>;
using Groups = Listed<&ActionLayer::clipgroups>;
using Transitions = Listed<&ActionLayer::transitions>;

static const char *get_name(ActionLayer *layer) { return layer->name; }
static void set_armature(ActionLayer *layer, Armature *armature) { ActionLayerSetArmature(layer, armature); }

static const std::vector<ScriptMember> kActionLayer = script_rows({
    {
        flags("flags", &ActionLayer::flags).saved(),
        number("weight", &ActionLayer::weight).saved(),
        reference("controller", &ActionLayer::controller),
        reference("entry", &ActionLayer::entry),
        count("actionclip_count", &ActionLayer::actionclips),
        count("transition_count", &ActionLayer::transitions),
        count("clipgroup_count", &ActionLayer::clipgroups),
        count("comment_count", &ActionLayer::comments),
        reference("armature", &ActionLayer::armature),
        property("name", "char *", get_name, ActionLayerSetName),
        bit<kActionLayerEnabled>("enabled", &ActionLayer::flags),
        number("uid", &ActionLayer::uid, kReadOnly),

        method("SetArmature", set_armature),
        method("AddActionClip", ActionLayerAddActionClip).expects(",ClipType const"),
        method("GetActionClip", Clips::find),
        method("GetActionClipAt", Clips::get),
        method("GetActionClipIndex", Clips::index),
        method("RemoveActionClip", ActionLayerRemoveActionClip),
        method("RemoveActionClipAt", Clips::remove<ActionLayerRemoveActionClip>),
        method("SetEntry", ActionLayerSetEntry),
        method("AddClipGroup", ActionLayerAddClipGroup),
        method("GetClipGroup", Groups::find),
        method("GetClipGroupAt", Groups::get),
        method("GetClipGroupIndex", Groups::index),
        method("RemoveClipGroup", ActionLayerRemoveClipGroup),
        method("RemoveClipGroupAt", Groups::remove<ActionLayerRemoveClipGroup>),
        method("AddTransition", ActionLayerAddTransition),
        method("GetTransition", Transitions::find),
        method("GetTransitionAt", Transitions::get),
        method("GetTransitionIndex", Transitions::index),
        method("RemoveTransition", ActionLayerRemoveTransition),
        method("RemoveTransitionAt", Transitions::remove<ActionLayerRemoveTransition>),
    },
    comment_methods<&ActionLayer::comments, ActionLayerAddComment, ActionLayerRemoveComment>(),
});

static const ScriptClass kClasses[] = {script_class<ActionLayer>("ActionLayer", kActionLayer, kZeroIsFalse)};

extern const ScriptModule kActionLayerModule = {.name = "ActionLayer", .classes = kClasses};
