// The controller asset: rules by which a character changes from one movement to the next. Any number of
// action controllers play it, each for its own object and on that object's copies of the variables.
//
// What changes its structure raises its revision: whoever plays it starts anew at its next update.
#pragma once

#include "objs/animation/tuvo_actionlayer.h"
#include "objs/lvm/tuvo_variable.h"

struct Controller {
    Asset *asset = nullptr;
    List<Variable> variables; // bool, int and float, with the values to begin with
    List<ActionLayer> actionlayers;
    AssetUse<Skeleton> skeleton; // of all that its layers move; null for any
    int32_t flags = 0;
    uint32_t revision = UtilsNewUid();
};

Controller *ControllerNew(const char *name);            // a name, or null
Controller *ControllerFree(Controller *controller);     // null when it was freed
void ControllerWriteLua(const Controller *, LuaText *); // as "ctl"

Variable *ControllerAddVariable(Controller *controller, const char *text, int type); // null for other types
bool ControllerRemoveVariable(Controller *controller, Variable *variable);           // null removes all
ActionLayer *ControllerAddActionLayer(Controller *controller, const char *text);
bool ControllerRemoveActionLayer(Controller *controller, ActionLayer *layer);
void ControllerSetSkeleton(Controller *controller, Skeleton *skeleton); // takes the layers' armatures away

// Which of its variables a rule names; the count when there is none.
size_t ControllerFindVariable(const Controller &controller, const VariableKey &key);
