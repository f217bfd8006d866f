#include "objs/animation/tuvo_controller.h"

#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"

Controller *ControllerNew(const char *name) {
    Controller *controller = new Controller;
    controller->asset = LibBindAsset(name, controller);
    return controller;
}

Controller *ControllerFree(Controller *controller) {
    if (!AssetRelease(controller)) return controller;
    VariableFreeAll(&controller->variables);
    ControllerRemoveActionLayer(controller, nullptr);
    controller->skeleton.hold(nullptr);
    RefRetire(controller);
    return nullptr;
}

Variable *ControllerAddVariable(Controller *controller, const char *text, int type) {
    using enum VariableType;
    VariableType given = VariableType(type);
    if (given != kBool && given != kInt && given != kFloat) return nullptr;
    Variable *variable = VariableAdd(&controller->variables, text, given);
    controller->revision += variable != nullptr;
    return variable;
}

bool ControllerRemoveVariable(Controller *controller, Variable *variable) {
    return ListFree(&controller->variables, variable, [&](Variable *removed) {
        VariableFree(removed);
        ++controller->revision;
    });
}

ActionLayer *ControllerAddActionLayer(Controller *controller, const char *text) {
    ActionLayer *layer =
        ListAddOwned(&controller->actionlayers, ActionLayerNew(controller, text), ActionLayerFree);
    controller->revision += layer != nullptr;
    return layer;
}

bool ControllerRemoveActionLayer(Controller *controller, ActionLayer *layer) {
    return ListFree(&controller->actionlayers, layer, [&](ActionLayer *removed) {
        ActionLayerFree(removed);
        ++controller->revision;
    });
}

void ControllerSetSkeleton(Controller *controller, Skeleton *skeleton) {
    controller->skeleton = skeleton;
    for (ActionLayer *layer : controller->actionlayers) layer->armature = nullptr;
}

size_t ControllerFindVariable(const Controller &controller, const VariableKey &key) {
    const List<Variable> &variables = controller.variables;
    if (key.place < variables.count && variables[key.place]->uid == key.uid) return key.place;
    for (key.place = 0; key.place < variables.count; ++key.place) {
        if (variables[key.place]->uid == key.uid) break;
    }
    return key.place;
}

void ControllerWriteLua(const Controller *controller, LuaText *text) {
    LuaTextLocal(text, "ctl", "Controller.New(%q)", controller->asset->name);
    ScriptSave(text, "ctl", controller);
    if (uint32_t uid = controller->skeleton.uid())
        LuaTextPrint(text, "ctl:SetSkeleton(Lib:GetSkeleton(%u))\n", uid);
    for (ActionLayer *layer : controller->actionlayers) {
        LuaTextAdd(text, "acl", "ctl:AddActionLayer", *layer);
        ActionLayerWriteLua(layer, text);
    }
    for (const Variable *variable : controller->variables) {
        LuaTextAdd(text, "var", "ctl:AddVariable", *variable, "," + std::to_string(int(variable->type)));
        VariableWriteLua(*variable, text);
    }
}
