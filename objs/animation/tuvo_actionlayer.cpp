#include "objs/animation/tuvo_actionlayer.h"

#include "objs/animation/tuvo_controller.h"
#include "objs/base/tuvo_rename.h"
#include "objs/bind/tuvo_bind.h"

#include <algorithm>

ActionLayer *ActionLayerNew(Controller *controller, const char *text) {
    ActionLayer *layer = new ActionLayer;
    utils_parse_name_uid(layer, text);
    layer->controller = controller;
    return layer;
}

void ActionLayerFree(ActionLayer *layer) {
    ActionLayerRemoveClipGroup(layer, nullptr);
    ActionLayerRemoveActionClip(layer, nullptr);
    ActionLayerRemoveTransition(layer, nullptr);
    ActionLayerRemoveComment(layer, nullptr);
    layer->armature.hold(nullptr);
    RefFree(layer);
}

void ActionLayerSetName(ActionLayer *layer, const char *name) {
    ListRename(layer, name, layer->controller->actionlayers);
}

// What everybody who plays the controller has to hear of.
template <class Record> static Record *note(ActionLayer *layer, Record *record) {
    layer->knows_exits = false;
    layer->controller->revision += record != nullptr;
    return record;
}

ActionClip *ActionLayerAddActionClip(ActionLayer *layer, const char *text, int type) {
    return note(layer, ListAddOwned(&layer->actionclips, ActionClipNew(layer, text, type), ActionClipFree));
}

static void remove_transitions_of(ActionLayer *layer, uint32_t uid) {
    for (size_t i = layer->transitions.count; i-- > 0;) {
        Transition *transition = layer->transitions[i];
        if (transition->src == uid || transition->dst == uid) ActionLayerRemoveTransition(layer, transition);
    }
}

bool ActionLayerRemoveActionClip(ActionLayer *layer, ActionClip *clip) {
    return ListFree(&layer->actionclips, clip, [&](ActionClip *removed) {
        if (removed->group) ClipGroupMembers::remove(removed->group, removed);
        remove_transitions_of(layer, removed->uid);
        if (layer->entry == removed) layer->entry = nullptr;
        ActionClipFree(note(layer, removed));
    });
}

static void free_clipgroup(ClipGroup *group) {
    ClipGroupMembers::remove(group, nullptr);
    RefFree(group);
}

ClipGroup *ActionLayerAddClipGroup(ActionLayer *layer, const char *text) {
    return ListAddNamed(&layer->clipgroups, text, &ClipGroup::actionlayer, layer, free_clipgroup);
}

bool ActionLayerRemoveClipGroup(ActionLayer *layer, ClipGroup *group) {
    return ListFree(&layer->clipgroups, group, free_clipgroup);
}

Transition *ActionLayerAddTransition(ActionLayer *layer, const char *text) {
    return note(layer, ListAddOwned(&layer->transitions, TransitionNew(layer, text), TransitionFree));
}

bool ActionLayerRemoveTransition(ActionLayer *layer, Transition *transition) {
    return ListFree(&layer->transitions, transition,
                    [&](Transition *removed) { TransitionFree(note(layer, removed)); });
}

Comment *ActionLayerAddComment(ActionLayer *layer, const char *text, vec4 bounds, vec4 color) {
    return note(layer, ListAddOwned(&layer->comments, CommentNew(text, bounds, color), CommentFree));
}

bool ActionLayerRemoveComment(ActionLayer *layer, Comment *comment) {
    return ListFree(&layer->comments, comment, [&](Comment *removed) { CommentFree(note(layer, removed)); });
}

int ActionLayerSetEntry(ActionLayer *layer, ActionClip *clip) {
    if (clip && ListIndex(layer->actionclips, clip) < 0) return -1;
    if (clip && clip->type == kExitState) return -3;
    layer->entry = clip;
    ++layer->controller->revision;
    return 0;
}

// One whose file is missing is known by its uid.
static bool is_same(const AssetUse<Skeleton> &a, const AssetUse<Skeleton> &b) {
    return (a || a.missing) && +a == +b && a.missing == b.missing;
}

bool ActionLayerSetArmature(ActionLayer *layer, Armature *armature) {
    if (armature && !is_same(armature->skeleton, layer->controller->skeleton)) return false;
    layer->armature = armature;
    return true;
}

void ActionLayerFindExits(ActionLayer *layer) {
    if (std::exchange(layer->knows_exits, true)) return;
    layer->any_exits.clear();
    for (ActionClip *clip : layer->actionclips) {
        clip->exits.clear();
        for (Transition *transition : layer->transitions) {
            if (transition->src == clip->uid) clip->exits.push_back(transition);
        }
        if (clip->type == kAnyState)
            layer->any_exits.insert(layer->any_exits.end(), clip->exits.begin(), clip->exits.end());
    }
}

void ClipGroupSetName(ClipGroup *group, const char *name) {
    ListRename(group, name, group->actionlayer->clipgroups);
}

bool ClipGroupAddActionClip(ClipGroup *group, ActionClip *clip) {
    return clip && clip->actionlayer == group->actionlayer && ClipGroupMembers::add(group, clip);
}

void ClipGroupSelect(ClipGroup *group, bool selected) {
    for (ActionClip *clip : group->actionclips)
        clip->flags = selected ? clip->flags | kClipSelected : clip->flags & ~kClipSelected;
}

bool ClipGroupIsSelected(ClipGroup *group) {
    return std::ranges::all_of(group->actionclips,
                               [](const ActionClip *clip) { return clip->flags & kClipSelected; });
}

static void write_clipgroup(const ClipGroup &group, LuaText *text) {
    LuaTextAdd(text, "grp", "acl:AddClipGroup", group);
    LuaTextPrint(text, "--{{\ngrp.color=%v\n--}}\n", group.color);
    for (size_t i = group.actionclips.count; i-- > 0;)
        LuaTextPrint(text, "grp:AddActionClip(acl:GetActionClip(%u))\n", group.actionclips[i]->uid);
}

void ActionLayerWriteLua(ActionLayer *layer, LuaText *text) {
    ScriptSave(text, "acl", layer);
    for (const ActionClip *clip : layer->actionclips) {
        LuaTextAdd(text, "acc", "acl:AddActionClip", *clip, "," + std::to_string(clip->type));
        ActionClipWriteLua(*clip, text);
        if (clip == layer->entry) LuaTextPrint(text, "acl:SetEntry(acc)\n");
    }
    std::ranges::stable_sort(layer->transitions, std::greater(), &Transition::src);
    layer->knows_exits = false;
    for (const Transition *transition : layer->transitions) {
        LuaTextAdd(text, "tra", "acl:AddTransition", *transition);
        TransitionWriteLua(*transition, text);
    }
    for (const ClipGroup *group : layer->clipgroups) write_clipgroup(*group, text);
    for (const Comment *comment : layer->comments) CommentWriteLua(*comment, "acl", text);
    if (uint32_t uid = layer->armature.uid())
        LuaTextPrint(text, "acl:SetArmature(Lib:GetArmature(%u))\n", uid);
}
