#include "objs/object/tuvo_animation.h"

#include "objs/animation/tuvo_action.h"
#include "objs/animation/tuvo_anm.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_uidmap.h"

void AnimationFree(Animation *animation) {
    LvmInvalidate(animation);
    AnimationRemoveAction(animation, nullptr);
    AnmRemoveAnimation(animation);
}

Action *AnimationAddAction(Animation *animation, const char *text) {
    Action *action = ActionNew(animation, text);
    if (!ListAdd(&animation->actions, action)) {
        ActionFree(action);
        return nullptr;
    }
    ++anm.revision;
    return action;
}

Action *AnimationGetAction(const Animation *animation, const char *key) {
    return ListFind(animation->actions, key);
}

static void free_action(Action *action) {
    ++anm.revision;
    ActionFree(action);
}

bool AnimationRemoveAction(Animation *animation, Action *action) {
    return ListFree(&animation->actions, action, free_action);
}

// An action may rest while its object is out of view.
static void follow_view(Action *action, float distance) {
    if (distance <= 0 && action->state == kPlay && action->view_state != kPlay) {
        ActionSetState(action, action->view_state);
        action->flags |= kActionCulled;
    } else if (distance > 0 && action->flags & kActionCulled) {
        ActionPlay(action);
    }
}

void AnimationActionsUpdate(Animation *animation) {
    ProfilerZone zone("AnimationActionsUpdate");
    RefHold hold;
    ListWalk walk(&animation->actions);
    while (Action *action = walk.next()) {
        if (animation->object) follow_view(action, animation->object->bounds.distance);
        if (action->state == kPlay) ActionUpdate(action);
    }
}

void AnimationMoveToScene(Animation *animation, const Scene &from, const Scene &to) {
    if (!from.asset || !to.asset) return;
    UidMap uids("");
    uids.assets[from.asset->uid] = to.asset->uid;
    for (Action *action : animation->actions) {
        for (Channel *channel : action->channels) {
            std::string code = UidMapTranslate(channel->code);
            if (code != channel->code) channel_set_code(channel, code);
        }
    }
}

void AnimationWriteLua(const Animation &animation, const char *owner, LuaText *text) {
    if (!animation.actions.count) return;
    LuaTextLocal(text, "anm", "%s.animation", owner);
    for (const Action *action : animation.actions) {
        Named shown = utils_text_name(*action);
        LuaTextLocal(text, "act", "anm:AddAction(%q)", &shown);
        if (*action->name != *shown.name) LuaTextPrint(text, "act.name=%q\n", action->name);
        ActionWriteLua(action, text);
    }
}
