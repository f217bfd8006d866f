#include "objs/animation/tuvo_action.h"
#include "objs/animation/tuvo_anm.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_listed.h"

using Actions = Listed<&Animation::actions>;

static bool swap_actions(Animation *animation, uint16_t a, uint16_t b) {
    bool swapped = Actions::swap(animation, a, b);
    anm.revision += swapped;
    return swapped;
}

static const ScriptMember kAnimation[] = {
    number("type", &Animation::type, kReadOnly),
    count("action_count", &Animation::actions),
    count("sequence_count", &Animation::sequences),
    count("actioncontroller_count", &Animation::actioncontrollers),
    reference("scene", &Animation::scene),
    reference("object", &Animation::object),

    method("AddAction", AnimationAddAction),
    method("GetAction", Actions::find),
    method("GetActionAt", Actions::get),
    method("GetActionIndex", Actions::index),
    method("RemoveAction", AnimationRemoveAction),
    method("RemoveActionAt", Actions::remove<AnimationRemoveAction>),
    method("SwapActions", swap_actions),
    method("ActionsUpdate", AnimationActionsUpdate),
};

static const ScriptClass kClasses[] = {script_class<Animation>("Animation", kAnimation)};

extern const ScriptModule kAnimationModule = {.name = "Animation", .classes = kClasses};
