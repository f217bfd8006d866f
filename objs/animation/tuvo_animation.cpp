#include "objs/object/tuvo_animation.h"

#include "objs/animation/tuvo_actioncontroller.h"
#include "objs/animation/tuvo_anm.h"
#include "objs/animation/tuvo_sequence.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_uidmap.h"

void AnimationFree(Animation *animation) {
    LvmInvalidate(animation);
    AnimationRemoveAction(animation, nullptr);
    AnimationRemoveActionController(animation, nullptr);
    AnimationRemoveSequence(animation, nullptr);
    AnmRemoveAnimation(animation);
}

Action *AnimationAddAction(Animation *animation, const char *text) {
    Action *action = ListAddOwned(&animation->actions, ActionNew(animation, text), ActionFree);
    anm.revision += action != nullptr;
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

ActionController *AnimationAddActionController(Animation *animation, const char *text) {
    ActionController *aco = ListAddOwned(&animation->actioncontrollers, ActionControllerNew(animation, text),
                                         ActionControllerFree);
    anm.revision += aco != nullptr;
    anm_follow_direction(animation);
    return aco;
}

static void free_actioncontroller(ActionController *aco) {
    ++anm.revision;
    anm_follow_direction(aco->animation);
    ActionControllerFree(aco);
}

bool AnimationRemoveActionController(Animation *animation, ActionController *aco) {
    return ListFree(&animation->actioncontrollers, aco, free_actioncontroller);
}

Sequence *AnimationAddSequence(Animation *animation, const char *text) {
    Sequence *sequence = ListAddOwned(&animation->sequences, SequenceNew(animation, text), SequenceFree);
    anm_follow_direction(animation);
    return sequence;
}

static void free_sequence(Sequence *sequence) {
    anm_follow_direction(sequence->animation);
    SequenceFree(sequence);
}

bool AnimationRemoveSequence(Animation *animation, Sequence *sequence) {
    return ListFree(&animation->sequences, sequence, free_sequence);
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

void AnimationActionControllersUpdate(Animation *animation) {
    ProfilerZone zone("AnimationActionControllersUpdate");
    RefHold hold;
    ListWalk walk(&animation->actioncontrollers);
    while (ActionController *aco = walk.next()) ActionControllerUpdate(aco, false);
}

void AnimationSequencesUpdate(Animation *animation) {
    ProfilerZone zone("AnimationSequencesUpdate");
    RefHold hold;
    ListWalk walk(&animation->sequences);
    while (Sequence *sequence = walk.next()) {
        if (sequence->state == kPlay) SequenceUpdate(sequence);
    }
}

static void translate_triggers(Sequence *sequence) {
    for (StripFolder *folder : sequence->stripfolders) {
        for (StripGroup *group : folder->stripgroups) {
            for (Strip *strip : group->strips) {
                auto *trigger = StripGetData<StripTrigger>(strip);
                if (trigger && trigger->command) trigger->command = UidMapTranslate(*trigger->command);
            }
        }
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
    for (Sequence *sequence : animation->sequences) translate_triggers(sequence);
}

void AnimationWriteLua(const Animation &animation, const char *owner, LuaText *text) {
    if (!animation.actions.count && !animation.actioncontrollers.count && !animation.sequences.count) return;
    LuaTextLocal(text, "anm", "%s.animation", owner);
    for (const Action *action : animation.actions) {
        LuaTextAdd(text, "act", "anm:AddAction", *action);
        ActionWriteLua(action, text);
    }
    for (const ActionController *aco : animation.actioncontrollers) {
        LuaTextAdd(text, "aco", "anm:AddActionController", *aco);
        ActionControllerWriteLua(*aco, text);
    }
    for (const Sequence *sequence : animation.sequences) {
        LuaTextAdd(text, "sqe", "anm:AddSequence", *sequence);
        SequenceWriteLua(*sequence, text);
    }
}
