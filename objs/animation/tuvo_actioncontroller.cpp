#include "objs/animation/tuvo_actioncontroller.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_rename.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/object/tuvo_scene.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"

#include <cmath>

ActionController *ActionControllerNew(Animation *animation, const char *text) {
    ActionController *aco = new ActionController;
    utils_parse_name_uid(aco, text);
    aco->animation = animation;
    aco->handler.type = AssetTag(".aco");
    return aco;
}

static void resize_activeclips(ActionController *aco, size_t count) {
    std::vector<ActiveClip> *clips = &aco->activeclips;
    LvmInvalidatePointer(clips->data(), clips->size() * sizeof(ActiveClip));
    *clips = std::vector<ActiveClip>(count);
}

void ActionControllerFree(ActionController *aco) {
    HandlerClear(&aco->handler);
    aco->controller.hold(nullptr);
    resize_activeclips(aco, 0);
    RefFree(aco);
}

void ActionControllerSetName(ActionController *aco, const char *name) {
    ListRename(aco, name, aco->animation->actioncontrollers);
}

bool ActionControllerSetController(ActionController *aco, Controller *controller) {
    const auto *mesh = ObjectGetData<SkeletalMesh>(aco->animation->object);
    // A mesh whose skeleton can't be had keeps what it played.
    bool has_another =
        mesh && !mesh->skeleton.missing && controller && controller->skeleton != mesh->skeleton;
    if (has_another && controller->skeleton) return false;
    aco->controller = controller;
    if (!controller) aco->controller_revision = 0;
    return true;
}

// Whether what was remembered still fits the controller.
static bool is_current(const ActionController &aco) {
    return aco.controller && aco.controller->revision == aco.controller_revision &&
           aco.activeclips.size() == aco.controller->actionlayers.count;
}

// The variables

static List<Variable, uint16_t> *get_owner_variables(const Animation &animation) {
    return animation.object ? &animation.object->variables : &animation.scene->variables;
}

static Variable *get_variable(ActionController *aco, const VariableKey &key) {
    const Controller &controller = *aco->controller;
    size_t place = ControllerFindVariable(controller, key);
    if (place == controller.variables.count) return nullptr;
    bool is_remembered = is_current(*aco);
    if (is_remembered && aco->variables[place]) return aco->variables[place];
    Variable *found = ListFindName(*get_owner_variables(*aco->animation), controller.variables[place]->name);
    if (is_remembered) aco->variables[place] = found;
    return found;
}

Variable *ActionControllerGetVariable(ActionController *aco, uint32_t uid) {
    return aco->controller ? get_variable(aco, {uid}) : nullptr;
}

static float get_number(const Variable &variable) {
    if (variable.type == VariableType::kBool) return variable._bool;
    if (variable.type == VariableType::kInt) return float(variable._int);
    return variable.type == VariableType::kFloat ? variable._float : 0;
}

// The owner gets a variable of its own for each of the controller's, with the value to begin with.
static Variable *instantiate(List<Variable, uint16_t> *variables, const Variable &wanted) {
    Variable *variable = ListFindName(*variables, wanted.name);
    if (variable && variable->type != wanted.type) {
        ListFree(variables, variable, VariableFree);
        variable = nullptr;
    }
    if (!variable) variable = VariableAdd(variables, nullptr, wanted.type);
    if (!variable) return nullptr;
    uint32_t uid = variable->uid;
    VariableCopySettings(variable, wanted);
    variable->uid = uid;
    variable->_vec4 = wanted._vec4;
    return variable;
}

static void rebuild(ActionController *aco) {
    ProfilerZone zone("actioncontroller_update");
    const Controller &controller = *aco->controller;
    List<Variable, uint16_t> *variables = get_owner_variables(*aco->animation);
    aco->variables.clear();
    for (const Variable *wanted : controller.variables)
        aco->variables.push_back(instantiate(variables, *wanted));
    resize_activeclips(aco, controller.actionlayers.count);
    aco->sync_time = 0;
    aco->controller_revision = controller.revision;
}

