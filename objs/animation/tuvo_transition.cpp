#include "objs/animation/tuvo_transition.h"

#include "objs/animation/tuvo_controller.h"
#include "objs/bind/tuvo_bind.h"

Transition *TransitionNew(ActionLayer *layer, const char *text) {
    Transition *transition = new Transition;
    utils_parse_name_uid(transition, text);
    transition->actionlayer = layer;
    return transition;
}

void TransitionFree(Transition *transition) { RefFree(transition); }

bool TransitionSetLink(Transition *transition, const ActionClip *src, const ActionClip *dst) {
    if (!src || !dst || src == dst) return false;
    for (const Transition *other : transition->actionlayer->transitions) {
        if (other->src == src->uid && other->dst == dst->uid) return false;
    }
    transition->src = src->uid;
    transition->dst = dst->uid;
    transition->actionlayer->knows_exits = false;
    return true;
}

int TransitionAddCondition(Transition *transition) {
    size_t count = transition->conditions.size();
    if (count == UINT8_MAX) return -1;
    transition->conditions.emplace_back();
    return int(count);
}

bool TransitionRemoveCondition(Transition *transition, int index) {
    std::vector<TransitionCondition> *conditions = &transition->conditions;
    uint32_t *revision = &transition->actionlayer->controller->revision;
    if (index < 0) {
        *revision += uint32_t(conditions->size());
        conditions->clear();
        return true;
    }
    if (size_t(index) >= conditions->size()) return false;
    conditions->erase(conditions->begin() + index);
    ++*revision;
    return true;
}

bool TransitionSetCondition(Transition *transition, uint8_t index, uint32_t variable, int comparison,
                            bool join, float value) {
    if (index >= transition->conditions.size()) return false;
    transition->conditions[index] = {{variable}, comparison, value, join};
    transition->flags &= ~kTransitionFailed;
    return true;
}

void TransitionWriteLua(const Transition &transition, LuaText *text) {
    if (transition.src) {
        LuaTextPrint(text, "tra:SetLink(acl:GetActionClip(\"%u\"),acl:GetActionClip(\"%u\"))\n",
                     transition.src, transition.dst);
    }
    ScriptSave(text, "tra", &transition);
    const Controller &controller = *transition.actionlayer->controller;
    int written = 0;
    for (const TransitionCondition &condition : transition.conditions) {
        if (ControllerFindVariable(controller, condition.variable) == controller.variables.count) continue;
        LuaTextPrint(text, "tra:AddCondition()\ntra:SetCondition(%d,%u,%d,%b,%f)\n", written++,
                     condition.variable.uid, condition.comparison, condition.join, condition.value);
    }
}
