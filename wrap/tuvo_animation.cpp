#include "objs/animation/tuvo_actioncontroller.h"
#include "objs/animation/tuvo_anm.h"
#include "objs/animation/tuvo_sequence.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_listed.h"

using Actions = Listed<&Animation::actions>;
using Sequences = Listed<&Animation::sequences>;
using ActionControllers = Listed<&Animation::actioncontrollers>;

template <class Records, class Index> static bool swap(Animation *animation, Index a, Index b) {
    bool swapped = Records::swap(animation, a, b);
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
    method("SwapActions", swap<Actions, uint16_t>),
    method("AddActionController", AnimationAddActionController),
    method("GetActionController", ActionControllers::find),
    method("GetActionControllerAt", ActionControllers::get),
    method("GetActionControllerIndex", ActionControllers::index),
    method("SetActionControllerIndex", ActionControllers::set_index),
    method("RemoveActionController", AnimationRemoveActionController),
    method("RemoveActionControllerAt", ActionControllers::remove<AnimationRemoveActionController>),
    method("SwapActionControllers", swap<ActionControllers, uint8_t>),
    method("AddSequence", AnimationAddSequence),
    method("GetSequence", Sequences::find),
    method("GetSequenceAt", Sequences::get),
    method("GetSequenceIndex", Sequences::index),
    method("SetSequenceIndex", Sequences::set_index),
    method("RemoveSequence", AnimationRemoveSequence),
    method("RemoveSequenceAt", Sequences::remove<AnimationRemoveSequence>),
    method("SwapSequences", Sequences::swap),
    method("ActionsUpdate", AnimationActionsUpdate),
    method("ActionControllersUpdate", AnimationActionControllersUpdate),
    method("SequencesUpdate", AnimationSequencesUpdate),
};

static const ScriptClass kClasses[] = {script_class<Animation>("Animation", kAnimation)};

extern const ScriptModule kAnimationModule = {.name = "Animation", .classes = kClasses};