// The states

bool ActionControllerRestart(ActionController *aco) {
    if (!aco->controller) return false;
    for (ActionLayer *layer : aco->controller->actionlayers) {
        for (ActionClip *clip : layer->actionclips) clip->flags &= ~kClipFailed;
        for (Transition *transition : layer->transitions) transition->flags &= ~kTransitionFailed;
    }
    for (ActiveClip &active : aco->activeclips) active = {};
    aco->sync_time = 0;
    aco->flags &= ~kControllerTerminated;
    return true;
}

static void raise(ActionController *aco, int event, ActionClip *clip) {
    EventRaise(&aco->handler, event, clip ? kThisActionClip : kThisActionController, [&] {
        app_event.actioncontroller = RefSelf(aco);
        app_event.actionclip = clip;
    });
}

// Where an exit leads. Null when all layers start anew.
static ActionClip *leave(ActionController *aco, const ActionLayer &layer, ActionClip *exit) {
    ActionClip *target = exit;
    switch (exit->exit_strategy) {
    case kBackToEntry:
        return layer.entry;
    case kGotoState:
        target = ListFind(layer.actionclips, exit->exit_target);
        break;
    case kRestart:
    case kTerminate:
        target = nullptr;
        break;
    }
    if (target) return target;
    ActionControllerRestart(aco);
    if (exit->exit_strategy == kTerminate) aco->flags |= kControllerTerminated;
    if (exit->exit_strategy == kGotoState) exit->flags |= kClipFailed;
    return nullptr;
}

// A script that hears of the change may force another state, which then stands.
static void set_state(ActionController *aco, size_t index, ActionClip *clip, Transition *transition,
                      float offset, float duration) {
    static uint32_t changes;
    ActiveClip *active = &aco->activeclips[index];
    if (clip == active->actionclip && !active->is_leaving) return;
    ProfilerZone zone("actioncontroller_set_state");
    if (clip->type == kAnyState) {
        clip = active->previous;
    } else if (clip->type == kExitState) {
        clip = leave(aco, *aco->controller->actionlayers[index], clip);
        if (!clip) return;
    }
    uint32_t change = ++changes;
    if (!active->is_leaving) {
        active->previous = active->transition_source = active->actionclip;
        active->previous_time = active->playback_time;
        active->previous_shown = active->shown;
        active->previous_start = active->start;
    }
    active->change = change;
    active->blend_time = 0;
    active->playback_time = active->shown = active->start = offset;
    active->transition_duration = duration;
    active->transition = transition;
    RefOf<ActionController> self = RefSelf(aco);
    RefOf<ActionClip> target = clip;
    ActionClip *left = active->actionclip;
    if (left && !std::exchange(active->is_leaving, true)) {
        raise(aco, kOnLeave, left);
        if (!self || index >= aco->activeclips.size() || aco->activeclips[index].change != change) return;
        active = &aco->activeclips[index];
    }
    active->is_leaving = false;
    active->actionclip = target;
    if (target) raise(aco, kOnEnter, target);
}

int ActionControllerSetState(ActionController *aco, const char *layer_key, const char *clip_key, float offset,
                             float duration) {
    if (!aco->controller) return -1;
    if (!layer_key) return -2;
    if (!clip_key) return -3;
    const List<ActionLayer> &layers = aco->controller->actionlayers;
    ActionLayer *layer = ListFind(layers, layer_key);
    if (!layer) return -4;
    ActionClip *clip = ListFind(layer->actionclips, clip_key);
    if (!clip) return -5;
    RefHold hold;
    if (!is_current(*aco)) rebuild(aco);
    set_state(aco, size_t(ListIndex(layers, layer)), clip, nullptr, offset, duration);
    return 0;
}

