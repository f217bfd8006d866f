// One layer of a controller: the states that a character may be in, the transitions between them, and where
// it starts. Layers play side by side, each over the ones before it.
#pragma once

#include "objs/animation/tuvo_actionclip.h"
#include "objs/animation/tuvo_transition.h"
#include "objs/base/tuvo_membership.h"
#include "objs/node/tuvo_comment.h"
#include "objs/skeleton/tuvo_armature.h"

struct Controller;

enum ActionLayerFlag : int32_t { kActionLayerEnabled = 1 };

// For tools: clips that they treat as one.
struct ClipGroup : Named {
    ActionLayer *actionlayer = nullptr;
    vec4 color;
    List<ActionClip, uint16_t> actionclips;
};
using ClipGroupMembers = Membership<&ClipGroup::actionclips, &ActionClip::group>;

struct ActionLayer : Named {
    Controller *controller = nullptr;
    int32_t flags = 0;
    float weight = 0;            // of all that its clips play
    ActionClip *entry = nullptr; // one of them; without it the layer rests
    List<ActionClip, uint16_t> actionclips;
    List<ClipGroup> clipgroups;
    List<Transition, uint16_t> transitions; // among those from one clip the first has priority
    List<Comment> comments;
    AssetUse<Armature> armature; // the joints that it moves; null for what each action has

    // The clips' exits are as the transitions are. Whoever changes those clears it.
    bool knows_exits = false;
    std::vector<Transition *> any_exits; // from the clips that stand for any state
};

ActionLayer *ActionLayerNew(Controller *controller, const char *text);
void ActionLayerFree(ActionLayer *layer);
void ActionLayerSetName(ActionLayer *layer, const char *name);

// Each removal takes null for all.
ActionClip *ActionLayerAddActionClip(ActionLayer *layer, const char *text, int type);
bool ActionLayerRemoveActionClip(ActionLayer *layer, ActionClip *clip); // with its transitions
ClipGroup *ActionLayerAddClipGroup(ActionLayer *layer, const char *text);
bool ActionLayerRemoveClipGroup(ActionLayer *layer, ClipGroup *group);
Transition *ActionLayerAddTransition(ActionLayer *layer, const char *text);
bool ActionLayerRemoveTransition(ActionLayer *layer, Transition *transition);
Comment *ActionLayerAddComment(ActionLayer *layer, const char *text, vec4 bounds, vec4 color);
bool ActionLayerRemoveComment(ActionLayer *layer, Comment *comment);

int ActionLayerSetEntry(ActionLayer *layer, ActionClip *clip); // 0, -1 for another layer's, -3 for an exit
bool ActionLayerSetArmature(ActionLayer *layer, Armature *armature); // only one of the controller's skeleton
void ActionLayerFindExits(ActionLayer *layer);

void ClipGroupSetName(ClipGroup *group, const char *name);
bool ClipGroupAddActionClip(ClipGroup *group, ActionClip *clip); // only one of its layer
void ClipGroupSelect(ClipGroup *group, bool selected);
bool ClipGroupIsSelected(ClipGroup *group); // all of it

void ActionLayerWriteLua(ActionLayer *layer, LuaText *text); // as "acl"; sorts the transitions
