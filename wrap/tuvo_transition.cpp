#include "objs/animation/tuvo_actionlayer.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kTransition[] = {
    number("threshold", &Transition::threshold).saved(),
    number("duration", &Transition::duration).saved(),
    number("offset", &Transition::offset).saved(),
    reference("actionlayer", &Transition::actionlayer),
    number("src", &Transition::src, kReadOnly),
    number("dst", &Transition::dst, kReadOnly),
    flags("flags", &Transition::flags).saved(),
    bit<kTransitionEnabled>("enabled", &Transition::flags),
    bit<kTransitionImmediate>("immediate", &Transition::flags),
    bit<kTransitionEquality>("equality", &Transition::flags),

    method("SetLink", TransitionSetLink),
    method("AddCondition", TransitionAddCondition),
    method("RemoveCondition", TransitionRemoveCondition),
    method("SetCondition", TransitionSetCondition).expects(",,StencilFunction const,,"),
};

static const ScriptClass kClasses[] = {script_class<Transition>("Transition", kTransition)};

extern const ScriptModule kTransitionModule = {.name = "Transition", .classes = kClasses};