ActiveClip *ActionControllerGetActiveClip(ActionController *aco, uint8_t index) {
    if (!aco->controller || index >= aco->controller->actionlayers.count) return nullptr;
    return index < aco->activeclips.size() ? &aco->activeclips[index] : nullptr;
}

// The transitions

static bool compare(float value, int32_t comparison, float with) {
    switch (comparison) { // a StencilFunction
    case 0:
        return value == 0;
    case 1:
        return value < with;
    case 2:
        return value == with;
    case 3:
        return value <= with;
    case 4:
        return value > with;
    case 5:
        return value >= with;
    case 6:
        return value != with;
    }
    return value != 0;
}

static bool is_comparable(const Variable &variable) {
    using enum VariableType;
    return variable.type == kBool || variable.type == kInt || variable.type == kFloat;
}

static float round_thousandths(double value) { return float(std::floor(value * 1000 + 0.5) / 1000); }

static bool holds(ActionController *aco, Transition *transition) {
    if ((transition->flags & (kTransitionEnabled | kTransitionFailed)) != kTransitionEnabled) return false;
    ProfilerZone zone("actioncontroller_evaluate_transition");
    bool result = transition->flags & kTransitionEquality;
    for (const TransitionCondition &condition : transition->conditions) {
        const Variable *variable = get_variable(aco, condition.variable);
        if (!variable) {
            transition->flags |= kTransitionFailed;
            return false;
        }
        if (!is_comparable(*variable)) continue;
        float value = get_number(*variable);
        if (variable->type == VariableType::kFloat) value = round_thousandths(value);
        bool test = compare(value, condition.comparison, condition.value);
        result = condition.join ? result && test : result || test;
    }
    return result;
}

static float get_length(Action *action) {
    return action->duration != 0 ? action->duration : ActionGetDuration(action);
}

// A single clip is left when the rest of its cycle, up to the exit point, is no longer than the cross-fade.
// A pose is always at its end.
static bool may_leave(const ActionController &aco, const ActiveClip &active, const Transition &transition) {
    ActionClip *clip = active.actionclip;
    if (clip->type != kSingle) return clip->type >= kBlend1d && clip->type <= kBlendFree;
    Action *action = AnimationGetAction(aco.animation, clip->motions[0].action);
    if (!action) {
        clip->flags |= kClipFailed;
        return false;
    }
    float length = get_length(action);
    if (transition.flags & kTransitionImmediate || !(length > 0)) return true;
    double cycles = active.playback_time / length;
    if (transition.duration == 0 && cycles != 0) return true;
    double position = (cycles - std::trunc(cycles)) * length;
    return transition.duration >= length - length * transition.threshold - position;
}

static void take(ActionController *aco, size_t index, Transition *transition) {
    const ActiveClip &active = aco->activeclips[index];
    ActionClip *target = ListFind(active.actionclip->actionlayer->actionclips, transition->dst);
    if (target && may_leave(*aco, active, *transition))
        set_state(aco, index, target, transition, transition->offset, transition->duration);
}

static Transition *find_transition(ActionController *aco, const ActiveClip &active) {
    const ActionClip *back = active.transition_source;
    for (bool leads_back : {true, false}) {
        if (leads_back && !back) continue;
        for (Transition *transition : active.actionclip->exits) {
            if ((back && transition->dst == back->uid) == leads_back && holds(aco, transition))
                return transition;
        }
    }
    return nullptr;
}

static void evaluate_state(ActionController *aco, size_t index) {
    ProfilerZone zone("actioncontroller_evaluate_state");
    const ActiveClip &active = aco->activeclips[index];
    ActionLayer *layer = active.actionclip->actionlayer;
    ActionLayerFindExits(layer);
    for (Transition *transition : layer->any_exits) {
        if (!holds(aco, transition)) continue;
        RefOf<ActionController> self = RefSelf(aco);
        take(aco, index, transition);
        if (self && index < aco->activeclips.size())
            aco->activeclips[index].transition_source = aco->activeclips[index].actionclip;
        return;
    }
    if (Transition *transition = find_transition(aco, active)) take(aco, index, transition);
}

