#include "objs/animation/tuvo_controller.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_listed.h"

using Variables = Listed<&Controller::variables>;
using Layers = Listed<&Controller::actionlayers>;

static const ScriptMember kController[] = {
    reference("asset", &Controller::asset),
    count("variable_count", &Controller::variables),
    count("actionlayer_count", &Controller::actionlayers),
    reference("skeleton", &Controller::skeleton),
    flags("flags", &Controller::flags).saved(),

    method("SetSkeleton", ControllerSetSkeleton),
    method("AddVariable", ControllerAddVariable).expects(",VariableType const"),
    method("GetVariable", Variables::find),
    method("GetVariableIndex", Variables::index),
    method("GetVariableAt", Variables::get),
    method("RemoveVariable", ControllerRemoveVariable),
    method("RemoveVariableAt", Variables::remove<ControllerRemoveVariable>),
    method("AddActionLayer", ControllerAddActionLayer),
    method("GetActionLayer", Layers::find),
    method("GetActionLayerAt", Layers::get),
    method("GetActionLayerIndex", Layers::index),
    method("SetActionLayerIndex", Layers::set_index),
    method("SwapActionLayers", Layers::swap),
    method("RemoveActionLayer", ControllerRemoveActionLayer),
    method("RemoveActionLayerAt", Layers::remove<ControllerRemoveActionLayer>),
};

static const ScriptClass kClasses[] = {script_class<Controller>("Controller", kController)};
static const ScriptMember kFunctions[] = {method("New", ControllerNew)};

extern const ScriptModule kControllerModule = {
    .name = "Controller", .classes = kClasses, .functions = kFunctions};
