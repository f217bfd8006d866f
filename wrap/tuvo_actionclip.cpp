#include "objs/animation/tuvo_actionlayer.h"
#include "objs/bind/tuvo_bind.h"

static const char *get_name(ActionClip *clip) { return clip->name; }

static const ScriptMember kActionClip[] = {
    reference("actionlayer", &ActionClip::actionlayer),
    reference("group", &ActionClip::group),
    number("flags", &ActionClip::flags),
    property("name", "char *", get_name, ActionClipSetName),
    view("location", &ActionClip::location),
    bit<kClipActuators>("actuators", &ActionClip::flags),
    number("type", &ActionClip::type, kReadOnly),
    number("uid", &ActionClip::uid, kReadOnly),

    method("AddMotion", ActionClipAddMotion),
    method("SetMotion", ActionClipSetMotion),
    method("SetMotion1d", ActionClipSetMotion1d),
    method("SetVariableMotion1d", ActionClipSetVariableMotion1d),
    method("EvaluateMotion1dWeights", ActionClipEvaluateMotion1dWeights),
    method("SetMotion2d", ActionClipSetMotion2d),
    method("SetVariableMotion2d", ActionClipSetVariableMotion2d),
    method("EvaluateMotion2dWeights", ActionClipEvaluateMotion2dWeights),
    method("GetMotion2dWeightAt", ActionClipGetMotion2dWeightAt),
    method("SetMotionFree", ActionClipSetMotionFree),
    method("SetExitState", ActionClipSetExitState).expects("ExitStrategy const,"),
    method("RemoveMotion", ActionClipRemoveMotion),
    method("SortMotions", ActionClipSortMotions),
};

static const ScriptClass kClasses[] = {script_class<ActionClip>("ActionClip", kActionClip)};

static const ScriptConstant kClipType[] = {
    {"kSingle", kSingle},       {"kBlend1d", kBlend1d},   {"kBlend2d", kBlend2d},
    {"kBlendFree", kBlendFree}, {"kAnyState", kAnyState}, {"kExitState", kExitState},
};
static const ScriptConstant kExitStrategy[] = {
    {"kBackToEntry", kBackToEntry},
    {"kRestart", kRestart},
    {"kTerminate", kTerminate},
    {"kGotoState", kGotoState},
};
static const ScriptGroup kGroups[] = {
    {"_kClipType", "ClipType", kClipType},
    {"_kExitStrategy", "ExitStrategy", kExitStrategy},
};

extern const ScriptModule kActionClipModule = {.name = "ActionClip", .classes = kClasses, .groups = kGroups};