// The movements

// An update under way.
struct ControllerPass {
    ActionController *aco;
    RefOf<ActionController> self;
    const Controller *controller;
    uint32_t revision;

    explicit ControllerPass(ActionController *updated)
        : aco(updated), self(RefSelf(updated)), controller(updated->controller),
          revision(updated->controller_revision) {}
    bool goes_on() const {
        return self && aco->controller == controller && aco->controller_revision == revision &&
               is_current(*aco);
    }
};

// A clip at its time, with its weight in the cross-fade.
struct ClipPlay {
    const ControllerPass &pass;
    ActionClip *clip;
    const Armature *armature;
    double start, time_before, time;
    float weight;
    // A clip begins when it leaves its start: a blend may not know before that what it plays.
    bool begins() const { return time_before == start && time != start; }
};

static Action *find_action(const ClipPlay &play, const Motion &motion) {
    return AnimationGetAction(play.pass.aco->animation, motion.action);
}

// False when the update ends here.
static bool play_action(const ClipPlay &play, Action *action, double time, const Played &played,
                        float weight) {
    ActionUpdateC(action, time, play.clip->flags & kClipActuators ? &played : nullptr, kMix,
                  play.weight * weight * play.clip->actionlayer->weight, play.armature);
    return play.pass.goes_on();
}

static void fail(ActionClip *clip) { clip->flags |= kClipFailed; }

static bool play_at_speed(const ClipPlay &play, Action *action, float speed, float weight) {
    double time = play.time * speed;
    return play_action(play, action, time, {{0, play.time_before * speed}, {0, time}, play.begins()}, weight);
}

static void evaluate_single(const ClipPlay &play) {
    const Motion &motion = play.clip->motions[0];
    Action *action = find_action(play, motion);
    if (!action) return;
    ProfilerZone zone("actioncontroller_evaluate_single");
    play_at_speed(play, action, motion.speed, 1);
}

// A pose has no length, and goes on.
static Round get_round(double time, double period) {
    if (!(period > 0)) return {0, time};
    double rest = std::fmod(time, period);
    return {std::max(std::round((time - rest) / period), 0.0), rest};
}

// A motion's speed changes the period after which it begins again, not the rate at which it plays.
static void play_motions(const ClipPlay &play) {
    for (size_t i = 0; i < play.clip->motions.size(); ++i) {
        const Motion &motion = play.clip->motions[i];
        if (motion.weight == 0 || motion.speed == 0) continue;
        Action *action = find_action(play, motion);
        if (!action) return fail(play.clip);
        float period = std::fabs(get_length(action) * motion.speed);
        Round before = get_round(play.time_before, period), now = get_round(play.time, period);
        if (!play_action(play, action, now.time, {before, now, play.begins(), 0, period}, motion.weight))
            return;
    }
}

static void evaluate_blend_1d(const ClipPlay &play) {
    const Variable *variable = get_variable(play.pass.aco, play.clip->variable_x);
    if (!variable) return fail(play.clip);
    ProfilerZone zone("actioncontroller_evaluate_blend_1d");
    ActionClipEvaluateMotion1dWeights(play.clip, get_number(*variable));
    play_motions(play);
}

static void evaluate_blend_2d(const ClipPlay &play) {
    const Variable *x = get_variable(play.pass.aco, play.clip->variable_x);
    const Variable *y = get_variable(play.pass.aco, play.clip->variable_y);
    if (!x || !y) return fail(play.clip);
    ProfilerZone zone("actioncontroller_evaluate_blend_2d");
    ActionClipEvaluateMotion2dWeights(play.clip, {get_number(*x), get_number(*y)});
    play_motions(play);
}

static void evaluate_blend_free(const ClipPlay &play) {
    ProfilerZone zone("actioncontroller_evaluate_blend_free");
    for (size_t i = 0; i < play.clip->motions.size(); ++i) {
        const Motion &motion = play.clip->motions[i];
        if (!motion.variable.uid || !*motion.action) continue;
        const Variable *variable = get_variable(play.pass.aco, motion.variable);
        if (!variable) return fail(play.clip);
        float weight = get_number(*variable);
        if (weight == 0) continue;
        Action *action = find_action(play, motion);
        if (!action) return fail(play.clip);
        if (!play_at_speed(play, action, motion.speed, weight)) return;
    }
}

static void evaluate(const ClipPlay &play) {
    static constexpr void (*kByType[])(const ClipPlay &play) = {evaluate_single, evaluate_blend_1d,
                                                                evaluate_blend_2d, evaluate_blend_free};
    if (size_t(play.clip->type) < std::size(kByType)) kByType[play.clip->type](play);
}

static void update_blend(ActiveClip *active) {
    float duration = active->transition_duration;
    active->blend =
        active->previous && duration != 0 ? MathClamp(active->blend_time / duration, 0.0f, 1.0f) : 1;
}

static void update_layer(const ControllerPass &pass, size_t index, float elapsed) {
    ActionController *aco = pass.aco;
    const ActionLayer *layer = pass.controller->actionlayers[index];
    if (!(layer->flags & kActionLayerEnabled) || !layer->entry) return;
    ActiveClip *active = &aco->activeclips[index];
    active->playback_time += elapsed;
    active->previous_time += elapsed;
    active->blend_time += elapsed;
    if (!active->actionclip) set_state(aco, index, layer->entry, nullptr, 0, 0);
    if (!pass.goes_on()) return;
    if (aco->activeclips[index].actionclip) evaluate_state(aco, index);
    if (!pass.goes_on()) return;
    if (ActionClip *clip = aco->activeclips[index].actionclip) raise(aco, kOnState, clip);
    if (!pass.goes_on()) return;

    active = &aco->activeclips[index];
    update_blend(active);
    ActiveClip shown = *active;
    active->previous_shown = active->previous_time;
    if (active->blend != 0) active->shown = active->playback_time;
    if (shown.blend < 1 && shown.previous)
        evaluate({pass, shown.previous, layer->armature, shown.previous_start, shown.previous_shown,
                  shown.previous_time, 1 - shown.blend});
    if (shown.blend != 0 && shown.actionclip && pass.goes_on())
        evaluate({pass, shown.actionclip, layer->armature, shown.start, shown.shown, shown.playback_time,
                  shown.blend});
}

void ActionControllerUpdate(ActionController *aco, bool force) {
    if (!aco->controller) return;
    if (force || !is_current(*aco)) rebuild(aco);
    if (force || !(aco->flags & kControllerEnabled)) return;
    double now = app_run.stats.app_time;
    if (now == 0) {
        ActionControllerRestart(aco);
        return;
    }
    if (now < aco->sync_time) aco->sync_time = 0; // the App's clock was put back
    float elapsed = aco->sync_time == 0 ? 0 : float(now - aco->sync_time) * aco->speed;
    if (aco->fps && aco->sync_time != 0 && 1.0f / aco->fps > std::fabs(elapsed)) return;
    if (aco->flags & kControllerTerminated) return;

    ProfilerZone zone("ActionControllerUpdate");
    RefHold hold;
    ControllerPass pass(aco);
    aco->sync_time = now;
    raise(aco, kOnUpdate, nullptr);
    for (size_t i = 0; pass.goes_on() && i < pass.controller->actionlayers.count; ++i)
        update_layer(pass, i, elapsed);
}

void ActionControllerWriteLua(const ActionController &aco, LuaText *text) {
    ScriptSave(text, "aco", &aco);
    if (uint32_t uid = aco.controller.uid())
        LuaTextPrint(text, "aco:SetController(Lib:GetController(\"%u\"))\n", uid);
    HandlerWriteLuaOf(aco.handler, "aco", text);
}
